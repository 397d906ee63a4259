/*
 * Shows lists in a dialog as small reports, whose items the user can edit, and move with the mouse
 * or the keyboard. ItemList puts the window of such a report in the place of a control and
 * translates list operations into row functions. ListDialog keeps these lists by control id and
 * handles their events. A click starts carry(), handle() then follows the mouse and marks the
 * place, and letGo() passes source and target to drop(). carried_ has a value only during this
 * time. Target positions are gaps between rows, from 0 to the number of rows.
 */
#include "engine/dialogs/item_list.h"

#include "engine/data/data.h"
#include "engine/dialogs/dialogs.h"
#include "engine/edit/edit.h"
#include "engine/layout/viewport.h"
#include "engine/notify/host_codes.h"
#include "engine/notify/notify.h"
#include "engine/props/modify.h"
#include "engine/window/window.h"
#include "orvex/control.h"
#include "orvex/current_item.h"
#include "orvex/report.h"
#include "platform/text/unicode.h"
#include "platform/windows/accessibility.h"

#include <algorithm>

namespace {

// Thousandths of an inch
constexpr int rowHeight = 166, markHeight = 104;

// The objects r1, r2 and r3 mark a position between two rows: a line and its ends.
constexpr const char16_t* definition =
    uR"(release 10;
    orvex(units=2 color=67108864) header(height=0) detail(height=166) summary(height=0) footer(height=0)
    table(column=(type=char(32000) name=item dbname="item") column=(type=char(1) name=ascending dbname="ascending"))
    column(band=detail id=1 x="30" y="10" width="100" height="146" font.face="Tahoma" font.height="-8" color="33554432"
     accessiblename="item~titem" accessiblerole=34)
    rectangle(band=foreground name=r1 x="0" y="0" width="100" height="10" visible="0"
     brush.hatch="6" brush.color="0" pen.style="0" pen.width="1" pen.color="0")
    rectangle(band=foreground name=r2 x="0" y="0" width="41" height="104" visible="0"
     brush.hatch="6" brush.color="0" pen.style="0" pen.width="1" pen.color="0")
    rectangle(band=foreground name=r3 x="0" y="0" width="41" height="104" visible="0"
     brush.hatch="6" brush.color="0" pen.style="0" pen.width="1" pen.color="0"))";
// The check box stores "a" or "d" in the second column of the table, the same values that insert()
// writes and isAscending() reads.
constexpr const char16_t* order =
    uR"(column(band=detail id=2 x="0" y="10" width="150" height="146" tabsequence=10
     accessiblename="order~titem + ', ascending'"
     font.face="Tahoma" font.height="-8" color="33554432" checkbox.text="" checkbox.on="a" checkbox.off="d"))";

struct Setting {
    std::u16string_view name;
    int value;
};
// Sends all settings as one text, for example "r1.y=332 r2.y=280 ", and then has the report drawn
// again.
void change(VX_INSTANCE& report, std::initializer_list<Setting> settings) {
    std::u16string text;
    for (const auto& [name, value] : settings) {
        text.append(name) += u'=';
        appendNumber(text, value);
        text += u' ';
    }
    vxModifyInstance(report, text);
    invalidateReport(report);
}

}  // namespace

ItemList::ItemList(WindowHandle dialog, WindowHandle place, Shows shows)
    : report_(vxCompile((std::u16string(definition) + (shows == Shows::textsAndOrder ? order : u"")).c_str(), nullptr,
                        nullptr, nullptr)) {
    // Position, id, title and neighbours of the control must be read before destroyWindow(), since
    // the new window takes them over.
    const Rect area = windowRect(place);
    const Point corner = toClient(dialog, {area.left, area.top});
    const int id = idOf(place);
    const Text name = windowText(place);
    const std::vector<WindowHandle> controls = childrenOf(dialog);
    // The first control after `place`. The vector is a copy of the order, so it stays valid when
    // the window is destroyed.
    const auto next = std::ranges::find(controls, place) + 1;
    destroyWindow(place);
    const std::uint32_t style =
        std::uint32_t{styleChild} | styleVisible | styleBorder | styleTabStop | styleVerticalScroll | VX_SELECTS_ROWS;
    const VX_HANDLE window = vxCreateWindow(nullptr, nullptr, style, corner.x, corner.y, area.width(), area.height(),
                                            dialog, id, nullptr, report_);
    setWindowText(window, name);
    replaceProcedure(window, leaveKeysToDialog);
    std::for_each(next, controls.end(), raiseWindow);  // restores the order in which Tab reaches the controls
    // Converts pixels to thousandths of an inch: 192 pixels at 96 per inch give 2000. In a list
    // with an order, the texts are then 1690 wide and end at 1720, the check box starts at 1780,
    // and the right end of the mark at 1959.
    const int across = 1000 * clientRect(window).width() / report().devicePixelsPerInchAcross;
    const int forOrder = shows == Shows::textsAndOrder ? 280 : 0;
    change(report(), {{u"#1.width", across - forOrder - 30}, {u"r1.width", across}, {u"r3.x", across - 41}});
    // Column object 2 exists only if `order` was added to the definition.
    if (forOrder) change(report(), {{u"#2.x", across - forOrder + 60}});
}

