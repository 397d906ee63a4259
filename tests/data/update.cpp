// Saving changed rows in a database, also while the program or other users change something.
#include "engine/data/database/hidden_values.h"
#include "engine/model/column_object.h"
#include "platform/settings/settings.h"
#include "tests/data/stored_report.h"

#include <gmock/gmock.h>
#include <sys/wait.h>
#include <unistd.h>

using testing::ElementsAre;
using testing::HasSubstr;
using testing::StartsWith;

namespace {

// One bit is cleared and all others are set, so assigning this to a mask word silences one kind of
// event and leaves the rest. In `failsAsAWhole`, the events then go straight from "1024" to the
// error, without a "2319" entry.
constexpr std::uint32_t noPreview = ~0x20000000u;

bool isQuote(char c) { return c == '"' || c == '`'; }  // a quote around names

// Each test starts with a report that shows the rows of `people`: 1 Ann 1990-05-17 60.5, 2 Bob
// null 80 and 3 Cid null null. The columns are id, name, born and weight, counted from 1. A test
// changes rows in the report, calls `update` and compares two results: what `stored` reads from
// the database, and the events that the report has recorded. Tests that need other tables make
// their own reports, which are saved with `vxUpdateData` and not with `update`.
class Update : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        // Without a database there is nothing to retrieve, and `report` stays null. `TearDown` can
        // cope with this, because resetting an empty pointer does nothing.
        if (!database) return;
        report = std::make_unique<StoredReport>(database);
        vxRetrieveRows(report->instance());
        report->events.clear();
    }
    void TearDown() override {
        // The report works on the connection of the base class, so it is destroyed before the base
        // class tears down.
        report.reset();
        StoredRows::TearDown();
    }

    // Commits only after success. After a failure the transaction stays open, so a test can look
    // at what is left in it before it rolls back or goes on. The commit goes to `database`: a test
    // that gives the report another connection must replace `database` too, or commit the other
    // one itself. The events are cleared first, so positions such as `events.at(1)` count from the
    // start of this update.
    Status update(const UpdateOptions& options = {}) {
        report->events.clear();
        const Status result = vxUpdateData(report->instance(), options);
        if (result == Status::ok) database->commit();
        return result;
    }
    // Returns the statements that the program was notified of, without the quotes around names.
    std::vector<std::string> statements() const {
        std::vector<std::string> statements;
        for (const std::string& event : report->events) {
            if (!event.starts_with("2319")) continue;
            // An event looks like "2319 3 3 'DELETE FROM ...' 0 1". The text is cut from the first
            // apostrophe to the last one, so apostrophes of literals inside the statement are
            // kept.
            std::string sql = event.substr(event.find('\'') + 1);
            sql.resize(sql.rfind('\''));
            // MariaDB quotes names with backticks and the other databases with double quotes.
            // Without them, one expected text fits all databases.
            std::erase_if(sql, isQuote);
            statements.push_back(std::move(sql));
        }
        return statements;
    }
    // Returns the column `name` as the engine writes it in conditions.
    std::string exactName() const { return toUtf8(database->exactMatchOperand(u"name", u"people")); }
    // The mask stays in force for all later updates of this report. `statements` then returns
    // nothing, so such tests look at the stored rows and the other events.
    void quietly() { notifyState(report->instance()).masks[1] = noPreview; }

    std::unique_ptr<StoredReport> report;
};

}  // namespace

ON_ALL_DATABASES(Update);

TEST_P(Update, savesOnlyWhatHasChanged) {
    report->remove(2);
    report->set(1, 2, Text(u"it's"));
    // 3e9 is greater than 2147483647, the largest signed number with 32 bits. The expected text
    // has all ten digits, so the value must not pass through such a number or be written with an
    // exponent.
    report->insert({4.0, Text(u"Dan"), Value(), 3e9});
    report->rows().setMarks(report->rows().append(), {.isNew = true});  // a new row that was never edited
    ASSERT_EQ(update(), Status::ok);
    EXPECT_EQ(stored(), "1 it's 1990-05-17 60.5|3 Cid null null|4 Dan null 3000000000");
    // The order is fixed: the DELETE goes first, then the changes and new rows in their order in
    // the report. The UPDATE names just the column that was set, and the INSERT names all four,
    // also `born`, which is null.
    EXPECT_THAT(statements(),
                ElementsAre("DELETE FROM people WHERE id = ? ", "UPDATE people SET name = ? WHERE id = ? ",
                            "INSERT INTO people ( id, name, born, weight ) VALUES ( ?, ?, ?, ? )"));
    // The last number of a statement's event is the row in the report. After Bob was removed, Ann
    // is row 1 and Dan is row 3, hence " 0 1" and " 0 3". The unedited fourth row has no event and
    // is not counted in the totals of "1025".
    EXPECT_THAT(report->events, ElementsAre("1024", StartsWith("2319 3 3 "), testing::EndsWith(" 0 1"),
                                            testing::EndsWith(" 0 3"), "1025 1 1 1"));
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(report->events, ElementsAre("1024", "1025 0 0 0")) << "nothing is left to send";
    EXPECT_EQ(rowStatus(report->rows(), report->row(4)), ItemStatus::isNew);
}

TEST_P(Update, writesWholeNumbersWithoutDecimals) {
    parameters.driverParameters = u"Literals=yes";
    // Both must point to the new connection: the report sends its statements through
    // `transaction`, and `update` commits `database`. With this driver parameter, the values are
    // part of the statement instead of question marks, so the test can see how 5.0 is written.
    report->state().transaction = database = Database::connect(parameters);
    report->set(1, 4, 5.0);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(statements(), ElementsAre("UPDATE people SET weight = 5 WHERE id = 1 "));
}

// Another user has changed only an accent in one name, and only lower case to capitals in another. Neither change must
// be overwritten, even if the database treats the old and the new text as equal.
TEST_P(Update, doesNotOverwriteACorrectionOfAnotherUser) {
    // With this setting the old name is part of the condition. With the key alone, both updates
    // would find their rows and overwrite the other user's text.
    report->table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    run(u"update people set name = 'Änn' where id = 1");
    run(u"update people set name = 'BOB' where id = 2");
    database->commit();
    for (const int row : {1, 2}) {
        report->set(row, 2, Text(u"Eve"));
        EXPECT_EQ(update(), Status::failed) << row;
        // Puts the old name back and clears the marks, so the next round sends row 2 alone.
        // Otherwise the refused change of row 1 would be sent again and would fail for its own
        // reason. This function counts rows from 0, whereas `set` counts from 1, hence `row - 1`.
        vxRowSetItemValue(report->instance(), row - 1, 2, Value(Text(row == 1 ? u"Ann" : u"Bob")));
        vxResetUpdateFlags(report->instance());
    }
    EXPECT_EQ(stored(u"select name from people order by id"), "Änn|BOB|Cid");
    // The select returns the names in capitals, and the update searches for these. Only MariaDB finds the rows then,
    // because it ignores case.
    if (!isMariadb()) return;
    report->select({u"select id, upper(name) as name, born, weight from people order by id"});
    vxRetrieveRows(report->instance());
    report->set(3, 4, 1.0);
    EXPECT_EQ(update(), Status::ok);
    // Two rows exchange their keys, so they are deleted and inserted, one of them with a new name.
    report->set(1, 1, 3.0);
    report->set(3, 1, 1.0);
    report->set(1, 2, Text(u"Eve"));
    EXPECT_EQ(update(), Status::ok);
    // Row 3 got a new key but no new name. Its name is still "Cid", as it was stored, although the
    // report shows "CID". So the text of the select must not replace the stored one when the row
    // is inserted again.
    EXPECT_EQ(stored(u"select name from people order by id"), "Cid|BOB|Eve");
}

