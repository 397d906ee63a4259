// Dialogs in which the user enters criteria for a retrieve, or an expression
#include "engine/data/database/state.h"
#include "orvex/control.h"
#include "orvex/criteria.h"
#include "orvex/expressions.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/text/unicode.h"
#include "platform/windows/dialogs.h"
#include "tests/dialogs/typing.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <string>
#include <vector>

namespace {

using testing::_, testing::ElementsAre;

// Types into the criteria and expression dialogs of a report and checks the strings, statements
// and messages that result. The answers are queued before the call that opens the dialog, because
// that call returns its result only after the dialog has closed. A dialog without a queued answer
// ends as cancelled. Shown boxes are recorded until messages() or takeShownBoxes() empties the
// list, so a test clears it before it checks messages. Criteria travel as one string in the order
// of the table's columns, with tabs between columns and line breaks between alternative rows.
constexpr const char* fruit = R"(release 10;
    orvex(units=1) header(height=20) detail(height=20) summary(height=0) footer(height=0)
    table(column=(type=char(20) name=name dbname="fruit.name" criteria.dialog=yes)
     column=(type=number name=price dbname="fruit.price")
     column=(type=char(1) name=sort dbname="fruit.sort" criteria.dialog=yes)
     column=(type=number name="2nd" dbname="fruit.stock")
     retrieve="select name, price, sort, stock from fruit")
    text(band=header name=name_t text="Fruit" x="0" y="0" width="100" height="18")
    column(band=detail id=1 x="0" y="0" width="100" height="18" tabsequence=10 criteria.required=yes)
    column(band=detail id=3 x="110" y="0" width="100" height="18" tabsequence=20 checkbox.text="Sweet" checkbox.on="S" checkbox.off="B"))";

class Queries : public testing::Test {
protected:
    Queries() {
        orvexStandAlone();
        char16_t error[256];
        program = vxMakeWindow(u"Program", 700, 500, nullptr);
        report = vxCompile(fromUtf8(fruit).c_str(), error, nullptr, nullptr);
        EXPECT_NE(report, 0u) << toUtf8(error);
        constexpr unsigned child = 0x40000000, visible = 0x10000000;
        vxCreateWindow(u"", u"", child | visible, 0, 0, 700, 500, program, 1, nullptr, report);
        vxShowWindow(program, 1);

        // SQLite keeps a :memory: database only for the connection that created it. The report
        // must therefore use this same connection, or it would not find the table.
        auto database = Database::connect({.vendor = u"SQLite", .database = u":memory:"});
        for (const char16_t* sql : {u"create table fruit (name text, price real, sort text, stock integer)",
                                    u"insert into fruit values ('Apple', 1, 'S', 5), ('Lemon', 2, 'B', 6)"}) {
            DatabaseRequest request(*database);
            request.prepare(sql);
            request.execute();
        }
        retrieveState(*findInstance(report)).transaction = database;
    }
    // Answers that a test did not use, and boxes that it did not read, would otherwise reach the
    // next test.
    ~Queries() override {
        vxDestroyWindow(program);
        forgetBoxAnswers();
        takeShownBoxes();
    }

    VX_HANDLE program = 0, report = 0;
};

// Copies a string that the library returned and then releases it, so each pointer may be passed
// only once. A null pointer becomes "null", which keeps it distinct from an empty string.
std::string taken(const char16_t* text) {
    const std::string copy = text ? toUtf8(text) : "null";
    vxStgFree(0, text);
    return copy;
}

TEST_F(Queries, criteriaAreAskedForBeforeARetrieve) {
    EXPECT_EQ(vxRetrieve(report, nullptr, 1), -1) << "cancelled";
    takeShownBoxes();

    // The column "Fruit" is required, so the user must enter a value for it. The next dialog begins with the criteria
    // of the last one.
    answerWith("Tab 'B'");
    prepareBoxAnswer(answerOk);  // closes the message
    answerWith("'Lemon'");
    EXPECT_EQ(vxRetrieve(report, nullptr, 1), 1);
    // Three answers were used but only two boxes are recorded: the dialog stays open behind the
    // message, and the third answer goes to it with the 'B' still in place.
    EXPECT_THAT(messages(),
                ElementsAre(_, "One or more values for 'Fruit' must be provided.  Only equality (=) is allowed."));
    // The second column, price, has no criterion, so its empty place remains between the two tabs.
    // Empty places at the end of a row are dropped, which is why clearing "sort" below leaves just
    // "Lemon".
    EXPECT_EQ(taken(vxInvokeCriteriaUpdate(report)), "Lemon\t\tB");
    answerWith("Tab Ctrl+A Backspace");
    EXPECT_EQ(vxRetrieve(report, nullptr, 1), 1);
    EXPECT_EQ(taken(vxInvokeCriteriaUpdate(report)), "Lemon");
    // Esc cancels the dialog after the 'B' was typed, so the criteria of the last accepted dialog
    // remain.
    answerWith("Tab 'B' Esc");
    EXPECT_EQ(vxRetrieve(report, nullptr, 1), -1);
    EXPECT_EQ(taken(vxInvokeCriteriaUpdate(report)), "Lemon");
}

