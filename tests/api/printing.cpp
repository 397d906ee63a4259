// Printing by programs: several reports in one document, both sides of the paper, and changes during printing.
#include "orvex/control.h"
#include "orvex/database.h"
#include "orvex/devices.h"
#include "orvex/events.h"
#include "orvex/library.h"
#include "orvex/paint.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/print/test_printer.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <set>
#include <sstream>
#include <string>
#include <utility>

namespace {

// Builds a report with one row and one text column that shows `word`. `settings` is pasted inside
// the parentheses of orvex(...), so it must be a list of properties separated by spaces. `word` is
// pasted between quotes without escaping, so it must not contain a quote.
VX_HANDLE reportThatShows(const std::u16string& word, const std::u16string& settings) {
    orvexStandAlone();
    const std::u16string definition = u"release 10; orvex(units=1 " + settings +
                                      uR"() detail(height=20) table(column=(type=char(9) name=word dbname="word")))"
                                      u"data(\"" +
                                      word + u"\") column(band=detail id=1 x=\"0\" y=\"0\" width=\"90\" height=\"18\")";
    return vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
}

// The tests share one file name, and some of them check that the file does not exist. The
// destructor therefore removes it after each test, whether or not the test printed anything.
class DocumentOfReports : public testing::Test {
protected:
    ~DocumentOfReports() override { std::filesystem::remove(path_); }

    VX_HANDLE open() const {
        // Copying char by char widens the path correctly only if it is plain ASCII. The temporary
        // string lives until the call has returned.
        return vxOpenPrinter(u"PDF", std::u16string(path_.begin(), path_.end()).c_str(), u"All of them");
    }

    const std::string path_ = testing::TempDir() + "orvex_document.pdf";
    // Both reports ask for the same paper, but only the second one overrides the print job. In the
    // document its page therefore measures 419.52 x 595.2 points, while the pages of the first
    // report keep the 612 x 792 points of the document.
    const VX_HANDLE first_ = reportThatShows(u"first", u"print.paper.size=11"),
                    second_ = reportThatShows(u"second", u"print.paper.size=11 print.overrideprintjob=yes");
};

TEST_F(DocumentOfReports, hasThePagesOfAllReportsInTheirOwnSizes) {
    const VX_HANDLE document = open();
    ASSERT_TRUE(document);
    EXPECT_EQ(vxPaintDC(first_, document, 0, 0, 50, 50), -1) << "only whole pages go there";
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    EXPECT_EQ(vxPrintObject(second_, 0, document), 0);
    // The text that vxModify returns belongs to the caller, so it goes straight to vxStgFree. The
    // two copies set here are the last two pages expected below; the direct call above was made
    // before the change and gave one page.
    vxStgFree(first_, vxModify(first_, u"orvex.print.copies=2 orvex.print.collate=no"));
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, 0, 0, 0, 200, 100, 0, 1, nullptr, first_);
    EXPECT_EQ(vxSendMessage(window, 1303, 0, static_cast<intptr_t>(document)), 0);
    EXPECT_FALSE(std::filesystem::exists(path_)) << "it is not whole yet";
    EXPECT_EQ(vxCloseDevice(document), 1);
    // Without page breaks in the output, only an empty line separates the pages. The order shows
    // that the reports follow each other in the order of the calls.
    EXPECT_EQ(outputOf("pdftotext -nopgbrk " + path_ + " -"), "first\n\nsecond\n\nfirst\n\nfirst\n\n");
    // With a last page given, pdfinfo prints a line with the size for each page up to it. The
    // filter drops the page numbers and squeezes the padding, so that only the sizes are compared.
    const std::string sizes = outputOf("pdfinfo -l 4 " + path_ + " | grep -o 'size: .* pts' | tr -s ' '");
    EXPECT_EQ(sizes,
              "size: 612 x 792 pts\nsize: 419.52 x 595.2 pts\nsize: 612 x 792 pts\n"
              "size: 612 x 792 pts\n");
    EXPECT_EQ(vxPrintObject(first_, 0, document), -1) << "it is closed";
}

