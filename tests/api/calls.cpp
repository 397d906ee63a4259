// Calls between programs and the library: what functions and methods return if there is no report, and functions of the
// program that expressions call.
#include "orvex/columns.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/documents.h"
#include "orvex/edit_text.h"
#include "orvex/events.h"
#include "orvex/functions.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/methods.h"
#include "orvex/places.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "tests/api/anything.h"

#include <gtest/gtest.h>

#include <map>
#include <string>

namespace {

// Checks the borders between a program and the library. The first two tests call functions and
// methods with handles that belong to no report and compare the answers with fixed values. The
// others work on a small report with two rows, Apple with 30 and Plum with null, or on a report
// nested in another, and the last one lets expressions call back into the test. Helpers open such
// a report, ask it for a property or the value of an expression, or return a handle that has just
// been closed.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) detail(height=30)"
    uR"(table(column=(type=char(10) name=fruit dbname="fruit") column=(type=long name=stock dbname="stock"))"
    uR"( retrieve="SELECT fruit, stock FROM fruits"))"
    uR"(data("Apple", 30, "Plum", null))"
    uR"(column(name=fruit band=detail id=1 x="5" y="2" width="30" height="4" tabsequence=10 format="(@@@) @@"))"
    uR"(text(name=title band=detail text="a" x="1" y="1" width="9" height="9"))";

VX_HANDLE open() {
    const VX_HANDLE report = vxCompile(definition, nullptr, nullptr, nullptr);
    EXPECT_EQ(vxInstanceInit(report), 1);
    return report;
}

// Turns a null answer into "gone", which is how a test sees that the report was closed while it
// was being asked. The text is copied before vxStgFree, because the answer must not be used after
// that.
std::u16string evaluate(VX_HANDLE report, const char16_t* request) {
    const char16_t* answer = vxDescribe(report, request);
    std::u16string text = answer ? answer : u"gone";
    vxStgFree(report, answer);
    return text;
}

// Gives a handle that was valid a moment ago, which a simple check for 0 or for a value out of
// range would not catch.
VX_HANDLE closed() {
    const VX_HANDLE report = open();
    vxFree(report);
    return report;
}

// clang-format off
#define WITHOUT_REPORT(function, expected, ...) \
    {#function, static_cast<intptr_t>(function(window __VA_OPT__(,) __VA_ARGS__)), expected}
// clang-format on
#define OF_PARAMETER(name)                                                               \
    WITHOUT_REPORT(vxGetDB##name, 0, text, 9), WITHOUT_REPORT(vxGetDB##name##Length, 0), \
        WITHOUT_REPORT(vxSetDB##name, 0, u"a")

TEST(Calls, failIfThereIsNoReport) {
    // Covers zero, a number that was not given out here, all bits set, and the handle of a closed
    // report. The macros use the name window, so the loop variable must keep it.
    for (const VX_HANDLE window : {VX_HANDLE{0}, VX_HANDLE{77777}, ~VX_HANDLE{0}, closed()}) {
        char16_t text[9];
        // The value 3 is a mark: vxGetItemDouble gets the address of this variable and must leave
        // it alone when it fails. The check at the end of the loop looks for it.
        double number = 3;
        VX_DECIMAL decimal;
        VX_DATETIME moment;
        const int32_t whole = 1;
        const uint32_t natural = 1;
        const float real = 1;
        int row = 1, column = 1;
        VX_NAME name;
        const char16_t* object = nullptr;
        // The functions are called while this array is being filled, and the answers are compared
        // only afterwards. Functions that return a pointer have an entry written by hand, which
        // stores whether the pointer is not null, as the macro can only cast numbers.
        const struct {
            const char* function;
            intptr_t answer, expected;
        } calls[] = {
            WITHOUT_REPORT(vxSetRC, -5, 1),
            WITHOUT_REPORT(vxSetEventFlags, -5, 1, 1),
            WITHOUT_REPORT(DS_SetNotifyFunc, 0, nullptr),
            {"vxGetNotifyArgs", vxGetNotifyArgs(window) != nullptr, 0},
            WITHOUT_REPORT(vxGetItemString, 0, 1, 1, text, 9, 0, 0),
            WITHOUT_REPORT(vxGetItemStringLong, 0, 1, 1, text, 9, 0, 0),
            WITHOUT_REPORT(vxGetItemDouble, 0, 1, 1, &number, 0, 0),
            WITHOUT_REPORT(vxGetItemDecimal, 0, 1, 1, &decimal, 0, 0),
            WITHOUT_REPORT(vxGetItemDateTime, 0, 1, 1, &moment, 0, 0),
            WITHOUT_REPORT(vxGetItemLength, 0, 1, 1, 0, 0),
            WITHOUT_REPORT(vxGetItemLengthLong, 0, 1, 1, 0, 0),
            WITHOUT_REPORT(vxGetItemStatus, 0, 1, 1, 0),
            WITHOUT_REPORT(vxGetItemType, 0, 1),
            WITHOUT_REPORT(vxGetNextModifiedRow, 0, 1, 0),
            WITHOUT_REPORT(vxSetItemString, 0, 1, 1, u"a"),
            WITHOUT_REPORT(vxSetItemDouble, 0, 1, 1, &number),
            WITHOUT_REPORT(vxSetItemDecimal, 0, 1, 1, &decimal),
            WITHOUT_REPORT(vxSetItemDateTime, 0, 1, 1, &moment),
            WITHOUT_REPORT(vxSetItemLong, 0, 1, 1, &whole),
            WITHOUT_REPORT(vxSetItemULong, 0, 1, 1, &natural),
            WITHOUT_REPORT(vxSetItemReal, 0, 1, 1, &real),
            WITHOUT_REPORT(vxSetItemStatus, 0, 1, 1, 0, 1),
            WITHOUT_REPORT(vxGetColumnNumber, -5, u"fruit"),
            WITHOUT_REPORT(vxGetColumnType, 0, 1),
            WITHOUT_REPORT(vxGetColumnFormat, 0, 1, text, 9),
            WITHOUT_REPORT(vxGetColumnFormatLength, 0, 1),
            WITHOUT_REPORT(vxSetColumnFormat, 0, 1, u"0"),
            WITHOUT_REPORT(vxGetColumnValidation, 0, 1, text, 9),
            WITHOUT_REPORT(vxGetColumnValidationLength, 0, 1),
            WITHOUT_REPORT(vxSetColumnValidation, 0, 1, u""),
            WITHOUT_REPORT(vxGetColumnValue, 0, 1, text, 9, 1),
            WITHOUT_REPORT(vxGetColumnValueLength, 0, 1, 1),
            WITHOUT_REPORT(vxSetColumnValue, 0, 1, u"a", 1),
            WITHOUT_REPORT(vxResetColumnValues, -5, 1),
            WITHOUT_REPORT(vxGetCurrentRowCol, 0, &row, &column),
            WITHOUT_REPORT(vxGetCurrentCol, 0, 0),
            WITHOUT_REPORT(vxSetCurrentRowCol, -5, 1, 1),
            WITHOUT_REPORT(vxGetCurrentText, 0, text, 9),
            WITHOUT_REPORT(vxGetCurrentTextLength, 0),
            WITHOUT_REPORT(vxSetCurrentText, 0, u"a"),
            WITHOUT_REPORT(vxSetTrans, 0, 1),
            WITHOUT_REPORT(vxResetTrans, -5),
            WITHOUT_REPORT(vxRetrieve, -5, nullptr, 0),
            WITHOUT_REPORT(vxDBCancel, -5),
            WITHOUT_REPORT(vxGetDBError, 0, text, 9),
            WITHOUT_REPORT(vxGetDBErrorLength, 0),
            OF_PARAMETER(vendor),
            OF_PARAMETER(logid),
            OF_PARAMETER(logpass),
            OF_PARAMETER(server),
            OF_PARAMETER(database),
            OF_PARAMETER(userid),
            OF_PARAMETER(databasepass),
            OF_PARAMETER(parm),
            {"vxSQLGetSyntax", vxSQLGetSyntax(window) != nullptr, 0},
            WITHOUT_REPORT(vxSQLSetSyntax, 0, u"a"),
            WITHOUT_REPORT(vxUpdateSQLGetQ, 0),
            WITHOUT_REPORT(vxUpdateSQLGetRow, 0),
            WITHOUT_REPORT(vxFind, -5, u"true", 1, 1),
            WITHOUT_REPORT(vxFindGroupChange, -5, 1, 1),
            WITHOUT_REPORT(vxFindRequired, -5, 0, &row, &column, &name, 0),
            WITHOUT_REPORT(vxGroupCalc, 0),
            WITHOUT_REPORT(vxRowsMove, -5, 1, 1, 0, window, 1, 0, 1),
            WITHOUT_REPORT(vxRowsDiscard, -5, 1, 1, 0),
            WITHOUT_REPORT(vxGetBandUnderMouse, -5, &name),
            WITHOUT_REPORT(vxGetObjectUnderMouse, -5, &name),
            WITHOUT_REPORT(vxGetRowColUnderPoint, 0, 1, 1, &row, &column),
            WITHOUT_REPORT(vxIsPointOutsideEditCol, 0, 1, 1),
            WITHOUT_REPORT(vxClientToObject, -5, u"fruit", &row, &column, 1),
            WITHOUT_REPORT(vxDragObjectCreate, -5, 1, 1, &object, &row),
            WITHOUT_REPORT(vxDragObjectDestroy, -5, u"fruit"),
            WITHOUT_REPORT(vxPosition, 0, u"fruit", u"detail", 1),
            WITHOUT_REPORT(vxFitColumn, -5, 1, 1, 0, u""),
            WITHOUT_REPORT(vxSetDetailHeight, -5, 1, 1, 20),
            WITHOUT_REPORT(vxStyleChange, -5, 0),
            WITHOUT_REPORT(vxOleActivateItem, 0, 1, 1, 0),
            WITHOUT_REPORT(vxGDICacheControl, -5, 1),
            WITHOUT_REPORT(vxStorageDump, -5, 1),
            WITHOUT_REPORT(VX_Cut, -1),
            WITHOUT_REPORT(VX_CanUndo, 0),
            WITHOUT_REPORT(VX_SelectedText, 0, text, 9),
            {"vxDescribe", vxDescribe(window, u"a") != nullptr, 0},
            {"vxModify", vxModify(window, u"a") != nullptr, 0},
            WITHOUT_REPORT(vxStgFree, 0, text),
        };
        // The message names the function and the handle, since one loop checks all entries and the
        // line number would not tell them apart.
        for (const auto& call : calls) EXPECT_EQ(call.answer, call.expected) << call.function << " of " << window;
        EXPECT_EQ(number, 3) << "nothing is written";
    }
}

// Methods

template <class... Arguments>
int callMethod(int (*method)(VX_METHODS*, Arguments...), Anything anything) {
    // The parameter types are deduced from the method pointer, and anything is converted to each
    // of them in turn. A method thus gets the closed handle for every VX_HANDLE, the address of
    // the result for every intptr_t*, and zero or an empty value for the rest. The object itself
    // is passed as null.
    return method(nullptr, static_cast<Arguments>(anything)...);
}

TEST(Methods, failIfThereIsNoReport) {
    const VX_METHOD_TABLE& table = *CreateSemanticFunctions()->table;
    const VX_HANDLE gone = closed();
    // Differs from all the answers expected below, so a result that still holds 5 shows that the
    // method wrote nothing.
    constexpr intptr_t nothing = 5;
    // Compile and CreateFromResultSet need no report. SetFullState and CreateFromFullState check another argument
    // before the report.
    const std::map<std::string_view, intptr_t> needNone = {{"Compile", 0}, {"CreateFromResultSet", -5}};
    // Holds the results that differ from the usual ones. The entries of needNone are added to it,
    // because that map also decides which methods must return 1 instead of 0.
    std::map<std::string_view, intptr_t> answers = {{"SetFullState", -1}, {"CreateFromFullState", -1}};
    answers.insert(needNone.begin(), needNone.end());
// Expands to one block for each method of the list. The parameter list is turned into text and
// searched for "result": a method with such a parameter must store -13 there, any other must leave
// the 5. The exceptions in answers come first. Compile, for example, must return 1 and store 0,
// while SetFullState must return 0 and store -1. A new method is tested as soon as it is in the
// list, but its result is only expected if the parameter has that name.
#define VX_METHOD(name, ...)                                                                          \
    {                                                                                                 \
        intptr_t result = nothing;                                                                    \
        const int handled = callMethod(table.name, {gone, &result});                                  \
        const bool tells = std::string(#__VA_ARGS__).find("result") != std::string::npos;             \
        EXPECT_EQ(handled, needNone.contains(#name)) << #name;                                        \
        EXPECT_EQ(result, answers.contains(#name) ? answers[#name] : tells ? -13 : nothing) << #name; \
    }
    VX_METHOD_LIST(VX_METHOD)
#undef VX_METHOD
    EXPECT_EQ(table.Release(nullptr), 1);
}

TEST(Methods, readAndChangeItemsAndTheTabOrder) {
    VX_METHODS* const methods = CreateSemanticFunctions();
    const VX_METHOD_TABLE& table = *methods->table;
    const VX_HANDLE report = open();
    intptr_t result = 0;
    int isNull = 0, place = 0;
    VX_NAME text;

    EXPECT_EQ(table.RowCount(methods, report, &result), 1);
    EXPECT_EQ(result, 2);
    // Row 2, column 2 is the stock of Plum, which is null in the definition. Setting it to 7
    // changes the current value, while the last call, with 1 as its flag, still finds the null.
    table.IsItemNull(methods, report, 2, 2, 0, 0, &isNull, &result);
    EXPECT_EQ(isNull, 1);
    const double seven = 7;
    table.SetItem(methods, report, 2, 2, 2, &seven, &result);
    table.IsItemNull(methods, report, 2, 2, 0, 0, &isNull, &result);
    EXPECT_EQ(isNull, 0);
    table.IsItemNull(methods, report, 2, 2, 0, 1, &isNull, &result);
    EXPECT_EQ(isNull, 1) << "before it was changed";
    // The report has only two columns, so 1001 is out of range and gives -2. A valid column with a
    // text that is no number gives -5 instead.
    table.SetItemNull(methods, report, 1, 1001, &result);
    EXPECT_EQ(result, -2);
    table.SetItemDecimalText(methods, report, 1, 2, u"no number", &result);
    EXPECT_EQ(result, -5);
    table.SetItemDecimalText(methods, report, 1, 2, u"12", &result);
    // Each @ of the format takes one character and the others are copied, so "(@@@) @@" turns
    // Apple into "(App) le".
    table.GetItemFormattedString(methods, report, 1, 1, text, 128, 0, 0, &result);
    EXPECT_EQ(std::u16string(text), u"(App) le");

    table.GetObjectInfo(methods, report, u"fruit", &text, &result);
    EXPECT_EQ(std::u16string(text), u"1\tfruit\t1");
    table.GetObjectInfo(methods, report, u"title", &text, &result);
    EXPECT_EQ(std::u16string(text), u"7\ttitle");
    table.GetObjectInfo(methods, report, u"Title", &text, &result);
    EXPECT_EQ(result, -5) << "names are compared as they are";
    table.GetTabOrder(methods, report, u"fruit", &place, &result);
    EXPECT_EQ(place, 10);
    // Sets the order by column number but reads it back by object name. Both mean fruit, whose 10
    // from the definition becomes 0.
    table.SetTabOrder(methods, report, 1, 0, &result);
    table.GetTabOrder(methods, report, u"fruit", &place, &result);
    EXPECT_EQ(place, 0);
    vxFree(report);
}

TEST(Calls, keepANestedReportIfItsNewDefinitionDoesNotExist) {
    const VX_HANDLE report = vxCompile(
        uR"(release 10; header(height=20) table(column=(type=long name=a dbname="a")))"
        uR"(report(name=r band=header x="1" y="1" width="9" height="9" dataobject="orders"))",
        nullptr, nullptr, nullptr);
    // The folder is relative, so the test must run in a directory that has the examples in it.
    const char16_t* const folder = u"examples";
    vxSetLibrary(report, &folder, 1);
    // Null means success. The first change must work, so that the last check can tell a kept
    // "invoice" from a return to the "orders" of the definition.
    EXPECT_EQ(vxModify(report, u"r.dataobject=\"invoice\""), nullptr);
    const char16_t* const mistake = vxModify(report, u"r.dataobject=\"nowhere\"");
    EXPECT_NE(mistake, nullptr);
    vxStgFree(report, mistake);
    EXPECT_EQ(evaluate(report, u"r.dataobject"), u"invoice");
    vxFree(report);
}

// A function of the program, which expressions call. It closes the report if its second argument is "close".
void discount(void* context, VX_HANDLE report, const VX_CALL_VALUE* arguments, int count, VX_CALL_VALUE* result) {
    EXPECT_EQ(count, 2);
    // The kind is checked first, as only a text argument has a text to compare. Closing the report
    // here happens in the middle of an evaluation, and the arguments are still read afterwards, so
    // the library must keep them until the function returns.
    if (arguments[1].kind == VX_CALL_TEXT && std::u16string(arguments[1].text) == u"close") vxFree(report);
    // Leaves the result as the library prepared it, so a null argument is not multiplied.
    if (arguments[0].kind == VX_CALL_NULL) return;
    result->kind = VX_CALL_NUMBER;
    result->number = arguments[0].number * *static_cast<double*>(context);
}

TEST(Functions, ofTheProgramAreCalledByExpressions) {
    double factor = 0.5;
    // The letters give the type of the result and then those of the arguments: "nnt" is a number
    // made from a number and a text. An unknown letter such as x is refused with -5, and the next
    // line can still register the same name.
    EXPECT_EQ(vxRegisterFunction(u"Discount", "nnx", discount, nullptr), -5);
    // The library keeps the address of factor, so the variable must live until the function is
    // removed below.
    EXPECT_EQ(vxRegisterFunction(u"Discount", "nnt", discount, &factor), 0);
    const VX_HANDLE report = open();
    // Apple has a stock of 30, so 30 * 0.5 + 1 gives 16. The name was registered with a capital
    // letter, which shows that case does not matter.
    EXPECT_EQ(evaluate(report, uR"(evaluate("discount(stock, fruit) + 1", 1))"), u"16");
    // A text where a number is expected makes the expression fail, and the answer is "!".
    EXPECT_EQ(evaluate(report, uR"_(evaluate("discount(fruit, fruit)", 1))_"), u"!");
    EXPECT_EQ(evaluate(report, uR"_(evaluate("discount(1, 'close')", 1))_"), u"gone");
    // The function has already closed this report, and closing it again must only return 0.
    EXPECT_EQ(vxFree(report), 0);
    // Registering null removes the function, again whatever the case of the name. The expression
    // that worked before then gives "!", even in a report opened later.
    EXPECT_EQ(vxRegisterFunction(u"discount", "nnt", nullptr, nullptr), 0);
    const VX_HANDLE later = open();
    EXPECT_EQ(evaluate(later, uR"_(evaluate("discount(stock, fruit)", 1))_"), u"!");
    vxFree(later);
}

}  // namespace
