/*
 * Computes the range, the steps and the ticks of chart axes, and converts values to pixels.
 * grComputeAxisRanges() gets the lowest and highest values of the data and passes them through
 * scaleAxis() to the function for numbers or the one for moments, which store the results in the
 * axis. grTicks() and the pixel functions only read these results, so the ranges must be computed
 * again after the data or the settings of an axis change. On a logarithmic axis, steps and
 * intermediate bounds are exponents, while the stored minimum and maximum are ordinary values.
 */
#include "engine/graph/scale.h"

#include "engine/graph/data.h"
#include "engine/graph/moments.h"

#include <algorithm>
#include <array>
#include <charconv>
#include <cmath>

namespace {

constexpr double almostOne = 0.99999, hair = 0.000000000001;
constexpr int maxTicks = 1000;

// Numbers up to 0 have no logarithm and count as 1, whose logarithm is 0. The limits keep infinite
// numbers out of the later calculations.
double toScale(const CgrAxis& axis, double value) {
    value = std::clamp(value, -grFarthest, grFarthest);
    if (axis.scaleType == GraphScale::log10) return value > 0 ? std::log10(value) : 0;
    if (axis.scaleType == GraphScale::logE) return value > 0 ? std::log(value) : 0;
    return value;
}
// Reverses toScale(), except for numbers that were changed there: on a logarithmic axis, -5 comes
// back as 1.
double fromScale(const CgrAxis& axis, double value) {
    return axis.scaleType == GraphScale::log10  ? std::pow(10.0, value)
           : axis.scaleType == GraphScale::logE ? std::exp(value)
                                                : value;
}

// Rounds to seven decimal places, or to four significant digits if the number is very small. Large numbers are not
// rounded.
double rounded(double value) {
    constexpr double large = 1e8, decimals = 7, behindTheFirst = 3;
    if (value == 0 || std::abs(value) > large) return value;
    // 0.0000123456 has its first digit at 10^-5, so it needs 3 + 5 = 8 decimals and becomes
    // 0.00001235. If the power is too large for a double, the value stays as it is.
    const double first = std::floor(std::log10(std::abs(value)));
    const double digits = std::pow(10.0, std::max(decimals, behindTheFirst - first));
    return std::isfinite(digits) ? std::floor(value * digits + 0.5) / digits : value;
}

struct Magnitude {
    int digit = 0;     // the first that is not 0
    int exponent = 0;  // 1 for 1 to 9.99, 2 for 10 to 99.9, 0 for 0.1 to 0.999
};
// Reads digit and exponent from the scientific notation: 250 is written as 2.5000000e+02 and gives
// 2 and 3. Since the text is already rounded, 9.99999999 counts as 10. Zero, negative numbers and
// NaN give 0 for both.
Magnitude magnitudeOf(double value) {
    if (!(value > 0)) return {};
    std::array<char, 32> text;
    constexpr int decimals = 7;
    char* const begin = text.data();
    char* const end = std::to_chars(begin, begin + text.size(), value, std::chars_format::scientific, decimals).ptr;
    const char* const sign = std::find(begin, end, 'e') + 1;
    int power = 0;
    // std::from_chars() does not accept a plus sign, so it is skipped.
    std::from_chars(*sign == '+' ? sign + 1 : sign, end, power);
    return {text[0] - '0', power + 1};
}

// Returns a round number. Usually the ends of an automatic scale are rounded to multiples of it.
double unitOf(const CgrAxis& axis, double range) {
    // On a scale of base 10, a unit is one power of ten.
    if (axis.scaleType == GraphScale::log10) return 1;
    const auto [digit, exponent] = magnitudeOf(range);
    // A range of 250 starts with the unit 100, which is halved to 50 because the first digit is
    // small. A range of 0.25 starts with 1 and gets 0.2 from the table. The first entry of the
    // table is for an empty range, whose digit is 0.
    double unit = std::pow(10.0, exponent > 0 ? exponent - 1 : exponent);
    if (axis.scaleType != GraphScale::linear) return unit;
    static constexpr double finer[] = {1, 0.1, 0.2, 0.5};
    if (exponent >= 1 && digit <= 3) unit *= 0.5;
    if (exponent <= 0 && digit <= 3) unit *= finer[digit];
    return unit;
}

int divisionsOf(const CgrAxis& axis, double range, double unit) {
    // A number of divisions from the settings has priority, even if the steps are not round.
    if (axis.majorDivisions > 0) return axis.majorDivisions;
    constexpr double most = 1e9;
    constexpr int enough = 7;
    // The limit keeps the quotient within the range of an int. The result can be 0 if the range is
    // less than half a unit, so callers must check before they divide by it.
    auto count = static_cast<int>(std::min(range / unit + 0.5, most));
    const bool isOneDecade = axis.scaleType == GraphScale::log10 && range == unit;
    // One division would leave ticks only at the ends, so it becomes four, unless the scale is
    // exactly one power of ten.
    if (count == 1) return isOneDecade ? 1 : 4;
    while (count > enough) {
        // Dividing by a factor keeps the ticks on multiples of the unit: 12 becomes 6. A number
        // without a small factor, such as 11, becomes 5, and its steps may not be round.
        const int divisor = count % 2 == 0 ? 2 : count % 3 == 0 ? 3 : count % 5 == 0 ? 5 : count % 7 == 0 ? 7 : 0;
        count = divisor ? count / divisor : 5;
        while (2 * count < 5) count *= 2;
    }
    return count;
}

struct Bounds {
    double low = 0, high = 0;
    double range() const { return high - low; }
};

// The range includes 0, or 1 on a logarithmic axis, so values from 20 to 80 give 0 to 80. If all
// values are at that point, the high end moves up, because the range must not be empty.
Bounds boundsAround(const CgrAxis& axis, double lowest, double highest) {
    Bounds bounds = {std::min(0.0, toScale(axis, lowest)), std::max(0.0, toScale(axis, highest))};
    if (bounds.low == bounds.high) bounds.high = axis.scaleType == GraphScale::linear ? 10 : 1;
    return bounds;
}

// Moves the ends of the scale so that 0 is a tick, and returns the step.
double stepOverZero(Bounds& bounds, int divisions) {
    // Shares the divisions between both sides of 0. With -30 to 100 and 5 divisions, `part` is
    // 3.85, so four are above and one is below. The lower end stays, the step is 30, and the scale
    // becomes -30 to 120.
    const double part = divisions * bounds.high / bounds.range();
    const auto nearest = static_cast<int>(part + 0.5);
    // Each side needs at least one division, so `divisions` must be at least 2.
    const int above = std::clamp(nearest, 1, divisions - 1), below = divisions - above;
    // Keeps the end that needs the larger step. The other end can then only move outwards, and no
    // value drops off the scale.
    const bool highEndStays = nearest == divisions || (nearest != 0 && nearest < part);
    const double step = highEndStays ? bounds.high / above : -bounds.low / below;
    bounds = {-step * below, step * above};
    return step;
}

// Whether a step has at most three significant digits. Labels in steps of 1166.67 would be hard to read.
bool isRound(double step) {
    // For 1166.67 the unit is 10 and the count 116.667, which is not whole; for 250 they are 1 and
    // 250. A step too small for this calculation counts as round and is left alone.
    const double unit = std::pow(10.0, std::floor(std::log10(step)) - 2), count = step / unit;
    return !std::isfinite(count) || std::abs(count - std::round(count)) < 1e-4;
}
// Returns the smallest of 1, 2, 2.5, 5 and 10 times a power of ten that is not less than `least`:
// 1200 gives 2000, and 7000 gives 10000.
double roundStepFrom(double least) {
    const double power = std::pow(10.0, std::floor(std::log10(least)));
    for (const double part : {1.0, 2.0, 2.5, 5.0})
        if (part * power >= least) return part * power;
    return 10 * power;
}

// Dates and times

struct Rule {
    double above;
    int step;
};
// The rules must be in falling order, because the first one that the size exceeds decides. With
// {{32, 6}, {16, 4}, {8, 2}}, a size of 20 gives 4. If no rule fits, the step is 1.
template <std::size_t count>
int stepFor(double size, const Rule (&rules)[count]) {
    for (const Rule& rule : rules)
        if (size > rule.above) return rule.step;
    return 1;
}
// Returns the step between the ticks of a scale that covers `count` years or microseconds. The step is a round number
// (1, 2, 5, 10, 20 and so on), of which `count` contains three to eight. Returns 0 if `count` is at most 4.
int decimalStep(double count) {
    // A count of 25 has the power 10 and the part 2.5, which gives a step of 5. Counts below 1 are
    // raised to 1, because 0 has no logarithm.
    const double power = std::pow(10.0, std::floor(std::log10(std::max(1.0, count)))), part = count / power;
    return static_cast<int>((part > 8 ? 2 : part > 4 ? 1 : part > 1.6 ? 0.5 : 0.2) * power);
}

struct MomentStep {
    GraphUnit unit = GraphUnit::days;
    int count = 1;
};
// Tries the units from years down to microseconds and takes the first that the range exceeds more
// than about four times. An axis with times skips the units of a date, and an axis with dates
// stops at days.
MomentStep stepBetween(const VX_DATETIME& from, const VX_DATETIME& to, GraphData dataType) {
    const int distance = hasDate(from) && hasDate(to) ? daysBetween(from, to) : 0;
    if (dataType != GraphData::time) {
        if (distance > 1461) {
            // 3652 days become 10 years here, and decimalStep() then gives steps of two years.
            const int count = (distance - distance / 365 % 4 - 1) / 365 + 1;
            return {GraphUnit::years, std::max(1, decimalStep(count))};
        }
        if (distance > 122)
            return {GraphUnit::months, stepFor(1 + std::floor((distance - 1) / 30.5), {{32, 6}, {16, 4}, {8, 2}})};
        if (distance > 4 || dataType == GraphData::date)
            return {GraphUnit::days, stepFor(distance, {{56, 14}, {28, 7}, {16, 4}, {8, 2}})};
    }
    // Both moments are measured from the same midnight, and the difference is the length of the
    // range in whole seconds.
    const double size =
        std::floor(grSecondsBetween(grAtMidnight(from), to) - grSecondsBetween(grAtMidnight(from), from));
    // Subtracting 1 before the division and adding 1 after it rounds up: 36000 seconds are 10
    // hours, but 36001 are 11. Ten hours get steps of two hours.
    if (size > 14400)
        return {GraphUnit::hours, stepFor(std::floor((size - 1) / 3600) + 1, {{48, 12}, {32, 6}, {16, 4}, {8, 2}})};
    if (size > 240)
        return {GraphUnit::minutes, stepFor(std::floor((size - 1) / 60) + 1, {{160, 30}, {40, 10}, {16, 5}, {8, 2}})};
    if (size > 4) return {GraphUnit::seconds, stepFor(size, {{160, 30}, {40, 10}, {16, 5}, {8, 2}})};
    return {GraphUnit::microseconds, std::max(1, decimalStep(grSecondsBetween(from, to) * 1000000))};
}

// Moves the upper end of the scale up to the next whole step, for example to an even hour if a step has two hours. If
// the steps are days, months or years, also moves the lower end down to the beginning of a day, month or year.
void alignToUnit(VX_DATETIME& from, VX_DATETIME& to, const MomentStep& step) {
    // `whole` is the upper end cut down to its unit. If nothing was cut off, the end stays;
    // otherwise it moves to the next unit, so that the last value remains on the scale.
    const auto roundUp = [&](VX_DATETIME whole, GraphUnit unit) {
        to = grCompareValues(whole, to) == 0 ? whole : grAddUnits(whole, 1, unit);
    };
    const auto goOnUntil = [&](auto distance) {
        // Runs after the rounding and extends the range to a multiple of the step: seven years in
        // steps of two become eight.
        const int over = static_cast<int>(distance() % step.count);
        if (over != 0) to = grAddUnits(to, step.count - over, step.unit);
    };
    VX_DATETIME whole = to;
    switch (step.unit) {
        case GraphUnit::years:
            from = grAtMidnight(from);
            // Months count from 0 and days from 1, so this is January 1.
            from.month = 0;
            from.day = 1;
            whole = grAtMidnight(to);
            whole.month = 0;
            whole.day = 1;
            roundUp(whole, GraphUnit::years);
            // Years are counted from the lower end, which therefore need not be a multiple of the
            // step itself.
            return goOnUntil([&] { return to.year - from.year; });
        case GraphUnit::months:
            from = grAtMidnight(from);
            // With steps of four months, July (6) moves down to May (4).
            from.month = static_cast<std::uint8_t>(from.month / step.count * step.count);
            from.day = 1;
            whole = grAtMidnight(to);
            whole.day = 1;
            roundUp(whole, GraphUnit::months);
            return goOnUntil([&] { return int{to.month}; });
        case GraphUnit::days:
            from = grAtMidnight(from);
            roundUp(grAtMidnight(to), GraphUnit::days);
            return goOnUntil([&] { return daysBetween(from, to); });
        case GraphUnit::hours:
            // From hours on, the lower end stays where it is and only the upper end moves: 17:20
            // becomes 18:00 with steps of two hours.
            whole.minute = whole.second = 0;
            whole.microsecond = 0;
            roundUp(whole, GraphUnit::hours);
            return goOnUntil([&] { return int{to.hour}; });
        case GraphUnit::minutes:
            whole.second = 0;
            whole.microsecond = 0;
            roundUp(whole, GraphUnit::minutes);
            return goOnUntil([&] { return int{to.minute}; });
        case GraphUnit::seconds:
            whole.microsecond = 0;
            roundUp(whole, GraphUnit::seconds);
            return goOnUntil([&] { return int{to.second}; });
        default:
            return goOnUntil([&] { return static_cast<int>(to.microsecond); });
    }
}

// Estimates how many units fit between two moments. grAutoScaleDateAxis() uses this to keep a step
// from the settings from creating too many ticks.
double spanIn(GraphUnit unit, const VX_DATETIME& from, const VX_DATETIME& to) {
    return unit == GraphUnit::years    ? daysBetween(from, to) / 366.0
           : unit == GraphUnit::months ? grMonthsBetween(from, to)
                                       : grSecondsBetween(from, to) / (unit == GraphUnit::days      ? 86400
                                                                       : unit == GraphUnit::hours   ? 3600
                                                                       : unit == GraphUnit::minutes ? 60
                                                                       : unit == GraphUnit::seconds ? 1
                                                                                                    : 0.000001);
}

// Ticks

// Makes a number round if it is almost round, because adding up steps causes small errors.
double snapped(double value) {
    constexpr double large = 1e9, grid = 1000, near = 0.0015;
    if (std::abs(value) > large) return value;
    const double nearest = std::round(value * grid);
    // 2.9999999 becomes 3. Values near 0 become 0 only if they are tiny beyond doubt; otherwise
    // the ticks of an axis with steps of 0.000001 would all collapse to 0.
    return std::abs(value * grid - nearest) < near && (nearest != 0 || std::abs(value) < hair) ? nearest / grid : value;
}

// Rounds a power to six digits, which are enough for a label.
double readable(double power) {
    constexpr int decimals = 5;
    std::array<char, 32> text;
    const auto written =
        std::to_chars(text.data(), text.data() + text.size(), power, std::chars_format::scientific, decimals);
    std::from_chars(text.data(), written.ptr, power);
    return power;
}

std::vector<CgrTick> numberTicks(const CgrAxis& axis) {
    std::vector<CgrTick> ticks;
    // Written with negations so that NaN also ends here.
    if (!(axis.majorStep > 0) || !(axis.maximum > axis.minimum)) return ticks;
    constexpr double tolerance = 0.00001;
    const bool isLogarithmic = axis.isLogarithmic();
    // As in toScale(), numbers up to 0 count as 1.
    const double minimum = isLogarithmic && axis.minimum <= 0 ? 1 : axis.minimum;
    // Counting starts at 0 if the scale contains it, so that 0 is exactly a tick. A scale above 0
    // starts at its minimum, and one below 0 at its maximum.
    const double start = minimum > 0 ? minimum : std::min(0.0, axis.maximum);
    const double first = toScale(axis, start);
    // Calculates each value from the start instead of from the tick before, so that errors do not
    // add up. The start itself is returned without a conversion, which could change it slightly.
    const auto valueAt = [&](int step) {
        if (step == 0) return start;
        const double value = fromScale(axis, snapped(first + step * axis.majorStep));
        return isLogarithmic ? readable(value) : value;
    };
    // Counts the ticks below the start, with a small tolerance so that a rounding error does not
    // cost the last one. A scale from -50 to 100 in steps of 50 has one, and its ticks get the
    // numbers 1 to 4.
    int below = 0;
    while (below < maxTicks && minimum != 0 && valueAt(-below - 1) >= minimum - tolerance * std::abs(minimum)) ++below;
    for (int step = -below; step < maxTicks; ++step) {
        const double value = valueAt(step);
        if (step > 0 && value > axis.maximum + tolerance * std::abs(axis.maximum)) break;
        ticks.push_back({value, step + below + 1});
    }
    return ticks;
}

std::vector<CgrTick> momentTicks(const CgrAxis& axis) {
    std::vector<CgrTick> ticks;
    const auto* from = std::get_if<VX_DATETIME>(&axis.firstMoment);
    const auto* to = std::get_if<VX_DATETIME>(&axis.lastMoment);
    if (!from || !to) return ticks;
    // The step must be at least 1, or the moments would not advance.
    const auto step = std::max<std::int64_t>(1, std::llround(axis.majorStep));
    for (int count = 0; count < maxTicks; ++count) {
        const Value moment = grAddUnits(*from, count * step, axis.stepUnit);
        if (grCompareValues(moment, *to) > 0) break;
        // Stops when adding a step no longer leads to a later moment, because the ticks would
        // otherwise repeat up to the limit.
        if (!ticks.empty() && grCompareValues(moment, ticks.back().value) <= 0) break;
        ticks.push_back({moment, count + 1});
    }
    return ticks;
}

int pixelAt(double part, int from, int to) {
    // The half has the sign of the direction, because the cast cuts towards 0. From 100 to 0, a
    // part of 0.256 gives -26.1, then -26, and so pixel 74.
    const double half = from > to ? -0.5 : 0.5;
    // Prevents an overflow if `part` is far outside the range from 0 to 1.
    constexpr double farthest = 1 << 24;
    return static_cast<int>(std::clamp(part * (to - from) + half, -farthest, farthest)) + from;
}

}  // namespace

