#include "engine/api/entry.h"

#include <cstdio>

VX_INSTANCE* instanceBehind(InstanceHandle handle) { return findInstance(handle); }

void logFailure(const char* function, const std::exception& reason) {
    std::fprintf(stderr, "orvex: %s failed: %s\n", function, reason.what());
}
