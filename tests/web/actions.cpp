// Actions of web pages: turning pages, changing and sorting rows. A browser sends the changes of the user together with
// the action.
#include "orvex/current_item.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/web.h"
#include "platform/text/unicode.h"

#include <gtest/gtest.h>

#include <string>

namespace {

// Sends web actions to a report that is filled in memory, and checks the results, the rows and the
// generated page. The fixture compiles this definition and passes actions on through act(); an
// optional context carries the position of the page, the changes of the user and the sort order,
// and takes effect before the action. The report remembers its page between calls, so the steps of
// a test build on each other. Positions in requests and field names count from 0, but the row
// functions count from 1.
constexpr const char16_t* definition =
    u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
    uR"(table(column=(type=long key=yes name=number dbname="number") column=(type=char(20) name=fruit dbname="fruit"))"
    uR"( column=(type=decimal(2) name=price dbname="price") column=(type=date name=since dbname="since")))"
    uR"(column(name=number band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10))"
    uR"(column(name=fruit band=detail id=2 x="90" y="0" width="90" height="18" tabsequence=20))"
    uR"(column(name=price band=detail id=3 x="180" y="0" width="90" height="18" tabsequence=30))"
    uR"(column(name=since band=detail id=4 x="270" y="0" width="90" height="18" tabsequence=40))"
    uR"(htmlgen(pagesize="10"))";

// A test starts with 25 rows and a page size of 10. The keys run from 1 to 25, so a key equals its
// row number until rows are sorted, inserted or deleted.
class WebActions : public testing::Test {
protected:
    void SetUp() override { open(definition, 25); }
    void TearDown() override { vxFree(report_); }

    void open(const char16_t* text, int rows) {
        // On the first call the handle is still 0. Later calls replace the report of the same
        // test.
        vxFree(report_);
        report_ = vxCompile(text, nullptr, nullptr, nullptr);
        ASSERT_EQ(vxInstanceInit(report_), 1);
        for (std::int32_t row = 1; row <= rows; ++row) {
            vxOpInsertRow(report_, 0, 0);
            vxSetItemLong(report_, row, 1, &row);
            vxSetItemString(report_, row, 2, u"Apple");
            vxSetItemStatus(report_, row, 0, 0, 0);
        }
    }
    int act(const char16_t* action, const char16_t* context = nullptr) {
        return vxSetHTMLAction(report_, action, context);
    }
    // Returns the number of the first row on the page. It is in the names of the fields.
    int firstRow() {
        const char16_t* page = vxDescribe(report_, u"orvex.data.html");
        const std::string text = toUtf8(page ? page : u"");
        vxStgFree(report_, page);
        const std::size_t found = text.find("NAME=\"number_");
        // The text searched for has 13 characters, so atoi() starts at the digits: NAME="number_10
        // gives 10, which is row 11. Without such a field the result is -1.
        return found == text.npos ? -1 : std::atoi(text.c_str() + found + 13);
    }
    std::string item(int row, int column) {
        char16_t text[40] = {};
        const int result = vxGetItemString(report_, row, column, text, 40, 0, 0);
        return result == 0 ? toUtf8(text) : "null";
    }

