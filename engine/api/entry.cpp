/*
 * Resolves handles from the program to reports, and copies texts into its buffers.
 */
#include "engine/api/entry.h"

#include "engine/window/window.h"

#include <algorithm>

VX_INSTANCE* instanceBehind(InstanceHandle handle) {
    VX_INSTANCE* instance = findInstance(handle);
    return instance ? instance : reportIn(handle);
}

void giveText(const Text& text, char16_t* buffer, int size) {
    if (!buffer || size < 1) return;
    // A text of 5 characters fills a buffer of 5 without a zero; in a buffer of 8, the zero is at
    // index 5.
    const std::size_t room = static_cast<std::size_t>(size), length = std::min(text.size(), room);
    std::copy_n(text.c_str(), length, buffer);
    if (length < room) buffer[length] = 0;
}
