// Knows which item is current, and makes other items current.
#include "engine/data/data.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/value_text.h"
#include "engine/items/item_text.h"
#include "engine/items/typed_text.h"
#include "engine/layout/labels.h"
#include "engine/model/evaluation_row.h"
#include "engine/model/names.h"
#include "engine/model/rich_text.h"
#include "engine/notify/notify.h"
#include "platform/memory/temporary_change.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <span>

namespace {

bool variesByRow(const VX_GOB_COLUMN& column) {
    return std::ranges::any_of(std::initializer_list<const Attr*>{&column.width, &column.protect, &column.visible},
                               [](const Attr* value) { return *value && (*value)->tree; });
}

// Does the same as nearestItem() for rich text reports, where all fields belong to one row. Fields outside the tab
// order cannot be edited, but they can be current.
Item itemInText(VX_INSTANCE& instance, Item wanted) {
    const TabOrder order = tabOrder(instance);  // a copy: expressions may run code that changes it
    const int count = instance.rows.set->count();
    if (count == 0) return {};
    wanted.row = std::clamp(wanted.row, 0, count - 1);
    if (wanted.stop >= order.stops) return wanted;
    for (; wanted.stop >= 0 && wanted.stop < order.stops; ++wanted.stop)
        if (canBeEdited(instance, *order.columns[wanted.stop], wanted.row)) return wanted;
    return {wanted.row, -1};
}

// Finds the wanted item, or the next one that can be edited: first to the right, then in the lines below. If nothing
// can be edited in one line and no attribute varies by row, there is no point in looking at the other lines.
Item nearestItem(VX_INSTANCE& instance, Item wanted) {
    if (instance.richTextView) return itemInText(instance, wanted);
    const TabOrder order = tabOrder(instance);  // a copy: expressions may run code that changes it
    RowGeometry& rows = geometryOf(instance);
    const int count = rows.rowCount();
    if (count == 0) return {};
    wanted.row = std::clamp(wanted.row, 0, count - 1);
    if (wanted.stop < 0) return wanted;
    wanted.row = rowsBeside(instance, wanted.row).first;
    if (order.stops == 0) return {wanted.row, -1};
    if (wanted.stop >= static_cast<int>(order.columns.size())) return {wanted.row, -1};
    // A field outside the tab order only becomes current if it was asked for.
    if (wanted.stop >= order.stops) return wanted;

    const bool isLikeOthers = std::ranges::none_of(order.columns.begin(), order.columns.begin() + order.stops,
                                                   [](const VX_GOB_COLUMN* column) { return variesByRow(*column); });
    int tried = 0;
    for (Item item = wanted; item.row < count; item = {rowsBeside(instance, item.row).end, 0}) {
        if (rows.heightOf(item.row) <= 0) continue;
        for (; item.stop < order.stops; ++item.stop, ++tried) {
            const VX_GOB_COLUMN& column = *order.columns[item.stop];
            const int row = rowShownBy(instance, column, item.row);
            if (isInLine(instance, row, item.row) && canBeEdited(instance, column, row)) return item;
        }
        if (isLikeOthers && tried >= order.stops) break;
    }
    return {std::min(rowShownBy(instance, *order.columns[wanted.stop], wanted.row), count - 1), -1};
}

int rowOf(VX_INSTANCE& instance, Item item) {
    const auto place = vxNupToRowColumn(instance, item);
    return place ? place->row : item.row;
}

void setItem(VX_INSTANCE& instance, Item item) {
    EditState& state = editState(instance);
    const auto& columns = tabOrder(instance).columns;
    if (item.stop >= static_cast<int>(columns.size())) item.stop = -1;  // the column has gone
    state.item = item;
    if (item.stop >= 0) state.column = columns[item.stop];
    const RowSet& rows = *instance.rows.set;
    const int row = currentRow(instance);
    state.row = row >= 0 && row < rows.count() ? rows.rows()[row] : 0;
    state.rowsOfItem = instance.rows.set;
    if (state.suspended && !showsCriteria(instance)) {  // another item replaces the suspended one
        const bool isTyping = state.isUserInItem && state.suspended->edit && !state.suspended->isCausedByUser;
        if (isTyping && isDeletedFromList(instance, *state.suspended)) state.strayTypingAt = tickCount();
        state.suspended.reset();
    }
    state.itemToChoose = EditState::ItemToChoose::none;
    state.opensList = true;
    state.leftReportInStep = 0;
    state.strayTypingAt.itemStillExists = false;
    state.calendarDay.reset();
}

}  // namespace

