// What operators and functions look like in JavaScript. Most are a text with places for their operands:
//
//   %n %s %d %b   the next operand, as a number, text, date or time, condition
//   %1s           the same of operand 1, counted from 0; those behind it come next
//   %[ ... %]     only when there is another operand
//   %%            the character itself
#pragma once

#include "engine/expr/kinds.h"

#include <array>
#include <string_view>

struct ScriptForm {
    ExprKind kind;
    std::u16string_view text;
    std::array<std::u16string_view, 3> sections{};  // of the library, which the form calls
    enum Need : std::uint8_t { nothing, javaScript40, variable } need = nothing;
    // javaScript40: the form uses regular expressions or character codes
    // variable:     the function itself may answer null, which nothing may be asked of
};
const ScriptForm* scriptFormOf(ExprKind kind);  // null for kinds without a text of this kind

bool isKnownToEngineOnly(ExprKind kind);  // nothing can stand for it in a page
