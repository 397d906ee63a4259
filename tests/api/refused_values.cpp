// Several ways to store a value. Each of them must refuse a value that does not fit its column, and keep the old one.
#include "orvex/automation.h"
#include "orvex/calls.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/methods.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/settings/settings.h"
#include "platform/text/unicode.h"
#include "platform/values/decimal.h"

#include <gtest/gtest.h>

#include <cmath>
#include <optional>

namespace {

// One valid row with eight columns. The tests rely on their order: the ids 1 to 8 belong to the
// names a to h, and the five columns with numbers come before those with dates and times.
constexpr const char16_t* definition =
    uR"_(release 10; orvex(units=1) header(height=0) detail(height=20)
table(column=(type=long name=a dbname="a") column=(type=ulong name=b dbname="b") column=(type=real name=c dbname="c")
 column=(type=number name=d dbname="d") column=(type=decimal(2) name=e dbname="e") column=(type=date name=f dbname="f")
 column=(type=time name=g dbname="g") column=(type=datetime name=h dbname="h")
retrieve="select a, b, c, d, e, f, g, h from t") data(7, 7, 7, 7, 7, 2024-05-06, 10:20:30, 2024-05-06 10:20:30)
column(band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10) column(band=detail id=2 x="50" y="0" width="50" height="18" tabsequence=20)
column(band=detail id=3 x="100" y="0" width="50" height="18" tabsequence=30) column(band=detail id=4 x="150" y="0" width="50" height="18" tabsequence=40)
column(band=detail id=5 x="200" y="0" width="50" height="18" tabsequence=50) column(band=detail id=6 x="250" y="0" width="50" height="18" tabsequence=60)
column(band=detail id=7 x="300" y="0" width="50" height="18" tabsequence=70) column(band=detail id=8 x="350" y="0" width="50" height="18" tabsequence=80))_";

constexpr int firstMoment = 6;  // the first column with dates or times; the columns before it contain numbers
// The year counts from 1900 and the month from 0, so {124, 4, 6} is 2024-05-06 and month 12 is a
// thirteenth month. The second constant has a valid date but the hour 25.
constexpr VX_DATETIME thirteenth = {0, 124, 12, 6, 10, 20, 30, 0}, lateHour = {0, 124, 4, 6, 25, 20, 30, 0};

// One unfit value in the forms that the functions take: as a text, and as a number or a moment,
// depending on the column. A field that does not apply to the column keeps its default.
struct Bad {
    int column;
    const char16_t* text;
    double number = 0;
    VX_DATETIME moment = {};
};
// Stands for texts such as "abc" that have no number. The functions that take a double get NaN
// instead, and must refuse that too. It is defined before `values` because that table copies it
// during initialization.
const double none = std::nan("");
// Most of the numbers lie outside the range of their column: 4294967296 is 2^32, one more than an
// unsigned 32-bit number can hold, and 1e39 is beyond the largest float, about 3.4e38. 1e999 is
// too large even for a double, so its number is infinity. The dates and times have the right form
// but name a day, month or hour that does not exist.
const Bad values[] = {
    {1, u"3000000000", 3e9},
    {1, u"-1e300", -1e300},
    {1, u"abc", none},
    {2, u"-1", -1},
    {2, u"4294967296", 4294967296},
    {3, u"1e39", 1e39},
    {4, u"1e999", HUGE_VAL},
    {4, u"1.5 EUR", none},
    {5, u"1e30", 1e30},
    {5, u"abc", none},
    {6, u"2024-02-30", 0, {0, 124, 1, 30, ORVEX_NO_TIME, 0, 0, 0}},
    {6, u"abc", 0, thirteenth},
    {7, u"25:20:30", 0, lateHour},
    {8, u"2024-13-06 10:20:30", 0, thirteenth},
    {8, u"2024-05-06 25:20:30", 0, lateHour},
};

VX_CALL_VALUE callValue(const Bad& bad) {
    if (bad.column < firstMoment) return {.kind = VX_CALL_NUMBER, .number = bad.number};
    return {.kind = VX_CALL_DATETIME, .datetime = bad.moment};
}
// The pointer leads into `bad` itself, so it is valid only as long as that entry. It points to a
// double or to a VX_DATETIME, and the caller must tell the library which.
const void* addressOf(const Bad& bad) {
    return bad.column < firstMoment ? static_cast<const void*>(&bad.number) : &bad.moment;
}

