// Somebody types a text at her speed, and something happens between two of its keys: she turns the wheel or clicks a
// button, the program sorts, saves, reads, adds, moves and deletes rows. Each time the report holds what she saw, and
// nothing else has changed.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_edit --gtest_filter=BetweenKeys*
#include "engine/data/data.h"
#include "engine/edit/state.h"
#include "engine/expr/value_text.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "tests/command.h"
#include "tests/given_steps.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <array>
#include <filesystem>
#include <map>
#include <random>
#include <string>

namespace {

constexpr int idColumn = 1, nameColumn = 2, stateColumn = 5, noteColumn = 6;

const std::string rows = R"(
    table(column=(type=long key=yes update=yes name=id dbname="t.id") column=(type=char(20) update=yes name=name dbname="t.name")
     column=(type=long update=yes name=n dbname="t.n") column=(type=date update=yes name=day dbname="t.day")
     column=(type=char(9) update=yes name=state dbname="t.state" values="Open~to/Paid~tp/Sent~ts/")
     column=(type=blob name=doc dbname="t.doc")
     retrieve="select id, name, n, day, state from t order by id" update="t" updatewhere=0))";
const std::string fields = R"(
    column(band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes)
    column(band=detail id=3 x="100" y="0" width="60" height="18" tabsequence=20 editmask.mask="#####0")
    column(band=detail id=4 x="170" y="0" width="90" height="18" tabsequence=30 editmask.mask="yyyy-mm-dd")
    column(band=detail id=5 x="270" y="0" width="60" height="18" tabsequence=40 ddlb.allowedit=no))";
const std::string note = R"(
    tableblob(band=detail id=6 name=note x="340" y="0" width="50" height="18" table="t" keyclause="id = :id" template=""
     oleclass="text/plain" clientname="name"))";
const std::string button =
    R"( button(band=header text="&Take" x="0" y="0" width="60" height="18" action="0" enabled=yes))";
const std::array<std::string, 3> reports = {
    "release 10; orvex(units=1) header(height=20) detail(height=20)" + rows + fields + note + button,
    "release 10; orvex(units=1 processing=1) header(height=20) detail(height=20)" + rows + fields,
    "release 10; orvex(units=1) header(height=20) detail(height=90)" + rows + fields + note + button,
};

// What is typed into a column: first, then, and what the row holds afterwards
const struct Typed {
    int column;
    const char *first, *key, *then, *result;
} texts[] = {
    {nameColumn, "Mil", "", "ler", "Miller"},   {nameColumn, "Mil", "Home", "X", "XMil"},
    {nameColumn, "Mil", "End", "s", "Mils"},    {nameColumn, "Mil", "Left", "l", "Mill"},
    {nameColumn, "Mil", "Backspace", "", "Mi"}, {3, "7", "", "3", "73"},
    {4, "2024", "", "0817", "2024-08-17"},      {stateColumn, "p", "Down", "", "s"},
    {noteColumn, "Mil", "", "ler", "Miller"},   {noteColumn, "Mil", "Home", "X", "XMil"},
};

class Report {
public:
    Report(VX_HANDLE database, unsigned seed) : database_(database), random_(seed) {
        const std::string& definition = reports[seed % reports.size()];
        hasNote_ = definition.find("tableblob") != definition.npos;
        frame_ = vxMakeWindow(u"", 400, 240, vxDefaultProcedure);
        const auto show = [&](int top) {
            const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
            vxSetTrans(report, database);
            return vxCreateWindow(nullptr, nullptr, 0x50300000, 0, top, 400, 110, frame_, 1, nullptr, report);
        };
        report_ = show(0);
        other_ = show(120);
        vxRetrieve(report_, nullptr, 0);
        vxShareData(report_, other_);
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        orvexWait(0);
    }
    ~Report() { vxDestroyWindow(frame_); }
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    void typeOnce() {
        haveEnoughRows();
        orvexWait(2000);
        const Typed& text = texts[below(std::size(texts) - (hasNote_ ? 0 : 2))];
        const int row = 1 + below(vxOpRowCount(report_));
        const int hers = idOf(row);
        begin(row, text.column);
        const Values before = values();
        orvexType(fromUtf8(text.first).c_str());
        std::string done;
        areRowsGone_ = isItemGone_ = isInRow_ = isDone_ = false;
        for (int times = 1 + below(2); times > 0; --times) {
            done += happen(hers, text.column) + ", ";
            if (below(2)) orvexWait(0);
        }
        const bool isNewText = isItemGone_ && isDone_;  // for the item that is current then
        if (*text.key && !isNewText) orvexPressKey(text.key);
        if (!isNewText) orvexType(fromUtf8(text.then).c_str());
        orvexPressKey(text.column == noteColumn ? "Esc" : "Tab");
        orvexWait(2000);
        compare(before, hers, text, done);
    }

private:
    using Values = std::map<std::pair<int, int>, std::string>;  // by the row's id and the column

