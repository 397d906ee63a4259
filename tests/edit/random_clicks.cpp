// Clicks at random on what is visible, sometimes repeatedly at one position, and also in the row that the window cuts
// off. Meanwhile, accepted texts change the heights of rows. In some events, the program deletes, inserts and sorts
// rows, or retrieves all of them after another user has changed the database. Only what was clicked may change. This
// also holds for new rows, which get their keys from the database. A click on the title of a column sorts the rows
// while the user is typing a text. The next characters must go into the same text.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_edit --gtest_filter=RandomClicks*
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/transaction.h"
#include "platform/text/unicode.h"
#include "platform/windows/window_record.h"
#include "tests/command.h"
#include "tests/given_steps.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <filesystem>
#include <fstream>
#include <map>
#include <random>
#include <string>

namespace {

constexpr const char* definition =
    R"( header(height=20) detail(height=46 height.autosize=yes)
    table(column=(type=long update=yes name=tag dbname="t.tag") column=(type=char(100) update=yes name=note dbname="t.note")
     column=(type=char(1) update=yes name=done dbname="t.done")
     column=(type=char(1) update=yes name=size dbname="t.size" values="Small~tS/Medium~tM/Large~tL/")
     column=(type=char(1) update=yes name=kind dbname="t.kind" values="Rent~tR/Payment~tP/Deposit~tD/Fee~tF/")
     column=(type=char(1) update=yes name=shade dbname="t.shade")
     column=(type=long key=yes identity=yes update=yes name=n dbname="t.n") column=(type=long name=long dbname="t.long")
     column=(type=long update=yes name=version dbname="t.version")
     retrieve="select tag, note, done, size, kind, shade, n, long, version from t order by long, n" update="t" updatewhere=1)
    text(band=header name=note_t text="Note" x="40" y="0" width="80" height="18")
    text(band=header name=done_t text="Done" x="130" y="0" width="40" height="18")
    text(band=header name=kind_t text="Kind" x="270" y="0" width="80" height="18")
    button(band=header name=save text="Save" action="13" enabled=yes x="360" y="0" width="60" height="18")
    button(band=header name=undo text="Undo" action="0" enabled=yes x="430" y="0" width="60" height="18")
    column(band=detail id=1 name=tag x="0" y="0" width="30" height="18")
    column(band=detail id=2 name=note x="40" y="0" width="80" height="18" height.autosize=yes tabsequence=10)
    column(band=detail id=3 name=done x="130" y="0" width="40" height="18" tabsequence=20 checkbox.text="" checkbox.on="Y" checkbox.off="N")
    column(band=detail id=4 name=size x="180" y="0" width="80" height="45" tabsequence=30 radiobuttons.columns=1)
    button(band=detail name=drop text="Drop" action="10" enabled=yes x="520" y="0" width="60" height="20")
    column(band=detail id=5 name=kind x="270" y="0" width="80" height="18" tabsequence=40 ddlb.allowedit=no)
    column(band=detail id=6 name=shade x="360" y="0" width="80" height="18" tabsequence=50 ddvx.name=shades ddvx.displaycolumn=called
     ddvx.datacolumn=code ddvx.lines=4))";
constexpr const char* table =
    "create table t (n integer primary key autoincrement, tag, note, done, size, kind, shade, version integer,"
    " long integer generated always as (length(note)));"
    "create trigger changes after update of tag, note, done, size, kind, shade on t begin"
    " update t set version = coalesce(old.version, 0) + 1 where n = new.n; end";
constexpr const char* shades = R"(release 10; orvex(units=1) header(height=0) detail(height=20)
    table(column=(type=char(1) name=code dbname="code") column=(type=char(9) name=called dbname="called"))
    data("L", "Light", "D", "Dark", "G", "Grey", "N", "None")
    column(band=detail id=2 name=called x="0" y="0" width="80" height="18"))";
enum { note = 2, done, size, kind, shade };