WindowHandle ItemList::window() const { return windowOf(report()); }
int ItemList::count() const { return report().rows.set->count(); }

namespace {
Text textIn(VX_INSTANCE& report, int row, int column) {
    const auto rows = report.rows.set->rows();
    // rows() translates the position in the list to the row that holds the data; `column` counts
    // from 1.
    const Value value = report.rows.set->value(rows[row], column);
    const Text* text = std::get_if<Text>(&value);
    return text ? *text : Text(u"");
}
}  // namespace

Text ItemList::text(int row) const { return textIn(report(), row, 1); }
// A missing value counts as ascending, because textIn() returns an empty text for it.
bool ItemList::isAscending(int row) const { return textIn(report(), row, 2) != u"d"; }
// An empty list has no current row, so callers must expect -1.
int ItemList::current() const { return count() == 0 ? -1 : currentRow(report()); }

int ItemList::add(const Text& text, bool ascending) { return insert(count(), text, ascending); }
int ItemList::insert(int before, const Text& text, bool ascending) {
    // The following calls use the row number that was returned, not `before`.
    const int row = vxInsertRow(report(), before);
    setText(row, text);
    vxRowSetItemValue(report(), row, 2, Text(ascending ? u"a" : u"d"));
    return row;
}
void ItemList::setText(int row, const Text& text) {
    vxRowSetItemValue(report(), row, 1, text);
    invalidateReport(report());
}
void ItemList::remove(int row) { vxDeleteRow(report(), row); }
void ItemList::move(int row, int before) {
    const Status moved = vxRowsMoveCopy(report(), {.range = {row, row + 1}}, report(), before, RowBuffer::primary);
    // `before` counts with the moved row still in its old place. Moving row 1 before row 4 leaves
    // it at 3, because the rows between move up by one.
    if (moved == Status::ok) makeCurrent(before > row ? before - 1 : before);
}
// Rows count from 0 in this class, but from 1 in the exported function.
void ItemList::makeCurrent(int row) { vxSetCurrentRowCol(report_, row + 1, 0); }

// Returns the gap that is nearest to the mouse and marks it, or returns -1 and hides the mark if
// the mouse is outside the list.
int ItemList::placeAt(Point onScreen) {
    const Point at = toClient(window(), onScreen);
    if (!clientRect(window()).contains(at)) {
        hideMark();
        return -1;
    }
    const RowsShown shown = vxComputeVisibleRows(report());
    // Without visible rows, only gap 0 is left.
    const int rowsShown = shown.first < 0 ? 0 : shown.last - shown.first + 1;
    // Half a row is added so that the division rounds to the nearest gap. At 96 pixels per inch, y
    // = 35 is 364 thousandths; (364 + 83) / 166 gives gap 2. The limit keeps the mark from going
    // below the last visible row.
    const int boundary =
        std::min(rowsShown, (at.y * 1000 / report().devicePixelsPerInchDown + rowHeight / 2) / rowHeight);
    // The ends of the mark are centred on its line: for gap 2, the line is at 332 and the ends
    // start at 332 - 52 = 280.
    const int y = boundary * rowHeight, ends = y - markHeight / 2;
    change(
        report(),
        {{u"r1.y", y}, {u"r2.y", ends}, {u"r3.y", ends}, {u"r1.visible", 1}, {u"r2.visible", 1}, {u"r3.visible", 1}});
    // The gap was counted from the top of the window. If row 5 is the first visible one, gap 2
    // means position 7.
    return std::max(0, shown.first) + boundary;
}
void ItemList::hideMark() { change(report(), {{u"r1.visible", 0}, {u"r2.visible", 0}, {u"r3.visible", 0}}); }

// Needs the open dialog, so begin() is the earliest place to call it. The control `id` is replaced
// by the list, which keeps the id.
void ListDialog::makeList(int id, ItemList::Shows shows) { lists_.emplace(id, ItemList(window(), item(id), shows)); }

void ListDialog::addTo(int id, int before, const Text& text) {
    list(id).makeCurrent(list(id).insert(before, text));
    announce(std::u16string(windowText(list(id).window())).append(u": ").append(text));
}

