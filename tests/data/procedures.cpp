// Rows that are saved by stored procedures. Some procedures also return rows or end the transaction, and some save only
// a part of the rows.
#include "tests/data/stored_report.h"

#include <gmock/gmock.h>

#include <thread>

using testing::HasSubstr;

namespace {

class Procedures : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (!database) return;
        report = std::make_unique<StoredReport>(database);
        using Source = MethodArgument::Source;
        report->table().updateMethod = std::make_unique<UpdateMethod>(
            UpdateMethod{UpdateMethod::Type::storedProcedure,
                         u"save_name",
                         {{.name = u"i", .source = Source::column, .column = 1, .originalValue = true},
                          {.name = u"n", .source = Source::column, .column = 2}}});
    }
    void TearDown() override {
        report.reset();
        StoredRows::TearDown();
    }
    std::string names() { return stored(u"select name from people order by id"); }

    std::unique_ptr<StoredReport> report;
};

}  // namespace

ON_ALL_DATABASES(Procedures);

// The user changes the names of Ann and Bob. Bob's row is saved second.
TEST_P(Procedures, saveEachRowOnceOrReportAFailure) {
    const struct {
        Kind kind;
        const char16_t* procedure;
        const char *failure, *names;  // `failure` is null if everything is saved
        bool givesNameBack = false;
    } cases[] = {
        {Kind::mariadb, u"update people set name = n where id = i", nullptr, "Anna|Bobby|Cid"},
        {Kind::mariadb, u"select 'saved'; update people set name = n where id = i", nullptr, "Anna|Bobby|Cid"},
        {Kind::mariadb, u"update people set name = n where id = i; select 'twice' from people where id < 0", nullptr,
         "Anna|Bobby|Cid"},
        {Kind::mariadb, u"update people set name = n where id = i; select 'twice' from people where id < 0; set n = n",
         nullptr, "Anna|Bobby|Cid", true},
        {Kind::mariadb, u"select 'saved'; update people set name = n where id = i and name = 'Ann'",
         "Row changed between retrieve and update.\r\n\r\nNo changes", "Ann|Bob|Cid"},
        {Kind::mariadb,
         u"update people set name = n where id = i; select 'saved'; if i = 2 then signal sqlstate '45000' set "
         u"message_text = 'closed'; end if",
         "closed\r\n\r\nNo changes", "Ann|Bob|Cid"},
        {Kind::mariadb, u"start transaction; update people set name = n where id = i; commit", nullptr,
         "Anna|Bobby|Cid"},
        {Kind::mariadb,
         u"declare exit handler for sqlexception begin rollback; resignal; end; start transaction; update people set "
         u"name = n where id = i; if i = 2 then signal sqlstate '45000' set message_text = 'closed'; end if; commit",
         "closed\r\n\r\nSome changes were saved all the same", "Anna|Bob|Cid"},
        {Kind::mariadb,
         u"declare exit handler for sqlexception begin rollback; resignal; end; start transaction; update people set "
         u"name = n where id = i; signal sqlstate '45000' set message_text = 'closed'",
         "closed\r\n\r\nNo changes", "Ann|Bob|Cid"},
        {Kind::mariadb,
         u"declare exit handler for sqlexception rollback; update people set name = n where id = i; if i = 2 then "
         u"signal sqlstate '45000'; end if",
         "No changes", "Ann|Bob|Cid"},
        {Kind::postgres, u"returns void language sql as $$ update people set name = n where id = i $$", nullptr,
         "Anna|Bobby|Cid"},
        {Kind::postgres,
         u"returns setof int language plpgsql as $$ begin update people set name = n where id = i; return; end $$",
         nullptr, "Anna|Bobby|Cid"},
        {Kind::postgres,
         u"returns setof int language sql as $$ update people set name = n where id = i and name = 'Ann' returning id "
         u"$$",
         "Row changed between retrieve and update.\r\n\r\nNo changes", "Ann|Bob|Cid"},
        {Kind::postgres,
         u"returns setof int language sql as $$ update people set name = n where id = i and name = 'Bob' returning id "
         u"$$",
         "Row changed between retrieve and update.\r\n\r\nNo changes", "Ann|Bob|Cid"},
    };
    for (const auto& [kind, procedure, failure, names, givesNameBack] : cases) {
        if (kind != GetParam()) continue;
        SCOPED_TRACE(toUtf8(procedure));
        run(u"update people set name = case id when 1 then 'Ann' when 2 then 'Bob' else 'Cid' end");
        if (isPostgres()) run(u"drop function if exists save_name");
        const std::u16string direction = givesNameBack ? u"inout " : u"";
        run(isPostgres() ? u"create function save_name(i int, n varchar) " + std::u16string(procedure)
                         : u"create or replace procedure save_name(i int, " + direction + u"n varchar(50)) begin " +
                               std::u16string(procedure) + u"; end");
        report->table().updateMethod->arguments.back().direction =
            givesNameBack ? MethodArgument::Direction::inOut : MethodArgument::Direction::in;
        database->commit();
        vxRetrieveRows(report->instance());
        report->events.clear();
        report->set(1, 2, Text(u"Anna"));
        report->set(2, 2, Text(u"Bobby"));
        EXPECT_EQ(vxUpdateData(report->instance()), failure ? Status::failed : Status::ok);
        std::string told;
        for (const std::string& event : report->events)
            if (event.starts_with("1536")) told += event;
        EXPECT_THAT(told, HasSubstr(failure ? failure : ""));
        EXPECT_EQ(told.empty(), !failure) << told;
        failure ? database->rollBack() : database->commit();
        EXPECT_EQ(this->names(), names);
        EXPECT_EQ(report->rows().marks(report->row(1)).modified, failure != nullptr);
    }
}