TEST_F(Queries, criteriaAreReturnedToTheProgram) {
    // With 1 as the third argument, every column of the table can be entered: three Tabs lead from
    // "name" past "price" and "sort" to the fourth column. With 0, as below, one Tab leads from
    // "name" to "sort", the other column with criteria.dialog=yes.
    answerWith("Tab '> 1' Tab Tab '<> 5'");
    EXPECT_EQ(taken(vxQryDialog(report, nullptr, 1, u"= O'Henry\t\t\t\r\nPlum")), "= O'Henry\t> 1\t\t<> 5\r\nPlum");
    answerWith("");
    // Nothing is typed, so the name criteria of the previous call are used again. The two rows are
    // joined by "or", the quote in O'Henry is doubled for SQL, and the clause goes before the
    // "order by".
    EXPECT_EQ(taken(vxQryDialog(report, u"select name from fruit order by 1", 0, nullptr)),
              "select name from fruit  where (((name = 'O''Henry')) or ((name = 'Plum'))) order by 1");
    EXPECT_EQ(vxQryDialog(report, u"select 1", 0, nullptr), nullptr) << "cancelled";
    takeShownBoxes();
    vxStgFree(0, vxModify(report, u"orvex.table.select=\"select name from a union select name from b\""));
    // The union is in the report's own select, not in the statement passed here. The message is
    // the only box recorded, so the dialog itself is not shown.
    EXPECT_EQ(vxQryDialog(report, u"select 1", 0, nullptr), nullptr);
    EXPECT_THAT(messages(), ElementsAre("Cannot apply criteria to a select statement with a union or nested select or "
                                        "nested report."));
}

TEST_F(Queries, criteriaCanUseHiddenColumns) {
    vxStgFree(0, vxModify(report, u"sort.visible=0"));
    answerWith("'Lemon' Tab 'B'");
    EXPECT_EQ(taken(vxQryDialog(report, u"select name, price, sort from fruit", 0, nullptr)),
              "select name, price, sort from fruit where (((name = 'Lemon') and (sort = 'B')))");
}

// The program replaces the table, and its columns have another order then. Each criterion stays with its column.
TEST_F(Queries, criteriaStayWithTheirColumns) {
    answerWith("'Lemon' Tab 'B'");
    EXPECT_EQ(vxRetrieve(report, nullptr, 1), 1);
    const char16_t* const refused = vxModify(
        report,
        uR"(table(column=(type=char(1) name=sort dbname="sort" criteria.dialog=yes) column=(type=char(20) name=name )"
        uR"(dbname="name" criteria.dialog=yes) retrieve="select sort, name from fruit"))");
    // The streamed part is evaluated only if the check fails, so taken() reads and frees the error
    // text just when there is one.
    EXPECT_EQ(refused, nullptr) << taken(refused);
    // "sort" is now the first column and "name" the second, so the string that was "Lemon", two
    // tabs and "B" turns round.
    EXPECT_EQ(taken(vxInvokeCriteriaUpdate(report)), "B\tLemon");
}

VX_CRITERIA_PAGE page;
// The apply callback captures nothing, so it needs a counter outside the test.
int applied = 0;

