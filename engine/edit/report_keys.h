// What the edit does with a key while it has the focus. Keys that stay in the edit never reach the report.
#pragma once

#include <cstdint>
#include <optional>

enum class KeyInEdit : std::uint8_t {
    stays,
    changesText,  // and so does nothing if the report is read-only
    opensList,    // or a calendar
    leaves,
    leavesWithControl,
    leavesFromEdgeLine,         // from the first or last line of the text; never from a list or a spin field
    leavesUnlessItBreaksLines,  // Enter, which stays if it begins a new line
};
// From the table in keyboard.cpp; std::nullopt if reports do not use the key.
std::optional<KeyInEdit> keyInEdit(int key);
