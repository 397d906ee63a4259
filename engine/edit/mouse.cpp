// Clicks, drags, and what lies under the mouse.
#include "engine/documents/documents.h"
#include "engine/documents/ink_picture.h"
#include "engine/edit/state.h"
#include "engine/grid/selection.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/item_parts.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rows_by_kind.h"
#include "engine/notify/notify.h"
#include "engine/window/margins.h"
#include "engine/window/questions.h"

#include <algorithm>

namespace {

constexpr int scrollTimer = 2, scrollDelay = 100;

Point pointIn(const Message& message) { return message.point(); }

// The edit lies over whatever else is there: in a low window also over the footer, with its buttons.
const VX_GOB_COLUMN* editedAt(VX_INSTANCE& instance, Point at) {
    const EditState& state = editState(instance);
    const WindowHandle edit = state.editor && !state.isHidden ? state.editor->window : 0;
    return edit && windowAt(toScreen(windowOf(instance), at)) == edit ? currentColumn(instance) : nullptr;
}
Hit hitAt(VX_INSTANCE& instance, Point at) {
    const Hit hit = vxHitTest(instance, at);
    const VX_GOB_COLUMN* edited = editedAt(instance, at);
    if (!edited || hit.object == edited) return hit;
    return {const_cast<VX_GOB_COLUMN*>(edited), edited->band, currentRow(instance)};
}
PointedAt pointedAt(VX_INSTANCE& instance, Point at) {
    if (const VX_GOB_COLUMN* edited = editedAt(instance, at))
        return {currentRow(instance), const_cast<VX_GOB_COLUMN*>(edited)};
    return vxRowAtPoint(instance, at);
}

int rowForHost(VX_INSTANCE& instance, const Hit& hit) {
    const bool isRow = hit.band == &instance.detail && hit.row >= 0 && hit.row < instance.rows.set->count();
    return isRow ? hit.row + 1 : 0;
}

void pressButton(VX_INSTANCE& instance, VX_GOB_BUTTON* button, int row) {
    EditState& state = editState(instance);
    state.pressedButton = button;
    state.pressedRow = row;
    state.looksPressed = button != nullptr;
    if (button) state.lastPressed = {button->name, row};
    invalidateReport(instance);
}

// A row that is seen in part comes into view, and the point moves with it.
Point showWholeRow(VX_INSTANCE& instance, Point at, int row) {
    const RowsShown shown = vxComputeVisibleRows(instance);
    if (row < 0 || row <= shown.last || instance.print.preview) return at;
    const auto before = vxRowRect(instance, row);
    const RowLine line = geometryOf(instance).lineOf(row);
    const int missing = line.bottom() - targetOf(instance).scroll.y - geometryOf(instance).pageHeight();
    if (!before || missing <= 0) return at;
    showRow(instance, row);
    checkPinned();
    const auto after = vxRowRect(instance, row);
    return after ? Point{at.x, at.y + after->top - before->top} : at;
}

bool isOnListButton(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, Point at) {
    const EvaluationRow scope(instance, currentRow(instance));
    const EditState& state = editState(instance);
    const auto area =
        vxItemRect(instance, itemNow(instance).row, column, state.isInRightPane ? Pane::right : Pane::left);
    return area && !vxDropDownButtonMetrics(instance, column, *area).edit.contains(at);
}

// What a click does in the current item
void clickEdit(VX_INSTANCE& instance, Point at) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    byStyle(
        currentEdit(instance), [&](const CheckBox&) { vxCheckBoxClick(instance, at); },
        [&](const RadioButtons&) { vxRadioButtonClick(instance, at); },
        [&](const DropDownEdit& style) {
            if (!style.allowEdit || isOnListButton(instance, *column, at)) toggleList(instance);
        },
        [](const TypedEdit&) {});
}

