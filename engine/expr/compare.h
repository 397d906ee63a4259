// How values are compared, written down once.
//
// The language knows several equalities. Numbers are amounts wherever an expression compares them (amounts.h). The
// operators = < > ... take texts in the order of the locale without trailing blanks; IN, BETWEEN and CASE by code unit.
// Among moments a day is its midnight for all of them. Sorting and grouping compare keys (row_compare.h); texts follow
// the locale there unless asked otherwise.
#pragma once

#include "engine/expr/node.h"
#include "platform/values/amounts.h"

#include <string_view>

// In the order of the kinds numberLess ... numberGreaterEqual and their like.
enum class Comparison : std::uint8_t { less, lessEqual, notEqual, equal, greater, greaterEqual };

// The operators. No operand may be null: that makes every comparison false.
bool holdsForTexts(Comparison comparison, std::u16string_view a, std::u16string_view b);
bool holdsForDates(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
bool holdsForTimes(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
bool equalButForBlanks(std::u16string_view a, std::u16string_view b);  // a text column and a literal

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

// -1, 0 or 1 as the operators see it.
int compareAmounts(double a, double b);
int compareMoments(const VX_DATETIME& a, const VX_DATETIME& b);

// Exact orders: -1, 0 or 1. Null is smaller than every value, two nulls are equal, and a number that is none follows
// all others.
int vxCompareDouble(double a, double b);
int vxCompareDate(const VX_DATETIME& a, const VX_DATETIME& b);
int vxCompareTime(const VX_DATETIME& a, const VX_DATETIME& b);
int vxCompareDateTime(const VX_DATETIME& a, const VX_DATETIME& b);  // dates, then times
int compareByCode(std::u16string_view a, std::u16string_view b);
int compareByCode(const Text& a, const Text& b);
int compareByLocale(const Text& a, const Text& b);

// Of two values of one type; `byCode` is for texts.
int compareValues(const Value& a, const Value& b, bool byCode = false);
inline bool areSameValues(const Value& a, const Value& b) { return compareValues(a, b, true) == 0; }
