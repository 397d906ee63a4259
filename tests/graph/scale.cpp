// The scales of axes: their steps, and the position of a value on the axis in pixels.
#include "engine/graph/scale.h"

#include "engine/graph/data.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <sstream>

namespace {

// Writes a moment as a date, a time or both, depending on which parts it has. Numbers get the
// usual six digits of a stream, so expected texts are rounded, such as 8.40896. A value without a
// number is written as 0.
std::string text(const Value& value) {
    std::ostringstream out;
    if (const auto* moment = std::get_if<VX_DATETIME>(&value))
        out << toUtf8(plainText(*moment, !hasTime(*moment)   ? DateTimeMode::date
                                         : !hasDate(*moment) ? DateTimeMode::time
                                                             : DateTimeMode::datetime));
    else
        out << grNumberOf(value).value_or(0);
    return out.str();
}

std::string ticksOf(const CgrAxis& axis) {
    std::string all;
    for (const CgrTick& tick : grTicks(axis)) all += (all.empty() ? "" : " ") + text(tick.value);
    return all;
}

// The other members keep their defaults, so each test sets just what it is about.
CgrAxis axisOf(GraphData dataType) {
    CgrAxis axis;
    axis.dataType = dataType;
    return axis;
}

// A text that cannot be read gives the null moment, not an exception. A mistake in a case then
// shows as wrong ticks.
VX_DATETIME moment(std::u16string_view text, DateTimeMode mode) {
    return parseDateTime(text, mode).value_or(nullDateTime);
}

}  // namespace

// Linear scales are widened to whole steps and include 0, even if the values do not: 3 to 47
// becomes 0 to 50, and -80 to -20 ends at 0. Equal values still get an axis with a length.
// Logarithmic scales run between powers of ten, so 5 to 5000 becomes 1 to 10000. As 0 has no
// logarithm, that case starts at 1.
TEST(Scale, numbersGetRoundSteps) {
    const struct {
        GraphScale scale;
        double lowest, highest;
        const char* ticks;
    } cases[] = {
        {GraphScale::linear, 3, 47, "0 10 20 30 40 50"},
        {GraphScale::linear, 0, 0.5, "0 0.25 0.5 0.75 1"},
        {GraphScale::linear, 0, 250, "0 50 100 150 200 250"},
        {GraphScale::linear, -30, 70, "-50 0 50 100"},
        {GraphScale::linear, -80, -20, "-80 -60 -40 -20 0"},
        {GraphScale::linear, -30, 3380, "-1000 0 1000 2000 3000 4000"},
        {GraphScale::linear, 0, 0, "0 5 10"},
        {GraphScale::linear, 7, 7, "0 1 2 3 4 5 6 7"},
        {GraphScale::linear, 0, 0.02, "0 0.005 0.01 0.015 0.02"},
        {GraphScale::linear, 0, 4e300, "0 1e+300 2e+300 3e+300 4e+300"},
        {GraphScale::linear, 0, 3e-9, "0 1.25e-09 2.5e-09 3.75e-09 5e-09"},
        {GraphScale::log10, 5, 5000, "1 10 100 1000 10000"},
        {GraphScale::log10, 0, 0, "1 10"},
    };
    for (const auto& [scale, lowest, highest, ticks] : cases) {
        CgrAxis axis = axisOf(GraphData::number);
        axis.scaleType = scale;
        grAutoScaleNumberAxis(axis, lowest, highest);
        EXPECT_EQ(ticksOf(axis), ticks) << lowest << " to " << highest;
    }
}

TEST(Scale, stepsFollowTheSettingsOfTheAxis) {
    CgrAxis axis = axisOf(GraphData::number);
    // Steps of 20 do not end at 70, so the axis goes on to 80.
    axis.roundTo = 20;
    grAutoScaleNumberAxis(axis, 0, 70);
    EXPECT_EQ(ticksOf(axis), "0 20 40 60 80");

    axis = axisOf(GraphData::number);
    // Without automatic scaling, the values 0 to 1000 do not matter. The four divisions of -5 to 5
    // are 10 / 4 = 2.5 each.
    axis.autoScale = false;
    axis.minimum = -5;
    axis.maximum = 5;
    axis.majorDivisions = 4;
    grAutoScaleNumberAxis(axis, 0, 1000);
    EXPECT_EQ(ticksOf(axis), "-5 -2.5 0 2.5 5");

    // The same axis keeps its four divisions, but starts at 1 instead of -5. Each step now
    // multiplies by the fourth root of 5000, about 8.40896.
    axis.scaleType = GraphScale::log10;
    axis.maximum = 5000;
    grAutoScaleNumberAxis(axis, 0, 0);
    EXPECT_EQ(ticksOf(axis), "1 8.40896 70.7107 594.604 5000") << "there is no logarithm of -5";
}

