// The functions with which programs and scripts change a chart.
#include "engine/graph/functions.h"

#include "engine/graph/data.h"
#include "engine/graph/names.h"
#include "platform/tables/table_file.h"
#include "platform/text/unicode.h"
#include "platform/values/date_time.h"

#include <gtest/gtest.h>

#include <cmath>
#include <fstream>
#include <iterator>
#include <limits>

namespace {

// Calls the functions that programs use on a chart and compares their answers and the state they
// leave behind. Series, categories and items are counted from 1, and inserting gives the position
// of the new entry. Negative answers mean a refusal, after which the tests expect the old state.
// The helpers join names in the order of the chart, so that one comparison covers content and
// order, and they fill in items by category.
std::string categoriesOf(const CgrGraph& graph) {
    std::string all;
    for (int position = 1; position <= graph.categoryCount(); ++position)
        all += toUtf8(BGR_GetCategoryLabel(graph, position));
    return all;
}
std::string seriesOf(const CgrGraph& graph) {
    std::string all;
    for (int series = 1; series <= graph.seriesCount(); ++series) all += toUtf8(BGR_GetSeriesName(graph, series)) + " ";
    return all;
}
// With 0 as the position, the category decides where the item goes. A refused item would make
// later comparisons misleading, so the answer is checked here.
void add(CgrGraph& graph, int series, const char16_t* category, double value) {
    const Value values[] = {Text(category), value};
    EXPECT_GT(BGR_InsertItemObData(graph, series, 0, values), 0);
}

}  // namespace

// A value within the range is stored and answered with 0. One outside is replaced by the nearest
// limit and answered with 1: a gap of 1000 becomes 999, a depth of 9 becomes 10.
TEST(Functions, settingsStayWithinTheirRange) {
    CgrGraph graph({400, 300});
    const struct {
        int (*set)(CgrGraph&, int);
        int value, answer, stored;
        // Lambdas without captures convert to function pointers, so settings that are read
        // straight from a member fit into the same table.
        int (*get)(const CgrGraph&);
    } cases[] = {
        {BGR_SetGap, 37, 0, 37, BGR_GetGap},
        {BGR_SetGap, -5, 1, 0, BGR_GetGap},
        {BGR_SetGap, 1000, 1, 999, BGR_GetGap},
        {BGR_SetDepth, 9, 1, 10, BGR_GetDepth},
        {BGR_SetDepth, 501, 1, 500, BGR_GetDepth},
        {BGR_SetOverlap, 50, 0, 50, BGR_GetOverlap},
        {BGR_SetElevation, 91, 1, 90, [](const CgrGraph& g) { return g.elevation; }},
        {BGR_SetPerspective, 0, 1, 1, [](const CgrGraph& g) { return g.perspective; }},
    };
    for (const auto& each : cases) {
        EXPECT_EQ(each.set(graph, each.value), each.answer) << each.value;
        EXPECT_EQ(each.get(graph), each.stored);
    }
    // A stacked bar chart refuses an overlap and a third dimension. The 50 is still the value from
    // the table above, which shows that the refused call stored nothing. Choosing the type it
    // already has gives 1.
    BGR_SetGraphType(graph, GraphType::stackedBar);
    EXPECT_EQ(BGR_SetOverlap(graph, 10), -1);
    EXPECT_EQ(BGR_GetOverlap(graph), 50);
    EXPECT_EQ(BGR_Set3D(graph, true), -1);
    EXPECT_EQ(BGR_SetGraphType(graph, GraphType::stackedBar), 1);
}

