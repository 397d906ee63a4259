// Requests to databases: transactions, rows that are fetched later, batches, large objects and failures. The types of
// values are tested in values.cpp.
#include "platform/db/odbc/connection_text.h"
#include "platform/tables/table_file.h"
#include "platform/values/date_time.h"
#include "platform/values/decimal.h"
#include "tests/platform/db/databases.h"
#include "tests/spoken_language.h"

#include <gmock/gmock.h>

#include <fstream>
#include <thread>

using Requests = DatabaseTest;

namespace {

// Whole numbers travel as double too; the type beside the value tells them apart from other
// numbers.
DatabaseParameter whole(double value) { return {DatabaseType::wholeNumber, value}; }
DatabaseParameter text(const char16_t* value) { return {DatabaseType::text, Text(value)}; }

// Turns the outcome of an action into a text, so that tests can compare success and failure in the
// same way. It catches DatabaseError and checks that its code is not 0; other exceptions pass
// through to the caller.
template <class Action>
std::string failureOf(Action action) {
    try {
        action();
    } catch (const DatabaseError& error) {
        EXPECT_NE(error.code(), 0);
        return error.what();
    }
    return "no failure";
}

// Reads the remaining rows in blocks and adds up their sizes. Each block must respect the limit:
// 4980 rows with a limit of 7 arrive in at least 712 blocks. Rows that were fetched before the
// call are not counted.
int countRows(DatabaseRequest& request, int limit = 1000) {
    int count = 0;
    for (RowBlock rows; request.fetch(rows, limit); count += rows.rowCount()) EXPECT_LE(rows.rowCount(), limit);
    return count;
}

}  // namespace

// compute() adds up hundreds of millions of numbers. The callbacks end it early, so the test never waits for the sum.
TEST_P(Requests, programGoesOnWhileADatabaseComputes) {
    create(u"work", u"id integer primary key");
    DatabaseRequest slow(*database);
    const auto compute = [&] {
        slow.prepare(endless(u"sum(i)"));
        slow.execute();
    };
    int asked = 0;
    // The callback runs inside execute(). Another statement on the same connection must be refused
    // as busy at this moment, so its insert is not carried out and the table is still empty
    // afterwards.
    slow.setWaitCallback([&] {
        EXPECT_TRUE(database->isComputing());
        EXPECT_NE(failureOf([&] { run(u"insert into work values (1)"); }).find("busy"), std::string::npos);
        slow.cancel();  // closes the statement later, when the driver no longer uses it
        // The result would allow two more calls. That `asked` stays 1 shows that cancel() alone
        // has ended the statement.
        return ++asked < 3;
    });
    compute();
    EXPECT_EQ(asked, 1);
    // A cancelled statement behaves like one without rows; neither execute() nor fetch() throws.
    EXPECT_EQ(countRows(slow), 0);
    EXPECT_EQ(ask(u"select count(*) from work"), "0") << "the database is free again";

    // If nothing was changed, rolling back does not end the running select. Programs may roll back at such a moment,
    // for example after an invalid input.
    bool isRolledBack = false;
    slow.setWaitCallback([&] {
        database->rollBack();
        // Records that the callback was called at all, and returns true to let the select go on.
        // Without this record, a select that finishes too quickly would pass unnoticed.
        return isRolledBack = true;
    });
    // This select must run long enough for the callback to be called, but has to end by itself
    // with one row. MariaDB sleeps for 0.3 seconds, and the others count to 900000.
    slow.prepare(isMariadb() ? u"select sum(seq) + sleep(0.3) from seq_1_to_9"
                             : u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 900000) "
                               u"select sum(i) from n");
    slow.execute();
    EXPECT_EQ(countRows(slow), 1);
    EXPECT_TRUE(isRolledBack);

    // Now the transaction holds a change. The same rollback from the callback therefore has to
    // stop the endless select as well, and the count of 0 shows that the insert was undone.
    run(u"insert into work values (1)");
    slow.setWaitCallback([&] {
        database->rollBack();  // ends the running statement, and then the transaction
        return true;
    });
    compute();
    EXPECT_EQ(ask(u"select count(*) from work"), "0");

    // An exception from the callback has to reach the caller of execute() with its own type, not
    // wrapped in a DatabaseError.
    slow.setWaitCallback([&]() -> bool { throw std::out_of_range("leaves through the database"); });
    EXPECT_THROW(compute(), std::out_of_range);
    // Disconnecting from the callback makes execute() return without an exception. The closed
    // connection is reported by the next attempt to read rows.
    slow.setWaitCallback([&] {
        database->disconnect();
        return true;
    });
    compute();
    EXPECT_NE(failureOf([&] { countRows(slow); }).find("closed"), std::string::npos);
}

// After the first rows, the database takes long to find more. The callback is called during this time. If it returns
// false, no more rows arrive.
TEST_P(Requests, programGoesOnWhileRowsArriveSlowly) {
    if (isMariadb()) return;  // MariaDB sends all rows at once
    DatabaseRequest slow(*database);
    bool isWanted = true;
    slow.setWaitCallback([&] { return isWanted; });
    // Both selects give their first rows quickly and then keep the reader waiting: PostgreSQL
    // sleeps 1000 seconds at row 1010, and SQLite finds rows 1 and 2 and then has to count beyond
    // 900000000.
    slow.prepare(isPostgres()
                     ? u"select i, pg_sleep(case when i > 1009 then 1000 else 0 end)::text from "
                       u"generate_series(1, 1010) i"
                     : u"with recursive n(i) as (select 1 union all select i + 1 from n) select i from n where "
                       u"i < 3 or i > 900000000");
    slow.execute();
    RowBlock rows;
    ASSERT_TRUE(slow.fetch(rows, 1));
    // The callback reads this variable by reference, so from here on the next wait ends the
    // select. If it did not, reading the rest would take far longer than a test may.
    isWanted = false;
    EXPECT_LT(countRows(slow), 1010);
    // The abandoned select must not keep the connection busy.
    EXPECT_EQ(ask(u"select 1"), "1");
}

