/*
 * Compares values in two ways: for the operators of the expression language, and as keys that need
 * a definite order. The functions for operators reduce two operands to a negative, zero or
 * positive order, and holds() turns this into true or false. The functions for keys also rank
 * nulls, and compareValues() selects among them by the type of the value. Nothing is stored
 * between calls.
 */
#include "engine/expr/compare.h"

#include "platform/text/unicode.h"
#include "platform/values/collation.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"

#include <cmath>

namespace {

// Only the sign of `order` counts. For example, -1 makes lessEqual true and greater false. The
// default case is greaterEqual.
bool holds(Comparison comparison, int order) {
    switch (comparison) {
        case Comparison::less:
            return order < 0;
        case Comparison::lessEqual:
            return order <= 0;
        case Comparison::notEqual:
            return order != 0;
        case Comparison::equal:
            return order == 0;
        case Comparison::greater:
            return order > 0;
        default:
            return order >= 0;
    }
}

int sign(int order) { return (order > 0) - (order < 0); }

}  // namespace

bool holdsForTexts(Comparison comparison, std::u16string_view a, std::u16string_view b) {
    return holds(comparison, compareTexts(withoutTrailing(a), withoutTrailing(b)));
}

// Times count here as well, because compareMoments() looks at them when the dates are equal.
bool holdsForDates(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b) {
    return holds(comparison, compareMoments(a, b));
}

bool holdsForTimes(Comparison comparison, const VX_DATETIME& a, const VX_DATETIME& b) {
    return holds(comparison, compareTimes(a, b));
}

bool equalButForBlanks(std::u16string_view a, std::u16string_view b) {
    return withoutTrailing(a) == withoutTrailing(b);
}

// Equality is tested first. Otherwise 0.1 + 0.2 would come out greater than 0.3 because of its
// last digits.
int compareAmounts(double a, double b) { return areEqualAmounts(a, b) ? 0 : vxCompareDouble(a, b); }

int compareMoments(const VX_DATETIME& a, const VX_DATETIME& b) {
    if (const int dates = compareDates(a, b)) return dates;
    const VX_DATETIME midnight = *makeTime(0, 0, 0);
    // The time matters only on equal dates. A missing time is replaced by 0:00, so a date alone
    // equals its midnight and comes before 8:30 of the same day.
    return compareTimes(hasTime(a) ? a : midnight, hasTime(b) ? b : midnight);
}

int vxCompareDouble(double a, double b) {
    // Ranks are 0 for null, 1 for numbers and 2 for NaN. They must be settled before < and >,
    // which are false for NaN and would make it equal to every number. So null against -3 gives
    // -1, and NaN against 5 gives 1.
    const auto rank = [](double x) { return x == nullNumber ? 0 : std::isnan(x) ? 2 : 1; };
    if (rank(a) != rank(b)) return rank(a) < rank(b) ? -1 : 1;
    return rank(a) == 1 ? (a > b) - (a < b) : 0;
}

int vxCompareDate(const VX_DATETIME& a, const VX_DATETIME& b) { return compareDates(a, b); }
int vxCompareTime(const VX_DATETIME& a, const VX_DATETIME& b) { return compareTimes(a, b); }
int vxCompareDateTime(const VX_DATETIME& a, const VX_DATETIME& b) { return compareDateTimes(a, b); }

// compare() may return any positive or negative number, which sign() reduces to 1 or -1.
int compareByCode(std::u16string_view a, std::u16string_view b) { return sign(a.compare(b)); }

int compareByCode(const Text& a, const Text& b) {
    // A null text against a given one yields 0 - 1 = -1, and two nulls yield 0.
    if (!a.given() || !b.given()) return int{a.given()} - int{b.given()};
    return compareByCode(a.view(), b.view());
}

int compareByLocale(const Text& a, const Text& b) {
    if (!a.given() || !b.given()) return int{a.given()} - int{b.given()};
    // Spaces at the end are not removed first, unlike in holdsForTexts().
    return compareTexts(a, b);
}

int compareValues(const Value& a, const Value& b, bool byCode) {
    if (isNull(a) || isNull(b)) return int{!isNull(a)} - int{!isNull(b)};
    // Values of different types are ordered by the position of their type in Value. So a double
    // and a decimal are never equal here, even if both are 5. The branches below rely on this
    // test, because std::get throws if the second value has another type.
    if (a.index() != b.index()) return a.index() < b.index() ? -1 : 1;
    if (const double* number = std::get_if<double>(&a)) return vxCompareDouble(*number, std::get<double>(b));
    if (const Text* text = std::get_if<Text>(&a))
        return byCode ? compareByCode(*text, std::get<Text>(b)) : compareByLocale(*text, std::get<Text>(b));
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&a))
        return compareDateTimes(*moment, std::get<VX_DATETIME>(b));
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&a))
        return compareDecimals(*decimal, std::get<VX_DECIMAL>(b));
    // Only booleans are left here, and false comes before true. If Value gets another type, it
    // needs its own branch above, or std::get throws.
    return int{std::get<bool>(a)} - int{std::get<bool>(b)};
}