TEST_F(DocumentOfReports, getsPagesOnlyIfTheUserPressesOkInThePrintDialog) {
    constexpr unsigned visible = 0x10000000, ask = 1366;
    const VX_HANDLE document = open(),
                    window = vxCreateWindow(nullptr, nullptr, visible, 0, 0, 200, 100, 0, 1, nullptr, first_);
    vxShowWindow(window, 1);
    for (const int answer : {answerOk, answerCancel}) {
        // The answer must be prepared before the message is sent, because vxSendMessage returns
        // only after the message has been handled, dialog included.
        prepareBoxAnswer(answer);
        vxSendMessage(window, ask, 0, static_cast<intptr_t>(document));
    }
    EXPECT_EQ(vxCloseDevice(document), 1);
    // One page for two messages: OK added it, and Cancel added nothing but left the document
    // usable, so that it could still be closed with success.
    EXPECT_EQ(outputOf("pdftotext -nopgbrk " + path_ + " -"), "first\n\n");
}

TEST_F(DocumentOfReports, isNotWrittenWithoutPages) {
    const VX_HANDLE document = open();
    // The report has a single page, so a range of page 7 selects nothing. Printing into the open
    // document still counts as success; it is vxCloseDevice that reports the empty document, by
    // returning 0 instead of 1.
    vxStgFree(first_, vxModify(first_, u"orvex.print.page.range='7'"));
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    EXPECT_EQ(vxCloseDevice(document), 0);
    EXPECT_FALSE(std::filesystem::exists(path_));
}

TEST_F(DocumentOfReports, isDiscardedIfItIsNotClosed) {
    const VX_HANDLE document = open();
    EXPECT_EQ(vxPrintObject(first_, 0, document), 0);
    // Deleting the device instead of closing it drops the page that was already printed, and no
    // file appears.
    EXPECT_EQ(vxDeleteDC(document), 1);
    EXPECT_FALSE(std::filesystem::exists(path_));
    EXPECT_FALSE(vxOpenPrinter(u"Nobody's", u"", u""));
}

// Prints invoices. Returns the invoice number on each page, and "-" for a page that is left empty.
std::string printedInvoices(const std::u16string& settings, const std::u16string& groups, bool isPart) {
    const auto system = std::make_shared<TestPrinter>();
    // The test printer must be in place before anything is printed. The former print system is put
    // back at the end, or later tests in the same process would print to this one.
    const auto before = usePrintSystem(system);
    // The rows are pairs of n and m: (1,1), (2,1), (2,2) and (3,1). With a new page for each
    // change of n or m, invoices 1 and 3 have one page and invoice 2 has two. Only n is shown, so
    // it is the first text on a page.
    const VX_HANDLE report = vxCompile(
        (u"release 10; orvex(units=1 " + settings +
         uR"() detail(height=20) table(column=(type=long name=n dbname="n") column=(type=long name=m dbname="m")))"
         uR"( data(1, 1, 2, 1, 2, 2, 3, 1) column(band=detail id=1 x="0" y="0" width="90" height="18") )" +
         groups)
            .c_str(),
        nullptr, nullptr, nullptr);
    // With the handle 0, vxPrintObject starts a job of its own. Otherwise the report becomes part
    // of a document that the program opened and must close.
    const VX_HANDLE document = isPart ? vxOpenPrinter(u"", u"", u"") : 0;
    EXPECT_EQ(vxPrintObject(report, 0, document), 0);
    vxCloseDevice(document);
    vxFree(report);
    std::string pages;
    // Copies are expected within the same job, so only the first document is read. at() throws if
    // nothing was printed at all.
    for (const auto& page : system->documents.at(0).pages)
        pages += page->texts().empty() ? "-" : toUtf8(page->texts()[0].text);
    usePrintSystem(before);
    return pages;
}

