// Procedures that return rows and also change data, such as one that marks the rows it returns.
#include "tests/platform/db/databases.h"

using RowsOfProcedures = DatabaseTest;

namespace {

// Fetches with a limit of one row, so the number of successful fetches is the number of rows. An
// error that the server raises behind the last row also leaves here as an exception, because the
// loop asks once more after that row.
int readAll(DatabaseRequest& request) {
    int count = 0;
    for (RowBlock rows; request.fetch(rows, 1); ++count) {}
    return count;
}

}  // namespace

ON_ALL_DATABASES(RowsOfProcedures);

// The changes of a procedure are committed after its last row, unless the transaction has begun before the call. If the
// procedure fails, none of its changes are stored.
TEST_P(RowsOfProcedures, lastRowCommitsTheChanges) {
    // SQLite has no stored procedures, so the test ends here for it.
    if (isSqlite()) return;
    create(u"bills", u"id integer primary key, printed integer");
    const std::u16string mark = u"update bills set printed = printed + 1";
    if (isPostgres()) {
        run(u"create or replace function mark(fails int) returns setof int language plpgsql as $$ begin " + mark +
            u"; if fails = 1 then raise 'closed'; end if; return query select id from bills; end $$");
    } else {
        // With 2 the procedure fails after its select, so the rows come first and the error
        // follows them. The PostgreSQL function has no such case.
        run(u"create or replace procedure mark(fails int) begin " + mark +
            u"; if fails = 1 then signal sqlstate '45000' set message_text = 'closed'; end if; select id from bills; "
            u"if fails = 2 then signal sqlstate '45000' set message_text = 'closed'; end if; end");
    }
    run(u"insert into bills values (1, 0), (2, 0), (3, 0)");
    database->commit();
    const std::shared_ptr<Database> other = Database::connect(parameters);
    // Asks through the second connection, which sees committed changes only. The minimum rises by
    // one when a call has marked all rows and its changes were committed.
    const auto marks = [&] { return askOn(*other, u"select min(printed) from bills"); };
    const auto read = [&](const char16_t* call) {
        DatabaseRequest request(*database);
        request.executeProcedure(call);
        return readAll(request);
    };

    EXPECT_EQ(read(u"execute mark 0"), 3);
    EXPECT_EQ(marks(), "1");
    EXPECT_THROW(read(u"execute mark 1"), DatabaseError);
    if (isMariadb()) { EXPECT_THROW(read(u"execute mark 2"), DatabaseError) << "behind its rows"; }
    // The failed calls had already raised `printed` to 2 when they raised their errors, so a 1
    // here proves that their changes were taken back.
    EXPECT_EQ(marks(), "1");

    DatabaseRequest request(*database);
    RowBlock rows;
    request.executeProcedure(u"execute mark 0");
    request.describe();
    // Cancelling before the first fetch drops the changes, while cancelling after one row stores
    // them: the minimum stays 1 here and becomes 2 below.
    request.cancel();
    EXPECT_EQ(marks(), "1") << "nobody wanted its rows";
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    request.cancel();
    EXPECT_EQ(marks(), "2") << "somebody has seen enough";
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    // Pausing commits at once, yet the two rows that were not fetched can still be read.
    request.pause();
    EXPECT_EQ(marks(), "3") << "the others may come much later";
    EXPECT_EQ(readAll(request), 2);

    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    // An explicit rollback undoes the marks, so the minimum stays 3, but the two remaining rows
    // are still delivered.
    database->rollBack();
    EXPECT_EQ(readAll(request), 2);
    EXPECT_EQ(marks(), "3") << "somebody said so";

    // A change by another statement commits the changes of the procedure, and begins a new transaction.
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    EXPECT_EQ(ask(u"select count(*) from bills"), "3");
    run(u"insert into bills values (4, 9)");
    EXPECT_EQ(marks(), "4");
    EXPECT_EQ(readAll(request), 2);
    // The insert above has begun a transaction, so this call joins it and reading its last row
    // commits nothing. The rollback removes both the new row and the marks, which leaves a minimum
    // of 4 and 3 rows: "43".
    EXPECT_EQ(read(u"execute mark 0"), 4);
    database->rollBack();
    EXPECT_EQ(marks() + askOn(*other, u"select count(*) from bills"), "43") << "it was part of other work";

    // A failing call inside a transaction takes back its own changes and leaves the earlier insert
    // alone. The commit then stores the fourth row: minimum 4, count 4.
    run(u"insert into bills values (4, 9)");
    EXPECT_THROW(read(u"execute mark 1"), DatabaseError);
    if (isMariadb()) { EXPECT_THROW(read(u"execute mark 2"), DatabaseError); }
    database->commit();
    EXPECT_EQ(marks() + askOn(*other, u"select count(*) from bills"), "44") << "other work goes on without it";

    if (!isMariadb()) return;
    // This handler rolls back the whole transaction, including the row inserted before the call.
    // The commit has to fail, because otherwise the caller would believe that row 5 was stored.
    run(u"create or replace procedure mark(fails int) begin declare exit handler for sqlexception begin rollback; "
        u"resignal; end; signal sqlstate '45000' set message_text = 'closed'; end");
    run(u"insert into bills values (5, 9)");
    EXPECT_THROW(read(u"execute mark 1"), DatabaseError);
    EXPECT_THROW(database->commit(), DatabaseError) << "it took back all of it";
    database->rollBack();
}
