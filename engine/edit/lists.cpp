// Lists of drop-down columns: texts, or the rows of another report.
#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/update.h"
#include "engine/data/nest.h"
#include "engine/data/report_library.h"
#include "engine/edit/list_control.h"
#include "engine/edit/list_window.h"
#include "engine/edit/state.h"
#include "engine/layout/item_parts.h"
#include "engine/model/rich_text.h"
#include "engine/notify/notify.h"
#include "engine/window/delegates.h"
#include "platform/text/unicode.h"

#include <algorithm>

namespace {

WindowHandle listOf(VX_INSTANCE& instance) {
    const Editor* editor = editState(instance).editor;
    return editor && isWindow(editor->list) ? editor->list : 0;
}

// Repaints the item and its edit. The edit can look different while the list is open.
void listHasChanged(VX_INSTANCE& instance) {
    repaintItem(instance, currentItem(instance));
    if (const Editor* editor = editState(instance).editor) invalidate(editor->window);
}

// currentItem().row, and the top of this row in the window if it is visible.
std::pair<int, std::optional<int>> placeOfRow(VX_INSTANCE& instance) {
    const int row = currentItem(instance).row;
    const auto area = vxRowRect(instance, row);
    checkPinned();
    return {row, area ? std::optional(area->top) : std::nullopt};
}

// Accepts a chosen value. This may move the row out of view, for example into another group. Then the view follows the
// row, and an open list stays open, because the user expects the next Enter to close it. If the list were closed, Enter
// would go to another row.
template <class... Chosen>
bool acceptChoice(VX_INSTANCE& instance, const Chosen&... text) {
    const RowId row = editState(instance).row;
    const auto before = placeOfRow(instance);
    const bool isOpen = isListOpen(instance), isAccepted = vxAcceptText(instance, text...);
    checkPinned();
    const auto now = placeOfRow(instance);
    if (now.first >= 0 && now != before && editState(instance).row == row) {
        // The row has moved in the window. This can happen without a new row number, for example if there is now a
        // group header above the row.
        viewChanged(instance);
        showRow(instance, now.first);
        if (isOpen) showWindow(listOf(instance), true, false);
        checkPinned();
    }
    return isAccepted;
}

// Chooses an entry and accepts it at once. Enters the stored value of the entry and not its text, because other entries
// may show the same text. Returns false if there is no such entry, or if the value was refused.
bool take(VX_INSTANCE& instance, ListControl& list, int entry) {
    EditState& state = editState(instance);
    if (!state.editor || !state.editor->window || entry >= list.count()) return false;
    if (!state.valueBeforeChoice) state.valueBeforeChoice = textOfItem(instance);
    typeIntoEdit(instance, list.stored(entry));
    list.choose(entry);
    if (allowsTyping(instance)) selectInEdit(state.editor->window, {0, -1});
    return acceptChoice(instance);
}

// Whether there are rows, even if a filter hides them all.
bool hasRows(const RowSet& rows) { return rows.count() > 0 || rows.count(RowBuffer::filtered) > 0; }

// Gives the new list of a column the transaction of the previous list. If the previous list shared the rows of another
// report, the new one shares them, too.
//
// Otherwise, if the program has put rows into the previous list, the new list gets these rows and the filter. But it
// keeps a filter or rows of its own, and gets no rows if its columns are different.
void takeOver(VX_INSTANCE& list, VX_INSTANCE& before) {
    Operation operation(list);
    operation.pin(before);
    connectionOf(list).transaction = connectionOf(before).transaction;
    if (VX_INSTANCE& owner = ownerOfRows(before); &owner != &before) {
        (void)vxShareDataStart(owner, list);
        return;
    }
    if (hasRetrieved(before) || !before.table->storedRows.empty()) return;
    if (const Attr& filter = before.table->filter; filter && !list.table->filter) vxSetFilterExpr(list, filter->source);
    if (list.rows.set->count() > 0) return;
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered, RowBuffer::deleted}) {
        const int count = before.rows.set->count(buffer);
        if (count == 0) continue;
        if (vxRowsMoveCopy(before, {{0, count}, buffer}, list, 0, buffer) != Status::ok) return;  // the columns differ
        checkPinned();
    }
    vxResetUpdateFlags(list);
}

}  // namespace

