// Saves changed rows in the database.
//
// If an update fails, none of its changes stay in the database, unless the database cannot take them back. Rows count
// as changed at least until the update has succeeded. After a failure they are as before, and the update can be
// repeated.
//
// If the program has assigned a transaction, the program commits it, unless UpdateOptions::commits is set. If the
// changes cannot be sent, the update undoes only them, and not what the program has done earlier in the transaction.
// With UpdateOptions::keepsMarks, the program can even roll back after an update has succeeded, and no changes are lost
// in the report.
#pragma once

#include "engine/model/status.h"

struct VX_INSTANCE;

struct UpdateOptions {
    bool acceptsEdits = true;  // first accepts the edit, so that the text in it is saved, too
    // Rows count as changed until the caller knows that everything is stored, and calls vxResetUpdateFlags().
    bool keepsMarks = false;
    // Commits, even if the transaction belongs to the program. If the commit fails, the whole transaction is rolled
    // back.
    bool commits = false;
};
Status vxUpdateData(VX_INSTANCE& instance, const UpdateOptions& options = {});

// Call this after an update with `keepsMarks`, as soon as everything that it has sent is stored. The sent rows then
// count as unchanged, except those that were changed again in the meantime. If no sent rows are waiting for this call,
// for example because the update was rolled back, all rows count as unchanged afterwards, even if their changes were
// never saved.
void vxResetUpdateFlags(VX_INSTANCE& instance);
