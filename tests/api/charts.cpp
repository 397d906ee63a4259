// Charts as programs and script languages use them: in windows, in files and in reports.
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/graph.h"
#include "orvex/graph_methods.h"
#include "orvex/graph_scripts.h"
#include "orvex/paint.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/windows/dialogs.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>
#include <algorithm>

#include <filesystem>
#include <fstream>
#include <iterator>
#include <random>

namespace {

VX_CALL_VALUE number(double value) { return {.kind = VX_CALL_NUMBER, .number = value}; }
VX_CALL_VALUE text(const char16_t* value) { return {.kind = VX_CALL_TEXT, .text = value}; }

// A call of a method by a script.
struct Script {
    // The call points into the member `values`, not into the parameter, so the vector must not
    // grow afterwards. A copied Script would still point into the vector of the one it was copied
    // from.
    Script(VX_HANDLE object, std::vector<VX_SCRIPT_VALUE> given) : values(given) {
        call.object = object;
        call.values = values.data();
    }
    // Works only for methods that report success, since any return other than 1 fails the test.
    // The result is a reference into this object: a temporary Script must be read in the same
    // expression, and a second call overwrites the first result.
    const VX_CALL_VALUE& operator()(int (*method)(VX_SCRIPT_CALL*, int)) {
        EXPECT_EQ(method(&call, static_cast<int>(values.size())), 1);
        return call.result;
    }
    // Methods also write their answers into these entries, so tests read them again after the
    // call.
    std::vector<VX_SCRIPT_VALUE> values;
    VX_SCRIPT_CALL call{};
};
VX_SCRIPT_VALUE any(int value) { return {.value = number(value)}; }
VX_SCRIPT_VALUE any(const char16_t* value) { return {.value = text(value)}; }

// The rows are Plum with 3 and Apple with 7, so Plum is category 1 and Apple is category 2. The
// graph clause runs over two literals, and the space at the end of the first is what separates
// category from values.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) header(height=200) detail(height=10)"
    uR"(table(column=(type=char(9) name=fruit dbname="f") column=(type=long name=stock dbname="s")))"
    uR"(data("Plum", 3, "Apple", 7))"
    uR"(graph(band=header name=chart x="10" y="20" width="300" height="180" graphtype="7" category="fruit" )"
    uR"(values="stock"))";

// The caller gets only the window and ends it with vxDestroyWindow, after which the handles of the
// charts in the report no longer work.
VX_HANDLE reportInWindow() {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    const VX_HANDLE window = vxCreateWindow(nullptr, u"Report", 0x10000000, 0, 0, 400, 300, 0, 0, nullptr, report);
    EXPECT_GE(orvexPixel(window, 0, 0), 0);  // paints the report, because its charts do not exist before
    return window;
}

// Binary mode keeps line ends as they are, so tests can compare "\r\n" exactly. A file that cannot
// be opened gives an empty string, which makes the comparison fail instead of throwing.
std::string contentOf(const std::string& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

class Charts : public testing::Test {
protected:
    // Runs once, before the first test of the suite, and not before each test.
    static void SetUpTestSuite() { orvexStandAlone(); }
};

}  // namespace

TEST_F(Charts, destroyingAChartFreesItsExpressionsButNotItsCopy) {
    const VX_HANDLE first = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    BGR_SetTitle(first, u"First");
    const VX_HANDLE second = BGR_CopyGraph(first);
    EXPECT_EQ(BGR_GetLastGraph(), second);
    EXPECT_EQ(BGR_DestroyGraph(first), 0);
    // A handle stays harmless to use after its chart is gone: destroying again gives -1 and the
    // title is null. The copy has a title of its own and keeps it.
    EXPECT_EQ(BGR_DestroyGraph(first), -1);
    EXPECT_EQ(BGR_GetTitle(first), nullptr);
    EXPECT_EQ(BGR_GetTitle(second), std::u16string(u"First"));

    VX_HANDLE anchor = 0;
    // The anchor is the handle of a report that belongs to the chart. Its columns hold the texts
    // of the chart as expressions, which is why ordinary report functions such as
    // vxGetColumnNumber and vxDescribe work on it.
    EXPECT_EQ(BGR_SetExpressionAnchor(second, 0, &anchor), 0);
    EXPECT_NE(vxGetProgram(anchor), 0u);
    EXPECT_GT(BGR_GetExpressionComputeColumnNumber(second, 1), 0);
    EXPECT_EQ(BGR_DestroyExpressionAnchor(second), 1) << "it is held";
    EXPECT_GT(vxGetColumnNumber(anchor, u"series"), 0);
    VX_TEXT_LOOK look;
    // All attributes are read first, because the whole structure is written back and only the text
    // is meant to change.
    BGR_GetDisplayAttributes(second, 1, &look);
    look.text = u"upper(title)";
    BGR_SetDisplayAttributes(second, 1, &look);
    // The description is null if the anchor has gone. The check below keeps a null pointer from
    // reaching the string constructor and gives a readable failure instead.
    const char16_t* const expression = vxDescribe(anchor, u"displaytitle.expression");
    EXPECT_EQ(expression ? std::u16string(expression) : u"the report is gone", u"upper(title)");
    vxStgFree(anchor, expression);
    // The order matters: as long as the anchor is held, destroying it is refused with 1, as seen
    // above.
    BGR_ReleaseExpressionAnchor(second);
    BGR_DestroyExpressionAnchor(second);
    EXPECT_EQ(BGR_SetExpressionAnchorEx(second, 0, &anchor, 6), 0);
    EXPECT_GT(vxGetColumnNumber(anchor, u"sumforcategory"), 0);
    EXPECT_LE(vxGetColumnNumber(anchor, u"series"), 0) << "a category belongs to no series";
    // This anchor is not released first. Destroying the chart ends it all the same, so its handle
    // has no program any more.
    BGR_DestroyGraph(second);
    EXPECT_EQ(vxGetProgram(anchor), 0u);
}

TEST_F(Charts, areShownInAWindowOfTheProgram) {
    const VX_HANDLE window = vxMakeWindow(u"Chart", 300, 200, GraphWindowProc);
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, window, 300, 200);
    BGR_SetGraphType(chart, VX_GRAPH_PIE);
    vxShowWindow(window, 1);
    // Scripts may name either the window or the chart. This call reaches the chart through its
    // window, and the next one adds to series 1 with the handle of the chart itself.
    Script(window, {any(u"Fruit")})(fngrAddSeries);
    Script(chart, {any(1), any(u"Apple"), any(7)})(fngrAddData);
    constexpr int red = 0xFF;
    // One item makes up the whole pie, so a point 40 pixels right of the middle of the 300 by 200
    // window lies inside its slice.
    EXPECT_EQ(orvexPixel(window, 190, 100), red) << "the only slice";