TEST(PrintedOnBothSides, invoicesBeginOnANewSheet) {
    orvexStandAlone();
    // The two outer groups differ only in resetpagecount. It is what makes a group start on a new
    // sheet: the chapters get no empty pages although they begin new pages too.
    const std::u16string pages = u"group(level=2 by=(\"m\") newpage=yes)",
                         invoices = u"group(level=1 by=(\"n\") newpage=yes resetpagecount=yes) " + pages,
                         chapters = u"group(level=1 by=(\"n\") newpage=yes) " + pages;
    // In "1-223", invoice 1 is on a front side, its back stays empty, invoice 2 fills both sides
    // of the next sheet, and invoice 3 begins a third. That copy has five pages, so an empty one
    // precedes the second copy; the chapters have four and need none. A page range does not count
    // empty pages: "1,3-4" selects invoice 1, the second page of invoice 2, and invoice 3. Within
    // a program's document, no empty pages are added.
    const struct {
        std::u16string settings, groups;
        const char* printed;
        bool isPart = false;  // the program prints the report as a part of a document
    } cases[] = {
        {u"print.duplex=3", invoices, "1-223"},
        {u"print.duplex=1", invoices, "1223"},
        {u"print.duplex=3", chapters, "1223"},
        {u"print.duplex=3 print.copies=2 print.collate=yes", invoices, "1-223-1-223"},
        {u"print.duplex=3 print.copies=2 print.collate=yes", chapters, "12231223"},
        {u"print.duplex=3 print.page.range=\"1,3-4\"", invoices, "1-2-3"},
        {u"print.duplex=3", invoices, "1223", true},
    };
    for (const auto& [settings, groups, printed, isPart] : cases)
        EXPECT_EQ(printedInvoices(settings, groups, isPart), printed) << toUtf8(settings) << toUtf8(groups) << isPart;
}

// Called for each page while a report in a window is printed.
std::function<void(VX_HANDLE report)> atEachPage;
// The frame receives the notifications of the report in it, with the event in the upper part of
// `word` and the report's handle in `value`. A window procedure cannot capture variables, which is
// why the callback is global. It may be empty, and calling an empty std::function would throw.
intptr_t hearOfPages(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (word >> 16 == VX_EVENT_PRINT_PAGE && atEachPage) atEachPage(static_cast<VX_HANDLE>(value));
    return 0;
}

// Keeps a report in a child window of a frame whose procedure is hearOfPages, so that a test can
// act in the middle of a job by setting `atEachPage`. The report has two rows, and its group puts
// each on a page of its own: a full job calls the callback twice.
class PrintedReport : public testing::Test {
protected:
    void SetUp() override {
        orvexStandAlone();
        const VX_HANDLE report = vxCompile(
            uR"(release 10; orvex(units=1 color=255) detail(height=20) table(column=(type=long name=n dbname="n")))"
            uR"( data(1, 2) group(level=1 header.height=0 trailer.height=0 by=("n") newpage=yes))"
            uR"( rectangle(band=detail x="0" y="0" width="40" height="20" brush.hatch="6" brush.color="0"))",
            nullptr, nullptr, nullptr);
        report_ = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 100, frame_, 1, nullptr, report);
        vxShowWindow(frame_, 1);
        orvexWait(0);
    }
    void TearDown() override {
        // The callbacks capture local variables of the test by reference, and these are gone by
        // now. It must be cleared before the window is destroyed, in case that sends more
        // commands.
        atEachPage = nullptr;
        vxDestroyWindow(frame_);
    }
    // Prints as a job of its own and returns the result of vxPrintObject, 0 for success. The file
    // name stays set in the report for later jobs. It must be ASCII and contain no single quote.
    int printTo(const std::string& file) const {
        const std::string statement = "orvex.print.filename='" + file + "'";
        vxStgFree(report_, vxModify(report_, std::u16string(statement.begin(), statement.end()).c_str()));
        return vxPrintObject(report_, 0, 0);
    }

    const VX_HANDLE frame_ = vxMakeWindow(u"Printed", 200, 100, hearOfPages);
    VX_HANDLE report_ = 0;
};