VX_INSTANCE* ownerOfList(VX_INSTANCE& list) { return findInstance(editState(list).listOf); }

bool isListCalled(VX_INSTANCE& list, const Text& name) {
    for (VX_INSTANCE* level = &list; level; level = ownerOfList(*level))
        if (lowerCase(editState(*level).listName) == lowerCase(name)) return true;
    return false;
}

bool hasList(VX_INSTANCE& instance) { return as<DropDownEdit>(currentEdit(instance)); }

bool allowsTyping(VX_INSTANCE& instance) {
    const auto* list = as<DropDownEdit>(currentEdit(instance));
    return list && list->allowEdit;
}

// The report that lists the choices of a column, or null. Such a report can have columns with lists of their own. But
// none of these can be the same list again, because it would contain itself.
VX_INSTANCE* dropDownReport(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const auto* style = as<DropDownOrvex>(column.edit);
    if (!style || style->name.empty()) return nullptr;
    EditState::DropDownReport& known = editState(instance).dropDowns[&column];
    if (known.name == style->name) return findInstance(known.report);
    const InstanceHandle handleBefore = std::exchange(known, {0, style->name}).report;
    VX_INSTANCE* const opened =
        isListCalled(instance, style->name) ? nullptr : openReport(instance, style->name, ReportUse::list);
    VX_INSTANCE* const before = findInstance(handleBefore);
    if (opened) {
        editState(instance).dropDowns[&column].report = opened->handle;
        editState(*opened).listOf = instance.handle;
        editState(*opened).listName = style->name;
        if (before) takeOver(*opened, *before);
    }
    if (before) destroyInstance(*before);
    return opened;
}

void retryMissingLists(VX_INSTANCE& instance) {
    std::erase_if(editState(instance).dropDowns, [](const auto& known) { return !findInstance(known.second.report); });
}

WindowHandle makeList(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) {
    const WindowHandle control = windowOf(instance);
    return byStyle(
        currentEdit(instance), [](const MarkEdit&) { return WindowHandle(); },
        [](const TypedEdit&) { return WindowHandle(); },
        [&](const DropDownList& style) {
            std::uint32_t bits = column.rightToLeft ? std::uint32_t{listRightToLeft} : 0;
            if (style.sorted) bits |= listSorted;
            if (style.showList) bits |= listStaysShown;
            const WindowHandle list = makeListWindow(control, bits);
            currentList(instance, list)->fill();
            return list;
        },
        [&](const DropDownOrvex& style) {
            VX_INSTANCE* report = dropDownReport(instance, column);
            if (!report) return WindowHandle();
            std::uint32_t bits = stylePopup | styleBorder | styleDropDown | styleScrollsAtOnce;
            if (style.showList) bits |= styleStaysShown;
            if (style.vScrollBar) bits |= styleVerticalScroll;
            if (style.hScrollBar) bits |= styleHorizontalScroll;
            if (style.hSplitScroll) bits |= styleSplits;
            if (const WindowHandle window = windowOf(*report)) {
                changeStyle(*report, bits);
                return window;
            }
            return createReportWindow(*report, {.style = bits, .area = {0, 0, 200, 100}, .parent = control});
        });
}

bool isListOpen(VX_INSTANCE& instance) { return isVisible(listOf(instance)); }

bool staysOpen(VX_INSTANCE& instance) {
    const auto* list = currentColumn(instance) ? as<DropDownEdit>(currentEdit(instance)) : nullptr;
    return list && list->showList;
}

bool isChoosing(VX_INSTANCE& instance) {
    const Editor* editor = editState(instance).editor;
    return editor && !staysOpen(instance) && (isListOpen(instance) || calendarOf(editor->window));
}

void toggleList(VX_INSTANCE& instance) {
    if (!staysOpen(instance)) isListOpen(instance) ? closeList(instance) : openList(instance);
}