TEST_P(Update, findsRowsByTheirOriginalValues) {
    using Where = VX_TABLE::WhereClause;
    // This keeps `born` out of the conditions, so no expected statement below mentions it.
    report->table().column(3).isInWhereClause = false;
    // The comparison of names is written differently for each database, because it must tell apart
    // texts that the database itself may treat as equal. So the expected text is put together at
    // run time.
    const std::string name = exactName();
    const struct {
        Where where;
        std::string statement;
    } cases[] = {{Where::keys, "UPDATE people SET name = ?, weight = ? WHERE id = ? "},
                 {Where::keysAndUpdatable,
                  "UPDATE people SET name = ?, weight = ? WHERE id = ? AND " + name + " = ? AND weight IS NULL "},
                 {Where::keysAndModified,
                  "UPDATE people SET name = ?, weight = ? WHERE id = ? AND " + name + " = ? AND weight = ? "}};
    double weight = 70;
    for (const auto& [where, statement] : cases) {
        report->table().updateWhere = where;
        report->set(3, 2, Text(where == Where::keys ? u"Cyd" : u"Cid"));
        // `weight` becomes 71, 72 and 73 in the three rounds, and 71 is replaced by null. So the
        // second round must search with IS NULL for what the first one stored, and the third with
        // the value 72. Setting null over null, or "Cid" over "Cid", still counts as a change: the
        // statements set both columns each time.
        report->set(3, 4, ++weight == 71 ? Value() : Value(weight));
        EXPECT_EQ(update(), Status::ok);
        EXPECT_THAT(statements(), ElementsAre(statement));
    }
    EXPECT_EQ(stored(), "1 Ann 1990-05-17 60.5|2 Bob null 80|3 Cid null 73");

    // The setting is still `keysAndModified` from the last round, so the UPDATE searches for id 3
    // with the name "Cid". It finds no row. The database reports no error for this, so the update
    // itself must treat a statement that changed nothing as a failure.
    run(u"update people set name = 'Eve' where id = 3");
    report->set(3, 2, Text(u"Dot"));
    EXPECT_EQ(update(), Status::failed);
    EXPECT_THAT(
        report->events.at(2),
        StartsWith(
            "1536 -3 'Row changed between retrieve and update.\r\n\r\nNo changes made to database.\r\n\r\nUPDATE "));
    EXPECT_EQ(report->events.back(), "1025 0 0 0");
    // The condition would consist of the keys alone, and there are none now. A statement without a
    // condition would change all rows of the table.
    report->table().updateWhere = Where::keys;
    report->table().keyColumns.clear();
    EXPECT_EQ(update(), Status::failed) << "no statement without a condition";
}

// A changed key can be saved in two ways: the old row is deleted and a new one inserted, or one
// UPDATE sets the key. In both, the condition needs the key as it was retrieved, not the new one.
// The program counts the first way as one updated row, "1025 0 1 0", although two statements were
// sent.
TEST_P(Update, savesChangedKeys) {
    report->set(2, 1, 20.0);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(statements(), ElementsAre("DELETE FROM people WHERE id = ? ", StartsWith("INSERT INTO people")));
    EXPECT_EQ(report->events.back(), "1025 0 1 0");
    report->table().updateKeyInPlace = true;
    report->set(2, 1, 2.0);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(statements(), ElementsAre("UPDATE people SET id = ? WHERE id = ? "));
    report->table().updateKeyInPlace = false;
    // `updateKeyInPlace` is off again, as in the first step, so the added blob column alone
    // decides for the UPDATE here.
    report->addColumn(u"photo", ColumnType::blob);
    report->set(2, 1, 20.0);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(statements(), ElementsAre("UPDATE people SET id = ? WHERE id = ? ")) << "or the photo would be gone";
    EXPECT_EQ(stored(), "1 Ann 1990-05-17 60.5|3 Cid null null|20 Bob null 80");
}

// If a row gets a new key, it keeps its values in the columns that the report does not have. Rows of other tables still
// refer to it.
TEST_P(Update, rowsWithChangedKeysKeepOtherColumnsAndReferences) {
    const std::string inPlace = "UPDATE goods SET id = ? WHERE id = ? ";
    // Each case says how the table and the select are made and how the first statement must begin.
    // In the first case the report has all that the table has, so a row can be deleted and
    // inserted again. In the others this would lose something: the stored spelling of the name,
    // the stock, or the rows that refer to it.
    const struct {
        const char* what;
        std::u16string columns, select, referring;
        std::string first;
    } cases[] = {{"all is written", u"id integer primary key, name varchar(20)", u"select id, name from goods", u"",
                  "DELETE FROM goods WHERE id = ? "},
                 {"another text in the select", u"id integer primary key, name varchar(20)",
                  u"select id, upper(name) as name from goods", u"", inPlace},
                 {"more in the table", u"id integer primary key, name varchar(20), stock integer default 7",
                  u"select id, name from goods", u"", inPlace},
                 {"referred to", u"id integer primary key, name varchar(20)", u"select id, name from goods",
                  u"id integer references goods on delete cascade on update cascade", inPlace}};
    // A run that stopped midway may have left this table. While it refers to `goods`, the database
    // may refuse to drop or replace `goods`.
    run(u"drop table if exists goods_lines");
    for (const auto& [what, columns, select, referring, first] : cases) {
        create(u"goods", columns);
        run(u"insert into goods (id, name) values (1, 'tea'), (2, 'salt'), (3, 'oil')");
        if (!referring.empty()) create(u"goods_lines", referring);
        if (!referring.empty()) run(u"insert into goods_lines values (1), (2)");
        database->commit();
        StoredReport goods(database);
        goods.select({Text(select)});
        // A new `StoredReport` has the columns for `people`. The first two, id and name, fit this
        // select too, and the others are cut off, since the select returns no values for them.
        goods.table().columns.resize(2);
        goods.table().updateTable = u"goods";
        startRows(goods.instance());
        ASSERT_EQ(vxRetrieveRows(goods.instance()), 3);
        goods.events.clear();
        // The key 2 is still taken by row 2 when row 1 wants it. Single UPDATE statements
        // therefore work only in an order that frees each key first: 3 becomes 4, then 2 becomes
        // 3, then 1 becomes 2.
        for (const int row : {1, 2, 3}) goods.set(row, 1, row + 1.0);  // each row gets the key of the next one
        // If an update fails, the last event is its end, "1025", and the one before it carries the
        // error. That is why the messages of these tests show the event at `size() - 2`.
        ASSERT_EQ(vxUpdateData(goods.instance()), Status::ok) << what << goods.events.at(goods.events.size() - 2);
        database->commit();
        std::string sql = goods.events.at(1);
        std::erase_if(sql, isQuote);
        EXPECT_THAT(sql, HasSubstr(first)) << what;
        EXPECT_EQ(stored(u"select id, name from goods order by id"), "2 tea|3 salt|4 oil") << what;
        const bool hasStock = columns.find(u"stock") != columns.npos;
        EXPECT_EQ(hasStock ? stored(u"select sum(stock) from goods") : "21", "21") << what;
        EXPECT_EQ(referring.empty() ? "2|3" : stored(u"select id from goods_lines order by id"), "2|3") << what;
    }
    run(u"drop table goods_lines");
    database->commit();
}

// To get its new key, a row is deleted and inserted. Its null values must stay null, although the database has default
// values for new rows.
TEST_P(Update, nullsStayNullIfTheKeyChanges) {
    create(u"goods", u"id integer primary key, name varchar(20) default 'tea'");
    run(u"insert into goods values (1, null)");
    database->commit();
    parameters.driverParameters = u"Literals=yes";
    database = Database::connect(parameters);
    StoredReport goods(database);
    goods.select({u"select id, name from goods"});
    goods.table().columns.resize(2);
    goods.table().updateTable = u"goods";
    startRows(goods.instance());
    ASSERT_EQ(vxRetrieveRows(goods.instance()), 1);
    // The key goes from 1 to 2, and the INSERT has to write the null for `name` itself. If it left
    // the column out, the database would fill in 'tea'. `coalesce` makes the null visible as
    // "nothing" in the comparison.
    goods.set(1, 1, 2.0);
    ASSERT_EQ(vxUpdateData(goods.instance()), Status::ok);
    database->commit();
    EXPECT_THAT(goods.events, testing::Contains(HasSubstr("INSERT INTO")));
    EXPECT_EQ(stored(u"select id, coalesce(name, 'nothing') from goods"), "2 nothing");
}

