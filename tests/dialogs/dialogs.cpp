// Dialogs that ask the user something, and what the report does with the answers
#include "platform/windows/dialogs.h"
#include "engine/dialogs/dialogs.h"
#include "engine/model/life.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/dialogs.h"
#include "orvex/events.h"
#include "orvex/import.h"
#include "orvex/items.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "platform/windows/lists.h"
#include "tests/dialogs/typing.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <functional>
#include <string>
#include <utility>
#include <vector>

namespace {

using testing::_, testing::ElementsAre;

constexpr const char* search = R"(release 10;
    orvex(units=1) detail(height=20)
    table(column=(type=char(20) name=name dbname="staff.name")
     retrieve="select name from staff where city = :city and salary > :least and hired in (:days) and a = :a and b = :b and c = :c"
     arguments=(("city", string), ("least", number), ("days", datelist), ("a", number), ("b", string), ("c", string))))";

constexpr const char* sales = R"--(release 10;
    orvex(units=1 processing=4 crosstab.dynamic=yes)
    header[1](height=20) header[2](height=20) detail(height=20) summary(height=0) footer(height=0)
    table(column=(type=char(9) name=shop dbname="shop") column=(type=number name=amount dbname="amount")
     retrieve="select '2024' as year, 'Bob' as shop, 3 as amount union all select '2024', 'Ann', 4 union all select '2025', 'Ann', 5"
     sort="shop A")
    group(level=1 header.height=0 trailer.height=20 by=("shop"))
    crosstab(band=foreground columns="year" rows="shop" values="sum(amount for crosstab)" sourcenames="year, shop, amount" crosstabonly=yes)
    text(band=header[2] text="@year" x="110" y="0" width="50" height="18" name=year_t)
    column(band=detail id=1 x="0" y="0" width="100" height="18" name=shop)
    column(band=detail id=2 x="110" y="0" width="50" height="18" name=amount))--";

constexpr const char* staff = R"(release 10;
    orvex(units=1) header(height=20) detail(height=20) summary(height=0) footer(height=0)
    table(column=(type=char(20) name=name dbname="staff.name") column=(type=number name=salary dbname="staff.salary")
     column=(type=number dbname="staff.age"))
    data("Ann", 100, 30, "Bob", 300, 40, "Cid", 200, 50)
    text(band=header text="Staff" x="0" y="0" width="100" height="18")
    column(band=detail id=1 x="0" y="0" width="100" height="18" tabsequence=10)
    column(band=detail id=2 x="110" y="0" width="100" height="18" tabsequence=20)
    compute(band=detail name=double expression="salary * 2" x="220" y="0" width="100" height="18")
    button(band=header text="Sort" x="300" y="0" width="50" height="18" action="8" enabled=yes)
    button(band=header text="Filter" x="350" y="0" width="50" height="18" action="9" enabled=yes)
    button(band=header text="Save" x="400" y="0" width="50" height="18" action="14" enabled=yes))";

class Dialogs : public testing::Test {
protected:
    Dialogs() {
        orvexStandAlone();
        program = vxMakeWindow(u"Program", 700, 500, nullptr);
        show(staff);
    }
    void show(const char* definition) {
        char16_t error[256];
        if (report) vxFree(report);
        report = vxCompile(fromUtf8(definition).c_str(), error, nullptr, nullptr);
        EXPECT_NE(report, 0u) << toUtf8(error);
        constexpr unsigned child = 0x40000000, visible = 0x10000000;
        vxCreateWindow(u"", u"", child | visible, 0, 0, 700, 500, program, 1, nullptr, report);
        vxShowWindow(program, 1);
    }
    ~Dialogs() override {
        vxDestroyWindow(program);
        forgetBoxAnswers();
        takeShownBoxes();
    }
    std::string describe(const char* request) { return toUtf8(vxDescribe(report, fromUtf8(request).c_str())); }

    VX_HANDLE program = 0, report = 0;
};

// Prepares the answer OK for the next message. Each message and each dialog uses up one prepared answer.
void closeMessage() { prepareBoxAnswer(answerOk); }

WindowHandle itemOf(WindowHandle dialog, int id) {
    for (const WindowHandle control : childrenOf(dialog))
        if (idOf(control) == id) return control;
    return 0;
}

