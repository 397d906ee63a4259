// Clicks and drags, and objects that are drawn differently while the mouse is over them.
#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/documents/documents.h"
#include "engine/documents/ink_picture.h"
#include "engine/edit/button_actions.h"
#include "engine/edit/state.h"
#include "engine/grid/selection.h"
#include "engine/layout/hit_test.h"
#include "engine/layout/item_parts.h"
#include "engine/layout/labels.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/rows_by_kind.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "engine/window/margins.h"

#include <algorithm>

namespace {

constexpr int scrollTimer = 2, scrollDelay = 100;

Point pointIn(const Message& message) { return message.point(); }

// The column whose edit is at this point, or null. The edit covers what is under it. In a very short window, that can
// be a button of the footer.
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

bool isInRow(VX_INSTANCE& instance, const VX_GOB& object) {
    return object.band && movesWithRows(kindOf(instance, *object.band));
}

void pressButton(VX_INSTANCE& instance, VX_GOB_BUTTON& button, const TrackedRow& row) {
    closeListForButton(instance);
    if (deletesUnread(instance, button, row)) return;
    EditState& state = editState(instance);
    state.pressedButton = &button;
    state.pressedRow.emplace(row);
    state.looksPressed = true;
    state.lastPressed = {button.name, std::max(0, row.find())};
    invalidateReport(instance);
}

bool isOnPressedButton(VX_INSTANCE& instance, const Hit& hit) {
    const EditState& state = editState(instance);
    const VX_GOB_BUTTON* button = state.pressedButton;
    if (!button || hit.object != button) return false;
    return !isInRow(instance, *button) ||
           (!state.pressedRow->isGone() && std::max(0, hit.row) == state.pressedRow->find());
}

// Returns which part of an item is at this point. For radio buttons, this is the number of the button, counted from 0,
// or -1 beside the buttons. For a drop-down column, it is 1 on the arrow and 0 elsewhere. For all other items, it is 0.
int partAt(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row, const Rect& area, Point at) {
    const EvaluationRow scope(instance, row);
    return byStyle(
        editOf(instance, column, row), [](const CheckBox&) { return 0; }, [](const TypedEdit&) { return 0; },
        [&](const RadioButtons&) {
            const CodeTable* codes = codeTableOf(instance, column.column);
            const int count = codes ? static_cast<int>(codes->entries().size()) : 0;
            return radioButtonAt(column, area, count, at).value_or(-1);
        },
        [&](const DropDownEdit&) {
            return int{area.contains(at) && !vxDropDownButtonMetrics(instance, column, area).edit.contains(at)};
        });
}

// Whether a click on this object counts as a click on an empty place. That is so if the object is null or outside the
// detail band, or if it is only a label, a line or a shape.
bool isEmptyPlace(VX_INSTANCE& instance, const VX_GOB* object) {
    if (!object || object->band != &instance.detail) return true;
    using enum ObjectKind;
    const ObjectKind kind = object->kind;
    return kind == text || kind == line || kind == rectangle || kind == roundRectangle || kind == ellipse ||
           kind == groupBox;
}

// Whether a click on an empty place of a report with fields is not meant for a row or an item. Each of these reasons is
// enough:
// - Rows are side by side.
// - The mouse selects cells.
// - The current row is the only whole row in view, as in a form, and the click is outside it.
// - The click only brings the user back to the current row from another window.
bool isBetweenRows(VX_INSTANCE& instance, int row) {
    const int rowBefore = currentRow(instance);
    const bool isForm = vxComputeVisibleRows(instance) == RowsShown{rowBefore, rowBefore};
    const bool isBack = row == rowBefore && isReturningTo(windowOf(instance));
    return rowsInDetail(instance) > 1 || instance.selectedMouse || (isForm && row != rowBefore) || isBack;
}

// What was under the mouse when it was pressed. This is determined before the click is handled, because accepting the
// typed text, scrolling and the program can all bring something else under the mouse.
//
// A press does not scroll to the hidden part of an item. Otherwise the second press of a double click would hit another
// row. The item comes into view when the user types into it. Rows can still move between the two presses, for example
// because the program sorts them. The second press is then not meant for the row that is under the mouse.
struct Pressed {
    Pressed(VX_INSTANCE& instance, Point at)
        : pointed(pointedAt(instance, at)),
          hit(hitAt(instance, at)),
          row(instance, pointed.row),
          hitRow(instance, hit.row),
          pane(paneAt(targetOf(instance), at.x)),
          cell(vxGridColumnAtPoint(instance, pointed.row, at)),
          isUnderEdit(editedAt(instance, at) != nullptr),
          isInCurrentRow(pointed.row == currentRow(instance)),
          paper(paperUnderPen(instance, hit, at)) {
        meaning.object = hit.object;
        if (hit.band && movesWithRows(kindOf(instance, *hit.band))) meaning.row.emplace(hitRow);
        if (instance.print.preview || pointed.row < 0 || vxPointOnSplitBar(instance, at)) return;
        const VX_GOB* object = pointed.object ? pointed.object : cell;
        if (!object && hit.object)
            if (const VX_GOB* framed = fieldFramedBy(instance, *hit.object, pointed.row))
                meaning.object = object = framed;
        if (!object && isEmptyPlace(instance, hit.object) && dragModeAt(instance, hit, at) == DragMode::none) {
            isNowhere = isChoosing(instance) || isBetweenRows(instance, pointed.row);
            if (const VX_GOB* beside = isNowhere ? nullptr : valueBeside(instance, at))
                meaning.object = object = beside;
        }
        const auto& columns = tabOrder(instance).columns;
        const auto found = std::ranges::find(columns, object);
        if (!object || found == columns.end()) return;
        const Item place = {rowsBeside(instance, pointed.row).first, static_cast<int>(found - columns.begin())};
        item.emplace(instance, place);
        const auto area = vxItemRect(instance, place.row, **found, pane);
        if (!area) return;
        meaning.part = partAt(instance, **found, pointed.row, *area, at);
        within = {at.x - area->left, at.y - area->top};
    }

