// How values are compared, written down once.
//
// The language knows several equalities. The operators = < > ... take numbers that differ by less than 1e-15 as equal,
// texts in the order of the locale without trailing blanks, and a date without a time as midnight. IN, BETWEEN and CASE
// are exact: numbers as they are, texts by code unit, a date before the same date with a time. Sorting is exact too,
// but texts follow the locale unless asked otherwise.
#pragma once

#include "engine/expr/node.h"

#include <string_view>

// In the order of the kinds numberLess ... numberGreaterEqual and their like.
enum class Comparison : std::uint8_t { less, lessEqual, notEqual, equal, greater, greaterEqual };

// The operators. No operand may be null: that makes every comparison false.
bool holdsForNumbers(Comparison comparison, double a, double b);
bool holdsForTexts(Comparison comparison, std::u16string_view a, std::u16string_view b);
bool holdsForDates(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
bool holdsForTimes(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b);
bool equalButForBlanks(std::u16string_view a, std::u16string_view b);  // a text column and a literal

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
