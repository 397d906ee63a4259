// The command `orvex` shows a report. The user edits, searches, saves and prints it.
#include "host/report.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "platform/db/db.h"
#include "platform/print/pdf_printer.h"
#include "platform/print/test_printer.h"
#include "tests/dialogs/typing.h"
#include "tests/person.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>
#include <functional>

namespace {

// The window procedure `hear` gets no pointer to the report, so it reaches it through this
// variable. `withStock` sets it before it makes the frame, and it is valid while that call plays.
ReportFile* shown = nullptr;
VX_HANDLE frame = 0;
std::function<void()> closes;

// Takes the place of the program around the report. It passes the notifications of the report
// window on to `ReportFile`, and sets the return code 1 on the control in `value` where the event
// has to be answered.
std::intptr_t hear(VX_HANDLE window, unsigned message, std::uintptr_t word, std::intptr_t value) {
    // Empties `closes` before calling it, so that a second VX_CLOSE during the call gets the
    // default treatment. The frame stays open, as 0 is returned without the default procedure.
    if (message == VX_CLOSE && closes) return std::exchange(closes, nullptr)(), 0;
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const auto* const arguments = vxGetNotifyArgs(static_cast<VX_HANDLE>(value));
    const auto text = [&](int which) { return toUtf8(reinterpret_cast<const char16_t*>(arguments[which])); };
    // The high 16 bits of `word` hold the event. The meaning of the arguments depends on it: the
    // name of the button is argument 1 before a click is carried out and argument 2 after it.
    switch (word >> 16 & 0xFFFF) {
        case VX_EVENT_DATABASE_ERROR:
            if (shown->databaseFailed()) vxSetRC(static_cast<VX_HANDLE>(value), 1);
            return 0;
        case VX_EVENT_UPDATE_END:
            shown->askToReadAgain();
            return 0;
        case VX_EVENT_SQL_PREVIEW:
            if (arguments[0] == 1) shown->emptyLists();
            return 0;
        case VX_EVENT_BUTTON_CLICKING: {
            const std::string button = text(1);
            // The order matters: for a button that reads rows, the search has to end first. If
            // `endSearch` returns false, `buttonPressed` is not called.
            if ((shown->readsRows(button) && !shown->endSearch()) || !shown->buttonPressed(button))
                vxSetRC(static_cast<VX_HANDLE>(value), 1);
            return 0;
        }
        case VX_EVENT_BUTTON_CLICKED:
            shown->buttonDone(text(2), arguments[1] >= 0);
            return 0;
        case VX_EVENT_KEY_DOWN:
            if (arguments[0] == 'P' && arguments[1] == 2) shown->printAsAsked();
            return 0;
        case VX_EVENT_PRINT_START:
            shown->startsPrinting();
            return 0;
        case VX_EVENT_PRINT_END:
            shown->notePrintedPages(static_cast<int>(arguments[0]));
            return 0;
        default:
            return 0;
    }
}

// Returns the texts of the message boxes shown since the last call, with "|" after each. Reading
// them also forgets them, so a call whose result is not used clears the way for the next check.
std::string boxes() {
    std::string all;
    orvexShownBoxes(
        [](void* to, const char16_t*, const char16_t* text) { *static_cast<std::string*>(to) += toUtf8(text) + "|"; },
        &all);
    return all;
}

// Shows a report with the 200 rows of a table `stock` in a window. Calls `play` with a function that runs statements in
// the same database. Row 2 was sold, so the database refuses to delete it. If there is a `server`, the rows come from
// it instead.
template <class Play>
void withStock(const std::string& more, Play play, const std::string& list = {}, const std::string& server = {}) {
    // `more` is added to the definition, and `list` becomes `kinds.orvex`, the report from which a
    // list of choices takes its rows. That file is written even if `list` is empty. The folder is
    // deleted before and after, so nothing carries over between tests.
    const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_shown";
    std::filesystem::remove_all(folder);
    std::filesystem::create_directories(folder);
    const std::string path = (folder / "stock.orvex").string(), database = (folder / "stock.db").string();
    // The header and every row are 20 high, so row n begins at y = 20 * n: a click at y = 30 hits
    // row 1 and one at y = 50 hits row 2. At x = 20 is `id` or the button Print, at x = 70 `n`,
    // and at x = 100 the button Save. The first button that a test adds begins at x = 160.
    std::ofstream(path)
        << R"(release 10; orvex(units=1 processing=1 print.prompt=yes) header(height=20) detail(height=20)
        table(column=(type=long key=yes update=yes name=id dbname="id") column=(type=long update=yes name=n dbname="n")
         column=(type=blob name=note dbname="note")
         retrieve="select id, n from stock order by id" update="stock" updatewhere=1)
        column(band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10)
        column(band=detail id=2 x="60" y="0" width="50" height="18" tabsequence=20)
        button(band=header name=paper text="Print" action="15" enabled=yes x="0" y="0" width="60" height="18")
        button(band=header name=save text="Save" action="13" enabled=yes x="80" y="0" width="60" height="18"))"
        << more;
    std::ofstream(folder / "kinds.orvex") << list;
    // The statements stand between double quotes in a shell command. They may contain single
    // quotes, but no double ones.
    const auto run = [&](const std::string& statements) {
        return std::system(("sqlite3 " + database + " \"" + statements + "\"").c_str()) == 0;
    };
    // The recursive query counts from 1 to 200, and all rows get n = 5. The reference in `sales`
    // is what protects row 2.
    ASSERT_TRUE(
        run("create table stock (id integer primary key, n int, note blob);"
            "with recursive a(i) as (select 1 union all select i + 1 from a where i < 200)"
            "insert into stock select i, 5, null from a;"
            "create table sales (what int references stock (id)); insert into sales values (2)"));
    withoutDisplay([&] {
        ReportFile report(path);
        shown = &report;
        report.connect(server.empty() ? database : server);
        frame = vxMakeWindow(u"", 300, 300, hear);
        const VX_HANDLE window =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 300, 300, frame, 1, nullptr, report.handle());
        report.setWindow(window);
        vxShowWindow(frame, 1);
        report.retrieve({});
        orvexWait(0);
        play(report, window, run);
        vxDestroyWindow(frame);
    });
    std::filesystem::remove_all(folder);
}

}  // namespace