    orvexMouse(window, 190, 100, "move", 0);
    // The two zeros are places for the answer. The method returns the kind of object and
    // overwrites them with the numbers of series and item, here 1 and 1.
    Script pointer(window, {any(0), any(0)});
    EXPECT_EQ(pointer(fngrObjectAtPointer).number, 2) << "an item";
    EXPECT_EQ(pointer.values[0].value.number, 1);
    EXPECT_EQ(pointer.values[1].value.number, 1);
    vxDestroyWindow(window);
    // The chart outlives its window: it still accepts a second series and has to be destroyed
    // separately.
    EXPECT_EQ(Script(chart, {any(u"More")})(fngrAddSeries).number, 2);
    BGR_DestroyGraph(chart);
}

// Each group has a chart. Functions use the chart at which the mouse has pointed last.
TEST_F(Charts, functionsUseTheChartOfTheGroupUnderTheMouse) {
    // Header, detail and group header have no height, so only the group trailers of 100 take up
    // room. The chart of North lies at y 0 to 100 and that of South at 100 to 200.
    const VX_HANDLE report = vxCompile(
        u"release 10; orvex(units=1) header(height=0) detail(height=0)"
        uR"(table(column=(type=char(9) name=shop dbname="s") column=(type=long name=sold dbname="n")))"
        uR"(data("North", 3, "South", 7) group(level=1 header.height=0 trailer.height=100 by=("shop")))"
        uR"(graph(band=trailer.1 name=chart x="0" y="0" width="200" height="100" graphtype="7" title="" )"
        uR"(category="shop" values="sold" range=2))",
        nullptr, nullptr, nullptr);
    const VX_HANDLE window = vxCreateWindow(nullptr, u"Report", 0x10000000, 0, 0, 300, 300, 0, 0, nullptr, report);
    ASSERT_GE(orvexPixel(window, 0, 0), 0);
    const struct {
        int y;
        double sold;
    } groups[] = {{60, 3}, {160, 7}, {60, 3}};
    // The arguments of fngrGetData are the same in each round, so only the mouse decides which
    // chart answers. Heights 60 and 160 are the same place in the two charts, and going back to 60
    // must bring back 3.
    for (const auto& [y, sold] : groups) {
        orvexMouse(window, 100, y, "move", 0);
        Script pointer(window, {any(u"chart"), any(0), any(0)});
        EXPECT_EQ(pointer(fngrObjectAtPointer).number, 2) << "an item, at " << y;
        EXPECT_EQ(Script(window, {any(u"chart"), any(1), any(1)})(fngrGetData).number, sold);
    }
    vxDestroyWindow(window);
}