bool turnWheelOfList(VX_INSTANCE& instance, const Message& message) {
    if (!isListOpen(instance)) return false;
    sendMessage(listOf(instance), message.number, message.word, message.value);
    return true;
}

void placeList(VX_INSTANCE& instance) {
    const auto list = currentList(instance);
    if (!list) return;
    const auto area = vxItemEditRect(instance, currentItem(instance),
                                     editState(instance).isInRightPane ? Pane::right : Pane::left, true);
    if (!area) return;
    const Point corner = toScreen(windowOf(instance), {area->left, area->top});
    const auto [height, percentWidth] = list->extent();
    const ListWidth width = {percentWidth, currentColumn(instance)->rightToLeft};
    const Rect item = rectAt(corner, area->size());
    moveWindow(listOf(instance), vxPlaceDropDownList(item, height, width, screenAt(corner)));
}

void openList(VX_INSTANCE& instance) {
    if (!currentList(instance) || instance.readOnly || instance.print.preview) return;
    if (vxNotifyHost(instance, VX_EVENT_DROP_DOWN) != 0) return;
    ensureCurrentItem(instance);  // the rows may have been retrieved again
    checkPinned();
    const auto list = currentList(instance);  // the program may have chosen another item
    if (!list) return;
    editState(instance).valueBeforeChoice.reset();
    list->fill();
    placeList(instance);
    showTextInList(instance, windowText(editState(instance).editor->window));
    showWindow(listOf(instance), true, false);
    checkPinned();
    listHasChanged(instance);
}

// Restores the value from before the choice. Arrow keys have accepted each entry that they passed. So Esc accepts the
// previous value in the same way, and the program gets the same events as for a choice.
void revertListChoice(VX_INSTANCE& instance) {
    const std::optional<Text> before = std::exchange(editState(instance).valueBeforeChoice, {});
    if (!before || !currentColumn(instance) || !hasList(instance) || textOfItem(instance) == *before) return;
    editState(instance).isAssigned = true;  // the text is a value, not what the user typed
    acceptChoice(instance, *before);
}

std::optional<VX_DATETIME> calendarDay(VX_INSTANCE& instance) {
    const EditState& state = editState(instance);
    const auto day = state.editor ? dayInCalendar(state.editor->window) : std::nullopt;
    return day ? day : state.calendarDay;
}

void closeList(VX_INSTANCE& instance) {
    if (const Editor* editor = editState(instance).editor) closeCalendar(editor->window);
    const WindowHandle list = listOf(instance);
    if (!list || !isVisible(list)) return;
    showWindow(list, false, false);
    listHasChanged(instance);
}

// Selects the entry with this text. If there is none, as for an unfinished word, selects no entry, but scrolls to the
// first one that begins with it.
void showTextInList(VX_INSTANCE& instance, std::u16string_view text) {
    const auto list = currentList(instance);
    if (!list) return;
    const int found = list->find(text, vxGetEditText(instance));
    list->choose(found);
    if (const int alike = found < 0 && !text.empty() ? list->findPrefix(text, -1) : -1; alike >= 0) list->show(alike);
}

// Selects the entry of the current item again. The selection is lost when the rows of the list are retrieved again.
void reselectEntry(VX_INSTANCE& instance) {
    const auto list = currentList(instance);
    if (list && list->chosen() < 0) showTextInList(instance, windowText(editState(instance).editor->window));
}

bool moveInList(VX_INSTANCE& instance, int key) {
    reselectEntry(instance);
    checkPinned();
    const auto list = currentList(instance);
    if (!list) return false;
    if (instance.readOnly) return true;
    const int step = stepInList(key, list->linesShown()), chosen = list->chosen();
    const MoreRows more = step == wholeList ? MoreRows::all : MoreRows::thatWindowShows;
    while (step > 0 && chosen + step >= list->count() && list->bringMore(more)) checkPinned();
    if (list->count() == 0) return true;
    const bool begins = chosen < 0 && std::abs(step) != wholeList;
    const int entry = begins ? std::max(0, list->findPrefix(windowText(editState(instance).editor->window), -1))
                             : std::clamp(chosen + step, 0, list->count() - 1);
    if (entry != chosen) take(instance, *list, entry);
    return true;
}

