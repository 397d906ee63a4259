// Parts of a report that were destroyed while somebody works with it.
#pragma once

#include "engine/model/instance.h"

#include <memory>

// Code of the host that an expression calls may destroy the very object that is being painted or measured. Its memory
// stays until nobody has the instance pinned.
void keepWhilePinned(VX_INSTANCE& instance, std::shared_ptr<const void> part);