// These selects are correct, but computing their rows fails.
TEST_P(Requests, succeedAfterAFailedSelect) {
    create(u"work", u"id integer primary key");
    run(u"insert into work values (1), (2), (3)");
    database->commit();
    // With the ids 1, 2 and 3, the divisors are -2, -1 and 0, so PostgreSQL fails at the third
    // row. The other databases fail because the smallest 64-bit number has no positive counterpart
    // of the same size.
    const std::u16string_view wrong =
        isPostgres() ? u"select 1 / (id - 3) from work" : u"select abs(-9223372036854775808)";
    EXPECT_NE(failureOf([&] { ask(wrong); }), "no failure");
    // After an error, PostgreSQL refuses further statements until the transaction or a savepoint
    // is rolled back. The caller has done neither, and the next select must work all the same.
    EXPECT_EQ(ask(u"select count(*) from work"), "3");
}

// PostgreSQL reads the rows of several selects in one transaction. If one of the selects is cancelled, the transaction
// ends, and rows of the other selects can be missing. Reading these selects must fail if rows are missing.
TEST_P(Requests, reportMissingRows) {
    if (!isPostgres()) return;
    parameters.driverParameters = u"Fetch=100";  // the number of rows that arrive together
    const std::shared_ptr<Database> other = Database::connect(parameters);
    // `rows` is what the select produces, `seen` what is read before the transaction ends, and
    // `came` what has been delivered in the end. Rows arrive in hundreds: after 12 of 150 rows,
    // 100 are here and 50 are lost. Reading row 101 brings the second block, so nothing is lost.
    // After 250 of 5000, three blocks make 300.
    const struct {
        int rows, seen, came;
        bool isCut;
    } cases[] = {{0, 0, 0, false},      {30, 12, 30, false},    {150, 12, 100, true},
                 {150, 100, 100, true}, {150, 101, 150, false}, {5000, 250, 300, true}};
    std::vector<DatabaseRequest> lists;
    for (const auto& each : cases) {
        lists.emplace_back(*other).prepare(u"select repeat('Plum', 50) from generate_series(1, " +
                                           other->literal({DatabaseType::wholeNumber, double(each.rows)}) + u")");
        lists.back().execute();
        RowBlock rows;
        // A fetch may return fewer rows than it was asked for, so this repeats until `seen` rows
        // are read. With 0 the select is executed but not fetched from.
        for (int left = each.seen; left > 0; left -= rows.rowCount()) ASSERT_TRUE(lists.back().fetch(rows, left));
    }
    DatabaseRequest slow(*other);
    // Refusing to wait cancels the long select at its first callback. That ends the transaction in
    // which the selects of `lists` are still open.
    slow.setWaitCallback([] { return false; });
    slow.prepare(u"select pg_sleep(1000)::text");
    slow.execute();
    for (std::size_t i = 0; i < lists.size(); ++i) {
        // Counting starts with the rows read earlier and goes on inside the action, so rows that
        // arrive before the exception are included in the comparison with `came`.
        int count = cases[i].seen;
        const std::string failure = failureOf([&] {
            for (RowBlock rows; lists[i].fetch(rows);) count += rows.rowCount();
        });
        EXPECT_EQ(failure.starts_with("Some rows are missing"), cases[i].isCut) << i << failure;
        EXPECT_EQ(count, cases[i].came) << i;
    }

    // The driver fetches a little more than 1000 rows at a time. So all rows have arrived before another select fails.
    DatabaseRequest thousand(*database);
    thousand.prepare(u"select g from generate_series(1, 1000) g");
    thousand.execute();
    // The failing select ends the transaction, but the rows of `thousand` are already in memory
    // and all of them can still be read.
    EXPECT_NE(failureOf([&] { ask(u"select 1 / 0"); }), "no failure");
    EXPECT_EQ(countRows(thousand), 1000);

    // Before a change, PostgreSQL computes the remaining rows of open selects. If this computation fails, rows are
    // missing, and reading the select must fail.
    DatabaseRequest list(*other), change(*other);
    // Row 250 divides by zero. Twelve rows are read and a hundred have arrived, so the error is
    // still ahead when the table is created. The change itself must succeed, and the error belongs
    // to whoever reads `list` further.
    list.prepare(u"select 1 / (250 - g) from generate_series(1, 300) g");
    list.execute();
    RowBlock rows;
    ASSERT_TRUE(list.fetch(rows, 12));
    change.prepare(u"create temporary table work (id integer)");
    change.execute();
    EXPECT_THAT(failureOf([&] {
                    while (list.fetch(rows)) {}
                }),
                testing::StartsWith("Some rows are missing"));
}

// A change first reads the remaining rows of paused selects. If computing these rows fails, only reading them fails.
TEST_P(Requests, keepOtherWorkIfRemainingRowsFail) {
    if (!isPostgres()) return;
    create(u"work", u"id integer primary key");
    run(u"insert into work values (1)");
    DatabaseRequest list(*database);
    RowBlock rows;
    // The division by zero waits at row 2500, far behind the 12 rows that are read before the
    // pause.
    list.prepare(u"select 1 / (2500 - g) from generate_series(1, 3000) g");
    list.execute();
    ASSERT_TRUE(list.fetch(rows, 12));
    list.pause();
    // This insert meets the error of the paused select while the remaining rows are read. It must
    // neither fail nor lose the earlier insert, so two rows are stored. The reader of `list` later
    // gets the message of the server itself.
    run(u"insert into work values (2)");
    database->commit();
    EXPECT_EQ(ask(u"select count(*) from work"), "2");
    EXPECT_THAT(failureOf([&] { countRows(list); }), testing::HasSubstr("division by zero"));
}