TEST_F(Charts, programChangesSeveralSettingsOfAnAxisInOneCall) {
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    VX_AXIS_VALUES axis;
    ASSERT_EQ(BGR_GetAxisValues(chart, 2, &axis), 0);
    EXPECT_EQ(axis.autoScale, 1);
    EXPECT_EQ(axis.valueText.height, 0) << "it follows the chart";
    // Only these members change. The others go back as they were read, because the call takes the
    // settings of the axis as a whole.
    axis.autoScale = 0;
    axis.minimum = 10;
    axis.maximum = 20;
    axis.label = u"Stock";
    axis.valueText.format = u"0.00";
    axis.valueText.alignment = 7;
    ASSERT_EQ(BGR_SetAxisValues(chart, 2, &axis), 0);
    EXPECT_EQ(BGR_GetAxisLabel(chart, 2), std::u16string(u"Stock"));
    char16_t end[9];
    // The maximum 20 is written with the format just set, "0.00", which gives "20.00". With its
    // ending zero that takes 6 of the 9 characters.
    EXPECT_EQ(BGR_GetAxisMaxValString(chart, 2, end, 9), std::u16string(u"20.00"));
    VX_TEXT_LOOK look;
    BGR_GetDisplayAttributes(chart, 7, &look);
    // The alignment 7 given above was not taken over and reads as 0, while the other settings of
    // the same call took effect.
    EXPECT_EQ(look.alignment, 0);
    look.format = u"[nonsense";
    BGR_SetDisplayAttributes(chart, 7, &look);
    EXPECT_EQ(BGR_GetAxisMaxValString(chart, 2, end, 9), std::u16string(u"20.00")) << "the old one stays";
    // Numbers beyond the texts and axes of the chart are refused with -1.
    EXPECT_EQ(BGR_GetDisplayAttributes(chart, 10, &look), -1);
    EXPECT_EQ(BGR_GetAxisValues(chart, 3, &axis), -1);

    BGR_GetAxisValues(chart, 2, &axis);  // read again, because the texts of a chart are freed when it gets new ones
    BGR_GetDisplayAttributes(chart, 7, &look);
    // Without defaults the definition describes the chart completely. The texts in axis and look
    // still belong to the first chart, so that one must live until the new chart has been made,
    // and it is destroyed last.
    const VX_GRAPH_DEFINITION definition{.usesDefaults = 0,
                                         .type = VX_GRAPH_BAR,
                                         .width = 300,
                                         .height = 200,
                                         .title = u"Again",
                                         .backColor = 0xFFFFFF,
                                         .gap = 50,
                                         .depth = 100,
                                         .series = axis,
                                         .category = axis,
                                         .values = axis,
                                         .titleText = look,
                                         .legendText = look,
                                         .pieText = look};
    VX_HANDLE again = BGR_ReCreateGraph(&definition, nullptr, nullptr);
    EXPECT_EQ(BGR_GetGap(again), 50);
    EXPECT_EQ(BGR_GetAxisMaxVal(again, 2), 20);
    BGR_DestroyGraph(again);

    // With defaults, size and color are enough. The members left out are zero, and the given color
    // turns up as the text color of the title.
    const VX_GRAPH_DEFINITION dark{.usesDefaults = 1, .width = 300, .height = 200, .color = 0xFFFFFF};
    again = BGR_ReCreateGraph(&dark, nullptr, nullptr);
    BGR_GetDisplayAttributes(again, 1, &look);
    EXPECT_EQ(look.textColor, 0xFFFFFFu);
    BGR_DestroyGraph(again);
    BGR_DestroyGraph(chart);
}