void clickItem(VX_INSTANCE& instance, Item item, Point at) {
    if (!leavePlacedDocument(instance)) return;
    EditState& state = editState(instance);
    const bool isRight = paneAt(targetOf(instance), at.x) == Pane::right;
    const bool isUnderEdit = item == currentItem(instance) && !state.isHidden;  // which gets the click behind this one
    if (item != currentItem(instance) || isRight != state.isInRightPane) {
        if (!vxAcceptText(instance)) return;
        checkPinned();
        repaintItem(instance, itemNow(instance));
        state.isInRightPane = isRight;
        vxMakeItemCurrent(instance, item);
        checkPinned();
    }
    setFocus(windowOf(instance));
    updateWindow(windowOf(instance));  // the edit stands there from now on
    checkPinned();
    if (!currentColumn(instance) || currentItem(instance) != item) return;
    clickEdit(instance, at);
    checkPinned();
    const WindowHandle edit = isUnderEdit ? 0 : editControl(instance);
    if (edit && !state.isHidden) pressEditButton(edit, toClient(edit, toScreen(windowOf(instance), at)));
}

void clickBackground(VX_INSTANCE& instance, Point at, int row) {
    closeList(instance);
    if (pressColumn(instance, at)) return;
    if (vxPointOnSplitBar(instance, at)) {
        startDrag(instance, Drag::split);
        return showSplitTrack(instance, at.x);
    }
    if (const MarginSide margin = marginAt(instance, at); margin != MarginSide::none) {
        startDrag(instance, Drag::margin);
        editState(instance).draggedMargin = margin;
        return showMarginTrack(instance, margin, at);
    }
    const bool canDrag = dragModeAt(instance, hitAt(instance, at), at) != DragMode::none;
    if (!canDrag && pressCells(instance, at, row)) setTimer(windowOf(instance), scrollTimer, scrollDelay);
    // Where items can be edited, only a click on one of them leaves the current one.
    const Item now = currentItem(instance);
    if (row < 0 || row >= instance.rows.set->count() || row == now.row) return;
    if (now.column < 0) vxMakeItemCurrent(instance, {row, -1});
}

std::optional<Item> itemAt(VX_INSTANCE& instance, Point at, int row) {
    if (instance.print.preview) return {};
    if (editedAt(instance, at)) return itemNow(instance);
    return vxItemAtPoint(instance, at, currentItem(instance), vxGridColumnAtPoint(instance, row, at));
}

// In a window that is a list. The row may have been current already, while another one was chosen or none.
void chooseCurrentRow(VX_INSTANCE& instance) {
    selectRow(instance, everyRow, false);
    if (const int row = currentRow(instance); row >= 0) selectRow(instance, row, true);
}

// Who clicks beside the items goes on typing where she was. Only rows without items take the keys, for whoever goes
// through them.
void takeKeysBesideItems(VX_INSTANCE& instance, bool isOnButton) {
    const bool hasItems = !instance.print.preview && currentItem(instance).column >= 0;
    const VX_INSTANCE* const typedIn = reportWithKeys();
    if (isOnButton || hasItems || typedIn == &instance)
        takeFreeKeys(instance);
    else
        setFocus(windowOf(instance));
}

std::intptr_t leftDown(VX_INSTANCE& instance, Point at) {
    EditState& state = editState(instance);
    if (!acceptPlacedDocument(instance)) return 1;
    state.isBeingTyped = false;  // until the next letter
    // The edit still stands where its item was before the view moves, and there the clicked one may lie then.
    const PointedAt pointed = pointedAt(instance, at);
    const Hit hit = hitAt(instance, at);
    const std::optional<Item> item = itemAt(instance, at, pointed.row);
    at = showWholeRow(instance, at, pointed.row);
    auto* button = as<VX_GOB_BUTTON>(hit.object);
    if (button) pressButton(instance, button, std::max(0, hit.row));

    const int row = pointed.row >= 0 && pointed.row < instance.rows.set->count() ? pointed.row + 1 : 0;
    const VX_GOB* named = pointed.object ? pointed.object : hit.object;
    const bool isTaken =
        tellMouseEvent(instance, VX_EVENT_CLICKED, at, button ? rowForHost(instance, hit) : row, named) != 0;
    const bool isBesideColumns = !isTaken && !button && row > 0 && !named && instance.isTabular() &&
                                 !vxGridColumnAtPoint(instance, pointed.row, at);
    const bool isOnItem = !isTaken && !button && item;
    if (isOnItem)
        clickItem(instance, *item, at);
    else if (!isTaken && !button)
        clickBackground(instance, at, pointed.row);
    checkPinned();
    if (hasSelectedCells(instance) && state.drag != Drag::column && state.drag != Drag::cells) {
        vxClearCellSelection(instance);
        invalidateReport(instance);
    }
    const bool isFree = state.drag == Drag::none && captureWindow() == 0;  // the host may have taken the mouse
    if (isFree && hasStyle(instance, styleList)) {
        startDrag(instance, Drag::rows);
        setTimer(windowOf(instance), scrollTimer, scrollDelay);
        if (row > 0 && !isTaken) chooseCurrentRow(instance);
    } else if (isFree) {
        if (!pressObject(instance, at) && !isTaken) pressInk(instance, at);
    }
    if (!isTaken && !isOnItem) takeKeysBesideItems(instance, button != nullptr);
    return int{isBesideColumns};
}

