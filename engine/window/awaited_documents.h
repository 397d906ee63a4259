// Documents that were given to other programs, for whoever opened one at a window.
#pragma once

#include "engine/model/instance.h"

void awaitDocuments(VX_INSTANCE& instance);  // the person is told when there is no program after all
