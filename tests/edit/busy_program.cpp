// The program changes the report while the user is typing. The user has typed a text in one row and goes on with a key,
// a click or a button. In one of the events that follow, the program retrieves, sorts or saves the rows, for example.
// Then the user types again. Each value must end up in the row in which it was typed, and no other row may change.
//
// Only some of the cases run, chosen by ORVEX_SEED. To run all of them: ORVEX_STEPS=100000 test_edit
// --gtest_filter=*BusyProgram*
#include "engine/edit/state.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "tests/edit/keys.h"
#include "tests/given_steps.h"
#include "tests/person.h"

#include <gtest/gtest.h>
#include <sqlite3.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <functional>
#include <map>
#include <random>
#include <set>
#include <string>
#include <vector>

namespace {

enum Column { id = 1, name, number, paid, kind, town, columnCount = town };

const std::string definition = R"(
    table(column=(type=long update=yes KEY name=id dbname="t.id") column=(type=char(20) update=yes name=name dbname="t.name")
     column=(type=long update=yes name=n dbname="t.n") column=(type=char(1) update=yes name=paid dbname="t.paid")
     column=(type=char(1) update=yes name=kind dbname="t.kind" values="Rent~tR/Fee~tF/Other~tO/")
     column=(type=char(20) update=yes name=town dbname="t.town")
     retrieve="select id, name, n, paid, kind, town from t order by id" update="t" updatewhere=1)
    button(band=header text="&Save" action="13" enabled=yes x="0" y="2" width="60" height="20")
    column(band=detail id=2 x="0" y="2" width="90" height="18" tabsequence=10 edit.autoselect=yes)
    column(band=detail id=3 x="100" y="2" width="60" height="18" tabsequence=20 edit.autoselect=yes)
    column(band=detail id=4 x="170" y="2" width="60" height="18" tabsequence=30 checkbox.text="paid" checkbox.on="Y" checkbox.off="N")
    column(band=detail id=5 x="240" y="2" width="80" height="18" tabsequence=40 ddlb.allowedit=no)
    column(band=detail id=6 x="330" y="2" width="80" height="18" tabsequence=50 edit.autoselect=yes))";
constexpr int leftOf[] = {0, 0, 0, 100, 170, 240, 330};  // the left edge of each column
constexpr int rowHeight = 24, width = 440;

const std::string table =
    "drop table if exists t;"
    "create table t (id integer primary key, name varchar(20), n integer, paid varchar(1), kind varchar(1), town "
    "varchar(20));"
    "insert into t values (1, 'Ann', 10, 'N', 'R', 'Ulm'), (2, 'Bob', 20, 'N', 'R', 'Rom'), (3, 'Cid', 30, 'N', 'R', "
    "'Ulm'),"
    " (4, 'Dan', 40, 'N', 'R', 'Rom'), (5, 'Eva', 50, 'N', 'R', 'Ulm'), (6, 'Flo', 60, 'N', 'R', 'Rom'),"
    " (7, 'Gil', 70, 'N', 'R', 'Ulm'), (8, 'Hal', 80, 'N', 'R', 'Rom'), (9, 'Ida', 90, 'N', 'R', 'Ulm')";

using Row = std::array<std::string, columnCount + 1>;
using Rows = std::map<int, Row>;

enum Shape { list, form, formBesideList };
constexpr const char* shapeNames[] = {"list", "form", "formBesideList"};

// The user types "Zoe" as the name in row 3. Then the user presses the key or clicks the field in `does`, and types the
// text in `types`. This text goes into `column`, in row `rowOfList` of a list or row `rowOfForm` of a form. At the end,
// this item must hold `value`.
struct Next {
    const char* does;
    int rowOfList, rowOfForm;
    Column column;
    const char *types, *value;
};
constexpr int hers = 3;
constexpr Next nexts[] = {
    {"y", hers, hers, name, "a", "Zoeya"},
    {"<Enter>", 4, 4, name, "Max", "Max"},
    {"<Up>", 2, 2, name, "Max", "Max"},
    {"<Down>", 4, 4, name, "Max", "Max"},
    {"<Tab>", hers, hers, number, "77", "77"},
    {"<PageDown>", 6, 4, name, "Max", "Max"},
    {"click town", 5, hers, town, "Max", "Max"},
    {"click number", 5, hers, number, "77", "77"},
    {"click paid", 5, hers, paid, "", "Y"},
    {"click kind", 5, hers, kind, "F<Enter>", "F"},
    {"click Save", hers, hers, name, "Max", "ZoeMax"},
    {"<Alt+S>", hers, hers, name, "Max", "ZoeMax"},
    {"<Ctrl+V>", hers, hers, name, "Max", "ZoeCidMax"},
    {"Next", 4, 4, name, "Max", "Max"},  // the program goes to the next row, as a menu command would
};