// Follows one connection through commits, rollbacks, failed statements and savepoints, while a
// second connection counts what has really been stored. The steps build on each other: each count
// depends on the rows that the steps before it have left.
TEST_P(Requests, changesAreInvisibleToOtherConnectionsUntilTheCommit) {
    create(u"work", u"id integer primary key, name varchar(20)");
    const std::shared_ptr<Database> other = Database::connect(parameters);
    const auto seenByOthers = [&] {
        DatabaseRequest request(*other);
        request.prepare(u"select id from work");
        request.execute();
        return countRows(request);
    };

    run(u"insert into work values (1, 'Plum')");
    EXPECT_EQ(seenByOthers(), 0);
    database->rollBack();
    run(u"insert into work values (1, 'Plum')");
    // Both failures happen inside the open transaction: a duplicate key, and a read from a table
    // that does not exist. On PostgreSQL, either would spoil the transaction if it were not
    // protected by a savepoint.
    EXPECT_NE(failureOf([&] { run(u"insert into work values (1, 'Pear')"); }), "no failure");
    EXPECT_NE(failureOf([&] { database->readLargeObject({u"nothing", u"photo", u"id = 1", {}}); }), "no failure");
    database->commit();  // the failed statements have not undone the first one
    EXPECT_EQ(seenByOthers(), 1);
    {
        Savepoint savepoint(*database);
        DatabaseRequest covered(*database);
        // `covered` relies on the savepoint of the caller, so its failure leaves the PostgreSQL
        // transaction unusable until the caller rolls back. PostgreSQL would answer a commit in
        // this state by rolling back without an error, so commit() itself has to report the
        // failure.
        covered.useSavepoint(savepoint);
        run(u"insert into work values (5, 'Fig')");
        covered.prepare(u"insert into work values (1, 'Pear')");
        EXPECT_NE(failureOf([&] { covered.execute(); }), "no failure");
        if (isPostgres()) {
            EXPECT_NE(failureOf([&] { database->commit(); }), "no failure") << "it would be rolled back";
        }
        // Rolls back the whole transaction while the savepoint object still exists; its destructor
        // runs afterwards and has to cope with that. The row 5 is gone, and the second connection
        // still sees one row.
        database->rollBack();
    }
    EXPECT_EQ(seenByOthers(), 1);
    {
        Savepoint kept(*database);
        run(u"insert into work values (2, 'Apple')");
        // Without keep(), the end of the scope takes the changes back. So 'Apple' stays, while the
        // deletion and 'Fig' in the next block are undone. Together with 'Plum' this makes two
        // rows.
        kept.keep();
    }
    {
        Savepoint dropped(*database);
        run(u"delete from work");
        run(u"insert into work values (3, 'Fig')");
    }
    database->commit();
    EXPECT_EQ(ask(u"select count(*) from work"), "2");
    // This deletion is never committed. Disconnecting discards it, so the other connection still
    // counts two rows.
    run(u"delete from work");
    database->disconnect();
    EXPECT_EQ(seenByOthers(), 2);
    EXPECT_EQ(failureOf([&] { database->commit(); }), "The connection to the database is closed.");
}

// Several requests share one connection and have unread rows while other statements, commits and
// rollbacks happen. Each request must still deliver exactly the rows of its own select, as they
// were when it was executed.
TEST_P(Requests, remainingRowsCanBeReadAfterOtherStatements) {
    create(u"many", u"id integer, name varchar(20)");
    DatabaseRequest insert(*database);
    insert.prepare(u"insert into many values (?, ?)");
    // For i = 0, 7, 14 and so on the remainder is 0 and the name is null, so the batch mixes texts
    // and nulls in the same parameter.
    for (int i = 0; i < 5000; ++i) insert.add(std::vector{whole(i), i % 7 ? text(u"Plum") : DatabaseParameter()});
    // flush() returns one count for each added set of values, here 5000 times 1.
    EXPECT_EQ(insert.flush(), std::vector<std::int64_t>(5000, 1));
    database->commit();

    // Reads 20 of the 5000 rows, which leaves 4980 for later.
    const auto readFirst = [&](DatabaseRequest& request) {
        RowBlock rows;
        request.prepare(u"select id, name from many order by id");
        request.execute();
        EXPECT_TRUE(request.fetch(rows, 20));
        EXPECT_EQ(rows.rowCount(), 20);
    };
    DatabaseRequest first(*database), second(*database), cancelled(*database), closed(*database);
    readFirst(first);
    readFirst(second);
    first.pause();
    second.pause();
    {
        // Both requests are paused, so another program can change the rows.
        const std::shared_ptr<Database> other = Database::connect(parameters);
        DatabaseRequest request(*other);
        request.prepare(u"delete from many where id = 4999");
        request.execute();
        EXPECT_EQ(request.rowsMatched(), 1);
        other->commit();
    }
    run(u"insert into many values (5000, 'Fig')");
    database->commit();
    // The row 4999 has been deleted and the row 5000 added since the select began. The number is
    // still 4980, because neither change may show up in a select that is already running.
    EXPECT_EQ(countRows(first, 7), 4980);
    // A rollback has to leave the unread rows of `second` alone, just as the commit did.
    run(u"insert into many values (5001, 'Fig')");
    database->rollBack();
    EXPECT_EQ(countRows(second), 4980);

    DatabaseRequest writing(*database);
    // The statement changes data and returns rows at the same time. It deletes the ids 0 to 99; 20
    // are read before the commit, and the other 80 must still be readable after it.
    writing.prepare(u"delete from many where id < 100 returning id");
    writing.execute();
    RowBlock rows;
    ASSERT_TRUE(writing.fetch(rows, 20));
    database->commit();
    EXPECT_EQ(countRows(writing), 80);

    readFirst(cancelled);
    // After cancel() there are simply no more rows. After a disconnect, however, reading must
    // fail, because a quiet end would make an incomplete list look complete.
    cancelled.cancel();
    EXPECT_EQ(countRows(cancelled), 0);
    readFirst(closed);
    database->disconnect();
    EXPECT_EQ(failureOf([&] { countRows(closed); }), "The connection to the database is closed.");
}