TEST(ShownReports, sayThatAnotherUserHasChangedARow) {
    const std::string quiet =
        R"(button(band=header text="Save" action="13" enabled=yes suppresseventprocessing=yes x="160" y="0" width="60" height="18"))";
    withStock(quiet, [](ReportFile& report, VX_HANDLE window, const auto& run) {
        // If another user has changed a row, nothing is saved until this row is retrieved again.
        ASSERT_TRUE(run("update stock set n = 6 where id = 150"));
        const double sold = 4;
        for (const int row : {1, 150, 200}) vxSetItemDouble(window, row, 2, &sold);
        // The click at 100 hits the usual button and the one at 180 the button with
        // `suppresseventprocessing`. The message must appear with both, and the answer No leaves
        // the conflict unsolved.
        for (const int button : {100, 180}) {
            orvexAnswerBox(VX_ANSWER_NO);
            orvexMouse(window, button, 10, "click", 0);
            EXPECT_TRUE(boxes().starts_with("Somebody else has changed this row.")) << button;
        }
        // With Yes, this `save` still fails, but it retrieves row 150 again and makes it the
        // current one. The second `save` can then store rows 1 and 200. The 4 set in row 150 is
        // replaced by the other user's 6.
        orvexAnswerBox(VX_ANSWER_YES);
        EXPECT_FALSE(report.save());
        EXPECT_EQ(vxOpGetRow(window), 150);
        EXPECT_TRUE(boxes().starts_with("Somebody else has changed this row."));
        EXPECT_TRUE(report.save());
        double now = 0;
        vxGetItemDouble(window, 150, 2, &now, 0, 0);
        EXPECT_EQ(now, 6);
        EXPECT_FALSE(report.hasChanges());

        // If another user has deleted a row, nothing is saved until this row is removed from the report.
        ASSERT_TRUE(run("delete from stock where id = 150"));
        // `now` is 6 here. Row 150 has this value already, but setting it again counts as a
        // change, so the missing row is noticed.
        for (const int row : {1, 150}) vxSetItemDouble(window, row, 2, &now);
        orvexAnswerBox(VX_ANSWER_YES);
        EXPECT_FALSE(report.save());
        EXPECT_TRUE(boxes().ends_with("|The other person has deleted this row.|"));
        EXPECT_EQ(vxOpRowCount(window), 199);
        EXPECT_TRUE(report.save());

        // If the user cancels printing, no message says that nothing was printed.
        orvexAnswerBox(2);
        orvexMouse(window, 20, 10, "click", 0);
        EXPECT_EQ(boxes().find("not printed"), std::string::npos);
    });
}

