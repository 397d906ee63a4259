// The arguments of stored procedures that save rows.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/model/table.h"
#include "platform/db/db.h"

std::vector<ProcedureArgument> vxProcBuildArgs(VX_INSTANCE& owner, const UpdateMethod& method, const RowSet& rows,
                                               RowId row, SentRows::Place place);
