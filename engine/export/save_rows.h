// The rows of a report's table as a file.
#pragma once

#include "engine/export/save_as.h"
#include "platform/tables/table_file.h"

// The number of rows; -1 when there is no column to write or writing failed.
int saveRows(VX_INSTANCE& instance, const SaveTask& task, TableFormat format);
