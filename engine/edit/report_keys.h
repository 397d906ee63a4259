// What the edit, the window over the current item, does with a key while it has the focus. Keys that stay in the edit
// never reach the report.
#pragma once

#include <cstdint>
#include <optional>

enum class KeyInEdit : std::uint8_t {
    stays,
    changesText,  // and so does nothing if the report is read-only
    opensList,    // or a calendar
    leaves,
    leavesWithControl,
    // Leaves from the first or last line of the text, and always if the field has only space for one line. Never leaves
    // a list or a spin field.
    leavesFromEdgeLine,
    leavesUnlessItBreaksLines,  // for Enter, which begins a new line in some fields
};
// Looks the key up in the table of keyboard.cpp. Returns std::nullopt if it is not there.
std::optional<KeyInEdit> keyInEdit(int key);