Text textOfItem(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return {};
    const int row = currentRow(instance);
    const Value value = itemValue(instance, row, column->column);
    if (isNull(value)) return {};
    // A mask needs all digits of the year. The usual text of a date may have only two.
    const bool isMasked = as<EditMask>(currentEdit(instance)) && std::holds_alternative<VX_DATETIME>(value);
    return isMasked ? vxValueToPlainText(value, instance.table->column(column->column).type)
                    : vxItemEditText(instance, row, *column);
}

void reloadText(VX_INSTANCE& instance) {
    vxSetEditText(instance, textOfItem(instance));
    editState(instance).isModified = editState(instance).isTypedAnew = false;
    editState(instance).pasted = Text();
}

bool isRowShown(VX_INSTANCE& instance, int row) {
    return instance.richTextView || geometryOf(instance).heightOf(row) > 0;
}

namespace {

// Whether the user stays in the current item, because isUserTyping() is true and the row is not hidden.
bool holdsItem(VX_INSTANCE& instance) {
    const int row = currentItem(instance).row;
    return isUserTyping(instance) && row >= 0 && isRowShown(instance, row);
}

// The item to go to if the current row is hidden now: in the next row that is not hidden, or else in the previous one.
// std::nullopt if the current row is not hidden, or if all rows are.
std::optional<Item> nextRowSeen(VX_INSTANCE& instance) {
    const Item now = currentItem(instance);
    RowGeometry& rows = geometryOf(instance);
    if (now.row < 0 || isRowShown(instance, now.row)) return {};
    for (int row = rowsBeside(instance, now.row).end; row < rows.rowCount(); row = rowsBeside(instance, row).end)
        if (rows.heightOf(row) > 0) return Item{row, now.stop};
    for (int row = now.row; row > 0;) {
        row = rowsBeside(instance, row - 1).first;
        if (rows.heightOf(row) > 0) return Item{row, now.stop};
    }
    return {};
}

// Where vxMakeItemCurrent() has to begin to look for an item after a change of the report. std::nullopt if the current
// item stays.
std::optional<Item> placeAfter(VX_INSTANCE& instance, ReportChange what, const VX_GOB_COLUMN* changed) {
    if (what == ReportChange::everything) {
        if (holdsItem(instance)) return {};
        // A document that is being edited keeps its row.
        return inPlaceDocument(instance) ? currentItem(instance) : Item{0, 0};
    }
    if (what == ReportChange::heights) return nextRowSeen(instance);
    const TabOrder& order = tabOrder(instance);
    const Item now = currentItem(instance), firstInRow = {std::max(0, now.row), order.stops > 0 ? 0 : -1};
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column && instance.richTextView && isItemInUse(instance)) return {};  // the user writes around the fields
    // After a click beside the fields, the row stays current without a field, as long as the field that was current
    // last is in the tab order.
    if (!column && editState(instance).clickedBesideItems && currentOrLastStop(instance) >= 0) return {};
    if (!column) {  // no field is current, but the change may have made one available
        if (what == ReportChange::tabOrder) return order.stops > 0 ? std::optional(firstInRow) : std::nullopt;
        const auto stops = std::span(order.columns).first(order.stops);
        const int row = isItemInUse(instance) ? std::max(0, now.row) : 0;
        const Item place = {row, static_cast<int>(std::ranges::find(stops, changed) - stops.begin())};
        const bool isStop = place.stop < order.stops;
        return isStop && canBeEdited(instance, *changed, row) ? std::optional(place) : std::nullopt;
    }
    if (column != changed) return {};
    if (now.stop >= order.stops) return firstInRow;
    const int row = currentRow(instance);
    if (canBeEdited(instance, *column, row)) return {};
    const EvaluationRow scope(instance, row);
    const bool isHidden = column->visible && numberOf(instance, column->visible) == 0;
    return isHidden ? firstInRow : now;
}