TEST_F(Queries, criteriaCanBeEnteredInAWindowOfTheProgram) {
    const char16_t* const names[] = {u"Customer", nullptr};
    page = {.report = report, .names = names, .criteria = u"= :customer\t> 1", .apply = [](VX_CRITERIA_PAGE*) {
                ++applied;
            }};
    const VX_HANDLE window =
        vxMakeWindow(u"Page", 600, 200, [](VX_HANDLE own, unsigned message, uintptr_t word, intptr_t value) {
            // The page procedure sees each message first. Only those it answers with 0 go on to
            // the default procedure.
            const intptr_t answer = VX_RQXcritDlgProc(own, message, word, value);
            return answer ? answer : vxDefaultProcedure(own, message, word, value);
        });
    vxShowWindow(window, 1);
    vxSend(window, VX_PAGE_BEGINS, 0, reinterpret_cast<intptr_t>(&page));
    const auto tell = [&](int what) { return vxSend(window, VX_PAGE_NOTICE, 0, what); };
    const auto criteria = [&] { return taken(vxInvokeCriteriaUpdate(report)); };
    EXPECT_EQ(tell(VX_PAGE_APPLIED), 0);
    EXPECT_EQ(criteria(), "= :customer\t> 1");
    EXPECT_EQ(applied, 0) << "nothing has changed";

    orvexPressKey("Tab");
    orvexType(u"= :nobody");
    // The result 1 refuses to leave the page, because "nobody" is not among the names given. The
    // wrong text stays in the cell, so Ctrl+A must select it before the next text is typed.
    EXPECT_EQ(tell(VX_PAGE_LEFT), 1);
    EXPECT_THAT(messages(), ElementsAre("Specified criteria is invalid."));
    orvexPressKey("Ctrl+A");
    orvexType(u"= :customer");
    EXPECT_EQ(tell(VX_PAGE_APPLIED), 0);
    EXPECT_EQ(criteria(), "= :customer\t= :customer");
    EXPECT_EQ(applied, 1);
    EXPECT_FALSE(page.isChanged);
    page.criteria = u"Plum";
    // Makes the page load its criteria anew when it is shown, in place of those entered so far.
    page.startsAgain = 1;
    EXPECT_EQ(tell(VX_PAGE_SHOWN), 0);
    EXPECT_EQ(criteria(), "Plum") << "and nothing of what was there before";
    EXPECT_EQ(tell(VX_PAGE_APPLIED), 0);
    EXPECT_EQ(criteria(), "Plum");
    vxDestroyWindow(window);
    // The procedure must also cope with a notice for a window that is already destroyed.
    EXPECT_EQ(VX_RQXcritDlgProc(window, VX_PAGE_NOTICE, 0, VX_PAGE_APPLIED), 0);
}

// The program closes its window as soon as it is notified that the grid for the criteria was created.
TEST_F(Queries, criteriaWindowMayCloseWhileItIsCreated) {
    page = {.report = report};
    const VX_HANDLE window =
        vxMakeWindow(u"Page", 600, 200, [](VX_HANDLE own, unsigned message, uintptr_t word, intptr_t value) {
            VX_RQXcritDlgProc(own, message, word, value);
            // Destroys the window from within the notification, while the page procedure may still
            // be creating the grid.
            if (message == messageCommand) vxDestroyWindow(own);
            return vxDefaultProcedure(own, message, word, value);
        });
    vxShowWindow(window, 1);
    vxSend(window, VX_PAGE_BEGINS, 0, reinterpret_cast<intptr_t>(&page));
    EXPECT_FALSE(isWindow(window));
    EXPECT_EQ(vxCanChangeQryMode(report), 1);
}

TEST_F(Queries, expressionsAreEnteredAndChecked) {
    constexpr int verify = 111;
    const auto write = [&](auto dialog, const char16_t* before, int mayBeEmpty) {
        const char16_t* text = before;
        const int answer = dialog(report, 0, nullptr, &text, mayBeEmpty);
        // The dialog reports a new text by replacing the pointer. An unchanged pointer still
        // refers to the caller's literal and must not be freed.
        return std::to_string(answer) + " " + (text == before ? "unchanged" : taken(text));
    };
    EXPECT_EQ(write(vxExprDialog, u"price", 0), "-9 unchanged");
    takeShownBoxes();

    // Columns and functions are chosen from lists. What is typed next replaces the argument of the function.
    answerWith("End '+' Alt+C End Space '*' Alt+F Space '1'");
    // The last column is inserted as #4 and not by its name "2nd". The function arrives with its
    // argument selected, so the typed 1 gives abs(1).
    EXPECT_EQ(write(vxExprDialog, u"price", 0), "0 price+ #4 *abs(1)");
    takeShownBoxes();

    // A message reports the mistake, and the dialog stays open.
    answerWith("", verify);
    prepareBoxAnswer(answerOk);
    answerWith("End ' > 1'", verify);
    prepareBoxAnswer(answerOk);
    answerWith("");
    // "price" alone is a number and fails the check, while "price > 1" passes. The last answer
    // closes the dialog with OK.
    EXPECT_EQ(write(vxValidationExprDialog, u"price", 0), "0 price > 1");
    EXPECT_THAT(messages(), ElementsAre(_, "Expecting TRUE/FALSE expression.", "Expression is OK."));
    for (const int mayBeEmpty : {0, 1}) {
        answerWith("Ctrl+A ' '");
        // A blank text gives null where an empty expression is allowed. Otherwise a message
        // appears as the second box, and the dialog, with no answer left, is cancelled with -9.
        EXPECT_EQ(write(vxExprDialog, u"price", mayBeEmpty), mayBeEmpty ? "0 null" : "-9 unchanged");
        EXPECT_EQ(messages().size(), mayBeEmpty ? 1u : 2u);
    }
}

}  // namespace