TEST(ShownReports, areNotSavedIfTheTypedTextIsInvalid) {
    withStock("", [](ReportFile& report, VX_HANDLE window, const auto&) {
        const double sold = 4;
        vxSetItemDouble(window, 1, 2, &sold);
        const auto typeInto = [window](int y, const char16_t* text) {
            orvexMouse(window, 70, y, "click", 0);
            orvexType(text);
        };
        // The text is not a number, so it stays in the field and does not reach the row. It counts
        // as a change all the same, and the failed `save` leaves it there to be corrected.
        typeInto(50, u"many");
        EXPECT_TRUE(report.hasChanges());
        EXPECT_FALSE(report.save());
        char16_t typed[8] = {};
        vxGetCurrentText(window, typed, 7);
        EXPECT_NE(std::u16string(typed).find(u"many"), std::u16string::npos);

        // A condition in query mode does not have to be saved.
        orvexPressKey("Esc");
        vxStgFree(window, vxModify(window, u"orvex.querymode=yes"));
        typeInto(30, u"> many");
        boxes();
        EXPECT_TRUE(report.save());
        EXPECT_FALSE(report.hasChanges());
        EXPECT_EQ(boxes(), "");

        // If the user has deleted a required value, nothing is saved. A new row in which nothing was typed yet does not
        // prevent other rows from being saved.
        const auto clear = [] {
            for (const char* key : {"Ctrl+A", "Delete"}) orvexPressKey(key);
        };
        clear();
        vxStgFree(window, vxModify(window, u"orvex.querymode=no n.edit.required=yes"));
        // The empty text makes this a mere click into the field of row 2, which `clear` then
        // empties.
        typeInto(50, u"");
        clear();
        EXPECT_FALSE(report.save());
        orvexPressKey("Esc");
        vxSetItemDouble(window, 2, 2, &sold);
        // Makes the empty new row the current one. `vxOpAcceptText` refuses it with -1 because of
        // the required value, but `save` stores row 2 regardless.
        vxSetCurrentRowCol(window, vxOpInsertRow(window, 0, 0), 2);
        EXPECT_EQ(vxOpAcceptText(window), -1);
        EXPECT_TRUE(report.save());
        EXPECT_EQ(vxOpModifiedCount(window), 0);
    });
}

// To search, the user types conditions into the fields of the report. A click on "Show" ends the search and shows the
// matching rows, unless a condition is invalid.
TEST(ShownReports, endTheSearchWhenTheUserClicksShow) {
    const std::string show =
        R"(button(band=header name=show text="Show" action="2" enabled=yes x="160" y="0" width="60" height="18"))";
    withStock(show, [](ReportFile& report, VX_HANDLE window, const auto&) {
        // Types a condition for `id` into row 1, where query mode takes it, after selecting an
        // earlier one with Ctrl+A to replace it, and clicks Show.
        const auto showWhere = [window](const char16_t* condition) {
            orvexMouse(window, 20, 30, "click", 0);
            orvexPressKey("Ctrl+A");
            orvexType(condition);
            orvexMouse(window, 180, 10, "click", 0);
        };
        vxStgFree(window, vxModify(window, u"orvex.querymode=yes"));
        showWhere(u"> many");
        EXPECT_EQ(boxes(), "Specified criteria is invalid.|");
        EXPECT_TRUE(report.isSearch());
        showWhere(u"> 190");
        EXPECT_FALSE(report.isSearch());
        EXPECT_EQ(vxOpRowCount(window), 10);
    });
}

TEST(ShownReports, explainHowToShowInvalidValuesAsText) {
    withStock("", [](ReportFile& report, VX_HANDLE, const auto& run) {
        // SQLite stores a text in an integer column if it cannot be converted, so the retrieval
        // meets a value that does not fit the `long` column.
        ASSERT_TRUE(run("update stock set n = 'few' where id = 2"));
        EXPECT_THROW(report.retrieve({}), ShownProblem);
        EXPECT_NE(
            boxes().find("\"few\", which is not a whole number of 32 bits. To show it as text, write cast(… as text)"),
            std::string::npos);
    });
}

// While the user is searching, a click on "New" ends the search. The new row is saved, and so is what was changed
// before the search.
TEST(ShownReports, endTheSearchWhenTheUserClicksNew) {
    const std::string add =
        R"(button(band=header text="New" action="11" enabled=yes x="160" y="0" width="60" height="18"))";
    withStock(add, [](ReportFile& report, VX_HANDLE window, const auto&) {
        const double sold = 4;
        // This change from before the search must survive it and is saved together with the new
        // row.
        vxSetItemDouble(window, 1, 2, &sold);
        vxStgFree(window, vxModify(window, u"orvex.querymode=yes"));
        orvexMouse(window, 100, 10, "click", 0);
        EXPECT_EQ(boxes(), "You are searching, so there is nothing to save.|");
        EXPECT_TRUE(report.isSearch());
        orvexMouse(window, 70, 30, "click", 0);
        orvexType(u"7");
        // The condition for `id` is invalid, which would keep Show from working. New must end the
        // search without complaining about it.
        orvexMouse(window, 20, 30, "click", 0);
        orvexType(u"> many");
        orvexMouse(window, 180, 10, "click", 0);
        orvexType(u"300");
        orvexMouse(window, 100, 10, "click", 0);
        EXPECT_FALSE(report.hasChanges());
        report.retrieve({});
        EXPECT_EQ(vxOpRowCount(window), 201);
        // The rows are sorted by `id`, so 300 comes last among 201. Row 1 has the 4 from before
        // the search.
        EXPECT_EQ(vxFind(window, u"id = 300", 1, 201), 201);
        EXPECT_EQ(vxFind(window, u"n = 4", 1, 201), 1);
        EXPECT_EQ(boxes(), "");
    });
}

