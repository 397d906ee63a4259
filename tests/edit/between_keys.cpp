// Something happens between two keys of a text that the user is typing. The user turns the wheel or clicks a button, or
// the program sorts, saves, retrieves, prints, adds, moves or deletes rows, often in an event of the first key. Each
// time, the text must be stored where the user saw it, and nothing else may have changed.
//
// For a long run: ORVEX_STEPS=100000 ORVEX_SEED=7 test_edit --gtest_filter=BetweenKeys*
#include "engine/data/data.h"
#include "engine/edit/state.h"
#include "engine/expr/value_text.h"
#include "engine/layout/bands.h"
#include "engine/richtext/report.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/database.h"
#include "orvex/documents.h"
#include "orvex/events.h"
#include "orvex/items.h"
#include "orvex/library.h"
#include "orvex/print.h"
#include "orvex/properties.h"
#include "orvex/report.h"
#include "orvex/rows.h"
#include "orvex/save.h"
#include "orvex/testing.h"
#include "orvex/transaction.h"
#include "orvex/windows.h"
#include "platform/windows/queue.h"
#include "tests/command.h"
#include "tests/edit/keys.h"
#include "tests/given_steps.h"
#include "tests/person.h"

#include <gtest/gtest.h>

#include <unistd.h>
#include <array>
#include <filesystem>
#include <fstream>
#include <functional>
#include <map>
#include <optional>
#include <random>
#include <regex>
#include <string>

namespace {

enum Column { inLetter, idColumn, nameColumn, numberColumn, dayColumn, stateColumn, kindColumn, noteColumn };

const std::string rows = R"(
    table(column=(type=long key=yes update=yes name=id dbname="t.id") column=(type=char(20) update=yes name=name dbname="t.name")
     column=(type=long update=yes name=n dbname="t.n") column=(type=date update=yes name=day dbname="t.day")
     column=(type=char(9) update=yes name=state dbname="t.state" values="Open~to/Paid~tp/Sent~ts/")
     column=(type=char(1) update=yes name=kind dbname="t.kind") column=(type=blob name=doc dbname="t.doc")
     retrieve="select id, name, n, day, state, kind from t order by id" update="t" updatewhere=0))";
const std::string fields = R"(
    column(band=detail id=2 x="0" y="0" width="90" height="18" tabsequence=10 edit.autoselect=yes)
    column(band=detail id=3 x="100" y="0" width="60" height="18" tabsequence=20 editmask.mask="#####0")
    column(band=detail id=4 x="170" y="0" width="90" height="18" tabsequence=30 editmask.mask="yyyy-mm-dd" editmask.ddcalendar=yes)
    column(band=detail id=5 x="270" y="0" width="60" height="18" tabsequence=40 ddlb.allowedit=no)
    column(band=detail id=6 x="330" y="0" width="60" height="18" tabsequence=50 ddvx.name=kinds ddvx.displaycolumn=label
     ddvx.datacolumn=code ddvx.allowedit=no))";
const std::string note = R"(
    tableblob(band=detail id=7 name=note x="400" y="0" width="50" height="18" table="t" keyclause="id = :id" template=""
     oleclass="text/plain" clientname="name"))";
const std::string button =
    R"( button(band=header text="&Take" x="0" y="0" width="60" height="18" action="0" enabled=yes))";
const std::string beside = R"(
    column(band=detail id=2 row_in_detail=2 x="200" y="0" width="90" height="18" tabsequence=60 edit.autoselect=yes)
    column(band=detail id=3 row_in_detail=2 x="300" y="0" width="60" height="18" tabsequence=70 editmask.mask="#####0"))";
const std::string letter = R"(
    detail(text="{\rtf1\fs20 {\field{\*\fldinst MERGEFIELD name}{\fldrslt x}}, {\field{\*\fldinst MERGEFIELD n}{\fldrslt x}}. End.}")
    column(id=2 tabsequence=10 width.autosize=yes) column(id=3 tabsequence=20 width.autosize=yes))";
const std::string kinds = R"(release 10; orvex(units=1) detail(height=20)
    table(column=(type=char(9) name=label dbname="label") column=(type=char(1) name=code dbname="code"))
    data("Red", "r", "Green", "g", "Yellow", "y")
    column(band=detail id=1 x="0" y="0" width="80" height="18"))";