// Values from 0 to 230 have the unit 50, so the scale ends at 250 and gets five steps of 50.
// Without automatic scaling the given ends stay, and only divisions and steps are computed.
void grAutoScaleNumberAxis(CgrAxis& axis, double lowest, double highest) {
    Bounds bounds = axis.autoScale ? boundsAround(axis, lowest, highest)
                                   : Bounds{toScale(axis, axis.minimum), toScale(axis, axis.maximum)};
    double unit = unitOf(axis, bounds.range());
    if (axis.autoScale) {
        if (axis.roundTo > 0) {
            // On a logarithmic axis, the step from the settings is an ordinary number, so 1000
            // becomes 3 powers of ten. If its logarithm is not positive, the number itself is
            // used.
            const double scaled = toScale(axis, axis.roundTo), asked = scaled > 0 ? scaled : axis.roundTo;
            if (bounds.range() / asked < grFarthest) unit = asked;
        }
        // Adding almost 1 before cutting rounds away from 0 but leaves multiples alone: 4.6 units
        // become 5, and 5 stay 5.
        bounds.high = std::trunc(bounds.high / unit + almostOne) * unit;
        bounds.low = std::trunc(bounds.low / unit - almostOne) * unit + 0.0;  // adding 0.0 turns -0 into 0
        if (bounds.high == bounds.low) bounds.high = toScale(axis, 100);
    }
    axis.divisions = divisionsOf(axis, bounds.range(), unit);
    if (!axis.autoScale) {
        // The ends are fixed, so the step has to fit between them, even if it is not round.
        axis.majorStep = rounded(bounds.range() / (axis.divisions > 0 ? axis.divisions : 5));
    } else if (bounds.low < 0 && bounds.high > 0) {
        axis.divisions = std::max(2, axis.divisions);
        // stepOverZero() may also move the bounds, so they are written to the axis only further
        // down.
        axis.majorStep = stepOverZero(bounds, axis.divisions);
    } else {
        axis.majorStep = axis.divisions > 0 ? rounded(bounds.range() / axis.divisions) : 0;
    }
    const bool mayBeOther = axis.autoScale && axis.scaleType == GraphScale::linear && axis.majorDivisions == 0;
    // Starts again with a round step if the first attempt failed and the settings leave the choice
    // open. Values from -1 to 7000 first give a step of 2333.33. A fifth of their range is 1400.2,
    // so the step becomes 2000 and the scale runs from -2000 to 8000 with five divisions.
    if (mayBeOther && axis.roundTo <= 0 && axis.majorStep > 0 && !isRound(axis.majorStep)) {
        constexpr int usual = 5;
        // Uses the data and not the bounds, which the first attempt has already widened.
        const Bounds data = boundsAround(axis, lowest, highest);
        const double step = axis.majorStep = roundStepFrom(data.range() / usual);
        bounds = {std::floor(data.low / step) * step + 0.0, std::ceil(data.high / step) * step};
        axis.divisions = static_cast<int>(std::lround(bounds.range() / step));
    }
    if (axis.autoScale) {
        axis.maximum = fromScale(axis, bounds.high);
        axis.minimum = fromScale(axis, bounds.low);
    }
    axis.minorStep = axis.minorDivisions > 0 ? rounded(axis.majorStep / axis.minorDivisions) : 0;
}