struct Database {
    explicit Database(const std::string& file) {
        sqlite3_open(file.c_str(), &direct);
        run("pragma synchronous = off");
        transaction = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"SyncPragma=OFF");
    }
    ~Database() {
        vxTransDisconnect(transaction);
        sqlite3_close(direct);
    }
    Database(const Database&) = delete;
    Database& operator=(const Database&) = delete;

    Rows run(const std::string& sql) const {
        Rows rows;
        const auto add = [](void* to, int count, char** values, char**) {
            Row& row = (*static_cast<Rows*>(to))[std::atoi(values[0])];
            for (int i = 0; i < count; ++i) row[static_cast<std::size_t>(i + 1)] = values[i] ? values[i] : "null";
            return 0;
        };
        char* error = nullptr;
        sqlite3_exec(direct, sql.c_str(), add, &rows, &error);
        EXPECT_FALSE(error) << error;
        return rows;
    }

    sqlite3* direct = nullptr;
    VX_HANDLE transaction = 0;
};

// What the program does in the awaited event. The function is called only once.
std::function<void()> program;
int awaited = 0;
std::function<void(VX_HANDLE)> notifyRowFocusChanged;
std::set<int> heard;  // the events since "Zoe" was typed

intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    // The program changes nothing when the mouse moves. A real user would see such a change before the click, and click
    // somewhere else, but the test still clicks at the old position.
    if (program && event != VX_EVENT_MOUSE_MOVE) heard.insert(event);
    if (event == VX_EVENT_ROW_FOCUS_CHANGED && notifyRowFocusChanged)
        notifyRowFocusChanged(static_cast<VX_HANDLE>(value));
    if (event == awaited && program) std::exchange(program, nullptr)();
    return 0;
}

const std::string anything = "*";
std::string difference(const Rows& expected, const Rows& now) {
    std::string all;
    for (const auto& [number, row] : expected) {
        const auto found = now.find(number);
        if (found == now.end()) {
            all += " row " + std::to_string(number) + " is gone;";
            continue;
        }
        for (std::size_t i = 1; i < row.size(); ++i)
            if (row[i] != anything && row[i] != found->second[i])
                all += " row " + std::to_string(number) + ": " + found->second[i] + " for " + row[i] + ";";
    }
    for (const auto& [number, row] : now)
        if (!expected.contains(number)) all += " new row " + std::to_string(number) + " " + row[2];
    return all;
}

class Story {
public:
    Story(const Database& database, Shape shape, bool hasKey) : database_(database), shape_(shape) {
        expected_ = database.run(table + "; select * from t");
        const bool isPair = shape == formBesideList;
        frame_ = vxMakeWindow(u"", width, height(shape) + (isPair ? height(list) : 0), hear);
        report_ = show(shape, 0, hasKey);
        vxRetrieve(report_, nullptr, 0);
        program_ = isPair ? show(list, height(shape), hasKey) : report_;
        if (isPair) vxShareData(report_, program_);
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        orvexWait(0);
        vxOpScrollToRow(report_, hers);
        if (isPair) {
            vxOpScrollToRow(program_, hers);
            notifyRowFocusChanged = [this](VX_HANDLE report) {
                const VX_HANDLE other = report == report_ ? program_ : report_;
                if (vxOpGetRow(other) == vxOpGetRow(report)) return;
                vxOpScrollToRow(other, vxOpGetRow(report));
            };
        }
        orvexWait(0);
    }
    ~Story() {
        program = nullptr;
        notifyRowFocusChanged = nullptr;
        vxDestroyWindow(frame_);
    }
    Story(const Story&) = delete;
    Story& operator=(const Story&) = delete;

    struct Work {
        const char* is;
        void (Story::*does)();
    };
    static const std::array<Work, 12> works;