void followSplitDrag(VX_INSTANCE& instance, Point at) { showSplitTrack(instance, at.x); }
void endSplitDrag(VX_INSTANCE& instance, Point at) {
    showSplitTrack(instance, {});
    vxSetHSplitPosition(instance, at.x);
}

void followMarginDrag(VX_INSTANCE& instance, Point at) {
    showMarginTrack(instance, editState(instance).draggedMargin, at);
}
void endMarginDrag(VX_INSTANCE& instance, Point at) {
    showMarginTrack(instance, MarginSide::none, at);
    vxApplyMarginDrag(instance, editState(instance).draggedMargin, at);
}

void followRowsDrag(VX_INSTANCE& instance, Point at) {
    const PointedAt pointed = pointedAt(instance, at);
    if (pointed.row < 0 || pointed.row == currentRow(instance)) return;
    vxNavigate(instance, Navigation::row, pointed.row);
    checkPinned();
    chooseCurrentRow(instance);
}
void endRowsDrag(VX_INSTANCE& instance, Point) {
    const WindowHandle window = windowOf(instance);
    const bool hides = hasStyle(instance, styleDropDown) && !hasStyle(instance, styleStaysShown);
    vxNotifyHost(instance, VX_EVENT_LIST_SELECTION);
    if (hides && isWindow(window)) showWindow(window, false, false);
}

using DragStep = void (*)(VX_INSTANCE& instance, Point at);
constexpr struct {
    Drag kind;
    DragStep follow, end;
} drags[] = {
    {Drag::none, nullptr, nullptr},
    {Drag::split, followSplitDrag, endSplitDrag},
    {Drag::rows, followRowsDrag, endRowsDrag},
    {Drag::margin, followMarginDrag, endMarginDrag},
    {Drag::column, followGridDrag, endColumnDrag},
    {Drag::cells, followGridDrag, endCellDrag},
    {Drag::object, followObjectDrag, endObjectDrag},
    {Drag::rowEdge, followObjectDrag, endRowDrag},
    {Drag::ink, followInk, endInk},
};

void endDrag(VX_INSTANCE& instance, Point at) {
    const Drag drag = std::exchange(editState(instance).drag, Drag::none);
    if (drag == Drag::none) return;
    releaseCapture();
    killTimer(windowOf(instance), scrollTimer);
    rowOf<drags>(drag).end(instance, at);
    checkPinned();
}

void abandonDrag(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.drag != Drag::none) killTimer(windowOf(instance), scrollTimer);
    if (std::exchange(state.drag, Drag::none) == Drag::none) return;
    state.heldObject = {};
    state.heldInk = {};
    inkInWork(instance).ink.reset();
    setOverlay(windowOf(instance), {});
    invalidateReport(instance);  // the edit comes back
}

void letGo(VX_INSTANCE& instance) {
    if (captureWindow() == windowOf(instance)) releaseCapture();
    abandonDrag(instance);
}

std::intptr_t leftUp(VX_INSTANCE& instance, Point at) {
    EditState& state = editState(instance);
    const Hit hit = hitAt(instance, at);
    VX_GOB_BUTTON* const pressed = std::exchange(state.pressedButton, nullptr);
    const bool isOnIt = pressed && hit.object == pressed && std::max(0, hit.row) == state.pressedRow;
    const int row = state.pressedRow;
    if (std::exchange(state.looksPressed, false)) invalidateReport(instance);
    const bool wasMoved = state.heldObject.by != Margins();
    if (isOnIt && !wasMoved && (!instance.print.preview || instance.print.previewButtons)) {
        vxButtonAction(instance, *pressed, row);
        checkPinned();
    }
    const int answer = tellMouseEvent(instance, VX_EVENT_LEFT_BUTTON_UP, at, rowForHost(instance, hit), hit.object);
    answer != 0 ? letGo(instance) : endDrag(instance, at);
    return answer;
}

