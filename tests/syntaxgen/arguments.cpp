// Definitions of selects and procedures with arguments, whose columns are asked for before anybody gives a value.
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

    // "ok", or what is wrong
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

TEST_P(SelectsWithArguments, needNoValueThatTheirColumnsTake) {
    run(u"drop type if exists mood cascade");
    run(u"create type mood as enum ('good', 'bad')");
    create(u"orders", u"id integer primary key, customer uuid, feeling mood, host inet, tags integer[], due date");
    run(u"insert into orders (id) values (1)");  // and waits for its commit
    for (const char16_t* condition :
         {u"customer = :a", u"feeling = :a and id > :n", u"host = :a", u"tags = :a", u"due >= :a", u"id = any(:a)",
          u"customer = cast(:a as uuid)", u"customer in (:a) limit :n", u"id = :n"})
        EXPECT_EQ(generated((std::u16string(u"select id, due from orders where ") + condition).c_str()), "ok")
            << toUtf8(condition);
    // Only texts are null then: a day and a number stay what they are.
    EXPECT_EQ(generated(u"select due + :n as later from orders where customer = :a"), "ok");
    EXPECT_FALSE(database->lastFailure());
    // Where null is no better, what was said first counts.
    EXPECT_NE(generated(u"select id from orders where customer = :a and nothing = 1").find("for type uuid"),
              std::string::npos);
    EXPECT_EQ(ask(u"select count(*) from orders"), "1");
    database->commit();
    EXPECT_EQ(ask(u"select count(*) from orders"), "1");
}

// With null it would do something else than refuse.
TEST_P(SelectsWithArguments, callNoProcedureAgain) {
    create(u"booked", u"customer text");
    run(u"drop sequence if exists calls");
    run(u"create sequence calls");  // which counts whatever is taken back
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
