// The rows of a report's table as a file.
#pragma once

#include "engine/export/save_as.h"
#include "platform/tables/table_file.h"

// The number of rows. Fails when there is no column to write.
Expected<int> saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format);
