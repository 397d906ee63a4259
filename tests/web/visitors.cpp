// Users of web pages, and a program that makes a new report for each request. Meanwhile other users change the rows,
// buttons are pressed twice, and browsers send what no page would allow.
#include "orvex/database.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "orvex/web.h"
#include "platform/db/db.h"
#include "platform/text/unicode.h"
#include "tests/given_number.h"

#include <gtest/gtest.h>

#include <sys/wait.h>
#include <unistd.h>

#include <random>
#include <set>
#include <string>
#include <vector>

namespace {

using Text16 = std::u16string;

constexpr const char16_t* customers =
    u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0) footer(height=0)"
    uR"(table(column=(type=long key=yes update=yes name=id dbname="id"))"
    uR"( column=(type=char(10) update=yes name=name dbname="name"))"
    uR"( column=(type=long update=yes name=credit dbname="credit" initial="5"))"
    uR"( column=(type=char(9) update=yes name=word dbname="word"))"
    uR"( retrieve="select id, name, credit, word from customers order by id" update="customers" updatewhere=0))"
    uR"(column(name=id band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
    uR"(column(name=name band=detail id=2 x="60" y="0" width="90" height="18" tabsequence=20))"
    uR"(column(name=credit band=detail id=3 x="160" y="0" width="50" height="18" tabsequence=30 protect="1"))"
    uR"(column(name=word band=detail id=4 x="220" y="0" width="50" height="18" tabsequence=40 edit.password=yes))"
    uR"_(htmlgen(browser="Mozilla/4.0 (compatible; MSIE 6.0; Windows)"))_";

class Visitors : public testing::Test {
protected:
    void SetUp() override {
        database_ = vxTransConnect(u"SQLite", u"", u"", u"", u":memory:", u"", u"", u"");
        execute(u"create table customers (id integer primary key, name text, credit integer, word text)");
        execute(
            u"insert into customers values (1, 'Ann', 10, 'secret1'), (2, 'Bob', 20, 'secret2'), (3, 'Cid', 30, "
            u"'secret3')");
    }
    void TearDown() override {
        vxFree(report_);
        vxTransDisconnect(database_);
    }
    void execute(const char16_t* sql) const {
        const std::shared_ptr<Database> database = findDatabase(database_);
        DatabaseRequest request(*database);
        request.prepare(sql);
        request.execute();
        database->commit();
    }

    // Makes the report, as the program does for each request.
    void startReport(const char16_t* definition = customers) {
        vxFree(report_);
        report_ = vxCompile(definition, nullptr, nullptr, nullptr);
        ASSERT_EQ(vxInstanceInit(report_), 1);
        vxSetTrans(report_, database_);
        ASSERT_GE(vxOpRetrieve(report_, 0, nullptr), 0);
    }
    struct Page {
        Text16 markup;
        // The state of the report, and the key of a row, as they are in the script of the page. The page sends both
        // back.
        Text16 context() const { return between(u"htmlvx.context = \"", u"\";\r\n"); }
        Text16 key(int row) const {
            return between((u"htmlvx.rows[" + number(row) + u"] = new HTVX_RowClass( \"").c_str(), u"\",");
        }
        static Text16 number(int value) { return Text16(fromUtf8(std::to_string(value)).view()); }

    private:
        Text16 between(const char16_t* start, const char16_t* end) const {
            const std::size_t from = markup.find(start);
            if (from == markup.npos) return u"missing";
            const std::size_t first = from + Text16(start).size();
            return markup.substr(first, markup.find(end, first) - first);
        }
    };
    Page page() {
        const char16_t* html = vxDescribe(report_, u"orvex.data.html");
        const Page made{html ? html : u""};
        vxStgFree(report_, html);
        return made;
    }
    int send(const char16_t* action, const Text16& context) {
        return vxSetHTMLAction(report_, action, context.c_str());
    }
    static Text16 change(const Page& page, int row, const Text16& values) {
        return u"(ModifyRow " + Page::number(row) + u" " + page.key(row) + u" (" + values + u"))";
    }
    static Text16 rowOf(const Page& page, int row) {
        return u"(Row " + Page::number(row) + u" (" + page.key(row) + u"))";
    }

    // Returns the names, credits and passwords in the database.
    std::string stored() {
        startReport();
        return shown();
    }
    std::string shown() const {
        std::string all;
        for (int row = 1; row <= vxOpRowCount(report_); ++row) {
            char16_t name[40] = {}, word[40] = {};
            double credit = 0;
            vxGetItemString(report_, row, 2, name, 40, 0, 0);
            vxGetItemString(report_, row, 4, word, 40, 0, 0);
            vxGetItemDouble(report_, row, 3, &credit, 0, 0);
            all += toUtf8(name) + ' ' + std::to_string(static_cast<int>(credit)) + ' ' + toUtf8(word) + '\n';
        }
        return all;
    }

    VX_HANDLE database_ = 0, report_ = 0;
};

// After a page was made, another user can delete rows. A change from this page must still reach the row that the user
// saw, and not the row that is in its position now.
TEST_F(Visitors, changeTheRowThatTheySaw) {
    startReport();
    const Page seen = page();
    EXPECT_NE(seen.markup.find(u"autocomplete=\"off\""), Text16::npos) << "the browser would fill in what was there";
    execute(u"delete from customers where id = 1");
    startReport();
    EXPECT_EQ(send(u"DeleteRow", seen.context() + u" (" + rowOf(seen, 1) + u")"), 1);
    const Page next = page();
    startReport();
    EXPECT_EQ(send(u"Update", next.context() + u" ()"), 1);
    EXPECT_EQ(stored(), "Cid 30 secret3\n");

    // The row was deleted, and another row is in its position now.
    EXPECT_EQ(send(u"DeleteRow", seen.context() + u" (" + change(seen, 2, u"(2 0 'Cyd')") + rowOf(seen, 0) + u")"), -1);
    EXPECT_EQ(send(u"Update",
                   seen.context() + u" (" + change(seen, 2, u"(2 0 'Cyd')") + change(seen, 1, u"(2 0 'Bill')") + u")"),
              -1);
    EXPECT_EQ(send(u"DeleteRow", seen.context() + u" ()"), -1) << "no row is no row, and not the first";
    EXPECT_EQ(shown() + stored(), "Cid 30 secret3\nCid 30 secret3\n");
}

