// The user works far from the database. A second report, which runs beside the database, receives the changes and saves
// them. Its results come back late or not at all. Meanwhile the user makes more changes. Sometimes the user also closes
// the program, and continues later from the state that the program has saved. Each change must be stored exactly once,
// and nothing else.
#include "engine/api/storage/library.h"
#include "engine/data/changes/changes.h"
#include "engine/storage/storage.h"
#include "tests/data/stored_report.h"
#include "tests/given_steps.h"

#include <random>
#include <sstream>

namespace {

enum Column { number = 1, name, phone, weight };
using People = std::map<std::string, std::pair<std::string, double>>;  // by name

class FarAway : public StoredRows {
protected:
    void SetUp() override {
        StoredRows::SetUp();
        if (!database) return;
        create(u"callers", madeNumber() + u", name varchar(20), phone varchar(20), weight double precision");
        // The phone numbers are texts such as "p1". The database changes them to capitals when they are saved. So the
        // report that saves them has to send the new texts back to the report of the user.
        shout(u"callers", u"phone");
        database->commit();
    }
    void prepare(StoredReport& report) const {
        const std::u16string version = isPostgres() ? u", xmin" : u"";
        report.select({Text(u"select id, name, phone, weight" + version + u" from callers order by id")});
        report.table().columns.resize(1);
        report.table().column(number).isIdentity = true;
        report.table().updateTable = u"callers";
        report.addColumn(u"name", ColumnType::text);
        report.addColumn(u"phone", ColumnType::text);
        report.addColumn(u"weight", ColumnType::number);
        if (isPostgres()) report.addColumn(u"xmin", ColumnType::timestamp);
        startRows(report.instance());
    }

    int any(int count) { return static_cast<int>(random() % static_cast<unsigned>(count)); }
    static std::string nameOf(const StoredReport& report, int row, RowBuffer buffer = RowBuffer::primary) {
        return toUtf8(report.rows().text(report.row(row, buffer), name));
    }

    static Text typedPhone(int number) { return fromUtf8("p" + std::to_string(number)); }
    static std::string phoneOf(int number) { return "P" + std::to_string(number); }

    void work(StoredReport& far) {
        const int count = far.rows().count();
        const int row = count > 0 ? 1 + any(count) : 0;
        const int what = row > 0 ? any(6) : 0;
        switch (what) {
            case 0: {
                const std::string caller = "n" + std::to_string(++last);
                entered[caller] = {phoneOf(last), last};
                return far.insert({Value(), fromUtf8(caller), typedPhone(last), double(last)});
            }
            case 1:
                removed[nameOf(far, row)] = entered.at(nameOf(far, row));
                entered.erase(nameOf(far, row));
                return far.remove(row);
            case 2:
                return takeBack(far);
            case 3:
            case 4:
                far.set(row, phone, typedPhone(++last));
                entered.at(nameOf(far, row)).first = phoneOf(last);
                return;
            default:
                far.set(row, weight, double(++last));
                entered.at(nameOf(far, row)).second = last;
        }
    }
    void takeBack(StoredReport& far) {
        const int count = far.rows().count(RowBuffer::deleted);
        if (count == 0) return;
        const int row = any(count);
        const std::string caller = nameOf(far, row + 1, RowBuffer::deleted);
        entered[caller] = removed.at(caller);
        const RowsToMove deleted{.range = {row, row + 1}, .buffer = RowBuffer::deleted};
        ASSERT_EQ(vxRowsMoveCopy(far.instance(), deleted, far.instance(), 0, RowBuffer::primary), Status::ok);
    }