TEST(Functions, seriesAreSortedAndGetPaletteColoursInThisOrder) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"Gamma", 0);
    BGR_CreateSeries(graph, u"Alpha", 0);
    // Beta is created last but sorted between the others, so the answer is its sorted position.
    // The next call finds the same series, because the overlay prefix does not count as part of
    // the name.
    EXPECT_EQ(BGR_CreateSeries(graph, u"Beta", 0), 2);
    EXPECT_EQ(BGR_CreateSeries(graph, u"@overlay\tBeta", 0), 2) << "it is there already";
    EXPECT_EQ(seriesOf(graph), "Alpha Beta Gamma ");
    std::uint32_t color = 0;
    // The palette follows the position and not the order of creation: Gamma came first, but has
    // the third colour.
    for (int series = 1; series <= 3; ++series) {
        BGR_GetSeriesColor(graph, series, color);
        EXPECT_EQ(color, grSeriesPaletteColor(series));
    }
    BGR_SetSeriesSort(graph, static_cast<int>(GraphSort::descending));
    EXPECT_EQ(seriesOf(graph), "Gamma Beta Alpha ");

    // The prefix is accepted in capitals and in small letters. A line chart has no overlays, so
    // the change of type must clear the mark of an existing series.
    const int overlay = BGR_CreateSeries(graph, u"@OVERLAY\tTrend", 0);
    EXPECT_TRUE(graph.seriesAt(overlay)->isOverlay);
    BGR_SetGraphType(graph, GraphType::line);
    EXPECT_FALSE(graph.seriesAt(overlay)->isOverlay);
}

// The values 1, 2 and 3 belong to A, B and C, so a value shows at once whether an item has moved
// away from its category.
TEST(Functions, itemsOfAChartKeepTheirCategoryIfCategoriesAreAddedOrSorted) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    BGR_CreateSeries(graph, u"Two", 0);
    add(graph, 1, u"C", 3);
    add(graph, 1, u"A", 1);
    add(graph, 2, u"B", 2);
    EXPECT_EQ(categoriesOf(graph), "ABC");
    EXPECT_EQ(BGR_GetItemNumber(graph, 1, 3, ItemPart::y), 3);
    // The second series brought in B, for which the first series has no item. Its place is filled
    // with null, so that the positions of items and categories still match.
    EXPECT_TRUE(BGR_ItemIsNull(graph, 1, 2));
    BGR_SetCategorySort(graph, static_cast<int>(GraphSort::descending));
    EXPECT_EQ(categoriesOf(graph), "CBA");
    EXPECT_EQ(BGR_GetItemNumber(graph, 1, 1, ItemPart::y), 3);
    EXPECT_EQ(BGR_GetItemNumber(graph, 2, 2, ItemPart::y), 2);
    EXPECT_EQ(BGR_DeleteCategory(graph, Text(u"B")), 0);
    // Without B, the order is C and A, so the item of A moves from position 3 to 2. Deleting B a
    // second time is refused.
    EXPECT_EQ(BGR_GetItemNumber(graph, 1, 2, ItemPart::y), 1);
    EXPECT_EQ(BGR_DeleteCategory(graph, Text(u"B")), -1);
}

// Items without a category still take up places, which can be named later. B becomes the second
// category instead of a third one, and the items keep their values: item 1 has 5 and item 2 has 6,
// hence item + 4. This must hold with and without sorting.
TEST(Functions, categoriesCanGetTheirNamesAfterItemsWereAdded) {
    for (const bool isSorted : {true, false}) {
        CgrGraph graph({400, 300});
        if (!isSorted) BGR_SetCategorySort(graph, static_cast<int>(GraphSort::none));
        BGR_CreateSeries(graph, u"One", 0);
        for (const double value : {5.0, 6.0}) EXPECT_GT(BGR_InsertItem(graph, 1, 0, value, {}), 0);
        EXPECT_EQ(BGR_SetCategoryLabel(graph, 1, Text(u"A")), 1);
        EXPECT_EQ(BGR_InsertCategory(graph, 0, Text(u"B")), 2);
        for (const int item : {1, 2}) EXPECT_EQ(BGR_GetItemNumber(graph, 1, item, ItemPart::y), item + 4);
    }
}

