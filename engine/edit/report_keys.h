// What an edit that has the focus does with the keys of its report: those that stay in it never reach the report.
#pragma once

#include <cstdint>
#include <optional>

enum class KeyInEdit : std::uint8_t {
    stays,
    changesText,  // and so does nothing in a report that can only be read
    opensList,    // or a calendar
    leaves,
    leavesWithControl,
    leavesFromEdgeLine,         // of the text; never from a list or a spin field
    leavesUnlessItBreaksLines,  // in a text that has room for several
};
std::optional<KeyInEdit> keyInEdit(int key);  // by the table in keyboard.cpp; none: a report has no use for it
