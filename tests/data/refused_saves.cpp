// Orders and their lines are saved together. If saving fails, the mistake is corrected and everything is saved again,
// even if rows were changed in between. In the end the database must hold everything that was entered, exactly once,
// and the reports must show what the database holds.
#include "engine/data/changes/changes.h"
#include "tests/data/stored_report.h"
#include "tests/given_steps.h"

#include <array>
#include <random>
#include <sstream>

namespace {

enum Column { number = 1, label, amount, version, orderNumber };  // only order lines have an orderNumber
constexpr double refusedAmount = -1;

// The two reports of a user who works with orders
struct Desk {
    explicit Desk(const std::shared_ptr<Database>& database) : orders(database), lines(database) {
        prepare(orders, u"orders", u"select id, label, amount, version from orders order by id");
        prepare(lines, u"order_lines", u"select id, label, amount, version, order_id from order_lines order by id");
        lines.addColumn(u"order_id", ColumnType::wholeNumber);
        for (StoredReport* report : both()) startRows(report->instance());
    }
    static void prepare(StoredReport& report, const char16_t* table, const char16_t* select) {
        report.select({select});
        report.table().columns.resize(1);
        report.table().column(number).isIdentity = true;
        report.table().updateTable = table;
        report.addColumn(u"label", ColumnType::text);
        report.addColumn(u"amount", ColumnType::decimal).decimalPlaces = 2;  // the database stores four
        report.addColumn(u"version", ColumnType::wholeNumber);
    }
    std::array<StoredReport*, 2> both() { return {&orders, &lines}; }

    // New lines need the number that the database has given to their order. The label of a line begins with that of its
    // order.
    void numberLines() {
        for (int line = 1; line <= lines.rows().count(); ++line) {
            if (!lines.rows().marks(lines.row(line)).isNew) continue;
            const std::u16string name(lines.rows().text(lines.row(line), label));
            for (const RowId order : orders.rows().rows())
                if (orders.rows().text(order, label) == name.substr(0, name.find(u'/')))
                    lines.set(line, orderNumber, orders.rows().value(order, number));
        }
    }