// Returns the answer of the called function, which the callback writes through `to`. If the call
// itself did not work, the result is moved down by 100, so that it cannot be taken for the refusal
// code of the function: 0 becomes -100.
int byName(const char* function, VX_HANDLE report, std::vector<VX_CALL_VALUE> arguments) {
    int answer = 0;
    const int called = vxCallByName(
        function, report, arguments.data(), static_cast<int>(arguments.size()),
        [](void* to, const VX_CALL_VALUE* value) { *static_cast<int*>(to) = static_cast<int>(value->number); },
        &answer);
    return called == 1 ? answer : called - 100;
}

// Sets a property of the report through a temporary root object. The indexes are the row and the
// column for the property "data", but only the row for a property that is itself a column.
int byPath(VX_HANDLE report, const char16_t* step, std::vector<std::uint32_t> indexes, VX_CALL_VALUE value) {
    VX_OBJECT_STORAGE* const root = vxCreateObjectStorage(report, nullptr, nullptr);
    const VX_PATH_VALUE given = {.value = value};
    const int answer = vxSetPropertyItem(root, step, indexes.data(), static_cast<int>(indexes.size()), &given);
    vxDestroyObjectStorage(root);
    return answer;
}

// Passes a block with one row of eight columns in which only the tested column has a value. The
// other pointers stay null and their types are 1, the type that is also used for texts.
int byBlock(VX_HANDLE report, const Bad& bad, int type, const void* value) {
    std::vector<const void*> row(8);
    row[static_cast<std::size_t>(bad.column - 1)] = value;
    std::vector<std::uint16_t> types(8, 1);
    types[static_cast<std::size_t>(bad.column - 1)] = static_cast<std::uint16_t>(type);
    const void* const* const rows[] = {row.data()};
    const VX_DATA_BLOCK block = {8, 1, rows, types.data(), 0, 1};
    return vxOpSetDataBlock(report, &block);
}