// During printing, the report is laid out for paper, which has many more pixels to the inch than the screen. Its window
// must not change.
TEST_F(PrintedReport, windowLooksTheSameDuringPrinting) {
    // These starting values differ from the expected colours, so the test also fails if the
    // callback is not called.
    int within = -1, beside = -1;
    atEachPage = [&](VX_HANDLE report) {
        // Hiding and showing the frame makes the window paint itself again while the job is
        // running, when a layout for paper could show through.
        vxShowWindow(frame_, 0);
        vxShowWindow(frame_, 1);
        orvexWait(0);
        // The black rectangle is 40 wide and 20 high, so the point at 20 is inside it and the
        // point at 50 is on the background.
        within = orvexPixel(report, 20, 10), beside = orvexPixel(report, 50, 10);
    };
    EXPECT_EQ(printTo("/dev/null"), 0);
    EXPECT_EQ(within, 0);
    EXPECT_EQ(beside, 255);
}

// A report whose header or rows get another height while it is printed. Each row must be printed once, and each page
// must have as many rows as fit.
struct Heights {
    const char16_t *settings, *detail, *groups;  // if `groups` is null, the report is printed within a composite report
    // The expected number of rows on each page, for each change that the test makes.
    const char *alike, *firstPageApart, *eachOtherPage, *higherRows, *twoCopies;
};

class ChangedHeights : public PrintedReport, public testing::WithParamInterface<Heights> {
protected:
    // TearDown runs before the destructor, so the window with the report that uses this
    // transaction is already gone when it is disconnected.
    ~ChangedHeights() override { vxTransDisconnect(transaction_); }
    const VX_HANDLE transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");

    static constexpr int count = 200;
    static std::u16string digits(int number) {
        const std::string text = std::to_string(number);
        return {text.begin(), text.end()};
    }
    static std::u16string header(int height) { return u"orvex.header.height=" + digits(height); }

    // Replaces the report in the frame by one with 200 rows. Without groups, the same list goes to
    // a library file instead, and a composite report that nests it is shown.
    void show(const std::u16string& settings) {
        std::u16string definition =
            u"release 10; orvex(units=1 print.paper.size=11 " + settings + GetParam().settings +
            uR"() header(height=300) footer(height=0) summary(height=20) detail(height=20 )" + GetParam().detail +
            uR"() table(column=(type=long name=n dbname="n") column=(type=long name=g dbname="g")) data(1, 0)";
        // The definition already contains row 1. The group number is row / 30 without the
        // remainder, so group 0 has the 29 rows 1 to 29, and group 1 begins at row 30.
        for (int row = 2; row <= count; ++row) definition += u"," + digits(row) + u"," + digits(row / 30);
        definition +=
            uR"() text(band=summary text="end" x="0" y="0" width="90" height="18"))"
            uR"( column(band=detail id=1 x="0" y="0" width="90" height="18") )";
        if (GetParam().groups) definition += GetParam().groups;
        if (!GetParam().groups) {
            // The stream is a temporary, so the file is complete and closed at the end of this
            // statement, before the composite report looks for it.
            std::ofstream(testing::TempDir() + "/heights_list.orvex") << toUtf8(definition);
            definition = u"release 10; orvex(units=1 processing=5 print.paper.size=11 " + settings +
                         uR"() header(height=200) detail(height=30 height.autosize=yes))"
                         uR"( table(column=(type=char(1) name=none dbname="none") unbound="yes"))"
                         uR"( report(band=detail dataobject="heights_list" x="0" y="4" width="200" height="20")"
                         uR"( height.autosize=yes))";
        }
        vxDestroyWindow(report_);
        const VX_HANDLE report = vxCompile(definition.c_str(), nullptr, nullptr, nullptr);
        const std::string folder = testing::TempDir();
        const std::u16string path(folder.begin(), folder.end());
        const char16_t* const folders[] = {path.c_str()};
        // The composite report finds the list by name in this folder, so the folder must be set
        // before the rows are retrieved.
        vxSetLibrary(report, folders, 1);
        report_ = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 100, frame_, 1, nullptr, report);
        vxSetTrans(report_, transaction_);
        if (!GetParam().groups) vxRetrieve(report_, nullptr, 0);
    }

    // Prints the report, and makes a change before each page. Returns the number of rows on each page, and "!" where
    // rows are missing or repeated.
    std::string rowsByPage(const std::function<std::u16string(int page)>& change, const std::u16string& settings = {}) {
        show(settings);
        int page = 0;
        // The pages are counted over the whole job, from 1, and the count goes on in a second
        // copy. The change is made to the report in the window, which is the outer one if the
        // report is composite.
        atEachPage = [&](VX_HANDLE shown) { vxStgFree(shown, vxModify(shown, change(++page).c_str())); };
        const std::string path = testing::TempDir() + "orvex_heights.pdf";
        // The calls in one test share this file. Without removing it, the output of an earlier
        // call could be counted if this job wrote nothing.
        std::filesystem::remove(path);
        EXPECT_EQ(printTo(path), 0);
        // pdftotext ends each page with a form feed. It becomes the word "page", so reading word
        // by word finds the end of a page after its rows.
        std::istringstream words(outputOf("pdftotext " + path + " - | sed 's/\\f/page\\n/g'"));
        std::string found;
        std::set<int> onPage;
        int next = 1;
        for (std::string word; words >> word;) {
            if (word == "end") continue;
            if (word != "page") {
                // The set refuses a number that is already on this page, which marks a repeated
                // row at once.
                found += onPage.insert(std::atoi(word.c_str())).second ? "" : "!";
                continue;
            }
            const int rows = static_cast<int>(onPage.size());
            // The numbers in the set are distinct, so if the smallest is `next` and the largest is
            // next + rows - 1, none is missing between them. A page with 24 rows after row 24 must
            // run from 25 to 48. The test for an empty page comes first, as an empty set has no
            // first element.
            const bool areNext = rows > 0 && *onPage.begin() == next && *onPage.rbegin() == next + rows - 1;
            found += std::to_string(rows) + (areNext ? " " : "! ");
            // After row 200 the next copy starts again at 1: with next = 177 and 24 rows the sum
            // is 201, which is more than `count`.
            next = next + rows > count ? 1 : next + rows;
            onPage.clear();
        }
        return found;
    }
};

