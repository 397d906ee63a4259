// What operators and functions look like in JavaScript. Most are a text with places for their operands:
//
//   %n %s %d %b   the next operand, as a number, text, date or time, condition
//   %k            as a number that is compared, with all digits of a long key
//   %1s           the same of operand 1, counted from 0; those behind it come next
//   %[ ... %]     only when there is another operand
//   %%            the character itself
#pragma once

#include "engine/expr/kinds.h"

#include <array>
#include <string_view>

struct ScriptForm {
    enum Need : std::uint8_t {
        nothing,
        javaScript40,  // regular expressions or character codes
        variable,      // of its own, because the function may answer null
    };
    ExprKind kind;
    std::u16string_view text;
    std::array<std::u16string_view, 3> sections{};  // of the library, which the form calls
    Need need = nothing;
};
const ScriptForm* scriptFormOf(ExprKind kind);  // null for kinds without a text of this kind

bool isKnownToEngineOnly(ExprKind kind);  // nothing can stand for it in a page