// If the database changes a value that is saved, the report shows the result, and can still find the row.
TEST_P(Update, readsBackWhatTheDatabaseStored) {
    create(u"made", isPostgres() ? u"id integer primary key, name varchar(20), price numeric(10, 2)"
                                 : u"id integer primary key, name varchar(20), price decimal(10, 2)");
    // The trigger changes names to capitals when they are stored, so "ann" becomes "ANN". The
    // report has to learn this, because the next condition contains the name.
    shout(u"made", u"name");
    // SQLite does not round a number to the decimals of its declared type, so a trigger does it.
    // The other two databases store 17.991 as 17.99 by themselves.
    if (isSqlite())
        run(u"create trigger round after insert on made begin update made set price = round(price, 2) where id = "
            u"new.id; end");
    database->commit();
    StoredReport made(database);
    made.select({u"select id, name, price from made order by id"});
    made.table().columns.resize(2);
    made.addColumn(u"price", ColumnType::number);
    made.table().updateTable = u"made";
    startRows(made.instance());
    for (const auto where : {VX_TABLE::WhereClause::keysAndUpdatable, VX_TABLE::WhereClause::keysAndModified}) {
        run(u"delete from made");
        made.table().updateWhere = where;
        // The table is empty now, so this retrieval also removes the 120 rows of the round before
        // from the report.
        ASSERT_EQ(vxRetrieveRows(made.instance()), 0);
        // One update saves many rows, so the values that are read back must go to the right ones.
        // The last row is checked by its text and the first, the middle and the last by the next
        // two updates.
        for (int id = 1; id <= 120; ++id) made.insert({double(id), Text(u"ann"), 17.991});
        ASSERT_EQ(vxUpdateData(made.instance()), Status::ok) << made.events.at(made.events.size() - 2);
        EXPECT_TRUE(made.shown().ends_with("|120 ANN 17.99")) << made.shown();
        // The first name is found by "ANN", and the second one by "BEA". If the report kept "bea"
        // as it was entered, the second update would find no row. The price in the condition must
        // be 17.99 for the same reason.
        for (const char16_t* name : {u"bea", u"cid"}) {
            for (const int row : {1, 60, 120}) made.set(row, 2, Text(name));
            ASSERT_EQ(vxUpdateData(made.instance()), Status::ok) << made.events.at(made.events.size() - 2);
        }
        EXPECT_TRUE(made.shown().ends_with("|120 CID 17.99")) << made.shown();
    }
    database->commit();
}

// After a row was saved or reselected, it shows the new values of columns that only the database writes. Columns that
// the select itself computes keep their old values.
TEST_P(Update, showsWhatTheDatabaseComputes) {
    create(u"sold",
           u"id integer primary key, quantity integer, total integer generated always as (quantity * 3) stored");
    // `saved` is what the report shows after quantity 20 was saved, `readAgain` after quantity 5
    // was reselected. A total that the table computes follows: 20 * 3 = 60 and 5 * 3 = 15. With
    // `total * 100` the value comes from the select, so it stays at 2 * 3 * 100 = 600. In the last
    // case the report calls its third column `total`, but the select delivers `p.id * 7` there, so
    // the 7 must not be replaced by the total of the table.
    const struct {
        const char16_t* select;
        const char *saved, *readAgain;
    } cases[] = {
        {u"select id, quantity, total from sold", "1 20 60", "1 5 15"},
        {u"select * from sold", "1 20 60", "1 5 15"},
        {u"select s.id, s.quantity, s.total from sold s join people p on p.id = s.id", "1 20 60", "1 5 15"},
        {u"select id, quantity, total * 100 as total from sold", "1 20 600", "1 5 600"},
        {u"select id, quantity, quantity * 2 as twice from sold", "1 20 4", "1 5 4"},
        {u"select s.*, p.id * 7 as seven from (select id, quantity from sold) s join people p on p.id = s.id", "1 20 7",
         "1 5 7"},
    };
    run(u"insert into sold (id, quantity) values (1, 2)");
    for (const auto& [select, saved, readAgain] : cases) {
        // Each case starts with quantity 2, whatever the case before has left.
        run(u"update sold set quantity = 2");
        database->commit();
        StoredReport sold(database);
        sold.select({select});
        sold.table().columns.resize(1);
        sold.table().updateTable = u"sold";
        sold.addColumn(u"quantity", ColumnType::wholeNumber);
        const bool hasTotal = std::u16string_view(select).find(u"twice") == std::u16string_view::npos;
        // The report cannot save this column, so its new value can come only from the database.
        sold.addColumn(hasTotal ? u"total" : u"twice", ColumnType::wholeNumber).isUpdatable = false;
        startRows(sold.instance());
        ASSERT_EQ(vxRetrieveRows(sold.instance()), 1);
        const std::string before = sold.shown();
        sold.set(1, 2, 20.0);
        // The marks are kept because the program has not yet decided about the transaction, and
        // here it rolls back. Thus the report may not show the computed value yet. For the first
        // select `before` is "1 2 6", `substr(3)` is " 6", and the expected text is "1 20 6".
        // Since row 1 is still marked, the next update sends the same change again.
        EXPECT_EQ(vxUpdateData(sold.instance(), {.keepsMarks = true}), Status::ok);
        database->rollBack();
        EXPECT_EQ(sold.shown(), "1 20" + before.substr(3)) << "is in no database";
        EXPECT_EQ(vxUpdateData(sold.instance()), Status::ok);
        EXPECT_EQ(sold.shown(), saved) << toUtf8(select);
        run(u"update sold set quantity = 5");
        // This function counts rows from 0, so 0 is the first row. It returns 0 here if it
        // succeeds.
        EXPECT_EQ(vxReselectRowImpl(sold.instance(), 0), 0);
        EXPECT_EQ(sold.shown(), readAgain) << toUtf8(select);
        // The engine may try statements of its own to learn what the database computed. If one of
        // them fails, the connection must not keep a failure that the program would take for its
        // own.
        EXPECT_FALSE(database->lastFailure()) << "nobody asked for it";
    }
}

// The select joins two tables, and the report saves one of them. Only columns of this table are used to find the row.
TEST_P(Update, ignoresColumnsOfOtherTables) {
    create(u"places", u"id integer, town varchar(20)");
    run(u"insert into places values (1, 'Rennes'), (2, 'Parma')");
    database->commit();
    report->select({u"select p.id, p.name, t.town from people p join places t on t.id = p.id order by p.id"});
    report->table().columns.resize(2);
    report->table().column(1).databaseName = u"p.id";
    report->table().column(2).databaseName = u"p.name";
    VX_COLUMN_DESC& town = report->addColumn(u"town", ColumnType::text);
    town.databaseName = u"t.town";
    // `town` belongs to `places`. An UPDATE of `people` knows no `t.town`, so the column may
    // appear neither among the values nor in the condition. The test changes it below
    // nevertheless, because a changed column would be in the condition with `keysAndModified`.
    town.isUpdatable = false;
    startRows(report->instance());
    for (const auto where : {VX_TABLE::WhereClause::keysAndUpdatable, VX_TABLE::WhereClause::keysAndModified}) {
        report->table().updateWhere = where;
        // `places` has two rows, so the join leaves out Cid. The second round retrieves again and
        // thereby gets "Rennes" back in the town that the first round changed.
        ASSERT_EQ(vxRetrieveRows(report->instance()), 2);
        report->set(1, 2, Text(u"Anna"));
        report->set(1, 3, Text(u"Ghent"));
        EXPECT_EQ(update(), Status::ok) << report->events.at(report->events.size() - 2);
    }
}

// The report saves its rows through a view, and the database stores them in the table behind the view. If a changed row
// is no longer in the table, the update fails.
TEST_P(Update, rowsCanBeSavedThroughAView) {
    run(u"drop view if exists seen");
    run(u"create view seen as select id, name, born, weight from people");
    // SQLite cannot write to a view without such triggers. The other databases pass changes of a
    // simple view on to its table.
    if (isSqlite()) {
        run(u"create trigger seen_u instead of update on seen begin update people set name = new.name where id = "
            u"old.id; "
            u"end");
        run(u"create trigger seen_d instead of delete on seen begin delete from people where id = old.id; end");
    }
    database->commit();
    report->table().updateTable = u"seen";
    report->set(1, 2, Text(u"Anna"));
    report->remove(2);
    EXPECT_EQ(update(), Status::ok) << report->events.at(report->events.size() - 2);
    EXPECT_EQ(stored(u"select name from people order by id"), "Anna|Cid");
    // The row disappears behind the report's back. The statement for the view is valid but changes
    // nothing, and the update has to notice this, also where a trigger does the work.
    run(u"delete from people where id = 1");
    report->set(1, 2, Text(u"Bea"));
    EXPECT_EQ(update(), Status::failed);
    // The view depends on `people`, so it is removed before other tests create the table anew.
    run(u"drop view seen");
    database->commit();
}