    static std::shared_ptr<Storage> fullStateOf(const StoredReport& report) {
        Storage saved(StorageFormat::portable);
        EXPECT_TRUE(vxSaveFullState(report.instance(), saved, RowState::full));
        return readStorage(storageBytes(saved));
    }
    // The user closes the program, and later continues from its saved full state.
    void goOn(StoredReport& far) const {
        const auto state = fullStateOf(far);
        far.close();
        VX_INSTANCE& next = activateReport(vxLoadFileBlob(*state, nullptr));
        startWithoutWindow(next);
        ASSERT_EQ(loadStoredRows(next, *state, RowState::full), Status::ok);
        far.handle = next.handle;
        far.state().transaction = database;
    }
    // Another user changes a phone number or deletes a row.
    void colleague() {
        if (held.empty()) return;
        const auto person = std::next(held.begin(), any(static_cast<int>(held.size())));
        const std::u16string which = u" where name = '" + std::u16string(fromUtf8(person->first).view()) + u"'";
        if (any(4) == 0) {
            run(u"delete from callers" + which);
            held.erase(person);
        } else {
            run(u"update callers set phone = '" + std::u16string(typedPhone(++last).view()) + u"'" + which);
            person->second.first = phoneOf(last);
        }
        database->commit();
    }

    struct Fate {
        bool neverArrives = false, isRefused = false, isAnswerLost = false, isClosed = false;
        int worksMeanwhile = 0;
    };
    void save(StoredReport& far, StoredReport& office, Fate fate) {
        const Changes changes = changesToSend(far.instance());
        if (changes.rows == 0 || fate.neverArrives) return;
        const People sent = entered;
        ASSERT_EQ(takeChanges(office.instance(), changes.blob), Status::ok);
        // Sometimes the update succeeds, and then the program at the office rolls it back.
        const bool isTakenBack = fate.isRefused && any(2) == 0;
        office.on(VX_EVENT_SQL_PREVIEW, [&](const intptr_t*) { return fate.isRefused && !isTakenBack ? 1 : 0; });
        const Status status = vxUpdateData(office.instance(), {.keepsMarks = true});
        if (fate.isRefused) {
            database->rollBack();
        } else {
            ASSERT_EQ(status, Status::ok) << office.events.back();
            database->commit();
            vxResetUpdateFlags(office.instance());
            held = sent;
        }
        EXPECT_EQ(inDatabase(), held);
        const Changes answer = changesToSend(office.instance());
        if (fate.isClosed) goOn(far);
        for (; fate.worksMeanwhile > 0; --fate.worksMeanwhile) work(far);
        if (fate.isAnswerLost || answer.rows == 0) return;
        Status taken = takeChanges(far.instance(), answer.blob);
        if (taken == Status::mustSendFirst) {
            changesToSend(far.instance());
            taken = takeChanges(far.instance(), answer.blob);
        }
        EXPECT_EQ(taken, Status::ok);
        EXPECT_EQ(peopleIn(far), entered);
    }

    static People peopleIn(const StoredReport& report) {
        People people;
        const RowSet& rows = report.rows();
        for (const RowId row : rows.rows())
            people[toUtf8(rows.text(row, name))] = {toUtf8(upperCase(rows.text(row, phone))), rows.number(row, weight)};
        EXPECT_EQ(people.size(), static_cast<std::size_t>(rows.count()));
        return people;
    }
    People inDatabase() {
        People people;
        std::istringstream rows(stored(u"select name, phone, weight from callers"));
        for (std::string row; std::getline(rows, row, '|');) {
            std::istringstream items(row);
            std::string caller, number;
            double value = 0;
            items >> caller >> number >> value;
            EXPECT_TRUE(people.emplace(caller, std::pair(number, value)).second) << caller << " is there twice";
        }
        return people;
    }

    std::mt19937 random{givenNumber("ORVEX_SEED", 1)};
    int last = 0;
    People entered, held, removed;  // what the user sees, what the database holds, and deleted rows that may come back
};

}  // namespace

ON_ALL_DATABASES(FarAway);

