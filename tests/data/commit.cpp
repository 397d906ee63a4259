// The result of a commit must match what the database holds.
#include "orvex/database.h"
#include "tests/data/full_disk.h"
#include "tests/data/stored_report.h"

#include <sqlite3.h>

#include <chrono>
#include <thread>

namespace {

class Commit : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (database) connect();
    }
    void TearDown() override {
        vxTransDisconnect(transaction);
        StoredRows::TearDown();
    }
    void connect() {
        const char16_t* none = u"";
        transaction = vxTransConnect(parameters.vendor.c_str(), none, none, parameters.server.c_str(),
                                     parameters.database.c_str(), none, none, none);
        ASSERT_NE(transaction, 0);
        if (!isSqlite()) process = processOf(*findDatabase(transaction), isPostgres());
    }
    void loseConnection() { endProcess(process); }  // the connection of the program
    void execute(const char16_t* sql) {             // through the connection of the program
        DatabaseRequest request(*findDatabase(transaction));
        request.prepare(sql);
        request.execute();
    }
    // Switches SQLite to a write-ahead log, with which only the commit notices that the disk is full. Otherwise the
    // statements before it would fail already.
    void writeWithCommits() {
        database->commit();
        sqlite3* beside = nullptr;
        sqlite3_open(file.c_str(), &beside);
        EXPECT_EQ(sqlite3_exec(beside, "pragma journal_mode = wal", nullptr, nullptr, nullptr), SQLITE_OK);
        sqlite3_close(beside);
    }
    std::string error() const {
        char16_t text[1000];
        const int code = vxTransError(transaction, text, std::size(text));
        return code == 0 ? "" : toUtf8(text);
    }
    std::string names() { return stored(u"select name from people order by id"); }

    VX_HANDLE transaction = 0;
    std::string process;  // the server process of this transaction
};

}  // namespace

ON_ALL_DATABASES(Commit);

TEST_P(Commit, failsWhenTheConnectionWasLost) {
    if (isSqlite()) return;
    // The connection is lost before one of three statements (1 to 3), or after them and before the commit (4 and 5). In
    // case 5, a retrieve fails before the commit does.
    for (const int lostBefore : {1, 2, 3, 4, 5}) {
        StoredReport report(findDatabase(transaction));
        vxRetrieveRows(report.instance());
        for (const int row : {1, 2, 3}) report.set(row, 2, Text(u"new"));
        int statement = 0;
        report.on(VX_EVENT_SQL_PREVIEW, [&](auto) {
            if (++statement == lostBefore) loseConnection();
            return 0;
        });
        const Status status = vxUpdateData(report.instance(), {.keepsMarks = true});
        EXPECT_EQ(status, lostBefore > 3 ? Status::ok : Status::failed);
        if (lostBefore > 3) loseConnection();
        if (lostBefore == 5) {
            StoredReport other(findDatabase(transaction));
            EXPECT_FALSE(vxRetrieveRows(other.instance()));
        }
        for (int i = 0; i < 2; ++i) {
            EXPECT_EQ(vxTransCommit(transaction), -1) << lostBefore;
            EXPECT_NE(error(), "");
        }
        EXPECT_EQ(names(), "Ann|Bob|Cid");

        report.on(VX_EVENT_SQL_PREVIEW, [](auto) { return 0; });
        vxTransDisconnect(transaction);
        connect();
        report.state().transaction = findDatabase(transaction);
        EXPECT_EQ(vxUpdateData(report.instance()), Status::ok);
        EXPECT_EQ(vxTransCommit(transaction), 0) << error();
        EXPECT_EQ(names(), "new|new|new");
        run(u"update people set name = case id when 1 then 'Ann' when 2 then 'Bob' else 'Cid' end");
        database->commit();
    }
}

