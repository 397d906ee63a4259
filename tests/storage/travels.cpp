// Copies of reports must behave like the original. Random steps are carried out in two equal reports, each with its own
// database. Now and then, the second report is replaced: by a copy that is made from its full state, or by a new report
// that receives its changes. After each update, both databases must contain the same rows.
//
// Another test prints two equal reports after each step. Now and then, the second one is replaced by a copy from its
// full state or from a file. The pages must be equal, with all nested reports, even while the copy has no database.
//
//     ORVEX_STORIES=500 ORVEX_SEED=7 test_storage --gtest_filter='Travels*'
#include "engine/data/nest.h"
#include "orvex/changes.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/storage.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/command.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <random>
#include <string>

namespace {

// Only a few nested reports stay in memory. The others are retrieved again, as in a report with many thousands of rows.
const bool keepsFew = (ReadRows::most = 0, ReadRows::minSets = 2, true);

// The select list leaves out photo, so the rows don't bring it along; the tableblob names the
// table and finds the row by id. The nested report travels_inner gets the id of its row as its
// argument.
constexpr const char* outer = R"(release 10;
orvex(units=1) detail(height=60)
table(column=(type=long key=yes update=yes name=id dbname="products.id")
 column=(type=char(20) update=yes name=name dbname="products.name")
 column=(type=blob name=photo dbname="products.photo")
 column=(type=decimal(2) update=yes name=price dbname="products.price")
 retrieve="select id, name, price from products order by id" update="products" updatewhere=1 updatekeyinplace=yes)
column(band=detail id=2 x="0" y="0" width="90" height="18")
tableblob(band=detail id=3 x="0" y="20" width="40" height="30" table="products" keyclause="id = :id" template="" clientname="name")
report(band=detail name=part dataobject="travels_inner" nest_arguments=(("id")) x="100" y="0" width="100" height="50")
)";
// The argument product picks the lines of one product. The name travels_inner, by which the outer
// report refers to this one, comes from the file that the tests write.
constexpr const char* inner = R"(release 10;
orvex(units=1) detail(height=18)
table(column=(type=long key=yes update=yes name=line dbname="lines.line")
 column=(type=long update=yes name=product dbname="lines.product")
 column=(type=char(20) update=yes name=text dbname="lines.text")
 column=(type=datetime update=yes name=at dbname="lines.at")
 arguments=(("product", number))
 retrieve="select line, product, text, at from lines where product = :product order by line"
 update="lines" updatewhere=1 updatekeyinplace=yes)
column(band=detail id=3 x="0" y="0" width="90" height="18")
)";
// Prices have more decimals in the database than their column shows. Some dates are written with a "T" before the time.
constexpr const char* rows =
    "create table products (id integer primary key, name text, photo blob, price decimal(10, 4));"
    "create table lines (line integer primary key, product integer, text text, at datetime);"
    "insert into products values (1,'a',x'01',1.2345),(2,'b',null,2),(3,'c',x'0303',3.999),(4,'d',null,null),"
    "(5,'e',x'05',5.0001);"
    "insert into lines (line, product, text) values (11,1,'x'),(12,1,'y'),(21,2,'z'),(31,3,'u'),(32,3,'v'),(33,3,'w');"
    "update lines set at = '2024-01-31T10:20:30' where line <> 12;";