// A new row that was moved to the deleted ones is not in the database, so it needs no DELETE.
TEST_P(Update, forgetsNewRowsThatWereMovedToTheDeletedOnes) {
    report->insert({4.0, Text(u"Dan"), Value(), Value()});
    // The range counts from 0 and excludes its end, so {3, 4} is the fourth row alone, the one
    // just inserted. The target is the deleted rows of the same report.
    EXPECT_EQ(vxRowsMoveCopy(report->instance(), {.range = {3, 4}}, report->instance(), 0, RowBuffer::deleted),
              Status::ok);
    EXPECT_EQ(report->rows().count(RowBuffer::deleted), 1);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_EQ(report->rows().count(RowBuffer::deleted), 0);
}

// Without a key, a row is found by its values. If other rows have the same values, saving fails, because any of them
// could be meant.
TEST_P(Update, changesASingleRowIfTheTableHasNoKey) {
    run(u"update people set name = 'Ann', born = null, weight = null where id = 2 or id = 3");
    database->commit();
    report->select({u"select name, born, weight from people order by id"});
    // The first column is the id, which the new select no longer returns. After this, name is
    // column 1 and weight is column 3.
    report->table().columns.erase(report->table().columns.begin());
    report->table().keyColumns = {};
    report->table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    startRows(report->instance());
    ASSERT_EQ(vxRetrieveRows(report->instance()), 3);
    for (const bool isQuiet : {false, true}) {
        if (isQuiet) quietly();
        // The rows are read before the rollback, so the failed update must have taken back its own
        // statements, also the one for row 1, which matched a single row. Afterwards the test
        // retrieves again, because the refused changes are still marked in the report.
        const auto refused = [&] {
            EXPECT_EQ(update(), Status::failed);
            EXPECT_THAT(report->events.at(report->events.size() - 2), HasSubstr("no key columns"));
            EXPECT_EQ(stored(u"select name from people order by id"), "Ann|Ann|Ann");
            database->rollBack();
        };
        report->set(1, 1, Text(u"Eve"));
        // Row 2 and row 3 are both "Ann, null, null", so the condition for row 2 matches two rows.
        // Row 1 differs by its date and weight, and for this reason it can be saved alone at the
        // end of the test.
        report->set(2, 1, Text(u"Bob"));
        refused();
        ASSERT_EQ(vxRetrieveRows(report->instance()), 3);
        report->remove(3);
        refused();
        ASSERT_EQ(vxRetrieveRows(report->instance()), 3);
    }
    report->set(1, 1, Text(u"Eve"));
    EXPECT_EQ(update(), Status::ok);
    EXPECT_EQ(stored(u"select name from people order by id"), "Eve|Ann|Ann");
}

// Without a key, two users can still save different rows at the same time.
TEST_P(Update, locksOnlyTheChangedRowIfTheTableHasNoKey) {
    if (isSqlite()) return;  // SQLite locks the whole file
    run(u"create unique index names on people (name)");
    // Adds 96 rows, so the table has 99. With three rows, the database might read the whole table
    // instead of using the index on the name. MariaDB locks the rows that it reads for an update,
    // and so the second user would have to wait.
    for (int id = 4; id < 100; ++id) {
        const std::u16string number = sqlText(std::to_string(id));
        run(u"insert into people (id, name) values (" + number + u", 'x" + number + u"')");
    }
    database->commit();
    StoredReport other(Database::connect(parameters));
    for (StoredReport* each : {report.get(), &other}) {
        each->select({each == &other ? u"select name, born, weight from people where id = 1"
                                     : u"select name, born, weight from people where id = 2"});
        each->table().columns.erase(each->table().columns.begin());
        each->table().keyColumns = {};
        each->table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
        startRows(each->instance());
        ASSERT_EQ(vxRetrieveRows(each->instance()), 1);
        each->set(1, 3, 1.0);
        // Neither update is committed before the other one has run, so `update` cannot be used
        // here. If the first one locked more than its own row, the second would wait for it and
        // fail at last.
        EXPECT_EQ(vxUpdateData(each->instance()), Status::ok);
    }
    database->commit();
    other.state().transaction->commit();
    // The key is not known to the report, and the condition contains "Bob". A database that
    // ignores case would still find the row, so the comparison has to be exact.
    run(u"update people set name = 'BOB' where id = 2");
    database->commit();
    report->set(1, 3, 2.0);
    EXPECT_EQ(update(), Status::failed) << "a colleague's letters";
}

// The report saves rows through a view. The table behind the view assigns the key of a new row, but the report does not
// get this key.
TEST_P(Update, reportsWhichKeyColumnIsEmpty) {
    if (!isSqlite()) return;  // other databases accept no null as a key
    run(u"create view seen as select id, name, born, weight from people");
    run(u"create trigger seen_i instead of insert on seen begin insert into people (name) values (new.name); end");
    // SQLite needs this trigger to accept an UPDATE of the view at all. Its body changes nothing.
    run(u"create trigger seen_u instead of update on seen begin select 1; end");
    database->commit();
    report->table().updateTable = u"seen";
    // The row is saved as "Dan" with a key that SQLite chose, but row 4 of the report still has a
    // null as its key. A condition with this null would match no row, so the program is told about
    // the empty key instead.
    report->insert({Value(), Text(u"Dan"), Value(), Value()});
    EXPECT_EQ(update(), Status::ok);
    report->set(4, 2, Text(u"Dora"));
    EXPECT_EQ(update(), Status::failed);
    EXPECT_THAT(report->events.at(report->events.size() - 2), HasSubstr("its key column 'id' is empty"));
}

TEST_P(Update, canBeChangedOrStoppedInItsEvents) {
    for (const int row : {1, 2, 3}) report->set(row, 4, double(row));
    // `arguments[4]` is the row of the statement. The answer 2 skips the statement, 1 stops the
    // update and 0 goes on. Here row 1 is skipped and keeps 60.5, row 2 is saved as it is, and for
    // row 3 the program replaces the statement, so 33 is stored instead of 3.
    report->on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t* arguments) {
        if (arguments[4] == 3) report->state().statement = u"update people set weight = 33 where id = 3";
        return arguments[4] == 1 ? 2 : 0;
    });
    EXPECT_EQ(update(), Status::ok);
    EXPECT_EQ(stored(u"select weight from people order by id"), "60.5|2|33");

    for (const int row : {1, 2, 3}) report->set(row, 4, 9.0);
    // The comparison gives 1 for row 3 and 0 for the others. Two statements have been sent by
    // then, and they must be taken back.
    report->on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t* arguments) { return arguments[4] == 3; });
    EXPECT_EQ(update(), Status::failed);
    // If the request is cancelled with the result 1, the answer of the event is 0, which alone
    // would mean to go on. So it is the cancelling that makes this update fail.
    report->on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t*) { return vxCancelDBRequest(report->instance()) - 1; });
    EXPECT_EQ(update(), Status::failed);
    EXPECT_EQ(stored(u"select weight from people order by id"), "60.5|2|33") << "none of them";
    // `on` replaces the program's earlier answer to this event. The failed updates have left the
    // marks of all three rows, so the next one sends the same values without any new change.
    report->on(VX_EVENT_SQL_PREVIEW, [](auto) { return 0; });
    EXPECT_EQ(update(), Status::ok);
    EXPECT_EQ(stored(u"select weight from people order by id"), "9|9|9") << "the same update again";
    report->on(VX_EVENT_UPDATE_START, [](auto) { return 1; });
    EXPECT_EQ(update(), Status::cancelled);
}

