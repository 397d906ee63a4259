// The command `orvex` shows the rows of a select in a window, and the user changes them there.
#include "host/select.h"

#include "host/report.h"
#include "host/text.h"
#include "orvex/control.h"
#include "tests/person.h"

#include <cstdlib>
#include <filesystem>
#include <fstream>

// Gives each test an empty folder for its own SQLite database. `run` fills the database, `change`
// edits it as a user would, and `expectRows` compares the result.
class Selects : public testing::Test {
protected:
    Selects() {
        std::filesystem::remove_all(folder_);
        std::filesystem::create_directories(folder_);
    }
    ~Selects() override { std::filesystem::remove_all(folder_); }

    // Returns 0 if all statements succeed, because `-bail` stops at the first error and gives
    // another exit code. The statements go through a file, so their quotes and line breaks need no
    // escaping for the shell.
    int run(const std::string& statements) const {
        std::ofstream(folder_ / "statements.sql") << statements;
        return std::system(("sqlite3 -bail " + database_ + " <" + (folder_ / "statements.sql").string()).c_str());
    }

    // Shows the rows of a select, does these steps in the window, and saves.
    void change(const std::string& select, const std::string& title, const std::vector<Step>& steps) const {
        // The steps may end while a field is still being edited. `save` has to take over that text
        // too, as with "Tom" in the first test.
        withoutDisplay([&] {
            ReportFile report("rows", definitionOf(select, database_));
            EXPECT_TRUE(report.faults().empty());
            report.connect(database_);
            const VX_HANDLE frame = vxMakeWindow(u"", 600, 300, nullptr);
            const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 600, 300, frame, 1,
                                                    nullptr, report.handle());
            report.setWindow(window);
            vxShowWindow(frame, 1);
            vxSetFocus(window);
            report.retrieve({});
            EXPECT_EQ(report.title(), title);
            playByScript(window, steps);
            EXPECT_TRUE(report.save());
            vxDestroyWindow(frame);
        });
    }

    std::string definitionFor(const std::string& select) const { return utf8Of(definitionOf(select, database_)); }

    // Compares the table with a new table `wanted` that has the same columns. If a row is not
    // wanted or the counts differ, `abs` gets the smallest 64-bit integer, whose absolute value
    // does not fit, so SQLite reports an error and `run` does not return 0. Otherwise the `case`
    // gives null. As `wanted` must not exist yet, a test can call this once.
    void expectRows(const std::string& table, const std::string& rows) const {
        EXPECT_EQ(run("create table wanted as select * from " + table + " limit 0; insert into wanted values " + rows +
                      "; select case when exists (select * from " + table +
                      " except select * from wanted)"
                      "  or (select count(*) from " +
                      table +
                      ") <> (select count(*) from wanted)"
                      "  then abs(-9223372036854775808) end"),
                  0);
    }

private:
    const std::filesystem::path folder_ = std::filesystem::path(testing::TempDir()) / "orvex_select";
    // Uses `folder_`, so it must be declared after it.
    const std::string database_ = (folder_ / "garden.db").string();
};

TEST_F(Selects, letTheUserChangeAndAddRows) {
    // SQLite does not enforce the length in `varchar(4)`, so it is the report that cuts "Annabel"
    // to "Anna".
    ASSERT_EQ(run("create table plots (id integer primary key, tenant varchar(4), since date, seen datetime);"
                  "insert into plots values (7, 'Ann', '1926-04-03', '2026-04-03 10:20:30.5'), (9, 'Ben', null, null)"),
              0);
    // If the user begins to type at once, this changes the tenant and not the key. Dates stay as they are if the user
    // only passes through them.
    change("select id, tenant, since, seen from plots", "plots",
           {{Step::text, "Annabel"},  // the column has only four characters
            {Step::keys, "Tab Tab Tab"},
            {Step::text, "Bert"},
            {Step::keys, "Tab"},
            {Step::text, "2026-12-31"},
            {Step::click, "20 32"},
            {Step::text, "3"},
            // The user can type the primary key of a new row. Otherwise, the row gets the next number.
            {Step::keys, "Alt+N"},
            {Step::text, "12"},
            {Step::keys, "Tab"},
            {Step::text, "Eva"},
            {Step::keys, "Alt+N Tab"},
            {Step::text, "Tom"}});
    // No key has become 3, although the user has typed this after a click. Tom gets 13, one more
    // than the highest key, which is the 12 typed for Eva.
    expectRows("plots",
               "(7, 'Anna', '1926-04-03', '2026-04-03 10:20:30.5'), (9, 'Bert', '2026-12-31', null),"
               "(12, 'Eva', null, null), (13, 'Tom', null, null)");
}