TEST_F(Charts, scriptsChangeStylesAndReadData) {
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    BGR_CreateTestData(chart);
    // Each style goes to item 2 of series 1. The type of the third entry chooses the style, and
    // the meaning of the two numbers follows from it: a line takes style 1 and width 4, while a
    // color takes 1 for which color and then the color 0x123456.
    const auto set = [&](int type, double value, int more) {
        return Script(chart, {any(1), any(2), {.type = type, .value = number(value)}, any(more)})(fngrSetDataStyle)
            .number;
    };
    EXPECT_EQ(set(VX_SCRIPT_FILL, 3, 0), 1);
    EXPECT_EQ(set(VX_SCRIPT_COLOR_TYPE, 1, 0x123456), 1);
    // There is no symbol 77, so the call answers -1.
    EXPECT_EQ(set(VX_SCRIPT_SYMBOL, 77, 0), -1);
    EXPECT_EQ(set(VX_SCRIPT_LINE, 1, 4), 1);
    int fill = 0, style = 0, width = 0;
    std::uint32_t color = 0;
    BGR_GetItemFill(chart, 1, 2, &fill);
    BGR_GetItemBkColor(chart, 1, 2, &color);
    BGR_GetItemLineTypeEx(chart, 1, 2, &style, &width);
    EXPECT_EQ(std::tuple(fill, color, style, width), std::tuple(3, 0x123456u, 1, 4));

    EXPECT_EQ(Script(chart, {any(1), any(2)})(fngrGetData).number, 450);
    // A missing value is still a successful call. The result says so by its kind, and its number
    // means nothing then.
    EXPECT_EQ(Script(chart, {any(1)})(fngrGetData).kind, VX_CALL_NULL) << "a value is missing";
    EXPECT_EQ(Script(chart, {any(u"none")})(fngrDataCount).number, -1);
    // The type of the third entry says what is wanted. With VX_SCRIPT_TEXT the label of the item
    // is written there instead of its number.
    Script variable(chart, {any(1), any(2), {.type = VX_SCRIPT_TEXT}, any(0)});
    variable(fngrGetDataValue);
    EXPECT_EQ(variable.values[2].value.text, std::u16string(u"B"));

    // The value 5 stands before the label "Z" here, whereas the usual order is series, label,
    // value. The flag in the call tells the method about it.
    Script swapped(chart, {any(1), any(5), any(u"Z")});
    swapped.call.valueComesFirst = 1;
    EXPECT_EQ(swapped(fngrAddData).number, 6);
    Script refused(chart, {});
    refused.call.refusesFiles = 1;
    // Called directly, because the refused call returns 0 and the operator of Script expects 1.
    // The reason is left in the error of the call.
    EXPECT_EQ(fngrSaveAs(&refused.call, 0), 0);
    EXPECT_EQ(refused.call.error, 20569);
    BGR_DestroyGraph(chart);
}