// If one row of a batch fails, none of them is saved. The program is notified of the row that has failed.
TEST_P(Update, failsAsAWhole) {
    run(u"insert into people (id, name) values (12, 'of the host')");
    // The new rows are 4 to 8 at first. After `remove(1)` they are 3 to 7, and the one with the
    // key 12, which is already taken, is row 5. This is the row in the expected event " 0 5".
    for (int id = 10; id < 15; ++id) report->insert({double(id), Text(u"new"), Value(), Value()});
    report->remove(1);
    quietly();
    EXPECT_EQ(update(), Status::failed);
    EXPECT_THAT(report->events,
                ElementsAre("1024", testing::AllOf(StartsWith("1536 "), testing::EndsWith(" 0 5")), "1025 0 0 0"));
    // The deleted row and the new rows keep their state, so the program can correct the reason and
    // save again. The transaction must stay usable, although PostgreSQL refuses further statements
    // after an error until something is rolled back.
    EXPECT_EQ(report->rows().count(RowBuffer::deleted), 1);
    EXPECT_EQ(rowStatus(report->rows(), report->row(3)), ItemStatus::newAndModified);
    database->commit();
    EXPECT_EQ(stored(u"select name from people where id = 12 or id = 1 order by id"), "Ann|of the host")
        << "the transaction goes on";

    run(u"delete from people where id = 12");
    EXPECT_EQ(update(), Status::ok);
    // Of three people one was deleted, and five were inserted: 3 - 1 + 5 = 7.
    EXPECT_EQ(stored(u"select count(*) from people"), "7");

    for (const int row : {1, 2, 3, 4}) report->set(row, 2, Text(u"newer"));
    // The first rows are now Bob, Cid, 10 and 11, so the missing key 10 belongs to row 3. The rows
    // before it were found, but they do not become "newer" either.
    run(u"delete from people where id = 10");
    EXPECT_EQ(update(), Status::failed);
    EXPECT_THAT(report->events, ElementsAre("1024", testing::EndsWith(" 0 3"), "1025 0 0 0"));
    EXPECT_EQ(stored(u"select count(*) from people where name = 'newer'"), "0");
}

// While an update sends its first statement, the program changes rows in the event SQL_PREVIEW. The next update saves
// these changes.
TEST_P(Update, leavesChangesInEventsForTheNextUpdate) {
    // Updates twice: `change` runs at the first statement of the first update, and the returned
    // statements are those of the second one. `exchange` makes it run once, however many
    // statements follow. The answer to the event is replaced before `step` returns, because the
    // old one refers to `isFirst` and `change`, which are gone after that.
    const auto step = [&](auto change) {
        bool isFirst = true;
        report->on(VX_EVENT_SQL_PREVIEW, [&](auto) {
            if (std::exchange(isFirst, false)) change();
            return 0;
        });
        EXPECT_EQ(update(), Status::ok);
        report->on(VX_EVENT_SQL_PREVIEW, [](auto) { return 0; });
        EXPECT_EQ(update(), Status::ok);
        return statements();
    };
    for (const int row : {1, 2, 3}) report->set(row, 4, 1.0);
    report->insert({4.0, Text(u"Dan"), Value(), Value()});
    report->table().updateWhere = VX_TABLE::WhereClause::keysAndModified;
    const std::string change = "UPDATE people SET weight = ? WHERE id = ? AND weight = ? ",
                      removal = "DELETE FROM people WHERE id = ? ";
    // The first update stores 1 as the weight of all rows, even if a row changes while it runs.
    // The condition `weight = ?` finds a row only with this 1, so the update must remember what it
    // sent and not what the row shows at its end. Row 2 was removed after its change was
    // collected, and the next update deletes it.
    EXPECT_THAT(step([&] {
                    report->set(1, 4, 2.0);
                    report->set(3, 4, 3.0);
                    report->remove(2);
                }),
                ElementsAre(removal, change, change));
    EXPECT_EQ(stored(), "1 Ann 1990-05-17 2|3 Cid null 3|4 Dan null null");

    report->insert({5.0, Text(u"Eve"), Value(), Value()});
    report->insert({6.0, Text(u"Fay"), Value(), Value()});
    // Both new rows are inserted by the first update, though the program has already changed one
    // and removed the other. So Eve needs an UPDATE to become Eva, not a second INSERT, and Fay
    // needs a DELETE. Gil came too late for the first update and is inserted by the second.
    EXPECT_THAT(step([&] {
                    report->set(4, 2, Text(u"Eva"));
                    report->remove(5);
                    report->insert({7.0, Text(u"Gil"), Value(), Value()});
                }),
                ElementsAre(removal, "UPDATE people SET name = ? WHERE id = ? AND " + exactName() + " = ? ",
                            StartsWith("INSERT")));
    EXPECT_EQ(stored(u"select name from people where id > 4 order by id"), "Eva|Gil");

    report->remove(1);
    // The row is taken back from the deleted ones while its DELETE is on the way. It is then gone
    // from the database but present in the report, so the next update has to insert it.
    EXPECT_THAT(step([&] {
                    EXPECT_EQ(vxRowsMoveCopy(report->instance(), {.buffer = RowBuffer::deleted}, report->instance(), 0,
                                             RowBuffer::primary),
                              Status::ok);
                }),
                ElementsAre(StartsWith("INSERT")))
        << "taken back";
    EXPECT_EQ(stored(u"select name from people where id = 1"), "Ann");

    report->set(1, 4, 5.0);
    // The rows of the report vanish, but the change that the update had already collected is still
    // sent. The second update has nothing to do.
    EXPECT_THAT(step([&] { vxResetRows(report->instance()); }), ElementsAre());
    EXPECT_EQ(stored(u"select weight from people where id = 1"), "5");
}

// In an event of the update, the program works in the same transaction as the update. One of its statements fails, or
// it commits, or it rolls back. Only the rollback makes the update fail.
TEST_P(Update, failsIfTheProgramRollsBackMeanwhile) {
    int statement = 0, answer = 0;
    // `meanwhile` runs at the second of three statements, so one row has been sent before.
    // `answer` counts on through all calls: the weights are 1 to 3, 4 to 6, 7 to 9 and 10 to 12.
    // The ones from 7 to 9 are lost in the rollback.
    const auto change = [&](const std::function<void()>& meanwhile) {
        for (const int row : {1, 2, 3}) report->set(row, 4, double(++answer));
        statement = 0;
        report->on(VX_EVENT_SQL_PREVIEW, [&](auto) {
            if (++statement == 2) meanwhile();
            return 0;
        });
        return update();
    };
    // The key 1 is taken, so this INSERT fails. The program catches the error, and the update must
    // still be able to send its remaining statements.
    EXPECT_EQ(change([&] { EXPECT_THROW(run(u"insert into people (id) values (1)"), DatabaseError); }), Status::ok);
    EXPECT_EQ(stored(u"select weight from people order by id"), "1|2|3");
    EXPECT_EQ(change([&] { database->commit(); }), Status::ok);
    EXPECT_EQ(stored(u"select weight from people order by id"), "4|5|6");
    // The second and the third statement could succeed after the rollback, and then only two of
    // three changes would be stored. So the update must notice that its transaction has ended.
    EXPECT_EQ(change([&] { database->rollBack(); }), Status::failed) << "the first one is lost";
    EXPECT_EQ(stored(u"select weight from people order by id"), "4|5|6");
    EXPECT_EQ(change([] {}), Status::ok);
    EXPECT_EQ(stored(u"select weight from people order by id"), "10|11|12");
}

TEST_P(Update, discardsANewRowThatIsDeletedWhileTheUpdateFails) {
    report->insert({4.0, Text(u"Dan"), Value(), Value()});
    report->insert({4.0, Text(u"again"), Value(), Value()});
    report->on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t* arguments) {
        // Row 5 is removed when its INSERT is about to be sent, and this INSERT fails, because row
        // 4 has the same key. As the row was not saved, no DELETE is needed for it, and it must
        // not stay among the deleted ones. The second update then inserts Dan alone.
        if (arguments[4] == 5) report->remove(5);
        return 0;
    });
    EXPECT_EQ(update(), Status::failed);
    EXPECT_EQ(report->rows().count(RowBuffer::deleted), 0);
    EXPECT_EQ(update(), Status::ok);
    EXPECT_EQ(stored(u"select name from people where id = 4"), "Dan");
}

TEST_P(Update, getsTheNumbersThatTheDatabaseAssigns) {
    create(u"remarks", madeNumber() + u", body varchar(20) unique");
    run(u"insert into remarks (body) values ('first')");
    StoredReport remarks(database);
    remarks.select({u"select id, body from remarks"});
    remarks.table().columns.resize(2);
    remarks.table().column(1).isIdentity = true;
    remarks.table().column(2).databaseName = u"remarks.body";
    remarks.table().updateTable = u"remarks";
    startRows(remarks.instance());
    EXPECT_EQ(vxRetrieveRows(remarks.instance()), 1);
    remarks.insert({Value(), Text(u"second")});
    // The body 'first' must be unique, so this row makes the whole update fail after 'second' was
    // inserted. The number that the database gave to 'second' is void then, and the report shows
    // null again. The 99 was entered by the program and stays.
    remarks.insert({99.0, Text(u"first")});
    EXPECT_EQ(vxUpdateData(remarks.instance()), Status::failed);
    EXPECT_EQ(remarks.shown(), "1 first|null second|99 first") << "what was taken back shows no identity";
    remarks.set(3, 2, Text(u"third"));
    EXPECT_EQ(vxUpdateData(remarks.instance()), Status::ok);
    database->commit();
    // Numbers that were used in a failed update may be skipped, so the test compares with the
    // table instead of expecting fixed numbers.
    EXPECT_EQ(remarks.shown(), stored(u"select id, body from remarks order by id"));
    EXPECT_EQ(stored(u"select body from remarks order by id"), "first|second|third");
}

