// How operators and functions are written in JavaScript. Most have a text with placeholders for their operands:
//
//     %n %s %d %b   the next operand, as a number, text, date or time, condition
//     %k            the next operand, as a number to compare: a long key keeps all its digits
//     %1s           operand 1, counted from 0, as a text. The next placeholder continues from there
//     %[ ... %]     only written if there is another operand
//     %%            the character itself
#pragma once

#include "engine/expr/kinds.h"

#include <array>
#include <string_view>

struct ScriptForm {
    enum Need : std::uint8_t {
        nothing,
        javaScript40,  // the text uses regular expressions or character codes
        variable,      // the result needs a variable, because it may be null
    };
    ExprKind kind;
    std::u16string_view text;
    std::array<std::u16string_view, 3> sections{};  // the sections of the client library that the text needs
    Need need = nothing;
};
// Returns the JavaScript for an operator or function, or null if there is none.
const ScriptForm* scriptFormOf(ExprKind kind);

// Whether only the engine can compute expressions of this kind, such as aggregates. Pages can't contain them.
bool isKnownToEngineOnly(ExprKind kind);