    const PointedAt pointed;  // the row, and the column, document or drawing that was pressed
    const Hit hit;
    const TrackedRow row, hitRow;
    const Pane pane;
    const VX_GOB* const cell;  // the column of a grid at this point
    // The edit is at this point and receives the click itself. The report need not pass the click on.
    const bool isUnderEdit;
    const bool isInCurrentRow;
    // The click is on an empty place, and is not meant for a row or an item. For example, it only closes a list (see
    // also isBetweenRows()). In a report without fields, it chooses the row nevertheless.
    bool isNowhere = false;
    const std::optional<PaperUnderPen> paper;  // if a drawing was pressed
    std::optional<TrackedItem> item;           // the item at this point, or close to it; none in the preview
    EditState::Press meaning;                  // what was pressed, to recognise double clicks
    Point within;                              // where in the item
};

Pressed pressedIn(VX_INSTANCE& instance, Point at) {
    const auto* const then = static_cast<const Pressed*>(clickTarget());
    return then && then->row.isOf(instance) ? *then : Pressed(instance, at);
}

// Lets the user draw with the pen or the mouse if a drawing was pressed and can be changed. If no drawing was there,
// looks again, because the program may have shown one at this point when it was notified of the click.
bool beginToDraw(VX_INSTANCE& instance, const Pressed& pressed, Point at) {
    std::optional<PaperUnderPen> paper = pressed.paper;
    if (!paper && !pressed.hitRow.isGone()) {
        const Hit now = hitAt(instance, at);
        if (now.row == pressed.hitRow.find()) paper = paperUnderPen(instance, now, at);
    }
    return paper && pressInk(instance, *paper);
}

// Called if the report cannot handle a click now, because it is busy or a dialog is open. Remembers what was clicked,
// and whether this was a button that cancels the retrieve. This button works at once, even if the report is busy.
void noteWaitingClick(VX_INSTANCE& instance, WaitingClick& click) {
    const auto pressed = std::make_shared<const Pressed>(instance, click.at);
    const auto* button = as<VX_GOB_BUTTON>(pressed->hit.object);
    click.worksAtOnce = button && numberOf(instance, button->action) == int(ButtonAction::cancelRetrieve);
    const std::optional<EditState::Press>& last = editState(instance).lastPress;
    click.isRepeated = last && last->isSame(pressed->meaning);
    click.meaning = pressed;
}

// The item that was clicked, or std::nullopt if a click does not make it current. A click on a protected item only
// counts if the item is already current.
std::optional<Item> itemFor(VX_INSTANCE& instance, const Pressed& pressed) {
    if (!pressed.item) return {};
    const Item current = ensureCurrentItem(instance);  // may send events, and the program may sort the rows
    checkPinned();
    const Item item = pressed.item->find();
    const TabOrder& order = tabOrder(instance);
    if (item.stop < 0 || item.stop >= order.stops) return {};
    const VX_GOB_COLUMN& column = *order.columns[item.stop];
    const EvaluationRow scope(instance, rowShownBy(instance, column, item.row));
    const bool isFree = item == current || numberOf(instance, column.protect) == 0;
    return isFree ? std::optional(item) : std::nullopt;
}

void clickEdit(VX_INSTANCE& instance, int part) {
    byStyle(
        currentEdit(instance), [&](const CheckBox&) { vxCheckBoxClick(instance); },
        [&](const RadioButtons&) { chooseRadioButton(instance, part); },
        [&](const DropDownEdit& style) {
            if (!style.allowEdit || part == 1) toggleList(instance);
        },
        [](const TypedEdit&) {});
}

// Where the edit was before the mouse was pressed. `elsewhere` means that another item was current, or the same one in
// the other pane. Otherwise the pressed item was current, and its edit was hidden or visible there.
enum class EditWas : std::uint8_t { elsewhere, hidden, there };
// Passes a press on to the edit. The report has received it because the edit has only opened now, or because the press
// was just beside the edit.
//
// If the edit was open before, it gets the press without the release, so that the user can go on to select text. If the
// field can be moved or resized with the mouse, the release follows at once.
//
// If the edit has just opened, the click sets the caret, unless a text is selected. In an item that has become current
// with this press, a caret that the program has moved stays where it is, too.
void pressEdit(VX_INSTANCE& instance, const Pressed& pressed, Item item, EditWas before) {
    const WindowHandle edit = pressed.isUnderEdit ? 0 : editControl(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    const auto area = edit && column && !editState(instance).isHidden
                          ? vxItemRect(instance, item.row, *column, pressed.pane)
                          : std::nullopt;
    if (!area) return;
    const Point inReport = {area->left + pressed.within.x, area->top + pressed.within.y};
    const Point at = toClient(edit, toScreen(windowOf(instance), inReport));
    const bool isOnArrow = pressed.meaning.part == 1;
    if (pressEditButton(edit, at) || isOnArrow) return;
    const TextRange marked = editSelection(edit);
    const bool isCaret = marked.start == marked.end && (before == EditWas::hidden || marked.start == 0);
    if (before != EditWas::there && !isCaret) return;
    const auto send = [&](unsigned message) {
        classProcedureOf(edit)(edit, message, leftButtonIsDown, packWords(at.x, at.y));
    };
    send(messageLeftDown);
    if (before == EditWas::there && !column->moveable && !column->resizeable) return;
    send(messageLeftUp);
    // If Shift is already held for the next letter, the click must not select the text up to here, because the letter
    // would replace that text.
    if (isKeyDown(keyShift)) selectInEdit(edit, {editCaret(edit), editCaret(edit)});
}

// Makes the clicked item current, and scrolls to its row if the row is out of view by now. Accepting the typed text can
// move the row, and the program can sort the rows.
void goToClicked(VX_INSTANCE& instance, Item item) {
    vxMakeItemCurrent(instance, item);
    checkPinned();
    if (const int row = currentItem(instance).row; row >= 0 && !isOnScreen(instance, row)) showRow(instance, row);
}

// Accepts the typed text before another item becomes current. If the text is refused, the old item stays current. It
// gets the focus back, even from another report, unless the program has set the focus meanwhile. Its text is not
// selected then, because the next keys were meant for the clicked item and would replace it.
bool leavesItem(VX_INSTANCE& instance) {
    const unsigned given = focusesFromProgram();
    if (acceptBeforeMove(instance)) return true;
    checkPinned();
    editState(instance).leftReportInStep = 0;
    if (reportWithFocus() != &instance && focusesFromProgram() == given) setFocus(windowOf(instance));
    return false;
}

// Notes that the user has clicked an item. Call it before making the item current, because code of the program may run
// before the item is current.
void noteItemClicked(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (!hasStyle(instance, styleDropDown)) state.isUserInItem = true;
    state.enteredItemAt = tickCount();
    state.wasScrolledAway = false;
}

void clickItem(VX_INSTANCE& instance, const Pressed& pressed) {
    if (!closeInPlaceDocument(instance)) return;
    EditState& state = editState(instance);
    noteItemClicked(instance);
    const bool isRight = pressed.pane == Pane::right;
    const Item before = ensureCurrentItem(instance);
    checkPinned();
    const bool isThere = pressed.item->find() == before && isRight == state.isInRightPane;
    const EditWas editWas = !isThere ? EditWas::elsewhere : state.isHidden ? EditWas::hidden : EditWas::there;
    if (!isThere) {
        if (!leavesItem(instance)) return;
        repaintItem(instance, currentItem(instance));
        state.isInRightPane = isRight;
        goToClicked(instance, pressed.item->find());
    }
    setFocus(windowOf(instance));
    updateWindow(windowOf(instance));  // places the edit
    checkPinned();
    const Item item = ensureCurrentItem(instance);
    // If the row has gone, discard what the user types next, because it was meant for this row.
    if (pressed.item->isGone()) state.strayTypingAt = tickCount();
    if (!currentColumn(instance) || pressed.item->isGone() || item != pressed.item->find()) return;
    state.strayTypingAt = 0;  // further keys are for this item, even if the previous one has gone
    clickEdit(instance, pressed.meaning.part);
    checkPinned();
    pressEdit(instance, pressed, item, editWas);
}

// Whether a click beside the fields chooses the row as a whole, so that no field is current. A click in the current row
// only does so in a grid, or if the user comes back from another report. Otherwise the user goes on in the current
// field.
bool comesToRow(VX_INSTANCE& instance, const Pressed& pressed) {
    if (pressed.isNowhere || pressed.paper || isKeyDown(keyControl) || isKeyDown(keyShift)) return false;
    if (instance.print.preview || instance.richTextView || showsCriteria(instance)) return false;
    const VX_INSTANCE* const typedIn = reportWithFocus();
    const bool isBack = typedIn && typedIn != &instance && !isEmptyPlace(instance, pressed.meaning.object);
    // If the clicked row has been deleted since, another row is in its position. That row may be the current one, but
    // the user did not click it.
    const bool isInOtherRow =
        pressed.row.isGone() ? !pressed.isInCurrentRow : pressed.row.find() != currentRow(instance);
    return isBack || pressed.cell || isInOtherRow;
}

// Makes the clicked row current, because the next command is meant for it. The user has not chosen a field, so no field
// is current, and characters that the user types after the click do not change a value.
void clickRow(VX_INSTANCE& instance, const TrackedRow& row) {
    EditState& state = editState(instance);
    if (!hasStyle(instance, styleDropDown)) state.isUserInItem = true;
    state.wasScrolledAway = false;
    if (!leavesItem(instance)) return;
    state.clickedBesideItems = true;
    goToClicked(instance, {row.find(), -1});
}

// Handles a click outside all items that can be edited. Returns whether it was meant for a row.
bool clickBackground(VX_INSTANCE& instance, const Pressed& pressed, Point at, bool isLed) {
    closeList(instance);
    if (pressColumn(instance, at)) return false;
    if (vxPointOnSplitBar(instance, at)) {
        startDrag(instance, Drag::split);
        showSplitTrack(instance, at.x);
        return false;
    }
    if (const MarginSide margin = marginAt(instance, at); margin != MarginSide::none) {
        startDrag(instance, Drag::margin);
        editState(instance).draggedMargin = margin;
        showMarginTrack(instance, margin, at);
        return false;
    }
    const bool canDrag = dragModeAt(instance, hitAt(instance, at), at) != DragMode::none;
    if (!canDrag && pressCells(instance, at, pressed.row.find()))
        setTimer(windowOf(instance), scrollTimer, scrollDelay);
    ensureCurrentItem(instance);
    checkPinned();
    const int row = pressed.row.find();
    if (row < 0 || row >= instance.rows.set->count()) return false;
    const bool hasFields = currentOrLastStop(instance) >= 0;
    if (hasFields && (isLed || canDrag || !comesToRow(instance, pressed))) return false;
    clickRow(instance, pressed.row);
    return true;
}

// Makes the current row the only selected one. Called for windows with `styleList`, in which the user selects rows. The
// current row may not have been selected before.
void chooseCurrentRow(VX_INSTANCE& instance) {
    selectRow(instance, everyRow, false);
    if (const int row = currentRow(instance); row >= 0) selectRow(instance, row, true);
}

// Sets the focus after a click on a button, or outside all items that can be edited. The report takes the focus from
// another report only if the click was meant for a row, or if nothing can be edited here, as in the preview. Keys then
// move from row to row, or scroll. Otherwise the user goes on typing in the other report.
void takeKeysBesideItems(VX_INSTANCE& instance, bool isOnButton, bool meansRow, bool areGiven) {
    const bool isInItem = ensureCurrentItem(instance).stop >= 0;
    const bool hasItems = !instance.print.preview && (isInItem || (!meansRow && currentOrLastStop(instance) >= 0));
    const VX_INSTANCE* const typedIn = reportWithFocus();
    if (isOnButton || hasItems || areGiven || typedIn == &instance)
        takeFocusIfFree(instance);
    else
        setFocus(windowOf(instance));
}

// Whether the drag only changes the layout of the report, and not the page margins. The user is still in the current
// item then, even if the drag makes a scroll bar appear that covers the item.
bool arranges(Drag drag) {
    return drag == Drag::split || drag == Drag::column || drag == Drag::rowEdge || drag == Drag::object;
}

std::intptr_t leftDown(VX_INSTANCE& instance, const Pressed& pressed, Point at) {
    EditState& state = editState(instance);
    if (!acceptInPlaceDocument(instance)) return 1;
    state.strayTypingAt = 0;
    auto* button = as<VX_GOB_BUTTON>(pressed.hit.object);
    if (button) pressButton(instance, *button, pressed.hitRow);
    const unsigned given = focusesFromProgram();
    const TrackedRow before(instance, std::max(0, currentRow(instance)));

    const auto rowNow = [&] {
        const int row = pressed.row.find();
        return row >= 0 && row < instance.rows.set->count() ? row + 1 : 0;
    };
    const VX_GOB* named = pressed.pointed.object ? pressed.pointed.object : pressed.hit.object;
    const int rowOfButton = rowForHost(instance, {nullptr, pressed.hit.band, pressed.hitRow.find()});
    const bool isTaken = tellMouseEvent(instance, VX_EVENT_CLICKED, at, button ? rowOfButton : rowNow(), named) != 0;
    const int rowLedTo = currentRow(instance);
    const bool isLed = rowLedTo >= 0 && !before.isGone() && rowLedTo != before.find();
    const int row = rowNow();
    const bool isBesideColumns = !isTaken && !button && row > 0 && !named && instance.isTabular() && !pressed.cell;
    const std::optional<Item> item = isTaken || button ? std::nullopt : itemFor(instance, pressed);
    if (item) clickItem(instance, pressed);
    const bool meansRow = !item && !isTaken && !button && clickBackground(instance, pressed, at, isLed);
    checkPinned();
    if (hasSelectedCells(instance) && state.drag != Drag::column && state.drag != Drag::cells) {
        vxClearCellSelection(instance);
        invalidateReport(instance);
    }
    // The edit or the program may have captured the mouse.
    const bool isFree = state.drag == Drag::none && captureWindow() == 0;
    if (isFree && hasStyle(instance, styleList)) {
        startDrag(instance, Drag::rows);
        setTimer(windowOf(instance), scrollTimer, scrollDelay);
        if (row > 0 && !isTaken) chooseCurrentRow(instance);
    } else if (isFree) {
        if (!pressObject(instance, at) && !isTaken) beginToDraw(instance, pressed, at);
    }
    // `clickedBesideItems` keeps its value in two cases: if the user only changes the layout, and if the user presses a
    // button while no field is current, for example after a click on a row.
    if (!arranges(state.drag) && (!button || currentColumn(instance)))
        state.clickedBesideItems = !isTaken && !item && !button;
    if (state.clickedBesideItems) state.hasStartedTyping = false;  // until the user types again
    if (!isTaken && !item) takeKeysBesideItems(instance, button != nullptr, meansRow, focusesFromProgram() != given);
    state.lastPress.emplace(pressed.meaning).wasCurrent =
        item.has_value() && currentItem(instance) == pressed.item->find();
    // Returning 1 keeps the edit from getting this click. A click can wait until the report is no longer busy. If the
    // edit has opened under the mouse in the meantime, pressEdit() has already decided what the edit gets of the click.
    const bool isElsewhere = item && clickTarget() && !pressed.isUnderEdit;
    return int{isBesideColumns || isElsewhere};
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
    invalidateReport(instance);  // shows the edit again
}

void abandonDrag(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.drag != Drag::none) killTimer(windowOf(instance), scrollTimer);
    if (std::exchange(state.drag, Drag::none) == Drag::none) return;
    state.heldObject = {};
    state.heldInk = {};
    inkInWork(instance).ink.reset();
    setOverlay(windowOf(instance), {});
    invalidateReport(instance);  // shows the edit again
}

void letGo(VX_INSTANCE& instance) {
    if (captureWindow() == windowOf(instance)) releaseCapture();
    abandonDrag(instance);
}

std::intptr_t leftUp(VX_INSTANCE& instance, Point at) {
    EditState& state = editState(instance);
    const Hit hit = hitAt(instance, at);
    const bool isOnIt = isOnPressedButton(instance, hit);
    VX_GOB_BUTTON* const pressed = std::exchange(state.pressedButton, nullptr);
    const std::optional<TrackedRow> row = std::exchange(state.pressedRow, {});
    if (std::exchange(state.looksPressed, false)) invalidateReport(instance);
    const bool wasMoved = state.heldObject.by != Margins();
    if (isOnIt && !wasMoved && (!instance.print.preview || instance.print.previewButtons)) {
        vxButtonAction(instance, *pressed, std::max(0, row->find()));
        checkPinned();
    }
    const int answer = tellMouseEvent(instance, VX_EVENT_LEFT_BUTTON_UP, at, rowForHost(instance, hit), hit.object);
    answer != 0 ? letGo(instance) : endDrag(instance, at);
    return answer;
}

bool opensDocument(VX_INSTANCE& instance, const Hit& hit) {
    return hit.object && openByPerson(instance, *hit.object, rowShownBy(instance, *hit.object, std::max(0, hit.row)));
}

bool isInItsBand(const VX_GOB& object) {
    return !object.band || std::ranges::find(object.band->objects, &object, &std::unique_ptr<VX_GOB>::get) !=
                               object.band->objects.end();
}

bool isStillShown(VX_INSTANCE& instance, const VX_GOB& object, const TrackedRow& meant) {
    const int row = meant.isGone() ? -1 : meant.find();
    if (row < 0 || row >= instance.rows.set->count() || !isInItsBand(object)) return false;
    const EvaluationRow scope(instance, row);
    return isShown(instance, object);
}

// Called at the second press of a double click if something else is under the mouse now, such as another row. If the
// first press was on a document, opens this document.
void openPressedDocument(VX_INSTANCE& instance, const EditState::Press& first, Point at) {
    const auto isThere = [&] { return isStillShown(instance, *first.object, *first.row); };
    if (!as<VX_GOB_TABLEBLOB>(first.object) || !isThere()) return;
    const int answer = tellMouseEvent(instance, VX_EVENT_DOUBLE_CLICKED, at, first.row->find() + 1, first.object);
    if (answer == 0 && isThere()) openByPerson(instance, *first.object, first.row->find());
}

std::intptr_t doubleClick(VX_INSTANCE& instance, Point at) {
    const Pressed pressed = pressedIn(instance, at);
    const std::optional<EditState::Press> before = editState(instance).lastPress;
    const bool isSame = before && before->isSame(pressed.meaning);
    // The first press may have moved another row under the mouse, by deleting a row or by accepting a text that needs
    // more lines. The second press was not meant for that row.
    if (before && before->row && !isSame) return openPressedDocument(instance, *before, at), 1;
    const bool isLeft = before && before->wasCurrent && pressed.item && pressed.item->find() != currentItem(instance);
    if (!isSame || isLeft) return leftDown(instance, pressed, at);

    const VX_GOB* named = pressed.pointed.object ? pressed.pointed.object : pressed.hit.object;
    if (tellMouseEvent(instance, VX_EVENT_DOUBLE_CLICKED, at, std::max(0, pressed.row.find() + 1), named) != 0)
        return 0;
    if (pressed.hit.object && !isInItsBand(*pressed.hit.object)) return 0;  // the program has destroyed it
    // Both presses of a double click count, unless the second one would delete another row (see deletesUnread()).
    if (auto* button = as<VX_GOB_BUTTON>(pressed.hit.object)) {
        pressButton(instance, *button, pressed.hitRow);
        return 0;
    }
    if (pressed.row.isGone() || opensDocument(instance, {pressed.hit.object, nullptr, pressed.hitRow.find()})) return 0;
    // The user may be writing by hand in a drawing. Two quick strokes arrive as a double click, so first try to draw.
    if (beginToDraw(instance, pressed, at)) return 0;
    if (pressed.item && currentColumn(instance) && pressed.item->find() == currentItem(instance))
        clickEdit(instance, pressed.meaning.part);
    return 0;
}

// Repaints the objects that look different while the mouse is over them.
void showHot(VX_INSTANCE& instance, const Hit& hit, Point at) {
    EditState& state = editState(instance);
    const auto* column = as<VX_GOB_COLUMN>(hit.object);
    const bool canBeHot = column || (hit.object && hit.object->kind == ObjectKind::button);
    EditState::Hot now;
    if (canBeHot)
        now = {hit.object, isInRow(instance, *hit.object) ? hit.row : -1, -1, paneAt(targetOf(instance), at.x)};
    if (column && as<RadioButtons>(editOf(instance, *column, hit.row))) {
        const CodeTable* codes = codeTableOf(instance, column->column);
        const auto area = vxItemRect(instance, hit.row, *column, now.pane);
        if (codes && area)
            now.part = radioButtonAt(*column, *area, static_cast<int>(codes->entries().size()), at).value_or(-1);
    }
    if (now.object && !isInItsBand(*now.object)) now = {};  // its attributes may have run code that destroyed it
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
    if (!(message.word & leftButtonIsDown)) {  // the button was released elsewhere, such as in a message box
        if (state.drag != Drag::none) letGo(instance);
        state.pressedButton = nullptr;
        state.pressedRow.reset();
        if (std::exchange(state.looksPressed, false)) invalidateReport(instance);
    }
    Hit hit = hitAt(instance, at);
    std::intptr_t answer = 0;
    if (hostWants(instance, VX_EVENT_MOUSE_MOVE)) {
        answer = tellMouseEvent(instance, VX_EVENT_MOUSE_MOVE, at, rowForHost(instance, hit), hit.object);
        hit = hitAt(instance, at);  // the program may have changed what is there
    }
    showHot(instance, hit, at);
    if (state.pressedButton) {
        const bool isOnIt = isOnPressedButton(instance, hit);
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

VX_INSTANCE* reportWithFocus() {
    const WindowHandle focus = focusWindow();
    VX_INSTANCE* const report = reportIn(focus);
    return report ? report : reportIn(parentOf(focus));
}

// Takes the focus unless another report of the window has it. So after pressing a button, the user goes on typing in
// that report.
void takeFocusIfFree(VX_INSTANCE& instance) {
    const WindowHandle window = windowOf(instance), top = topLevelOf(window);
    if (topLevelOf(focusWindow()) != top) returnFocus(top);  // the click may arrive before the focus
    if (!reportWithFocus()) setFocus(window);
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

void updateHover(VX_INSTANCE& instance) {
    if (!editState(instance).hot.object) return;
    const Point at = toClient(windowOf(instance), cursorPosition());
    showHot(instance, hitAt(instance, at), at);
}

void startDrag(VX_INSTANCE& instance, Drag drag) {
    editState(instance).drag = drag;
    hideEdit(instance);
    setCapture(windowOf(instance));
}

void onListFieldClicked(VX_INSTANCE& instance, Point at) {
    const Pressed pressed = pressedIn(instance, at);
    const bool isGone = pressed.item && pressed.item->isGone();
    checkPinned();
    noteItemClicked(instance);
    EditState& state = editState(instance);
    state.clickedBesideItems = false;
    // If the clicked row has gone, discard what the user types next, because it was meant for this row.
    state.strayTypingAt = isGone ? tickCount() : 0;
}

std::optional<std::intptr_t> mouseMessage(VX_INSTANCE& instance, const Message& message) {
    const Point at = pointIn(message);
    switch (message.number) {
        case messageLeftDown:
            return leftDown(instance, pressedIn(instance, at), at);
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
        case messageClickWaits:
            noteWaitingClick(instance, *reinterpret_cast<WaitingClick*>(message.value));
            return 0;
        case messageMouseWheel:
            editState(instance).lastPress.reset();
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