// A report with a database file and a connection of its own. The report can be replaced by a copy,
// while the database and the connection stay. Therefore, ask report() and part() for the handle
// again after each replacement.
class Side {
public:
    // The folder must end with a slash, because the name is appended directly. An old file is
    // removed first, or the create statements would fail on tables that exist already. open()
    // comes last since it needs the folder and the transaction.
    Side(const std::string& folder, const std::string& name) : folder_(fromUtf8(folder)), database_(folder + name) {
        std::filesystem::remove(database_);
        // The shell gets the statements within double quotes, so they may contain single quotes
        // but no double ones.
        outputOf("sqlite3 " + database_ + " \"" + rows + "\"");
        transaction_ = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database_).c_str(), u"", u"", u"");
        report_ = open();
    }
    // The report goes first, while its connection still exists.
    ~Side() {
        vxFree(report_);
        vxTransDisconnect(transaction_);
    }
    Side(const Side&) = delete;
    Side& operator=(const Side&) = delete;

    VX_HANDLE report() const { return report_; }
    VX_HANDLE part() const { return vxOpGetChildWindow(report_, u"part"); }

    // Saves the outer rows, then the nested ones, and commits in any case: a failed update stops
    // neither the next one nor the commit, which stands on the left of && for this reason. The
    // result is false if one of them failed.
    bool update() {
        bool isWhole = vxOpUpdate(report_, 0, 0) == 0;
        if (const VX_HANDLE lines = part()) {
            // prepare() has given the transaction to the outer report, so the nested one gets it
            // here.
            vxSetTrans(lines, transaction_);
            isWhole &= vxOpUpdate(lines, 0, 0) == 0;
        }
        return vxTransCommit(transaction_) == 0 && isWhole;
    }
    // The change comes from another process, so the report isn't told about it and keeps what it
    // has retrieved.
    void somebodyElse(const std::string& statement) const {
        outputOf("sqlite3 " + database_ + " \"" + statement + "\"");
    }
    std::string content() const { return outputOf("sqlite3 " + database_ + " .dump"); }

    // vxSetFullState() makes the copy and a storage with its rows, which are loaded after
    // vxInstanceInit(). The storage can be released once it has been read. The old report lives
    // until its blob is freed. At last the copy gets the folder and the transaction, so that it
    // can find nested reports and save.
    void goThroughFullState() {
        void* blob = nullptr;
        int count = 0;
        const int length = vxGetFullState(report_, &blob, &count);
        VX_STORAGE* storage = nullptr;
        VX_HANDLE next = 0;
        // A failed ASSERT leaves this method but not the test, and report_ is still the old report
        // then.
        ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &next), 3);
        vxFreeBlob(report_, blob);
        vxInstanceInit(next);
        ASSERT_EQ(vxLoadDataStorage(storage, next, 1), 0);
        storage->table->Release(storage);
        vxFree(report_);
        report_ = next;
        prepare(report_);
    }
    // Sends the changes to a new report, which has retrieved the same rows and now takes the place of this one.
    void sendChanges() {
        void* blob = nullptr;
        int count = 0;
        const int length = vxGetChanges(report_, &blob, &count);
        // Without changes there is nothing to send, and the report stays in place.
        if (length <= 0) return;
        // open() retrieves from the same database. Nothing has been saved in it yet, so the new
        // report starts with the rows that this one once got, and the changes fit.
        const VX_HANDLE next = open();
        ASSERT_EQ(vxSetChanges(next, blob, length), 0);
        vxFreeBlob(report_, blob);
        vxFree(report_);
        report_ = next;
    }

private:
    // The folder and the transaction must be set before vxRetrieve(): the rows need the
    // connection, and the nested report is found by name in the folder.
    VX_HANDLE open() const {
        const VX_HANDLE report = vxCompile(fromUtf8(outer).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(report);
        prepare(report);
        vxRetrieve(report, nullptr, 0);
        return report;
    }
    void prepare(VX_HANDLE report) const {
        const char16_t* const folders[] = {folder_.c_str()};
        vxSetLibrary(report, folders, 1);
        vxSetTrans(report, transaction_);
    }

    const Text folder_;
    const std::string database_;
    VX_HANDLE transaction_ = 0, report_ = 0;
};

// One random step. The row may be greater than the number of rows, since the functions below take
// the remainder. Equal reports thus choose the same row. The value makes new texts, bytes and keys
// differ.
struct Step {
    int kind, row, value;
};

void setNumber(VX_HANDLE report, int row, int column, double number) { vxSetItemDouble(report, row, column, &number); }