// The first call answers 0 because it changes the colour, the second one 1 because the item has it
// already. The colour of the series stays that of the palette.
TEST(Functions, changingTheColourOfAnItemKeepsThoseOfOtherItems) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"", 0);
    add(graph, 1, u"A", 1);
    add(graph, 1, u"B", 1);
    std::uint32_t color = 0;
    EXPECT_EQ(BGR_SetItemColor(graph, 1, 1, 0x123456), 0);
    EXPECT_EQ(BGR_SetItemColor(graph, 1, 1, 0x123456), 1);
    BGR_GetSeriesColor(graph, 1, color);
    EXPECT_EQ(color, grSeriesPaletteColor(1));
    // The item keeps its colour when the chart becomes a pie. There the palette is applied by item
    // instead of by series, so the second slice has the second colour.
    BGR_SetGraphType(graph, GraphType::pie);
    BGR_GetItemColor(graph, 1, 1, color);
    EXPECT_EQ(color, 0x123456u);
    BGR_GetItemColor(graph, 1, 2, color);
    EXPECT_EQ(color, grSeriesPaletteColor(2)) << "slices differ";
    EXPECT_EQ(BGR_SetItemColor(graph, 1, 9, 0), -1);
}

// Texts and dates cannot share a category axis. Adding a date therefore turns the axis into one
// for dates and drops the item of A, which leaves one category and one item.
TEST(Functions, changingTheTypeOfDataRemovesOldItems) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    add(graph, 1, u"A", 1);
    const Value byDate[] = {*makeDate(2026, 5, 1), 7.0};
    EXPECT_EQ(BGR_InsertItemObData(graph, 1, 0, byDate), 1);
    EXPECT_EQ(graph.categoryCount(), 1);
    EXPECT_EQ(BGR_GetItemCount(graph, 1), 1);
    EXPECT_EQ(BGR_SetDataType(graph, GraphAxis::category, GraphData::date), 1) << "it is that already";
    BGR_SetGraphType(graph, GraphType::stackedColumn);
    // A refused type must not drop any items, although an accepted change of type does.
    EXPECT_EQ(BGR_SetDataType(graph, GraphAxis::value, GraphData::time), -1);
    EXPECT_EQ(BGR_GetItemCount(graph, 1), 1);
}

// The checks must come before any change. If the date were applied first, the axis would change
// its type and lose the item with the value 5.
TEST(Functions, refusedItemsChangeNothing) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    add(graph, 1, u"A", 5);
    const double numbers[] = {1, std::numeric_limits<double>::quiet_NaN()};
    EXPECT_EQ(BGR_InsertItemDouble(graph, 1, 1, numbers), -1);
    const Value date[] = {*makeDate(2026, 5, 1)};
    EXPECT_EQ(BGR_SetItemObData(graph, 1, grMaxItems + 1, date), -1);
    EXPECT_EQ(BGR_GetItemCount(graph, 1), 1);
    EXPECT_EQ(BGR_GetItemNumber(graph, 1, 1, ItemPart::y), 5);
    const Value withCategory[] = {Text(u"B"), 7.0};  // a new category goes to the end
    EXPECT_EQ(BGR_InsertItemObData(graph, 1, grMaxItems + 1, withCategory), 2);
}

// Setting the look of the legend makes its colours its own, even though they equal those of the
// chart at that moment. Later changes of the chart then pass it by, whereas the title, whose look
// was not set, follows them.
TEST(Functions, textsKeepTheirOwnColoursIfTheChartGetsNewOnes) {
    CgrGraph graph({400, 300});
    constexpr std::uint32_t white = 0xFFFFFF, red = 0xFF;
    VX_TEXT_LOOK look;
    BGR_GetDisplayAttributes(graph, GraphText::legend, look);
    look.backColor = BGR_GetBkColor(graph);
    BGR_SetDisplayAttributes(graph, GraphText::legend, look);
    BGR_SetBkColor(graph, white / 2);
    BGR_SetColor(graph, red);
    VX_TEXT_LOOK legend, title;
    BGR_GetDisplayAttributes(graph, GraphText::legend, legend);
    BGR_GetDisplayAttributes(graph, GraphText::title, title);
    EXPECT_EQ(legend.backColor, look.backColor);
    EXPECT_EQ(legend.textColor, look.textColor);
    EXPECT_EQ(title.textColor, red) << "it has none of its own";
}