bool opensDocument(VX_INSTANCE& instance, const Hit& hit) {
    const auto* ole = as<VX_GOB_OLE>(hit.object);
    if (!ole && !as<VX_GOB_TABLEBLOB>(hit.object)) return false;
    if (instance.print.preview || (ole && ole->activation != 1)) return false;
    if (ole) vxNotifyHost(instance, VX_EVENT_OLE_ACTIVATING);
    checkPinned();
    activateDocument(instance, *hit.object, rowShownBy(instance, *hit.object, std::max(0, hit.row)));
    return true;
}

std::intptr_t doubleClick(VX_INSTANCE& instance, Point at) {
    const PointedAt pointed = pointedAt(instance, at);
    const Hit hit = hitAt(instance, at);
    at = showWholeRow(instance, at, pointed.row);
    if (tellMouseEvent(instance, VX_EVENT_DOUBLE_CLICKED, at, std::max(0, pointed.row + 1),
                       pointed.object ? pointed.object : hit.object) != 0)
        return 0;
    // The host may have changed what lies there.
    const Hit now = hitAt(instance, at);
    if (auto* button = as<VX_GOB_BUTTON>(now.object)) {  // who presses it quickly means each press
        pressButton(instance, button, std::max(0, now.row));
        return 0;
    }
    if (opensDocument(instance, now) || pressInk(instance, at)) return 0;  // who writes quickly puts the pen down twice
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (instance.print.preview || !column || pointed.object != column) return 0;
    clickEdit(instance, at);
    return 0;
}

bool isInItsBand(const VX_GOB& object) {
    return !object.band || std::ranges::find(object.band->objects, &object, &std::unique_ptr<VX_GOB>::get) !=
                               object.band->objects.end();
}

// The objects that look different under the mouse
void showHot(VX_INSTANCE& instance, const Hit& hit, Point at) {
    EditState& state = editState(instance);
    const auto* column = as<VX_GOB_COLUMN>(hit.object);
    const bool canBeHot = column || (hit.object && hit.object->kind == ObjectKind::button);
    EditState::Hot now;
    const bool isInRow = canBeHot && hit.object->band && movesWithRows(kindOf(instance, *hit.object->band));
    if (canBeHot) now = {hit.object, isInRow ? hit.row : -1, -1, paneAt(targetOf(instance), at.x)};
    if (column && as<RadioButtons>(editOf(instance, *column, hit.row))) {
        const Codes* codes = codesOf(instance, column->column);
        const auto area = vxItemRect(instance, hit.row, *column, now.pane);
        if (codes && area)
            now.part = radioButtonAt(*column, *area, static_cast<int>(codes->entries().size()), at).value_or(-1);
    }
    if (now.object && !isInItsBand(*now.object)) now = {};  // looking for it may have run code that destroyed it
    const EditState::Hot before = std::exchange(state.hot, now);
    if (now == before) return;
    Repaint parts;
    for (const EditState::Hot& each : {before, now})
        if (each.object) vxRepaintObject(instance, const_cast<VX_GOB&>(*each.object), each.row, parts);
    repaint(instance, parts);
}

std::intptr_t mouseMove(VX_INSTANCE& instance, const Message& message) {
    const Point at = pointIn(message);
    EditState& state = editState(instance);
    if (!(message.word & leftButtonIsDown)) {  // somebody let go of it elsewhere, perhaps in a message of the program
        if (state.drag != Drag::none) letGo(instance);
        state.pressedButton = nullptr;
        if (std::exchange(state.looksPressed, false)) invalidateReport(instance);
    }
    Hit hit = hitAt(instance, at);
    std::intptr_t answer = 0;
    if (hostWants(instance, VX_EVENT_MOUSE_MOVE)) {
        answer = tellMouseEvent(instance, VX_EVENT_MOUSE_MOVE, at, rowForHost(instance, hit), hit.object);
        hit = hitAt(instance, at);  // the host may have changed what lies there
    }
    showHot(instance, hit, at);
    if (state.pressedButton) {
        const bool isOnIt = hit.object == state.pressedButton && std::max(0, hit.row) == state.pressedRow;
        if (std::exchange(state.looksPressed, isOnIt) != isOnIt) invalidateReport(instance);
    }
    if (state.drag != Drag::none) rowOf<drags>(state.drag).follow(instance, at);
    return answer;
}