// A new version of the definition can have its columns in another order. In this case, values from an old page are
// refused, because they could get into the wrong columns.
TEST_F(Visitors, storeNothingInTheWrongColumns) {
    const auto changed = [](std::u16string_view from, std::u16string_view to) {
        Text16 definition(customers);
        for (std::size_t at = 0; (at = definition.find(from, at)) != definition.npos; at += to.size())
            definition.replace(at, from.size(), to);
        return definition;
    };
    startReport();
    const Page seen = page();
    const Text16 typed = seen.context() + u" (" + change(seen, 0, u"(2 0 'Annie')") + u")";
    startReport(changed(u"name=name", u"name=full_name").c_str());
    EXPECT_EQ(send(u"Update", typed), -5);
    EXPECT_EQ(send(u"PageNext", seen.context() + u" ()"), 0) << "it names no column";
    startReport(changed(u" retrieve=\"", u" column=(compute=\"id\" name=more) retrieve=\"").c_str());
    EXPECT_EQ(send(u"Update", typed), 1) << "the others are where they were";
    EXPECT_EQ(stored(), "Annie 10 secret1\nBob 20 secret2\nCid 30 secret3\n");
}

// New rows are stored in the page until they are saved. They must not be added twice.
TEST_F(Visitors, addEachNewRowOnce) {
    startReport();
    const Page first = page();
    const Text16 append = first.context() + u" ()";
    EXPECT_EQ(send(u"AppendRow", append), 4);
    EXPECT_EQ(send(u"AppendRow", append), 4) << "a double click";
    vxStgFree(report_, vxDescribe(report_, u"orvex.data.htmltable"));
    EXPECT_EQ(vxOpRowCount(report_), 4);

    const Page second = page();
    vxStgFree(report_, vxDescribe(report_, u"orvex.data.html"));  // the program reads the page a second time
    const Text16 dan = second.context() + u" (" + change(second, 3, u"(1 0 '4')(2 0 'Dan')(4 0 'new')") + u")";
    for (const char16_t* time : {u"first", u"second"}) EXPECT_EQ(send(nullptr, dan), 0) << toUtf8(time);
    EXPECT_EQ(shown(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\nDan 5 new\n");
    for (const char* time : {"first", "second"}) {
        startReport();
        EXPECT_EQ(send(u"Update", dan), 1) << time;
        EXPECT_EQ(stored(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\nDan 5 new\n") << time;
    }
}

// If the user goes back, the browser shows the earlier page as it was at first, or with what the user has typed there.
// Each new row that the user enters must be saved once, and no other row may change.
TEST_F(Visitors, goBackAndEnterAnotherRow) {
    struct Sent {
        int page;  // the page that sends the request, from 0. -1: another user changes the database
        const char16_t *action, *changes;
        int result = 0;
    };
    const Sent add = {0, u"AppendRow", u"", 4};
    const char16_t *const zoe = u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe')))",
                          *const yan = u"(ModifyRow 3 ((1 1 )) ((2 0 'Yan')))",
                          *const anna = u"(ModifyRow 0 ((1 0 '1')) ((2 0 'Anna')) ((2 0 'Ann')))",
                          *const bert = u"(ModifyRow 1 ((1 0 '2')) ((2 0 'Bert')) ((2 0 'Bob')))",
                          *const both =
                              u"(ModifyRow 0 ((1 0 '1')) ((2 0 'Anna')) ((2 0 'Ann')))"
                              u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe')))";
    const struct {
        const char* what;
        std::vector<Sent> sent;
        const char16_t* names;
    } stories[] = {
        {"the next one", {add, {1, u"Update", zoe, 1}, {1, u"Update", yan, 1}}, u"Ann,Bob,Cid,Zoe,Yan"},
        {"both of them twice",
         {add, {1, u"Update", zoe, 1}, {1, u"Update", yan, 1}, {1, u"Update", yan, 1}, {1, u"Update", zoe, 1}},
         u"Ann,Bob,Cid,Zoe,Yan"},
        {"another row, and the new ones stay",
         {add,
          {1, u"AppendRow", zoe, 5},
          {2, u"Update", u"(ModifyRow 4 ((1 1 )) ((2 0 'Yan')))", 1},
          {2, u"Update", anna, 1}},
         u"Anna,Bob,Cid,Zoe,Yan"},
        {"another row, where the new one came from an earlier page",
         {add, {1, u"PagePrior", zoe}, {2, u"Update", u"", 1}, {2, u"Update", anna, 1}},
         u"Anna,Bob,Cid,Zoe"},
        {"another row, with what was typed",
         {add, {1, u"Update", zoe, 1}, {1, u"Update", both, 1}},
         u"Anna,Bob,Cid,Zoe"},
        {"a new row that somebody else has changed since",
         {add,
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((1 0 '4')(2 0 'Zoe')))", 1},
          {-1, u"update people set name = 'Zora' where id = 4", u""},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((1 0 '4')(2 0 'Zoe')))", 1},
          {1, u"Update",
           u"(ModifyRow 0 ((1 0 '1')) ((2 0 'Anna')) ((2 0 'Ann')))(ModifyRow 3 ((1 1 )) ((1 0 '4')(2 0 'Zoe')))", 1}},
         u"Anna,Bob,Cid,Zora"},
        {"another row, when she has corrected the new one on the next page",
         {add,
          {1, u"Update", zoe, 1},
          {2, u"Update", u"(ModifyRow 3 ((1 0 '4')) ((2 0 'Zora')) ((2 0 'Zoe')))", 1},
          {1, u"Update", both, 1}},
         u"Anna,Bob,Cid,Zora"},
        {"the same one again, behind another",
         {add,
          {1, u"Update", zoe, 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Yan'))))(3 1", 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe'))))(3 2", 1},
          {1, u"Update",
           u"(ModifyRow 0 ((1 0 '1')) ((2 0 'Anna')) ((2 0 'Ann')))(ModifyRow 3 ((1 1 )) ((2 0 'Zoe'))))(3 2", 1}},
         u"Anna,Bob,Cid,Zoe,Yan,Zoe"},
        {"another one, which looks like the first with its turn",
         {add,
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe#1')))", 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe'))))(3 1", 1}},
         u"Ann,Bob,Cid,Zoe#1,Zoe"},
        {"the next one, when the one before came twice",
         {add,
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((1 0 '4')(2 0 'Zoe')))", 1},
          {1, u"Update",
           u"(ModifyRow 0 ((1 0 '1')) ((2 0 'Anna')) ((2 0 'Ann')))(ModifyRow 3 ((1 1 )) ((1 0 '4')(2 0 'Zoe')))", 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((1 0 '5')(2 0 'Yan')))", 1}},
         u"Anna,Bob,Cid,Zoe,Yan"},
        {"the same from two browsers, to which the site gave one page",
         {add,
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe')))(p1)", 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe')))(p2)", 1},
          {1, u"Update", u"(ModifyRow 3 ((1 1 )) ((2 0 'Zoe')))(p1)", 1}},
         u"Ann,Bob,Cid,Zoe,Zoe"},
        {"the first value again",
         {{0, u"Update", bert, 1},
          {1, u"Update", u"(ModifyRow 1 ((1 0 '2')) ((2 0 'Bob')) ((2 0 'Bert')))", 1},
          {0, u"Update", bert, 1}},
         u"Ann,Bert,Cid"},
        {"a row that was deleted since, and is on the page",
         {{0, u"DeleteRow", u"(Row 1 (((1 0 '2'))))", 1}, {0, u"Update", anna, 1}},
         u"Anna,Bob,Cid"},
        {"a page where it was deleted, from one where it is not",
         {{0, u"DeleteRow", u"(Row 1 (((1 0 '2'))))", 1}, {0, u"PagePrior", u""}, {1, u"Update", u"", 1}},
         u"Ann,Cid"},
        {"a page where it was deleted, after an older one was stored",
         {{0, u"DeleteRow", u"(Row 1 (((1 0 '2'))))", 1}, {0, u"Update", anna, 1}, {1, u"Update", u"", 1}},
         u"Anna,Cid"},
        {"what was deleted before stays deleted",
         {{0, u"DeleteRow", u"(Row 1 (((1 0 '2'))))", 1}, {1, u"AppendRow", u"", 3}, {1, u"Update", anna, 1}},
         u"Anna,Cid"},
    };
    execute(u"create table people (id integer primary key, name text)");
    constexpr const char16_t* people =
        u"release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long key=yes update=yes name=id "
        uR"(dbname="id") column=(type=char(9) update=yes name=name dbname="name") update="people" updatewhere=1)"
        uR"( retrieve="select id, name from people order by id"))"
        uR"(column(name=id band=detail id=1 x="0" y="0" width="50" height="18" tabsequence=10))"
        uR"(column(name=name band=detail id=2 x="60" y="0" width="90" height="18" tabsequence=20))";
    enum Program { makesReports, keepsReport, keepsReportWithoutContext };
    for (const Program program : {makesReports, keepsReport, keepsReportWithoutContext})
        for (const auto& [what, sent, names] : stories) {
            execute(u"delete from people");
            execute(u"insert into people values (1, 'Ann'), (2, 'Bob'), (3, 'Cid')");
            startReport(people);
            if (program == keepsReportWithoutContext)
                vxStgFree(report_, vxModify(report_, u"orvex.htmlgen.disabledatacontext=yes"));
            std::vector<Text16> pages = {page().context()};
            for (const auto& [from, action, changes, result] : sent) {
                if (from < 0) {
                    execute(action);
                    continue;
                }
                if (program == makesReports) startReport(people);
                EXPECT_EQ(send(action, pages.at(from) + u" (" + changes + u")"), result)
                    << what << ", " << program << ": page " << from;
                pages.push_back(page().context());
            }
            startReport(people);
            Text16 all;
            for (int row = 1; row <= vxOpRowCount(report_); ++row) {
                char16_t name[40] = {};
                vxGetItemString(report_, row, 2, name, 40, 0, 0);
                (all += all.empty() ? u"" : u",") += name;
            }
            EXPECT_EQ(toUtf8(all), toUtf8(names)) << what << ", " << program;
        }
}