std::mt19937 chance;
int below(int count) { return static_cast<int>(chance() % static_cast<unsigned>(count)); }

VX_HANDLE report = 0, others = 0, database = 0;  // `others` shows the same rows to another user
// The program does something in one of the next events.
bool isDisturbed = false;
// The user is clicking Save. During this click, the program may retrieve the rows, but does nothing else.
bool isSaving = false;
int lastId = 0;
std::string happened;

std::string item(VX_HANDLE in, int row, int column) {
    char16_t text[101] = u"";
    vxGetItemString(in, row, column, text, 101, 0, 0);
    return toUtf8(text);
}
int idOf(VX_HANDLE in, int row) {
    double id = 0;
    vxGetItemDouble(in, row, 1, &id, 0, 0);
    return static_cast<int>(id);
}
using Rows = std::map<int, std::array<std::string, 5>>;
Rows rows(VX_HANDLE in = report) {
    Rows all;
    for (int row = 1; row <= vxOpRowCount(in); ++row)
        all[idOf(in, row)] = {item(in, row, note), item(in, row, done), item(in, row, size), item(in, row, kind),
                              item(in, row, shade)};
    return all;
}
Rows rowsInDatabase() {
    vxRetrieve(others, nullptr, 0);
    return rows(others);
}

const std::array<std::string, 5> added = {"new", "N", "S", "R", "L"};
void addRow(VX_HANDLE in, int before) {
    const int row = vxOpInsertRow(in, before, 0);
    const double id = ++lastId;
    vxSetItemDouble(in, row, 1, &id);
    vxSetItemString(in, row, note, u"new");
    vxSetItemString(in, row, done, u"N");
    vxSetItemString(in, row, size, u"S");
    vxSetItemString(in, row, kind, u"R");
    vxSetItemString(in, row, shade, u"L");
}
// Saves the rows as in a program that saves several reports together. If the database refuses the rows of another
// report, such a program rolls back and later sends everything again.
bool save(VX_HANDLE in) {
    while (below(3) == 0)
        if (vxOpUpdate(in, 1, 1) != 0 || vxTransRollback(database) != 0) return false;
    return vxOpUpdate(in, 1, 1) == 0 && vxTransCommit(database) == 0 && vxClearOriginalValues(in) == 0;
}

// Retrieves the rows after another user has changed them. What was entered is saved first, except for the text that is
// being typed.
void readAgain() {
    EXPECT_TRUE(save(report));
    vxRetrieve(others, nullptr, 0);
    if (below(2)) vxOpDeleteRow(others, 1 + below(vxOpRowCount(others)));
    if (below(2)) addRow(others, 0);
    EXPECT_TRUE(save(others));
    vxRetrieve(report, nullptr, 0);
}

void sortBy(const char16_t* order) {
    vxOpSetSort(report, order);
    vxOpSort(report);
}

std::string sortedBy;  // the column whose title was clicked last
void titleIsClicked(const std::string& title) {
    if (!title.ends_with("_t")) return;
    sortedBy = title.substr(0, title.size() - 2);
    sortBy(fromUtf8(sortedBy + (below(2) ? " A" : " D")).c_str());
}

// Restores the values that the current row has in the database.
void undo() {
    const int row = vxOpGetRow(report);
    if (below(2))
        vxOpReselectRow(report, row);
    else
        vxRetrieve(report, nullptr, 0);
}

intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    const int event = static_cast<int>(word >> 16 & 0xFFFF);
    if (event == VX_EVENT_CLICKED)
        if (const auto* clicked = reinterpret_cast<const char16_t*>(vxGetNotifyArgs(report)[3])) {
            titleIsClicked(toUtf8(clicked));
            // Change no rows in this event if the user clicks the button "drop". Otherwise the button could move away
            // from under the mouse, and the click would miss it.
            if (toUtf8(clicked) == "drop") return 0;
        }
    if (event == VX_EVENT_BUTTON_CLICKED)
        if (const auto* button = reinterpret_cast<const char16_t*>(vxGetNotifyArgs(report)[2]);
            toUtf8(button) == "undo")
            undo();
    constexpr std::array isReadIn = {VX_EVENT_CLICKED,           VX_EVENT_LEFT_BUTTON_UP,    VX_EVENT_KEY_DOWN,
                                     VX_EVENT_EDIT_CHANGED,      VX_EVENT_DROP_DOWN,         VX_EVENT_BUTTON_CLICKING,
                                     VX_EVENT_ROW_FOCUS_CHANGED, VX_EVENT_ITEM_FOCUS_CHANGED};
    const bool isAsked = event == VX_EVENT_ITEM_CHANGED || event == VX_EVENT_ROW_FOCUS_CHANGING;
    const bool isRead = std::ranges::find(isReadIn, event) != isReadIn.end() && below(4) == 0;
    if ((!isAsked && !isRead) || !std::exchange(isDisturbed, false)) return 0;
    const int does = isRead || isSaving ? 3 : below(5);
    happened += std::array{" deletes", " adds", " sorts", " reads", " goes elsewhere"}[does] +
                (" in event " + std::to_string(event));
    switch (does) {
        case 0:
            vxOpDeleteRow(report, 1 + below(vxOpRowCount(report)));
            break;
        case 1:
            addRow(report, 1 + below(vxOpRowCount(report)));
            break;
        case 2:
            sortBy(below(2) ? u"tag D" : u"long A");
            break;
        case 3:
            readAgain();
            break;
        default:
            vxOpScrollToRow(report, 1 + below(vxOpRowCount(report)));
    }
    return 0;
}

struct Seen {
    int id, top;
};
std::vector<Seen> seenRows(int height) {
    std::vector<Seen> seen;
    orvexDrawnTexts(
        report, 0, 20, 30, height,
        [](void* to, int x, int y, const char16_t* text) {
            const std::string id = toUtf8(text);
            if (x < 30 && !id.empty() && id.find_first_not_of("0123456789") == id.npos)
                static_cast<std::vector<Seen>*>(to)->push_back({std::stoi(id), y});
        },
        &seen);
    return seen;
}

// Returns the value of an attribute that is a position. It must be read each time, because the columns of a grid can
// move.
int placeOf(const char16_t* attribute) {
    const char16_t* const text = vxDescribe(report, attribute);
    const int place = std::stoi(toUtf8(text));
    vxStgFree(report, text);
    return place;
}

constexpr int partCount = 9;

// Chooses a random entry of the open list. Returns its index, or -1 if no list is open.
int chooseEntry(int count) {
    orvexWait(20);
    const auto& windows = allWindows();
    const auto list = std::ranges::find_if(
        windows, [](const auto& each) { return each.second->visible && (each.second->style & stylePopup) != 0; });
    if (list == windows.end()) return -1;
    const int entry = below(count);
    orvexMouse(list->first, 10, (2 * entry + 1) * clientRect(list->first).height() / (2 * count), "click", 0);
    return entry;
}