TEST(ShownReports, sayWhetherAFilterOrASearchHidesRows) {
    const std::string show =
        R"(button(band=header text="Show" action="2" enabled=yes x="160" y="0" width="60" height="18"))";
    withStock(show, [](ReportFile& report, VX_HANDLE window, const auto& run) {
        const auto filter = [window](const char16_t* condition) {
            vxOpSetFilter(window, condition);
            vxOpFilter(window);
        };
        filter(u"n = 5");
        EXPECT_EQ(report.whatIsShown(), "");  // nothing is hidden
        ASSERT_TRUE(run("insert into stock values (201, 6, null)"));
        orvexMouse(window, 180, 10, "click", 0);
        EXPECT_EQ(report.whatIsShown(), "filtered");
        vxStgFree(window, vxModify(window, u"orvex.querymode=yes"));
        EXPECT_EQ(report.whatIsShown(), "search");
        // The preview is named before the filter, which is still in force, as leaving the preview
        // shows.
        vxStgFree(window, vxModify(window, u"orvex.querymode=no orvex.print.preview=yes"));
        EXPECT_EQ(report.whatIsShown(), "press Esc to go back");
        report.leavePreview();
        EXPECT_EQ(report.whatIsShown(), "filtered");
        filter(u"");
        EXPECT_EQ(report.whatIsShown(), "");
    });
}

// The title of the window only says "filtered" if the user has filtered the rows.
TEST(ShownReports, areOnlyCalledFilteredIfTheUserHasFilteredThem) {
    const std::string path = testing::TempDir() + "orvex_filtered.orvex";
    // The definition itself has the filter, which hides the 1 and keeps the 2. So a row is hidden,
    // but `whatIsShown` does not mention it.
    std::ofstream(path) << R"(release 10; table(column=(type=long name=a dbname="a") filter="a > 1") data(1, 2))";
    const ReportFile report(path);
    vxOpFilter(report.handle());
    EXPECT_EQ(vxOpFilteredCount(report.handle()), 1);
    EXPECT_EQ(report.whatIsShown(), "");
    std::filesystem::remove(path);
}

// Labels are always shown as pages, so there is no other view to go back to.
TEST(ShownReports, doNotOfferToLeaveThePagesOfLabels) {
    const std::string path = testing::TempDir() + "orvex_pages.orvex";
    std::ofstream(path) << R"(release 10; orvex(processing=2) table(column=(type=long name=a dbname="a")))";
    withoutDisplay([&] {
        ReportFile report(path);
        const VX_HANDLE labels =
            vxCreateWindow(nullptr, nullptr, VX_VISIBLE, 0, 0, 200, 200, 0, 0, nullptr, report.handle());
        report.setWindow(labels);
        EXPECT_TRUE(report.isPreviewed());
        EXPECT_EQ(report.whatIsShown(), "");
        vxDestroyWindow(labels);
    });
    std::filesystem::remove(path);
}

TEST(ShownReports, retrieveTheirListsOfChoicesAgainWhenTheUserClicksShow) {
    const std::string start = R"(release 10; detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=char(9) name=name dbname="name") )";
    const std::string all = R"(retrieve="select id, 'no. ' || id from stock order by id")";
    const std::string some = R"(arguments=(("most", number)) retrieve="select id, 'few' from stock where id < :most")";
    // Show retrieves the list again in the first two cases, where 200 rows and the new one make
    // 201. In the third, the rows come with the definition, in the fourth the list is not set to
    // retrieve itself, and in the fifth the select needs the argument `most`. These three keep
    // their single row.
    const struct {
        std::string list;
        const char* readsItself;
        int rows;  // rows of the list, after one more was inserted in the database
    } cases[] = {
        {start + all + ")", "yes", 201},
        {start + all + " retrieve.asneeded=yes)", "yes", 201},
        {start + all + ") data(5, \"five\")", "yes", 1},
        {start + all + ")", "no", 1},  // the program fills the list of choices in this case and the next one
        {start + some + ")", "yes", 1},
    };
    const std::string objects =
        R"(button(band=header name=show text="Show" action="2" enabled=yes x="160" y="0" width="60" height="18")
           column(band=detail id=2 name=kind tabsequence=30 x="120" y="0" width="90" height="18"
                  ddvx.name=kinds ddvx.displaycolumn=name ddvx.datacolumn=id ddvx.autoretrieve=)";
    for (const auto& [list, readsItself, rows] : cases)
        withStock(
            objects + readsItself + ")",
            [&, rows = rows](ReportFile&, VX_HANDLE window, const auto& run) {
                const VX_HANDLE kinds = vxOpGetChildWindow(window, u"kind");
                // Gives an empty list one row, as a program would that fills the list itself. If
                // Show emptied the list, this row would be missing at the end.
                if (vxOpRowCount(kinds) == 0) vxOpInsertRow(kinds, 0, 1);
                orvexMouse(window, 140, 30, "click", 0);
                // Opens the list once, so that it has a window.
                for (const char* key : {"Alt+Down", "Esc"}) orvexPressKey(key);
                ASSERT_TRUE(run("insert into stock values (201, 5, null)"));
                boxes();
                orvexMouse(window, 180, 10, "click", 0);
                EXPECT_EQ(boxes(), "");
                EXPECT_EQ(vxOpRowCount(window), 201);
                EXPECT_EQ(vxOpRowCount(kinds), rows);
            },
            list);
}