// Steps begin where the calendar does: on the first of a month, on January 1 or at midnight. The
// axis may thus start well before the lowest value, such as at 00:00 for 08:15. A single day still
// gets several months.
TEST(Scale, stepsOfDatesFollowTheCalendar) {
    using enum DateTimeMode;
    const struct {
        GraphData type;
        DateTimeMode mode;
        const char16_t *lowest, *highest;
        const char* ticks;
    } cases[] = {
        {GraphData::date, date, u"2026-03-03", u"2026-03-13",
         "2026-03-03 2026-03-05 2026-03-07 2026-03-09 2026-03-11 2026-03-13"},
        {GraphData::date, date, u"2026-01-20", u"2026-07-20",
         "2026-01-01 2026-02-01 2026-03-01 2026-04-01 2026-05-01 2026-06-01 2026-07-01 2026-08-01"},
        {GraphData::date, date, u"2001-05-01", u"2020-12-31", "2001-01-01 2006-01-01 2011-01-01 2016-01-01 2021-01-01"},
        {GraphData::date, date, u"2026-02-14", u"2026-02-14",
         "2026-02-01 2026-03-01 2026-04-01 2026-05-01 2026-06-01 2026-07-01 2026-08-01 2026-09-01"},
        {GraphData::time, time, u"08:15:00", u"11:40:00",
         "00:00:00:000000 02:00:00:000000 04:00:00:000000 06:00:00:000000 08:00:00:000000 10:00:00:000000 "
         "12:00:00:000000"},
    };
    for (const auto& [type, mode, lowest, highest, ticks] : cases) {
        CgrAxis axis = axisOf(type);
        grAutoScaleDateAxis(axis, moment(lowest, mode), moment(highest, mode));
        EXPECT_EQ(ticksOf(axis), ticks);
    }
}

TEST(Scale, fixedMinimumAndMaximumDoNotChange) {
    CgrAxis axis = axisOf(GraphData::date);
    axis.autoScale = false;
    axis.minimumMoment = *makeDate(2024, 1, 10);
    axis.maximumMoment = *makeDate(2024, 5, 5);
    std::string first;
    // Scales the same axis repeatedly, as repeated painting would. If scaling moved the fixed
    // limits, the ticks would drift from one round to the next.
    for (int painting = 0; painting < 3; ++painting) {
        grAutoScaleDateAxis(axis, *makeDate(2024, 2, 1), *makeDate(2024, 2, 2));
        if (first.empty()) first = ticksOf(axis);
        EXPECT_EQ(ticksOf(axis), first);
    }
    EXPECT_EQ(first.substr(0, 10), "2024-01-10");
    // The maximum is read from the axis and not from the last tick, because a step need not end
    // there.
    EXPECT_EQ(text(axis.maximumMoment), "2024-05-05");
}

// These 30 years have 10957 days, so a tick for each second would mean more than 900 million of
// them. The requested step must give way to a larger one.
TEST(Scale, tooManyStepsAreAvoided) {
    CgrAxis axis = axisOf(GraphData::date);
    axis.roundTo = 1;
    axis.roundToUnit = GraphUnit::seconds;
    grAutoScaleDateAxis(axis, *makeDate(1990, 1, 1), *makeDate(2020, 1, 1));
    EXPECT_LT(grTicks(axis).size(), 20u);
}

// The two pixels belong to the minimum and the maximum, in this order. The first may be the larger
// one, as on a vertical axis. Values outside end at the nearer edge, even one as large as 1e300.
TEST(Scale, valuesAreConvertedToPixelsWithinTheAxis) {
    CgrAxis axis = axisOf(GraphData::number);
    axis.minimum = 0;
    axis.maximum = 100;
    EXPECT_EQ(grAxisNumberPixel(axis, 300, 100, 50), 200);
    EXPECT_EQ(grAxisNumberPixel(axis, 300, 100, -1), 300);
    EXPECT_EQ(grAxisNumberPixel(axis, 300, 100, 1e300), 100);
    EXPECT_EQ(grAxisZeroPixel(axis, 300, 100), 300);
    axis.minimum = 10;
    // Zero is now below the minimum and has no pixel, unlike other values, which are moved to the
    // edge.
    EXPECT_FALSE(grAxisZeroPixel(axis, 300, 100));

    axis.scaleType = GraphScale::log10;
    // From 1 to 1000 there are three powers of ten on 300 pixels, so 10 is at 100. A negative
    // number has no logarithm and is put at the start.
    axis.minimum = 1;
    axis.maximum = 1000;
    EXPECT_EQ(grAxisNumberPixel(axis, 0, 300, 10), 100);
    EXPECT_EQ(grAxisNumberPixel(axis, 0, 300, -7), 0);

    CgrAxis dates = axisOf(GraphData::date);
    grAutoScaleDateAxis(dates, *makeDate(2026, 1, 1), *makeDate(2026, 7, 1));
    // With steps of months, all months are equally wide, here 100 pixels. March 15 is at 200 + 100
    // * 14 / 31, about 245. Counting days would give 600 * 73 / 181, about 242, so the next check
    // depends on this unit.
    EXPECT_EQ(dates.stepUnit, GraphUnit::months);
    EXPECT_EQ(grAxisValuePixel(dates, 0, 600, *makeDate(2026, 3, 15)), 245);  // two months and 14 of 31 days
    EXPECT_EQ(grAxisValuePixel(dates, 0, 600, *makeDate(2025, 3, 15)), 0);
}