// Clicks a part of a random row, up to three times, and adds the effect to `expected`. Returns the id of the row, or 0
// if it was deleted or nothing was clicked.
int clickPart(int part, int height, Rows& expected) {
    // For a check box or a list the number of clicks matters, because each click switches it.
    const bool isCounted = part == 1 || part == 6 || part == 7;
    const int times = isDisturbed ? 1 : 1 + below(isCounted ? 3 : 2);
    // Accept the text first. Otherwise the first click might move the rows, and the next click would hit another row.
    if (times > 1 && isCounted) {
        vxOpAcceptText(report);
        orvexWait(20);
    }
    const std::vector<Seen> seen = seenRows(height);
    if (seen.empty()) return 0;
    const Seen row = seen[static_cast<std::size_t>(below(static_cast<int>(seen.size())))];
    static constexpr struct {
        const char16_t* left;
        int x, y;
    } places[partCount] = {{u"note.x", 20, 4},  {u"done.x", 10, 4},  {u"size.x", 10, 4},
                           {u"size.x", 10, 20}, {u"size.x", 10, 35}, {u"drop.x", 30, 6},
                           {u"kind.x", 70, 8},  {u"shade.x", 70, 8}, {u"tag.x", 10, 4}};
    const int y = row.top + places[part].y;
    if (y >= height) return 0;
    happened +=
        " click part " + std::to_string(part) + " of row " + std::to_string(row.id) + " x" + std::to_string(times);
    const bool wasHers = idOf(report, vxOpGetRow(report)) == row.id;
    const int x = placeOf(places[part].left) + places[part].x;
    orvexMouse(report, x, y, times == 2 ? "double" : "click", 0);
    for (int more = times == 3 ? 2 : 0; more > 0; --more) orvexMouse(report, x, y, "click", 0);
    const bool isEven = times == 2;
    auto& item = expected.try_emplace(row.id, added).first->second;
    if (part == 0) {
        orvexPressKey("Ctrl+A");
        const std::u16string text(static_cast<std::size_t>(1 + below(90)), u'a' + char16_t(below(26)));
        orvexType(text.c_str());
        item[0] = toUtf8(text);
    }
    if (part == 1 && !isEven) item[1] = item[1] == "Y" ? "N" : "Y";
    if (part >= 2 && part <= 4) item[2] = std::string(1, "SML"[part - 2]);
    if (part == 5) expected.erase(row.id);
    // A column that cannot be edited. A click there makes the row current. If another row was current before, no field
    // is current now, and typed characters are discarded.
    if (part == 8) {
        if (!wasHers) orvexType(u"x");
        EXPECT_TRUE(!rows().contains(row.id) || idOf(report, vxOpGetRow(report)) == row.id) << happened;
    }
    if (part == 6 || part == 7) {
        const bool isGone = !rows().contains(row.id);  // the program may have deleted the row meanwhile
        const int entry = chooseEntry(4);
        if (entry >= 0) item[part - 3] = std::string(1, (part == 6 ? "RPDF" : "LDGN")[entry]);
        const bool closes = happened.ends_with("reads in event " + std::to_string(VX_EVENT_LEFT_BUTTON_UP));
        EXPECT_EQ(entry < 0, isEven || closes || isGone) << "a list:" << happened;
    }
    return part == 5 ? 0 : row.id;
}

// Clicks a title, which sorts the rows by its column. The user was typing a text before the click, and the next
// characters must still go into this text.
void clickTitle(int row, Rows& expected) {
    const std::string column = std::array{"note", "done", "kind"}[below(3)];
    sortedBy.clear();
    orvexMouse(report, placeOf(fromUtf8(column + ".x").c_str()) + 20, 8, "click", 0);
    EXPECT_EQ(sortedBy, column);
    orvexWait(20);
    orvexType(u"+");
    if (row) expected[row][0] += "+";
}

// Clicks Save and goes on typing in the same text, even if the program retrieves the rows meanwhile. Or clicks Undo, so
// that the program discards the text.
void clickSaveOrUndo(int row, const Rows& before, Rows& expected) {
    const bool saves = below(2);
    happened += saves ? " click Save" : " click Undo";
    isSaving = isDisturbed = saves && below(2);
    orvexMouse(report, placeOf(saves ? u"save.x" : u"undo.x") + 20, 8, "click", 0);
    isSaving = isDisturbed = false;
    if (!row) return;
    if (!saves) {
        expected[row] = before.at(row);
        return;
    }
    orvexWait(20);
    orvexType(u"+");
    expected[row][0] += "+";
}

class RandomClicks : public testing::TestWithParam<const char*> {};
INSTANTIATE_TEST_SUITE_P(, RandomClicks, testing::Values("0", "1"),
                         [](const auto& each) { return each.param[0] == '0' ? "inAList" : "inAGrid"; });