void grAutoScaleDateAxis(CgrAxis& axis, const VX_DATETIME& lowest, const VX_DATETIME& highest) {
    // Given ends count only if both exist; otherwise the data decide, even without automatic
    // scaling.
    const bool isGiven = !axis.autoScale && !isNull(axis.minimumMoment) && !isNull(axis.maximumMoment);
    VX_DATETIME from = isGiven ? std::get<VX_DATETIME>(axis.minimumMoment) : lowest;
    VX_DATETIME to = isGiven ? std::get<VX_DATETIME>(axis.maximumMoment) : highest;
    if (!isGiven) from = grAtMidnight(from);
    // A single moment has no range, so the scale gets 12 hours or six months after it.
    if (grCompareValues(from, to) == 0)
        to = axis.dataType == GraphData::time ? grAddUnits(to, 12, GraphUnit::hours)
                                              : grAddUnits(to, 6, GraphUnit::months);

    MomentStep step = stepBetween(from, to, axis.dataType);
    if (axis.roundTo > 0 && axis.roundToUnit >= GraphUnit::years && axis.roundToUnit <= GraphUnit::microseconds) {
        // The limits make the number fit an int and keep the step from being 0. Fractions are cut
        // off, so 2.7 units count as 2.
        const MomentStep asked = {axis.roundToUnit, static_cast<int>(std::clamp(axis.roundTo, 1.0, 1e6))};
        // A step that is too fine is ignored: one day in steps of a second would need 86400 ticks.
        if (spanIn(asked.unit, from, to) / asked.count < maxTicks) step = asked;
    }
    alignToUnit(from, to, step);
    // Ticks and pixels use these aligned ends. The minimum and maximum from the settings are
    // overwritten only if the scale is automatic.
    axis.firstMoment = from;
    axis.lastMoment = to;
    if (axis.autoScale) {
        axis.minimumMoment = from;
        axis.maximumMoment = to;
    }
    axis.stepUnit = step.unit;
    axis.majorStep = step.count;
    axis.minorStep = axis.minorDivisions > 0 ? axis.majorStep / axis.minorDivisions : 0;
    // Must come last, because momentTicks() reads the ends, the unit and the step set above. There
    // is one division less than there are ticks.
    axis.divisions = axis.majorDivisions > 0 ? axis.majorDivisions : static_cast<int>(momentTicks(axis).size()) - 1;
}