// The program changes the height of a band or of the rows before some pages. Each row must still be printed exactly
// once.
TEST_P(ChangedHeights, doNotLoseOrRepeatRows) {
    const Heights& expected = GetParam();
    // In the plain report, a header of 300 leaves room for 24 rows of height 20. A header of 20
    // frees 280, which is 14 more rows, hence 38.
    EXPECT_EQ(rowsByPage([](int) { return header(300); }), expected.alike);
    EXPECT_EQ(rowsByPage([](int page) { return header(page == 1 ? 300 : 20); }), expected.firstPageApart);
    EXPECT_EQ(rowsByPage([](int page) { return header(page % 2 ? 20 : 300); }), expected.eachOtherPage);
    // The greater height is set once, before page 3, and stays: the first two pages have 24 rows
    // and the later ones 12. The other pages get a change that does not affect any height.
    EXPECT_EQ(rowsByPage([](int page) { return page == 3 ? u"orvex.detail.height=40" : u"orvex.color=255"; }),
              expected.higherRows);
    // Page 1 is the first page of the job, not of each copy. The second copy therefore begins with
    // the low header and 38 rows, where the first one began with 24.
    EXPECT_EQ(rowsByPage([](int page) { return header(page == 1 ? 300 : 20); }, u"print.copies=2 print.collate=yes "),
              expected.twoCopies);
}