TEST_P(RandomClicks, changeOnlyWhatWasClicked) {
    const unsigned steps = givenSteps(1000), seed = givenNumber("ORVEX_SEED", 1);
    withoutDisplay([&] {
        constexpr int height = 190;
        chance.seed(seed);
        const std::filesystem::path folder = std::filesystem::path(testing::TempDir()) / "orvex_clicks";
        std::filesystem::create_directories(folder);
        std::ofstream(folder / "shades.orvex") << shades;
        const std::u16string library = folder.u16string();
        const std::string text = "release 10; orvex(units=1 processing=" + std::string(GetParam()) + ")" + definition;
        const std::string file = folder / "t.db";
        std::filesystem::remove(file);
        outputOf("sqlite3 " + file + " \"" + table + '"');
        database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
        others = vxCompile(fromUtf8(text).c_str(), nullptr, nullptr, nullptr);
        vxInstanceInit(others);
        vxSetTrans(others, database);
        const VX_HANDLE compiled = vxCompile(fromUtf8(text).c_str(), nullptr, nullptr, nullptr);
        vxSetTrans(compiled, database);
        const char16_t* const names[] = {library.c_str()};
        vxSetLibrary(compiled, names, 1);
        const VX_HANDLE frame = vxMakeWindow(u"", 620, height, hear);
        report =
            vxCreateWindow(nullptr, nullptr, VX_CHILD | VX_VISIBLE, 0, 0, 620, height, frame, 1, nullptr, compiled);
        vxShowWindow(frame, 1);
        vxSetFocus(report);
        for (unsigned step = 1; step <= steps && !testing::Test::HasFailure(); ++step) {
            while (vxOpRowCount(report) < 8) addRow(report, 0);
            orvexWait(20);
            Rows expected = rows();
            happened.clear();
            const bool savesOrUndoes = below(4) == 0;
            if (savesOrUndoes) {
                // Save all changes first, because Undo may discard unsaved ones. Then it can only discard the text that
                // is typed next.
                ASSERT_TRUE(save(report));
            }
            const Rows before = expected;
            const int typedIn = clickPart(0, height, expected);  // the next click accepts the typed text
            orvexWait(20);
            if (savesOrUndoes)
                clickSaveOrUndo(typedIn, before, expected);
            else if (below(4) == 0)
                clickTitle(typedIn, expected);
            isDisturbed = below(3) == 0;
            const int clicked = clickPart(below(partCount), height, expected);
            const bool isAsked = happened.find("in event") != happened.npos;
            isDisturbed = false;
            vxOpAcceptText(report);
            const Rows now = rows();
            if (happened.find("reads") != happened.npos) {
                ASSERT_TRUE(save(report)) << "step " << step << ":" << happened;
                EXPECT_EQ(now, rowsInDatabase()) << "step " << step << ":" << happened;
            }
            // Don't compare the rows if the clicked row is gone. If the program removes it while it handles a click on
            // a column that cannot be edited, the next characters go into the text that was typed before the click.
            if (clicked && !now.contains(clicked)) continue;
            // Ignore rows that the program has deleted.
            if (isAsked)
                for (const auto& [id, items] : Rows(expected))
                    if (!now.contains(id)) expected.erase(id);
            for (const auto& [id, items] : now) {
                const auto was = expected.find(id);
                EXPECT_EQ(items, was == expected.end() ? added : was->second)
                    << "row " << id << ", step " << step << ":" << happened;
            }
            EXPECT_GE(now.size(), expected.size()) << "step " << step;
            if (below(10) == 0) orvexMouse(report, 50, 100, "wheel", below(2) ? 1 : -1);
        }
        vxDestroyWindow(frame);
        vxFree(others);
        vxTransDisconnect(database);
    });
}

}  // namespace