TEST_F(Dialogs, setTheFilter) {
    constexpr int expression = 103, verify = 104;
    EXPECT_EQ(vxOpSetFilter(report, nullptr), -1) << "nobody answered";
    takeShownBoxes();

    // Functions and columns are chosen with the keyboard. The chosen column replaces the argument of the function.
    // After a mistake, the text is still there.
    Text kept;
    answerWith("Alt+F Space Alt+C s Space End '+ 1'");
    closeMessage();
    prepareBoxAnswer(verify, [&](WindowHandle dialog) {
        kept = windowText(itemOf(dialog, expression));
        type("Backspace Backspace Backspace '> 100'");
    });
    closeMessage();
    prepareBoxAnswer(answerOk);
    EXPECT_EQ(vxOpSetFilter(report, nullptr), 0);
    EXPECT_EQ(kept, u"abs( salary )+ 1");
    EXPECT_EQ(describe("orvex.table.filter"), "abs( salary )> 100");
    EXPECT_THAT(messages(), ElementsAre(_, "Expression does not evaluate to true/false.", "Filter is OK."));
    EXPECT_EQ(vxOpFilter(report), 1);

    // After a mistake, the field with the text has the focus again.
    answerWith("Ctrl+A 'sum(salary) > 1' Tab");
    closeMessage();
    answerWith("Ctrl+A ' '");  // removes the filter
    EXPECT_EQ(vxOpSetFilter(report, nullptr), 0);
    EXPECT_THAT(messages(), ElementsAre(_, "Expression cannot contain an aggregate function."));
    EXPECT_EQ(describe("orvex.table.filter"), "?");
}

constexpr int rowHeight = 16;

void drag(WindowHandle from, int row, WindowHandle to, int before) {
    orvexWait(1000);  // avoids a double click
    orvexMouse(from, 20, (row - 1) * rowHeight + 8, "down", 0);
    orvexMouse(to, 20, (before - 1) * rowHeight + 1, "move", 0);
    orvexMouse(to, 20, (before - 1) * rowHeight + 1, "up", 0);
}

TEST_F(Dialogs, setTheSortOrder) {
    constexpr int keys = 111, source = 112;
    EXPECT_EQ(vxOpSetSort(report, u"#3 d"), 1);
    const auto sortAfter = [&](const std::function<void(WindowHandle keyList, WindowHandle sourceList)>& work) {
        prepareBoxAnswer(answerOk, [=](WindowHandle dialog) { work(itemOf(dialog, keys), itemOf(dialog, source)); });
        vxOpSetSort(report, nullptr);
        return describe("orvex.table.sort");
    };
    // With the keyboard
    EXPECT_EQ(sortAfter([](auto, auto) { type("Space Down Space Tab Space"); }), "#3 D, name A, salary D");
    EXPECT_EQ(sortAfter([](auto, auto) { type("Tab Down Down Ctrl+Up Ctrl+Up Down Delete"); }), "salary D, name A");
    // With the mouse, the user drags a column from the source into the sort order, between two others. Then the user
    // moves a column within the sort order. Last, one column is dragged out of the sort order, and another one to its
    // end.
    EXPECT_EQ(sortAfter([](auto to, auto from) { drag(from, 3, to, 2); }), "salary D, #3 A, name A");
    EXPECT_EQ(sortAfter([](auto to, auto) {
                  drag(to, 1, to, 4);
                  orvexMouse(to, 192, 8, "click", 0);
              }),
              "#3 D, name A, salary D");
    EXPECT_EQ(sortAfter([](auto to, auto from) {
                  drag(to, 1, from, 1);
                  drag(from, 4, to, 5);
              }),
              "name A, salary D, double A");
}

// A select can call a column "unit price". Expressions cannot use such a name, so the dialogs write #1.
TEST_F(Dialogs, useNumbersForColumnsWithSpacesInTheirNames) {
    show(R"(release 10; detail(height=20) table(column=(type=number name="unit price" dbname="price")) data(2, 3, 1))");
    answerWith("Alt+C Space '> 1'");
    EXPECT_EQ(vxOpSetFilter(report, nullptr), 0);
    EXPECT_EQ(vxOpFilter(report), 1);
    answerWith("Space");
    EXPECT_EQ(vxOpSetSort(report, nullptr), 1);
    EXPECT_EQ(describe("orvex.table.sort"), "#1 A");
}