// A row without a key is found by the values that were retrieved. If the row has changed since then, no other row may
// be deleted instead.
TEST_F(Visitors, deleteRowsThatHaveNoKey) {
    execute(u"create table guests (name text, seats integer)");
    const struct {
        const char16_t *updateWhere, *before, *meanwhile;
        int result, left;
    } cases[] = {
        {u"1", u"select 1", u"select 1", 1, 2},
        {u"1", u"insert into guests values ('Bob', 2)", u"select 1", -1, 4},
        {u"1", u"select 1", u"update guests set seats = 5 where name = 'Bob'", -1, 3},
        {u"0", u"select 1", u"select 1", -1, 3},
        {u"2", u"select 1", u"select 1", -1, 3},
    };
    for (const auto& [updateWhere, before, meanwhile, result, left] : cases) {
        execute(u"delete from guests");
        execute(u"insert into guests values ('Ann', 1), ('Bob', 2), ('Cid', null)");
        execute(before);
        const Text16 definition =
            u"release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=char(9) update=yes name=name "
            uR"(dbname="name") column=(type=long update=yes name=seats dbname="seats") update="guests" )"
            uR"(retrieve="select name, seats from guests" updatewhere=)" +
            Text16(updateWhere) +
            uR"() column(name=name band=detail id=1 x="0" y="0" width="90" height="18" )"
            u"tabsequence=10)";
        startReport(definition.c_str());
        const Page seen = page();
        EXPECT_EQ(send(u"Update", seen.context() + u" ((DeleteRow () ((1 0 'Ann')(2 0 '1'))))"), -1) << "by anybody";
        EXPECT_EQ(send(u"DeleteRow", seen.context() + u" (" + rowOf(seen, 1) + u")"), 1);
        const Text16 next = page().context();
        execute(meanwhile);
        startReport(definition.c_str());
        EXPECT_EQ(send(u"Update", next + u" ()"), result) << toUtf8(next);
        const Text16 after = page().context();
        startReport(definition.c_str());
        EXPECT_EQ(send(u"Update", after + u" ()"), 1) << "what was refused is in nobody's way";
        startReport(definition.c_str());
        EXPECT_EQ(vxOpRowCount(report_), left) << toUtf8(next);
    }
}