enum Kind : unsigned { list = 1, grid = 2, form = 4, sideBySide = 8, letters = 16, withBands = 15, all = 31 };
const struct Definition {
    Kind kind;
    std::string text;
} reports[] = {
    {list, "release 10; orvex(units=1) header(height=20) detail(height=20)" + rows + fields + note + button},
    {grid, "release 10; orvex(units=1 processing=1) header(height=20) detail(height=20)" + rows + fields},
    {form, "release 10; orvex(units=1) header(height=20) detail(height=90)" + rows +
               std::regex_replace(fields, std::regex("ddlb.allowedit=no"), "ddlb.allowedit=yes") + note + button},
    {sideBySide, "release 10; orvex(units=1 rows_per_detail=2) header(height=20) detail(height=20)" + rows +
                     fields.substr(0, fields.find("column(band=detail id=4")) + beside + button},
    {letters, "release 10; orvex(units=1 processing=7)" + rows + letter},
};

// What is typed into a column before and after something happens, and what the row holds at the end. Keys are in
// brackets.
const struct Typed {
    unsigned in;
    Column column;
    const char *first, *then, *result;
    const char* orElse = nullptr;  // the result if a calendar that `first` opened was closed before `then` was typed
} texts[] = {
    {all, nameColumn, "Mil", "ler", "Miller"},
    {withBands, nameColumn, "Mil", "<Home>X", "XMil"},
    {withBands, nameColumn, "Mil", "<End>s", "Mils"},
    {withBands, nameColumn, "Mil", "<Home><Delete>", "il"},
    {all, nameColumn, "Mil", "<Left>l", "Mill"},
    {all, nameColumn, "Mil", "<Backspace>", "Mi"},
    {all, numberColumn, "7", "3", "73"},
    {list | grid | form, dayColumn, "2024", "0817", "2024-08-17"},
    {list | grid | form, dayColumn, "20240815<F4><Right>", "<Right><Enter>", "2024-08-17", "2024-08-15"},
    {list | grid, stateColumn, "p", "<Down>", "s"},
    {list | grid, stateColumn, "<F4>p", "<Down><Enter>", "s"},
    {form, stateColumn, "<Ctrl+A>Pa", "id", "p"},
    {list | grid | form, kindColumn, "<F4>g", "<Down><Enter>", "y"},
    {list | grid | form, kindColumn, "g", "<Down>", "y"},
    {list | form, noteColumn, "Mil", "ler", "Miller"},
    {list | form, noteColumn, "Mil", "<Home>X", "XMil"},
    {letters, inLetter, "Mil", "ler", "Miller"},
};

// What the program does in the awaited event. The function is called only once.
std::function<void()> program;
int awaited = 0;
intptr_t hear(VX_HANDLE window, unsigned message, uintptr_t word, intptr_t value) {
    if (message != VX_COMMAND) return vxDefaultProcedure(window, message, word, value);
    if (static_cast<int>(word >> 16 & 0xFFFF) == awaited && program) std::exchange(program, nullptr)();
    return 0;
}

class Report {
public:
    Report(VX_HANDLE database, const std::string& folder, unsigned seed)
        : database_(database), random_(seed), kind_(reports[seed % std::size(reports)].kind) {
        const std::string& definition = reports[seed % std::size(reports)].text;
        hasPanes_ = kind_ == grid && below(2);
        frame_ = vxMakeWindow(u"", 500, 240, hear);
        const Text library = fromUtf8(folder);
        const auto show = [&](int top) {
            const VX_HANDLE report = vxCompile(fromUtf8(definition).c_str(), nullptr, nullptr, nullptr);
            const char16_t* const path = library.c_str();
            vxSetLibrary(report, &path, 1);
            vxSetTrans(report, database);
            return vxCreateWindow(nullptr, nullptr, 0x50300000 | (hasPanes_ ? 1 : 0), 0, top, 500, 110, frame_, 1,
                                  nullptr, report);
        };
        report_ = show(0);
        other_ = show(120);
        vxRetrieve(report_, nullptr, 0);
        vxShareData(report_, other_);
        modify(u"orvex.print.filename='/dev/null'");
        if (hasPanes_) modify(u"orvex.horizontalscrollsplit=80 orvex.horizontalscrollposition2=20");
        vxShowWindow(frame_, 1);
        vxSetFocus(report_);
        orvexWait(0);
    }
    ~Report() {
        program = nullptr;
        vxDestroyWindow(frame_);
    }
    Report(const Report&) = delete;
    Report& operator=(const Report&) = delete;