TEST_F(Dialogs, setUpPrinting) {
    constexpr int pages = 3115, printer = 3117;
    constexpr const char* settings =
        "orvex.print.copies orvex.print.collate orvex.print.page.range orvex.print.page.rangeinclude "
        "orvex.print.filename orvex.syntax.modified";
    const std::string folder = testing::TempDir() + "orvex_dialogs";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder + "/below");
    const auto print = [&] { return vxOpPrintEx(report, 0); };
    const auto isThere = [&](const char* name) { return std::filesystem::exists(folder + name); };

    EXPECT_EQ(print(), -1) << "nobody answered";
    takeShownBoxes();

    // The user prints two copies of the odd pages to a file, and types its name without an extension. The file gets the
    // extension ".pdf".
    prepareBoxAnswer(answerOk, [&](WindowHandle dialog) {
        type("'2' Alt+G Tab '1,x'");
        EXPECT_EQ(windowText(itemOf(dialog, pages)), u"1,x");
    });
    closeMessage();
    answerWith("'1-3' Alt+R Down Down Alt+L");
    answerWith("'" + folder + "/below'");
    answerWith("'../orders'");
    EXPECT_EQ(print(), 0);
    EXPECT_THAT(messages(), testing::Contains("'1,x' is not a list of pages."));
    EXPECT_EQ(describe(settings), "2\nyes\n1-3\n2\n" + folder + "/orders.pdf\nno");
    EXPECT_TRUE(isThere("/orders.pdf"));

    // The printer "PDF" always writes a file. If the user does not want to replace an existing file, and gives no other
    // name, nothing is printed.
    prepareBoxAnswer(answerOk);
    answerWith("'" + folder + "/orders.pdf'");
    prepareBoxAnswer(answerNo);
    EXPECT_EQ(print(), -1);
    EXPECT_EQ(describe("orvex.print.filename"), "");

    // The user chooses another paper size for the printer, and then cancels printing. The report keeps the new paper
    // size.
    prepareBoxAnswer(printer);
    answerWith("Tab Down Down");
    prepareBoxAnswer(answerCancel);
    EXPECT_EQ(print(), -1);
    EXPECT_EQ(describe("orvex.print.paper.size orvex.syntax.modified"), "2\nno");
}

// The user presses the button "Print" in the report. Because of `print.prompt`, this opens the dialog for printing,
// where the user chooses the current page. The printed page numbers begin with 1 again for each person, but the range
// of pages to print counts all pages.
TEST_F(Dialogs, printTheCurrentPage) {
    constexpr int currentPage = 3113, toFile = 3119;
    show(R"(release 10;
        orvex(units=1 print.prompt=yes print.preview.buttons=yes) header(height=20) detail(height=20)
        table(column=(type=char(20) name=name dbname="name"))
        group(level=1 header.height=0 trailer.height=0 by=("name") newpage=yes resetpagecount=yes)
        data("Ann", "Bob", "Cid")
        column(band=detail id=1 x="0" y="0" width="100" height="18")
        button(band=header text="Print" x="0" y="0" width="50" height="18" action="15" enabled=yes))");
    const auto pageChosen = [&](const char* columns) {
        vxStgFree(report, vxModify(report, fromUtf8(columns).c_str()));
        vxStgFree(report, vxModify(report, u"orvex.print.preview=yes"));
        vxOpScrollToRow(report, 3);
        prepareBoxAnswer(answerOk, [](WindowHandle dialog) {
            for (const int page : {currentPage - 1, currentPage, currentPage + 1})
                setChecked(itemOf(dialog, page), page == currentPage);
            setChecked(itemOf(dialog, toFile), true);
        });
        prepareBoxAnswer(answerCancel);  // the user cancels the dialog for the name of the file
        orvexMouse(report, 9, 9, "click", 0);
        return describe("orvex.print.page.range");
    };
    EXPECT_EQ(pageChosen("orvex.print.columns=1"), "3");
    EXPECT_EQ(pageChosen("orvex.print.columns=2 orvex.print.columns.width=300"), "2") << "two stand on each sheet";
}

TEST_F(Dialogs, openWhenButtonsAreClicked) {
    const auto press = [&](int x) { orvexMouse(report, x, 9, "click", 0); };
    const std::string file = testing::TempDir() + "orvex_dialogs_staff.csv";
    std::filesystem::remove(file);

    answerWith("Down Space Tab Space");
    press(310);
    EXPECT_EQ(describe("orvex.data"), "Bob\t300\t40\r\nCid\t200\t50\r\nAnn\t100\t30");
    answerWith("'salary < 300'");
    press(360);
    EXPECT_EQ(describe("orvex.data"), "Cid\t200\t50\r\nAnn\t100\t30");
    press(360);  // cancelled: nothing changes
    EXPECT_EQ(describe("orvex.data"), "Cid\t200\t50\r\nAnn\t100\t30");

    // The user chooses "CSV with headers" and UTF-8, and types the name of the file without its ending, which is added.
    answerWith("'" + file.substr(0, file.size() - 4) + "' Alt+T Home Down Alt+E End");
    press(410);
    std::ifstream saved(file);
    std::string first;
    EXPECT_TRUE(std::getline(saved, first)) << file;
    EXPECT_THAT(first, testing::HasSubstr("name,salary,age"));
}

