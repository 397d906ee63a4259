// Documents that the user has opened from the window, and that other applications are about to show.
#pragma once

#include "engine/model/instance.h"

// Checks them regularly, and tells the user if no application can open them.
void awaitDocuments(VX_INSTANCE& instance);