    StoredReport orders, lines;
};

using Amounts = std::map<std::string, double>;  // by label

class RefusedSaves : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (!database) return;
        const std::u16string columns =
            madeNumber() + u", label varchar(20), amount numeric(12, 4), version integer default 0";
        create(u"orders", columns);
        create(u"order_lines", columns + u", order_id integer, check (amount > 0)");
        run(u"insert into orders (label, amount) values ('old', 1.2345)");
        run(u"insert into order_lines (label, amount, order_id) select 'old/1', 0.1234, id from orders");
        for (const std::u16string table : {u"orders", u"order_lines"})
            onUpdate(table, u"label, amount", u"version = old.version + 1");
        database->commit();
        entered = stored = {Amounts{{"old", 1.2345}}, Amounts{{"old/1", 0.1234}}};
    }
    int any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    static std::string labelOf(const StoredReport& report, int row) {
        return toUtf8(report.rows().text(report.row(row), label));
    }

    // The user adds, changes or deletes a row.
    void work(Desk& desk, std::size_t kind) {
        StoredReport& report = *desk.both()[kind];
        const int count = report.rows().count();
        if (count == 0 || any(3) == 0) return enter(desk, kind);
        const int row = 1 + any(count);
        if (any(3) > 0) return change(report, kind, row);
        const std::string name = labelOf(report, row);
        const auto firstLine = entered[1].lower_bound(name + "/");
        if (kind == 0 && firstLine != entered[1].end() && firstLine->first.starts_with(name + "/")) return;
        removed[name] = entered[kind].at(name);
        entered[kind].erase(name);
        report.remove(row);
    }
    void enter(Desk& desk, std::size_t kind) {
        const int orders = desk.orders.rows().count();
        if (kind == 1 && orders == 0) return;
        const std::string name =
            (kind == 1 ? labelOf(desk.orders, 1 + any(orders)) + "/" : "") + "n" + std::to_string(++last);
        entered[kind][name] = ++last;
        desk.both()[kind]->insert({Value(), Text(sqlText(name)), double(last), 0.0});
    }
    void change(StoredReport& report, std::size_t kind, int row) {
        report.set(row, amount, double(++last));
        entered[kind].at(labelOf(report, row)) = last;
    }

    // Changes rows that were sent and are waiting for the commit: they are edited, deleted, restored, sorted and
    // filtered.
    void goOn(Desk& desk, std::size_t kind) {
        StoredReport& report = *desk.both()[kind];
        for (int steps = any(4); steps > 0; --steps) {
            switch (any(6)) {
                case 0:
                    takeBack(report, kind);
                    break;
                case 1:
                    ASSERT_TRUE(sortBy(report.instance(), any(2) ? u"label A" : u"amount D"));
                    ASSERT_TRUE(vxSortRowsCommand(report.instance()));
                    break;
                case 2:
                    filter(report, u"amount > 30");
                    break;
                default:
                    work(desk, kind);
            }
        }
        filter(report, u" ");
    }
    void takeBack(StoredReport& report, std::size_t kind) {
        const int count = report.rows().count(RowBuffer::deleted);
        if (count == 0) return;
        const int row = any(count);
        const std::string name = toUtf8(report.rows().text(report.row(row + 1, RowBuffer::deleted), label));
        if (!entered[0].contains(name.substr(0, name.find('/'))) && kind == 1) return;
        entered[kind][name] = removed[name];
        const RowsToMove deleted{.range = {row, row + 1}, .buffer = RowBuffer::deleted};
        ASSERT_EQ(vxRowsMoveCopy(report.instance(), deleted, report.instance(), 0, RowBuffer::primary), Status::ok);
    }
    static void filter(StoredReport& report, const char16_t* condition) {
        ASSERT_TRUE(vxSetFilterExpr(report.instance(), condition));
        ASSERT_TRUE(vxApplyFilter(report.instance()));
    }

    // How saving the two reports ends. After `refusedLine` and `lostAtCommit`, the program rolls back the changes of
    // both reports.
    enum class End { good, goodWithoutChanges, refusedLine, lostAtCommit };
    void save(Desk& desk, End end) {
        const int bad = end == End::refusedLine ? desk.lines.rows().count() : 0;
        if (bad > 0) desk.lines.set(bad, amount, refusedAmount);
        ASSERT_EQ(vxUpdateData(desk.orders.instance(), {.keepsMarks = true}), Status::ok) << failureOf(desk.orders);
        std::array<Amounts, 2> sent = entered;
        // The user or the program makes more changes between the two updates.
        if (end != End::goodWithoutChanges) goOn(desk, 0);
        desk.numberLines();
        const Status status = vxUpdateData(desk.lines.instance(), {.keepsMarks = true});
        ASSERT_EQ(status, bad > 0 ? Status::failed : Status::ok) << failureOf(desk.lines);
        sent[1] = entered[1];
        if (bad == 0 && end != End::goodWithoutChanges)
            for (const std::size_t kind : {1, 0}) goOn(desk, kind);
        if (end == End::good || end == End::goodWithoutChanges) {
            database->commit();
            for (StoredReport* report : desk.both()) vxResetUpdateFlags(report->instance());
            stored = sent;
        } else {
            database->rollBack();
            if (bad > 0) change(desk.lines, 1, bad);
        }
        for (const std::size_t kind : {0, 1}) compare(*desk.both()[kind], kind);
    }

    // The changes are sent to the reports of another program, which saves them and sends the result back. Then nothing
    // is left to be saved here.
    void saveElsewhere(Desk& desk) {
        // New lines get the numbers of their orders here. The other program could not find these numbers, because it
        // only gets orders that have changed.
        desk.numberLines();
        Desk other(database);
        giveChanges(desk, other);
        save(other, End::good);
        giveChanges(other, desk);
    }
    static void giveChanges(Desk& from, Desk& to) {
        for (const std::size_t kind : {0, 1}) {
            const Changes changes = changesToSend(from.both()[kind]->instance());
            if (changes.rows == 0) continue;
            ASSERT_EQ(takeChanges(to.both()[kind]->instance(), changes.blob), Status::ok);
        }
    }

    // The database must have everything that was entered, exactly once, and each line with its order. The reports must
    // not show anything that was rolled back, such as the number of a new row or the new version of an old one.
    void compare(const StoredReport& report, std::size_t kind) {
        const std::string held = StoredRows::stored(
            kind == 0 ? u"select id, label, version, amount, label from orders"
                      : u"select l.id, l.label, l.version, l.amount, o.label from order_lines l left join orders o on "
                        u"o.id = l.order_id");
        std::map<std::string, std::string> versions;  // by id and label
        Amounts amounts;
        std::istringstream rows(held);
        for (std::string row; std::getline(rows, row, '|');) {
            std::istringstream items(row);
            std::string id, name, changes, order;
            double value = 0;
            items >> id >> name >> changes >> value >> order;
            EXPECT_TRUE(name == order || name.starts_with(order + "/")) << held;
            EXPECT_TRUE(amounts.emplace(name, value).second) << held;
            versions[id + " " + name] = changes;
        }
        EXPECT_EQ(amounts, stored[kind]);
        const RowSet& shown = report.rows();
        for (const RowId row : shown.rows()) {
            const std::string name = toUtf8(shown.text(row, label));
            if (shown.marks(row).isNew)
                EXPECT_TRUE(shown.isNull(row, number) || removed.contains(name)) << name;
            else
                EXPECT_EQ(versions[numberText(shown.number(row, number)) + " " + name],
                          numberText(shown.number(row, version)))
                    << name;
        }
    }

    static std::string failureOf(const StoredReport& report) {
        std::string failure;
        for (const std::string& event : report.events)
            if (event.starts_with("1536")) failure = event;
        return failure;
    }

    std::mt19937 random{givenNumber("ORVEX_SEED", 1)};
    int last = 10;
    std::array<Amounts, 2> entered, stored;
    Amounts removed;  // deleted rows, even those that were restored later
};

}  // namespace

ON_ALL_DATABASES(RefusedSaves);

TEST_P(RefusedSaves, loseNoChanges) {
    using enum VX_TABLE::WhereClause;
    for (unsigned story = 0, stories = givenSteps(25); story < stories && !HasFailure(); ++story) {
        SCOPED_TRACE("story " + std::to_string(story));
        Desk desk(database);
        for (StoredReport* report : desk.both()) {
            report->table().updateWhere = std::array{keys, keysAndUpdatable, keysAndModified}[any(3)];
            if (any(2) == 0) notifyState(report->instance()).masks[1] = 0;  // without events, rows are sent in blocks
            ASSERT_TRUE(vxRetrieveRows(report->instance()));
        }
        for (int saves = 1 + any(4); saves > 0 && !HasFailure(); --saves) {
            for (int steps = any(6); steps > 0; --steps) work(desk, any(2));
            const End end = std::array{End::good, End::refusedLine, End::lostAtCommit}[any(3)];
            save(desk, end);
            if (end != End::good && any(3) == 0) saveElsewhere(desk);
        }
        save(desk, End::goodWithoutChanges);
        if (!HasFailure()) { EXPECT_EQ(stored, entered); }
    }
}