    void typeOnce() {
        press("<Esc>");  // an incomplete date may be left over
        haveEnoughRows();
        orvexWait(2000);
        const Typed* typed = &texts[below(std::size(texts))];
        while (!(typed->in & kind_)) typed = &texts[below(std::size(texts))];
        const Typed& text = *typed;
        const int row = 1 + below(vxOpRowCount(report_));
        hers_ = idOf(row);
        column_ = text.column;
        const Values before = values();
        if (column_ == nameColumn && below(6) == 0) modify(u"orvex.querymode=yes");
        asksFor_ = instance().queryMode;  // stays false if the report has no query mode
        orvexWait(2000);
        begin(asksFor_ ? 1 : row);
        const std::string letterBefore = textOfLetter();

        done_.clear();
        areRowsGone_ = isItemGone_ = isTaken_ = isInRow_ = isDone_ = isLeaving_ = isUndone_ = isLeft_ = false;
        next_.reset();
        isInEvent_ = below(3) == 0;
        awaited = std::array{VX_EVENT_KEY_DOWN, VX_EVENT_EDIT_CHANGED, VX_EVENT_ITEM_CHANGED,
                             VX_EVENT_ROW_FOCUS_CHANGED}[below(4)];
        if (isInEvent_) program = [this] { happen(); };
        press(text.first);
        if (!isInEvent_ || below(2)) {
            for (int times = 1 + below(2); times > 0; --times) {
                happen();
                if (below(2)) orvexWait(0);
            }
        }
        // The user types each text in two parts. The second part would become a new text in another item now, so it is
        // not typed.
        const bool isNewText = isItemGone_ && isDone_;
        if (editState(instance()).clickedBesideItems) orvexWait(0);
        // If the user has clicked beside all items and the current one is out of view, typed characters go to no item.
        // Other keys scroll back to the current item.
        const bool isSkipped = editState(instance()).clickedBesideItems && !isItemSeen() && *text.then != '<';
        isLeaving_ = std::string(text.then).ends_with("<Enter>");
        if (!isNewText) press(text.then);
        if (isNewText || column_ == noteColumn) program = nullptr;  // the user is done, so nothing else may happen
        isLeaving_ = true;
        if (column_ != inLetter) press(column_ == noteColumn ? "<Esc>" : "<Tab>");
        program = nullptr;
        if (asksFor_) {
            const RowSet& criteria = *instance().rows.set;
            const std::string condition = toUtf8(criteria.text(criteria.rows()[0], nameColumn));
            EXPECT_EQ(condition, isSkipped ? text.first : text.result) << "asked for after " << done_;
            modify(u"orvex.queryclear=yes orvex.querymode=no");
        }
        orvexWait(2000);
        compare(before, text, isSkipped);
        if (column_ == inLetter && !isItemGone_) {
            EXPECT_EQ(textOfLetter(), letterBefore + text.result) << "after " << done_;
        }
    }

private:
    using Values = std::map<std::pair<int, int>, std::string>;  // by the row's id and the column