struct Way {
    const char* name;
    // The ways report a refusal with different codes, so each entry names its own. Comparing with
    // the exact code tells a refusal from another failure.
    int refusal;
    // Stores a value with the library function that `name` mentions. Returns std::nullopt if that function does not
    // take such a value.
    std::optional<int> (*store)(VX_HANDLE report, const Bad& bad);
    // vxOpAcceptText takes the text being entered in the current field, so that entry is tested
    // with the report in a window. The other entries work on a report without one.
    bool wantsWindow = false;
};
const Way ways[] = {
    {"vxSetItem...", -5,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         return bad.column < firstMoment ? vxSetItemDouble(report, 1, bad.column, &bad.number)
                                         : vxSetItemDateTime(report, 1, bad.column, &bad.moment);
     }},
    {"vxCallByName", -5,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         return byName(bad.column < firstMoment ? "vxSetItemDouble" : "vxSetItemDateTime", report,
                       {{.kind = VX_CALL_NUMBER, .number = 1},
                        {.kind = VX_CALL_NUMBER, .number = double(bad.column)},
                        callValue(bad)});
     }},
    {"the method SetItem", -5,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         std::intptr_t answer = 0;
         VX_METHODS* const methods = CreateSemanticFunctions();
         // The address for a number points to a double, whatever the column contains, so type 2 is
         // passed for all columns with numbers. A moment is passed with the type of its column.
         const int type = bad.column < firstMoment ? 2 : vxGetItemType(report, bad.column);
         methods->table->SetItem(methods, report, type, 1, bad.column, addressOf(bad), &answer);
         return static_cast<int>(answer);
     }},
    {"the method SetItemDecimalText", -5,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         if (bad.column >= firstMoment) return {};
         std::intptr_t answer = 0;
         VX_METHODS* const methods = CreateSemanticFunctions();
         methods->table->SetItemDecimalText(methods, report, 1, bad.column, bad.text, &answer);
         return static_cast<int>(answer);
     }},
    {"vxSetPropertyItem of data", 20537,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         return byPath(report, u"data", {1, static_cast<std::uint32_t>(bad.column)}, callValue(bad));
     }},
    {"vxSetPropertyItem of data, a text", 20537,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         return byPath(report, u"data", {1, static_cast<std::uint32_t>(bad.column)},
                       {.kind = VX_CALL_TEXT, .text = bad.text});
     }},
    {"vxSetPropertyItem of a column", 20537,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         // The names are consecutive letters, so the column number gives the name: 3 becomes "c".
         const char16_t name[] = {static_cast<char16_t>(u'a' + bad.column - 1), 0};
         return byPath(report, name, {1}, callValue(bad));
     }},
    {"vxOpSetDataBlock", -12,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         const int type = vxGetItemType(report, bad.column);
         // A block contains numbers only for columns of the type number (2). For other columns, it contains them as
         // texts, which the next entry tests.
         if (bad.column < firstMoment && type != 2) return {};
         // In a block, months count from 1 and not from 0, so a copy is adjusted. Without this
         // step, 30 February would arrive as 30 January and the thirteenth month as December, both
         // valid dates that the library would rightly accept.
         VX_DATETIME moment = bad.moment;
         ++moment.month;
         return byBlock(report, bad, type, bad.column < firstMoment ? addressOf(bad) : &moment);
     }},
    {"vxOpSetDataBlock, a text", -12,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> { return byBlock(report, bad, 1, bad.text); }},
    {"vxOpImportFile", -4,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         // The imported text is a single field, and `firstTarget` directs it to the tested column.
         const VX_IMPORT_REQUEST request = {
             .source = bad.text, .format = VX_IMPORT_FROM_STRING | VX_IMPORT_TEXT, .firstTarget = bad.column};
         return vxOpImportFile(report, &request);
     }},
    {"vxOpAcceptText", -1,
     [](VX_HANDLE report, const Bad& bad) -> std::optional<int> {
         // The field must be current before its text can be set, and the text must be set before
         // it is accepted. The codes -100 and -101 show which preparation failed, and differ from
         // the -1 of a refusal.
         if (vxSetCurrentRowCol(report, 1, bad.column) != 0) return -100;
         if (vxSetCurrentText(report, bad.text) != 0) return -101;
         return vxOpAcceptText(report);
     },
     true},
};

std::string itemText(VX_HANDLE report, int row, int column) {
    // The buffer is filled with zeros and one character longer than the length passed, so the text
    // is terminated. If nothing is written to it, the result is an empty text.
    char16_t text[40] = {};
    vxGetItemString(report, row, column, text, 39, 0, 0);
    return toUtf8(text);
}

TEST(RefusedValues, doNotReplaceTheOldValue) {
    useSettings(u"");
    orvexStandAlone();
    const VX_HANDLE window = vxMakeWindow(u"", 500, 100, vxDefaultProcedure);
    for (const Way& way : ways) {
        for (const Bad& bad : values) {
            SCOPED_TRACE(std::string(way.name) + ": " + toUtf8(bad.text) + " in column " + std::to_string(bad.column));
            // Each pair of way and value gets a new report, so that a value stored by mistake
            // cannot affect the next case.
            const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
            if (way.wantsWindow)
                vxCreateWindow(u"", u"", VX_CHILD | VX_VISIBLE, 0, 0, 500, 100, window, 1, nullptr, report);
            else
                vxInstanceInit(report);
            // The old value is read as a text through the same function as later, so the
            // comparison does not depend on how a type is formatted.
            const std::string before = itemText(report, 1, bad.column);
            const std::optional<int> answer = way.store(report, bad);
            if (!answer) continue;
            // Code and texts are joined, so a failure shows both at once; for vxSetItem... in
            // column 1, "-5: 7" is expected. The text of row 2 must add nothing: a function that
            // refuses the value must not leave a new row with it either.
            EXPECT_EQ(
                std::to_string(*answer) + ": " + itemText(report, 1, bad.column) + itemText(report, 2, bad.column),
                std::to_string(way.refusal) + ": " + before);
            vxFree(report);
        }
    }
    vxDestroyWindow(window);
}

}  // namespace
