// Which item is current, and how another one becomes it.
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
#include "platform/memory/meanwhile.h"
#include "platform/values/number_text.h"

#include <algorithm>
#include <span>

namespace {

bool variesByRow(const VX_GOB_COLUMN& column) {
    return std::ranges::any_of(std::initializer_list<const Attr*>{&column.width, &column.protect, &column.visible},
                               [](const Attr* value) { return *value && (*value)->tree; });
}

// Fields of a text are in the same row. Nobody types in those outside the tab order, but they can be current.
Item itemInText(VX_INSTANCE& instance, Item wanted) {
    const TabOrder order = tabOrder(instance);  // expressions may call the host, who changes it
    const int count = instance.rows.set->count();
    if (count == 0) return {};
    wanted.row = std::clamp(wanted.row, 0, count - 1);
    if (wanted.stop >= order.stops) return wanted;
    for (; wanted.stop >= 0 && wanted.stop < order.stops; ++wanted.stop)
        if (canBeEdited(instance, *order.columns[wanted.stop], wanted.row)) return wanted;
    return {wanted.row, -1};
}

// From the item wanted to the right and down. A line in which nothing can be edited decides for all that are like it.
Item nearestItem(VX_INSTANCE& instance, Item wanted) {
    if (instance.richTextView) return itemInText(instance, wanted);
    const TabOrder order = tabOrder(instance);  // expressions may call the host, who changes it
    RowGeometry& rows = geometryOf(instance);
    const int count = rows.rowCount();
    if (count == 0) return {};
    wanted.row = std::clamp(wanted.row, 0, count - 1);
    if (wanted.stop < 0) return wanted;
    wanted.row = rowsBeside(instance, wanted.row).first;
    if (order.stops == 0) return {wanted.row, -1};
    if (wanted.stop >= static_cast<int>(order.columns.size())) return {wanted.row, -1};
    if (wanted.stop >= order.stops) return wanted;  // outside the tab order: as given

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
    return {wanted.row, -1};
}

int rowOf(VX_INSTANCE& instance, Item item) {
    const auto place = vxNupToRowColumn(instance, item);
    return place ? place->row : item.row;
}

void setItem(VX_INSTANCE& instance, Item item) {
    EditState& state = editState(instance);
    const auto& columns = tabOrder(instance).columns;
    if (item.stop >= static_cast<int>(columns.size())) item.stop = -1;  // gone since the item was chosen
    state.item = item;
    if (item.stop >= 0) state.column = columns[item.stop];
    const RowSet& rows = *instance.rows.set;
    const int row = currentRow(instance);
    state.row = row >= 0 && row < rows.count() ? rows.rows()[row] : 0;
    state.rowsOfItem = instance.rows.set;
    if (state.left && !showsCriteria(instance)) {  // she, or the program, has gone elsewhere
        const bool isTyping = state.wasEntered && state.left->edit && !state.left->isHerDoing;
        if (isTyping && isDeletedInList(instance, *state.left)) state.lostTextAt = tickCount();
        state.left.reset();
    }
    state.choice = EditState::Choice::made;
    state.opensList = true;
    state.leftInStep = 0;
    state.lostTextAt.isItemThere = false;
    state.calendarDay.reset();
}

}  // namespace

Text textOfItem(VX_INSTANCE& instance) {
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column) return {};
    const int row = currentRow(instance);
    const Value value = itemValue(instance, row, column->column);
    if (isNull(value)) return {};
    // A mask shows the whole year, which the usual text of a date does not have.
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

// Who is typing stays there, and who works in a row in that, as long as it can be seen at all.
bool holdsItem(VX_INSTANCE& instance) {
    const int row = itemNow(instance).row;
    return isBeingTyped(instance) && row >= 0 && isRowShown(instance, row);
}