// The functions that scripts call return the fills, lines and symbols that the program has set in a chart.
TEST_F(Charts, scriptsReadStyles) {
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    BGR_CreateTestData(chart);
    // The item and its series get different numbers in each pair, so an answer taken from the
    // wrong one shows. The fill of the series is set later, and the item must still tell its own
    // 3.
    for (const int fill : {BGR_SetItemFill(chart, 1, 2, 3), BGR_SetSeriesFill(chart, 1, 4)}) EXPECT_EQ(fill, 0);
    BGR_SetItemLineTypeEx(chart, 1, 2, 1, 5);
    BGR_SetSeriesLineTypeEx(chart, 1, 2, 6);
    BGR_SetItemBitmapEnum(chart, 1, 2, 7);
    BGR_SetSeriesBitmapEnum(chart, 1, 8);
    BGR_SetItemPieExplodePercent(chart, 1, 2, 9);
    BGR_SetItemColor(chart, 1, 2, 0x111111);
    BGR_SetSeriesShadeColor(chart, 1, 0x222222);
    BGR_SetSeriesOverlay(chart, 2, 1);
    // This entry is the empty place that a method fills. Script copies the entries, so it is still
    // unset when the next case uses it.
    const VX_SCRIPT_VALUE variable = {.type = VX_SCRIPT_NUMBER}, mac = any(u"Mac"), unix = any(u"Unix");
    const struct {
        int (*method)(VX_SCRIPT_CALL*, int);
        std::vector<VX_SCRIPT_VALUE> values;
        // The numbers that the method must write, in the order of the entries.
        std::vector<double> told;
    } cases[] = {
        {fngrDataStyleFillPat, {any(1), any(2), variable}, {3}},
        {fngrSeriesStyleFillPat, {mac, variable}, {4}},
        {fngrDataStyleLine, {any(1), any(2), variable, variable}, {1, 5}},
        {fngrSeriesStyleLine, {mac, variable, variable}, {2, 6}},
        {fngrDataStyleSymType, {any(1), any(2), variable}, {7}},
        {fngrSeriesStyleSymType, {mac, variable}, {8}},
        {fngrGetDataPieExplode, {any(1), any(2), variable}, {9}},
        {fngrDataStyleColor, {any(1), any(2), any(0), variable}, {0x111111}},
        {fngrSeriesStyleColor, {mac, any(2), variable}, {0x222222}},
        {fngrSeriesStyleBool, {unix, variable}, {1}},
    };
    for (const auto& [method, values, told] : cases) {
        Script script(chart, values);
        EXPECT_EQ(script(method).number, 1);
        std::vector<double> changed;
        // Only entries that the method has set are collected. For the line of an item, the given 1
        // and 2 stay out and the two places give {1, 5}. A method that writes too few or too many
        // entries fails as well.
        for (const VX_SCRIPT_VALUE& value : script.values)
            if (value.isSet) changed.push_back(value.value.number);
        EXPECT_EQ(changed, told);
    }
    BGR_DestroyGraph(chart);
}

TEST_F(Charts, inReportsAreFoundByTheNameOfTheirObject) {
    const VX_HANDLE window = reportInWindow();
    // The name is found whatever its case, and category 2 is Apple, the second row of data.
    EXPECT_EQ(Script(window, {any(u"CHART"), any(2)})(fngrCategoryName).text, std::u16string(u"Apple"));
    EXPECT_EQ(Script(window, {any(u"chart"), any(u"More")})(fngrAddSeries).number, -1) << "only to ask";

    VX_GRAPH_METHODS* methods = CreateGraphFunctions();
    std::intptr_t result = 0;
    double value = 0;
    // The return value tells whether there was a report to ask, and the answer itself goes into
    // result.
    EXPECT_EQ(methods->table->GetCategoryCount(methods, window, u"chart", &result), 1);
    EXPECT_EQ(result, 2);
    EXPECT_EQ(methods->table->GetCategoryCount(methods, 0, u"chart", &result), 0);
    EXPECT_EQ(result, 2) << "nothing is told without a report";
    methods->table->GetItemNumberValue(methods, window, u"chart", 1, 2, 1, &value);
    EXPECT_EQ(value, 7);
    methods->table->FindCategoryString(methods, window, u"chart", u"Plum", &result);
    EXPECT_EQ(result, 1);
    // Adding a series was refused above, but the look of an existing item in a report may be
    // changed.
    methods->table->SetItemColor(methods, window, u"chart", 1, 1, 0, 0x00FF00, &result);
    EXPECT_EQ(result, 1);
    methods->table->SetSeriesColor(methods, window, u"chart", u"none", 0, 0, &result);
    EXPECT_EQ(result, -14);
    // An unknown chart and an unknown series both give -14 while the call itself succeeds. Without
    // a report the call returns 0 and writes -13, unlike GetCategoryCount, which leaves result
    // alone.
    EXPECT_EQ(methods->table->SetPieExplode(methods, window, u"other", 1, 1, 10, &result), 1);
    EXPECT_EQ(result, -14);
    EXPECT_EQ(methods->table->SetPieExplode(methods, 0, u"chart", 1, 1, 10, &result), 0);
    EXPECT_EQ(result, -13);

    // The message takes the name of the object as its last parameter and returns the handle of the
    // chart, with which the BGR functions work too.
    const VX_HANDLE chart =
        static_cast<VX_HANDLE>(vxSendMessage(window, 1354, 0, reinterpret_cast<std::intptr_t>(u"chart")));
    EXPECT_EQ(BGR_GetSeriesCount(chart), 1);
    EXPECT_EQ(BGR_DestroyGraph(chart), -1) << "it belongs to the report";
    const std::string pdf = testing::TempDir() + "chart.pdf";
    EXPECT_EQ(vxGraphSaveAsPdf(window, u"chart", std::u16string(pdf.begin(), pdf.end()).c_str()), 0);
    EXPECT_TRUE(contentOf(pdf).starts_with("%PDF"));
    vxDestroyWindow(window);
    // The chart ends with the window of its report, unlike one that a program has created.
    EXPECT_EQ(BGR_GetSeriesCount(chart), -1);
}