    VX_HANDLE report_ = 0;
};

TEST_F(WebActions, turnPages) {
    // PageNext stops at 20, a page of five rows, but PageLast shows a full page from 25 - 10 = 15.
    // Going back from 5 ends at 0, not at -5. AppendRow returns the new row 26 and moves the page
    // to 26 - 10 = 16. Refused actions leave the page where it was.
    const struct {
        const char16_t* action;
        int result, firstRow;
    } steps[] = {{u"PagePrior", 0, 0},    {u"PageNext", 0, 10}, {u"pagenext", 0, 20},  {u"PageNext", 0, 20},
                 {u"PagePrior", 0, 10},   {u"PageLast", 0, 15}, {u"PagePrior", 0, 5},  {u"PagePrior", 0, 0},
                 {u"AppendRow", 26, 16},  {u"PageFirst", 0, 0}, {u"ModifyRow", -5, 0}, {u"Row", -5, 0},
                 {u"Format disk", -5, 0}, {u"Update", -2, 0}};
    for (const auto& [action, result, first] : steps) {
        EXPECT_EQ(act(action), result) << toUtf8(action);
        EXPECT_EQ(firstRow(), first) << toUtf8(action);
    }
    EXPECT_EQ(vxSetHTMLAction(0, u"PageNext", nullptr), -5);

    open(definition, 10);
    EXPECT_EQ(act(u"PageLast"), 0);
    EXPECT_EQ(firstRow(), 0);
}

TEST_F(WebActions, applyChangesToTheRows) {
    // ModifyRow finds its row by the key 3, not by the 0 in front. The new row is inserted after
    // key 4 as row 5, and moves up to row 4 when key 1 is deleted. CurrentRow 2 then means row 3.
    // A 1 as the second number of a value stands for null.
    EXPECT_EQ(act(nullptr,
                  u"(htmlvx 10) (0 ) ((ModifyRow 0 ((1 0 '3')) ((2 0 'Pl~'um') (3 0 '1.5') (4 0 '2007-03-05')))"
                  u" (InsertRow 4 ((1 1 ) (2 0 'Kiwi'))) (DeleteRow ((1 0 '1'))) (CurrentRow 2) (CurrentCol 2))"),
              0);
    EXPECT_EQ(vxOpRowCount(report_), 25);
    EXPECT_EQ(item(2, 2), "Pl'um");
    EXPECT_EQ(item(4, 2), "Kiwi");
    EXPECT_EQ(item(4, 1), "null");
    EXPECT_EQ(vxOpGetRow(report_), 3);
    EXPECT_EQ(firstRow(), 10);
    // The new row still has no key, so the request names it with a null key.
    EXPECT_EQ(act(u"DeleteRow", u"(htmlvx 0) (0) ((Row 3 ((1 1 ))))"), 1);
    EXPECT_EQ(item(4, 2), "Apple");
}

// A request names a row by its key. If another user has deleted this row, the request must not change the current row
// instead.
TEST_F(WebActions, changeNoOtherRowIfTheirRowIsGone) {
    // An error in the context also stops the action DeleteRow. The context that breaks off in its
    // second change must not even carry out its complete first one, or the count below would be
    // 24.
    const struct {
        const char16_t* context;
        int result;
    } cases[] = {
        {u"(htmlvx 0) (0) ((DeleteRow ((1 0 '99'))))", -1},
        // The next two keys must not be read as expressions, which would find other rows.
        {u"(htmlvx 0) (0) ((DeleteRow ((1 0 '1 or 1=1'))))", -1},
        {u"(htmlvx 0) (0) ((DeleteRow ((2 0 'x~' or ~'1~'=~'1'))))", -1},
        {u"(htmlvx 0) (0) ((DeleteRow ()))", -1},
        {u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((4 0 'soon'))))", -5},
        {u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((9 0 'x'))))", -2},
        {u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((1 0 '5000000000'))))", -5},
        {u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '99')) ((2 0 'Pear'))))", -1},
        {u"(htmlvx 0) (0) ((DeleteRow ((1 0 '1'))) (ModifyRow 1 ((1 0", -5},
        {u"(htmlvx", -5},
        {u"DeleteRow", -5},
    };
    for (const auto& [context, result] : cases) EXPECT_EQ(act(u"DeleteRow", context), result) << toUtf8(context);
    EXPECT_EQ(vxOpRowCount(report_), 25);
    // Position 1 in the request for the missing key 99 is row 2, the row that would be changed by
    // mistake.
    EXPECT_EQ(item(2, 2), "Apple");
}

// Until the new key is saved, the page identifies the row by its old key.
TEST_F(WebActions, findARowWhoseKeyWasChanged) {
    // open() sets only status 0 after inserting. Here 1 comes first and then 0, so that the row
    // counts as retrieved and 2 as its old key.
    for (const int asRetrieved : {1, 0}) vxSetItemStatus(report_, 2, 0, 0, asRetrieved);
    EXPECT_EQ(act(nullptr, u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((1 0 '77'))))"), 0);
    EXPECT_EQ(act(nullptr, u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((2 0 'Pear'))))"), 0);
    EXPECT_EQ(item(2, 1) + item(2, 2), "77Pear");
}

// A browser can send any expression as a sort order. Expressions that read files or attributes of the report do not
// change the order of the rows.
TEST_F(WebActions, sortByNoExpressionThatReadsFiles) {
    // The first sort puts 25 on top, and the refused ones must leave it there; sorting by number A
    // would bring up 1. The last one shows that harmless expressions still work: abs(7 - 7) is the
    // smallest value.
    const struct {
        const char16_t* sort;
        const char* first;
    } cases[] = {
        {u"number D", "25"},
        {u"describe(~'orvex.table.select~') A, number A", "25"},
        {u"number * len(profilestring(~'/etc/passwd~', ~'a~', ~'b~', ~'c~')) A", "25"},
        {u"number * profileint(~'/etc/passwd~', ~'a~', ~'b~', 1) A", "25"},
        {u"abs(number - 7) A", "7"},
    };
    for (const auto& [sort, first] : cases) {
        // A refused sort order is not reported as an error, so only the order of the rows shows
        // it.
        EXPECT_GE(act(u"Sort", (u"(htmlvx 0) (0) ((SortString '" + std::u16string(sort) + u"'))").c_str()), 0);
        EXPECT_EQ(item(1, 1), first) << toUtf8(sort);
    }
}