namespace {

void scaleAxis(CgrAxis& axis, const ValueRange& range) {
    if (axis.dataType == GraphData::number)
        return grAutoScaleNumberAxis(axis, grNumberOf(range.lowest).value_or(0), grNumberOf(range.highest).value_or(0));
    const auto* lowest = std::get_if<VX_DATETIME>(&range.lowest);
    const auto* highest = std::get_if<VX_DATETIME>(&range.highest);
    const bool hasEnds = !axis.autoScale && !isNull(axis.minimumMoment) && !isNull(axis.maximumMoment);
    // Given ends are enough, even without data; the null moments are then not used. With neither,
    // the axis keeps its former scale.
    if (hasEnds || (lowest && highest))
        grAutoScaleDateAxis(axis, lowest ? *lowest : nullDateTime, highest ? *highest : nullDateTime);
}

}  // namespace

void grComputeAxisRanges(CgrGraph& graph) {
    CgrAxis& values = graph.axis(GraphAxis::value);
    // In a stacked chart, the scale must have room for whole stacks and not just for single
    // values.
    if (graph.isStacked) {
        const NumberRange range = grStackedRange(graph);
        scaleAxis(values, {range.lowest, range.highest});
    } else {
        scaleAxis(values, grValueRange(graph, false, values.isLogarithmic()));
    }
    CgrAxis& categories = graph.axis(GraphAxis::category);
    // Only a chart without shared categories has x values that need a scale.
    if (!graph.hasCategories()) scaleAxis(categories, grValueRange(graph, true, categories.isLogarithmic()));
}

