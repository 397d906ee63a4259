// How operators and functions are written in JavaScript. Most have a text with placeholders for their operands:
//
//     %n            the next operand, as a number
//     %s            the next operand, as a text
//     %d            the next operand, as a date or time
//     %b            the next operand, as a condition
//     %k            the next operand, as a number to compare. If it is a long literal, it keeps all its digits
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
        variable,      // the result may be null; a variable keeps it, so that it can be tested before it is used
    };
    ExprKind kind;
    std::u16string_view text;
    std::array<std::u16string_view, 3> sections{};  // the sections of the client library that the text needs
    Need need = nothing;
};
// Returns the JavaScript for an operator or function. Returns null if it has no translation, or is translated by code
// of its own (translator.h).
const ScriptForm* scriptFormOf(ExprKind kind);

// Returns true for kinds of expressions that only the engine can compute, such as aggregates. The list is not complete:
// crosstabSum, for example, is missing.
bool isKnownToEngineOnly(ExprKind kind);