constexpr int photo = 3;
std::string carryOut(VX_HANDLE report, const Step& step) {
    // With 3 rows, 7 becomes 7 % 3 + 1 = 2. Without rows, row is 0.
    const int count = vxOpRowCount(report), row = count ? step.row % count + 1 : 0;
    const Text text = fromUtf8("n" + std::to_string(step.value));
    // The value 7 gives 7 % 5 + 1 = 3 bytes, each the letter A + 7, so HHH.
    const std::string bytes(static_cast<std::size_t>(step.value % 5 + 1), static_cast<char>('A' + step.value % 26));
    const std::string at = " of row " + std::to_string(row);
    switch (step.kind) {
        case 0:
            vxSetItemString(report, row, 2, text.c_str());
            return "name" + at;
        case 1:
            vxSetItemBytes(report, row, photo, bytes.data(), static_cast<int>(bytes.size()));
            return "photo" + at;
        case 2:
            vxSetItemBytes(report, row, photo, nullptr, 0);
            return "no photo" + at;
        case 3:
            // The last row stays, so that later steps have a row to work on.
            if (count > 1) vxOpDeleteRow(report, row);
            return "delete" + at;
        case 4: {
            // The new ids start at 101, and the value grows with every step, so they can't meet
            // the ids 1 to 5 or each other.
            const int made = vxOpInsertRow(report, 0, 0);
            setNumber(report, made, 1, 100 + step.value);
            vxSetItemString(report, made, 2, text.c_str());
            return "insert";
        }
        case 5:
            // This sets the filter without applying it. The rows change when a later step of kind
            // 6 does so, and a copy made in between must carry a filter that is set but not yet
            // applied.
            vxOpSetFilter(report, step.value % 2 ? u"" : u"id <> 3");
            return "set the filter";
        case 6:
            return vxOpFilter(report), "filter";
        case 7:
            vxOpSetSort(report, step.value % 2 ? u"id A" : u"name D, id A");
            return vxOpSort(report), "sort";
        default:
            return "nothing";
    }
}
std::string carryOutWithin(VX_HANDLE lines, const Step& step) {
    const int count = vxOpRowCount(lines), row = count ? step.row % count + 1 : 0;
    if (step.kind == 0 && count)
        return vxSetItemString(lines, row, 3, fromUtf8("t" + std::to_string(step.value)).c_str()), "line";
    if (step.kind == 1 && count > 1) return vxOpDeleteRow(lines, row), "delete a line";
    if (step.kind == 2) {
        const int made = vxOpInsertRow(lines, 0, 0);
        // New keys start above 1000, away from the 11 to 33 of the table. The product is 1,
        // whichever row the lines belong to.
        setNumber(lines, made, 1, 1000 + step.value);
        setNumber(lines, made, 2, 1);
        return "insert a line";
    }
    return "no line";
}

int numberFrom(const char* variable, int otherwise) {
    const char* given = std::getenv(variable);
    return given ? std::atoi(given) : otherwise;
}

// A report travels: it is replaced by a copy that is made from its full state, or by a new report that gets its
// changes.
TEST(Travels, doNotChangeWhichRowsAReportSaves) {
    const std::string folder = testing::TempDir() + "orvex_travels/";
    std::filesystem::create_directories(folder);
    // The stream is a temporary, so the file is closed and complete at the end of the line, before
    // a report looks for it.
    std::ofstream(folder + "travels_inner.orvex") << inner;
    const int stories = numberFrom("ORVEX_STORIES", 10), seed = numberFrom("ORVEX_SEED", 1);
    for (int story = 0; story < stories; ++story) {
        // Each story has its own start value, which is also printed in a failure. To repeat story
        // 9 alone, set ORVEX_SEED=9 and ORVEX_STORIES=1.
        std::mt19937 random(static_cast<unsigned>(seed + story));
        // std::mt19937 yields the same numbers with each standard library. The plain remainder
        // keeps this, whereas the results of a std distribution may differ.
        const auto any = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
        Side stays(folder, "stays.db"), travels(folder, "travels.db");
        std::string told = "story " + std::to_string(seed + story) + ":";
        int value = 0;
        const bool sendsChanges = any(3) == 0;  // then no nested rows are changed, because their changes can't be sent
        for (int i = 0; i < 12; ++i) {
            // Braces evaluate from left to right, so the random numbers are drawn in a fixed
            // order. If changes are to be sent, the kinds end at 4, so there is no filter or sort.
            const Step step = {any(sendsChanges ? 5 : 8), any(10), ++value};
            if (!sendsChanges && any(4) == 0 && vxOpRowCount(stays.report()) > 0) {
                const Step within = {any(3), any(10), ++value};
                told += " " + carryOutWithin(stays.part(), within) + ",";
                carryOutWithin(travels.part(), within);
            } else {
                told += " " + carryOut(stays.report(), step) + ",";
                carryOut(travels.report(), step);
            }
            if (!sendsChanges && any(3) == 0) told += " TRAVEL,", travels.goThroughFullState();
        }
        // This is left out when changes are sent, because the new report in sendChanges() would
        // retrieve after the other user and so start from other data than the report that stays.
        if (!sendsChanges && any(3) == 0) {
            const std::string photo = "update products set photo = x'99' where id = " + std::to_string(any(5) + 1);
            told += " somebody else: " + photo;
            for (const Side* side : {&stays, &travels}) side->somebodyElse(photo);
        }
        if (sendsChanges) told += " SEND,", travels.sendChanges();
        const bool isStored = stays.update();
        // An update may fail, for example because of somebody else's photo, but then it must fail
        // in both, and both databases must still be equal.
        ASSERT_EQ(travels.update(), isStored) << told;
        ASSERT_EQ(travels.content(), stays.content()) << told;
    }
}

