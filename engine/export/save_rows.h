// Saves the rows of a report as a file, such as a worksheet.
#pragma once

#include "engine/export/save_as.h"
#include "platform/tables/table_file.h"

// Returns the number of rows. Fails if there is no column that can be written.
Expected<int> saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format);