// The key of a new row may be assigned or changed by the database in many ways. The next change must go to this row and
// to no other one.
TEST_P(Update, findsNewRowsByTheKeysFromTheDatabase) {
    struct Made {
        std::vector<const char16_t*> statements;  // create the table `bikes` and whatever assigns its keys
        bool isIdentity = true;
        Value key = {};  // the key that the report sends
    };
    // One list for each database, in the order of the test parameter, which is the index below. In
    // some cases a trigger inserts a further row "more" after "new", so the last number assigned
    // on the connection belongs to the wrong row. In others the key is a uuid or comes from a
    // sequence. Where `isIdentity` is false the report sends a key, but the database stores
    // another form of it, such as "ABC" for "abc".
    const std::vector<Made> all[] = {
        // SQLite
        {{{u"create table bikes (id integer primary key, note varchar(9))",
           u"create trigger more after insert on bikes when new.note = 'new' begin insert into bikes (note) values "
           u"('more'); end"}},
         {{u"create table bikes (id text default (lower(hex(randomblob(8)))) primary key, note varchar(9)) without "
           u"rowid"}}},
        // PostgreSQL
        {{{u"create table bikes (id serial primary key, note varchar(9))",
           u"create or replace function more() returns trigger language plpgsql as $$ begin if new.note = 'new' then "
           u"insert into bikes (note) values ('more'); end if; return new; end $$",
           u"create trigger more after insert on bikes for each row execute function more()"}},
         {{u"create table bikes (id uuid default gen_random_uuid() primary key, note varchar(9))"}},
         {{u"create sequence if not exists numbers",
           u"create table bikes (id int default nextval('numbers') primary key, note varchar(9))"}},
         {{u"create table kept (id serial primary key, note varchar(9))", u"create view bikes as select * from kept"}},
         {{u"create table bikes (id varchar(9) primary key, note varchar(9))",
           u"create or replace function shout() returns trigger language plpgsql as $$ begin new.id = upper(new.id); "
           u"return new; end $$",
           u"create trigger shout before insert on bikes for each row execute function shout()"},
          false,
          Text(u"abc")},
         {{u"create table bikes (id timestamp(0) primary key, note varchar(9))"},
          false,
          VX_DATETIME{900000, 107, 0, 31, 10, 20, 30, 0}}},
        // MariaDB
        {{{u"create or replace sequence numbers start 100",
           u"create table bikes (id int default nextval(numbers) primary key, note varchar(9))"}},
         {{u"create table bikes (id int auto_increment primary key, note varchar(9))"}},
         {{u"create table bikes (id uuid default uuid() primary key, note varchar(9))"}},
         {{u"create table bikes (id varchar(9) collate utf8mb4_bin primary key, note varchar(9))",
           u"create trigger shout before insert on bikes for each row set new.id = upper(new.id)"},
          false,
          Text(u"abc")}}};
    for (const Made& made : all[static_cast<int>(GetParam())]) {
        const std::string what = toUtf8(made.statements.back());
        for (const char16_t* old :
             {u"drop view if exists bikes", u"drop table if exists bikes", u"drop table if exists kept"}) {
            // Each DROP has a transaction of its own, so one that fails does not undo the others.
            try {
                run(old);  // fails if `bikes` is a view instead of a table, or the other way round
            } catch (const DatabaseError&) { database->rollBack(); }
            database->commit();
        }
        create(u"visits", madeNumber() + u", note varchar(9)");
        for (const char16_t* statement : made.statements) run(statement);
        // This row must survive all that follows. A key is written only where the table does not
        // assign one, and in the form that its type needs.
        run(made.isIdentity                          ? u"insert into bikes (note) values ('one')"
            : std::holds_alternative<Text>(made.key) ? u"insert into bikes values ('x', 'one')"
                                                     : u"insert into bikes values ('2001-01-01', 'one')");
        database->commit();
        // The second round goes through the update without the event for each statement. Both ways
        // must find the key.
        for (const bool hears : {true, false}) {
            StoredReport visits(database), bikes(database);
            for (StoredReport* each : {&visits, &bikes}) {
                const Text table = each == &visits ? Text(u"visits") : Text(u"bikes");
                each->select({Text(u"select id, note from " + std::u16string(table.view()))});
                each->table().columns.resize(2);
                // `what` is the last statement of the case. It shows whether the key is a uuid or
                // a text, which the report must hold as text and not as a number.
                const bool isText = std::holds_alternative<Text>(made.key) || what.find("uuid") != what.npos ||
                                    what.find("text") != what.npos;
                const bool isMoment = std::holds_alternative<VX_DATETIME>(made.key);
                if (each == &bikes && isText) each->table().column(1).type = ColumnType::text;
                if (each == &bikes && isMoment) each->table().column(1).type = ColumnType::datetime;
                each->table().column(1).isIdentity = each == &visits || made.isIdentity;
                each->table().column(2).databaseName = u"note";
                each->table().updateTable = table;
                each->table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
                startRows(each->instance());
                if (!hears) notifyState(each->instance()).masks[1] = noPreview;
            }
            // `visits` gets a number on the same connection just before. This number must not be
            // taken for the key of the new row in `bikes`.
            visits.insert({Value(), Text(u"x")});
            ASSERT_EQ(vxUpdateData(visits.instance()), Status::ok) << what;
            bikes.insert({made.key, Text(u"new")});
            // The first round inserts "new" and then sets "second", the next one saves "second"
            // and sets "third", which is saved after the loop. So the row has to be found twice by
            // a key that came from the database, and a third time by the DELETE.
            for (const char16_t* note : {u"second", u"third"}) {
                ASSERT_EQ(vxUpdateData(bikes.instance()), Status::ok)
                    << what << bikes.events.at(bikes.events.size() - 2);
                bikes.set(1, 2, Text(note));
            }
            EXPECT_EQ(vxUpdateData(bikes.instance()), Status::ok) << what << bikes.events.at(bikes.events.size() - 2);
            EXPECT_EQ(ask(u"select count(*) from bikes where note = 'third'"), "1") << what;
            bikes.remove(1);
            EXPECT_EQ(vxUpdateData(bikes.instance()), Status::ok) << what << bikes.events.at(bikes.events.size() - 2);
            EXPECT_EQ(ask(u"select count(*) from bikes where note in ('new', 'second', 'third')"), "0") << what;
            EXPECT_EQ(ask(u"select count(*) from bikes where note = 'one'"), "1") << what;
            database->commit();
        }
    }
}

