#include "engine/api/entry.h"

#include <algorithm>
#include <cstdio>

VX_INSTANCE* instanceBehind(InstanceHandle handle) { return findInstance(handle); }

void giveText(const Text& text, char16_t* buffer, int size) {
    if (!buffer || size < 1) return;
    const std::size_t room = static_cast<std::size_t>(size), length = std::min(text.size(), room);
    std::copy_n(text.c_str(), length, buffer);
    if (length < room) buffer[length] = 0;
}

void logFailure(const char* function, const std::exception& reason) {
    std::fprintf(stderr, "orvex: %s failed: %s\n", function, reason.what());
}