// After a failed commit, the rows stay marked as changed, and the next try saves them. It makes no difference whether
// the program, a button or the report itself commits.
TEST_P(Commit, thatFailsLosesNothing) {
    if (isMariadb()) return;  // MariaDB checks foreign keys in each statement, and not in the commit
    run(u"drop table if exists visits");
    create(u"towns", u"id integer primary key");
    create(u"visits", u"id integer primary key, town integer references towns deferrable initially deferred");
    if (isPostgres())
        run(u"create or replace function leave() returns trigger language plpgsql as "
            u"'begin perform pg_terminate_backend(pg_backend_pid()); perform pg_sleep(1); return null; end'");
    else
        writeWithCommits();
    run(u"insert into towns values (1)");
    run(u"insert into visits values (1, null)");
    database->commit();

    std::optional<FullDisk> full;
    const struct {
        const char* name;
        double town;
        std::function<void()> begin, end;
    } ways[] = {
        {"unknown town", 7, [] {}, [&] { run(u"insert into towns values (7)"); }},
        {"lost connection or full disk", 1,
         [&] {
             if (isPostgres())
                 run(u"create constraint trigger leaving after update on visits deferrable initially deferred for each "
                     u"row execute function leave()");
             else
                 full.emplace();
         },
         [&] { isPostgres() ? run(u"drop trigger leaving on visits") : full.reset(); }},
    };
    for (const auto& way : ways) {
        for (const std::string by : {"program", "button", "report"}) {
            SCOPED_TRACE(way.name + (", by the " + by));
            // An SQLite connection that the report has opened itself does not check foreign keys.
            if (!isPostgres() && by == "report" && way.town == 7) continue;
            StoredReport report(nullptr);
            const auto connectAgain = [&] {
                vxTransDisconnect(transaction);
                connect();
                if (!isPostgres()) execute(u"pragma foreign_keys = on");
                if (by != "report") report.state().transaction = findDatabase(transaction);
            };
            report.state().parameters = completed(parameters);
            connectAgain();
            report.select({u"select id, town from visits"});
            report.table().columns.resize(1);
            report.addColumn(u"town", ColumnType::wholeNumber);
            report.table().updateTable = u"visits";
            startRows(report.instance());
            ASSERT_EQ(vxRetrieveRows(report.instance()), 1);
            report.set(1, 2, way.town);
            const auto store = [&] {
                if (by != "program") return vxUpdateData(report.instance(), {.commits = by == "button"}) == Status::ok;
                EXPECT_EQ(vxUpdateData(report.instance(), {.keepsMarks = true}), Status::ok);
                if (vxTransCommit(transaction) == 0) return true;
                EXPECT_NE(error(), "");
                EXPECT_EQ(vxTransCommit(transaction), -1) << "still not stored";
                if (way.town == 7) { EXPECT_EQ(vxRetrieveRows(StoredReport(findDatabase(transaction)).instance()), 3); }
                vxTransRollback(transaction);
                return false;
            };
            way.begin();
            database->commit();
            for (int i = 0; i < 2; ++i) {
                EXPECT_FALSE(store());
                EXPECT_EQ(rowStatus(report.rows(), report.row(1)), ItemStatus::modified);
                if (isPostgres() && way.town == 1) connectAgain();
            }
            way.end();
            database->commit();
            EXPECT_TRUE(store()) << error();
            EXPECT_EQ(stored(u"select town from visits"), std::to_string(int(way.town)));
            run(u"update visits set town = null");
            run(u"delete from towns where id = 7");
            database->commit();
        }
    }
}

// If the disk is full, SQLite undoes everything that is not committed, even statements that have succeeded.
TEST_P(Commit, failsIfTheDatabaseHasRolledBackAlready) {
    if (!isSqlite()) return;
    StoredReport first(findDatabase(transaction)), second(findDatabase(transaction));
    for (StoredReport* report : {&first, &second}) vxRetrieveRows(report->instance());
    first.set(1, 2, Text(u"new"));
    EXPECT_EQ(vxUpdateData(first.instance(), {.keepsMarks = true}), Status::ok);
    for (int id = 10; id < 2000; ++id) second.insert({double(id), Text(std::u16string(50, u'x')), Value(), Value()});
    {
        execute(u"pragma cache_size = 1");
        const FullDisk full;
        EXPECT_EQ(vxUpdateData(second.instance()), Status::failed);
        EXPECT_NE(error(), "");
    }
    EXPECT_EQ(vxTransCommit(transaction), -1);
    EXPECT_NE(error(), "");
    EXPECT_EQ(names(), "Ann|Bob|Cid");
    EXPECT_EQ(vxTransRollback(transaction), 0);
    for (StoredReport* report : {&first, &second}) EXPECT_EQ(vxUpdateData(report->instance()), Status::ok);
    EXPECT_EQ(vxTransCommit(transaction), 0);
    EXPECT_EQ(stored(u"select count(*) from people"), "1993");
}

// While the program is connected, the database file is replaced by another one, as when a backup is restored. Programs
// that connect later use the new file, so changes to the old file would be lost.
TEST_P(Commit, failsIfTheDatabaseFileWasReplaced) {
    if (!isSqlite()) return;
    const std::string copy = file.string() + ".copy";
    StoredReport report(findDatabase(transaction));
    for (const bool isSentBefore : {true, false}) {
        ASSERT_EQ(vxRetrieveRows(report.instance()), 3);
        report.set(isSentBefore ? 1 : 2, 2, Text(u"new"));
        if (isSentBefore) { EXPECT_EQ(vxUpdateData(report.instance(), {.keepsMarks = true}), Status::ok); }
        std::filesystem::copy_file(file, copy);
        std::filesystem::rename(copy, file);
        if (!isSentBefore) { EXPECT_EQ(vxUpdateData(report.instance(), {.keepsMarks = true}), Status::failed); }
        EXPECT_EQ(vxTransCommit(transaction), -1);
        EXPECT_EQ(error(), "The database file was replaced by another one. Connect again.");
        EXPECT_EQ(vxTransRollback(transaction), 0);
        EXPECT_FALSE(vxRetrieveRows(StoredReport(findDatabase(transaction)).instance())) << "old rows";

        vxTransDisconnect(transaction);
        connect();
        report.state().transaction = findDatabase(transaction);
        EXPECT_EQ(vxUpdateData(report.instance()), Status::ok);
        EXPECT_EQ(vxTransCommit(transaction), 0) << error();
        EXPECT_EQ(names(), isSentBefore ? "new|Bob|Cid" : "new|new|Cid");
    }
    std::filesystem::remove(file);
    EXPECT_EQ(vxRetrieveRows(report.instance()), 3) << "nothing came in its place";
}