void markFromStart(VX_INSTANCE& instance) {
    const Editor* const editor = editState(instance).editor;
    if (editor && editor->window && !selectWholeText(instance)) selectInEdit(editor->window, {0, 0});
}

void loadItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    Editor* const editor = column ? editorFor(instance, *column) : nullptr;
    // A spin button that is still held down must not change the value of the next item.
    if (state.editor && state.editor->window && captureWindow() == state.editor->window) releaseCapture();
    if (editor != state.editor || !column) hideEdit(instance);
    state.editor = editor;
    state.typedText() = {};
    reloadText(instance);
    state.beingChecked = Text();
    if (!editor || !editor->window) return;
    const AnyEditStyle& edit = currentEdit(instance);
    // The text may already exceed the limit, for example because the year of a date has four digits in the edit.
    const int limit = commonOf(edit).limit, length = static_cast<int>(windowText(editor->window).size());
    setEditLimit(editor->window, limit > 0 ? std::max(limit, length) : limit);
    markFromStart(instance);
}

// Restores the selection if the edit or the document still shows the same text. Otherwise returns false.
bool selectAsBefore(VX_INSTANCE& instance, const EditSnapshot& before) {
    const EditState& state = editState(instance);
    if (instance.richTextView) {
        const bool isSame = state.text == before.typed.text;
        if (isSame) instance.richTextView->selectInField(before.selection.start, before.selection.end);
        return isSame;
    }
    const WindowHandle window = state.editor ? state.editor->window : 0;
    const bool isSame = window && window == before.window && windowText(window) == before.shown;
    if (isSame) selectInEdit(window, before.selection);
    return isSame;
}

// Loads the item again after the program was notified of the current row, unless the text in the edit has been changed.
// The program may have filled in the value, or the list from which it is chosen. A new text is selected as in an item
// that has just become current.
void loadFilled(VX_INSTANCE& instance, const EditSnapshot& before) {
    const EditState& state = editState(instance);
    if (state.isModified || state.hasStartedTyping) return;
    reloadText(instance);
    if (!selectAsBefore(instance, before)) markFromStart(instance);
}

}  // namespace

bool selectWholeText(VX_INSTANCE& instance) {
    const Editor* const editor = currentColumn(instance) ? editState(instance).editor : nullptr;
    if (!editor || !editor->window) return false;
    const AnyEditStyle& edit = currentEdit(instance);
    const auto* typed = as<TypedEdit>(edit);
    if (typed && !as<EditMask>(edit) && !typed->autoSelect) return false;
    selectInEdit(editor->window, {0, -1});
    return true;
}

bool canBeEdited(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) {
    const EvaluationRow scope(instance, row);
    const bool hasWidth =
        instance.richTextView ? instance.richTextView->shows(column) : numberOf(instance, column.width) > 0;
    return hasWidth && numberOf(instance, column.protect) == 0 &&
           (!column.visible || numberOf(instance, column.visible) != 0);
}

EditState& editState(VX_INSTANCE& instance) { return instance.edit ? *instance.edit : instance.edit.make(); }
EditedItem& editedItem(VX_INSTANCE& instance) { return editState(instance); }

