// One report has columns of two tables. The program saves first one table and then the other, and commits both
// together. After each commit, the report must show what the database holds, and it can be saved again.
#include "tests/data/stored_report.h"
#include "tests/given_steps.h"

#include <array>
#include <random>

namespace {

// The report has the columns from `number` to `version` twice, first for the people, then for their homes. `ofEach` is
// one more than the number of these columns.
enum Column { number = 1, name, amount, version, ofEach };
constexpr double refusedAmount = -1;

class TwoTables : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (!database) return;
        for (const std::u16string table : tables) {
            create(table,
                   u"id integer primary key, name varchar(20), amount numeric(12, 4), version numeric(12, 4), "
                   u"check (amount >= 0)");
            run(u"insert into " + table + u" values (1, 'one', 1.2345, 0), (2, 'two', 2, 0), (3, 'three', null, 0)");
            // The version gets more digits than the column of the report has.
            onUpdate(table, u"name, amount", u"version = old.version + 1.0001");
        }
        database->commit();
    }

    void prepare(StoredReport& report) {
        report.select(
            {u"select p.id, p.name, p.amount, p.version, h.id, h.name, h.amount, h.version from tt_people p "
             u"join tt_homes h on h.id = p.id order by p.id"});
        report.table().columns.clear();
        for (const std::u16string table : {u"p.", u"h."}) {
            report.addColumn((table + u"id").c_str(), ColumnType::wholeNumber);
            report.addColumn((table + u"name").c_str(), ColumnType::text);
            for (const std::u16string column : {u"amount", u"version"})
                report.addColumn((table + column).c_str(), ColumnType::decimal).decimalPlaces = 2;
        }
        startRows(report.instance());
    }
    static void turnTo(StoredReport& report, int table) {
        report.table().updateTable = Text(tables[static_cast<std::size_t>(table)]);
        report.table().keyColumns = {table * (ofEach - 1) + number};
        for (int column = 1; column < 2 * ofEach - 1; ++column) {
            VX_COLUMN_DESC& described = report.table().column(column);
            described.isUpdatable = (column - 1) / (ofEach - 1) == table;
            described.isKey = column == report.table().keyColumns.front();
        }
    }

    int any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }

    void work(StoredReport& report) {
        const int count = report.rows().count();
        if (count == 0 || any(4) == 0)
            enter(report);
        else if (any(4) == 0)
            report.remove(1 + any(count));
        else
            change(report, any(2), any(2) ? name : amount);
    }
    void enter(StoredReport& report) {
        report.insert({});
        ++last;
        for (const int before : {0, ofEach - 1}) {
            report.set(report.rows().count(), before + number, double(last));
            report.set(report.rows().count(), before + version, 0.0);
        }
    }
    void change(StoredReport& report, int table, Column column) {
        const int count = report.rows().count();
        const Value value = column == name ? Value(Text(sqlText("n" + std::to_string(++last)))) : Value(double(++last));
        if (count > 0) report.set(1 + any(count), table * (ofEach - 1) + column, value);
    }

    void save(StoredReport& report) {
        const int first = any(2), refusing = report.rows().count() > 0 ? any(4) : 2;
        const int bad = refusing * (ofEach - 1) + amount;
        Value good;
        if (refusing < 2) {
            good = report.rows().value(report.row(1), bad);
            report.set(1, bad, refusedAmount);
        }
        // If `refusing` is 0 or 1, the database refuses a change in the table with this index. Then the program rolls
        // back and saves again, so the changed rows must keep their marks.
        const bool keepsMarks = refusing < 2 || any(2);
        bool isSent = true;
        for (const int table : {first, 1 - first}) {
            turnTo(report, table);
            const bool isLast = table != first;
            const Status status = vxUpdateData(report.instance(), {.keepsMarks = !isLast || keepsMarks});
            ASSERT_EQ(status, table == refusing ? Status::failed : Status::ok) << report.events.back();
            if (!(isSent = status == Status::ok)) break;
            if (!isLast) change(report, 1 - first, name);
        }
        if (!isSent) {
            database->rollBack();
            report.set(1, bad, good);
            return save(report);
        }
        database->commit();
        if (keepsMarks) vxResetUpdateFlags(report.instance());
        StoredReport fresh(database);
        prepare(fresh);
        ASSERT_TRUE(vxRetrieveRows(fresh.instance()));
        EXPECT_EQ(report.shown(), fresh.shown());
    }

    static constexpr std::array tables = {u"tt_people", u"tt_homes"};
    std::mt19937 random{givenNumber("ORVEX_SEED", 1)};
    int last = 10;
};

}  // namespace

ON_ALL_DATABASES(TwoTables);

TEST_P(TwoTables, canBeSavedAgainAfterEachCommit) {
    using enum VX_TABLE::WhereClause;
    for (unsigned story = 0, stories = givenSteps(20); story < stories && !HasFatalFailure() && !HasFailure();
         ++story) {
        SCOPED_TRACE("story " + std::to_string(story));
        StoredReport report(database);
        prepare(report);
        report.table().updateWhere = std::array{keys, keysAndUpdatable, keysAndModified}[any(3)];
        ASSERT_TRUE(vxRetrieveRows(report.instance()));
        for (int saves = 1 + any(4); saves > 0 && !HasFailure(); --saves) {
            for (int steps = any(5); steps > 0; --steps) work(report);
            save(report);
        }
    }
}