    VX_INSTANCE& instance() const { return *reportIn(report_); }
    int below(std::size_t count) { return static_cast<int>(random_() % static_cast<unsigned>(count)); }
    int below(int count) { return below(static_cast<std::size_t>(count)); }
    // Reads from the other report, because this one may be in query mode.
    int idOf(int row) const {
        double id = 0;
        vxGetItemDouble(other_, row, idColumn, &id, 0, 0);
        return static_cast<int>(id);
    }
    int placeOf(int id) const {
        int row = vxOpRowCount(other_);
        while (row > 0 && idOf(row) != id) --row;
        return row;
    }
    std::string noteIn(int row) const {
        std::string bytes(200, '\0');
        return bytes.substr(
            0, static_cast<std::size_t>(std::max(0, vxGetItemBytes(other_, row, noteColumn, bytes.data(), 200, 0))));
    }
    Values values() const {
        Values all;
        const RowSet& set = *reportIn(other_)->rows.set;
        for (int row = 1; row <= set.count(); ++row) {
            for (int column = idColumn; column < noteColumn; ++column)
                all[{idOf(row), column}] =
                    toUtf8(vxValueToPlainText(set.value(set.rows()[row - 1], column), set.type(column)));
            all[{idOf(row), noteColumn}] = noteIn(row);
        }
        return all;
    }
    std::string textOfLetter() const {
        if (kind_ != letters) return "";
        auto& document = static_cast<ReportDocument&>(*instance().richTextView);
        const std::string text = toUtf8(document.editor()->readAloud().text);
        return text.substr(text.find("End."), text.find('\n') - text.find("End."));
    }
    void modify(const char16_t* statement) const { vxStgFree(report_, vxModify(report_, statement)); }
    bool save() const { return vxOpUpdate(other_, 0, 0) == 0 && vxTransCommit(database_) == 0; }
    void insert(VX_HANDLE in, int before) {
        const double id = nextId_++;
        // Don't call the program in an event of the insertion. It would see the row before the row has its id.
        const auto waits = std::exchange(program, nullptr);
        const int row = vxOpInsertRow(in, before, 0);
        vxSetItemDouble(in, row, idColumn, &id);
        program = waits;
    }

    void haveEnoughRows() {
        while (vxOpRowCount(report_) < 6) insert(report_, 0);
        while (vxOpRowCount(report_) > 12) vxOpDeleteRow(report_, 12);
        ASSERT_TRUE(save());
    }
    void begin(int row) {
        vxSetCurrentRowCol(report_, row, column_ == noteColumn || column_ == inLetter ? nameColumn : column_);
        if (column_ == noteColumn) {
            vxSetItemBytes(report_, row, noteColumn, nullptr, 0);
            ASSERT_TRUE(save());
            ASSERT_EQ(vxOleActivateItem(report_, row, noteColumn, 0), 0);
        }
        if (column_ == inLetter) {
            vxMoveWindow(report_, 0, 0, 500, 110);
            orvexWait(0);
            orvexMouse(report_, 450, 50, "click", 0);
            orvexPressKey("Ctrl+End");
        }
        if (hasPanes_ && column_ <= dayColumn && below(2)) clickInRightPane();
        if (kind_ == letters && column_ != inLetter) orvexPressKey("Ctrl+A");
        if (below(2)) orvexWait(0);
    }
    bool isItemSeen() const {
        const VX_GOB_COLUMN* const column = currentColumn(instance());
        const Pane pane = editState(instance()).isInRightPane ? Pane::right : Pane::left;
        const auto area = column ? vxItemEditRect(instance(), currentItem(instance()), pane, true) : std::nullopt;
        return area && meet(*area, bandArea(instance(), instance().detail));
    }
    void clickInRightPane() {
        orvexWait(0);
        const auto area = vxItemRect(instance(), currentItem(instance()).row, *currentColumn(instance()), Pane::right);
        if (!area) return;
        orvexMouse(report_, area->right - 20, area->top + 9, "click", 0);
        orvexPressKey("Ctrl+A");
    }