void scrollWhileDragging(VX_INSTANCE& instance) {
    const Point at = toClient(windowOf(instance), cursorPosition());
    const bool isAbove = at.y < 0;
    if (!isAbove && at.y <= targetOf(instance).client.height) return;
    if (editState(instance).drag == Drag::cells) {
        scrollDown(instance, isAbove ? ScrollTo::lineBack : ScrollTo::lineForth);
        checkPinned();
        return followGridDrag(instance, at);
    }
    vxNavigate(instance, isAbove ? Navigation::previousRow : Navigation::nextRow);
}

}  // namespace

VX_INSTANCE* reportWithKeys() {
    const WindowHandle focus = focusWindow();
    VX_INSTANCE* const report = reportIn(focus);
    return report ? report : reportIn(parentOf(focus));
}

// Who presses a button goes on typing where she was, also when that is another report of the window.
void takeFreeKeys(VX_INSTANCE& instance) {
    const WindowHandle window = windowOf(instance);
    if (!reportWithKeys() || topLevelOf(focusWindow()) != topLevelOf(window)) setFocus(window);
}

LastClick lastClick(VX_INSTANCE& instance) { return editState(instance).lastClick; }
const PressedButton& lastPressedButton(VX_INSTANCE& instance) { return editState(instance).lastPressed; }

int tellMouseEvent(VX_INSTANCE& instance, VX_EVENT event, Point at, int row, const VX_GOB* object) {
    if (!hostWants(instance, event)) return 0;
    EditState& state = editState(instance);
    const auto* column = as<VX_GOB_COLUMN>(object);
    state.lastClick = {row, column ? column->column : 0};
    const int answer = vxNotifyHost(instance, event, {at.x, at.y, row, objectReference(instance, object)});
    state.lastClick = {};
    return answer;
}

void lookUnderMouse(VX_INSTANCE& instance) {
    if (!editState(instance).hot.object) return;
    const Point at = toClient(windowOf(instance), cursorPosition());
    showHot(instance, hitAt(instance, at), at);
}

void startDrag(VX_INSTANCE& instance, Drag drag) {
    editState(instance).drag = drag;
    hideEdit(instance);
    setCapture(windowOf(instance));
}

std::optional<std::intptr_t> mouseMessage(VX_INSTANCE& instance, const Message& message) {
    const Point at = pointIn(message);
    switch (message.number) {
        case messageLeftDown:
            return leftDown(instance, at);
        case messageLeftUp:
            return leftUp(instance, at);
        case messageLeftDouble:
            return doubleClick(instance, at);
        case messageRightDown:
        case messageRightUp:
        case messageRightDouble: {
            const VX_EVENT event = message.number == messageRightDown ? VX_EVENT_RIGHT_BUTTON_DOWN
                                   : message.number == messageRightUp ? VX_EVENT_RIGHT_BUTTON_UP
                                                                      : VX_EVENT_RIGHT_DOUBLE_CLICKED;
            const Hit hit = hitAt(instance, at);
            return tellMouseEvent(instance, event, at, rowForHost(instance, hit), hit.object);
        }
        case messageMouseWheel:
            return turnWheelOfList(instance, message) ? std::optional<std::intptr_t>(0) : std::nullopt;
        case messageMouseMove:
            trackMouseLeave(windowOf(instance));
            return mouseMove(instance, message);
        case messageMouseLeave:
            showHot(instance, {}, {});
            return 0;
        case messageCancelMode:
        case messageCaptureLost:
            abandonDrag(instance);
            return 0;
        case messageTimer:
            if (message.word != scrollTimer) return {};
            scrollWhileDragging(instance);
            return 0;
        default:
            return {};
    }
}