// If the server refuses a value, the program gets the server's reason and the right row, even if the driver only gives
// a warning.
TEST_P(Update, reportsWhichRowWasRefusedAndWhy) {
    if (isSqlite()) return;  // SQLite accepts any text
    create(u"jobs",
           isMariadb()
               ? u"id integer primary key, what varchar(20), st\u00E5nd enum('new', 'done')"
               : u"id integer primary key, what varchar(20), st\u00E5nd varchar(4) check (st\u00E5nd <> 'don')");
    run(u"insert into jobs values (1, 'a', 'new'), (2, 'b', 'new'), (3, 'c', 'new')");
    database->commit();
    StoredReport jobs(database);
    jobs.select({u"select id, what, st\u00E5nd from jobs order by id"});
    jobs.table().columns.resize(2);
    jobs.addColumn(u"st\u00E5nd", ColumnType::text);
    jobs.table().column(2).databaseName = u"what";
    jobs.table().updateTable = u"jobs";
    startRows(jobs.instance());
    notifyState(jobs.instance()).masks[1] = noPreview;
    const char* const reason = isMariadb() ? "Data truncated for column 'st" : "violates check constraint";
    // Reads the error before anything else is done: `told` refers to an entry of `events`, and the
    // retrieval at the end may add entries and move it. The rollback and the retrieval restore the
    // three rows for the next call.
    const auto refused = [&](int row) {
        EXPECT_EQ(vxUpdateData(jobs.instance()), Status::failed);
        const std::string& told = jobs.events.at(jobs.events.size() - 2);
        EXPECT_THAT(told, HasSubstr(reason));
        EXPECT_THAT(told, HasSubstr("\r\n\r\nNo changes made to database."));  // the message is complete
        EXPECT_TRUE(told.ends_with(" 0 " + std::to_string(row))) << told;
        database->rollBack();
        ASSERT_EQ(vxRetrieveRows(jobs.instance()), 3);
    };
    ASSERT_EQ(vxRetrieveRows(jobs.instance()), 3);
    // The new rows are 4, 5 and 6, and the one with the id 5 gets "don", which the table refuses.
    // Its neighbours are valid, so naming the first or the last row of the update would be wrong.
    for (const double id : {4.0, 5.0, 6.0}) jobs.insert({id, Text(u"wheel"), Text(id == 5 ? u"don" : u"done")});
    refused(5);
    // Rows 1 and 3 change different columns, so their statements differ. The refused one comes
    // first this time.
    jobs.set(1, 3, Text(u"don"));
    jobs.set(3, 2, Text(u"other"));
    refused(1);
}

// Some tables have a row version, which changes with every update of the row. The report reads its new value, so it can
// save the row again. After a change by another user, saving fails.
TEST_P(Update, savesRowsWithAVersionAgain) {
    if (isMariadb()) return;  // MariaDB has no row versions
    create(u"watched", isPostgres() ? u"id integer primary key, name varchar(20)"
                                    : u"id integer primary key, name varchar(20), xmin rowversion default 1");
    // In PostgreSQL every table has the system column `xmin`. SQLite gets a column with this name,
    // and the trigger counts it up. It reacts to changes of `name` alone, so its own UPDATE does
    // not start it again.
    if (!isPostgres())
        run(u"create trigger touch after update of name on watched begin update watched set xmin = xmin + 1 where id = "
            u"new.id; end");
    run(u"insert into watched (id, name) values (1, 'Ann')");
    database->commit();
    StoredReport watched(database);
    watched.select({u"select id, name, xmin from watched"});
    watched.table().columns.resize(2);
    watched.addColumn(u"xmin", ColumnType::timestamp);
    watched.table().updateTable = u"watched";
    watched.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    startRows(watched.instance());
    ASSERT_EQ(vxRetrieveRows(watched.instance()), 1);
    // The second round finds the row only if the report has read the version that the first one
    // caused. PostgreSQL uses the number of the transaction as version, so the commit is needed to
    // get a new one each time.
    for (const char16_t* name : {u"Bea", u"Cleo"}) {
        watched.set(1, 2, Text(name));
        EXPECT_EQ(vxUpdateData(watched.instance()), Status::ok) << watched.events.back();
        database->commit();
    }
    EXPECT_EQ(watched.shown(), stored(u"select id, name, xmin from watched"));
    run(u"update watched set name = 'Dora'");
    watched.set(1, 2, Text(u"Eve"));
    EXPECT_EQ(vxUpdateData(watched.instance()), Status::failed);
}

// The update finds a row by its numbers and times, because they are the same after they were stored and retrieved.
TEST_P(Update, findsRowsByNumbersAndTimesOfManyTypes) {
    create(u"kinds",
           isPostgres()
               ? u"id integer primary key, d decimal(20, 3), r real, u bigint, t time, m timestamp, n double precision"
               : u"id integer primary key, d decimal(20, 3), r real, u bigint, t time, m datetime, n double");
    // The values are chosen to lose digits easily: the decimal has 20 digits, more than a double
    // holds, 0.1 has no exact binary form, 4000000000 exceeds a signed number with 32 bits, and
    // the times have fractions of a second.
    run(u"insert into kinds values (1, 12345678901234567.125, 0.1, 4000000000, '10:20:30.5', '2003-01-31 "
        u"10:20:30.123456', 0.1)");
    database->commit();
    StoredReport kinds(database);
    kinds.select({u"select id, d, r, u, t, m, n from kinds"});
    kinds.table().columns.resize(1);
    kinds.addColumn(u"d", ColumnType::decimal).decimalPlaces = 3;
    kinds.addColumn(u"r", ColumnType::real);
    kinds.addColumn(u"u", ColumnType::unsignedNumber);
    kinds.addColumn(u"t", ColumnType::time);
    kinds.addColumn(u"m", ColumnType::datetime);
    kinds.addColumn(u"n", ColumnType::number);
    kinds.table().updateTable = u"kinds";
    kinds.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    startRows(kinds.instance());
    ASSERT_EQ(vxRetrieveRows(kinds.instance()), 1) << kinds.events.back();
    const std::string before = kinds.shown();
    for (const bool binds : {true, false}) {
        parameters.driverParameters = binds ? u"" : u"Literals=yes";
        const auto other = Database::connect(parameters);
        kinds.state().transaction = other;
        // Each column is set to null, saved, set to its old value and saved again. Each of these
        // updates compares the other columns too, so one value that comes back changed makes it
        // fail at once. In the second round the values are written into the statements, which is
        // another way to lose digits.
        for (int column = 2; column <= 7; ++column) {
            const Value value = kinds.rows().value(1, column);
            kinds.set(1, column, Value());
            EXPECT_EQ(vxUpdateData(kinds.instance()), Status::ok) << column;
            kinds.set(1, column, value);
            EXPECT_EQ(vxUpdateData(kinds.instance()), Status::ok) << column << kinds.events.at(kinds.events.size() - 2);
        }
        other->commit();
        EXPECT_EQ(vxRetrieveRows(kinds.instance()), 1);
        EXPECT_EQ(kinds.shown(), before);
    }
}

// A column may show a rounded value. The update still searches for the exact value in the database. After a changed
// value was saved, the next update searches for the new value.
TEST_P(Update, findsRowsWhoseValuesAreRounded) {
    create(u"sums", u"id integer primary key, d numeric(30, 17), r double precision, name varchar(20), n bigint");
    // The report shows 0.30 for the first decimal and 255.90 for the second, and a condition with
    // these would find nothing. 9007199254740993 is 2^53 + 1, which a double cannot hold: it would
    // become ...992.
    run(u"insert into sums values (1, 0.30000000000000004, 0.123456789012, 'Ann', 9007199254740993)");
    run(u"insert into sums values (2, 255.89999999999998, 5, 'Bob', -12)");
    database->commit();
    StoredReport sums(database);
    sums.select({u"select id, d, r, name, n from sums order by id"});
    sums.table().columns.resize(1);
    sums.addColumn(u"d", ColumnType::decimal).decimalPlaces = 2;
    sums.addColumn(u"r", ColumnType::real);
    sums.addColumn(u"name", ColumnType::text);
    sums.addColumn(u"n", ColumnType::number);
    sums.table().updateTable = u"sums";
    sums.table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    startRows(sums.instance());
    for (const bool binds : {true, false}) {
        parameters.driverParameters = binds ? u"" : u"Literals=yes";
        const auto other = Database::connect(parameters);
        sums.state().transaction = other;
        ASSERT_EQ(vxRetrieveRows(sums.instance()), 2) << sums.events.back();
        EXPECT_TRUE(sums.shown().starts_with("1 0.30 0.1234567")) << sums.shown();
        EXPECT_TRUE(sums.shown().ends_with("|2 255.90 5 Bob -12")) << sums.shown();
        // Changes the same column in both rows and saves them, without a commit. The condition
        // contains all columns, so each call also checks that the report knows the exact values
        // left by the call before.
        const auto change = [&](int column, const Value& value) {
            for (const int row : {1, 2}) sums.set(row, column, value);
            EXPECT_EQ(vxUpdateData(sums.instance()), Status::ok) << column << sums.events.at(sums.events.size() - 2);
        };
        change(4, Text(u"new"));
        change(4, Text(u"newer"));
        ASSERT_EQ(vxReselectRowImpl(sums.instance(), 0), 0);
        change(2, 1.5);
        change(4, Text(u"newest"));
        // Row 1 gets a new key together with its new name. The next change has to find it under
        // 10, with the exact decimals still known.
        sums.set(1, 1, 10.0);
        change(4, Text(u"moved"));
        change(4, Text(u"again"));
        sums.set(2, 1, 20.0);  // this time, the update keeps the marks of the changed rows, and the program clears them
        EXPECT_EQ(vxUpdateData(sums.instance(), {.keepsMarks = true}), Status::ok);
        vxResetUpdateFlags(sums.instance());
        change(4, Text(u"once more"));
        // Takes back the changes of this round, so that the next one retrieves the same two rows.
        other->rollBack();
    }
}