// The program requests a format, and the dialog offers this format first. Some formats, such as HTML pages, cannot be
// chosen in the dialog. If the program requests one of them, the dialog offers text. The ending of the saved file shows
// which format it was.
TEST_F(Dialogs, offerTheRequestedFormatFirst) {
    const std::string folder = testing::TempDir() + "orvex_dialogs_save/";
    const struct {
        int format;
        const char* file;
    } cases[] = {{VX_SAVE_SYLK, "a.xls"}, {-VX_SAVE_PDF, "b.pdf"}, {VX_SAVE_HTML_PAGE, "c.txt"}, {999, "d.txt"}};
    for (const auto& [format, file] : cases) {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        answerWith("'" + folder + file[0] + "'");
        EXPECT_GE(vxOpSaveAs(report, u"", format, VX_ENCODING_UTF8), 1) << file;
        EXPECT_TRUE(std::filesystem::exists(folder + file)) << file;
    }
    // If the chosen format cannot store some characters, a message says so.
    vxSetItemString(report, 1, 1, u"Жук");
    messages();
    answerWith("'" + folder + "beetle'");
    closeMessage();
    EXPECT_EQ(vxOpSaveAs(report, u"", VX_SAVE_DBASE3, VX_ENCODING_UTF8), 3);
    EXPECT_THAT(messages(), testing::Contains(testing::HasSubstr("question marks")));
}

// If neither the program nor the user has chosen a format, the report is saved in the format that belongs to the
// extension of the file name, such as PDF for "a.pdf".
TEST_F(Dialogs, saveInTheFormatOfTheEnding) {
    const std::string folder = testing::TempDir() + "orvex_dialogs_endings/";
    const struct {
        int format;
        const char *typed, *keys, *file, *begins;
    } cases[] = {
        {0, "a.PDF", "", "a.PDF", "%PDF"},
        {0, "b.xls", "", "b.xls", "\xD0\xCF"},
        {0, "c.sql", "", "c.sql", "INSERT"},  // SQL gets an encoding that databases read
        {0, "d.2024", "", "d.2024.txt", "\xFF\xFEn"},
        {0, "e.txt", "Alt+T Home", "e.txt", "\xFF\xFE\""},  // the user chooses CSV without headers
        {VX_SAVE_CSV, "f.pdf", "", "f.pdf", "\xFF\xFE\""},
    };
    vxSetItemString(report, 1, 1, u"A,b");
    for (const auto& [format, typed, keys, file, begins] : cases) {
        std::filesystem::remove_all(folder);
        std::filesystem::create_directory(folder);
        answerWith("'" + folder + typed + "' " + keys);
        EXPECT_GE(vxOpSaveAs(report, u"", format, VX_ENCODING_UTF16_LITTLE_ENDIAN), 1) << file;
        std::ifstream saved(folder + file, std::ios::binary);
        const std::string content(std::istreambuf_iterator<char>(saved), {});
        EXPECT_TRUE(content.starts_with(begins)) << file;
    }
    // An existing file is only replaced if the user confirms this.
    answerWith("'" + folder + "f.pdf'");
    EXPECT_EQ(vxOpSaveAs(report, u"", VX_SAVE_CSV, VX_ENCODING_UTF8), -2);
    EXPECT_THAT(messages(), testing::Contains(testing::HasSubstr("f.pdf already exists. Replace it?")));
}

// The program requests a format and an encoding. If the user chooses another format, the file gets the usual encoding
// of that format. CSV with headers and CSV without them count as the same format. If the program requests no format,
// its encoding is used for any format.
TEST_F(Dialogs, useTheRequestedEncodingOnlyForTheRequestedFormat) {
    const struct {
        int format;
        const char *name, *keys;
        bool isUtf16;
    } cases[] = {{VX_SAVE_EXCEL8, "other.txt", "Alt+T 'Text'", true},
                 {VX_SAVE_CSV, "other.csv", "Alt+T Down", false},
                 {0, "other.csv", "", false}};
    for (const auto& [format, name, keys, isUtf16] : cases) {
        const std::string file = testing::TempDir() + name;
        std::filesystem::remove(file);
        answerWith("'" + file + "' " + keys);
        EXPECT_GE(vxOpSaveAs(report, u"", format, VX_ENCODING_CODE_PAGE), 1);
        std::ifstream saved(file, std::ios::binary);
        EXPECT_EQ(saved.get() == 0xFF, isUtf16) << format;
    }
}