    VX_INSTANCE& instance() const { return *reportIn(report_); }
    int below(std::size_t count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    int below(int count) { return below(static_cast<std::size_t>(count)); }
    int idOf(int row) const {
        double id = 0;
        vxGetItemDouble(report_, row, idColumn, &id, 0, 0);
        return static_cast<int>(id);
    }
    int placeOf(int id) const {
        int row = vxOpRowCount(report_);
        while (row > 0 && idOf(row) != id) --row;
        return row;
    }
    std::string noteIn(int row) const {
        std::string bytes(200, '\0');
        return bytes.substr(
            0, static_cast<std::size_t>(std::max(0, vxGetItemBytes(report_, row, noteColumn, bytes.data(), 200, 0))));
    }
    Values values() const {
        Values all;
        const RowSet& set = *instance().rows.set;
        for (int row = 1; row <= set.count(); ++row) {
            for (int column = idColumn; column < noteColumn; ++column)
                all[{idOf(row), column}] =
                    toUtf8(vxValueToPlainText(set.value(set.rows()[row - 1], column), set.type(column)));
            all[{idOf(row), noteColumn}] = noteIn(row);
        }
        return all;
    }
    void modify(const char16_t* statement) const { vxStgFree(report_, vxModify(report_, statement)); }
    bool save() const { return vxOpUpdate(report_, 0, 0) == 0 && vxTransCommit(database_) == 0; }
    void insert(VX_HANDLE in, int before) {
        const double id = nextId_++;
        vxSetItemDouble(in, vxOpInsertRow(in, before, 0), idColumn, &id);
    }

    void haveEnoughRows() {
        while (vxOpRowCount(report_) < 6) insert(report_, 0);
        while (vxOpRowCount(report_) > 12) vxOpDeleteRow(report_, 12);
        ASSERT_TRUE(save());
    }
    void begin(int row, int column) {
        vxSetCurrentRowCol(report_, row, column == noteColumn ? nameColumn : column);
        if (column == noteColumn) {
            vxSetItemBytes(report_, row, noteColumn, nullptr, 0);
            ASSERT_TRUE(save());
            ASSERT_EQ(vxOleActivateItem(report_, row, noteColumn, 0), 0);
        }
        if (below(2)) orvexWait(0);
    }

    // One thing that she or the program does, in this report or in the other one, which shows the same rows
    std::string happen(int hers, int column) {
        const VX_HANDLE in = below(3) ? report_ : other_;
        const int place = placeOf(hers), count = vxOpRowCount(report_);
        isInRow_ |= column == stateColumn;
        switch (below(21)) {
            case 0:
                orvexMouse(report_, 50, 50, "wheel", below(9) - 4);
                return "wheel";
            case 1:
                vxOpSetSort(in, below(2) ? u"n A" : u"name D");
                vxOpSort(in);
                return "sort";
            case 2:
                vxOpSetFilter(in, u"id > 0");
                vxOpFilter(in);
                return "filter";
            case 3:
                insert(in, 1 + below(count));
                return "insert";
            case 4:
            case 5: {
                const int row = 1 + below(count);
                if (row == place || place == 0 || count < 3) return "nothing";
                areRowsGone_ = true;
                vxOpDeleteRow(in, row);
                return "delete another row";
            }
            case 6:
                if (place > 1) vxRowsMove(in, place, place, 0, in, place - 1, 0, 1);
                return "move up";
            case 7:
                vxRowsMove(in, count, count, 0, in, 1, 0, 1);
                return "move the last row";
            case 8:
                vxMoveWindow(report_, 0, 0, 400, 60 + below(60));
                return "resize";
            case 9:
                modify(below(2) ? u"orvex.zoom=90" : u"orvex.zoom=100");
                return "zoom";
            case 10:
                modify(below(2) ? u"name.color=255" : u"name.color=0");
                return "color";
            case 11:
                vxOpSaveAs(in, fromUtf8(testing::TempDir() + "between_keys.txt").c_str(), 1, 0);
                return "save as";
            case 12:
                vxSelectRow(in, 1, 1);
                vxGroupCalc(in);
                return "select";
            case 13:
                isInRow_ = isDone_ = true;
                orvexMouse(report_, 20, 10, "click", 0);
                return "click a button or a heading";
            case 14:
                if (place > 0 && column != noteColumn) vxSetCurrentRowCol(report_, place, 0);
                return "go where she is";
            case 15:
                if (place == 0 || count < 3) return "nothing";
                isItemGone_ = areRowsGone_ = true;
                vxOpDeleteRow(in, place);
                return "delete her row";
            case 16:
                isItemGone_ = true;
                modify(u"name.protect=1 n.protect=1 day.protect=1 state.protect=1");
                modify(u"name.protect=0 n.protect=0 day.protect=0 state.protect=0");
                return "protect";
            case 17:
                EXPECT_TRUE(save());
                return "save";
            case 18:
            case 19:
                isItemGone_ |= isInRow_;  // and goes with the other changes
                vxRetrieve(report_, nullptr, 0);
                return "retrieve";
            default:
                isItemGone_ |= isInRow_;  // and goes with the other changes
                if (place > 0) vxOpReselectRow(in, place);
                return "reselect";
        }
    }
    void compare(const Values& before, int hers, const Typed& text, const std::string& done) const {
        const Values after = values();
        const std::string what = done + "with " + text.first + " " + text.key + " " + text.then + " in row " +
                                 std::to_string(hers) + " column " + std::to_string(text.column);
        for (const auto& [place, value] : before) {
            const auto now = after.find(place);
            if (now == after.end()) {
                EXPECT_TRUE(areRowsGone_) << "row " << place.first << " is gone after " << what;
            } else if (place != std::pair(hers, text.column)) {
                EXPECT_EQ(now->second, value)
                    << "row " << place.first << " column " << place.second << " after " << what;
            } else if (!isItemGone_) {
                EXPECT_EQ(now->second, text.result) << "after " << what;
            }
        }
        for (const auto& [place, value] : after)
            if (!before.contains(place) && place.second != idColumn) {
                EXPECT_EQ(value, "") << "in a new row after " << what;
            }
    }

    const VX_HANDLE database_;
    std::mt19937 random_;
    VX_HANDLE frame_ = 0, report_ = 0, other_ = 0;
    bool hasNote_ = false, areRowsGone_ = false, isItemGone_ = false;
    bool isInRow_ = false;  // what was typed first
    bool isDone_ = false;   // with that text, by a click
    int nextId_ = 100;
};

TEST(BetweenKeys, whatWasSeenIsWhatIsStored) {
    withoutDisplay([] {
        const std::string file = testing::TempDir() + "between_keys" + std::to_string(getpid()) + ".db";
        const unsigned steps = givenSteps(400);
        unsigned seed = givenNumber("ORVEX_SEED", 1);
        for (unsigned done = 0; done < steps && !testing::Test::HasFailure(); done += 25, ++seed) {
            std::filesystem::remove(file);
            outputOf("sqlite3 " + file +
                     " \"create table t (id integer primary key, name varchar(20), n int, day date, state varchar(9), "
                     "doc blob);"
                     "insert into t select value, char(64 + value) || 'nn', value, '2020-01-0' || value, 'o', 'x'"
                     " from generate_series(1, 8)\"");
            SCOPED_TRACE("seed " + std::to_string(seed));
            const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
            {
                Report report(database, seed);
                for (int i = 0; i < 25 && !testing::Test::HasFailure(); ++i) report.typeOnce();
            }
            vxTransDisconnect(database);
        }
        std::filesystem::remove(file);
    });
}

}  // namespace
