// Changes go back to the database.
//
// An update is all or nothing: where the database has transactions, it holds every change afterwards or none. Rows lose
// their marks only when all were stored; after a failure they are as before, and the same update can be sent again. On
// the host's transaction the host commits, and what it did there before stays in any case. An update that keeps the
// marks changes nothing there that a rollback would make untrue.
#pragma once

#include "engine/model/status.h"

struct VX_INSTANCE;

struct UpdateOptions {
    bool acceptsEdits = true;  // the text that is being edited is taken into its row first
    bool keepsMarks = false;   // the caller calls vxResetUpdateFlags when it knows that all is well
    bool commits = false;      // also on the host's transaction; when it fails, the whole transaction is rolled back
};
Status vxUpdateData(VX_INSTANCE& instance, const UpdateOptions& options = {});

void vxResetUpdateFlags(VX_INSTANCE& instance);  // what was sent is in the database; where nothing was, all rows are
