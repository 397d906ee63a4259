// Reports that are generated for selects and procedures with arguments. To find the columns of a report, the engine
// runs its select or procedure before the arguments have values.
#include "orvex/database.h"
#include "orvex/report.h"
#include "orvex/syntax.h"
#include "orvex/transaction.h"
#include "tests/platform/db/databases.h"

namespace {

class SelectsWithArguments : public DatabaseTest {
protected:
    void SetUp() override {
        DatabaseTest::SetUp();
        if (!database) return;
        const std::u16string vendor(parameters.vendor.view()), server(parameters.server.view());
        transaction_ = vxTransConnect(vendor.c_str(), u"", u"", server.c_str(), u"", u"", u"", u"");
        database = findDatabase(transaction_);
    }
    void TearDown() override {
        vxTransDisconnect(transaction_);
        DatabaseTest::TearDown();
    }

    // Generates a report. Returns "ok", or what is wrong.
    std::string generated(const char16_t* source) {
        constexpr VX_ARGUMENT arguments[] = {{u"a", 3}, {u"n", 1}};
        const VX_ARGUMENT_LIST all = {std::size(arguments), arguments};
        char16_t error[256] = u"";
        const char16_t* const syntax = vxSyntaxFromSQL(transaction_, source, &all, nullptr, error);
        const VX_HANDLE report = syntax ? vxCompile(syntax, error, nullptr, nullptr) : 0;
        vxSyntaxFree(syntax);
        if (!report) return toUtf8(error);
        vxFree(report);
        return "ok";
    }

private:
    VX_HANDLE transaction_ = 0;
};
INSTANTIATE_TEST_SUITE_P(All, SelectsWithArguments, testing::Values(Kind::postgres));

// To find the columns of a select, the engine runs it with sample values for its arguments. Some types, such as uuid,
// accept none of these values.
TEST_P(SelectsWithArguments, workForTypesThatAcceptNoSampleValue) {
    run(u"drop type if exists mood cascade");
    run(u"create type mood as enum ('good', 'bad')");
    create(u"orders", u"id integer primary key, customer uuid, feeling mood, host inet, tags integer[], due date");
    run(u"insert into orders (id) values (1)");  // not committed yet; generating reports must not end this transaction
    for (const char16_t* condition :
         {u"customer = :a", u"feeling = :a and id > :n", u"host = :a", u"tags = :a", u"due >= :a", u"id = any(:a)",
          u"customer = cast(:a as uuid)", u"customer in (:a) limit :n", u"id = :n"})
        EXPECT_EQ(generated((std::u16string(u"select id, due from orders where ") + condition).c_str()), "ok")
            << toUtf8(condition);
    // If a select fails with sample values, the engine tries it again with null for texts. Dates and numbers keep their
    // sample values.
    EXPECT_EQ(generated(u"select due + :n as later from orders where customer = :a"), "ok");
    EXPECT_FALSE(database->lastFailure());
    // If the select fails with sample values and again with null, the first error is reported.
    EXPECT_NE(generated(u"select id from orders where customer = :a and nothing = 1").find("for type uuid"),
              std::string::npos);
    EXPECT_EQ(ask(u"select count(*) from orders"), "1");
    database->commit();
    EXPECT_EQ(ask(u"select count(*) from orders"), "1");
}

// If a select fails with sample values for its arguments, the engine runs it again with null. A procedure is not called
// again, because each call can change the data.
TEST_P(SelectsWithArguments, callAProcedureOnlyOnce) {
    create(u"booked", u"customer text");
    run(u"drop sequence if exists calls");
    run(u"create sequence calls");  // a sequence also counts calls that are rolled back
    run(u"create or replace function book(customer text) returns table (id integer) language plpgsql as $$ begin "
        u"perform nextval('calls'); if customer = '0' then raise exception 'Who is that?'; end if; "
        u"insert into booked values (customer); return query select 1; end $$");
    database->commit();
    run(u"insert into booked values ('Ann')");
    EXPECT_NE(generated(u"execute book :a").find("Who is that?"), std::string::npos);
    EXPECT_EQ(ask(u"select last_value from calls"), "1");
    EXPECT_EQ(ask(u"select string_agg(customer, ' ') from booked"), "Ann");
    database->commit();
}

}  // namespace