// If another user has changed a photo since it was retrieved, the copy of a report must refuse to overwrite this photo,
// as the original report does.
TEST(Travels, doNotOverwritePhotosOfOtherUsers) {
    const std::string folder = testing::TempDir() + "orvex_travels/";
    std::filesystem::create_directories(folder);
    std::ofstream(folder + "travels_inner.orvex") << inner;
    // The photo is set either before the copy is made or in the copy itself. Row 1 has an old
    // photo to compare with, row 2 has none. The last case shows that the copy does save if there
    // is no other user.
    const struct {
        const char* name;
        int row;  // row 2 has no photo at first
        bool isSetBefore, isOtherQuicker;
    } cases[] = {{"exchanged", 1, true, true},
                 {"exchanged there", 1, false, true},
                 {"first", 2, true, true},
                 {"first there", 2, false, true},
                 {"alone", 1, true, false}};
    for (const auto& [name, row, isSetBefore, isOtherQuicker] : cases) {
        Side side(folder, "quicker.db");
        if (isSetBefore) vxSetItemBytes(side.report(), row, photo, "mine", 4);
        side.goThroughFullState();
        if (!isSetBefore) vxSetItemBytes(side.report(), row, photo, "mine", 4);
        // Without a where, this changes every product, also the one that had no photo.
        if (isOtherQuicker) side.somebodyElse("update products set photo = x'99'");
        EXPECT_EQ(side.update(), !isOtherQuicker) << name;
    }
}

// Definitions of reports that are nested in the printed report. A copy of the printed report contains these definitions
// and the nested rows. It does not know the folder of the definitions, and has no database until it is connected again.
constexpr struct {
    // The name is that of the file without its ending, by which dataobject refers to the
    // definition.
    const char *name, *definition;
} within[] = {
    {"travels_word", R"(release 10; orvex(units=1) detail(height=18)
table(column=(type=char(9) name=word dbname="word") arguments=(("kind", string)) retrieve="select word from words where kind = :kind")
column(band=detail id=1 x="0" y="0" width="90" height="18"))"},
    {"travels_address", R"(release 10; orvex(units=1) detail(height=18)
table(column=(type=char(9) name=street dbname="street") retrieve="select street from address")
column(band=detail id=1 x="0" y="0" width="90" height="18"))"},
    {"travels_lots", R"(release 10; orvex(units=1) detail(height=40)
table(column=(type=long key=yes update=yes name=lot dbname="lots.lot") arguments=(("product", number))
 retrieve="select lot from lots where product = :product order by lot" update="lots" updatewhere=1)
column(band=detail id=1 x="0" y="0" width="50" height="18")
report(band=detail name=paid dataobject="travels_payments" nest_arguments=(("lot")) x="60" y="0" width="60" height="40"))"},
    {"travels_payments", R"(release 10; orvex(units=1) detail(height=18)
table(column=(type=long name=amount dbname="amount") arguments=(("lot", number))
 retrieve="select amount from payments where lot = :lot order by amount")
column(band=detail id=1 x="0" y="0" width="60" height="18"))"},
};
// There is a nested report in the page header and footer, the summary, the group header and
// trailer, and the detail band. travels_lots has travels_payments within it, so there are three
// levels. The rows are retrieved in the order of kind, because a group begins where kind changes.
constexpr const char* sheet = R"(release 10;
orvex(units=1) header(height=20) detail(height=100) summary(height=20) footer(height=20)
table(column=(type=long name=id dbname="id") column=(type=char(9) name=kind dbname="kind")
 retrieve="select id, kind from products order by kind, id")
