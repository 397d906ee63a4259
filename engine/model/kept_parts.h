// Keeps the memory of objects and bands that are destroyed while an operation still works with their report.
#pragma once

#include "engine/model/instance.h"

#include <memory>

// Keeps the memory of a destroyed object or band until no operation has the instance pinned any more. In an event, the
// program may destroy an object that the engine still needs afterwards.
void keepWhilePinned(VX_INSTANCE& instance, std::shared_ptr<const void> part);