// From a row that has lost its height. Nothing: the current one is seen, or none.
std::optional<Item> nextRowSeen(VX_INSTANCE& instance) {
    const Item now = itemNow(instance);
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

// Where the item goes when the report changed; nothing when it stays.
std::optional<Item> placeAfter(VX_INSTANCE& instance, UnderItem what, const VX_GOB_COLUMN* changed) {
    if (what == UnderItem::everything) {
        if (holdsItem(instance)) return {};
        return placedDocument(instance) ? itemNow(instance) : Item{0, 0};  // who writes a document is in its row
    }
    if (what == UnderItem::heights) return nextRowSeen(instance);
    const TabOrder& order = tabOrder(instance);
    const Item now = itemNow(instance), firstInRow = {std::max(0, now.row), order.stops > 0 ? 0 : -1};
    const VX_GOB_COLUMN* column = currentColumn(instance);
    if (!column && instance.richTextView && isHers(instance)) return {};  // she writes the text around the fields
    if (!column && editState(instance).hasLeftItems && stopOrLast(instance) >= 0) return {};  // she clicked the row
    if (!column) {                                                                            // keys had nowhere to go
        if (what == UnderItem::tabOrder) return order.stops > 0 ? std::optional(firstInRow) : std::nullopt;
        const auto stops = std::span(order.columns).first(order.stops);
        const int row = isHers(instance) ? std::max(0, now.row) : 0;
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
    if (editor && editor->window && !markWhole(instance)) selectInEdit(editor->window, {0, 0});
}

void loadItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    const VX_GOB_COLUMN* column = currentColumn(instance);
    Editor* const editor = column ? editorFor(instance, *column) : nullptr;
    // A button of the edit that the mouse still holds steps through the value that it was pressed for.
    if (state.editor && state.editor->window && captureWindow() == state.editor->window) releaseCapture();
    if (editor != state.editor || !column) hideEdit(instance);
    state.editor = editor;
    state.typedText() = {};
    reloadText(instance);
    state.beingChecked = Text();
    if (!editor || !editor->window) return;
    const AnyEditStyle& edit = currentEdit(instance);
    // What is there may be as long as it is: nobody counted the whole year that a short date gets here.
    const int limit = commonOf(edit).limit, length = static_cast<int>(windowText(editor->window).size());
    setEditLimit(editor->window, limit > 0 ? std::max(limit, length) : limit);
    markFromStart(instance);
}

// In a text that is the same she goes on where she was.
bool selectAsBefore(VX_INSTANCE& instance, const KeptEdit& before) {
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

// The program has heard of the row, and may have filled the item or the list that it chooses from. What she types takes
// the place of that, too.
void loadFilled(VX_INSTANCE& instance, const KeptEdit& before) {
    const EditState& state = editState(instance);
    if (state.isModified || state.hasBegun) return;
    reloadText(instance);
    if (!selectAsBefore(instance, before)) markFromStart(instance);
}

}  // namespace

bool markWhole(VX_INSTANCE& instance) {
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

// Where she was before all rows were read again. Nothing: it is gone.
std::optional<Item> itemToComeBackTo(VX_INSTANCE& instance) {
    const LeftItem left = *editState(instance).left;  // rows may come, and with them events
    const RowId row = left.row.fetchedIn(instance);
    const int position = row ? instance.rows.set->positionOf(row, RowBuffer::primary) : -1;
    if (position < 0) return {};
    // Of rows that stand side by side each has columns of its own.
    const auto beside = left.number > 0 && rowsInDetail(instance) > 1
                            ? vxRowColumnToNup(instance, {position, left.number})
                            : std::nullopt;
    if (beside) return beside;
    const auto& columns = tabOrder(instance).columns;
    const auto found = std::ranges::find(columns, left.column);
    if (found == columns.end()) return Item{position, -1};
    return Item{rowsBeside(instance, position).first, static_cast<int>(found - columns.begin())};
}

// With the text that she was typing, unless somebody else has stored another one.
void goOnThere(VX_INSTANCE& instance, const LeftItem& left) {
    EditState& state = editState(instance);
    const RowId row = left.row.in(*instance.rows.set);
    const VX_GOB_COLUMN* const column = currentColumn(instance);
    const bool isThere = state.row == row && (column ? column->column : 0) == left.number;
    state.wasEntered = isThere && left.isHers;
    state.hasMoved = isThere;
    state.isDone = isThere && left.isDone;
    if (isThere) {
        state.lostTextAt = left.lostTextAt;
        state.calendarDay = left.calendarDay;
    }
    if (isThere && left.chosen) {  // the next arrow would choose from another entry
        if (state.tellsItemChanged || textOfItem(instance) == *left.chosen)  // it is still to be stored, or was
            state.chosenFrom = left.chosenFrom;
        else
            state.lostTextAt = {tickCount(), false, true};
    }
    if (isThere && left.seen) selectAsBefore(instance, *left.seen);
    if (!left.edit) return;
    const int position = row ? instance.rows.set->positionOf(row, RowBuffer::primary) : -1;
    const RowSet& rows = *instance.rows.set;
    const bool isSame =
        position >= 0 && isSameValue(rows.valueBefore(row, left.number), left.before, rows.type(left.number));
    if (isThere && isSame) {
        const std::optional<Text> chosenFrom = state.chosenFrom;
        putBack(instance, *left.edit);
        state.chosenFrom = chosenFrom;
        if (!left.row.isOf(*instance.rows.set)) state.textsBefore = {textOfItem(instance)};
        return;
    }
    state.lostTextAt = {tickCount(), false, isThere};
    if (isSame) storeKept(instance, position, left.number, *left.edit);  // as when it goes meanwhile
}

// Where a program reads the rows when it hears of one, nobody has gone anywhere in the other reports that show them.
bool isHeardElsewhere(VX_INSTANCE& instance) {
    return std::ranges::any_of(instance.rows.set->shownBy, [&](VX_INSTANCE* shows) {
        const EditState& state = editState(*shows);
        return shows != &instance && (state.tellsRowChanged || state.news == EditState::News::isHeard);
    });
}

// The program hears of the item only now: it may set a flag for the time in which it reads the rows.
void tellItem(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    state.news = EditState::News::none;
    const Meanwhile hears(state.news, EditState::News::isHeard);
    const MeantItem hers(instance, itemNow(instance));
    const KeptEdit before = keepEdit(instance);
    const bool isInTheMiddle = state.hasBegun;
    const bool mayChange = mayChangeRow(instance, -1, currentRow(instance));
    checkPinned();
    if (!mayChange) {
        vxAcceptText(instance, Accept::soFar);
        checkPinned();
        return noItemIsCurrent(instance);
    }
    if (currentRow(instance) < 0) return;  // the program has taken the rows away
    rowHasChanged(instance, -1, currentRow(instance), true);
    checkPinned();
    loadFilled(instance, hers.isCurrent() ? before : KeptEdit());
    if (currentColumn(instance)) itemHasChanged(instance);
    checkPinned();
    if (isInTheMiddle && !hers.isCurrent()) state.lostTextAt = tickCount();  // the program has taken her elsewhere
}

}  // namespace

void comeBack(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    if (state.choice == EditState::Choice::made || !state.left || showsCriteria(instance)) return;
    const auto item = itemToComeBackTo(instance);
    checkPinned();
    if (!item || !state.left) return;
    const LeftItem left = std::move(*state.left);
    state.left.reset();
    const bool isNews =
        state.choice == EditState::Choice::told && state.news == EditState::News::none && !isHeardElsewhere(instance);
    vxMakeItemCurrent(instance, *item, {.asksHost = false, .tellsHost = false});
    checkPinned();
    if (isNews) state.news = EditState::News::waits;
    goOnThere(instance, left);
    invalidateReport(instance);  // what was painted meanwhile need not show her row
}

Item itemOrFirst(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    using enum EditState::Choice;
    const bool hasRows = !showsCriteria(instance) && instance.rows.set->count() > 0;
    const bool isAway = state.choice != made && state.left && hasRows;
    if ((isAway || state.news == EditState::News::waits) && isDatabaseWorking(ownerOfRows(instance)))
        return itemNow(instance);  // her row may still come
    if (isAway) comeBack(instance);
    if (state.news == EditState::News::waits) tellItem(instance);
    if (const auto choice = std::exchange(state.choice, made); choice != made) {
        if (hasRows && state.left && isMeantForIt(instance, *state.left))
            state.lostTextAt = {tickCount(), state.left->isDone && !state.left->edit};
        const int first = tabOrder(instance).stops > 0 ? 0 : -1;  // others are current only when somebody wants them
        vxMakeItemCurrent(instance, {std::exchange(state.rowToChoose, 0), first},
                          {.asksHost = choice == told, .tellsHost = choice == told});
    }
    return itemNow(instance);
}

Item itemNow(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    int& place = state.item.stop;
    if (place < 0) return state.item;
    const auto& columns = tabOrder(instance).columns;
    const auto at = [&](int number) { return number < static_cast<int>(columns.size()) ? columns[number] : nullptr; };
    if (at(place) == state.column) return state.item;
    const auto found = std::ranges::find(columns, state.column);
    if (found != columns.end()) place = static_cast<int>(found - columns.begin());
    state.column = at(place);  // another one stands where it was
    if (!state.column) place = -1;
    return state.item;
}

const VX_GOB_COLUMN* currentColumn(VX_INSTANCE& instance) {
    return itemNow(instance).stop < 0 ? nullptr : editState(instance).column;
}

int stopOrLast(VX_INSTANCE& instance) {
    // Who writes a letter goes on in its text.
    if (const int stop = itemNow(instance).stop; stop >= 0 || instance.richTextView) return stop;
    const TabOrder& order = tabOrder(instance);
    const auto stops = std::span(order.columns).first(order.stops);
    const auto last = std::ranges::find(stops, editState(instance).column);
    return last == stops.end() ? -1 : static_cast<int>(last - stops.begin());
}

int currentRow(VX_INSTANCE& instance) {
    const Item item = itemNow(instance);
    if (item.row < 0) return -1;
    const VX_GOB_COLUMN* column = currentColumn(instance);
    return column ? rowShownBy(instance, *column, item.row) : item.row;
}

void vxMakeItemCurrent(VX_INSTANCE& instance, Item wanted, MoveItem how) {
    if (!instance.table) return;
    EditState& state = editState(instance);
    const Item before = itemNow(instance);
    const int oldRow = currentRow(instance);
    const MeantRow left(instance, oldRow);
    if (!staysOpen(instance)) closeList(instance);
    const auto nearest = [&] {
        return isLabelReport(instance) && wanted.row >= 0 ? Item{wanted.row, -1} : nearestItem(instance, wanted);
    };
    Item target = nearest();
    // The rows were read again, and the program hears of the one where she goes, not of both.
    const bool isNews = how.asksHost && state.news == EditState::News::waits;
    if (isNews) state.news = EditState::News::none;
    if (how.asksHost) {  // also about rows side by side
        // What was typed there is handed over.
        state.hasBegun = false;
        const MeantItem meant(instance, wanted);
        const bool mayChange = mayChangeRow(instance, isNews ? -1 : oldRow, rowOf(instance, target));
        checkPinned();
        wanted = meant.find();
        target = mayChange ? nearest() : itemNow(instance);  // rows and columns may have gone meanwhile
    }

    // Another row may have come to the place of the one that is left.
    const bool isOtherRow = isNews || left.isGone() || rowOf(instance, target) != left.find();
    const bool isOther = isOtherRow || target.stop != before.stop;
    // The first item, or hers after the rows were read again, is nothing that somebody goes to.
    if (how.isGoing && isOther && before.row >= 0 && !leavePlacedDocument(instance)) return;
    repaintItem(instance, before);
    setItem(instance, target);
    loadItem(instance);  // before anybody hears of it, or the text that was typed would count as typed here
    const int newRow = currentRow(instance);
    if (isOther) repaint(instance, vxRepaintDependents(instance, Change::currentItem));
    if (isOtherRow) {
        const KeptEdit loaded = keepEdit(instance);
        rowHasChanged(instance, left.isGone() ? -1 : left.find(), newRow, how.asksHost);
        loadFilled(instance, loaded);
    }
    if (instance.richTextView) instance.richTextView->itemIsCurrent();
    repaintItem(instance, state.item);
    if (isOther && how.tellsHost && target.stop >= 0) itemHasChanged(instance);
    const WindowHandle window = windowOf(instance);
    const WindowHandle focus = window ? focusWindow() : 0;  // else it may be another thread's
    if (focus && (focus == window || parentOf(focus) == window))
        invalidate(window, Region(Rect{0, 0, 1, 1}));  // the edit is placed then
}

bool isTypedElsewhere(VX_INSTANCE& instance, const MeantItem& item) {
    const EditState& state = editState(instance);
    return state.isModified && state.hasBegun && !item.isCurrent();
}

bool acceptToGo(VX_INSTANCE& instance) {
    const MeantItem left(instance, itemNow(instance));
    if (!vxAcceptText(instance, Accept::toLeave)) return false;
    checkPinned();
    const bool isAccepted = !isTypedElsewhere(instance, left) || vxAcceptText(instance, Accept::toLeave);
    checkPinned();
    return isAccepted;
}

bool vxMoveEditToItem(VX_INSTANCE& instance, Item wanted, MoveItem how) {
    const MeantItem meant(instance, wanted);
    if (!acceptToGo(instance)) return false;
    vxMakeItemCurrent(instance, meant.find(), how);
    return true;
}

void noItemIsCurrent(VX_INSTANCE& instance) {
    EditState& state = editState(instance);
    hideEdit(instance);
    state.item = {};
    state.rowToChoose = 0;
    state.row = 0;
    state.editor = nullptr;
    state.typedText() = {};
}

void reportHasChanged(VX_INSTANCE& instance, UnderItem what, const VX_GOB_COLUMN* changed) {
    if (!instance.table || instance.rows.set->count() == 0) return;
    EditState& state = editState(instance);
    if (state.choice != EditState::Choice::made) return;  // the first item will be current
    if (what == UnderItem::everything && state.news == EditState::News::waits) return;  // she has just come back there
    const std::optional<Item> place = placeAfter(instance, what, changed);
    if (!place) return;
    const Operation operation(instance);
    if (state.isModified ? !vxAcceptText(instance, Accept::toLeave) : !acceptPlacedDocument(instance)) return;
    checkPinned();
    // The host may have changed the report again.
    if (const std::optional<Item> now = placeAfter(instance, what, changed)) {
        const bool isElsewhere = placedDocument(instance);  // where she writes on
        if (!isElsewhere && (*now != itemNow(instance) || what != UnderItem::everything)) itemIsLost(instance);
        vxMakeItemCurrent(instance, *now, {.isGoing = !isElsewhere});
    }
    checkPinned();
}

// What the host hears

bool mayChangeRow(VX_INSTANCE& instance, int from, int to) {
    if (from == to || isNestedChild(instance)) return true;
    const InputWaits waits(windowOf(instance));
    const Meanwhile hears(editState(instance).news, EditState::News::isHeard);
    return vxNotifyHost(instance, VX_EVENT_ROW_FOCUS_CHANGING, {from + 1, to + 1}) == 0;
}

void rowHasChanged(VX_INSTANCE& instance, int from, int to, bool tells) {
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
    const Meanwhile telling(state.tellsRowChanged, true);
    constexpr int most = 1000;  // where the program goes on by itself each time
    for (int row = to, count = 0; count < most; ++count) {
        const MeantRow told(instance, row);
        vxNotifyHost(instance, VX_EVENT_ROW_FOCUS_CHANGED, {row + 1});
        row = currentRow(instance);  // people go on while the program works
        if (row < 0 || (!told.isGone() && told.find() == row)) break;
    }
}

static ItemFollower* followedBy = nullptr;
void followItems(ItemFollower* follower) { followedBy = follower; }
ItemFollower& itemFollower() {
    static ItemFollower nobody;
    return followedBy ? *followedBy : nobody;
}

void itemHasChanged(VX_INSTANCE& instance) {
    itemFollower().isCurrent(instance);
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

// Painting again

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
    const VX_GOB_COLUMN& column = *columns[item.stop];  // its expressions may call the host, who changes the order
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
    Item wanted = {row, itemOrFirst(instance).stop};
    if (column > 0) {
        const auto& columns = tabOrder(instance).columns;
        const auto found = std::ranges::find_if(columns, [&](const VX_GOB_COLUMN* field) {
            return field->column == column && instance.richTextView->shows(*field);
        });
        if (found == columns.end()) return Status::badColumn;
        wanted.stop = static_cast<int>(found - columns.begin());
    }
    if (wanted != itemOrFirst(instance))
        vxMoveEditToItem(instance, wanted);
    else if (editState(instance).isModified)
        vxAcceptText(instance, Accept::soFar);
    return Status::ok;
}

Status goToCell(VX_INSTANCE& instance, int row, int column) {
    if (isNestedChild(instance) || instance.processing == Processing::crosstab) return Status::noCurrentItem;
    if (row < 0 || row >= instance.rows.set->count()) return Status::badRow;
    comeBack(instance);  // also where the program goes on before the database is done
    if (instance.richTextView) return setCurrentField(instance, row, column);
    const Item now = itemOrFirst(instance);
    if (column == 0 || tabOrder(instance).stops == 0) {
        const Item there = {rowsBeside(instance, row).first, stopOrLast(instance)};
        if (row != currentRow(instance)) vxMoveEditToItem(instance, there);
        return Status::ok;
    }
    const int count = instance.table->columnCount();
    if (column < 0 || column > count + 1) return Status::badColumn;
    const auto item = vxRowColumnToNup(instance, {row, column});
    if (!item || item->stop >= tabOrder(instance).stops) return Status::notEditable;
    // Whoever is there already leaves nothing, so nothing has to be complete, and goes on with her text.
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
    if (status == Status::ok) goesOnWhereLed(instance);
    return status;
}