group(level=1 header.height=20 trailer.height=20 by=("kind"))
report(band=header name=top dataobject="travels_address" x="0" y="0" width="90" height="18")
report(band=footer name=bottom dataobject="travels_address" x="0" y="0" width="90" height="18")
report(band=summary name=last dataobject="travels_address" x="100" y="0" width="90" height="18")
report(band=header.1 name=begins dataobject="travels_word" nest_arguments=(("kind")) x="0" y="0" width="90" height="18")
report(band=trailer.1 name=ends dataobject="travels_word" nest_arguments=(("kind")) x="100" y="0" width="90" height="18")
column(band=detail id=1 x="0" y="0" width="50" height="18")
report(band=detail name=part dataobject="travels_lots" nest_arguments=(("id")) x="60" y="0" width="200" height="90")
)";
// Product 4 has no lots, so its nested report is empty. Product 1 has the lots 11 and 12. Lot 11
// has the payments 1101 and 1102, and lot 12 has none, because 12 is divisible by 3.
constexpr const char* goods =
    "create table products (id integer primary key, kind text); create table words (kind text, word text);"
    "create table lots (lot integer primary key, product integer); create table payments (lot integer, amount integer);"
    "create table address (street text); insert into address values ('Kade 1');"
    "insert into words values ('a','Apples'),('b','Beans'),('c','Corn');"
    "insert into products values (1,'a'),(2,'a'),(3,'b'),(4,'b'),(5,'b'),(6,'c'),(7,'c'),(8,'c');"
    "insert into lots select id * 10 + n, id from products, (select 1 as n union select 2) where id <> 4;"
    "insert into payments select lot, lot * 100 + n from lots, (select 1 as n union select 2) where lot % 3 > 0;";

// A report that can be replaced by a copy and printed. The transaction is borrowed: whoever passes
// it must disconnect it after this object is gone.
class Printed {
public:
    Printed(std::string folder, VX_HANDLE transaction) : folder_(std::move(folder)), transaction_(transaction) {
        report_ = vxCompile(fromUtf8(sheet).c_str(), nullptr, nullptr, nullptr);
        const Text place = fromUtf8(folder_);
        const char16_t* const folders[] = {place.c_str()};
        vxSetLibrary(report_, folders, 1);
        vxInstanceInit(report_);
        connect();
        vxRetrieve(report_, nullptr, 0);
    }
    ~Printed() { vxFree(report_); }
    Printed(const Printed&) = delete;
    Printed& operator=(const Printed&) = delete;

    VX_HANDLE report() const { return report_; }
    bool isConnected() const { return isConnected_; }
    void connect() { isConnected_ = vxSetTrans(report_, transaction_) == 0; }

    // The definition and the rows come from the same file in two steps: vxLoadFile() makes the
    // report, and after vxInstanceInit() vxLoadData() fills it.
    void goThroughFile() {
        const Text file = fromUtf8(folder_ + "travels.vxr");
        ASSERT_GE(vxOpSaveAs(report_, file.c_str(), VX_SAVE_REPORT, VX_ENCODING_UTF8), 0);
        const VX_HANDLE next = vxLoadFile(file.c_str(), nullptr);
        vxInstanceInit(next);
        ASSERT_EQ(vxLoadData(file.c_str(), next), 0);
        goOnWith(next);
    }
    // Unlike in Side, the copy gets neither folder nor transaction. It must print from what the
    // state contains.
    void goThroughFullState() {
        void* blob = nullptr;
        int count = 0;
        const int length = vxGetFullState(report_, &blob, &count);
        VX_STORAGE* storage = nullptr;
        VX_HANDLE next = 0;
        ASSERT_EQ(vxSetFullState(0, blob, nullptr, length, &storage, &next), 3);
        vxFreeBlob(report_, blob);
        vxInstanceInit(next);
        ASSERT_EQ(vxLoadDataStorage(storage, next, 1), 0);
        storage->table->Release(storage);
        goOnWith(next);
    }

    // Prints into a PDF file and returns its text as pdftotext lays it out, so that the places of
    // the words count too. Both reports of the test use the same file, which works because it is
    // read before the other one prints.
    std::string words() const {
        const std::string file = folder_ + "travels.pdf";
        vxStgFree(report_, vxModify(report_, fromUtf8("orvex.print.filename=\"" + file + "\"").c_str()));
        // After a failure the file isn't read, because it may still have the pages of an earlier
        // print.
        if (vxPrintObject(report_, 0, 0) != 0) return "not printed";
        return outputOf("pdftotext -layout " + file + " -");
    }

private:
    void goOnWith(VX_HANDLE next) {
        vxFree(report_);
        report_ = next;
        isConnected_ = false;
    }

    const std::string folder_;
    const VX_HANDLE transaction_;
    VX_HANDLE report_ = 0;
    bool isConnected_ = false;
};