std::vector<CgrTick> grTicks(const CgrAxis& axis) {
    return axis.dataType == GraphData::number ? numberTicks(axis) : momentTicks(axis);
}

int grAxisNumberPixel(const CgrAxis& axis, int from, int to, double number) {
    // Numbers that have no logarithm are drawn where 1 is, or at the start if 1 is not on the
    // scale. grAxisZeroPixel() calls this function again, but with 1, so the recursion ends there.
    if (axis.isLogarithmic() && number <= 0) return grAxisZeroPixel(axis, from, to).value_or(from);
    const double low = toScale(axis, axis.minimum), high = toScale(axis, axis.maximum);
    if (!(high > low)) return from;
    // Values beyond an end are drawn at that end. On a scale from 0 to 200 between the pixels 300
    // and 100, the number 50 is at 250.
    return pixelAt((std::clamp(toScale(axis, number), low, high) - low) / (high - low), from, to);
}

// On a logarithmic axis, the zero of the scale is the value 1. There is no pixel if the range does
// not contain it.
std::optional<int> grAxisZeroPixel(const CgrAxis& axis, int from, int to) {
    if (toScale(axis, axis.minimum) > 0 || toScale(axis, axis.maximum) < 0) return {};
    return grAxisNumberPixel(axis, from, to, fromScale(axis, 0));
}