// RowSet::unrounded() can also return an older value that a web page has shown. The procedure must not save it again.
TEST_P(Procedures, getTheCurrentValuesOfTheReport) {
    if (!isMariadb()) return;
    run(u"create or replace procedure save_name(i int, n varchar(50), w double) update people set name = n, weight = w "
        u"where id = i");
    report->table().updateMethod->arguments.push_back(
        {.name = u"w", .source = MethodArgument::Source::column, .column = 4});
    vxRetrieveRows(report->instance());
    report->set(1, 2, Text(u"Anna"));
    report->rows().setUnrounded(report->row(1), 4, 59.0);
    EXPECT_EQ(vxUpdateData(report->instance()), Status::ok);
    database->commit();
    EXPECT_EQ(stored(u"select name, weight from people where id = 1"), "Anna 60.5");
}

// After a deadlock, MariaDB rolls back the whole transaction, even if the procedure handles the error.
TEST_P(Procedures, cannotHideADeadlock) {
    if (!isMariadb()) return;
    // If a procedure has an output, the report does not check how many rows it has changed.
    report->table().updateMethod->arguments.back().direction = MethodArgument::Direction::inOut;
    for (const std::u16string handler :
         {u"continue handler for sqlexception begin end",
          u"exit handler for sqlexception signal sqlstate '45000' set message_text = 'closed'"}) {
        SCOPED_TRACE(toUtf8(handler));
        run(u"create or replace procedure save_name(i int, inout n varchar(50)) begin declare " + handler +
            u"; update people set name = n where id = i; end");
        database->commit();
        vxRetrieveRows(report->instance());
        run(u"update people set weight = 5 where id = 1");
        // MariaDB rolls back the connection that has changed fewer rows, which is that of the report.
        const std::shared_ptr<Database> other = Database::connect(parameters);
        const auto runOnOther = [&](const std::u16string& sql) {
            DatabaseRequest request(*other);
            request.prepare(sql);
            request.execute();
        };
        runOnOther(u"insert into people (id) select seq from seq_10_to_99");
        runOnOther(u"update people set weight = 1 where id = 2");
        std::thread waiting([&] { runOnOther(u"update people set weight = 1 where id = 1"); });
        report->set(2, 2, Text(u"new"));
        EXPECT_EQ(vxUpdateData(report->instance()), Status::failed);
        EXPECT_THROW(database->commit(), DatabaseError);
        database->rollBack();
        waiting.join();
        other->rollBack();
        EXPECT_EQ(names(), "Ann|Bob|Cid");
    }
}

// The procedure writes the name in capitals. The report does not read it again, but still finds the row, because
// MariaDB ignores capitals when it compares texts.
TEST_P(Procedures, mayWriteTextsInCapitals) {
    if (!isMariadb()) return;
    run(u"create or replace procedure save_name(i int, n varchar(50)) update people set name = upper(n) where id = i");
    report->table().updateWhere = VX_TABLE::WhereClause::keysAndUpdatable;
    vxRetrieveRows(report->instance());
    report->set(1, 2, Text(u"Anna"));
    EXPECT_EQ(vxUpdateData(report->instance()), Status::ok);
    report->remove(1);
    EXPECT_EQ(vxUpdateData(report->instance()), Status::ok);
    database->commit();
    EXPECT_EQ(names(), "Bob|Cid");
}

// A select can change rows, too. If the report has its own connection, it must commit the change itself, because the
// program cannot.
TEST_P(Procedures, reportsWithTheirOwnConnectionCommitASelect) {
    if (isMariadb()) return;  // MariaDB does not report the columns before the statement runs
    report->select({u"delete from people where id = 3 returning id, name, born, weight"});
    report->state().transaction.reset();
    report->state().parameters = completed(parameters);
    EXPECT_EQ(*vxRetrieveRows(report->instance()), 1);
    EXPECT_EQ(names(), "Ann|Bob");
}