// If saving fails, the message gives a reason that the user can do something about.
TEST_F(Dialogs, sayWhySavingFailed) {
    EXPECT_EQ(vxOpSaveAs(report, u"/dev/full", VX_SAVE_CSV, VX_ENCODING_UTF8), -1);
    const char16_t* const reason = vxGetMessageText(report);
    EXPECT_EQ(std::u16string(reason), u"The disk is full.");
    vxStgFree(report, const_cast<char16_t*>(reason));
}

TEST_F(Dialogs, askWhichFileToImport) {
    const std::string file = testing::TempDir() + "orvex_dialogs_new.csv";
    std::ofstream(file) << "Dan,400\nEve,500\n";
    answerWith("'" + file + "'");
    EXPECT_EQ(vxOpImportFile(report, nullptr), 2);
    EXPECT_EQ(describe("orvex.data"), "Ann\t100\t30\r\nBob\t300\t40\r\nCid\t200\t50\r\nDan\t400\t\r\nEve\t500\t");
    prepareBoxAnswer(answerCancel, [](WindowHandle dialog) {  // a double click on the empty part of the list
        constexpr int files = 101;
        sendMessage(dialog, messageCommand, static_cast<std::uintptr_t>(packWords(files, noticeTaken)));
    });
    EXPECT_EQ(vxOpImportFile(report, nullptr), 0);  // cancelled
    prepareBoxAnswer(answerCancel, [](WindowHandle dialog) {
        constexpr int cancel = 2;
        EXPECT_EQ(VX_ImportDlgProc(dialog, VX_COMMAND, cancel, 0), 1) << "programs can answer it";
        EXPECT_EQ(vxFilterDlgProc(dialog, VX_COMMAND, cancel, 0), 0);
    });
    EXPECT_EQ(vxOpImportFile(report, nullptr), 0);
}

// The dialog shows fields for four of the six arguments at a time. Tab scrolls to the other two.
TEST_F(Dialogs, askForRetrievalArguments) {
    constexpr int firstName = 112, lastName = 127;
    show(search);
    VX_INSTANCE& instance = *findInstance(report);
    EXPECT_FALSE(vxPromptRetrievalArgs(instance));
    takeShownBoxes();

    Text shown;
    prepareBoxAnswer(answerOk, [&](WindowHandle dialog) {
        type("'New York' Tab 'many' Tab '2026-01-31, 2026-02-28' Tab '1' Tab 'last but one'");
        shown = Text(std::u16string(windowText(itemOf(dialog, firstName)).view()) + u" to " +
                     std::u16string(windowText(itemOf(dialog, lastName)).view()));
    });
    closeMessage();  // "many" is not a number, so its field is shown again
    answerWith("'98413026402369537'");
    closeMessage();      // this number cannot be stored exactly
    answerWith("'12'");  // in the field with the wrong value
    closeMessage();      // c is missing
    answerWith("'7'");
    const auto given = vxPromptRetrievalArgs(instance);
    ASSERT_TRUE(given && given->size() == 6);
    EXPECT_EQ(std::get<Text>(given->at(0).values.at(0)), u"New York");
    EXPECT_EQ(std::get<double>(given->at(1).values.at(0)), 12);
    EXPECT_EQ(given->at(2).values.size(), 2u);
    EXPECT_EQ(std::get<Text>(given->at(5).values.at(0)), u"7");
    EXPECT_EQ(shown, u"least to b");
    EXPECT_THAT(messages(), ElementsAre(_, "'many' is not a valid value for 'least'.",
                                        "'98413026402369537' is not a valid value for 'least'.",
                                        "Please supply argument 'c' with a value."));
}