void readWholeList(VX_INSTANCE& instance) {
    const auto list = currentList(instance);
    while (list && list->bringMore(MoreRows::all)) checkPinned();
}

// Finds the next entry that begins with the word. If an entry consists of this word alone, it is preferred: the word
// "5" finds the entry "5", even if "50" comes first.
static int findWord(const ListControl& list, std::u16string_view word, int behind) {
    const int first = list.findPrefix(word, behind);
    for (int entry = first; entry >= 0;) {
        if (list.shown(entry).size() == word.size()) return entry;
        entry = list.findPrefix(word, entry);
        if (entry == first) break;
    }
    return first;
}

bool chooseByPrefix(VX_INSTANCE& instance, std::u16string_view typed, bool isAgain) {
    if (instance.readOnly) return false;
    readWholeList(instance);
    checkPinned();
    const auto list = currentList(instance);
    if (!list) return false;
    list->fill();
    const int behind = std::max(-1, list->chosen() - (typed.size() > 1 ? 1 : 0));
    const int found = isAgain ? list->findPrefix(typed, behind) : findWord(*list, typed, behind);
    if (found >= 0) take(instance, *list, found);
    return found >= 0;
}

bool takeFromList(VX_INSTANCE& instance, int entry) {
    const auto list = isListOpen(instance) && !instance.readOnly ? currentList(instance) : nullptr;
    return list && entry < list->count() && take(instance, *list, entry);
}

void onListItemChosen(VX_INSTANCE& instance, WindowHandle window) {
    if (!currentColumn(instance) || window != listOf(instance)) return;
    listHasChanged(instance);  // the click has usually closed the list, even if there was nothing to choose
    const auto list = currentList(instance);
    if (list && list->chosen() >= 0) take(instance, *list, list->chosen());
}

namespace {

// The connection of the report that has the rows. If the report has none, the connection of the outermost report around
// it.
const ReportConnection& connectionFor(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const ReportConnection& own = connectionOf(owner);
    return isConnectable(own) ? own : connectionOf(outermost(owner));
}

}  // namespace

void retrieveDropDownReports(VX_INSTANCE& instance, ListsToRead which) {
    if (!isConnectable(connectionFor(instance))) return;
    std::vector<const VX_GOB_COLUMN*> columns;
    forEachObjectAndField(instance, [&](VX_GOB& object) {
        const auto* column = as<VX_GOB_COLUMN>(&object);
        const auto* style = column ? as<DropDownOrvex>(column->edit) : nullptr;
        if (style && style->autoRetrieve) columns.push_back(column);
    });
    for (const VX_GOB_COLUMN* column : columns) {
        VX_INSTANCE* report = dropDownReport(instance, *column);
        if (!report || hasRows(*report->rows.set) || !report->data->sharedRows.expired()) continue;
        const bool wasRead = std::exchange(editState(instance).dropDowns[column].isRead, true);
        if (wasRead && which == ListsToRead::unread) continue;
        ReportConnection& connection = connectionOf(*report);
        const ReportConnection& lent = connectionFor(instance);
        connection.transaction = lent.transaction;
        if (!connection.transaction) connection.parameters = lent.parameters;
        const GivenArguments none;
        const InstanceHandle read = report->handle;
        vxRetrieveRows(*report, {.arguments = &none, .isWatched = false});
        checkPinned();
        if (VX_INSTANCE* const kept = findInstance(read)) connectionOf(*kept).transaction.reset();
    }
}

void onListRowsChanged(VX_INSTANCE& list) {
    VX_INSTANCE* const owner = ownerOfList(list);
    if (!owner) return;
    viewChanged(*owner);  // rows show texts of the list, and their heights can depend on these texts
    onListRowsChanged(*owner);
}

void EditState::close() {
    for (const auto& [column, list] : std::exchange(dropDowns, {}))
        if (VX_INSTANCE* instance = findInstance(list.report)) destroyInstance(*instance);
}
