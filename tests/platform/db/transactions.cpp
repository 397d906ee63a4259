// Connections that a program opens.
#include "orvex/database.h"

#include "tests/platform/db/databases.h"

TEST(Transactions, areOpenedAndClosedByTheProgram) {
    const std::string file = testing::TempDir() + "transactions.db";
    // A file left by an earlier run would already contain `t`, and creating the table would fail.
    std::filesystem::remove(file);
    const Text path = wideText(file);
    const auto connect = [&](const char16_t* parameters) {
        return vxTransConnect(u"SQLite", nullptr, nullptr, nullptr, path.c_str(), nullptr, nullptr, parameters);
    };
    // Room for 11 characters and the terminating zero, so longer messages are cut: `"Paper" is `
    // has exactly 11.
    char16_t text[12];

    EXPECT_EQ(vxTransConnect(u"Paper", u"", u"", u"", u"", u"", u"", u""), 0u);
    EXPECT_NE(vxTransError(0, text, std::size(text)), 0);
    EXPECT_EQ(std::u16string(text), u"\"Paper\" is ");

    // `literals = yes` turns off the binding of parameters, and `Other=1` does not prevent the
    // connection.
    const VX_HANDLE first = connect(nullptr), second = connect(u" literals = yes; Other=1");
    ASSERT_NE(first, 0u);
    ASSERT_NE(second, first);
    EXPECT_EQ(vxTransError(0, text, std::size(text)), 0);
    EXPECT_TRUE(findDatabase(first)->bindsParameters());
    EXPECT_FALSE(findDatabase(second)->bindsParameters());

    const auto run = [](VX_HANDLE transaction, const char16_t* sql) {
        DatabaseRequest request(*findDatabase(transaction));
        request.prepare(sql);
        request.execute();
        RowBlock rows;
        return request.fetch(rows) ? shown(rows.value(0, 0)) : "none";
    };
    // A deferred reference is checked at the commit and not at the insert, so the row (3, 9) below
    // gets in and its commit fails.
    run(first, u"create table t (a integer primary key, b references t deferrable initially deferred)");
    run(first, u"insert into t values (1, null)");
    EXPECT_EQ(vxTransCommit(first), 0);
    run(first, u"insert into t values (2, null)");
    EXPECT_EQ(vxTransRollback(first), 0);
    // The second connection sees what was committed: row 1 is there, and row 2 was rolled back.
    EXPECT_EQ(run(second, u"select count(*) from t"), "1");

    run(first, u"pragma foreign_keys = on");
    run(first, u"insert into t values (3, 9)");
    EXPECT_EQ(vxTransCommit(first), -1);  // the database refuses the commit, but the data can still be corrected
    EXPECT_NE(vxTransError(first, text, std::size(text)), 0);
    EXPECT_EQ(std::u16string(text), u"FOREIGN KEY");
    run(first, u"update t set b = 1 where a = 3");
    EXPECT_EQ(vxTransCommit(first), 0);
    EXPECT_EQ(vxTransError(first, nullptr, 0), 0);

    // The program can close a connection that is still in use. The next commit on this connection then fails, and its
    // handle is no longer valid.
    const std::shared_ptr<Database> held = findDatabase(first);
    // `held` keeps the object alive after its handle is gone, so commit can still be called and
    // has to throw.
    EXPECT_EQ(vxTransDisconnect(first), 0);
    EXPECT_THROW(held->commit(), DatabaseError);
    EXPECT_EQ(findDatabase(first), nullptr);
    EXPECT_EQ(vxTransCommit(first), -5);
    EXPECT_EQ(vxTransDisconnect(first), -5);
    EXPECT_EQ(vxTransDisconnect(second), 0);
    std::filesystem::remove(file);
}