// The page keys go to the first field of another page, and Ctrl+End goes to the last field of all. A word in a list of
// numbers is refused, and not read as 0.
TEST_F(Dialogs, scrollThroughRetrievalArguments) {
    show(R"(release 10; table(column=(type=number name=a dbname="a") retrieve="select a from t"
        arguments=(("a", numberlist), ("b", number), ("c", number), ("d", number), ("e", number), ("f", string))))");
    answerWith("Tab Tab Ctrl+End 'last' Ctrl+Home '1, many' PageDown '3' Tab '4' Tab '5' PageUp Tab '2'");
    closeMessage();
    answerWith("'1, 20'");
    const auto given = vxPromptRetrievalArgs(*findInstance(report));
    EXPECT_THAT(messages(), ElementsAre(_, "'1, many' is not a valid value for 'a'."));
    ASSERT_TRUE(given);
    std::vector<double> numbers;
    for (const GivenArgument& argument : *given)
        for (const Value& value : argument.values)
            if (const double* const number = std::get_if<double>(&value)) numbers.push_back(*number);
    EXPECT_THAT(numbers, ElementsAre(1, 20, 2, 3, 4, 5));
    EXPECT_EQ(std::get<Text>(given->back().values.at(0)), u"last");
}

TEST_F(Dialogs, changeACrosstab) {
    constexpr int columns = 111, rows = 112, values = 113, source = 114;
    show(sales);
    EXPECT_EQ(vxCrosstabDLG(report), 0) << "no database tells the columns of the source";
    const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");
    vxSetTrans(report, database);
    ASSERT_EQ(vxOpRetrieve(report, 0, nullptr), 2);
    EXPECT_EQ(describe("orvex.data"), "Ann\t4\t5\r\nBob\t3\t");

    // The user drags the shops to the columns of the crosstab, and the years to its rows. Then the user drags the sum
    // of the amounts to the rows, where it becomes the plain amount, and back to the values, where it becomes the sum
    // again.
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) {
        const auto list = [&](int id) { return itemOf(dialog, id); };
        drag(list(rows), 1, list(columns), 2);
        EXPECT_FALSE(isEnabled(itemOf(dialog, answerOk))) << "there are no rows";
        drag(list(columns), 1, list(rows), 1);
        drag(list(values), 1, list(rows), 2);
        drag(list(rows), 2, list(values), 1);
        drag(list(source), 2, list(values), 2);  // counts the shops, because texts cannot be summed
        EXPECT_TRUE(isEnabled(itemOf(dialog, answerOk)));
    });
    EXPECT_EQ(vxCrosstabDLG(report), 1);
    EXPECT_EQ(describe("orvex.data"), "2024\t4\t1\t3\t1\r\n2025\t5\t1\t\t");
    takeShownBoxes();
    EXPECT_EQ(vxOpRetrieve(report, 0, nullptr), 2);
    EXPECT_THAT(messages(), ElementsAre());
    EXPECT_EQ(describe("orvex.data"), "2024\t4\t1\t3\t1\r\n2025\t5\t1\t\t");

    // With the keyboard: shops and years are exchanged again, and the sum is deleted.
    answerWith("Tab R Tab Up C Tab Up Delete");
    EXPECT_EQ(vxCrosstabDLG(report), 1);
    EXPECT_EQ(describe("orvex.data"), "Ann\t1\t1\r\nBob\t1\t");

    // A double click on an entry opens the dialog for its expression.
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) {
        answerWith("Ctrl+A 'max(amount for crosstab)'");
        orvexMouse(itemOf(dialog, values), 20, 8, "double", 0);
    });
    EXPECT_EQ(vxCrosstabDLG(report), 1);
    EXPECT_EQ(describe("orvex.data"), "Ann\t4\t5\r\nBob\t3\t");

    // An expression can also read a text from the database as a date.
    vxStgFree(report,
              vxModify(report, u"orvex.table.select=\"select '2026-02-01' as year, 'Ann' as shop, 3 as amount\""));
    ASSERT_EQ(vxOpRetrieve(report, 0, nullptr), 1);
    prepareBoxAnswer(answerOk, [](WindowHandle dialog) {
        answerWith("Ctrl+A 'month(year)'");
        orvexMouse(itemOf(dialog, rows), 20, 8, "double", 0);
    });
    EXPECT_EQ(vxCrosstabDLG(report), 1);
    EXPECT_EQ(describe("orvex.data"), "2\t3");
    vxTransDisconnect(database);
}

// The program frees the report while a dialog asks the user about it. After that, mistakes in the dialog are not
// reported any more.
TEST_F(Dialogs, endQuietlyIfTheReportIsFreed) {
    prepareBoxAnswer(answerOk, [&](WindowHandle) {
        type("'salary >'");
        vxFree(std::exchange(report, 0));
    });
    EXPECT_LT(vxOpSetFilter(report, nullptr), 0);
    EXPECT_THAT(messages(), ElementsAre(_));
    EXPECT_TRUE(isEnabled(program));
}

}  // namespace