TEST_F(Charts, dataCanBeSavedAndImported) {
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200),
                    copy = BGR_CreateGraph(nullptr, nullptr, 0, 9, 9);
    // Quotes and a comma in the name make each format prove that it can write and read them back.
    BGR_CreateSeries(chart, uR"(A "quoted", name)", 0);
    BGR_InsertItem(chart, 1, 0, 1.5, u"Plum");
    BGR_InsertItem(chart, 1, 0, -2, u"Apple");
    // Formats 8 and 9 share an ending and so the same file, which the second overwrites. The
    // import is told nothing but the ending and must cope with both.
    const struct {
        int format;
        const char* ending;
    } cases[] = {{2, "txt"}, {3, "csv"}, {8, "dbf"}, {9, "dbf"}, {12, "xml"}};
    for (const auto& [format, ending] : cases) {
        const std::string path = testing::TempDir() + "data." + ending;
        const std::u16string name(path.begin(), path.end());
        ASSERT_EQ(BGR_SaveAs(chart, name.c_str(), format, 0, 4), 1) << ending;
        // The copy is emptied each time, so that it holds just the two values of the current file.
        BGR_Reset(copy, 0);
        const VX_GRAPH_IMPORT request{.source = name.c_str(), .format = VX_IMPORT_BY_ENDING};
        ASSERT_EQ(BGR_Import(copy, &request), 2) << contentOf(path);
        EXPECT_EQ(BGR_GetSeriesName(copy, 1), std::u16string(uR"(A "quoted", name)"));
        // Apple comes first in the copy although it was inserted after Plum.
        EXPECT_EQ(BGR_GetItemNumber(copy, 1, 1, 1), -2);
        EXPECT_EQ(BGR_GetCategoryLabel(copy, 2), std::u16string(u"Plum"));
    }
    // The source is the data itself here and not a file name. The first row is fine, and "many" is
    // no number, so the import stops with -2.
    VX_GRAPH_IMPORT request{.source = u"S\tA\t1\nS\tB\tmany\n", .format = VX_IMPORT_TEXT | VX_IMPORT_FROM_STRING};
    EXPECT_EQ(BGR_Import(copy, &request), -2);
    EXPECT_EQ(BGR_GetItemCount(copy, BGR_GetSeriesByName(copy, u"S")), 1) << "what came before stays";
    // The name has no ending from which a format could be told.
    request = {.source = u"data", .format = VX_IMPORT_BY_ENDING};
    EXPECT_EQ(BGR_Import(copy, &request), -8);
    request.format = 0x80;
    EXPECT_EQ(BGR_Import(copy, &request), -3);
    // The import starts at row 2, so "S,A,1" is left out and only "S,B,2" counts. Assigning the
    // whole structure also sets members that are not named back to zero.
    request = {.source = u"S,A,1\r\n\r\nS,B,2\r\n\x1A", .format = VX_IMPORT_CSV | VX_IMPORT_FROM_STRING, .firstRow = 2};
    EXPECT_EQ(BGR_Import(copy, &request), 1) << "an empty line is no data, and neither is what ends a file";
    request.firstRow = 9;
    // Row 9 lies behind the end of the data.
    EXPECT_EQ(BGR_Import(copy, &request), -1);
    BGR_DestroyGraph(chart);
    BGR_DestroyGraph(copy);
}