// With `keepsMarks`, the report looks after a successful update as it did before: the deleted row,
// the mark and the original values are still there. The program can thus send everything again if
// its commit fails. `vxResetUpdateFlags` is the second half of this, and without it the next
// update would repeat all statements.
TEST_P(Update, canLeaveSavedRowsMarkedAsChanged) {
    report->set(1, 4, 1.0);
    report->remove(2);
    EXPECT_EQ(update({.keepsMarks = true}), Status::ok);
    EXPECT_EQ(report->rows().count(RowBuffer::deleted), 1);
    EXPECT_TRUE(report->rows().marks(report->row(1)).updated && report->rows().hasOriginals(report->row(1)));
    vxResetUpdateFlags(report->instance());
    EXPECT_EQ(update(), Status::ok);
    EXPECT_THAT(statements(), ElementsAre());
    // Without a table, the update fails before its start event, so the program is notified of
    // nothing.
    report->table().updateTable = {};
    EXPECT_EQ(update(), Status::failed);
    EXPECT_TRUE(report->events.empty());
}

TEST_P(Update, failsIfTheProgramDestroysTheReport) {
    for (const VX_EVENT event :
         {VX_EVENT_UPDATE_START, VX_EVENT_SQL_PREVIEW, VX_EVENT_UPDATE_END, VX_EVENT_DATABASE_ERROR}) {
        StoredReport closing(database);
        vxRetrieveRows(closing.instance());
        closing.set(1, 2, Text(u"lost"));
        // The key 2 belongs to Bob, so the INSERT fails and causes the error event. For the other
        // events the key 5 is free, and the update would succeed if the report were not closed.
        closing.insert({event == VX_EVENT_DATABASE_ERROR ? 2.0 : 5.0, Text(u"lost"), Value(), Value()});
        closing.on(event, [&](auto) {
            closing.close();
            return 0;
        });
        // Closing the report makes the update fail even in its last event, when all statements
        // have been sent. Nothing has been committed, so the rollback removes them.
        EXPECT_EQ(vxUpdateData(closing.instance()), Status::failed) << event;
        database->rollBack();
        EXPECT_EQ(stored(u"select count(*) from people where name = 'lost'"), "0");
    }
}

// The report has a connection of its own, so the update also commits. If the process is killed before the commit,
// nothing is saved. The last event comes after the commit, so everything is saved by then.
TEST_P(Update, aKilledProcessLeavesNoHalfUpdate) {
    report.reset();
    // The child process saves three rows and kills itself at the event with the given number.
    // SIGKILL lets it neither roll back nor close its connection, so the database has to clean up
    // alone.
    const auto updateUntil = [&](VX_EVENT event, int number) {
        const pid_t child = fork();
        if (child == 0) {
            StoredReport dying(nullptr);
            dying.state().parameters = completed(parameters);
            vxRetrieveRows(dying.instance());
            for (const int row : {1, 2, 3}) dying.set(row, 2, Text(u"new"));
            int count = 0;
            dying.on(event, [&](auto) {
                if (++count == number) kill(getpid(), SIGKILL);
                return 0;
            });
            std::ignore = vxUpdateData(dying.instance());
            // Reached only if the event did not come often enough. The child then ends without a
            // signal, and the check of `WIFSIGNALED` fails. `_exit` keeps it from running the rest
            // of the tests or the cleanup of the parent process.
            _exit(1);
        }
        int status = 0;
        waitpid(child, &status, 0);
        EXPECT_TRUE(WIFSIGNALED(status));
        return stored(u"select count(*) from people where name = 'new'");
    };
    // The connection is closed before the first fork, because two processes cannot share one. The
    // child makes its own from `parameters`.
    database->disconnect();
    for (const int statement : {1, 2, 3}) EXPECT_EQ(updateUntil(VX_EVENT_SQL_PREVIEW, statement), "0");
    EXPECT_EQ(updateUntil(VX_EVENT_UPDATE_END, 1), "3");
}

TEST_P(Update, canCallProcedures) {
    const auto method = [](const char16_t* name, std::vector<MethodArgument> arguments) {
        return std::make_unique<UpdateMethod>(
            UpdateMethod{UpdateMethod::Type::storedProcedure, name, std::move(arguments)});
    };
    using Source = MethodArgument::Source;
    using Direction = MethodArgument::Direction;
    // `id` sends the key as it was retrieved, so the procedure would find the row even if its key
    // had changed. `name` goes both ways: it sends "anna" and receives what the procedure makes of
    // it.
    const MethodArgument id{.name = u"id", .source = Source::column, .column = 1, .originalValue = true},
        name{.name = u"name", .source = Source::column, .direction = Direction::inOut, .column = 2};
    report->table().updateTable = u"Stored Procedure";
    report->table().updateMethod = method(u"rename", {id, name});
    report->set(1, 2, Text(u"anna"));
    if (isSqlite()) {
        EXPECT_EQ(update(), Status::failed);
        EXPECT_THAT(report->events.at(2), HasSubstr("SQLite has no stored procedures."));
        return;
    }
    // Both procedures change the first letter to a capital, so "anna" is returned and stored as
    // "Anna". The report must show the returned value, not the one it sent.
    run(isPostgres() ? u"create or replace procedure rename(which integer, inout called varchar) language sql as "
                       u"$$ update people set name = initcap(called) where id = which returning name $$"
                     : u"create or replace procedure `rename`(which integer, inout called varchar(50)) begin "
                       u"set called = concat(upper(left(called, 1)), substr(called, 2)); "
                       u"update people set name = called where id = which; end");
    EXPECT_EQ(update(), Status::ok) << report->events.at(2);
    EXPECT_THAT(statements(), ElementsAre("execute rename "));
    EXPECT_EQ(report->rows().text(1, 2), u"Anna");
    EXPECT_EQ(stored(u"select name from people where id = 1"), "Anna");
    // The report has a procedure for changed rows but none for deleted ones. The error is the
    // second event, directly after the start, so no statement was sent for the row.
    report->remove(1);
    EXPECT_EQ(update(), Status::failed);
    EXPECT_THAT(report->events.at(1), StartsWith("1536 -5 'No DELETE criterion has been specified for Orvex'"));
}

// If saving fails, messages don't show the numbers of password fields. The database writes a number with a decimal
// point, and the region may write it with a comma.
TEST(HiddenValues, areFoundInEveryRegion) {
    StoredReport report(nullptr);
    VX_INSTANCE& instance = report.instance();
    auto field = std::make_unique<VX_GOB_COLUMN>();
    field->column = 4;
    // Column 4 is the weight, and its field is a password, so the weight of each row is what must
    // be hidden.
    as<EditField>(field->edit)->password = true;
    instance.detail.objects.push_back(std::move(field));
    report.insert({1.0, Text(u"Ann"), Value(), 2222.5});
    report.insert({2.0, Text(u"Bob"), Value(), 12345678901.0});
    for (const char* region : {"de_DE.UTF-8", "C.UTF-8"}) {
        // The settings are read again after the change, so the new region takes effect. In the
        // German one the report itself would write 2222,5, while the text of the database has
        // 2222.5.
        setenv("LC_ALL", region, 1);
        useSettings(u"");
        const HiddenValues ofAnn(instance, {RowBuffer::primary, 1}), ofBob(instance, {RowBuffer::primary, 2});
        EXPECT_EQ(ofAnn.without(Text(u"set weight = 2222.5")), u"set weight = ***") << region;
        EXPECT_EQ(ofAnn.without(DatabaseError(1, u"2222.5 is too much")).text(), u"*** is too much") << region;
        // The database may write a large number with an exponent. 1.2345678901e+10 is 12345678901,
        // so both forms of the number must be recognized.
        EXPECT_EQ(ofBob.without(Text(u"set weight = 1.2345678901e+10")), u"set weight = ***") << region;
    }
}