// Works on a connection of its own, with the account in `server`, and commits at the end, so that
// other connections see the changes.
void runOnServer(const char* server, std::initializer_list<std::u16string_view> statements) {
    const auto database = Database::connect({.vendor = u"ODBC", .server = Text(fromUtf8(server))});
    for (const std::u16string_view statement : statements) {
        DatabaseRequest request(*database);
        request.prepare(statement);
        request.execute();
    }
    database->commit();
}

// Other users add names to a list while this user enters rows. Each new row offers the new names, too. If the server
// cannot be reached, the user goes on with the old ones.
TEST(ShownReports, offerNewNamesInNewRows) {
    const char* const server = std::getenv("ORVEX_TEST_POSTGRES");
    if (!server) GTEST_SKIP() << "its server was not started";
    const auto run = [server](std::initializer_list<std::u16string_view> statements) {
        runOnServer(server, statements);
    };
    // The schema goes before the role, because a role that owns something cannot be dropped. The
    // new schema has the name of the role, and PostgreSQL looks there first by default, so the
    // report finds `stock` and `kinds` without a prefix.
    run({u"drop schema if exists clerk cascade", u"drop role if exists clerk", u"create role clerk login",
         u"create schema authorization clerk create table stock (id int primary key, n int, note bytea) "
         u"create table kinds (id int, name text)",
         u"insert into clerk.stock values (1, 1)", u"insert into clerk.kinds values (1, 'Ann'), (9, 'Old')"});
    const std::string objects =
        R"(button(band=header text="New" action="11" enabled=yes x="160" y="0" width="60" height="18")
           column(band=detail id=2 name=kind tabsequence=30 x="120" y="0" width="90" height="18"
                  ddvx.name=kinds ddvx.displaycolumn=name ddvx.datacolumn=id ddvx.autoretrieve=yes))";
    const std::string list = R"(release 10; detail(height=20)
        table(column=(type=long name=id dbname="id") column=(type=char(9) name=name dbname="name")
         retrieve="select id, name from kinds order by name" filter="name <> 'Old'"))";
    const auto play = [&](ReportFile&, VX_HANDLE window, const auto&) {
        const VX_HANDLE kinds = vxOpGetChildWindow(window, u"kind");
        // Adds a row with New and returns how many names the list then offers. Names hidden by the
        // filter do not count.
        const auto namesInNewRow = [&] {
            orvexMouse(window, 180, 10, "click", 0);
            EXPECT_EQ(boxes(), "");
            return vxOpRowCount(kinds);
        };
        // Ends the connections of the report, which runs as `clerk`.
        constexpr std::u16string_view leave =
            u"select pg_terminate_backend(pid) from pg_stat_activity where usename = 'clerk'";
        EXPECT_EQ(namesInNewRow(), 1);
        run({u"insert into clerk.kinds values (2, 'Zander')"});
        EXPECT_EQ(namesInNewRow(), 2);
        EXPECT_EQ(vxOpFilteredCount(kinds), 1) << "older rows have a name that nobody may choose any more";
        // The login is forbidden before the connection is cut, so the report cannot connect again.
        // Bob is not offered yet, and no message appears.
        run({u"insert into clerk.kinds values (3, 'Bob')", u"alter role clerk nologin", leave});
        EXPECT_EQ(namesInNewRow(), 2);
        run({u"alter role clerk login"});
        EXPECT_EQ(namesInNewRow(), 3);
        // Here the login is allowed, so the report connects again by itself and offers Cid at
        // once.
        run({u"insert into clerk.kinds values (4, 'Cid')", leave});
        EXPECT_EQ(namesInNewRow(), 4);
        // Five new rows after the one from the server make six, and y = 130 is inside the sixth.
        // Typing "Z" chooses Zander, whose `id` 2 is stored in column 2.
        orvexMouse(window, 140, 130, "click", 0);
        orvexType(u"Z");
        double chosen = 0;
        vxGetItemDouble(window, vxOpRowCount(window), 2, &chosen, 0, 0);
        EXPECT_EQ(chosen, 2);

        // Retrieving the list fails now. This may take long, so it is tried only once.
        run({u"create sequence clerk.asked", u"grant usage on sequence clerk.asked to clerk",
             u"alter table clerk.kinds rename to people",
             u"create view clerk.kinds as select * from clerk.people where nextval('clerk.asked') / 0 = 1",
             u"grant select on clerk.kinds to clerk"});
        EXPECT_EQ(namesInNewRow(), 4);
        // After one attempt, `last_value` is 1 and this gives 1 / 1. After a second attempt it
        // would be 2, the comparison would be 0, and the division would fail.
        run({u"select 1 / (last_value = 1)::int from clerk.asked"});
    };
    std::string connection = server;
    // Replaces all from `UID=` to the end. The text must contain it, because `replace` throws if
    // the position is `npos`.
    connection.replace(connection.find("UID="), connection.npos, "UID=clerk");
    withStock(objects, play, list, connection);
}