TEST_F(Charts, userIsAskedForTheFileWhenDataIsSavedOrImported) {
    const VX_HANDLE window = vxMakeWindow(u"Chart", 300, 200, GraphWindowProc);
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, window, 300, 200);
    BGR_CreateTestData(chart);
    EXPECT_EQ(Script(chart, {})(fngrSaveAs).number, -1) << "nobody sees it";
    vxShowWindow(window, 1);
    EXPECT_EQ(Script(chart, {any(u"")})(fngrImportFile).number, -3) << "cancelled";

    // The user chooses CSV and UTF-8. The first line contains the labels of the axes.
    const std::string path = testing::TempDir() + "asked.csv";
    // An old file would bring up the question whether to replace it, for which no answer is
    // prepared at the first save.
    std::filesystem::remove(path);
    const std::u16string name(path.begin(), path.end());
    // The keys are copied into a vector because the array behind an initializer list ends with the
    // call, while the function runs only when the box opens. The name is held by reference and
    // must live until then.
    const auto answerWith = [&](std::initializer_list<const char*> keys) {
        prepareBoxAnswer(answerOk, [&name, keys = std::vector(keys)](WindowHandle) {
            orvexType(name.c_str());
            for (const char* key : keys) orvexPressKey(key);
        });
    };
    answerWith({"Alt+T", "Down", "Alt+E", "End"});
    EXPECT_EQ(Script(chart, {})(fngrSaveAs).number, 1);
    EXPECT_TRUE(contentOf(path).starts_with("(None),(None),(None)\r\nMac,A,500\r\n")) << contentOf(path);
    // Alt+S is the only difference from the first time, and it removes the line with the labels.
    answerWith({"Alt+T", "Down", "Alt+E", "End", "Alt+S"});
    prepareBoxAnswer(answerYes);  // the user is asked whether to replace the file
    EXPECT_EQ(Script(chart, {})(fngrSaveAs).number, 1);
    EXPECT_TRUE(contentOf(path).starts_with("Mac,A,500\r\n"));

    // After the reset, the 15 values and 3 series can only come from the file.
    BGR_Reset(chart, 0);
    answerWith({});
    EXPECT_EQ(Script(chart, {})(fngrImportFile).number, 15);
    EXPECT_EQ(BGR_GetSeriesCount(chart), 3);
    BGR_DestroyGraph(chart);
    vxDestroyWindow(window);

    const VX_HANDLE alone = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    BGR_CreateTestData(alone);
    std::filesystem::remove(path);
    EXPECT_EQ(BGR_SaveAs(alone, u"", 3, 0, VX_ENCODING_UTF8), -1) << "nobody is there to be asked";
    prepareBoxAnswer(answerCancel);
    // Cancelling also returns 1, so only the missing file shows that nothing was saved.
    EXPECT_EQ(BGR_SaveAs(alone, u"", 3, 0, VX_ENCODING_UTF8), 1);
    EXPECT_FALSE(std::filesystem::exists(path));
    answerWith({});
    EXPECT_EQ(BGR_SaveAs(alone, u"", 3, 0, VX_ENCODING_UTF8), 1);
    EXPECT_TRUE(std::filesystem::exists(path));
    BGR_DestroyGraph(alone);
}