void ListDialog::command(int id, int notice) {
    if (!isList(id)) return;
    NotifyState& event = notifyState(*reportIn(list(id).window()));
    // The event is read first, because the following calls send events of their own, which overwrite it. For the same
    // reason, the answer is set last.
    const int first = static_cast<int>(event.slots[0]), second = static_cast<int>(event.slots[1]),
              row = rowFromHost(static_cast<int>(event.slots[2]));
    bool isTaken = false;
    if (notice == VX_EVENT_CLICKED) {
        const bool isByMouse = first != 0 || second != 0;  // Space sends this event, too, but without a position
        isTaken = isByMouse && row >= 0 && vxOpGetClickedColumn(list(id).window()) <= 1;
        if (isTaken) carry({id, row});
    } else if (notice == VX_EVENT_DOUBLE_CLICKED) {
        // A double click on the check box in column 2 is not taken, so it does not open the
        // editor.
        isTaken = row >= 0 && vxOpGetClickedColumn(list(id).window()) <= 1;
        if (isTaken) edit({id, row});
    } else if (notice == VX_EVENT_KEY_DOWN) {
        constexpr int control = 2;
        // For this event, the first two slots hold the key and the state of the control keys
        // instead of a mouse position. The key applies to the current row.
        isTaken = pressed({id, list(id).current()}, first, (second & control) != 0);
    }
    if (isTaken) event.answer = 1;
}

void ListDialog::carry(Carried item) {
    setFocus(list(item.list).window());
    list(item.list).makeCurrent(item.row);
    carried_ = item;
    // The dialog captures the mouse, so handle() gets its messages even while the mouse is over
    // another list or outside the dialog.
    setCapture(window());
}

bool ListDialog::pressed(Carried current, int key, bool withControl) {
    if (current.row < 0) return false;
    ItemList& items = list(current.list);
    if (withControl && (key == keyUp || key == keyDown)) {
        // The target is a gap, counted with the row still in place. Ctrl+Down on row 2 therefore
        // passes 4, the gap after row 3, while Ctrl+Up passes 1. At either end of the list nothing
        // moves, but the key still counts as handled.
        const int row = current.row, to = key == keyUp ? row - 1 : row + 1;
        if (takes(current.list) && to >= 0 && to < items.count())
            drop(current, current.list, key == keyUp ? to : to + 1);
        return true;
    }
    // This is F2, since the codes of the function keys follow one another.
    if (key == keyF1 + 1) return edit(current), true;
    if (key != keyDelete) return this->key(current, key);
    // List 0 and row -1 stand for a target outside the lists.
    drop(current, 0, -1);
    itemsChanged();
    return true;
}

void ListDialog::edit(Carried item) {
    if (item.row < 0 || !takes(item.list)) return;
    // The rules leave `mayBeEmpty` false, so the user cannot empty an item here. Cancel leaves the
    // item as it was.
    const std::optional<Text> text = vxRunExprDialog(meaning(), window(), list(item.list).text(item.row),
                                                     {.read = [this](const Text& typed) { return read(typed); }});
    if (text) list(item.list).setText(item.row, *text);
}

ListDialog::Carried ListDialog::placeUnderMouse() {
    Carried place;
    for (auto& [id, items] : lists_) {
        // The loop goes on after a match, because placeAt() also hides the mark in the lists that
        // the mouse has left.
        const int row = takes(id) ? items.placeAt(cursorPosition()) : -1;
        if (row >= 0) place = {id, row};
    }
    return place;
}

void ListDialog::letGo() {
    // carried_ is emptied before releaseCapture(), because Windows reports the loss of the capture
    // at once. handle() would otherwise take this for a cancelled move.
    const Carried place = placeUnderMouse(), item = *std::exchange(carried_, std::nullopt);
    releaseCapture();
    for (auto& [id, items] : lists_) items.hideMark();
    drop(item, place.list, place.row);
    itemsChanged();
}

bool ListDialog::handle(unsigned message, std::uintptr_t, std::intptr_t) {
    if (!carried_) return false;
    // Another window has taken the mouse, or the system cancels the action. drop() is not called,
    // so the item stays where it was.
    if (message == messageCaptureLost || message == messageCancelMode) {
        carried_.reset();
        for (auto& [id, items] : lists_) items.hideMark();
        return false;
    }
    if (message == messageMouseMove) {
        setCursor(CursorShape::hand);
        placeUnderMouse();
    }
    if (message == messageLeftUp) letGo();
    // messageSetCursor counts as handled while an item is carried; otherwise the default handling
    // would replace the hand.
    return message == messageMouseMove || message == messageLeftUp || message == messageSetCursor;
}