int grAxisValuePixel(const CgrAxis& axis, int from, int to, const Value& value) {
    if (const std::optional<double> number = grNumberOf(value)) return grAxisNumberPixel(axis, from, to, *number);
    const auto* moment = std::get_if<VX_DATETIME>(&value);
    const auto* first = std::get_if<VX_DATETIME>(&axis.firstMoment);
    const auto* last = std::get_if<VX_DATETIME>(&axis.lastMoment);
    // Values that are not moments, axes without a computed range and moments before the range are
    // all placed at the start.
    if (!moment || !first || !last || grCompareValues(value, axis.firstMoment) < 0) return from;
    if (grCompareValues(value, axis.lastMoment) > 0) return to;
    const auto distance = [&](const VX_DATETIME& end) {
        // Steps of months are measured in months, so that they are equally wide although months
        // differ in length.
        return axis.stepUnit == GraphUnit::months ? grMonthsBetween(*first, end) : grSecondsBetween(*first, end);
    };
    const double span = distance(*last);
    return span < 0.0000001 ? from : pixelAt(distance(*moment) / span, from, to);
}

Extent grTickExtent(GraphTick tick, int length, int position, TickSide outside) {
    // An inside tick is on the side opposite to an outside tick. At position 100 with length 5 and
    // the outside before the axis, an outside tick covers 95 to 100, an inside tick 100 to 105,
    // and a straddling one 95 to 105. Other kinds give an empty extent.
    const bool isBefore = outside == TickSide::before ? tick == GraphTick::outside : tick == GraphTick::inside;
    if (tick == GraphTick::straddle) return {position - length, position + length};
    if (tick != GraphTick::inside && tick != GraphTick::outside) return {position, position};
    return isBefore ? Extent{position - length, position} : Extent{position, position + length};
}