namespace {

// Finds the suspended item among the rows that the report has now. This may fetch the remaining rows. Returns
// std::nullopt if the row of the item is not there.
std::optional<Item> placeToResume(VX_INSTANCE& instance) {
    // A copy, because finding the row may retrieve more rows and send events.
    const SuspendedItem suspended = *editState(instance).suspended;
    const RowId row = suspended.row.fetchedIn(instance);
    const int position = row ? instance.rows.set->positionOf(row, RowBuffer::primary) : -1;
    if (position < 0) return {};
    // Rows that are side by side have separate column objects.
    const auto beside = suspended.number > 0 && rowsInDetail(instance) > 1
                            ? vxRowColumnToNup(instance, {position, suspended.number})
                            : std::nullopt;
    if (beside) return beside;
    const auto& columns = tabOrder(instance).columns;
    const auto found = std::ranges::find(columns, suspended.column);
    if (found == columns.end()) return Item{position, -1};
    return Item{rowsBeside(instance, position).first, static_cast<int>(found - columns.begin())};
}

// Restores what the user was doing in the suspended item. Discards typed text if the value has changed in the database.
void resumeWork(VX_INSTANCE& instance, const SuspendedItem& suspended) {
    EditState& state = editState(instance);
    const RowId row = suspended.row.in(*instance.rows.set);
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const bool isThere = state.row == row && (column ? column->column : 0) == suspended.number;
    state.isUserInItem = isThere && suspended.wasInUse;
    state.hasRowMoved = isThere;
    state.hasEnteredValue = isThere && suspended.hasEnteredValue;
    if (isThere) {
        state.strayTypingAt = suspended.strayTypingAt;
        state.calendarDay = suspended.calendarDay;
    }
    // The user had chosen a value from a list before the rows were removed. If the item has this value now, or if the
    // program is still handling the event for the choice, Esc can undo the choice. If the item has another value, the
    // next arrow key would start from an entry that the user does not expect. So keys that are still meant for the
    // choice are discarded (see StrayTyping).
    if (isThere && suspended.chosen) {
        if (state.tellsItemChanged || textOfItem(instance) == *suspended.chosen)
            state.valueBeforeChoice = suspended.valueBeforeChoice;
        else
            state.strayTypingAt = {tickCount(), false, true};
    }
    if (isThere && suspended.seen) selectAsBefore(instance, *suspended.seen);
    if (!suspended.edit) return;
    const int position = row ? instance.rows.set->positionOf(row, RowBuffer::primary) : -1;
    const RowSet& rows = *instance.rows.set;
    const bool isSame = position >= 0 && isSameValue(rows.valueBefore(row, suspended.number), suspended.before,
                                                     rows.type(suspended.number));
    if (isThere && isSame) {
        const std::optional<Text> valueBeforeChoice = state.valueBeforeChoice;
        restoreEdit(instance, *suspended.edit);
        state.valueBeforeChoice = valueBeforeChoice;
        if (!suspended.row.isOf(*instance.rows.set)) state.knownTexts = {textOfItem(instance)};
        return;
    }
    state.strayTypingAt = {tickCount(), false, isThere};
    // If the value is still the same, but the item could not become current again, store the text that was typed in it.
    if (isSame) storeSnapshot(instance, position, suspended.number, *suspended.edit);
}

// Whether the program is handling a row event of another report with the same rows, or an event for an item that has
// become current again there. If the program retrieves all rows again during such an event, this report loses its
// current item, and then finds it again. It sends no events for that, because the user has not moved in it.
bool isHeardElsewhere(VX_INSTANCE& instance) {
    return std::ranges::any_of(instance.rows.set->shownBy, [&](VX_INSTANCE* shows) {
        const EditState& state = editState(*shows);
        return shows != &instance && (state.tellsRowChanged || state.notice == EditState::Notice::running);
    });
}

// Sends the events for an item that became current again. Not called during a retrieve, because programs may ignore
// events then.
void tellItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    state.notice = EditState::Notice::none;
    const TemporaryChange hears(state.notice, EditState::Notice::running);
    const TrackedItem usersItem(instance, currentItem(instance));
    const EditSnapshot before = snapshotEdit(instance);
    const bool isInTheMiddle = state.hasStartedTyping;
    const bool mayChange = mayChangeRowFocus(instance, -1, currentRow(instance));
    checkPinned();
    if (!mayChange) {
        vxAcceptText(instance, Accept::soFar);
        checkPinned();
        return clearCurrentItem(instance);
    }
    if (currentRow(instance) < 0) return;  // for example because the program removed the rows
    notifyRowFocusChanged(instance, -1, currentRow(instance), true);
    checkPinned();
    loadFilled(instance, usersItem.isCurrent() ? before : EditSnapshot());
    if (currentColumn(instance)) notifyItemFocusChanged(instance);
    checkPinned();
    // The user was typing in an item that is no longer current. Discard the keys that are still meant for it.
    if (isInTheMiddle && !usersItem.isCurrent()) state.strayTypingAt = tickCount();
}

}  // namespace

void resumeItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.itemToChoose == EditState::ItemToChoose::none || !state.suspended || showsCriteria(instance)) return;
    const auto item = placeToResume(instance);
    checkPinned();
    if (!item || !state.suspended) return;
    const SuspendedItem suspended = std::move(*state.suspended);
    state.suspended.reset();
    const bool isNews = state.itemToChoose == EditState::ItemToChoose::withEvents &&
                        state.notice == EditState::Notice::none && !isHeardElsewhere(instance);
    vxMakeItemCurrent(instance, *item, {.asksHost = false, .tellsHost = false});
    checkPinned();
    if (isNews) state.notice = EditState::Notice::pending;
    resumeWork(instance, suspended);
    invalidateReport(instance);  // the row may have been missing when the report was last painted
}

Item ensureCurrentItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    using enum EditState::ItemToChoose;
    const bool hasRows = !showsCriteria(instance) && instance.rows.set->count() > 0;
    const bool isAway = state.itemToChoose != none && state.suspended && hasRows;
    if ((isAway || state.notice == EditState::Notice::pending) && isDatabaseWorking(ownerOfRows(instance)))
        // Wait for the end of the retrieve. The row of the suspended item may not be there yet, and programs may ignore
        // events until then.
        return currentItem(instance);
    if (isAway) resumeItem(instance);
    if (state.notice == EditState::Notice::pending) tellItem(instance);
    if (const auto itemToChoose = std::exchange(state.itemToChoose, none); itemToChoose != none) {
        if (hasRows && state.suspended && stillTypesFor(instance, *state.suspended)) {
            const bool hasTyped = state.suspended->edit.has_value();
            state.strayTypingAt = {tickCount(), state.suspended->hasEnteredValue && !hasTyped};
            state.strayTypingAt.followsEntry = state.enteredItemAt.followsEntry && !hasTyped;
        }
        // Without tab stops, no field becomes current by itself.
        const int first = tabOrder(instance).stops > 0 ? 0 : -1;
        vxMakeItemCurrent(instance, {std::exchange(state.rowToChoose, 0), first},
                          {.asksHost = itemToChoose == withEvents, .tellsHost = itemToChoose == withEvents});
    }
    return currentItem(instance);
}

Item currentItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    int& place = state.item.stop;
    if (place < 0) return state.item;
    const auto& columns = tabOrder(instance).columns;
    const auto at = [&](int number) { return number < static_cast<int>(columns.size()) ? columns[number] : nullptr; };
    if (at(place) == state.column) return state.item;
    const auto found = std::ranges::find(columns, state.column);
    if (found != columns.end()) place = static_cast<int>(found - columns.begin());
    state.column = at(place);  // the column has gone: take the one in its place
    if (!state.column) place = -1;
    return state.item;
}

const VX_GOB_COLUMN* currentColumn(VX_INSTANCE& instance) {
    return currentItem(instance).stop < 0 ? nullptr : editState(instance).column;
}

int currentOrLastStop(VX_INSTANCE& instance) {
    // Without a current field, this function returns the field that was current last. It does not do so in a rich text
    // report, because the user can also write outside the fields.
    if (const int stop = currentItem(instance).stop; stop >= 0 || instance.richTextView) return stop;
    const TabOrder& order = tabOrder(instance);
    const auto stops = std::span(order.columns).first(order.stops);
    const auto last = std::ranges::find(stops, editState(instance).column);
    return last == stops.end() ? -1 : static_cast<int>(last - stops.begin());
}

int currentRow(VX_INSTANCE& instance) {
    const Item item = currentItem(instance);
    if (item.row < 0) return -1;
    const VX_GOB_COLUMN* column = currentColumn(instance);
    return column ? rowShownBy(instance, *column, item.row) : item.row;
}