// Two pages in the same browser tab send the same code for this tab. If the user goes back from the second page, the
// browser can send the request of the first page again. This must not undo what the second page has saved.
TEST_F(Visitors, keepLaterChangesIfAnOldRequestIsRepeated) {
    startReport();
    EXPECT_EQ(send(u"AppendRow", page().context() + u" ((p7k2))"), 4);
    const Page first = page();
    const Text16 dan = first.context() + u" (" + change(first, 3, u"(2 0 'Dan')") + u"(p7k2))";
    EXPECT_EQ(send(u"Update", dan), 1);
    startReport();
    const Page other = page();
    EXPECT_EQ(send(u"Update", other.context() + u" (" + change(other, 3, u"(2 0 'Dana')") + u"(p7k2))"), 1);
    startReport();
    EXPECT_EQ(send(u"Update", dan), 1);
    EXPECT_EQ(stored(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\nDana 5 \n");
}

// The user saves a new row, goes back to the page on which this row was still empty, and enters other values there.
// This makes another row. Both rows must be saved, even if the program keeps the report between the requests and calls
// vxOpUpdate() itself.
TEST_F(Visitors, canEnterAnotherRowOnAnOldPage) {
    startReport();
    send(u"AppendRow", page().context() + u" ()");
    const Page empty = page();
    const std::pair<const char16_t*, const char16_t*> entered[] = {
        {u"(2 0 'Zoe')(4 0 'a')", u""}, {u"(2 0 'Yan')(4 0 'b')", u"(3 1)"}, {u"(2 0 'Zoe')(4 0 'a')", u"(3 2)"}};
    for (const int each : {0, 0, 1, 1, 2, 2, 0, 1}) {  // some requests are sent again
        const auto& [values, turn] = entered[each];
        send(nullptr, empty.context() + u" (" + change(empty, 3, values) + u")" + turn);
        EXPECT_EQ(vxOpUpdate(report_, 1, 0), 0);
        vxTransCommit(database_);
    }
    EXPECT_EQ(stored(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\nZoe 5 a\nYan 5 b\nZoe 5 a\n");
}

// The user saves a new row, goes back to the page on which this row was still empty, and deletes the empty row. The
// saved row must stay, even if the program keeps the report and calls vxOpUpdate() itself. But if the page still shows
// the values of the saved row, the user means this row.
TEST_F(Visitors, deleteTheRowThatAnOldPageShows) {
    startReport();
    send(u"AppendRow", page().context() + u" ()");
    const Page old = page();
    const Text16 typed = change(old, 3, u"(2 0 'Zoe')(4 0 'a')");
    const auto sendAndSave = [&](const char16_t* action, const Text16& entries) {
        EXPECT_GE(send(action, old.context() + u" (" + entries + u")"), 0);
        EXPECT_EQ(vxOpUpdate(report_, 1, 0), 0);
        vxTransCommit(database_);
        return shown();
    };
    const std::string others = "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\n";
    EXPECT_EQ(sendAndSave(nullptr, typed), others + "Zoe 5 a\n");
    EXPECT_EQ(sendAndSave(u"DeleteRow", rowOf(old, 3)), others + "Zoe 5 a\n");
    EXPECT_EQ(sendAndSave(u"DeleteRow", typed + rowOf(old, 3)), others);
}

// After fork(), each process makes pages. Each page has an identifier. All identifiers must differ, because a process
// can also receive requests from pages of another process.
TEST_F(Visitors, getPagesWithDifferentIdentifiersFromEachProcess) {
    startReport();
    const auto numberOf = [](const Page& page) { return page.context().substr(0, page.context().find(u" (Columns")); };
    std::set<Text16> numbers = {numberOf(page())};
    int pipes[2] = {};
    ASSERT_EQ(pipe(pipes), 0);
    const pid_t copy = fork();
    if (copy == 0) {
        const Text16 number = numberOf(page());
        _exit(write(pipes[1], number.data(), number.size() * sizeof(char16_t)) < 0);
    }
    waitpid(copy, nullptr, 0);
    char16_t number[40] = {};
    ASSERT_GT(read(pipes[0], number, sizeof number - sizeof(char16_t)), 0);
    numbers.insert(number);
    numbers.insert(numberOf(page()));
    EXPECT_EQ(numbers.size(), 3u);
    for (const int end : pipes) close(end);
}

// The page also contains changes that the program itself has made. They are signed with a seal. So a browser can't send
// changes of its own as if the program had made them.
TEST_F(Visitors, cannotForgeChangesOfTheProgram) {
    startReport();
    const double credit = 99;
    vxSetItemDouble(report_, 2, 3, &credit);
    const Text16 context = page().context();
    startReport();
    EXPECT_EQ(send(nullptr, context + u" ()"), 0);
    EXPECT_EQ(shown(), "Ann 10 secret1\nBob 99 secret2\nCid 30 secret3\n");

    Text16 more = context, sealedTwice = context, without = context;
    more.replace(more.find(u"'99'"), 4, u"'999'");
    sealedTwice.insert(sealedTwice.size() - 1, u"(ModifyRow 0 ((1 0 '1')) ((3 0 '999')))");
    without.erase(without.find(u"(Seal"), without.size() - 1 - without.find(u"(Seal"));
    for (const Text16& forged : {more, sealedTwice, without}) {
        startReport();
        EXPECT_EQ(send(nullptr, forged + u" ()"), -5) << toUtf8(forged);
        EXPECT_EQ(shown(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\n");
    }
    // The page contains a seal, a signature for the changes that the program has made. Only the report that has made
    // the page accepts this seal. Otherwise the changes could be sent to a report that saves them in another table.
    Text16 other = customers;
    other.replace(other.find(u"update=\"customers\""), 18, u"update=\"employees\"");
    startReport(other.c_str());
    EXPECT_EQ(send(nullptr, context + u" ()"), -5);
}

// Values such as passwords are in the page in encrypted form, for the server alone. A user must not be able to send
// them as a value of another row.
TEST_F(Visitors, cannotSendAnEncryptedValueForAnotherRow) {
    startReport();
    vxSetItemString(report_, 1, 4, u"secret4");
    const Page seen = page();
    const Text16 context = seen.context();
    const std::size_t start = context.find(u"(4 2 '"), end = context.find(u"')", start);
    ASSERT_NE(start, context.npos);
    const Text16 locked = context.substr(start + 3, end + 1 - start - 3);
    EXPECT_EQ(send(nullptr, context + u" (" + change(seen, 1, u"(2 " + locked + u")") + u")"), -5);
}

// If several rows have the same key, only the position on the page says which one the user meant.
TEST_F(Visitors, changeARowWithADuplicateKeyOnlyAtItsPosition) {
    execute(u"create table t (id integer, name text)");
    execute(u"insert into t values (7, 'Ann'), (7, 'Bob'), (8, 'Cid')");
    startReport(
        uR"(release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long key=yes name=id dbname="id"))"
        uR"( column=(type=char(9) update=yes name=name dbname="name") retrieve="select id, name from t" update="t"))"
        uR"(column(name=name band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10))");
    EXPECT_EQ(send(nullptr, u"(htmlvx 0) (0) ((ModifyRow 2 ((1 0 '7')) ((2 0 'Eve'))))"), -1);
    EXPECT_EQ(send(nullptr, u"(htmlvx 0) (0) ((ModifyRow 1 ((1 0 '7')) ((2 0 'Eve'))))"), 0) << "it stood there";
}

// In query mode, the user types conditions, and the next retrieve gets only rows that meet them.
TEST_F(Visitors, retrieveRowsByConditions) {
    startReport();
    vxStgFree(report_, vxModify(report_, u"orvex.querymode=yes"));
    const Text16 asked = page().context() + u" ((ModifyRow 0 () ((1 0 '> 1') (2 0 'like ~'B%~''))))";
    EXPECT_EQ(send(nullptr, asked), 0);
    for (const char16_t* refused : {u"(ModifyRow 0 () ((1 0 'many')))", u"(ModifyRow 99 () ((1 0 '2')))",
                                    u"(ModifyRow 0 () ((3 0 '> 5')))", u"(DeleteRow ())", u"(InsertRow 0 ())"})
        EXPECT_LT(send(nullptr, page().context() + u" (" + refused + u")"), 0) << toUtf8(refused);
    // If one condition is wrong, the whole request is refused. The next page shows what the user typed.
    EXPECT_LT(send(nullptr, page().context() + u" ((ModifyRow 0 () ((1 0 '> 100') (2 0 '%B%'))))"), 0);
    for (const char16_t* again : {uR"(htmlvx.setItem(0, 1, "> 100");)", uR"(htmlvx.setItem(0, 2, "%B%");)"})
        EXPECT_NE(page().markup.find(again), Text16::npos) << toUtf8(again);
    const Text16 next = page().context();
    EXPECT_EQ(send(u"Retrieve", {}), 0);

    // The program makes a new report for the next request. The page sends the conditions that the user has typed.
    startReport();
    vxStgFree(report_, vxModify(report_, u"orvex.querymode=yes"));
    EXPECT_EQ(send(nullptr, next + u" ()"), 0);
    vxStgFree(report_, vxModify(report_, u"orvex.querymode=no"));
    EXPECT_EQ(shown(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\n");
    EXPECT_EQ(send(u"Retrieve", {}), 1);
    EXPECT_EQ(shown(), "Bob 20 secret2\n");
}

// If a field has a mask, the user can type conditions in the form in which the field shows values.
TEST_F(Visitors, typeConditionsIntoFieldsWithMasks) {
    const struct {
        const char16_t *type, *mask, *typed, *rows;
    } cases[] = {
        {u"date", u"dd.mm.yyyy", u"01.02.2024", u"('2024-02-01'), ('2023-12-31')"},
        {u"date", u"dd.mm.yyyy", u"> 2024-01-15", u"('2024-02-01'), ('2023-12-31')"},
        {u"char(9)", u"AA-##", u"AB-12", u"('AB12'), ('A')"},
        {u"char(9)", u"AA-##", u"like ~'AB%~'", u"('AB12'), ('A')"},
    };
    for (const auto& [type, mask, typed, rows] : cases) {
        execute(u"drop table if exists t");
        execute(u"create table t (item text)");
        execute((u"insert into t values " + Text16(rows)).c_str());
        startReport((u"release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=" + Text16(type) +
                     uR"( update=yes name=item dbname="item") retrieve="select item from t" update="t"))"
                     uR"(column(name=item band=detail id=1 x="0" y="0" width="90" height="18" tabsequence=10 )"
                     u"editmask.mask=\"" +
                     Text16(mask) + u"\")")
                        .c_str());
        vxStgFree(report_, vxModify(report_, u"orvex.querymode=yes"));
        EXPECT_EQ(send(nullptr, page().context() + u" ((ModifyRow 0 () ((1 0 '" + typed + u"'))))"), 0);
        vxStgFree(report_, vxModify(report_, u"orvex.querymode=no"));
        EXPECT_EQ(vxOpRetrieve(report_, 0, nullptr), 1) << toUtf8(typed);
    }
}

TEST_F(Visitors, doNotGetPasswords) {
    startReport();
    vxSetItemString(report_, 1, 4, u"secret4");
    Page seen = page();
    EXPECT_EQ(seen.markup.find(u"secret"), seen.markup.npos);
    EXPECT_NE(seen.markup.find(u"TYPE=\"password\""), seen.markup.npos);
    EXPECT_EQ(send(u"Update", seen.context() + u" (" + change(seen, 0, u"(4 1 )") + change(seen, 1, u"(4 0 '')") +
                                  change(seen, 2, u"(4 0 'mine')") + u")"),
              1);
    EXPECT_EQ(stored(), "Ann 10 secret4\nBob 20 secret2\nCid 30 mine\n");
}

// Edit styles and validation rules accept only some values. Requests with other values are refused.
TEST_F(Visitors, enterOnlyWhatAWindowWouldAccept) {
    const struct {
        const char16_t *column, *object;  // of the definition
        std::initializer_list<const char16_t*> taken, refused;
    } cases[] = {
        {u"type=char(5)", u"", {u"Apple", u"", nullptr}, {u"Apples"}},
        {u"type=char(9)", u"edit.limit=3 edit.case=upper", {u"abc"}, {u"abcd"}},
        {u"type=char(9)", u"edit.required=yes edit.nilisnull=yes", {u"x"}, {u"", nullptr}},
        {u"type=char(9)", u"edit.displayonly=yes", {}, {u"x"}},
        {u"type=char(9)", u"protect=\"1\"", {}, {u"x"}},
        {u"type=char(9)", u"visible=\"0\"", {}, {u"x"}},
        {u"type=long validation=\"long(gettext()) > 5\"", u"", {u"6"}, {u"5", u"six", u"5000000000"}},
        {u"type=char(9) values=\"open\tO/closed\tC/\"", u"edit.codetable=yes edit.validatecode=yes", {u"O"}, {u"X"}},
        {u"type=char(9) values=\"open\tO/closed\tC/\"", u"ddlb.limit=0", {u"O", u"C"}, {u"X", u"open", nullptr}},
        {u"type=char(9) values=\"open\tO/closed\tC/\"", u"ddlb.limit=0 ddlb.allowedit=yes", {u"O", u"X"}, {}},
        {u"type=long values=\"one\t1/two\t2/\"", u"radiobuttons.columns=1", {u"1", u"2"}, {u"3"}},
        {u"type=char(9)",
         u"checkbox.text=\"\" checkbox.on=\"Y\" checkbox.off=\"N\"",
         {u"Y", u"N"},
         {u"M", u"", nullptr}},
        {u"type=char(9)", u"editmask.mask=\"AA-##\"", {u"AB12", u"ab12"}, {u"1234", u"AB123"}},
        {u"type=number", u"editmask.mask=\"#,##0.0%\"", {u"0.125", u"12.5"}, {u"0.12345"}},
        {u"type=number", u"editmask.mask=\"##0\"", {u"125"}, {u"1250", u"1.5"}},
        {u"type=date", u"editmask.mask=\"mm/dd/yyyy\"", {u"2007-03-05", u"1925-03-05", nullptr}, {u"2007-02-30"}},
        {u"type=date validation=\"date(gettext()) < 1950-01-01\"", u"", {u"1925-03-05"}, {u"2025-03-05"}},
        {u"type=char(9)", u"ddvx.name=none ddvx.displaycolumn=a ddvx.datacolumn=a", {}, {u"x"}},
        {u"type=char(9)", u"inkedit.limit=3", {u"abc"}, {u"abcd"}},
    };
    for (const auto& [column, object, taken, refused] : cases) {
        const Text16 definition =
            u"release 10; orvex(units=1 htmlvx=yes) header(height=0) detail(height=20) summary(height=0) "
            uR"(footer(height=0) table(column=(type=long key=yes name=id dbname="id") column=()" +
            Text16(column) +
            uR"( name=item dbname="item")) data(7, null, ) column(name=id band=detail id=1 x="0" y="0" )"
            uR"(width="50" height="18" tabsequence=10) column(name=item band=detail id=2 x="60" y="0" )"
            uR"(width="90" height="18" tabsequence=20 )" +
            Text16(object) + u")";
        const auto sent = [&](const char16_t* value) {
            vxFree(report_);
            char16_t mistake[256] = {};
            report_ = vxCompile(definition.c_str(), mistake, nullptr, nullptr);
            EXPECT_EQ(vxInstanceInit(report_), 1) << toUtf8(mistake);
            vxSetItemString(report_, 1, 2, u"now");
            return send(nullptr, u"(htmlvx 0) (0) ((ModifyRow 0 ((1 0 '7')) ((2 " +
                                     (value ? u"0 '" + Text16(value) + u"'" : Text16(u"1 ")) + u"))))");
        };
        const std::string name = toUtf8(column) + ' ' + toUtf8(object) + ": ";
        for (const char16_t* value : taken) EXPECT_EQ(sent(value), 0) << name << (value ? toUtf8(value) : "null");
        for (const char16_t* value : refused) EXPECT_EQ(sent(value), -5) << name << (value ? toUtf8(value) : "null");
    }
}

// The user has changed a field, and then another field that makes the first one read-only. Or two new values are only
// valid together. The request does not say in which order the values were typed, but the report must accept them.
TEST_F(Visitors, fillFieldsThatDependOnEachOther) {
    report_ = vxCompile(
        u"release 10; orvex(units=1 htmlvx=yes) detail(height=20) table(column=(type=long key=yes name=id "
        uR"(dbname="id"))"
        uR"( column=(type=char(1) name=done dbname="done"))"
        uR"( column=(type=long name=low dbname="low" validation="long(gettext()) <= high"))"
        uR"( column=(type=long name=high dbname="high" validation="long(gettext()) >= low")) data(7, "N", 1, 5))"
        uR"(column(name=done band=detail id=2 x="0" y="0" width="50" height="18" tabsequence=10))"
        uR"(column(name=low band=detail id=3 x="60" y="0" width="50" height="18" tabsequence=20)"
        uR"_( protect="0~tif(done = 'Y', 1, 0)"))_"
        uR"(column(name=high band=detail id=4 x="120" y="0" width="50" height="18" tabsequence=30))",
        nullptr, nullptr, nullptr);
    ASSERT_EQ(vxInstanceInit(report_), 1);
    const auto type = [&](const Text16& values) {
        return send(nullptr, u"(htmlvx 0) (0) ((ModifyRow 0 ((1 0 '7')) (" + values + u")))");
    };
    EXPECT_EQ(type(u"(3 0 '9')(4 0 '8')"), -5);
    EXPECT_EQ(type(u"(3 0 '8')(4 0 '9')"), 0);
    EXPECT_EQ(type(u"(2 0 'Y')(3 0 '2')"), 0);
    EXPECT_EQ(type(u"(3 0 '3')"), -5) << "protected by now";
}

// If one value can't be stored, the next page still has the other values that the user typed.
TEST_F(Visitors, keepValidValuesIfAnotherIsRefused) {
    startReport();
    const Page seen = page();
    EXPECT_EQ(send(u"PageNext", seen.context() + u" (" + change(seen, 0, u"(2 0 'Annie')") +
                                    change(seen, 1, u"(2 0 'much too long')") + u")"),
              -5);
    EXPECT_EQ(shown(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\n");
    const Text16 next = page().markup;
    EXPECT_NE(next.find(uR"(htmlvx.setItem(0, 2, "Annie");)"), next.npos);
    EXPECT_EQ(next.find(u"htmlvx.setItem(1"), next.npos);
    EXPECT_EQ(send(u"PageNext", page().context() + u" ()"), 0);
    EXPECT_EQ(page().markup.find(u"htmlvx.setItem("), next.npos);
}

// Returns a definition whose updates compare each value with the one that was retrieved.
static Text16 customersCompared() {
    Text16 definition = customers;
    return definition.replace(definition.find(u"updatewhere=0"), 13, u"updatewhere=1");
}

// The page contains a value that cannot be saved, so the request is refused, and the user gets the page again. If
// another user has saved a new value in the meantime, the page must show it, and not what this user typed there.
// Otherwise the next save would overwrite it without notice.
TEST_F(Visitors, seeTheChangesOfOthersAfterARefusedRequest) {
    const Text16 definition = customersCompared();
    startReport(definition.c_str());
    const Page seen = page();
    execute(u"update customers set name = 'Anna' where id = 1");
    startReport(definition.c_str());
    const auto typed = [&](int row, const char16_t* name, const char16_t* before) {
        return u"(ModifyRow " + Page::number(row) + u" " + seen.key(row) + u" ((2 0 '" + name + u"')) ((2 0 '" +
               before + u"')))";
    };
    EXPECT_EQ(send(u"Update", seen.context() + u" (" + typed(0, u"Annie", u"Ann") + typed(1, u"Bobby", u"Bob") +
                                  typed(2, u"much too long", u"Cid") + u")"),
              -5);
    const Text16 next = page().markup;
    EXPECT_EQ(next.find(u"htmlvx.setItem(0"), next.npos);
    EXPECT_NE(next.find(uR"(htmlvx.setItem(1, 2, "Bobby");)"), next.npos);
}

// Another user changes a value while the page in the browser still shows the old one. When the browser sends this page,
// the program makes a new report for the request. This report retrieves the new value, which must not be overwritten.
TEST_F(Visitors, overwriteNoValueThatTheyHaveNotSeen) {
    const Text16 definition = customersCompared();
    startReport(definition.c_str());
    const Page seen = page();
    execute(u"update customers set name = 'Anna' where id = 1");
    for (const auto& [before, result] : {std::pair(u"Ann", -1), std::pair(u"Anna", 1)}) {
        startReport(definition.c_str());
        const Text16 typed = u"(ModifyRow 0 " + seen.key(0) + u" ((2 0 'Annie')) ((2 0 '" + before + u"')))";
        EXPECT_EQ(send(u"Update", seen.context() + u" (" + typed + u")"), result);
        EXPECT_EQ(stored().substr(0, 6), result == 1 ? "Annie " : "Anna 1");
    }
}

// If the table has a timestamp, an update compares only the key and the timestamp with the database. The page has no
// timestamp, but the values that the user has seen. Another user's change of any of them must be noticed.
TEST_F(Visitors, overwriteNoValueInATableWithATimestamp) {
    execute(
        u"create table watched (id integer primary key, name text, credit integer, word text, "
        u"version rowversion default 1)");
    execute(
        u"create trigger touch after update of name, credit, word on watched begin "
        u"update watched set version = version + 1 where id = new.id; end");
    execute(u"insert into watched select *, 1 from customers");
    Text16 definition = customers;
    const auto replace = [&](std::u16string_view from, std::u16string_view to) {
        definition.replace(definition.find(from), from.size(), to);
    };
    replace(u" retrieve=\"select id, name, credit, word from customers",
            uR"( column=(type=timestamp name=version dbname="version"))"
            u" retrieve=\"select id, name, credit, word, version from watched");
    replace(u"update=\"customers\"", u"update=\"watched\"");
    startReport(definition.c_str());
    const Page seen = page();
    EXPECT_NE(seen.markup.find(u"comparedColumns = [2, 3, 4]"), seen.markup.npos);
    const auto save = [&](const Text16& changes) {
        startReport(definition.c_str());
        return send(u"Update", seen.context() + u" (" + changes + u")");
    };
    const auto typed = [&](int row, const char16_t* name, const char16_t* before) {
        return u"(ModifyRow " + Page::number(row) + u" " + seen.key(row) + u" ((2 0 '" + name + u"')) (" + before +
               u"))";
    };
    const Text16 anna = typed(0, u"Anna", u"(2 0 'Ann')(3 0 '10')");
    EXPECT_EQ(save(anna), 1);
    EXPECT_EQ(save(anna + typed(1, u"Bert", u"(2 0 'Bob')(3 0 '20')")), 1) << "the first answer was lost";
    execute(u"update watched set credit = 31 where id = 3");
    EXPECT_EQ(save(typed(2, u"Cyd", u"(2 0 'Cid')(3 0 '30')")), -1);
    EXPECT_EQ(save(typed(2, u"Cyd", u"(2 0 'Cid')(3 0 '31')")), 1) << "this page shows the new credit";
    startReport(definition.c_str());
    EXPECT_EQ(shown(), "Anna 10 secret1\nBert 20 secret2\nCyd 31 secret3\n");
}

// The program can tell the user why a value was not saved: it gets the message of the database, or the code -3 if
// another user has changed the row.
TEST_F(Visitors, getTheReasonWhyAValueIsNotSaved) {
    const Text16 definition = customersCompared();
    execute(u"create unique index names on customers (name)");
    const struct {
        const char16_t *typed, *before;
        int code;
        const char* reason;
    } cases[] = {{u"Bob", u"Ann", 2067, "UNIQUE constraint failed: customers.name"}, {u"Eve", u"Anna", -3, ""}};
    for (const auto& [typed, before, code, reason] : cases) {
        startReport(definition.c_str());
        const Page seen = page();
        EXPECT_EQ(send(u"Update", seen.context() + u" ((ModifyRow 0 " + seen.key(0) + u" ((2 0 '" + typed +
                                      u"')) ((2 0 '" + before + u"'))))"),
                  -1);
        page();  // makes the next page, which must not replace the error message
        char16_t text[256] = {};
        EXPECT_EQ(vxTransError(database_, text, 256), code);
        EXPECT_NE(toUtf8(text).find(reason), std::string::npos) << toUtf8(text);
        vxTransCommit(database_);
        EXPECT_EQ(vxTransError(database_, text, 256), 0);
    }
}

// If a request is refused, the next page shows the typed values again, but only in the row for which they were typed.
// Meanwhile, the program may have sorted the report, or retrieved other rows.
TEST_F(Visitors, getTypedValuesBackOnlyInTheSameRow) {
    startReport();
    const auto refuse = [&] {
        const Page seen = page();
        return send(u"Update", seen.context() + u" (" + change(seen, 0, u"(2 0 'Annie')") +
                                   change(seen, 1, u"(2 0 'much too long')") + u")");
    };
    EXPECT_EQ(refuse(), -5);
    vxOpSetSort(report_, u"id D");
    vxOpSort(report_);
    EXPECT_NE(page().markup.find(uR"(htmlvx.setItem(2, 2, "Annie");)"), Text16::npos);
    vxOpSetSQLSelect(report_, u"select id, name, credit, word from customers where id > 1 order by id");
    vxOpRetrieve(report_, 0, nullptr);
    EXPECT_EQ(page().markup.find(u"htmlvx.setItem("), Text16::npos);
}

TEST_F(Visitors, canChangeNothingIfFieldsAreDisabled) {
    for (const char16_t* setting : {u"orvex.htmlgen.displayonly=yes", u"orvex.htmlgen.controldisable=yes"}) {
        startReport();
        const Page seen = page();  // the page was made before the program disabled the fields
        vxStgFree(report_, vxModify(report_, setting));
        EXPECT_EQ(send(u"PageNext", seen.context() + u" (" + change(seen, 0, u"(2 0 'Eve')") + u")"), -2);
        EXPECT_EQ(send(u"DeleteRow", seen.context() + u" (" + rowOf(seen, 0) + u")"), -2);
        EXPECT_EQ(send(u"PageNext", seen.context() + u" ()"), 0);
        EXPECT_EQ(shown(), "Ann 10 secret1\nBob 20 secret2\nCid 30 secret3\n");
    }
}

// If a request is refused, the rows stay exactly as they were, including which of them count as changed.
TEST_F(Visitors, changeNothingIfARequestIsRefused) {
    std::minstd_rand random(givenNumber("ORVEX_SEED", 1));
    const auto oneOf = [&](std::initializer_list<const char16_t*> texts) {
        return Text16(texts.begin()[random() % texts.size()]);
    };
    const auto row = [&] { return oneOf({u"0", u"1", u"2", u"3", u"7"}); };
    const auto key = [&] {
        return oneOf({u"((1 0 '1'))", u"((1 0 '2'))", u"((1 0 '3'))", u"((1 0 '9'))", u"((1 1 ))"});
    };
    const auto values = [&] {
        return u"(" + oneOf({u"(2 0 'Eve')", u"(1 0 '5')", u"(2 1 )", u""}) +
               oneOf({u"(4 0 'word')", u"(3 0 '99')", u"(2 0 'much too long')", u"(1 0 'x')", u"", u""}) + u")";
    };
    const auto entry = [&]() -> Text16 {
        switch (random() % 5) {
            case 0:
                return u"(DeleteRow " + key() + u")";
            case 1:
                return u"(InsertRow " + row() + u" " + values() + u")";
            case 2:
                return u"(UnModifyRow " + row() + u")";
            case 3:
                return u"(Row " + row() + u" (" + key() + u"))";
            default:
                return u"(ModifyRow " + row() + u" " + key() + u" " + values() + u")";
        }
    };
    const auto marked = [&] {
        std::string all = shown() + std::to_string(vxOpDeletedCount(report_));
        for (int each = 1; each <= vxOpRowCount(report_); ++each)
            for (int column = 0; column <= 4; ++column)
                all += std::to_string(vxGetItemStatus(report_, each, column, 0));
        return all;
    };
    int refused = 0, done = 0;
    for (int request = 0; request < 600; ++request) {
        if (request % 6 == 0) startReport();
        Text16 context = u"(htmlvx 0) (0 ";
        for (auto count = random() % 2; count > 0; --count) context += entry();
        context += u") (";
        for (auto count = random() % 4; count > 0; --count) context += entry();
        const std::string before = marked();
        const bool isRefused = send(random() % 2 ? u"PageNext" : u"DeleteRow", context + u")") < 0;
        ++(isRefused ? refused : done);
        ASSERT_TRUE(!isRefused || marked() == before) << toUtf8(context);
    }
    EXPECT_GT(std::min(refused, done), 60);
}

}  // namespace