// A full turn is 3600, so the unit is a tenth of a degree. Values are brought into the range from
// 0 to below 3600: -900 gives 2700, and 3600 gives 0.
TEST(Functions, rotationsOfTextsStayBelowAFullTurn) {
    CgrGraph graph({400, 300});
    for (const auto& [given, kept] : {std::pair{-900, 2700}, {3600, 0}, {450, 450}}) {
        VX_TEXT_LOOK look;
        BGR_GetDisplayAttributes(graph, GraphText::title, look);
        look.escapement = given;
        BGR_SetDisplayAttributes(graph, GraphText::title, look);
        BGR_GetDisplayAttributes(graph, GraphText::title, look);
        EXPECT_EQ(look.escapement, kept);
    }
}

// The prefix stays in the stored name but is left out when names are compared. So creating "c"
// finds series 1 instead of adding another one.
TEST(Functions, seriesAreFoundWithoutTheOverlayPrefix) {
    CgrGraph graph({400, 300});
    for (const char16_t* name : {u"a", u"b"}) BGR_CreateSeries(graph, name, 0);
    BGR_SetSeriesName(graph, 1, u"@OVERLAY\tc");
    EXPECT_EQ(BGR_GetSeriesByName(graph, u"c"), 1);
    EXPECT_EQ(BGR_CreateSeries(graph, u"c", 0), 1);
    // Goes through another order first, so that the last call really has to sort. With its prefix
    // the second name would come before "b", so the result shows that sorting ignores the prefix
    // too.
    BGR_SetSeriesSort(graph, 2);
    BGR_SetSeriesSort(graph, 1);
    EXPECT_EQ(seriesOf(graph), "b @OVERLAY\tc ");
}

// Items that are not a number or are infinite keep their place, so that the third value is still
// found at position 3.
TEST(Functions, numbersThatAreNotFiniteAreNull) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    for (const double value : {std::nan(""), HUGE_VAL, 1.0}) BGR_InsertItem(graph, 1, 0, value, Text());
    EXPECT_TRUE(BGR_ItemIsNull(graph, 1, 1));
    EXPECT_TRUE(BGR_ItemIsNull(graph, 1, 2));
    EXPECT_FALSE(BGR_ItemIsNull(graph, 1, 3));
}

// A range needs a minimum that is really smaller, so 5 and 5 are refused as well. Setting one end
// compares it with the stored other end: a maximum of 1 fails against the minimum of 1.
TEST(Functions, minimumMustBeBelowTheMaximum) {
    CgrGraph graph({400, 300});
    EXPECT_EQ(BGR_SetAxisMinMaxVal(graph, GraphAxis::value, 5, 5), -1);
    EXPECT_EQ(BGR_SetAxisMinMaxVal(graph, GraphAxis::value, 1, 5), 0);
    EXPECT_EQ(BGR_SetAxisMaxVal(graph, GraphAxis::value, 1), -1);
    EXPECT_EQ(BGR_SetAxisMinVal(graph, GraphAxis::value, -7), 0);
    EXPECT_EQ(BGR_SetAxisMinMaxVal(graph, GraphAxis::category, 1, 5), 1);
    // Unreadable text and a wrong order have different codes. Neither call touches the stored
    // range, so the maximum is still the 5 from the accepted pair.
    EXPECT_EQ(BGR_SetAxisMinMaxValString(graph, GraphAxis::value, u"2", u"x"), -2);
    EXPECT_EQ(BGR_SetAxisMinMaxValString(graph, GraphAxis::value, u"3", u"2"), -3);
    EXPECT_EQ(graph.axis(GraphAxis::value).maximum, 5);

    // Ends given as dates need a date axis, so the type is set first. The minimum must be set
    // before the maximum, and each refusal has a code of its own: -1 without a minimum, -4 for a
    // maximum that is not later, -3 for a minimum after the maximum.
    BGR_SetDataType(graph, GraphAxis::category, GraphData::date);
    EXPECT_EQ(BGR_SetAxisMaxValDateTime(graph, GraphAxis::category, *makeDate(2026, 5, 1)), -1)
        << "the lower end comes first";
    EXPECT_EQ(BGR_SetAxisMinValDateTime(graph, GraphAxis::category, *makeDate(2026, 5, 1)), 0);
    EXPECT_EQ(BGR_SetAxisMaxValDateTime(graph, GraphAxis::category, *makeDate(2026, 5, 1)), -4);
    EXPECT_EQ(BGR_SetAxisMaxValDateTime(graph, GraphAxis::category, *makeDate(2026, 6, 1)), 0);
    EXPECT_EQ(BGR_SetAxisMinValDateTime(graph, GraphAxis::category, *makeDate(2026, 7, 1)), -3);
}