// The user has written a note in a row that another user has deleted meanwhile. The other changes can still be saved.
TEST(ShownReports, canBeSavedAfterARowWithANoteWasDeleted) {
    const std::string notes = R"(tableblob(band=detail id=3 x="120" y="0" width="90" height="18" table="stock"
         keyclause="id = :id" template="" oleclass="text/plain" clientname="''"))";
    withStock(notes, [](ReportFile& report, VX_HANDLE window, const auto& run) {
        ASSERT_EQ(vxOleActivateItem(window, 2, 3, 0), 0);
        orvexType(u"sold out");
        // The shell of SQLite does not enforce foreign keys by default, so it deletes row 2
        // although a sale refers to it.
        ASSERT_TRUE(run("delete from stock where id = 2"));
        const double counted = 4;
        vxSetItemDouble(window, 3, 2, &counted);
        orvexAnswerBox(VX_ANSWER_YES);
        // The first click finds the missing row and removes it from the report. The second click
        // then saves the change in row 3.
        orvexMouse(window, 100, 10, "click", 0);
        const std::string told = boxes();
        EXPECT_TRUE(told.starts_with("Somebody else has changed") &&
                    told.ends_with("|The other person has deleted this row.|"))
            << told;
        EXPECT_EQ(vxOpRowCount(window), 199);
        orvexMouse(window, 100, 10, "click", 0);
        EXPECT_FALSE(report.hasChanges());
    });
}

// If the database refuses to delete a row that the user has deleted in the report, the user can restore it there, even
// if the report sorts its rows.
TEST(ShownReports, offerToRestoreRowsThatTheDatabaseDoesNotDelete) {
    // Sorts by descending `id`, so row r holds the number 201 - r. Row 199 is the sold item 2, and
    // row 10 is 191.
    const std::string sorted =
        R"(group(level=1 header.height=0 trailer.height=0 by=("id") sort="sum(id for group 1) D"))";
    void (*const waysToSave[])(ReportFile & report, VX_HANDLE window) = {
        [](ReportFile&, VX_HANDLE window) { orvexMouse(window, 100, 10, "click", 0); },
        [](ReportFile& report, VX_HANDLE) { report.save(); },  // as when the window closes
    };
    for (const auto save : waysToSave)
        withStock(sorted, [save](ReportFile& report, VX_HANDLE window, const auto& run) {
            const auto item = [window](int row, int column) {
                double value = 0;
                vxGetItemDouble(window, row, column, &value, 0, 0);
                return value;
            };
            constexpr int sold = 199, other = 10;  // row numbers
            const double corrected = 4;
            for (const int row : {sold, other}) vxSetItemDouble(window, row, 2, &corrected);
            // The row was changed before it is deleted. This change must come back with the
            // restored row, which the comparison with `corrected` checks.
            vxOpDeleteRow(window, sold);
            vxSetCurrentRowCol(window, other, 2);

            // With No, the row stays deleted: row 199 now holds number 1, which was in row 200,
            // and the current row has not moved.
            orvexAnswerBox(VX_ANSWER_NO);
            save(report, window);
            EXPECT_TRUE(
                boxes().starts_with("The database refuses to delete this. Restore what you deleted? You can then save "
                                    "your other changes.\n\nFOREIGN KEY"));
            EXPECT_EQ(vxOpGetRow(window), other);
            EXPECT_EQ(item(sold, 1), 1);
            EXPECT_EQ(vxOpDeletedCount(window), 1);

            // With Yes, the row returns to its sorted place and becomes the current one. A further
            // `save` then has to store the other changes.
            orvexAnswerBox(VX_ANSWER_YES);
            save(report, window);
            EXPECT_EQ(vxOpGetRow(window), sold);
            save(report, window);
            EXPECT_FALSE(report.hasChanges());
            report.retrieve({});
            for (const int row : {sold, other}) EXPECT_EQ(item(row, 2), corrected);

            // If the database cannot delete the row because its disk is full, saving may succeed later. So the row
            // stays deleted in the report.
            ASSERT_TRUE(
                run("create trigger busy before delete on stock begin select raise(abort, 'disk is full'); end"));
            // Row 198 has number 3, to which no sale refers, so the trigger is what stops the
            // deletion.
            vxOpDeleteRow(window, sold - 1);
            boxes();
            save(report, window);
            EXPECT_TRUE(boxes().starts_with("disk is full"));
            EXPECT_EQ(vxOpDeletedCount(window), 1);
        });
}

