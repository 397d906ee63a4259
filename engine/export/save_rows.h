// Saves the rows of a report as a file, such as a worksheet.
#pragma once

#include "engine/export/save_as.h"
#include "platform/tables/table_file.h"

// Returns the number of rows that were written. Fails if there is no column that can be written, if the rows don't fit
// into the format, or if the file can't be written.
Expected<int> saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format);