TEST_F(WebActions, showTheLastPageIfTheRequestedOneDoesNotExist) {
    EXPECT_EQ(act(nullptr, u"(htmlvx 999999999) (0) ((CurrentRow 999999999) (CurrentCol 99))"), 0);
    EXPECT_EQ(firstRow(), 15);
    // 12 rows are left, so the last full page begins at 12 - 10 = 2.
    vxRowsDiscard(report_, 13, 25, 0);
    EXPECT_EQ(firstRow(), 2) << "fewer rows than when the page was turned";
}

// Headers and footers show the number of the web page and the sum of its rows, even if the page does not begin at a
// multiple of the page size.
TEST_F(WebActions, countThePagesThatTheUserSees) {
    // With one row per detail, PageLast shows rows 16 to 25, whose sum is 205, and PagePrior shows
    // rows 6 to 15 with 105. With two, a page holds 20 rows: the last one has rows 6 to 25 with
    // 310, and PageNext from the start has rows 21 to 25 with 115.
    const struct {
        int perDetail;
        const char* pages[5];  // after the actions below
    } cases[] = {
        {1, {"1 of 3: 55", "3 of 3: 205", "2 of 3: 105", "1 of 3: 55", "2 of 3: 155"}},
        {2, {"1 of 2: 210", "2 of 2: 310", "1 of 2: 210", "1 of 2: 210", "2 of 2: 115"}},
    };
    const char16_t* const actions[] = {u"PageFirst", u"PageLast", u"PagePrior", u"PagePrior", u"PageNext"};
    for (const auto& [perDetail, pages] : cases) {
        std::u16string text = definition;
        // The numbers 16 and 10 are the lengths of the replaced texts. If the definition no longer
        // contains one of them, replace() throws.
        text.replace(text.find(u"header(height=0)"), 16, u"header(height=20)");
        text.replace(text.find(u"footer(height=0)"), 16, u"footer(height=20)");
        text.replace(text.find(u"htmlvx=yes"), 10, perDetail == 2 ? u"htmlvx=yes rows_per_detail=2" : u"htmlvx=yes");
        for (const char16_t* band : {u"header", u"footer"})
            text += u" compute(band=" + std::u16string(band) +
                    u" expression=\"'<' + string(page()) + ' of ' + string(pagecount()) + ': ' + "
                    uR"(string(sum(number for page)) + '>'" x="0" y="0" width="200" height="18"))";
        open(text.c_str(), 25);
        for (int step = 0; step < 5; ++step) {
            act(actions[step]);
            const char16_t* html = vxDescribe(report_, u"orvex.data.html");
            const std::string page = toUtf8(html);
            vxStgFree(report_, html);
            // The page escapes the angle brackets. They mark both ends of the text, so that a sum
            // of 55 is not found at the start of a longer number.
            const std::string said = "&lt;" + std::string(pages[step]) + "&gt;";
            const std::size_t header = page.find(said);
            // substr() throws if it starts beyond the end, so min() limits the position when the
            // page has no bracket at all.
            EXPECT_NE(header, page.npos) << said << page.substr(std::min(page.find("&lt;"), page.size()), 60);
            EXPECT_NE(page.find(said, header + 1), page.npos) << "the footer says something else than " << said;
        }
    }
}

// The callback captures nothing, so its counter must live outside the test.
int heard = 0;
TEST_F(WebActions, canBeRefusedByTheProgram) {
    heard = 0;
    DS_SetNotifyFunc(report_, [](VX_HANDLE report, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
        if (event >> 16 != VX_EVENT_HTML_ACTION) return;
        ++heard;
        vxSetRC(report, 1);
    });
    // Without the event flag the program is not asked, and the page moves to 10. With the flag,
    // the callback's return code 1 refuses the action: the result is -4 and the page stays at 10.
    vxSetEventFlags(report_, 0, 0);
    EXPECT_EQ(act(u"PageNext"), 0);
    vxSetEventFlags(report_, 0, 0x200000);
    EXPECT_EQ(act(u"PageNext"), -4);
    EXPECT_EQ(heard, 1);
    EXPECT_EQ(firstRow(), 10);
}

TEST_F(WebActions, failIfTheProgramClosesTheReport) {
    DS_SetNotifyFunc(report_, [](VX_HANDLE report, unsigned, std::uintptr_t event, VX_HANDLE, void*) {
        // The report is closed while vxSetHTMLAction() is still working on it, so the engine must
        // not touch it after the callback returns.
        if (event >> 16 == VX_EVENT_HTML_ACTION) vxFree(report);
    });
    vxSetEventFlags(report_, 0, 0x200000);
    EXPECT_LT(act(u"Sort", u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '2')) ((2 0 'Pear'))) (SortString 'number D'))"), 0);
    // The handle is stale now, and a closed report counts as having no rows. TearDown() passes the
    // same handle to vxFree() once more.
    EXPECT_EQ(vxOpRowCount(report_), 0);
}

}  // namespace