TEST_P(FarAway, eachChangeIsSavedExactlyOnce) {
    using enum VX_TABLE::WhereClause;
    for (unsigned story = 0, stories = givenSteps(40); story < stories && !HasFailure(); ++story) {
        SCOPED_TRACE("story " + std::to_string(story));
        StoredReport far(database), office(database);
        for (StoredReport* report : {&far, &office}) {
            prepare(*report);
            report->table().updateWhere = std::array{keys, keysAndUpdatable, keysAndModified}[story % 3];
        }
        const auto readAgain = [&] {
            colleague();
            ASSERT_TRUE(vxRetrieveRows(far.instance()));
            entered = held;
        };
        readAgain();
        for (int saves = 1 + any(6); saves > 0 && !HasFailure(); --saves) {
            for (int steps = any(5); steps > 0; --steps) work(far);
            save(far, office,
                 {.neverArrives = any(6) == 0,
                  .isRefused = any(3) == 0,
                  .isAnswerLost = any(3) == 0,
                  .isClosed = any(3) == 0,
                  .worksMeanwhile = any(3)});
            if (any(5) > 0) continue;
            readAgain();
            if (any(2) == 0) goOn(far);
        }
        for (int i = 0; i < 2 && !HasFailure(); ++i) save(far, office, {});
        EXPECT_EQ(changesToSend(far.instance()).rows, 0);
        if (!HasFailure()) { EXPECT_EQ(held, entered); }
    }
}

// The user works in the report `far`, and the report `office` saves the changes. The user deletes a row, and the
// program saves the state of `far`. Then `office` deletes the row in the database, but its answer is lost. The program
// loads the saved state into `far`. The next changes must still be saved.
TEST_P(FarAway, changesAreSavedAfterLoadingAnEarlierState) {
    StoredReport far(database), office(database);
    for (StoredReport* report : {&far, &office}) prepare(*report);
    ASSERT_TRUE(vxRetrieveRows(far.instance()));
    while (far.rows().count() < 3) work(far);
    save(far, office, {});
    entered.erase(nameOf(far, 1));
    far.remove(1);
    const auto state = fullStateOf(far);
    save(far, office, {.isAnswerLost = true});
    ASSERT_EQ(loadStoredRows(far.instance(), *state, RowState::full), Status::ok);
    for (int i = 0; i < 2; ++i) {
        entered.at(nameOf(far, 1)).second = i;
        far.set(1, weight, double(i));
        save(far, office, {});
    }
}

// The user works in the report `far`, which saves its rows itself. The report `shows` gets a copy of the changes, and
// sends its rows back to `far` late, twice or not at all. These old rows must not undo anything in `far`.
TEST_P(FarAway, oldRowsFromAnotherReportUndoNothing) {
    for (unsigned story = 0, stories = givenSteps(40); story < stories && !HasFailure(); ++story) {
        SCOPED_TRACE("story " + std::to_string(story));
        StoredReport far(database), shows(database);
        for (StoredReport* report : {&far, &shows}) prepare(*report);
        const auto readAgain = [&] {
            ASSERT_TRUE(vxRetrieveRows(far.instance()));
            entered = held;
        };
        const auto take = [](StoredReport& report, const Changes& changes) {
            if (changes.rows == 0) return;
            changesToSend(report.instance());
            EXPECT_EQ(takeChanges(report.instance(), changes.blob), Status::ok);
        };
        const auto save = [&] {
            ASSERT_EQ(vxUpdateData(far.instance()), Status::ok) << far.events.back();
            database->commit();
            held = entered;
            EXPECT_EQ(inDatabase(), held);
        };
        readAgain();
        Changes sent, answer;
        for (int steps = 10 + any(20); steps > 0 && !HasFailure(); --steps) {
            switch (any(6)) {
                case 0:
                    sent = changesToSend(far.instance());
                    break;
                case 1:
                    take(shows, sent);
                    answer = changesToSend(shows.instance());
                    break;
                case 2:
                    take(far, answer);
                    break;
                case 3:
                    save();
                    break;
                case 4:
                    if (any(3) == 0) readAgain();
                    break;
                default:
                    work(far);
            }
            EXPECT_EQ(peopleIn(far), entered);
        }
        if (!HasFailure()) save();
    }
}