void vxMakeItemCurrent(VX_INSTANCE& instance, Item wanted, MoveOptions how) {
    if (!instance.table) return;
    EditState& state = editState(instance);
    const Item before = currentItem(instance);
    const int oldRow = currentRow(instance);
    const TrackedRow left(instance, oldRow);
    if (!staysOpen(instance)) closeList(instance);
    const auto nearest = [&] {
        return isLabelReport(instance) && wanted.row >= 0 ? Item{wanted.row, -1} : nearestItem(instance, wanted);
    };
    Item target = nearest();
    // If the old row has become current again after a retrieve, and the program has not got the event for it yet, this
    // event is skipped. The program then only gets the one for the new row.
    const bool isNews = how.asksHost && state.notice == EditState::Notice::pending;
    if (isNews) state.notice = EditState::Notice::none;
    // Ask the program even if the old and the new row are side by side in one line.
    if (how.asksHost) {
        state.hasStartedTyping = false;  // the text has been accepted
        const TrackedItem meant(instance, wanted);
        const bool mayChange = mayChangeRowFocus(instance, isNews ? -1 : oldRow, rowOf(instance, target));
        checkPinned();
        wanted = meant.find();
        target = mayChange ? nearest() : currentItem(instance);  // rows and columns may have gone meanwhile
    }

    // Positions are not enough: another row may have taken the place of the old one.
    const bool isOtherRow = isNews || left.isGone() || rowOf(instance, target) != left.find();
    const bool isOther = isOtherRow || target.stop != before.stop;
    // Close a document that is being edited in place only if another item was current before. It stays open if no item
    // was current, for example because all rows were retrieved again.
    if (how.closesDocument && isOther && before.row >= 0 && !closeInPlaceDocument(instance)) return;
    repaintItem(instance, before);
    setItem(instance, target);
    // Do this before further events are sent. Otherwise the old text would count as typed in this item.
    loadItem(instance);
    const int newRow = currentRow(instance);
    if (isOther) repaint(instance, vxRepaintDependents(instance, Change::currentItem));
    if (isOtherRow) {
        const EditSnapshot loaded = snapshotEdit(instance);
        notifyRowFocusChanged(instance, left.isGone() ? -1 : left.find(), newRow, how.asksHost);
        loadFilled(instance, loaded);
    }
    if (instance.richTextView) instance.richTextView->onCurrentItemChanged();
    repaintItem(instance, state.item);
    if (isOther && how.tellsHost && target.stop >= 0) notifyItemFocusChanged(instance);
    const WindowHandle window = windowOf(instance);
    // Only the thread of the windows can call focusWindow(). A report without a window may be in another thread.
    const WindowHandle focus = window ? focusWindow() : 0;
    if (focus && (focus == window || parentOf(focus) == window))
        invalidate(window, Region(Rect{0, 0, 1, 1}));  // has the window painted, which moves the edit to the item
}

bool isTypingElsewhere(VX_INSTANCE& instance, const TrackedItem& item) {
    const EditState& state = editState(instance);
    return state.isModified && state.hasStartedTyping && !item.isCurrent();
}

bool acceptBeforeMove(VX_INSTANCE& instance) {
    const TrackedItem left(instance, currentItem(instance));
    if (!vxAcceptText(instance, Accept::toLeave)) return false;
    checkPinned();
    const bool isAccepted = !isTypingElsewhere(instance, left) || vxAcceptText(instance, Accept::toLeave);
    checkPinned();
    return isAccepted;
}

bool vxMoveEditToItem(VX_INSTANCE& instance, Item wanted, MoveOptions how) {
    const TrackedItem meant(instance, wanted);
    if (!acceptBeforeMove(instance)) return false;
    vxMakeItemCurrent(instance, meant.find(), how);
    return true;
}

void clearCurrentItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    hideEdit(instance);
    state.item = {};
    state.rowToChoose = 0;
    state.row = 0;
    state.editor = nullptr;
    state.typedText() = {};
}