TEST_P(Requests, pausedSelectsKeepTheirRowsAndLetOtherConnectionsCommit) {
    create(u"sorted", u"name varchar(20), amount integer");
    // With this index a database can find the names in order without sorting them first. A renamed
    // row then moves within the index, possibly to a place that the running select has not reached
    // yet.
    run(u"create index by_name on sorted (name)");
    for (const char16_t* name : {u"A", u"B", u"C", u"D"})
        run(u"insert into sorted values ('" + std::u16string(name) + u"', 1)");
    database->commit();
    DatabaseRequest request(*database);
    RowBlock rows;
    request.prepare(u"select name from sorted order by name");
    request.execute();
    EXPECT_TRUE(request.fetch(rows, 1));
    request.pause();
    // The row 'A' has been read already. If the select saw the changes, it would deliver this row
    // again as 'Z' and skip 'C'. The expected "BCD" shows that it keeps to the state at its start.
    run(u"update sorted set name = 'Z' where name = 'A'");
    run(u"delete from sorted where name = 'C'");
    database->commit();
    std::string found;
    while (request.fetch(rows, 2))
        for (int row = 0; row < rows.rowCount(); ++row) found += shown(rows.value(0, row));
    EXPECT_EQ(found, "BCD");

    // Executes the prepared select again. The table now holds B, D and Z, so two rows are left
    // after the first one.
    request.execute();
    EXPECT_TRUE(request.fetch(rows, 1));
    // If pause() returns true, readAhead() is repeated until it has nothing more to do. On SQLite,
    // an unfinished select can hold a lock that keeps other connections from committing, and the
    // thread below would then be stuck or fail.
    if (request.pause())
        while (request.readAhead()) {}
    std::thread([&] {  // another thread, because a commit in this one would first read the remaining rows
        const std::shared_ptr<Database> other = Database::connect(parameters);
        DatabaseRequest change(*other);
        change.prepare(u"update sorted set amount = 2");
        change.execute();
        other->commit();
    })
        .join();
    EXPECT_EQ(countRows(request), 2);
}

// The counts come back in the order in which the values were added, with 0 for a statement that
// matched nothing: 'Plum' is found once, 'Fig' never and 'Pear' twice.
TEST_P(Requests, returnHowManyRowsEachStatementOfABatchMatched) {
    create(u"batch", u"id integer primary key, name varchar(20)");
    run(u"insert into batch values (1, 'Plum'), (2, 'Pear'), (3, 'Pear')");
    DatabaseRequest request(*database);
    request.prepare(u"delete from batch where name = ?");
    for (const char16_t* name : {u"Plum", u"Fig", u"Pear"}) request.add(std::vector{text(name)});
    EXPECT_EQ(request.flush(), (std::vector<std::int64_t>{1, 0, 2}));

    request.prepare(u"insert into batch values (?, ?)");
    // Adds the same key three times, so the second row violates the primary key in the middle of
    // the batch. The batch must report this, whether the error appears while adding or while
    // flushing.
    const auto addTwice = [&] {
        for (int i = 0; i < 3; ++i) request.add(std::vector{whole(7), text(u"Plum")});
        request.flush();
    };
    EXPECT_NE(failureOf(addTwice), "no failure");
}

// Checks what describeFully() says about real columns and about a computed one. The declarations
// differ between the databases, for example bytea and blob, but the types reported for them have
// to be the same.
TEST_P(Requests, describeTheColumnsOfAStatement) {
    create(u"described", madeNumber() + u", name varchar(40) not null, price decimal(10,2), born date, photo " +
                             (isPostgres() ? u"bytea, seen timestamp" : u"blob, seen datetime") +
                             u", weight double precision");
    run(u"insert into described (name, price) values ('Plum', 2.5)");
    DatabaseRequest request(*database);
    request.prepare(u"select d.*, price * 2 as twice from described d");
    const std::vector<ResultColumn> columns = request.describeFully();
    // A length is expected for texts and a scale for decimals; elsewhere both are 0. The key
    // column counts as nullable except on PostgreSQL.
    const struct {
        const char16_t* name;
        DatabaseType type;
        int length, scale;
        bool isIdentity, isNullable;
    } expected[] = {
        {u"id", DatabaseType::wholeNumber, 0, 0, true, !isPostgres()},
        {u"name", DatabaseType::text, 40, 0, false, false},
        {u"price", DatabaseType::decimal, 0, 2, false, true},
        {u"born", DatabaseType::date, 0, 0, false, true},
        {u"photo", DatabaseType::blob, 0, 0, false, true},
        {u"seen", DatabaseType::datetime, 0, 0, false, true},
        {u"weight", DatabaseType::number, 0, 0, false, true},
    };
    ASSERT_EQ(columns.size(), std::size(expected) + 1);
    for (std::size_t i = 0; i < std::size(expected); ++i) {
        const std::string name = toUtf8(expected[i].name);
        EXPECT_EQ(columns[i].name, expected[i].name);
        EXPECT_EQ(columns[i].table, u"described") << name;
        EXPECT_EQ(columns[i].type, expected[i].type) << name;
        EXPECT_EQ(columns[i].length, expected[i].length) << name;
        EXPECT_EQ(columns[i].scale, expected[i].scale) << name;
        EXPECT_EQ(columns[i].isIdentity, expected[i].isIdentity) << name;
        EXPECT_EQ(columns[i].isNullable, expected[i].isNullable) << name;
    }
    EXPECT_EQ(columns.back().name, u"twice");
    // The exact type of a computed column depends on the database. It is enough that its values
    // can be fetched as numbers.
    EXPECT_TRUE(canFetchAs(columns.back().type, DatabaseType::number));
    EXPECT_EQ(columns[2].digits, 10);
    EXPECT_EQ(database->primaryKey(u"described"), std::vector<Text>{u"id"});
    EXPECT_TRUE(database->hasTable(u"described"));
    // In a LIKE pattern an underscore stands for any one character, so "_escribed" would match the
    // table "described" if the name were used as a pattern.
    EXPECT_FALSE(database->hasTable(u"_escribed"));

    run(u"insert into described (name) values ('Nut')");
    // The row without a price sorts first, since false comes before true. The first result is
    // therefore null and tells nothing about the type; the 5 of the second row does.
    request.prepare(u"select price * 2 from described order by price is not null");
    EXPECT_TRUE(canFetchAs(request.describeFully().front().type, DatabaseType::number)) << "a later row has one";
}

// Uses names with blanks, which are valid only in quotes. The new row is asked not just for its
// key but also for an ordinary column.
TEST_P(Requests, returnTheKeyOfANewRow) {
    const std::u16string orders = database->quotedName(u"Odd orders");
    create(orders, madeNumber(database->quotedName(u"Order id")) + u", name varchar(20)");
    run(u"insert into " + orders + u" (name) values ('Plum')");
    DatabaseRequest request(*database);
    // The table is named here without quotes, but its columns are given with them. The types are
    // in the same order as the columns, and so are the returned values.
    const NewRowColumns made = {u"Odd orders",
                                {database->quotedName(u"Order id"), u"name"},
                                {{DatabaseType::wholeNumber}, {DatabaseType::text}},
                                0};
    // The first row was inserted without asking for its key and has taken the number 1. The
    // semicolon at the end of the statement must not keep the values from coming back.
    for (const std::string number : {"2", "3"}) {
        const auto values = request.insert(u"insert into " + orders + u" (name) values (?);",
                                           std::vector<DatabaseParameter>{{DatabaseType::text, Text(u"Pear")}}, made);
        ASSERT_EQ(values.size(), 2u);
        EXPECT_EQ(shown(values[0]) + shown(values[1]), number + "Pear");
    }
}