TEST(Functions, itemsCanBeSavedAsAFile) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    BGR_CreateSeries(graph, u"Two", 0);
    add(graph, 1, u"A", 1.5);
    add(graph, 2, u"B", -2);
    const std::string path = testing::TempDir() + "chart.csv";
    ASSERT_EQ(BGR_SaveAs(graph, path, TableFormat::csv, false, Encoding::utf8), 1);
    std::ifstream file(path);
    // Places that are null are not written: series One has nothing for B and series Two nothing
    // for A, so there are two lines and not four.
    EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), "One,A,1.5\r\nTwo,B,-2\r\n");
    EXPECT_EQ(BGR_SaveAs(graph, testing::TempDir() + "no/folder/chart.csv", TableFormat::csv, false, Encoding::utf8),
              -1);
}

// Codes without a name give an empty optional, which is compared as an empty text. The way back is
// tried just for codes that have a name.
TEST(Functions, codesAreConvertedToNamesAndBack) {
    const struct {
        GraphNames kind;
        int code;
        const char16_t* name;  // null if the code has no name
    } cases[] = {
        {GraphNames::element, int(GraphElement::displayDefinition), u"Display Definition"},
        {GraphNames::element, int(GraphElement::none), u"None"},
        {GraphNames::element, 54, nullptr},
        {GraphNames::dataType, int(GraphData::text), u"String"},
        {GraphNames::dataType, 0, nullptr},
        {GraphNames::legend, int(LegendPlace::bottom), u"Bottom"},
        {GraphNames::legend, 5, nullptr},
        {GraphNames::text, int(GraphText::pie), u"Pie Graph Labels"},
        {GraphNames::tick, int(GraphTick::straddle), u"Straddle"},
    };
    for (const auto& [kind, code, name] : cases) {
        EXPECT_EQ(Text(grNameOf(kind, code).value_or(u"")), name ? name : u"");
        if (name) { EXPECT_EQ(grCodeOf(kind, name), code); }
    }
    EXPECT_EQ(grCodeOf(GraphNames::sort, u"ascending"), grNoCode);
    // The choices come in the order in which they are offered, which is not that of their codes.
    EXPECT_EQ(grChoices(GraphNames::legend), std::vector({0, 4, 3, 1, 2}));
    EXPECT_EQ(grTextChoices(true).size(), 3u);
    EXPECT_EQ(grUnitChoices(GraphData::time).back(), GraphUnit::byDefault);
}

namespace {

VX_DATETIME day(int number) { return *makeDate(2024, 1, number); }
VX_DATETIME noon(int number) { return joinDateTime(day(number), *makeTime(12, 0, 0)); }
int insert(CgrGraph& graph, const Value& category, const Value& value) {
    const Value values[] = {category, value};
    return BGR_InsertItemObData(graph, 1, 0, values);
}

}  // namespace