// If the database refuses a row, this row becomes the current one. If the database cannot save anything at the moment,
// the current row stays the same.
TEST(ShownReports, keepCurrentRowIfDatabaseIsBusy) {
    constexpr int hers = 7, changed = 2;
    // Changes row 2 while row 7 is the current one, clicks Save and returns the row that is
    // current afterwards. An empty `reason` accepts any message. Two full stops in a row would
    // mean that one was added to a text that had its own.
    const auto rowBehindSave = [](VX_HANDLE window, const std::string& reason) {
        const double corrected = 4;
        vxSetItemDouble(window, changed, 2, &corrected);
        vxSetCurrentRowCol(window, hers, 2);
        orvexMouse(window, 100, 10, "click", 0);
        const std::string said = boxes();
        EXPECT_TRUE(!said.empty() && said.find(reason) != said.npos) << said;
        EXPECT_EQ(said.find(".."), said.npos) << said;
        return vxOpGetRow(window);
    };
    withStock("", [&](ReportFile&, VX_HANDLE window, const auto& run) {
        // The trigger refuses every update in the same way, so these cases differ by the text of
        // the error alone. `too few` is about the row itself, so there the current row must move
        // to row 2.
        for (const std::string reason :
             {"database is locked", "database or disk is full", "attempt to write a readonly database",
              "canceling statement due to statement timeout", "deadlock detected", "too few"}) {
            ASSERT_TRUE(
                run("drop trigger if exists refuses; create trigger refuses before update on stock "
                    "begin select raise(abort, '" +
                    reason + "'); end"));
            EXPECT_EQ(rowBehindSave(window, reason), reason == "too few" ? changed : hers) << reason;
        }
    });
    const char* const server = std::getenv("ORVEX_TEST_POSTGRES");
    if (!server) GTEST_SKIP() << "its server was not started";
    runOnServer(server,
                {u"drop schema if exists packer cascade", u"drop role if exists packer", u"create role packer login",
                 u"create schema authorization packer create table stock (id int primary key, n int, note bytea)",
                 u"insert into packer.stock select i, 5, null from generate_series(1, 9) i"});
    const auto beCutOff = [&](ReportFile&, VX_HANDLE window, const auto&) {
        // The connection is gone when Save is clicked. This is no fault of the row, so row 7 stays
        // current.
        runOnServer(server, {u"select pg_terminate_backend(pid) from pg_stat_activity where usename = 'packer'"});
        EXPECT_EQ(rowBehindSave(window, ""), hers);
    };
    std::string connection = server;
    connection.replace(connection.find("UID="), connection.npos, "UID=packer");
    withStock("", beCutOff, {}, connection);
}

TEST(ShownReports, editTheCellWhoseEdgeIsClicked) {
    withStock("", [](ReportFile& report, VX_HANDLE window, const auto&) {
        // Row 2 spans y = 40 to 60, but its fields are 18 high and end at 58. The click at 59 is
        // just below the field and still has to reach it.
        orvexMouse(window, 80, 59, "click", 0);
        orvexType(u"7");
        EXPECT_TRUE(report.hasChanges());
        double now = 0;
        vxGetItemDouble(window, 2, 2, &now, 0, 0);
        EXPECT_EQ(now, 7);
    });
}

// If the print service cannot be reached, each request to it takes long. So there must be none before the user prints.
TEST(ShownReports, doNotLookForPrintersBeforeTheUserPrints) {
    // Counts how often the list of printers is asked for and offers none. The PDF printer is found
    // without the list, and other names go to the base class.
    struct OutOfReach final : PrintSystem {
        std::vector<PrinterDescription> printers() const override { return ++asked, std::vector<PrinterDescription>(); }
        std::optional<PrinterDescription> find(std::u16string_view name) const override {
            if (name == pdfPrinterName) return PrinterDescription{pdfPrinterName, u"", u""};
            return PrintSystem::find(name);
        }
        PrinterSettings settingsOf(std::u16string_view) const override { return pdfPrinterSettings(); }
        std::unique_ptr<Printer> open(std::u16string_view, std::u16string_view,
                                      const PrinterSettings& settings) override {
            return openPdfPrinter({}, settings);
        }
        mutable int asked = 0;
    };
    const std::string more =
        R"(button(band=header text="New" action="11" enabled=yes x="160" y="0" width="60" height="18")
           button(band=header text="Preview" action="16" enabled=yes x="230" y="0" width="60" height="18"))";
    withStock(more, [](ReportFile& report, VX_HANDLE window, const auto&) {
        const auto service = std::make_shared<OutOfReach>();
        usePrintSystem(service);
        vxStgFree(window, vxModify(window, u"orvex.print.paper.size=9"));
        for (const int button : {180, 250}) orvexMouse(window, button, 10, "click", 0);
        EXPECT_EQ(vxOpRowCount(window), 201);
        EXPECT_TRUE(report.isPreviewed());
        orvexPixel(window, 0, 0);
        for (const std::string kind : {"processing=2 label.rows=2 label.columns=2", "processing=7"}) {
            const std::string definition = "release 10; orvex(units=1 print.paper.size=9 " + kind +
                                           ") table(column=(type=long name=n dbname=\"n\")) data(1)";
            // This `shown` is a window and hides the global report of the same name.
            const VX_HANDLE shown =
                vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 200, 200, frame, 2, nullptr,
                               vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr));
            EXPECT_GE(orvexPixel(shown, 0, 0), 0);
        }
        EXPECT_EQ(service->asked, 0);
    });
}

