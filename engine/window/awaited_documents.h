// Documents of a report that were opened, and that other applications are about to show.
#pragma once

#include "engine/model/instance.h"

// Call this after a document was opened. Checks from time to time whether an application shows it, and tells the user
// if none can.
void awaitDocuments(VX_INSTANCE& instance);