    // Plays one case. Returns what is wrong with the rows at the end, or an empty text.
    std::string play(const Next& next, int event = 0, const Work* work = nullptr) {
        press("<Ctrl+A><Ctrl+C>Zoe");
        orvexWait(0);
        heard.clear();
        awaited = event;
        pages_ = next.does == std::string("<PageDown>");
        isTaken_ = false;
        program = [this, work] { (this->*work->does)(); };
        goOn(next.does);
        orvexWait(0);
        isTypingOn_ = true;
        expect(hers, name, "Zoe");
        const int row = shape_ == list ? next.rowOfList : next.rowOfForm;
        expect(row, next.column, isTaken_ ? anything : next.value);
        if (isTaken_) expect(idOf(vxOpGetRow(report_)), static_cast<Column>(vxOpGetColumn(report_)), anything);
        press(next.types);
        orvexWait(0);
        program = nullptr;
        press("<Tab>");
        orvexWait(0);
        if (vxOpUpdate(report_, 0, 0) != 0 || vxTransCommit(database_.transaction) != 0) return " not saved";
        return difference(expected_, database_.run("select * from t"));
    }

    void clickInList(Column column, int row) const {
        orvexMouse(program_, leftOf[column] + 8, 24 + (row - 1) * rowHeight + 10, "click", 0);
        orvexWait(0);
    }

private:
    static int height(Shape shape) { return 24 + (shape == list ? 6 : 4) * rowHeight; }

    VX_HANDLE show(Shape shape, int top, bool hasKey) const {
        std::string text = definition;
        text.replace(text.find("KEY"), 3, hasKey ? "key=yes" : "");
        const std::string detail = std::to_string(shape == list ? rowHeight : 4 * rowHeight);
        const VX_HANDLE compiled = vxCompile(
            fromUtf8("release 10; orvex(units=1) header(height=24) detail(height=" + detail + ")" + text).c_str(),
            nullptr, nullptr, nullptr);
        vxSetTrans(compiled, database_.transaction);
        return vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, top, width, height(shape), frame_, 1, nullptr,
                              compiled);
    }

    void goOn(const std::string& does) {
        static const std::map<std::string, Column> columns = {
            {"click town", town}, {"click number", number}, {"click paid", paid}, {"click kind", kind}};
        if (const auto clicked = columns.find(does); clicked != columns.end())
            orvexMouse(report_, leftOf[clicked->second] + 8, 24 + (shape_ == list ? 4 * rowHeight : 0) + 10, "click",
                       0);
        else if (does == "click Save")
            orvexMouse(report_, 20, 12, "click", 0);
        else if (does == "Next")
            vxOpScrollNextRow(report_);
        else
            press(does);
    }

    void expect(int row, Column column, const std::string& value) {
        const auto found = expected_.find(row);
        if (found != expected_.end() && found->second[column] != anything) found->second[column] = value;
    }
    int idOf(int row) const {
        double number = 0;
        vxGetItemDouble(report_, row, id, &number, 0, 0);
        return static_cast<int>(number);
    }
    bool isSaved() const { return vxGetNextModifiedRow(program_, 0, 0) == 0 || vxOpUpdate(program_, 1, 0) == 0; }

    // What the program can do in an event
    void save() { vxOpUpdate(program_, 0, 0); }
    void read() {
        if (isSaved()) vxRetrieve(program_, nullptr, 0);  // Retrieving would discard unsaved changes.
    }
    void saveAndRead() {
        if (vxOpUpdate(program_, 0, 0) == 0) vxRetrieve(program_, nullptr, 0);
    }
    // Call this before the program adds, removes or sorts rows in an event. If it is the event of a key, the report
    // handles the key afterwards, and the key may lead to another row than expected. So isTaken_ is set, and the test
    // accepts any value in that row.
    void arrange(bool sorts = false) {
        const bool isKey = awaited == VX_EVENT_KEY_DOWN || awaited == VX_EVENT_ENTER_KEY;
        isTaken_ |= isKey && (sorts || (shape_ == list && pages_));
    }
    void sort() {
        arrange(true);
        vxOpSetSort(program_, u"name D");
        vxOpSort(program_);
    }
    void filter() {
        arrange();
        vxOpSetFilter(program_, u"id > 1");
        vxOpFilter(program_);
    }
    void insert() {
        arrange();
        const int row = vxOpInsertRow(program_, 1, 0);
        const double number = 100;
        vxSetItemDouble(program_, row, id, &number);
        expected_[100] = {"", "100", "null", "null", "null", "null", "null"};
    }
    void deleteFirst() {
        arrange();
        expected_.erase(idOf(1));
        vxOpDeleteRow(program_, 1);
    }
    void accept() { vxOpAcceptText(report_); }
    void goToFirst() {
        if (isTypingOn_ || editState(*reportIn(report_)).isModified) return;
        vxOpScrollToRow(report_, 1);
        isTaken_ = true;
    }
    void setHerValue() {
        const int row = vxOpGetRow(report_);
        expected_[idOf(row)][name] = anything;
        vxSetItemString(report_, row, name, u"Set");
    }
    void readHerRow() {
        if (isSaved()) vxOpReselectRow(report_, vxOpGetRow(report_));
    }
    void color() { vxStgFree(report_, vxModify(report_, u"name.color=255")); }

    const Database& database_;
    const Shape shape_;
    VX_HANDLE frame_ = 0, report_ = 0, program_ = 0;  // the report of the user, and the one that the program changes
    Rows expected_;
    bool isTypingOn_ = false;
    // Set if the program may have led the user to another item than the one in `Next`. The test then accepts any value
    // in both items.
    bool isTaken_ = false;
    bool pages_ = false;
};
const std::array<Story::Work, 12> Story::works = {{{"reads", &Story::read},
                                                   {"saves and reads", &Story::saveAndRead},
                                                   {"sorts", &Story::sort},
                                                   {"filters", &Story::filter},
                                                   {"inserts", &Story::insert},
                                                   {"deletes", &Story::deleteFirst},
                                                   {"saves", &Story::save},
                                                   {"takes the text over", &Story::accept},
                                                   {"goes to the first row", &Story::goToFirst},
                                                   {"sets her value", &Story::setHerValue},
                                                   {"reads her row", &Story::readHerRow},
                                                   {"changes a colour", &Story::color}}};