TEST_F(Selects, letTheUserSaveTextsWithoutChangingPictures) {
    ASSERT_EQ(
        run("create table plants (photo blob, id integer primary key, \"full name\" text, \"old photo\" blob);"
            "insert into plants values (x'0102', 1, 'Fig', null), (null, 2, 'Rose', x''), (x'00', 3, 'Yew', x'FF')"),
        0);
    // Sorted by `id desc`, Rose comes first and then Fig. Yew is not shown, yet the new row must
    // get 4, because 3 is taken in the table.
    change("select *\nfrom plants\nwhere id < 3 order by id desc;", "plants",
           {{Step::text, "Dog rose"},
            {Step::keys, "Tab"},
            {Step::text, "Common fig"},
            {Step::keys, "Alt+N Tab"},
            {Step::text, "Ivy"}});
    expectRows("plants",
               "(x'0102', 1, 'Common fig', null), (null, 2, 'Dog rose', x''), (x'00', 3, 'Yew', x'FF'),"
               "(null, 4, 'Ivy', null)");
}

TEST_F(Selects, letTheUserChangeColumnsWithDotsAndSpacesInTheirNames) {
    ASSERT_EQ(
        run("create table \"Our members\" (\"Nr.\" integer primary key, \"Tel.\" text, \"Phone \" text, \"No#\" int);"
            "insert into \"Our members\" values (1, '11', '12', 13), (2, null, '22', 23)"),
        0);
    // The key of row 1 is passed over, so "77" goes to `Tel.`. In the new row, one Tab leaves the
    // key empty, and the two after "31" skip `Phone `, which stays null.
    change("select * from \"Our members\"", "Our members",
           {{Step::text, "77"},
            {Step::keys, "Tab"},
            {Step::text, "78"},
            {Step::keys, "Alt+N Tab"},
            {Step::text, "31"},
            {Step::keys, "Tab Tab"},
            {Step::text, "33"}});
    expectRows("\"Our members\"", "(1, '77', '78', 13), (2, null, '22', 23), (3, '31', null, 33)");
}

TEST_F(Selects, becomeDefinitionsWithHeadingsAlignedLikeTheirColumns) {
    ASSERT_EQ(run("create table goods (name text, price int)"), 0);
    const std::string definition = definitionFor("select * from goods");
    const auto lineWith = [&](const std::string& text) {
        // In the first line, `rfind` finds nothing, and `npos + 1` is 0, the start of the text.
        const std::size_t begin = definition.rfind('\n', definition.find(text)) + 1;
        return definition.substr(begin, definition.find('\n', begin) - begin);
    };
    EXPECT_EQ(lineWith("text=\"Name\"").find(" alignment="), std::string::npos);
    EXPECT_NE(lineWith("text=\"Price\"").find(" alignment=\"1\""), std::string::npos);
}

TEST_F(Selects, letTheUserSaveWholeNumbersOfMoreThan32Bits) {
    // SQLite keeps 1.49 as it is in a column of type `int`. It must survive when the user only
    // passes through it.
    ASSERT_EQ(run("create table goods (id integer primary key, ean int, price int);"
                  "insert into goods values (1, 7, 1.49), (1785000000000, 4006381333931, -3)"),
              0);
    change("select * from goods", "goods",
           {{Step::text, "3100471153"},
            {Step::keys, "Tab Tab"},
            {Step::text, "4006381333932"},
            {Step::keys, "Tab"},
            {Step::text, "2.5"},
            {Step::box, "OK"},  // 2.5 is refused
            {Step::keys, "Tab"},
            {Step::keys, "Esc Alt+N Tab"},
            {Step::text, "40063813339311"},
            {Step::keys, "Tab"},
            {Step::text, "1e3"}});
    // The new key is 1785000000000 + 1, and "1e3" is stored as 1000. The refused 2.5 leaves -3 in
    // place.
    expectRows("goods",
               "(1, 3100471153, 1.49), (1785000000000, 4006381333932, -3), (1785000000001, 40063813339311, 1000)");
}

TEST_F(Selects, letTheUserChangeOneLineOfATextWithTwoLines) {
    ASSERT_EQ(run("create table notes (id integer primary key, notes text, street varchar(40));"
                  "insert into notes values (1, 'Wets' || char(10) || 'Sows', null), (2, 'One', 'Long Lane 1' || "
                  "char(10) || 'Ely')"),
              0);
    // A `box` step stands before the key that makes the message appear, so that the answer is
    // ready. Esc then brings back the old text.
    change("select * from notes", "notes",
           {{Step::text, "Waters"},
            {Step::box, "OK"},  // refused, because it would replace both lines of the text, "Wets" and "Sows"
            {Step::keys, "Tab"},
            {Step::keys, "Esc Home Delete"},
            {Step::text, "G"},
            {Step::keys, "Tab"},
            {Step::text, "Mill Road"},
            {Step::keys, "Tab"},
            {Step::text, "Two"},
            {Step::keys, "Tab"},
            {Step::text, "Mill Lane"},
            {Step::box, "OK"},  // refused as well, although the column is for short texts
            {Step::keys, "Tab"},
            {Step::keys, "Esc End Backspace Alt+N Tab"},
            {Step::text, "New"}});
    // "G" has replaced the deleted "W" of "Wets", and End has gone to the end of the second line,
    // where Backspace has shortened "Ely" to "El".
    expectRows("notes",
               "(1, 'Gets' || char(10) || 'Sows', 'Mill Road'), (2, 'Two', 'Long Lane 1' || char(10) || 'El'),"
               "(3, 'New', null)");
}
