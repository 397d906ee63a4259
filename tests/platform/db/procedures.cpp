// Procedures that bring rows and write meanwhile, such as one that marks what it brings.
#include "tests/platform/db/databases.h"

using RowsOfProcedures = DatabaseTest;

namespace {

int readAll(DatabaseRequest& request) {
    int count = 0;
    for (RowBlock rows; request.fetch(rows, 1); ++count) {}
    return count;
}

}  // namespace

ON_ALL_DATABASES(RowsOfProcedures);

// What such a procedure writes is there for others behind its last row, once and whole.
TEST_P(RowsOfProcedures, areWorkOfTheirOwn) {
    if (isSqlite()) return;
    create(u"bills", u"id integer primary key, printed integer");
    const std::u16string mark = u"update bills set printed = printed + 1";
    if (isPostgres()) {
        run(u"create or replace function mark(fails int) returns setof int language plpgsql as $$ begin " + mark +
            u"; if fails = 1 then raise 'closed'; end if; return query select id from bills; end $$");
    } else {
        run(u"create or replace procedure mark(fails int) begin " + mark +
            u"; if fails = 1 then signal sqlstate '45000' set message_text = 'closed'; end if; select id from bills; "
            u"if fails = 2 then signal sqlstate '45000' set message_text = 'closed'; end if; end");
    }
    run(u"insert into bills values (1, 0), (2, 0), (3, 0)");
    database->commit();
    const std::shared_ptr<Database> other = Database::connect(parameters);
    const auto marks = [&] { return askOn(*other, u"select min(printed) from bills"); };
    const auto read = [&](const char16_t* call) {
        DatabaseRequest request(*database);
        request.executeProcedure(call);
        return readAll(request);
    };

    EXPECT_EQ(read(u"execute mark 0"), 3);
    EXPECT_EQ(marks(), "1");
    EXPECT_THROW(read(u"execute mark 1"), DatabaseError);
    if (isMariadb()) {
        EXPECT_THROW(read(u"execute mark 2"), DatabaseError) << "behind its rows";
        run(u"create or replace function give_number() returns int begin update bills set printed = 9; return 1; end");
        run(u"create or replace procedure refuse() begin set @a = give_number(); signal sqlstate '45000'; end");
        database->commit();
        EXPECT_THROW(read(u"execute refuse"), DatabaseError) << "behind a function that writes";
    }
    EXPECT_EQ(marks(), "1");

    DatabaseRequest request(*database);
    RowBlock rows;
    request.executeProcedure(u"execute mark 0");
    request.describe();
    request.cancel();
    EXPECT_EQ(marks(), "1") << "nobody wanted its rows";
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    request.cancel();
    EXPECT_EQ(marks(), "2") << "somebody has seen enough";
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    request.pause();
    EXPECT_EQ(marks(), "3") << "the others may come much later";
    EXPECT_EQ(readAll(request), 2);

    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    database->rollBack();
    EXPECT_EQ(readAll(request), 2);
    EXPECT_EQ(marks(), "3") << "somebody said so";

    // Changes of others end it as well, and begin work that it has no part in.
    request.executeProcedure(u"execute mark 0");
    ASSERT_TRUE(request.fetch(rows, 1));
    EXPECT_EQ(ask(u"select count(*) from bills"), "3");
    run(u"insert into bills values (4, 9)");
    EXPECT_EQ(marks(), "4");
    EXPECT_EQ(readAll(request), 2);
    EXPECT_EQ(read(u"execute mark 0"), 4);
    database->rollBack();
    EXPECT_EQ(marks() + askOn(*other, u"select count(*) from bills"), "43") << "it was part of other work";
}

// One that locks rows does so for the changes that follow. One that only reads sees each time what is there.
TEST_P(RowsOfProcedures, keepTheirLocksForWhoeverChangesThem) {
    if (isSqlite()) return;
    create(u"bills", u"id integer primary key, printed integer");
    run(u"insert into bills values (1, 0)");
    for (const auto& [name, select] : {std::pair(u"take", u"select printed from bills where id = 1 for update"),
                                       std::pair(u"look", u"select printed from bills")}) {
        const std::u16string begin =
            u"create or replace " + std::u16string(isPostgres() ? u"function " : u"procedure ");
        run(begin + name + (isPostgres() ? u"() returns setof int language sql as $$ " : u"() ") + select +
            (isPostgres() ? u" $$" : u""));
    }
    database->commit();
    const std::shared_ptr<Database> other = Database::connect(parameters);
    const auto freeRow = [&] {
        const std::string row = askOn(*other, u"select id from bills where id = 1 for update skip locked");
        other->rollBack();
        return row;
    };
    const auto printed = [&](const char16_t* call) {
        DatabaseRequest request(*database);
        request.executeProcedure(call);
        RowBlock rows;
        const std::string value = request.fetch(rows) ? shown(rows.value(0, 0)) : "no row";
        return request.fetch(rows) ? "several rows" : value;
    };

    EXPECT_EQ(printed(u"execute look"), "0");
    EXPECT_EQ(freeRow(), "1");
    EXPECT_EQ(printed(u"execute take"), "0");
    EXPECT_EQ(freeRow(), "no row");
    run(u"update bills set printed = 5");
    EXPECT_EQ(freeRow(), "no row");
    database->commit();
    EXPECT_EQ(freeRow(), "1");
    DatabaseRequest change(*other);
    change.prepare(u"update bills set printed = 6");
    change.execute();
    other->commit();
    EXPECT_EQ(printed(u"execute look"), "6");
}
