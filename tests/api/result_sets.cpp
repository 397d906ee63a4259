// Result sets and blocks of values, through which programs exchange rows with reports.
#include "orvex/control.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/result_set.h"
#include "orvex/rows.h"
#include "orvex/storage.h"
#include "orvex/testing.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"

#include <dlfcn.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>

namespace {

// The data lists eight values for two rows, so the blob column photo takes no place there: each
// row has four values, for fruit, price, since and stock. The second row is Plum with three nulls,
// which the tests use to read a null.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
    uR"(table(column=(type=char(10) name=fruit dbname="stock.1st fruit") column=(type=decimal(2) name=price )"
    uR"(dbname=""))"
    uR"( column=(type=date name=since dbname="since") column=(type=number name=stock dbname="stock"))"
    uR"( column=(type=blob name=photo dbname="photo")))"
    uR"(data("Apple", 1.25, 2007-01-31, 30, "Plum", null, null, null,  ))"
    uR"(column(name=fruit band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))";

// Compiles a report and prepares it for use. The test that receives the handle must free it. A
// failed expectation does not stop the function, so the handle is returned even then.
VX_HANDLE open(const char16_t* text = definition) {
    const VX_HANDLE report = vxCompile(text, nullptr, nullptr, nullptr);
    EXPECT_EQ(vxInstanceInit(report), 1);
    return report;
}

// The answer is memory of the report, so it is copied before it is given back with vxStgFree. A
// null answer becomes the text "gone", which makes a comparison fail with a readable message
// instead of reading through a null pointer.
std::u16string describe(VX_HANDLE report, const char16_t* request) {
    const char16_t* answer = vxDescribe(report, request);
    std::u16string text = answer ? answer : u"gone";
    vxStgFree(report, answer);
    return text;
}

// Holds one reference to a result set. The destructor expects Release to answer 0, so a test that
// takes another reference must release it itself. It runs at the end of the test, often after the
// report has been freed, so a set must stay releasable without its rows.
struct Set {
    IKR_ResultSet* set = nullptr;
    ~Set() { EXPECT_EQ(set->table->Release(set), 0); }
};

TEST(ResultSets, returnColumnsAndRowsOfAReport) {
    const VX_HANDLE report = open(), view = open();
    // The view gives up its own two rows before it shares those of `report`, so the rows counted
    // below come from `report`.
    EXPECT_EQ(vxOpReset(view), 1);
    EXPECT_EQ(vxShareData(report, view), 0);
    Set rows;
    EXPECT_EQ(vxCreateResultSet(report, 3, &rows.set), -5);
    ASSERT_EQ(vxCreateResultSet(view, 0, &rows.set), 0);
    const VX_RESULT_SET_TABLE& ask = *rows.set->table;

    std::int32_t count = 0, type = 0, size = 0, isNull = 0;
    const char16_t* text = nullptr;
    EXPECT_EQ(ask.GetRowCount(rows.set, &count), 0);
    EXPECT_EQ(count, 2);
    // Columns are counted from 1. With five columns, 0 and 6 are the nearest numbers outside the
    // range.
    EXPECT_EQ(ask.GetColumnMetaData(rows.set, 0, &text, &type, &size), VX_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(ask.GetColumnMetaData(rows.set, 6, &text, &type, &size), VX_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(ask.GetColumnMetaData(rows.set, 2, &text, &type, &size), 0);
    EXPECT_EQ(std::u16string(text), u"price");
    EXPECT_EQ(type, VX_RESULT_DECIMAL);
    // For a decimal column the size is the number in its type: decimal(2) gives 2.
    EXPECT_EQ(size, 2);
    EXPECT_EQ(ask.GetItemString(rows.set, 1, 1, &text), 0);
    EXPECT_EQ(std::u16string(text), u"Apple");
    // The function must suit the type of the column. Column 2 is a decimal, so it is refused as a
    // text but can be read with GetItemNumber. The next line refuses row 3 because there are two
    // rows.
    EXPECT_EQ(ask.GetItemString(rows.set, 1, 2, &text), VX_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(ask.GetItemString(rows.set, 3, 1, &text), VX_RESULT_BAD_ARGUMENT);
    double number = 0;
    EXPECT_EQ(ask.GetItemNumber(rows.set, 1, 2, &number, &isNull), 0);
    EXPECT_EQ(number, 1.25);
    // A null is not an error: the call answers 0 and reports the null through isNull.
    EXPECT_EQ(ask.GetItemNumber(rows.set, 2, 2, &number, &isNull), 0);
    EXPECT_EQ(isNull, 1);

    void* same = nullptr;
    const VX_GUID own = VX_RESULT_SET_ID, other = {};
    // Asking for the set's own interface returns the same pointer and adds a reference. The
    // Release below therefore answers 1, and the last reference is left to the destructor of Set.
    EXPECT_EQ(ask.QueryInterface(rows.set, &own, &same), 0);
    EXPECT_EQ(same, rows.set);
    EXPECT_EQ(ask.Release(rows.set), 1);
    EXPECT_EQ(ask.QueryInterface(rows.set, &other, &same), VX_RESULT_NO_INTERFACE);
    // `same` still held the set from the earlier question, so a null here shows that a refused
    // question clears the result.
    EXPECT_EQ(same, nullptr);
    // A pointer for a result must not be null.
    VX_DECIMAL exact;
    // Each call has valid rows and columns and one null pointer, so the refusal can be put down to
    // that pointer.
    for (const std::int32_t answer :
         {ask.GetRowCount(rows.set, nullptr), ask.GetColumnCount(rows.set, nullptr),
          ask.GetColumnMetaData(rows.set, 1, nullptr, &type, &size),
          ask.GetColumnMetaData(rows.set, 1, &text, nullptr, &size), ask.GetItemString(rows.set, 1, 1, nullptr),
          ask.GetItemDate(rows.set, 1, 3, nullptr), ask.GetItemNumber(rows.set, 1, 2, nullptr, &isNull),
          ask.GetItemNumber(rows.set, 1, 2, &number, nullptr), ask.GetItemDecimal(rows.set, 1, 2, &exact, nullptr)})
        EXPECT_EQ(answer, VX_RESULT_BAD_ARGUMENT);
    EXPECT_EQ(ask.ReservedCall(rows.set, nullptr), VX_RESULT_NOT_IMPLEMENTED);
    EXPECT_EQ(ask.ReservedQuestion(rows.set, &size), 0);
    EXPECT_EQ(size, 1);

    // In query mode, result sets still contain the data.
    const char16_t* refused = vxModify(report, uR"(orvex.table.select="select fruit from stock" orvex.querymode=yes)");
    // vxModify answers null if it accepts the statements. The mode is changed in `report`, which
    // owns the rows, while the set was made from `view`.
    EXPECT_EQ(refused, nullptr);
    EXPECT_EQ(ask.GetRowCount(rows.set, &count), 0);
    EXPECT_EQ(count, 2);
    EXPECT_EQ(ask.GetItemNumber(rows.set, 1, 2, &number, &isNull), 0);
    EXPECT_EQ(number, 1.25);

    vxFree(view);
    EXPECT_EQ(ask.GetRowCount(rows.set, &count), 0);  // the rows belong to `report`, not to the closed `view`
    // The set reads the rows of the report and keeps no copy of them. After the owner is freed,
    // counting fails and row 1 is refused like a row that does not exist, but the set itself
    // remains and can be released.
    vxFree(report);
    EXPECT_EQ(ask.GetRowCount(rows.set, &count), VX_RESULT_FAILED);
    EXPECT_EQ(ask.GetItemString(rows.set, 1, 1, &text), VX_RESULT_BAD_ARGUMENT);
}

// The result set of a nested report has its current rows: one was changed, and another one inserted.
TEST(ResultSets, returnTheCurrentRowsOfANestedReport) {
    // The nested report is found by its name in a folder, so its definition has to be a file. The
    // temporary stream is destroyed at the end of the statement, which closes the file before it
    // is read.
    std::ofstream(testing::TempDir() + "within.orvex") << toUtf8(definition);
    const VX_HANDLE around = open(
        uR"(release 10; orvex(units=1 processing=5) detail(height=100) table(column=(type=long name=x dbname="x"))"
        u" unbound=\"yes\") report(name=stock band=detail dataobject=\"within\" x=\"0\" y=\"0\" width=\"90\""
        uR"( height="90"))");
    const std::u16string folder(fromUtf8(testing::TempDir()).view());
    const char16_t* const folders[] = {folder.c_str()};
    EXPECT_EQ(vxSetLibrary(around, folders, 1), 0);
    Set rows;
    // This handle belongs to the outer report and is not freed separately. Freeing `around` ends
    // the nested report too, and the set then answers VX_RESULT_FAILED.
    const VX_HANDLE within = vxOpGetChildWindow(around, u"stock");
    const double changed = 31;
    EXPECT_EQ(vxSetItemDouble(within, 1, 4, &changed), 0);
    // Row 0 means no place in particular: the new row is added after the two existing ones and
    // becomes row 3.
    EXPECT_EQ(vxOpInsertRow(within, 0, 0), 3);
    ASSERT_EQ(vxCreateResultSet(within, 0, &rows.set), 0);
    std::int32_t count = 0, isNull = 0;
    EXPECT_EQ(rows.set->table->GetRowCount(rows.set, &count), 0);
    EXPECT_EQ(count, 3);
    double stock = 0;
    EXPECT_EQ(rows.set->table->GetItemNumber(rows.set, 1, 4, &stock, &isNull), 0);
    EXPECT_EQ(stock, changed);
    vxFree(around);
    EXPECT_EQ(rows.set->table->GetRowCount(rows.set, &count), VX_RESULT_FAILED);
}

// A report made from a result set has the same columns and values as the result set. A window can then show this report
// instead of its previous one.
TEST(ResultSets, canBecomeReports) {
    orvexStandAlone();
    const VX_HANDLE source = open();
    Set rows;
    ASSERT_EQ(vxCreateResultSet(source, 0, &rows.set), 0);
    // Starts with a value other than 0, so that the 0 expected after the refusal shows that the
    // function wrote it.
    VX_HANDLE made = 1;
    EXPECT_EQ(vxCreateFromResultSet(77777, 0, rows.set, &made), -5);
    EXPECT_EQ(made, 0u);
    const VX_HANDLE old = vxCompile(definition, nullptr, nullptr, nullptr);
    constexpr unsigned visible = 0x10000000;
    const VX_HANDLE window = vxCreateWindow(u"", u"", visible, 0, 0, 200, 100, 0, 0, nullptr, old);
    ASSERT_EQ(vxCreateFromResultSet(window, 0, rows.set, &made), 0);
    // The window's previous report is closed by the replacement: its handle now counts no rows,
    // although it was compiled with two. The handle of the window addresses the new report from
    // here on.
    EXPECT_EQ(vxOpRowCount(old), 0);
    EXPECT_EQ(vxGetProgram(window), made);
    EXPECT_EQ(vxOpRowCount(window), 2);
    EXPECT_EQ(describe(window, u"orvex.column.count fruit.coltype price.coltype since.coltype stock.coltype"),
              u"5\nchar(10)\ndecimal(2)\ndate\nnumber");
    // Column 0 asks for the status of the whole row. It is 2 for a new row plus 1 for a modified
    // one, so rows taken from a result set count as newly entered.
    EXPECT_EQ(vxGetItemStatus(window, 1, 0, 0), 3);
    Set same;
    ASSERT_EQ(vxCreateResultSet(window, 0, &same.set), 0);
    VX_DATETIME day = {};
    EXPECT_EQ(same.set->table->GetItemDate(same.set, 1, 3, &day), 0);
    // Years are counted from 1900, so 2007 is 107.
    EXPECT_EQ(day.year, 107);
    EXPECT_EQ(orvexDrawnTexts(
                  window, 0, 0, 200, 100, [](void*, int, int, const char16_t*) {}, nullptr),
              0);
    // A report can be replaced by one that is made from its own rows.
    EXPECT_EQ(vxCreateFromResultSet(window, 0, same.set, &made), 0);
    EXPECT_EQ(vxOpRowCount(window), 2);
    vxDestroyWindow(window);
    EXPECT_EQ(vxOpRowCount(made), 0);
    vxFree(source);
}

TEST(ResultSets, areSentByAFunctionOfTheProgram) {
    const VX_HANDLE report = open();
    // With no function set and no application server around the program, there is nowhere to send
    // the rows.
    EXPECT_EQ(vxSendServerResultSet(report, 0), -10);
    std::int32_t sent = 0;
    // The second argument of vxSetResultServer comes back as the first argument of the function,
    // here the address of `sent`. The function's answer of 0 is also what vxSendServerResultSet
    // returns.
    vxSetResultServer(
        [](void* count, IKR_ResultSet* set) { return set->table->GetRowCount(set, static_cast<std::int32_t*>(count)); },
        &sent);
    EXPECT_EQ(vxSendServerResultSet(report, 0), 0);
    EXPECT_EQ(sent, 2);
    EXPECT_EQ(vxSendServerResultSet(report, 3), -5);
    // The function is set for the whole program and holds the address of a local variable. It must
    // be removed before this test ends, also because the next test needs a program without such a
    // function.
    vxSetResultServer(nullptr, nullptr);
    vxFree(report);
}

// If the program has no function that sends result sets, they are sent to the application server in which the program
// runs.
TEST(ResultSets, areSentToTheApplicationServer) {
    // The engine finds both libraries by their names, because they are already loaded.
    const auto folder = std::filesystem::canonical("/proc/self/exe").parent_path();
    void* const library = dlopen((folder / "libquelrsd.so").c_str(), RTLD_NOW);
    void* const values = dlopen((folder / "libquelsvc.so").c_str(), RTLD_NOW);
    // The symbols below are looked up in these libraries, so the test cannot go on without them.
    ASSERT_TRUE(library && values) << dlerror();
    // The pointer and the two references lead into the library's own memory. `told` is read anew
    // in each comparison, and assigning to isInside or rowsTaken changes how the library behaves.
    // None of them may be used after dlclose.
    const char* const told = static_cast<const char*>(dlsym(library, "testTold"));
    int& isInside = *static_cast<int*>(dlsym(library, "testIsInside"));
    int& rowsTaken = *static_cast<int*>(dlsym(library, "testRowsTaken"));
    const VX_HANDLE report = open(
        uR"(release 10; table(column=(type=char(4) name=a dbname="") column=(type=decimal(2) name=b dbname=""))"
        uR"( column=(type=datetime name=c dbname="") column=(type=number name=d dbname="") column=(type=real name=e )"
        uR"(dbname="") column=(type=ulong name=f dbname="") column=(type=date name=g dbname="") )"
        u"column=(type=char(300) "
        uR"(name=h dbname="")))"
        uR"(data("Plum", 1.25, 1900-01-01 12:00:00, 0.5, 0.25, 7, 2007-01-31, "",)"
        u" \"Fig\", null, 1899-12-31 00:00:01, null, null, null, null, \"x\")");
    // The length of a text decides its type: char(4) is sent as 0(4) but char(300) as 2(300). The
    // date g has the same type number as the short text a, because it is sent as a text.
    const std::string columns =
        "8 columns\n1 a 0(4) 0.0\n2 b 17(35) 16.2\n3 c 12(8) 0.0\n4 d 10(8) 0.0\n5 e 9(4) 0.0\n6 f 8(4) 0.0\n7 g 0(11) "
        "0.0\n8 h 2(300) 0.0\n";
    // A datetime is sent as days from 1900-01-01 and three-hundredths of a second: noon is 43200
    // seconds, times 300 is 12960000. In the second row, one second after midnight on the day
    // before gives -1:300.
    const std::string first = "Plum|1.25|0:12960000|0.5|0.25|7|2007-01-31|null\n";
    EXPECT_EQ(vxSendServerResultSet(report, 0), 0);
    EXPECT_EQ(told, columns + first + "Fig|null|-1:300|null|null|null|null|x\n2 rows\n");
    EXPECT_EQ(vxSendServerResultSet(report, 3), -5);
    // The columns were already described when the refusal came, so the message is still closed,
    // with 0 rows.
    EXPECT_EQ(told, columns + "0 rows\n");
    // The library now takes one row. Sending stops at the second one with -12, and the first stays
    // sent.
    rowsTaken = 1;
    EXPECT_EQ(vxSendServerResultSet(report, 0), -12);
    EXPECT_EQ(told, columns + first + "1 rows\n");
    rowsTaken = 100;
    // 1e20 has 21 digits, more than the 16 of column b. It stands in row 1, so no row is sent.
    const double tooLong = 1e20;
    vxSetItemDouble(report, 1, 2, &tooLong);
    EXPECT_EQ(vxSendServerResultSet(report, 0), -10);
    EXPECT_EQ(told, columns + "0 rows\n");
    // Having the libraries loaded is not enough: outside the server the answer is -10, as in a
    // program without a function.
    isInside = 0;
    EXPECT_EQ(vxSendServerResultSet(report, 0), -10);
    vxFree(report);
    dlclose(values);
    dlclose(library);
}

TEST(DataBlocks, areStoredCompletelyOrNotAtAll) {
    // The definition sorts by b descending. The block stores 7 before 8, but afterwards the row
    // with 8 comes first.
    const VX_HANDLE report = open(
        uR"(release 10; table(column=(type=char(3) name=a dbname="a") column=(type=number )"
        uR"(name=b dbname="b") column=(type=date name=c dbname="c") retrieve="select a, b, c from t" sort="b )"
        u"D\")");
    const std::int16_t seven = 7;
    const std::int16_t eight = 8;
    const VX_DATETIME day = {0, 107, 1, 31, ORVEX_NO_TIME, 0, 0, 0};
    // A row is a list of pointers to values, and a null pointer stands for a null value.
    const void* const first[] = {u"Apple", &seven, &day};
    const void* const second[] = {nullptr, &eight, nullptr};
    const void* const* const rows[] = {first, second};
    // These numbers tell how each pointer is read: 1 as a text, 6 as a 16-bit integer, 4 as a
    // VX_DATETIME. The block keeps a pointer to this array, so later changes to types[2] affect it
    // directly.
    std::uint16_t types[] = {1, 6, 4};
    VX_DATA_BLOCK block = {3, 2, rows, types, 1, 1};
    EXPECT_EQ(vxOpSetDataBlock(report, &block), 0);
    char16_t text[9];
    // After sorting, the row with "Apple" is row 2. Its text is cut to the three characters of
    // char(3).
    EXPECT_EQ(vxGetItemString(report, 2, 1, text, 9, 0, 0), 0);
    EXPECT_EQ(std::u16string(text), u"App");
    VX_DATETIME read = {};
    EXPECT_EQ(vxGetItemDateTime(report, 2, 3, &read, 0, 0), 0);
    EXPECT_EQ(read.month, 0);

    const void* const wrong[] = {u"Fig", &seven, u"no date"};
    types[2] = 5;
    EXPECT_EQ(vxOpSetDataBlock(report, &block), -10);
    types[2] = 1;
    const void* const dated[] = {u"Fig", &seven, u"2007-01-31"};
    // The first row is good and the second has a text that is no date. The count of two rows below
    // shows that the good one was not added either.
    const void* const* const datedRows[] = {dated, wrong};
    block.rows = datedRows;
    EXPECT_EQ(vxOpSetDataBlock(report, &block), -12);
    block.columnCount = 2;
    EXPECT_EQ(vxOpSetDataBlock(report, &block), -11);
    EXPECT_EQ(vxOpRowCount(report), 2);

    // A block of values can be stored even in query mode. The number of rows stays the same.
    vxStgFree(report, vxModify(report, u"orvex.querymode=yes"));
    types[2] = 4;
    // The block was changed for the refusals above, so its three columns and original rows are put
    // back.
    block = {3, 2, rows, types, 1, 1};
    EXPECT_EQ(vxOpSetDataBlock(report, &block), 0);
    vxStgFree(report, vxModify(report, u"orvex.querymode=no"));
    EXPECT_EQ(vxOpRowCount(report), 2);
    vxFree(report);
}

TEST(DataBlocks, refuseTextsThatDoNotFitTheirColumns) {
    const VX_HANDLE report =
        open(uR"(release 10; table(column=(type=long name=a dbname="a") column=(type=decimal(2) name=b dbname="b")))");
    // `whole` goes into a long column and `amount` into a decimal(2) one. 99999999999 is more than
    // a 32-bit integer can hold, and "1.5 EUR" is refused although it begins with a number.
    const struct {
        const char16_t *whole, *amount;
        int answer;
    } cases[] = {{u"12", u"1.5", 0},  {u"99999999999", u"1", -12}, {u"abc", u"1", -12},
                 {u"1", u"abc", -12}, {u"1", u"1.5 EUR", -12},     {u"", u"", 0}};
    const std::uint16_t types[] = {1, 1};
    for (const auto& [whole, amount, answer] : cases) {
        const void* const row[] = {whole, amount};
        const void* const* const rows[] = {row};
        const VX_DATA_BLOCK block = {2, 1, rows, types, 1, 1};
        EXPECT_EQ(vxOpSetDataBlock(report, &block), answer) << toUtf8(whole) << ' ' << toUtf8(amount);
    }
    vxFree(report);
}

}  // namespace