std::string carryOutOnSheet(VX_HANDLE report, const Step& step) {
    const int count = vxOpRowCount(report), row = count ? step.row % count + 1 : 0;
    // Each order begins with kind, so the rows of a group stay together.
    constexpr const char16_t* orders[] = {u"kind A, id A", u"kind D, id A", u"kind A, id D"};
    constexpr const char16_t* filters[] = {u"", u"id <> 3", u"kind <> 'b'", u"id > 2"};
    switch (step.kind) {
        case 0:
            vxOpSetSort(report, orders[step.row % 3]);
            return vxOpSort(report), "sort " + toUtf8(orders[step.row % 3]);
        case 1:
            vxOpSetFilter(report, filters[step.row % 4]);
            return vxOpFilter(report), "filter " + toUtf8(filters[step.row % 4]);
        case 2: {
            const int made = vxOpInsertRow(report, 0, 0);
            // No product in the database has such an id, so the new row has no lots.
            setNumber(report, made, 1, 100 + step.value);
            vxSetItemString(report, made, 2, step.row % 2 ? u"a" : u"c");
            return "insert";
        }
        case 3:
            if (count > 1) vxOpDeleteRow(report, row);
            return "delete row " + std::to_string(row);
        case 4: {
            const VX_HANDLE lots = vxOpGetChildWindow(report, u"part");
            if (vxOpRowCount(lots) > 0) vxOpDeleteRow(lots, 1);
            return "delete a lot";
        }
        default: {
            // With id + 1, the row of product 1 shows the lots of product 2.
            const bool isNext = step.row % 2 == 0;
            vxStgFree(report, vxModify(report, isNext ? u"part.nest_arguments=((\"id + 1\"))"
                                                      : u"part.nest_arguments=((\"id\"))"));
            return isNext ? "lots of the next" : "lots of its own";
        }
    }
}

// A report travels: it is replaced by a copy that is made from its full state or from a file.
TEST(Travels, doNotChangeWhatAReportPrints) {
    const std::string folder = testing::TempDir() + "orvex_sheets/", database = folder + "goods.db";
    std::filesystem::create_directories(folder);
    std::filesystem::remove(database);
    for (const auto& [name, definition] : within) std::ofstream(folder + name + ".orvex") << definition;
    outputOf("sqlite3 " + database + " \"" + goods + "\"");
    // One connection serves all reports, since this test saves nothing to the database.
    const VX_HANDLE transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(database).c_str(), u"", u"", u"");
    const int stories = numberFrom("ORVEX_STORIES", 4), seed = numberFrom("ORVEX_SEED", 1);
    for (int story = 0; story < stories; ++story) {
        std::mt19937 random(static_cast<unsigned>(seed + story));
        const auto any = [&](int below) { return static_cast<int>(random() % static_cast<unsigned>(below)); };
        Printed stays(folder, transaction), travels(folder, transaction);
        std::string told = "story " + std::to_string(seed + story) + ":";
        const bool changesLots =
            // Each story either deletes nested rows or changes the arguments of the nested report, but not both. After
            // a change of the arguments, the nested rows are retrieved again. A copy from a file would then show the
            // deleted rows, because files do not store which rows were deleted.
            any(2) == 0;
        for (int i = 0; i < 8; ++i) {
            // 0 is the full state, 1 the file, and 2 and 3 leave the report in place, so about
            // half of the steps begin with a new copy.
            if (const int way = any(4); way < 2) {
                told += way ? " FILE," : " FULL STATE,";
                way ? travels.goThroughFile() : travels.goThroughFullState();
            }
            if (any(4) == 0) told += " CONNECT,", travels.connect();
            // Stories that change lots draw the kinds 0 to 4. The others draw 0 to 3, and also 4
            // if the second report is connected; the next line turns this into 5. New arguments
            // need a retrieve, which a report without a database can't do.
            const Step step = {any(changesLots ? 5 : 4 + travels.isConnected()), any(12), i};
            const Step same = {!changesLots && step.kind == 4 ? 5 : step.kind, step.row, step.value};
            told += " " + carryOutOnSheet(stays.report(), same) + ",";
            carryOutOnSheet(travels.report(), same);
            ASSERT_EQ(travels.words(), stays.words()) << told;
        }
    }
    // Both reports of each story are gone by now, so none of them uses the connection.
    vxTransDisconnect(transaction);
}

}  // namespace