    // Does one random thing as the user or as the program, in this report or in the other one, which shows the same
    // rows.
    void happen() {
        const bool ofOther = asksFor_ || below(3) == 0;
        done_ += (isInEvent_ ? "event: " : "") + doSomething(ofOther ? other_ : report_) + ", ";
    }
    bool mayTakeItem() const {
        return !asksFor_ && !isLeft_ &&
               (!isInEvent_ || (kind_ != letters && column_ != noteColumn && userActivity() != UserActivity::nothing));
    }
    // The program has taken the current item away from the user. If this happens while the report handles a key, it
    // looks like the effect of this key. So the user goes on in the item that is current now.
    void itemIsTaken() {
        isItemGone_ = true;
        isTaken_ = !isInEvent_;
        const VX_GOB_COLUMN* const column = isInEvent_ ? currentColumn(instance()) : nullptr;
        if (column) next_ = {idOf(currentRow(instance()) + 1), column->column};
    }
    std::string doSomething(VX_HANDLE in) {
        const int place = placeOf(hers_), count = vxOpRowCount(other_);
        isInRow_ |= column_ == stateColumn || column_ == kindColumn;
        switch (below(28)) {
            case 0:
                if (calendarOf(vxGetEditControl(report_))) return "nothing";  // the wheel would turn to another month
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
                if (asksFor_) return "nothing";
                insert(in, 1 + below(count));
                return "insert";
            case 4:
            case 5: {
                const int row = 1 + below(count);
                if (row == place || place == 0 || count < 3 || asksFor_ || (isLeft_ && idOf(row) == next_->first))
                    return "nothing";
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
                vxMoveWindow(report_, 0, 0, 500, 60 + below(60));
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
                if (isInEvent_ || kind_ == letters) return "nothing";
                isInRow_ = isDone_ = true;
                orvexMouse(report_, 20, 10, "click", 0);
                return "click a button or a heading";
            case 14:
                if (place > 0 && column_ != noteColumn && column_ != inLetter && !asksFor_ && !next_)
                    vxSetCurrentRowCol(report_, place, 0);
                return "go where she is";
            case 15:
                if (place == 0 || count < 3 || !mayTakeItem()) return "nothing";
                areRowsGone_ = true;
                vxOpDeleteRow(in, place);
                itemIsTaken();
                return "delete her row";
            case 16:
                // Rows side by side have two fields for each column, and the statements below would protect only one of
                // them.
                if (!mayTakeItem() || kind_ == sideBySide) return "nothing";
                modify(u"name.protect=1 n.protect=1 day.protect=1 state.protect=1 kind.protect=1");
                modify(u"name.protect=0 n.protect=0 day.protect=0 state.protect=0 kind.protect=0");
                // An incomplete date stays in its field, so the user can go on typing it.
                if (editState(instance()).isModified) return "protect half a date";
                if (column_ == noteColumn) return "protect the fields beside her note";
                itemIsTaken();
                return "protect";
            case 17:
                EXPECT_TRUE(save() || isInEvent_);  // save() fails in an event that is sent by another save
                return "save";
            case 18:
            case 19:
                if (asksFor_) return "nothing";
                // If the user's text has already been stored in the row, a retrieve discards it. While the report sends
                // ITEM_CHANGED for the text, the text is still only in the edit, where it stays.
                isItemGone_ |= (isInRow_ || isLeaving_) && !editState(instance()).tellsItemChanged;
                isTaken_ = false;  // if the program had deleted the user's row, the retrieve restores it
                vxRetrieve(report_, nullptr, 0);
                return "retrieve";
            case 20:
                // Printing fails in an event that is sent while rows are being retrieved.
                EXPECT_TRUE(vxPrintObject(report_, 0, 0) == 0 || isInEvent_);
                return "print";
            case 21:
                if (asksFor_) return "nothing";
                isItemGone_ |= column_ == noteColumn;  // query mode closes an open note
                // In query mode, the report shows conditions instead of rows. The program must not change these
                // conditions.
                program = nullptr;
                modify(u"orvex.querymode=yes");
                modify(u"orvex.querymode=no");
                return "query mode";
            case 22:
                vxSetFocus(frame_);
                vxSetFocus(report_);
                return "another window";
            case 23:
                if (isInEvent_ || isInRow_ || asksFor_ || !(kind_ & (list | form | sideBySide)) ||
                    column_ == noteColumn || done_.find("save") != done_.npos)
                    return "nothing";
                isUndone_ = isItemGone_ = isDone_ = true;
                awaited = VX_EVENT_BUTTON_CLICKED;
                program = [this, place] { vxOpReselectRow(report_, place); };
                orvexMouse(report_, 20, 10, "click", 0);
                program = nullptr;
                return "click Undo";
            case 24:
                if (isInEvent_ || asksFor_) return "nothing";
                awaited = VX_EVENT_ITEM_CHANGED;
                program = [this] { vxRetrieve(report_, nullptr, 0); };
                EXPECT_TRUE(save());
                program = nullptr;
                return "read the rows while they are saved";
            case 25: {
                const int row = 1 + below(count);
                const bool isText = column_ == nameColumn || column_ == numberColumn;
                if (row == place || place == 0 || !isText || isInEvent_ || next_ || asksFor_) return "nothing";
                next_ = {idOf(row), column_};
                isInRow_ = isLeft_ = true;
                vxOpScrollToRow(report_, row);
                return "go to another row";
            }
            default:
                isItemGone_ |= (isInRow_ || isLeaving_ || editState(instance()).tellsItemChanged) &&
                               !asksFor_;  // the row loses all its changes, but a condition in query mode stays
                if (place > 0) vxOpReselectRow(in, place);
                return "reselect";
        }
    }
    void compare(const Values& before, const Typed& text, bool isSkipped) const {
        const Values after = values();
        const std::string what = done_ + "with " + text.first + " " + text.then + " in row " + std::to_string(hers_) +
                                 " column " + std::to_string(text.column);
        for (const auto& [place, value] : before) {
            const auto now = after.find(place);
            if (now == after.end()) {
                EXPECT_TRUE(areRowsGone_) << "row " << place.first << " is gone after " << what;
            } else if (place == next_) {
                continue;
            } else if (place != std::pair(hers_, int{text.column}) || asksFor_ || isUndone_) {
                EXPECT_EQ(now->second, value)
                    << "row " << place.first << " column " << place.second << " after " << what;
            } else if (isLeft_) {
                EXPECT_TRUE(now->second == text.first || isItemGone_) << now->second << " after " << what;
            } else if (isTaken_ || (isSkipped && !isItemGone_)) {
                // The user has typed the text in two parts. The second part must have been discarded.
                EXPECT_TRUE(now->second != text.result || now->second == value) << "typed on after " << what;
            } else if (!isItemGone_ && !(text.orElse && now->second == text.orElse)) {
                EXPECT_EQ(now->second, text.result) << "after " << what;
            }
        }
        for (const auto& [place, value] : after)
            if (!before.contains(place) && place.second != idColumn && place != next_) {
                EXPECT_EQ(value, "") << "in a new row after " << what;
            }
    }

    const VX_HANDLE database_;
    std::mt19937 random_;
    const Kind kind_;
    VX_HANDLE frame_ = 0, report_ = 0, other_ = 0;
    int hers_ = 0, column_ = 0;  // where the user types: the id of the row, and the number of the column
    std::string done_;
    bool hasPanes_ = false;
    bool asksFor_ = false;  // the report is in query mode
    bool isInEvent_ = false, areRowsGone_ = false, isItemGone_ = false;
    bool isTaken_ = false;  // the program deleted or protected the current item, but not in an event
    // Where the user goes on typing: the id of the row, and the number of the column.
    std::optional<std::pair<int, int>> next_;
    bool isInRow_ = false;  // the first part of the text is already stored in the row
    bool isDone_ = false;   // the user has finished the text with a click
    bool isLeaving_ = false;
    bool isUndone_ = false;  // the user has clicked "Undo"
    bool isLeft_ = false;    // the program has gone to another row
    int nextId_ = 100;
};

TEST(BetweenKeys, randomActionsDoNotMisplaceTheTypedText) {
    withoutDisplay([] {
        const std::string folder = testing::TempDir() + "between_keys" + std::to_string(getpid());
        const std::string file = folder + "/t.db";
        std::filesystem::create_directory(folder);
        std::ofstream(folder + "/kinds.orvex") << kinds;
        const unsigned steps = givenSteps(400);
        unsigned seed = givenNumber("ORVEX_SEED", 1);
        for (unsigned done = 0; done < steps && !testing::Test::HasFailure(); done += 25, ++seed) {
            std::filesystem::remove(file);
            outputOf("sqlite3 " + file +
                     " \"create table t (id integer primary key, name varchar(20), n int, day date, state varchar(9), "
                     "kind char(1), doc blob);"
                     "insert into t select value, char(64 + value) || 'nn', value, '2020-01-0' || value, 'o', 'r', 'x'"
                     " from generate_series(1, 8)\"");
            SCOPED_TRACE("seed " + std::to_string(seed));
            const VX_HANDLE database = vxTransConnect(u"SQLite", u"", u"", u"", fromUtf8(file).c_str(), u"", u"", u"");
            {
                Report report(database, folder, seed);
                for (int i = 0; i < 25 && !testing::Test::HasFailure(); ++i) report.typeOnce();
            }
            vxTransDisconnect(database);
        }
        std::filesystem::remove_all(folder);
    });
}

}  // namespace
