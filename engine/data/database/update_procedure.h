// The arguments of stored procedures that save rows.
#pragma once

#include "engine/data/database/update_rows.h"
#include "engine/model/table.h"
#include "platform/db/db.h"

std::vector<ProcedureArgument> vxProcBuildArgs(VX_INSTANCE& owner, const UpdateMethod& method, const RowSet& rows,
                                               RowId row, SentRows::Place place);
// Stores the outputs of a procedure in the columns of the row. `sent` and `returned` are the arguments before and after
// the call.
void vxProcStoreOutputs(const UpdateMethod& method, const std::vector<ProcedureArgument>& sent,
                        const std::vector<ProcedureArgument>& returned, SentRows& rows, const SentRow& row);