TEST_P(Requests, readAndWriteLargeObjects) {
    // The test needs three million bytes. A plain blob of MariaDB ends at 65535, hence the
    // longblob.
    create(u"objects", std::u16string(u"id integer primary key, photo ") + (isPostgres()  ? u"bytea"
                                                                            : isMariadb() ? u"longblob"
                                                                                          : u"blob"));
    run(u"insert into objects (id) values (1)");
    std::vector<std::uint8_t> bytes(3'000'001);
    // Without the second term the pattern would repeat every 256 bytes, and a block that is lost,
    // doubled or swapped could go unnoticed. With it, byte 0 is 0 and byte 256 is 1.
    for (std::size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<std::uint8_t>(i * 7 + i / 256);
    const DatabaseParameter first = whole(1), second = whole(2);
    // The place refers to `first` by its address, so this variable has to live as long as the
    // place is used.
    const Database::LargeObject place{u"objects", u"photo", u"id = ?", {&first, 1}};
    const Database::LargeObject nowhere{u"objects", u"photo", u"id = ?", {&second, 1}};

    // Null and empty are different: null gives no value, and an object of zero bytes gives an
    // empty vector. A row that does not exist also reads as no value, but writing to it returns
    // false.
    EXPECT_EQ(database->readLargeObject(place), std::nullopt);
    EXPECT_TRUE(database->writeLargeObject(place, bytes));
    EXPECT_EQ(database->readLargeObject(place), bytes);
    EXPECT_TRUE(database->writeLargeObject(place, {}));
    EXPECT_EQ(database->readLargeObject(place), std::vector<std::uint8_t>());
    EXPECT_FALSE(database->writeLargeObject(nowhere, bytes));
    EXPECT_EQ(database->readLargeObject(nowhere), std::nullopt);
}

// Rows that were saved as an SQL file can be inserted into their table again. This includes boolean columns, which
// contain numbers in reports.
TEST_P(Requests, runSqlFilesWithSavedRows) {
    create(u"paid", u"id integer primary key, settled boolean, amount decimal(9, 2), share double precision, day date");
    const std::string path = testing::TempDir() + "paid.sql";
    // The declaration tells whether the column `settled` takes numbers. The file needs this,
    // because PostgreSQL does not accept the number 1 for a boolean column.
    const std::vector<DeclaredColumn> declared = database->tableColumns(u"paid");
    ASSERT_EQ(declared.size(), 5u);
    const auto saved = createTable(
        TableFormat::sql,
        {.path = path,
         .columns = {{u"id", DatabaseType::wholeNumber},
                     {.name = u"settled", .type = DatabaseType::wholeNumber, .takesNumbers = declared[1].takesNumbers},
                     {u"amount", DatabaseType::decimal},
                     {u"share", DatabaseType::number},
                     {u"day", DatabaseType::date}},
         .rowCount = 1,
         .name = u"paid",
         .database = database.get()});
    // The values stand in the order of the columns above; the second 1.0 is the boolean as a
    // report holds it.
    const DatabaseValue row[] = {1.0, 1.0, *parseDecimal("-1.50", 2), 0.25, *makeDate(2025, 3, 9)};
    ASSERT_TRUE(saved->add(row) && saved->finish());
    std::ifstream file(path);
    // Runs each line as a statement of its own, cut at its first semicolon. This works because
    // none of the saved values contains a semicolon or a line break.
    for (std::string line; std::getline(file, line);) run(wideText(line.substr(0, line.find(';'))));
    database->commit();
    EXPECT_EQ(ask(u"select count(*) from paid where settled and amount = -1.5 and share = 0.25 and day = '2025-03-09'"),
              "1");
}

// Fetching must fail with a clear message instead of rounding or cutting a value. The big number
// is 2^53 + 1, the first whole number that a double cannot hold exactly.
TEST_P(Requests, refuseToReadValuesAsATypeThatCannotHoldThem) {
    create(u"odd", u"big bigint, half double precision, word varchar(20)");
    run(u"insert into odd values (9007199254740993, 2.5, '2023-02-30')");
    const auto fetchAs = [&](const char16_t* column, ResultBinding binding) {
        return failureOf([&] {
            DatabaseRequest request(*database);
            request.prepare(u"select " + std::u16string(column) + u" from odd");
            request.bindResults({binding});
            request.execute();
            RowBlock rows;
            request.fetch(rows);
        });
    };
    EXPECT_EQ(fetchAs(u"half", {DatabaseType::wholeNumber}),
              R"(Column "half" holds "2.5", which is not a whole number of 32 bits.)");
    EXPECT_NE(fetchAs(u"big", {DatabaseType::wholeNumber}), "no failure");
    EXPECT_NE(fetchAs(u"big", {DatabaseType::unsignedNumber}), "no failure");
    // As a key, the number would no longer find its row once it is rounded to 9007199254740992, so
    // it is refused. As an ordinary number, in the next check, the same rounding is accepted.
    EXPECT_NE(fetchAs(u"big", {.type = DatabaseType::number, .isKey = true}), "no failure");
    EXPECT_EQ(fetchAs(u"big", {DatabaseType::number}), "no failure");
    EXPECT_EQ(fetchAs(u"word", {DatabaseType::date}), R"(Column "word" holds "2023-02-30", which is not a date.)");
    EXPECT_EQ(fetchAs(u"word", {DatabaseType::number}), R"(Column "word" holds "2023-02-30", which is not a number.)");

    // Some databases would cut off this text at the zero character.
    const DatabaseParameter cut{DatabaseType::text, Text(std::u16string(u"a\0b", 3))};
    // The text can reach the database in two ways, as a bound parameter and as a literal within
    // the SQL. Both have to behave alike; for the literal, the list of parameters stays empty.
    for (const bool binds : {true, false}) {
        const std::u16string value = binds ? u"?" : database->literal(cut);
        const std::vector<DatabaseParameter> values(binds ? 1 : 0, cut);
        EXPECT_EQ(failureOf([&] { run(u"insert into odd (word) values (" + value + u")", values); }),
                  isSqlite() ? "no failure" : "A text with a zero character can't be sent to this database.");
    }
}

TEST_P(Requests, callProcedures) {
    EXPECT_EQ(database->hasProcedures(), !isSqlite());
    if (isSqlite()) return;
    run(isPostgres() ? u"create or replace function first_rows(n int) returns table(id int, name text) language sql as "
                       u"$$ select g, 'row ' || g from generate_series(1, n) g $$"
                     : u"create or replace procedure first_rows(n int) "
                       u"select seq, concat('row ', seq) from seq_1_to_10 where seq <= n");
    run(isPostgres() ? u"create or replace procedure add_up(a int, inout b numeric, inout who varchar) language "
                       u"plpgsql as $$ begin b := a + b; who := 'by ' || who; end $$"
                     : u"create or replace procedure add_up(a int, inout b decimal(10, 1), inout who varchar(20)) "
                       u"begin set b = a + b; set who = concat('by ', who); end");
    database->commit();

    RowBlock rows;
    // Both ways of writing a call have to work. Columns and rows count from 0, so text(1, 2) is
    // the name in the third row.
    for (const char16_t* call : {u"execute first_rows 3", u"1 first_rows(3)"}) {
        DatabaseRequest request(*database);
        request.executeProcedure(call);
        ASSERT_TRUE(request.fetch(rows));
        EXPECT_EQ(rows.rowCount(), 3);
        EXPECT_EQ(rows.text(1, 2), u"row 3");
    }
    std::vector<ProcedureArgument> arguments(3);
    // The cast assigns just the type and value that an argument has in common with a plain
    // parameter; the other fields of the argument stay as they are.
    static_cast<DatabaseParameter&>(arguments[0]) = whole(2);
    static_cast<DatabaseParameter&>(arguments[1]) = {DatabaseType::number, 2.5};
    static_cast<DatabaseParameter&>(arguments[2]) = text(u"Plum");
    arguments[1].isOutput = arguments[2].isOutput = true;
    // The outputs replace the values in `arguments`: 2 + 2.5 gives 4.5, and 'Plum' becomes 'by
    // Plum'.
    EXPECT_EQ(DatabaseRequest(*database).callProcedure(u"add_up", arguments), 1);
    EXPECT_EQ(shown(arguments[1].value) + shown(arguments[2].value), "4.5by Plum");
    // German writes a decimal comma, which must not disturb the numbers on their way to the server
    // and back. The outputs of the first call are the inputs of this one, hence 2 + 4.5 = 6.5 and
    // a second 'by '.
    const SpeaksGerman german;
    EXPECT_EQ(DatabaseRequest(*database).callProcedure(u"add_up", arguments), 1);
    EXPECT_EQ(shown(arguments[1].value) + shown(arguments[2].value), "6.5by by Plum");

    run(isPostgres() ? u"create or replace procedure fill_up(inout code char(5)) language plpgsql as $$ begin code := "
                       u"'AB'::char(5); end $$"
                     : u"create or replace procedure fill_up(inout code char(5)) begin set code = 'AB'; end");
    // A char(5) is filled up with blanks on PostgreSQL, so 'AB' could come back with three of
    // them.
    std::vector<ProcedureArgument> code(1);
    static_cast<DatabaseParameter&>(code[0]) = text(u"x");
    code[0].isOutput = true;
    DatabaseRequest(*database).callProcedure(u"fill_up", code);
    EXPECT_EQ(shown(code[0].value), "AB") << "without the blanks that nobody wrote";
    if (!isPostgres()) return;
    const std::u16string id = u"123e4567-e89b-12d3-a456-42665544abcd";
    run(u"create or replace procedure make_key(inout id uuid) language plpgsql as $$ begin id := '" + id +
        u"'; end $$");
    // The input is null here, so the text can come from the procedure only.
    static_cast<DatabaseParameter&>(code[0]) = {};
    DatabaseRequest(*database).callProcedure(u"make_key", code);
    EXPECT_EQ(shown(code[0].value), toUtf8(id)) << "as the server writes it";
}

// An output parameter can be null, whatever its value was before.
TEST_P(Requests, getNullsFromProcedures) {
    if (isSqlite()) return;
    run(isPostgres()
            ? u"create or replace procedure forget(inout a numeric, inout b varchar, inout c varchar) language "
              u"plpgsql as $$ begin a := null; if b <> 'stays' then b := null; end if; c := ''; end $$"
            : u"create or replace procedure forget(inout a decimal(9, 2), inout b varchar(20), inout c "
              u"varchar(20)) begin set a = null; if b <> 'stays' then set b = null; end if; set c = ''; end");
    database->commit();
    // The same text goes into `b` and `c`. The procedure always sets `c` to an empty text, which
    // is why nothing follows the last blank. In the last case `b` is null, and comparing null with
    // 'stays' is not true, so `b` simply remains null.
    const struct {
        DatabaseValue number;
        DatabaseParameter text;
        const char* after;
    } cases[] = {{2.5, text(u"Plum"), "null null "},
                 {{}, text(u"stays"), "null stays "},
                 {2.5, text(u""), "null null "},
                 {{}, {DatabaseType::text, {}}, "null null "}};
    for (const auto& [number, name, after] : cases) {
        std::vector<ProcedureArgument> arguments(3);
        static_cast<DatabaseParameter&>(arguments[0]) = {DatabaseType::decimal, number};
        static_cast<DatabaseParameter&>(arguments[1]) = name;
        static_cast<DatabaseParameter&>(arguments[2]) = name;
        for (ProcedureArgument& argument : arguments) argument.isOutput = true;
        DatabaseRequest(*database).callProcedure(u"forget", arguments);
        EXPECT_EQ(shown(arguments[0].value) + " " + shown(arguments[1].value) + " " + shown(arguments[2].value), after);
    }
}

// Some options of a data source are bits of one number. Connecting sets the bit with the value 2, and must keep the
// other bits.
TEST(Databases, keepTheOptionsOfTheirDataSource) {
    const char* const before = std::getenv("ODBCINI");
    const std::string file = testing::TempDir() + "odbc" + std::to_string(getpid()) + ".ini";
    // The first source has the option 65536 and the second has none. Adding the bit 2 gives 65538
    // and 2.
    std::ofstream(file) << "[options]\nDriver=Nothing\nOption=65536\n[none]\nDriver=Nothing\n";
    setenv("ODBCINI", file.c_str(), 1);
    const auto textFor = [](const char16_t* server, const char16_t* more = u"") {
        return toUtf8(connectionText({.vendor = u"ODBC", .server = server, .driverParameters = more}));
    };
    EXPECT_THAT(textFor(u"options"), testing::HasSubstr(";OPTION=65538;"));
    EXPECT_THAT(textFor(u"DSN=options;UID=bob"), testing::HasSubstr(";OPTION=65538;"));
    // An option among the parameters of the connection takes the place of the one in the data
    // source: 8 + 2 = 10, without the 65536.
    EXPECT_THAT(textFor(u"options", u"OPTION=8"), testing::HasSubstr(";OPTION=10"));
    EXPECT_THAT(textFor(u"none"), testing::HasSubstr(";OPTION=2;"));
    // The text ends with the value 1 for this setting, even if the caller has asked for 0.
    EXPECT_THAT(textFor(u"none", u"ByteaAsLongVarBinary=0"), testing::EndsWith(";ByteaAsLongVarBinary=1"));
    // The variable belongs to the whole process, and later tests connect through ODBC, too. It
    // must be removed again if it was not set before, as an empty value would not mean the same.
    before ? setenv("ODBCINI", before, 1) : unsetenv("ODBCINI");
    std::filesystem::remove(file);
}

TEST_P(Requests, sendPasswordsUnchangedAndHideThemInErrors) {
    if (isSqlite()) return;  // an SQLite file has no password
    // Semicolons, braces and equals signs have a meaning in a connection text, the quote has one
    // in SQL, and the last letter is outside ASCII. If one of them were not escaped or converted
    // properly, the login would fail.
    const Text password = u"a;b}c{ d=e'f\u00e9";
    // Users belong to the server and not to the database of this test program, so one may be left
    // from an earlier run.
    run(isPostgres() ? u"drop role if exists careful" : u"drop user if exists careful");
    run((isPostgres() ? u"create role careful login password " : u"create user careful identified by ") +
        database->literal({DatabaseType::text, password}));
    if (isMariadb()) run(u"grant select on *.* to careful");
    database->commit();
    parameters.loginId = u"careful";
    parameters.loginPassword = password;
    EXPECT_EQ(failureOf([&] { Database::connect(parameters); }), "no failure");
    parameters.loginPassword = u"Plum";
    const std::string failure = failureOf([&] { Database::connect(parameters); });
    // The server itself must have refused the login. Another failure, such as a malformed
    // connection text, would not show whether the password is kept out of the message.
    EXPECT_NE(failure.find(isPostgres() ? "password authentication failed" : "Access denied"), std::string::npos)
        << failure;
    EXPECT_EQ(failure.find("Plum"), std::string::npos) << failure;
}

TEST_P(Requests, failIfTheConnectionIsLostWhileRowsArrive) {
    if (!isPostgres()) return;
    DatabaseRequest request(*database);
    // Each row also carries the process number of its connection, which the second connection
    // needs to end it. There are far more rows than arrive together, so the server is still needed
    // for the rest.
    request.prepare(u"select g, pg_backend_pid() from generate_series(1, 100000) g");
    request.execute();
    RowBlock rows;
    ASSERT_TRUE(request.fetch(rows));
    const std::shared_ptr<Database> other = Database::connect(parameters);
    DatabaseRequest end(*other);
    end.prepare(u"select pg_terminate_backend(" + database->literal({DatabaseType::wholeNumber, rows.value(1, 0)}) +
                u")");
    end.execute();
    // Reading must fail here, because a normal end would pass off the rows so far as the complete
    // result.
    EXPECT_NE(failureOf([&] { countRows(request); }), "no failure");
    EXPECT_NE(failureOf([&] { run(u"select 1"); }), "no failure");
    database->disconnect();
}
// Runs the tests above once for each kind of database. The tests of the suite Databases take no
// parameter; those that need a connection open it themselves, so they do not depend on a started
// server.
ON_ALL_DATABASES(Requests);

// SQLite's ODBC driver accepts RETURNING, but then returns no columns. So the key of a new row must be found in another
// way.
TEST(Databases, returnTheKeyOfANewSqliteRowThroughOdbc) {
    const std::string file = testing::TempDir() + "number" + std::to_string(getpid()) + ".db";
    const std::shared_ptr<Database> database =
        Database::connect({.vendor = u"ODBC", .server = wideText("DRIVER=SQLite3;DATABASE=" + file)});
    DatabaseRequest request(*database);
    request.prepare(u"create table orders (id integer primary key, name varchar(20))");
    request.execute();
    // Inserts twice, because a fixed or outdated number could be right by chance the first time.
    for (const char* number : {"1", "2"})
        EXPECT_EQ(shown(request
                            .insert(u"insert into orders (name) values ('Plum')", {},
                                    {u"orders", {u"id"}, {{DatabaseType::wholeNumber}}, 0})
                            .front()),
                  number);
    std::filesystem::remove(file);
}

// SQLite's ODBC driver loses the remaining rows of a select when a transaction begins. These rows must be read before
// the transaction.
TEST(Databases, keepReadingSqliteRowsThroughOdbc) {
    const std::string file = testing::TempDir() + "lists" + std::to_string(getpid()) + ".db";
    const std::shared_ptr<Database> database =
        Database::connect({.vendor = u"ODBC", .server = wideText("DRIVER=SQLite3;DATABASE=" + file)});
    DatabaseRequest change(*database), list(*database), another(*database);
    change.prepare(u"create table orders (id integer primary key)");
    change.execute();
    database->commit();
    // The first list is read while no transaction is open, so the insert after it begins one and
    // would lose the other 2988 of its 3000 rows. The second list starts inside that transaction.
    for (DatabaseRequest* read : {&list, &another}) {
        read->prepare(
            u"with recursive n(i) as (select 1 union all select i + 1 from n where i < 3000) select i from n");
        read->execute();
        RowBlock rows;
        ASSERT_TRUE(read->fetch(rows, 12));
        change.prepare(u"insert into orders default values");
        change.execute();
    }
    EXPECT_EQ(countRows(list), 2988);
    EXPECT_EQ(countRows(another), 2988) << "within work that had begun";
    std::filesystem::remove(file);
}

// SQLite only checks foreign keys if it is told to. If other rows refer to a row, it must not be deleted. But if a
// foreign key refers to a column that is not a key, SQLite would refuse every deletion, so nothing is checked.
TEST(Databases, checkForeignKeysInSqlite) {
    const std::string file = testing::TempDir() + "references" + std::to_string(getpid()) + ".db";
    for (const bool isSound : {true, false}) {
        // Both ways to connect share one file within a round, so the second finds the tables of
        // the first. The next round needs new tables, because the declaration of the key differs.
        std::filesystem::remove(file);
        for (const ConnectParameters& parameters :
             {ConnectParameters{.vendor = u"SQLite", .database = wideText(file)},
              ConnectParameters{.vendor = u"ODBC", .server = wideText("DRIVER=SQLite3;DATABASE=" + file)}}) {
            const std::shared_ptr<Database> database = Database::connect(parameters);
            const auto run = [&](const std::u16string& sql) {
                DatabaseRequest request(*database);
                request.prepare(sql);
                request.execute();
            };
            // A reference that names no column means the primary key of the other table. Without
            // one, the reference leads nowhere, and SQLite reports a mismatch when a row of
            // `customers` is deleted while keys are checked.
            run(std::u16string(u"create table if not exists customers (id integer") +
                (isSound ? u" primary key)" : u")"));
            run(u"create table if not exists orders (customer integer references customers)");
            database->commit();
            // The tables are committed before this connection is opened, so it meets them, sound
            // or not, from its start.
            const std::shared_ptr<Database> again = Database::connect(parameters);
            DatabaseRequest fill(*again);
            fill.prepare(u"insert into customers values (1)");
            fill.execute();
            fill.prepare(u"insert into orders values (1)");
            fill.execute();
            fill.prepare(u"delete from customers");
            const auto removeAll = [&] {
                fill.execute();
                // Foreign keys are checked at the commit. Until then, the deleted row could be inserted again.
                again->commit();
            };
            // With a sound key the removal must fail, and without one it must succeed. The
            // comparison covers both.
            EXPECT_EQ(failureOf(removeAll) == "no failure", !isSound) << toUtf8(parameters.vendor);
            // Takes back the inserted rows after a failed commit. Otherwise the customer 1 could
            // still be pending when the second way to connect inserts the same key into the same
            // file.
            again->rollBack();
        }
    }
    std::filesystem::remove(file);
}

// The driver returns dates as values, which can differ from the stored texts. A later change needs the stored text to
// find the row, so this text must be returned, too.
TEST(Databases, returnTheOriginalTextOfDates) {
    const std::string file = testing::TempDir() + "moments" + std::to_string(getpid()) + ".db";
    std::filesystem::remove(file);
    const auto database = Database::connect({.vendor = u"ODBC", .server = wideText("DRIVER=SQLite3;DATABASE=" + file)});
    DatabaseRequest request(*database);
    // The third statement adds a second row with the same moment, but written with seconds and 200
    // decimal places: 16 + 4 + 200 = 220 characters. Such a long text has to come back complete.
    for (const char16_t* sql : {u"create table visits (at datetime, day date)",
                                u"insert into visits values ('2007-01-31T10:20', '2007-01-31')",
                                u"insert into visits select at || ':00.' || printf('%0200d', 0), day from visits"}) {
        request.prepare(sql);
        request.execute();
    }
    request.prepare(u"select at, day from visits");
    // isRounded asks for the stored text wherever the value differs from it.
    request.bindResults(
        {{.type = DatabaseType::datetime, .isRounded = true}, {.type = DatabaseType::date, .isRounded = true}});
    request.execute();
    RowBlock rows;
    ASSERT_TRUE(request.fetch(rows));
    ASSERT_EQ(rows.rowCount(), 2);
    for (const int row : {0, 1})
        EXPECT_EQ(shown(rows.value(0, row)) + shown(rows.value(1, row)), "2007-01-31 10:20:002007-01-31");
    // Two texts are returned for four values: the moments were stored with a T and in other
    // lengths, while the days are stored just as their values are written.
    ASSERT_EQ(rows.unrounded.size(), 2u);
    EXPECT_EQ(shown(rows.unrounded.front().value), "2007-01-31T10:20");
    EXPECT_EQ(shown(rows.unrounded.back().value), "2007-01-31T10:20:00." + std::string(200, '0'));
    std::filesystem::remove(file);
}

TEST(Databases, sayWhyTheyCannotBeOpened) {
    const std::string file = testing::TempDir() + "no-database.db";
    // The file has contents that are not a database. An empty file would not do, since SQLite
    // takes it for a new database.
    std::ofstream(file) << std::string(5000, 'x');
    const struct {
        ConnectParameters parameters;
        const char* failure;
    } cases[] = {
        {{.vendor = u"SQLite", .database = wideText(file)}, "file is not a database"},
        {{.vendor = u"SQLite", .database = u"/nowhere/at/all.db"}, "unable to open database file"},
        {{.vendor = u"SQLite"}, "No database file is named."},
        {{.vendor = u"Paper"}, "\"Paper\" is not a known kind of database"},
        {{.vendor = u"ODBC", .server = u"nowhere"}, "Data source name not found"},
        {{.vendor = u"ODBC",
          .loginPassword = u"se};cret",
          .server = u"DRIVER={PostgreSQL Unicode};SERVERNAME={/nowhere/se}};cret}"},
         "/nowhere/***"},
    };
    // Connecting itself has to fail, not the first statement later. In the last case the password
    // also appears within the server text, with its brace doubled, and the message must show
    // asterisks in its place.
    for (const auto& [parameters, failure] : cases) {
        try {
            Database::connect(parameters);
            ADD_FAILURE() << failure;
        } catch (const DatabaseError& error) {
            EXPECT_NE(error.code(), 0);
            EXPECT_NE(std::string(error.what()).find(failure), std::string::npos) << error.what();
        }
    }
    std::filesystem::remove(file);
}
