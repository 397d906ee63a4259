// Documents that the user has opened from the window, and that other programs are about to show.
#pragma once

#include "engine/model/instance.h"

void awaitDocuments(VX_INSTANCE& instance);  // tells the user if no program can open them
