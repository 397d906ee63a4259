// MariaDB servers with old or unusual settings, and users with few rights.
#include "tests/platform/db/databases.h"

namespace {

class Mariadb : public DatabaseTest {
protected:
    // Connects as a user without administrator rights. The server first runs the statement `beginning`, which it does
    // only for such users.
    void connectAsClerk(std::u16string_view rights, std::u16string_view beginning = u"") {
        run(u"set global init_connect = " + database->literal({DatabaseType::text, Text(beginning)}));
        run(u"create or replace user clerk");
        run(u"grant " + std::u16string(rights) + u" to clerk");
        database->commit();
        parameters.loginId = u"clerk";
        clerk = Database::connect(parameters);
    }
    void TearDown() override {
        if (database) run(u"set global init_connect = ''");
        clerk.reset();
        DatabaseTest::TearDown();
    }

    std::shared_ptr<Database> clerk;
};

}  // namespace

INSTANTIATE_TEST_SUITE_P(Old, Mariadb, testing::Values(Kind::mariadb));

TEST_P(Mariadb, storesUnicodeIfTheConnectionHasAnotherCharacterSet) {
    create(u"cities", u"name varchar(20)");
    run(u"insert into cities values ('Köln 😀')");
    database->commit();
    for (const char16_t* beginning : {u"SET NAMES latin1", u"SET NAMES utf8", u"SET character_set_client = latin1"}) {
        connectAsClerk(u"select, insert on cities", beginning);
        DatabaseRequest request(*clerk);
        request.prepare(u"insert into cities select concat(?, name) from cities limit 1");
        request.execute(std::vector<DatabaseParameter>{{DatabaseType::text, Text(u"Łódź ")}});
        clerk->commit();
        EXPECT_EQ(ask(u"select name from cities where name like 'Łódź %'"), "Łódź Köln 😀") << toUtf8(beginning);
        EXPECT_EQ(askOn(*clerk, u"select name from cities"), "Köln 😀") << toUtf8(beginning);
        run(u"delete from cities where name like 'Łódź %'");
        database->commit();
    }
}

// If the server is not strict, it would store only the first bytes, and report success.
TEST_P(Mariadb, refusesAPhotoThatIsTooLong) {
    create(u"photos", u"code varchar(9), photo blob");
    run(u"insert into photos values ('1', null), ('b', null)");
    database->commit();
    connectAsClerk(u"select, update on photos", u"SET sql_mode = ''");
    // The server compares the number 1 with each code in the table, and warns that the code 'b' is not a number. This
    // must not count as a failure.
    const DatabaseParameter first = {DatabaseType::wholeNumber, 1.0};
    const Database::LargeObject place{u"photos", u"photo", u"code = ?", {&first, 1}};
    EXPECT_TRUE(clerk->writeLargeObject(place, std::vector<std::uint8_t>(65535)));
    EXPECT_THROW(clerk->writeLargeObject(place, std::vector<std::uint8_t>(65536)), DatabaseError);
    EXPECT_EQ(clerk->readLargeObject(place)->size(), 65535u);
}

// MariaDB refuses INSERT … RETURNING if the user has no right to write the key. Servers before 10.5 always refuse it.
TEST_P(Mariadb, returnsTheKeyOfANewRowWithoutTheRightToWriteIt) {
    create(u"staff", madeNumber() + u", name varchar(20)");
    run(u"insert into staff values (41, 'Ann')");
    database->commit();
    connectAsClerk(u"select (id, name), insert (name) on staff");
    DatabaseRequest request(*clerk);
    for (const char* number : {"42", "43"}) {
        const auto made = request.insert(u"insert into staff (name) values ('Dora')", {},
                                         {u"staff", {u"`id`"}, {{DatabaseType::wholeNumber}}, 0});
        EXPECT_EQ(shown(made.at(0)), number);
    }
}

// The database `elsewhere` has tables named people and orders. The database of the test has only a view named people.
TEST_P(Mariadb, findsTablesOnlyInTheirOwnDatabase) {
    run(u"create or replace database elsewhere");
    run(u"create table elsewhere.people (id integer primary key)");
    run(u"create table elsewhere.orders (person integer references elsewhere.people (id))");
    run(u"create or replace view people as select * from elsewhere.people");
    EXPECT_TRUE(database->tableColumns(u"people").empty());
    EXPECT_EQ(database->tableColumns(u"elsewhere.people").size(), 1u);
    EXPECT_TRUE(database->hasTable(u"people") && database->hasTable(u"elsewhere.orders"));
    EXPECT_FALSE(database->hasTable(u"orders"));
    EXPECT_EQ(database->primaryKey(u"elsewhere.people"), std::vector<Text>{u"id"});
    EXPECT_TRUE(database->isReferredTo(u"elsewhere.people"));
    EXPECT_FALSE(database->isReferredTo(u"elsewhere.orders"));
    run(u"drop view people");
    run(u"drop database elsewhere");
}

TEST_P(Mariadb, comparesArgumentsAsNumbers) {
    DatabaseRequest request(*database);
    request.prepare(u"select ? <= ?");
    const struct {
        double low, high;
        const char* answer;
    } cases[] = {{9.5, 10.5, "1"}, {9, 10, "1"}, {9, 10.5, "1"}, {10.25, 9.5, "0"}};
    for (const auto& [low, high, answer] : cases) {
        request.execute(std::vector<DatabaseParameter>{{DatabaseType::number, low}, {DatabaseType::number, high}});
        RowBlock rows;
        ASSERT_TRUE(request.fetch(rows, 1));
        EXPECT_EQ(shown(rows.value(0, 0)), answer) << low << " " << high;
    }
}

// Changes of the table `log` can't be rolled back. Those of `logged` can, although a trigger of this table writes into
// `log`.
TEST_P(Mariadb, reportsWhetherChangesCouldBeRolledBack) {
    run(u"drop table if exists log");
    run(u"create table log (id integer) engine = myisam");
    create(u"logged", u"id integer");
    run(u"create trigger notes before insert on logged for each row insert into log values (1)");
    const auto isTakenBack = [&](const std::u16string& table) {
        Savepoint savepoint(*database);
        run(u"insert into " + table + u" values (1)");
        return savepoint.takeBack(table);
    };
    EXPECT_TRUE(isTakenBack(u"logged"));
    EXPECT_FALSE(isTakenBack(u"log"));
}
