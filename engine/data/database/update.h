// Saves changed rows in the database.
//
// If the database has transactions, an update saves all changes or none. Rows count as changed until everything is
// stored. After a failure they are as before, and the update can be repeated. If the program has assigned a
// transaction, the program commits it, and its earlier work in this transaction is not undone. An update that keeps
// the marks changes nothing in the report that would be wrong after a rollback.
#pragma once

#include "engine/model/status.h"

struct VX_INSTANCE;

struct UpdateOptions {
    bool acceptsEdits = true;  // stores the text that is being typed first
    // Rows count as changed until the caller knows that everything is stored, and calls vxResetUpdateFlags().
    bool keepsMarks = false;
    // Commits, even if the transaction belongs to the program. If that fails, the whole transaction is rolled back.
    bool commits = false;
};
Status vxUpdateData(VX_INSTANCE& instance, const UpdateOptions& options = {});

// Rows that were sent no longer count as changed. If no sent rows are waiting for this call, no row at all counts as
// changed afterwards.
void vxResetUpdateFlags(VX_INSTANCE& instance);