// Changes a chart from one type to another one and back, for all pairs of types. The chart has texts, numbers or dates,
// if its type accepts them.
TEST(Functions, dataSurvivesChangesOfTheChartType) {
    // The dateTime row mixes plain dates with a time at noon among its values, since both may
    // occur on one axis.
    const struct {
        GraphData type;
        Value categories[3], values[3];
    } kinds[] = {
        {GraphData::text, {Text(u"A"), Text(u"B"), Text(u"C")}, {1.0, 2.0, 3.0}},
        {GraphData::number, {1.0, 2.0, 3.0}, {1.0, 2.0, 3.0}},
        {GraphData::date, {day(1), day(2), day(3)}, {day(4), day(5), day(6)}},
        {GraphData::dateTime, {noon(1), noon(2), noon(3)}, {day(4), noon(5), day(6)}},
    };
    for (const auto& kind : kinds) {
        for (const GraphType first : allKinds<GraphType>) {
            for (const GraphType between : allKinds<GraphType>) {
                CgrGraph graph({400, 300});
                BGR_SetGraphType(graph, first);
                BGR_CreateSeries(graph, u"One", 0);
                // Not every type of chart takes every type of data. Such combinations are left
                // out, because the insertions below must succeed.
                if (!grAcceptsDataType(graph, GraphAxis::category, kind.type)) continue;
                if (!grAcceptsDataType(graph, GraphAxis::value, grValueKind(kind.values[0]))) continue;
                for (int i = 0; i < 3; ++i) ASSERT_GT(insert(graph, kind.categories[i], kind.values[i]), 0);
                // The types are noted after the insertion, since the first item can change the
                // type of an axis.
                const GraphData types[] = {graph.axis(GraphAxis::category).dataType,
                                           graph.axis(GraphAxis::value).dataType};
                BGR_SetGraphType(graph, between);
                BGR_SetGraphType(graph, first);
                EXPECT_EQ(graph.axis(GraphAxis::category).dataType, types[0])
                    << int(kind.type) << " " << int(first) << " " << int(between);
                EXPECT_EQ(graph.axis(GraphAxis::value).dataType, types[1])
                    << int(kind.type) << " " << int(first) << " " << int(between);
                // An item whose type the axis no longer had would drop the old items. If all three
                // places are still filled afterwards, the axis takes the same data as before.
                insert(graph, kind.categories[2], kind.values[2]);
                for (int item = 1; item <= 3; ++item) EXPECT_FALSE(BGR_ItemIsNull(graph, 1, item)) << item;
            }
        }
    }
}

// Unlike texts and dates, dates with and without a time are compatible: the axis becomes one for
// both and keeps its items. The sorted order is day 2, day 3, midnight of day 4 and noon of day 4,
// so the value 2 moves to position 4.
TEST(Functions, datesWithAndWithoutATimeShareAnAxis) {
    CgrGraph graph({400, 300});
    BGR_CreateSeries(graph, u"One", 0);
    insert(graph, day(2), 1.0);
    insert(graph, noon(4), 2.0);
    insert(graph, day(3), 3.0);
    insert(graph, day(4), 4.0);
    EXPECT_EQ(graph.axis(GraphAxis::category).dataType, GraphData::dateTime);
    EXPECT_EQ(BGR_GetItemCount(graph, 1), 4);
    EXPECT_EQ(BGR_FindCategory(graph, day(4)), 3) << "midnight comes before noon";
    EXPECT_EQ(BGR_GetItemNumber(graph, 1, 4, ItemPart::y), 2);
}

// Changing the type leaves the three sample series in place. After the reset and the first own
// item, a new type, colour or order must not bring them back.
TEST(Functions, sampleDataDoesNotReturnAfterOwnDataWasAdded) {
    CgrGraph graph({400, 300});
    BGR_CreateSampleData(graph, 1);
    BGR_SetGraphType(graph, GraphType::bar);
    EXPECT_EQ(BGR_GetSeriesCount(graph), 3) << "so far it belongs to the chart";
    BGR_Reset(graph, 0);
    BGR_CreateSeries(graph, u"Berlin", 0);
    add(graph, 1, u"A", 1);
    BGR_SetGraphType(graph, GraphType::line);
    BGR_SetBkColor(graph, 0xFFFFFF);
    BGR_SetSeriesSort(graph, static_cast<int>(GraphSort::descending));
    EXPECT_EQ(seriesOf(graph), "Berlin ");
}

TEST(Functions, systemColoursStaySystemColours) {
    CgrGraph graph({400, 300});
    BGR_SetColor(graph, 0x08000005);
    EXPECT_EQ(graph.colors.foreground, 0x08000005u);
    // The colour that was read is set again, and the second round shows that this did not turn it
    // into a different one. The masks leave the colour itself, without the bits above it.
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(BGR_GetColor(graph) & 0xFFFFFF, systemColor(5) & 0xFFFFFF);
        BGR_SetColor(graph, BGR_GetColor(graph));
    }
}