// In the grouped report, a trailer and the next header take 6 + 14, the height of one row. Page 2
// holds rows 25 to 47, with a group change after 29, and has 23 rows; page 5 holds 94 to 117
// without a change and has 24. In the composite report, the header height at the first page of a
// copy holds for the whole copy: 300 gives 9 rows and 20 gives 23. Its own 200 gives 14, and a
// higher outer detail does not change the nested rows.
INSTANTIATE_TEST_SUITE_P(
    Reports, ChangedHeights,
    testing::Values(Heights{u"", u"", u"", "24 24 24 24 24 24 24 24 8 ", "24 38 38 38 38 24 ", "38 24 38 24 38 24 14 ",
                            "24 24 12 12 12 12 12 12 12 12 12 12 12 12 8 ", "24 38 38 38 38 24 38 38 38 38 38 10 "},
                    Heights{u"print.columns=2 print.columns.width=150", u"", u"", "48 48 48 48 8 ", "48 76 75 1 ",
                            "76 48 75 1 ", "48 48 24 24 24 24 8 ", "48 76 75 1 76 76 48 "},
                    Heights{u"", u"", uR"(group(level=1 header.height=14 trailer.height=6 by=("g")))",
                            "24 23 23 23 24 23 23 23 14 ", "24 36 37 37 37 29 ", "37 23 37 23 37 23 20 ",
                            "24 23 11 11 11 11 11 11 11 11 11 11 11 11 11 10 ", "24 36 37 37 37 29 37 37 37 37 36 16 "},
                    Heights{u"", u"height.autosize=yes", u"", "24 24 24 24 24 24 24 24 8 ", "24 38 38 38 38 24 ",
                            "38 24 38 24 38 24 14 ", "24 24 12 12 12 12 12 12 12 12 12 12 12 12 8 ",
                            "24 38 38 38 38 24 38 38 38 38 38 10 "},
                    Heights{u"", u"", nullptr, "9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 2 ",
                            "9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 2 ", "23 23 23 23 23 23 23 23 16 ",
                            "14 14 14 14 14 14 14 14 14 14 14 14 14 14 4 ",
                            "9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 9 2 23 23 23 23 23 23 23 23 16 "}));

// If printing fails or is cancelled, or if there is no page to print, the file of an earlier job stays as it was.
TEST_F(PrintedReport, keepsTheOldFileIfPrintingFails) {
    const std::string path = testing::TempDir() + "orvex_printed.pdf";
    std::ofstream(path) << "yesterday";
    int pages = 0;
    atEachPage = [&](VX_HANDLE report) {
        // The callback runs inside the job, so this call tries to start a second one for the same
        // report. It must be refused without disturbing the first, which still reaches page 2.
        EXPECT_NE(vxPrintObject(report, 0, 0), 0) << "one job at a time";
        if (++pages == 2) vxCancelPrint(report);
    };
    EXPECT_NE(printTo(path), 0) << "cancelled";
    EXPECT_EQ(pages, 2);
    atEachPage = nullptr;
    // Writes to /dev/full fail for lack of space, which tests an error of the output rather than a
    // cancelled job.
    EXPECT_NE(printTo("/dev/full"), 0);
    vxStgFree(report_, vxModify(report_, u"orvex.print.page.range='7'"));
    // The old file could be mistaken for the result, so a job without pages is reported as a
    // failure here. Once the file is removed below, the same job returns 0 and creates nothing.
    EXPECT_NE(printTo(path), 0) << "no page was wanted";
    EXPECT_EQ(outputOf("cat " + path), "yesterday");
    std::filesystem::remove(path);
    EXPECT_EQ(printTo(path), 0) << "without an older file nothing is mistaken";
    EXPECT_FALSE(std::filesystem::exists(path));
}

TEST_F(PrintedReport, canBeSavedAsAPictureAfterAJobWasCancelled) {
    const std::string path = testing::TempDir() + "orvex_picture.emf";
    const auto picture = [&] {
        EXPECT_EQ(vxOpSaveAs(report_, fromUtf8(path).c_str(), VX_SAVE_ENHANCED_METAFILE, VX_ENCODING_UTF8), 2);
        // Reading from standard input keeps the file name out of the output of cksum, which leaves
        // only the checksum and the length.
        return outputOf("cksum < " + path);
    };
    const std::string before = picture();
    // The job is cancelled at its first page. If it left the report in a state that shows in the
    // picture, the checksum after it would differ from the one before.
    atEachPage = vxCancelPrint;
    EXPECT_NE(printTo("/dev/null"), 0);
    EXPECT_EQ(picture(), before);
    std::filesystem::remove(path);
}

}  // namespace