struct Case {
    bool hasKey;
    const Next* next;
    int event;
    const Story::Work* work;
};

class BusyProgram : public testing::TestWithParam<Shape> {};
INSTANTIATE_TEST_SUITE_P(, BusyProgram, testing::Values(list, form, formBesideList),
                         [](const auto& each) { return shapeNames[each.param]; });

TEST_P(BusyProgram, whatIsTypedStaysInItsRow) {
    withoutDisplay([&] {
        const std::string file = testing::TempDir() + "busy_program" + std::to_string(getpid()) + ".db";
        {
            const Database database(file);
            std::vector<Case> cases;
            for (const bool hasKey : {true, false})
                for (const Next& next : nexts) {
                    EXPECT_EQ(Story(database, GetParam(), hasKey).play(next), "") << next.does;
                    for (const int event : heard)
                        for (const Story::Work& work : Story::works) cases.push_back({hasKey, &next, event, &work});
                }
            std::ranges::shuffle(cases, std::mt19937(givenNumber("ORVEX_SEED", 1)));
            cases.resize(std::min<std::size_t>(cases.size(), givenSteps(500)));
            for (const auto& [hasKey, next, event, work] : cases)
                EXPECT_EQ(Story(database, GetParam(), hasKey).play(*next, event, work), "")
                    << next->does << " and then " << next->types << ", and in event " << event << " the program "
                    << work->is << (hasKey ? "" : " (without a key)");
        }
        std::filesystem::remove(file);
    });
}

// The program retrieves the rows in each event ROW_FOCUS_CHANGED. Retrieving makes another row current in both windows.
// This must not send the event again and again.
TEST(RowsOfTwoWindows, areRetrievedAtMostTwiceAfterAClick) {
    withoutDisplay([] {
        const std::string file = testing::TempDir() + "busy_reader" + std::to_string(getpid()) + ".db";
        {
            const Database database(file);
            Story story(database, formBesideList, true);
            int times = 0;
            notifyRowFocusChanged = [&](VX_HANDLE report) {
                if (++times < 50) vxRetrieve(report, nullptr, 0);
            };
            story.clickInList(town, 5);
            EXPECT_GE(times, 1);
            EXPECT_LE(times, 2);
        }
        std::filesystem::remove(file);
    });
}

}  // namespace
