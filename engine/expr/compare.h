// Comparisons of values.
//
// The expression language has more than one kind of equality. Numbers are usually compared as amounts, which ignores
// tiny errors of doubles (amounts.h). The operators = < > ... compare texts in the order of the locale, and ignore
// spaces at the end. But = and <> between a text column and a literal compare code units; they ignore spaces at the
// end, too. IN, BETWEEN and CASE compare all code units, so spaces at the end count. A date without a time is equal to
// its midnight.
//
// Sorting and grouping compare keys (row_compare.h). Texts are then compared in the order of the locale, unless the
// sort order says otherwise.
#pragma once

#include "engine/expr/node.h"
#include "platform/values/amounts.h"

#include <string_view>

// The values are in the same order as the kinds of nodes that compare numbers, from ExprKind::numberLess to
// ExprKind::numberGreaterEqual. The kinds that compare texts, dates and times have this order, too.
enum class Comparison : std::uint8_t { less, lessEqual, notEqual, equal, greater, greaterEqual };

// Return whether a comparison is true. The operands must not be null. So check for null first: a comparison with null
// is always false.
bool holdsForTexts(Comparison comparison, std::u16string_view a, std::u16string_view b);
bool holdsForDates(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
bool holdsForTimes(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
// Whether two texts are equal, apart from spaces at the end.
bool equalButForBlanks(std::u16string_view a, std::u16string_view b);

inline bool holdsForNumbers(Comparison comparison, double a, double b) {
    switch (comparison) {
        case Comparison::less:
            return a < b && areOtherAmounts(a, b);
        case Comparison::lessEqual:
            return a < b || areEqualAmounts(a, b);
        case Comparison::notEqual:
            return areOtherAmounts(a, b);
        case Comparison::equal:
            return areEqualAmounts(a, b);
        case Comparison::greater:
            return a > b && areOtherAmounts(a, b);
        default:
            return a > b || areEqualAmounts(a, b);
    }
}

// These functions return -1, 0 or 1. They return 0 for values that the operator = of the expression language finds
// equal.
int compareAmounts(double a, double b);
int compareMoments(const VX_DATETIME& a, const VX_DATETIME& b);

// The following functions also return -1, 0 or 1. Unlike compareAmounts(), they do not ignore tiny differences between
// numbers. Null is smaller than every value, two nulls are equal, and NaN is greater than all numbers.
int vxCompareDouble(double a, double b);
int vxCompareDate(const VX_DATETIME& a, const VX_DATETIME& b);
int vxCompareTime(const VX_DATETIME& a, const VX_DATETIME& b);
int vxCompareDateTime(const VX_DATETIME& a, const VX_DATETIME& b);
int compareByCode(std::u16string_view a, std::u16string_view b);
int compareByCode(const Text& a, const Text& b);
int compareByLocale(const Text& a, const Text& b);

// Compares two values of the same type. `byCode` compares texts by code unit, not in the order of the locale.
int compareValues(const Value& a, const Value& b, bool byCode = false);
inline bool areSameValues(const Value& a, const Value& b) { return compareValues(a, b, true) == 0; }