void onReportChanged(VX_INSTANCE& instance, ReportChange what, const VX_GOB_COLUMN* changed) {
    if (!instance.table || instance.rows.set->count() == 0) return;
    EditState& state = editState(instance);
    if (state.itemToChoose != EditState::ItemToChoose::none) return;  // an item will be chosen anyway
    // An item that has just become current again after a retrieve stays current.
    if (what == ReportChange::everything && state.notice == EditState::Notice::pending) return;
    const std::optional<Item> place = placeAfter(instance, what, changed);
    if (!place) return;
    const Operation operation(instance);
    if (state.isModified ? !vxAcceptText(instance, Accept::toLeave) : !acceptInPlaceDocument(instance)) return;
    checkPinned();
    // The program may have changed the report again.
    if (const std::optional<Item> now = placeAfter(instance, what, changed)) {
        const bool isElsewhere = inPlaceDocument(instance);  // the user goes on writing in the document
        if (!isElsewhere && (*now != currentItem(instance) || what != ReportChange::everything)) onItemLost(instance);
        vxMakeItemCurrent(instance, *now, {.closesDocument = !isElsewhere});
    }
    checkPinned();
}

// Events

bool mayChangeRowFocus(VX_INSTANCE& instance, int from, int to) {
    if (from == to || isNestedChild(instance)) return true;
    const DeferredInput waits(windowOf(instance));
    const TemporaryChange hears(editState(instance).notice, EditState::Notice::running);
    return vxNotifyHost(instance, VX_EVENT_ROW_FOCUS_CHANGING, {from + 1, to + 1}) == 0;
}

void notifyRowFocusChanged(VX_INSTANCE& instance, int from, int to, bool tells) {
    if (isNestedChild(instance)) return;
    if (hasStyle(instance, styleList)) {
        if (from >= 0) selectRow(instance, from, false);
        if (to >= 0) selectRow(instance, to, true);
    }
    repaint(instance, vxRepaintDependents(instance, Change::currentRow));
    for (const int row : {from, to})
        if (const auto area = row >= 0 ? vxRowRect(instance, row) : std::nullopt)
            invalidate(windowOf(instance), area->grownBy(1));
    EditState& state = editState(instance);
    if (!tells || state.tellsRowChanged) return;
    const Operation operation(instance);
    const TemporaryChange telling(state.tellsRowChanged, true);
    // The program may move to another row in each event, so this has to end at some time.
    constexpr int most = 1000;
    for (int row = to, count = 0; count < most; ++count) {
        const TrackedRow told(instance, row);
        vxNotifyHost(instance, VX_EVENT_ROW_FOCUS_CHANGED, {row + 1});
        row = currentRow(instance);  // the program may have chosen another row
        if (row < 0 || (!told.isGone() && told.find() == row)) break;
    }
}

static ItemListener* followedBy = nullptr;
void setItemListener(ItemListener* listener) { followedBy = listener; }
ItemListener& itemListener() {
    static ItemListener nobody;
    return followedBy ? *followedBy : nobody;
}