// The user can also print with Ctrl+P, because labels and rich text reports have no button for it. What the user sets
// in the dialog is used only once.
TEST(ShownReports, canBePrintedWithCtrlP) {
    withStock("", [](ReportFile& report, VX_HANDLE window, const auto&) {
        const auto printer = std::make_shared<TestPrinter>();
        usePrintSystem(printer);
        vxSetFocus(window);
        // Returns the number of pages in the last document and forgets all documents, so 0 means
        // that this Ctrl+P has printed nothing.
        const auto printed = [&] {
            orvexPressKey("Ctrl+P");
            const std::size_t pages = printer->documents.empty() ? 0 : printer->documents.back().pages.size();
            printer->documents.clear();
            return pages;
        };
        constexpr int setUp = 3117;
        // The first answer opens the settings, and the two texts are typed into the dialogs that
        // follow. Two copies of pages 1 to 3 make the 6 pages.
        prepareBoxAnswer(setUp);
        answerWith("Tab Down Down Tab Down Down");  // another paper size, and landscape
        answerWith("'2' Alt+G Tab '1-3'");
        EXPECT_EQ(printed(), 6u) << boxes();
        vxStgFree(window, vxModify(window, u"orvex.retrieve.asneeded=yes"));
        report.retrieve({});
        // Rows are now retrieved as they are needed, so some are still missing. Printing has to
        // fetch the rest, which the count of 200 shows below.
        EXPECT_LT(vxOpRowCount(window), 200);
        prepareBoxAnswer(answerOk);
        EXPECT_EQ(printed(), 4u) << "all rows once, upright" << boxes();
        EXPECT_EQ(vxOpRowCount(window), 200);

        boxes();
        // With P held down, Ctrl+P counts as a repetition and must not open another dialog.
        orvexHoldKey("P", 1);
        EXPECT_EQ(printed(), 0u);
        EXPECT_EQ(boxes(), "") << "it is held down, and has shown the dialog";
        orvexHoldKey("P", 0);

        orvexMouse(window, 70, 50, "click", 0);
        orvexType(u"many");
        // Nothing is printed even with this answer prepared, because the field holds an invalid
        // text.
        prepareBoxAnswer(answerOk);
        EXPECT_EQ(printed(), 0u);
        EXPECT_TRUE(boxes().ends_with("|Item 'many' does not pass the validation test.|"));
        orvexPressKey("Esc");
    });
}

// The user tries to close the window and to print while the rows are still being retrieved. Nothing is saved or
// printed, and the window stays open.
TEST(ShownReports, saveNothingWhileRowsAreRetrieved) {
    const auto play = [](ReportFile& report, VX_HANDLE window, const auto& run) {
        // The view counts to 3000000 before it gives rows, which makes retrieving slow enough for
        // the posted message to arrive. All 200 numbers are below that limit, so no row is lost.
        ASSERT_TRUE(
            run("alter table stock rename to things; create view stock as with recursive r(i) as (select 1 union all "
                "select i + 1 from r where i < 3000000) select * from things where id < (select max(i) from r)"));
        // Runs inside `retrieve`, when `hear` gets VX_CLOSE. The inserted and changed row gives
        // `save` something to store, so its refusal is not due to a lack of changes.
        closes = [&] {
            const double sold = 4;
            vxOpInsertRow(window, 0, 0);
            vxSetItemDouble(window, 1, 2, &sold);
            EXPECT_FALSE(report.save());
            report.printAsAsked();
        };
        // Posted before the retrieval starts, the message waits until `retrieve` lets messages
        // through.
        vxPost(frame, VX_CLOSE, 0, 0);
        boxes();
        report.retrieve({});
        // `hear` has emptied it, which proves that the message arrived during the retrieval.
        EXPECT_FALSE(closes);
        const std::string told = boxes();
        EXPECT_NE(told.find("|The rows are still being read. Press OK"), std::string::npos);
        EXPECT_TRUE(told.ends_with("|The rows are still being read. Try again in a moment.|")) << "nothing is printed";
        // These are the 200 retrieved rows and the one that was inserted meanwhile.
        EXPECT_EQ(vxOpRowCount(window), 201);
    };
    // The list of choices cannot be retrieved, because there is no table `kinds`. This must not count as a lost
    // connection.
    withStock(
        R"(column(band=detail id=2 x="120" y="0" width="50" height="18" ddvx.name=kinds ddvx.displaycolumn=id ddvx.datacolumn=id))",
        play,
        R"(release 10; orvex(units=1) detail(height=20) table(column=(type=long name=id dbname="id") retrieve="select id from kinds")
           column(band=detail id=1 x="0" y="0" width="50" height="18"))");
}