// If two programs wait for each other, MariaDB rolls back all work of one of them.
TEST_P(Commit, failsAfterADeadlock) {
    if (!isMariadb()) return;
    StoredReport first(findDatabase(transaction)), second(findDatabase(transaction));
    for (StoredReport* report : {&first, &second}) vxRetrieveRows(report->instance());
    first.set(1, 2, Text(u"new"));
    EXPECT_EQ(vxUpdateData(first.instance(), {.keepsMarks = true}), Status::ok);
    for (int id = 10; id < 100; ++id) run(u"insert into people (id) values (" + sqlText(std::to_string(id)) + u")");
    // The next three statements make this connection and that of the reports wait for each other. MariaDB ends this
    // deadlock by rolling back the connection that has changed fewer rows, which is that of the reports.
    run(u"update people set weight = 1 where id = 2");
    std::thread other([&] { run(u"update people set weight = 1 where id = 1"); });
    second.set(2, 2, Text(u"new"));
    EXPECT_EQ(vxUpdateData(second.instance()), Status::failed);
    EXPECT_EQ(vxTransCommit(transaction), -1);
    EXPECT_EQ(vxTransRollback(transaction), 0);
    other.join();
    database->rollBack();
    EXPECT_EQ(names(), "Ann|Bob|Cid");
}

// MariaDB can refuse to change a row that another program has changed since the transaction began. It then rolls back
// the whole transaction.
TEST_P(Commit, failsAfterAConflict) {
    if (!isMariadb()) return;
    execute(u"set session innodb_snapshot_isolation = on");
    StoredReport first(findDatabase(transaction)), second(findDatabase(transaction));
    for (StoredReport* report : {&first, &second}) vxRetrieveRows(report->instance());
    first.set(1, 2, Text(u"new"));
    EXPECT_EQ(vxUpdateData(first.instance(), {.keepsMarks = true}), Status::ok);
    run(u"update people set name = 'other' where id = 2");
    database->commit();
    second.set(2, 2, Text(u"new"));
    EXPECT_EQ(vxUpdateData(second.instance()), Status::failed);
    EXPECT_EQ(vxTransCommit(transaction), -1);
    EXPECT_EQ(vxTransRollback(transaction), 0);
    EXPECT_EQ(names(), "Ann|other|Cid");
}

// SQLite locks its whole file while another program saves something, so the update has to wait. Other databases only
// lock the row that the other program has changed.
TEST_P(Commit, succeedsWhileAnotherProgramIsSaving) {
    StoredReport report(findDatabase(transaction));
    vxRetrieveRows(report.instance());
    report.set(2, 2, Text(u"new"));
    run(u"update people set name = 'other' where id = 1");
    std::thread other([&] {
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
        database->commit();
    });
    EXPECT_EQ(vxUpdateData(report.instance()), Status::ok) << error();
    other.join();
    EXPECT_EQ(vxTransCommit(transaction), 0);
    EXPECT_EQ(names(), "other|new|Cid");
}

// A failed update is rolled back before the program is notified. If the transaction contained nothing else, other
// programs can then change the database. If another report has already saved rows in the same transaction, these rows
// are kept, and can be committed.
TEST_P(Commit, failedUpdateUndoesOnlyItsOwnChanges) {
    StoredReport report(findDatabase(transaction));
    vxRetrieveRows(report.instance());
    report.insert({1.0, Text(u"taken"), Value(), Value()});
    report.on(VX_EVENT_DATABASE_ERROR, [&](auto) {
        run(u"update people set name = 'other' where id = 3");
        database->commit();
        return 1;
    });
    EXPECT_EQ(vxUpdateData(report.instance()), Status::failed);
    EXPECT_NE(error(), "") << "can be asked for";
    EXPECT_EQ(names(), "Ann|Bob|other");

    report.on(VX_EVENT_DATABASE_ERROR, [](auto) { return 1; });
    StoredReport before(findDatabase(transaction));
    vxRetrieveRows(before.instance());
    before.set(2, 2, Text(u"kept"));
    EXPECT_EQ(vxUpdateData(before.instance()), Status::ok);
    EXPECT_EQ(vxUpdateData(report.instance()), Status::failed);
    EXPECT_EQ(vxTransCommit(transaction), 0);
    EXPECT_EQ(names(), "Ann|kept|other");
}