void notifyItemFocusChanged(VX_INSTANCE& instance) {
    itemListener().currentItemChanged(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    vxNotifyHost(instance, VX_EVENT_ITEM_FOCUS_CHANGED,
                 {currentRow(instance) + 1, objectReference(instance, column), column ? column->column : 0});
}

Text objectReference(VX_INSTANCE& instance, const VX_GOB* object) {
    if (!object) return Text(u"orvex");
    if (!object->name.empty()) return object->name;
    if (const auto* column = as<VX_GOB_COLUMN>(object)) return Text(u"#" + decimalText(column->column));
    return vxMakeUniqueObjectName(instance, const_cast<VX_GOB*>(object));
}

// Repainting

void repaint(VX_INSTANCE& instance, const Repaint& parts) {
    if (instance.richTextView && parts.everything) return viewChanged(instance);
    if (const WindowHandle window = windowOf(instance)) {
        if (parts.everything)
            invalidate(window);
        else
            invalidate(window, parts.area);
    }
}

void repaintItem(VX_INSTANCE& instance, Item item) {
    if (instance.richTextView) return;
    const auto& columns = tabOrder(instance).columns;
    if (!windowOf(instance) || item.stop < 0 || item.stop >= static_cast<int>(columns.size())) return;
    // Keep a reference to the column and not its index. Expressions may run code that changes the order of `columns`,
    // and the index could then belong to another column.
    const VX_GOB_COLUMN& column = *columns[item.stop];
    constexpr int frame = 4;
    for (const Pane pane : {Pane::left, Pane::right})
        if (const auto area = vxItemRect(instance, item.row, column, pane))
            invalidate(windowOf(instance), area->grownBy(frame));
}

// Selected rows

void selectRow(VX_INSTANCE& instance, int row, bool select) {
    const RowSet& rows = *instance.rows.set;
    if (isNestedChild(instance) || row >= rows.count()) return;
    const int first = row == everyRow ? 0 : row, end = row == everyRow ? rows.count() : row + 1;
    for (int i = first; i < end; ++i) {
        const RowId id = rows.rows()[i];
        if (instance.rows.view->isSelected(id) == select) continue;
        instance.rows.view->select(id, select);
        if (!windowOf(instance)) continue;
        if (const auto area = vxRowRect(instance, i)) invalidate(windowOf(instance), area->grownBy(0, 1));
    }
    if (dependsOnSelection(instance)) {
        vxRecalcAllAggregates(instance);
        invalidateReport(instance);
    }
}

namespace {

Status setCurrentField(VX_INSTANCE& instance, int row, int column) {
    if (column < 0 || column > instance.table->columnCount() + 1) return Status::badColumn;
    Item wanted = {row, ensureCurrentItem(instance).stop};
    if (column > 0) {
        const auto& columns = tabOrder(instance).columns;
        const auto found = std::ranges::find_if(columns, [&](const VX_GOB_COLUMN* field) {
            return field->column == column && instance.richTextView->shows(*field);
        });
        if (found == columns.end()) return Status::badColumn;
        wanted.stop = static_cast<int>(found - columns.begin());
    }
    if (wanted != ensureCurrentItem(instance))
        vxMoveEditToItem(instance, wanted);
    else if (editState(instance).isModified)
        vxAcceptText(instance, Accept::soFar);
    return Status::ok;
}

// The field in another row that shows the same column as the current field, or as the one that was current last. If
// there is none, the row as a whole. If rows are side by side, each has fields of its own.
Item sameFieldIn(VX_INSTANCE& instance, int row) {
    const int stop = currentOrLastStop(instance);
    if (stop < 0 || rowsInDetail(instance) == 1) return {row, stop};
    return vxRowColumnToNup(instance, {row, tabOrder(instance).columns[stop]->column}).value_or(Item{row, -1});
}

Status goToCell(VX_INSTANCE& instance, int row, int column) {
    if (isNestedChild(instance) || instance.processing == Processing::crosstab) return Status::noCurrentItem;
    if (row < 0 || row >= instance.rows.set->count()) return Status::badRow;
    // The item that was current before a retrieve may still be suspended. The program moves on from this item, so make
    // it current again first, even during the retrieve.
    resumeItem(instance);
    if (instance.richTextView) return setCurrentField(instance, row, column);
    const Item now = ensureCurrentItem(instance);
    if (column == 0 || tabOrder(instance).stops == 0) {
        if (row != currentRow(instance)) vxMoveEditToItem(instance, sameFieldIn(instance, row));
        return Status::ok;
    }
    const int count = instance.table->columnCount();
    if (column < 0 || column > count + 1) return Status::badColumn;
    const auto item = vxRowColumnToNup(instance, {row, column});
    if (!item || item->stop >= tabOrder(instance).stops) return Status::notEditable;
    // If the item is already current, the user does not leave it. So its text may be incomplete, and the user can go on
    // typing.
    if (*item != now)
        vxMoveEditToItem(instance, *item);
    else if (editState(instance).isModified)
        vxAcceptText(instance, Accept::soFar);
    return Status::ok;
}

}  // namespace

Status vxSetCurrentCell(VX_INSTANCE& instance, int row, int column) {
    const Status status = goToCell(instance, row, column);
    checkPinned();
    if (status == Status::ok) onItemChosenByProgram(instance, currentRow(instance), column > 0);
    return status;
}
