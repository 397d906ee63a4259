// Keeps parts of a report that were destroyed while an operation still works with the report.
#pragma once

#include "engine/model/instance.h"

#include <memory>

// In an event, the program may destroy an object that the engine still needs afterwards. Keeps the memory of the object
// until no operation has the instance pinned any more.
void keepWhilePinned(VX_INSTANCE& instance, std::shared_ptr<const void> part);