// After a program has set random and extreme numbers, the chart can still be drawn.
TEST_F(Charts, canBeDrawnAfterExtremeNumbersWereSet) {
    // Each entry is a name, a space and one digit, the count of numbers passed after the chart.
    // The loop below relies on this form when it splits the entry.
    static constexpr const char* functions[] = {
        "BGR_SetGraphType 1",
        "BGR_Set3D 1",
        "BGR_Set3DObjects 1",
        "BGR_SetStacked 1",
        "BGR_SetLegend 1",
        "BGR_SetGap 1",
        "BGR_SetOverlap 1",
        "BGR_SetDepth 1",
        "BGR_SetElevation 1",
        "BGR_SetRotation 1",
        "BGR_SetPerspective 1",
        "BGR_SetCategoryDataType 1",
        "BGR_SetValueDataType 1",
        "BGR_SetSeriesSort 1",
        "BGR_SetCategorySort 1",
        "BGR_CreateSampleData 1",
        "BGR_Reset 1",
        "BGR_SetFontHeight 2",
        "BGR_SetAxisAutoScale 2",
        "BGR_SetAxisMajorDivs 2",
        "BGR_SetAxisMinorDivs 2",
        "BGR_SetAxisValueType 2",
        "BGR_SetAxisScaleType 2",
        "BGR_SetAxisFrame 2",
        "BGR_SetAxisPrimaryLine 2",
        "BGR_SetAxisMajorGridLine 2",
        "BGR_SetAxisMinorGridLine 2",
        "BGR_SetAxisDropLines 2",
        "BGR_SetAxisOriginLine 2",
        "BGR_SetAxisMajorTic 2",
        "BGR_SetAxisMinorTic 2",
        "BGR_SetAxisShadeBackEdge 2",
        "BGR_SetAxisLabelEveryN 2",
        "BGR_SetAxisRoundTo 2",
        "BGR_SetAxisRoundToUnit 2",
        "BGR_SetAxisMinMaxVal 3",
        "BGR_InsertItemDouble 4",
        "BGR_InsertItemObData 4",
        "BGR_SetItemObData 3",
        "BGR_DeleteItem 2",
        "BGR_SetItemNull 2",
        "BGR_SetSeriesOverlay 2",
        "BGR_SetSeriesFill 2",
        "BGR_SetSeriesLineType 2",
        "BGR_SetSeriesBitmapEnum 2",
        "BGR_SetItemFill 3",
        "BGR_SetItemLineType 3",
        "BGR_SetItemPieExplodePercent 3",
        "BGR_DestroySeries 1",
        "BGR_GetClickedObject 2",
        "BGR_GetItemNumber 3",
        "BGR_GetAxisMaxValString 1",
    };
    // Small numbers appear twice so that calls often hit something that exists. The rest are
    // fractions, the limits of 32-bit integers and 1e300, which fits no integer type.
    static constexpr double odd[] = {
        0, 1, 2, 3, 1, 2, 5, 13, -1, 88, 0.3, 1e-9, 500, 70000, 2147483647, -2147483648.0, 1e300};
    // The same seed gives the same calls, so a failure can be repeated, and ORVEX_SEED chooses
    // other ones.
    std::mt19937 random(givenNumber("ORVEX_SEED", 7));
    const auto pick = [&](const auto& from) { return from[random() % std::size(from)]; };
    const VX_HANDLE chart = BGR_CreateGraph(nullptr, nullptr, 0, 300, 200);
    const VX_HANDLE picture = vxCreateDC(300, 200);
    for (int call = 0; call < 20000; ++call) {
        const std::string function = pick(functions);
        VX_CALL_VALUE values[4];
        for (VX_CALL_VALUE& value : values) value = number(pick(odd));
        // About half of these calls pass a text as the third value instead of a number.
        if (function.starts_with("BGR_SetItemObData") && random() % 2) values[2] = text(u"Plum");
        // "BGR_SetGap 1" becomes the name "BGR_SetGap" and the count 1.
        const std::string name = function.substr(0, function.size() - 2);
        const int count = function.back() - '0';
        const int called = vxCallByName(
            name.c_str(), chart, values, count, [](void*, const VX_CALL_VALUE*) {}, nullptr);
        // If a number does not fit the type of its parameter, the function is not called.
        const bool mayNotFit =
            std::any_of(values, values + count, [](const auto& each) { return each.number > 1e299; });
        ASSERT_TRUE(called == 1 || (mayNotFit && called == -1)) << name;
        if (call % 10 == 0) { ASSERT_EQ(BGR_ShowGraph(chart, picture, 0, 0, 300, 200), 0) << name; }
        // Some of the functions delete items or whole series, so new data is put in from time to
        // time to leave something to draw.
        if (call % 500 == 0) BGR_CreateTestData(chart);
    }
    BGR_DestroyGraph(chart);
    vxDeleteDC(picture);
}
