// Connects data entry with the parts of the engine that must not include its headers. They call it through these
// interfaces for the current item, for changes of the rows, and for messages of the window.
#include "engine/data/data.h"
#include "engine/data/delegates.h"
#include "engine/data/groups.h"
#include "engine/data/nest.h"
#include "engine/documents/documents.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/expr/symbols.h"
#include "engine/items/delegates.h"
#include "engine/items/item_text.h"
#include "engine/layout/item_parts.h"
#include "engine/layout/labels.h"
#include "engine/layout/looks.h"
#include "engine/model/evaluation_row.h"
#include "engine/notify/notify.h"
#include "engine/paint/delegates.h"
#include "engine/paint/paint.h"
#include "engine/print/print_job.h"
#include "engine/window/delegates.h"
#include "engine/window/dialogs.h"
#include "engine/window/window.h"
#include "platform/memory/temporary_change.h"

#include <algorithm>

namespace {

struct ExprEditDelegateImpl final : ItemTextDelegate {
    int currentRow(VX_INSTANCE& instance) override { return ::currentRow(instance); }
    Text textInEdit(VX_INSTANCE& instance) override {
        const Text checked = textBeingChecked(instance);
        return checked.given() ? checked : vxGetEditText(instance);
    }
    NumberForm numbersInEdit(VX_INSTANCE& instance) override {
        return textBeingChecked(instance).given() ? editState(instance).numbersChecked : NumberForm::typed;
    }
    void showMistake(VX_INSTANCE& instance, const Text& message) override {
        vxMessageBox(instance, message, MessageName::orvex);
    }
};

struct DataEditDelegateImpl final : DataEditDelegate {
    bool acceptEdit(VX_INSTANCE& instance) override { return vxAcceptText(instance, Accept::soFar); }
    bool acceptBeforeNewRows(VX_INSTANCE& instance) override { return vxAcceptText(instance, Accept::toLeave); }
    // Accepts the typed text before a filter hides rows. Returns false if the text is not valid, so that the rows stay
    // as they are. But if the window is hidden, an invalid text does not prevent the filter.
    bool acceptBeforeFilter(VX_INSTANCE& instance) override {
        const Operation operation(instance);
        EditState& state = editState(instance);
        if (!state.isModified) return acceptInPlaceDocument(instance);
        const WindowHandle window = windowOf(instance);
        const bool isSeen = !window || isVisible(window);
        if (isSeen && !state.hasFocus && userActivity() != UserActivity::nothing) return vxAcceptText(instance);
        // Pretend that the user is typing. Otherwise the user would get a message about an unfinished text when the
        // program filters by itself.
        const bool isUserInItem = std::exchange(state.isUserInItem, true);
        const TemporaryChange isSilent(instance.noUserPrompt, !isSeen || instance.noUserPrompt);
        const bool isTaken = vxAcceptText(instance, Accept::toLeave);
        state.isUserInItem &= isUserInItem;
        return isTaken || !isSeen;
    }
    bool isItemInUse(VX_INSTANCE& instance) override { return ::isItemInUse(instance); }
    bool leaveItem(VX_INSTANCE& instance) override {
        EditState& state = editState(instance);
        if (state.rowsOfItem.lock() != instance.rows.set) {  // query mode shows rows of its own
            const std::shared_ptr<RowSet> rows = state.rowsOfItem.lock();
            if (showsCriteria(instance) && rows && state.isUserInItem && state.row != 0) {
                suspendItem(instance, rows);
                state.suspended->edit = snapshotEdit(instance);
                state.suspended->edit->typed.text = state.text;  // the text that was accepted
            }
            onItemLost(instance);
        }
        invalidateReport(instance);  // removes the frame of the current item, even if the rows stay the same
        clearCurrentItem(instance);
        state.itemToChoose = EditState::ItemToChoose::withEvents;
        return true;
    }
    void chooseItem(VX_INSTANCE& instance) override {
        if (showsCriteria(instance) || editState(instance).itemToChoose == EditState::ItemToChoose::none) return;
        targetOf(instance).scroll.toTop();
        viewChanged(instance);
        ensureCurrentItem(instance);
    }
    bool isSeen(VX_INSTANCE& instance) override {
        return isNestedChild(instance) || (!instance.redrawOff && isVisible(windowOf(instance)));
    }
    RowRange rowsShown(VX_INSTANCE& instance) override {
        if (!instance.richTextView) bringViewUpToDate(instance);  // there may be fewer rows now
        const RowsShown shown = vxComputeVisibleRows(instance);
        if (shown.first < 0) return {};
        return {isBeforePage(instance, shown.last) ? shown.last + 1 : shown.first, shown.last + 1};
    }
    // Whether the row is on a page before the current one. Some pages have no rows, only trailers and the summary. For
    // such a page, vxComputeVisibleRows() returns rows of an earlier page.
    static bool isBeforePage(VX_INSTANCE& instance, int row) {
        if (instance.richTextView || !targetOf(instance).isPaper()) return false;
        RowGeometry& rows = geometryOf(instance);
        const int page = rows.nearestPage(rows.target.scroll.page);
        return page > 0 && rows.lineOf(row).bottom() <= rows.page(page).top;
    }
    bool beginsPart(VX_INSTANCE& instance, int row) override {
        const RowLine line = geometryOf(instance).lineOf(row);
        return line.exists() && line.first == row && line.beginsPage;
    }
    void rowsWillBeRemoved(VX_INSTANCE& instance, RowRange range, ReplacementRow afterwards) override {
        holdFirstRow(instance, range.first, range.end);
        if (range.first == 0 && range.end >= instance.rows.set->count()) onInPlaceDocumentRowsRemoved(instance);
        EditState& state = editState(instance);
        const int now = state.rowBefore = ::currentRow(instance);
        const int left = instance.rows.set->count() - (range.end - range.first);
        if (now < range.first || now >= range.end) return;
        left <= 0 ? suspendItem(instance, instance.rows.set) : onItemLost(instance);
        const auto rows = instance.rows.set->rows();
        state.isModified = false;
        if (left <= 0) return clearCurrentItem(instance);
        const bool isNext =
            range.first == 0 || (afterwards == ReplacementRow::next && range.end < static_cast<int>(rows.size()));
        state.row = rows[isNext ? range.end : range.first - 1];
        state.reloads = true;
    }
    void rowsChanged(VX_INSTANCE& instance) override {
        showHeldRow(instance);
        followRow(instance);
        viewChanged(instance);
        onListRowsChanged(instance);
    }
    void rowsReloaded(VX_INSTANCE& instance) override {
        resumeItem(instance);
        showRowOfForm(instance);
        // If the row of the suspended item has gone, another item can become current when the report is painted.
        if (editState(instance).suspended) invalidateReport(instance);
    }
    void statusChanged(VX_INSTANCE& instance) override { viewChanged(instance); }
    void rowsSaved(VX_INSTANCE& instance) override {
        EditState& state = editState(instance);
        // Esc must not restore a value from before the update.
        if (state.valueBeforeChoice) state.valueBeforeChoice = textOfItem(instance);
    }
    // Notifies the program if the current row has another number now, unless rows are side by side. If the new row is
    // the only one, it becomes current.
    void rowInserted(VX_INSTANCE& instance, int row) override {
        if (instance.rows.set->count() == 1) return void(ensureCurrentItem(instance));
        const int now = ::currentRow(instance);
        if (now > row && rowsInDetail(instance) == 1) rowHasOtherNumber(instance, now - 1, row);
    }
    void rowDeleted(VX_INSTANCE& instance) override {
        const int before = editState(instance).rowBefore, now = ::currentRow(instance);
        if (now != before) rowHasOtherNumber(instance, before, now);
    }
    void itemChanged(VX_INSTANCE& instance, int row, int column, From from) override {
        if (isNestedChild(instance)) viewChanged(instance);
        if (windowOf(instance)) {
            if (instance.detail.heightAutosize || instance.richTextView) viewChanged(instance);
            repaint(instance, vxRepaintDependents(instance, column, row));
        }
        onListRowsChanged(instance);
        refreshInPlaceDocument(instance);
        const VX_GOB_COLUMN* current = currentColumn(instance);
        if (current && current->column == column && ::currentRow(instance) == row) itemIsOther(instance, from);
    }

private:
    // Keeps the current row of a form in view, or the first one if the current one has gone. This happens at once,
    // because the program may ask which rows are visible.
    static void showRowOfForm(VX_INSTANCE& instance) {
        if (!windowOf(instance) || instance.richTextView || targetOf(instance).isPaper()) return;
        RowGeometry& rows = geometryOf(instance);
        if (rows.rowCount() == 0 || rows.pageHeight() >= 2 * rows.heightOf(0)) return;
        const std::optional<int>& paintedRowTop = editState(instance).paintedRowTop;
        const int row = currentItem(instance).row;
        const auto area = row < 0 ? std::nullopt : vxRowRect(instance, row);
        if (row < 0 || (paintedRowTop && (!area || area->top != paintedRowTop)))
            scrollToRow(instance, std::max(0, row));
    }
    // Tells the program that the current row has another number. If the program refuses, the row that now has the old
    // number becomes current.
    static void rowHasOtherNumber(VX_INSTANCE& instance, int before, int asked) {
        // If the program has not been told about this row yet, it does not know the old number.
        if (editState(instance).notice == EditState::Notice::pending) return;
        const bool mayChange = mayChangeRowFocus(instance, before, asked);
        checkPinned();
        const int now = ::currentRow(instance);
        if (!mayChange && before < instance.rows.set->count())
            return vxMakeItemCurrent(instance, {before, currentItem(instance).stop}, {false, false});
        notifyRowFocusChanged(instance, before, now, true);
        checkPinned();
        if (now >= 0) notifyItemFocusChanged(instance);
    }
    static void followRow(VX_INSTANCE& instance) {
        EditState& state = editState(instance);
        const RowSet& rows = *instance.rows.set;
        if (currentItem(instance).row < 0) {
            if (rows.count() > 0 && state.itemToChoose == EditState::ItemToChoose::none)
                state.itemToChoose = EditState::ItemToChoose::withEvents;
            // The row of the suspended item may still be retrieved.
            if (isDatabaseWorking(ownerOfRows(instance))) return;
            resumeItem(instance);
            return showRowOfForm(instance);
        }
        const int position =
            state.row > 0 && state.row <= rows.lastId() ? rows.positionOf(state.row, RowBuffer::primary) : -1;
        if (position < 0) {
            onItemLost(instance);
            clearCurrentItem(instance);
            if (rows.count() > 0) state.itemToChoose = EditState::ItemToChoose::withEvents;
            return showRowOfForm(instance);
        }
        state.hasRowMoved = true;
        const int line = currentColumn(instance) ? rowsBeside(instance, position).first : position;
        if (line != state.item.row) {
            state.calendarDay = calendarDay(instance);
            closeList(instance);  // the list is still at the old position of the item
        }
        state.item.row = line;
        const VX_GOB_COLUMN* column = currentColumn(instance);
        const auto beside = rowsInDetail(instance) > 1 && column
                                ? vxRowColumnToNup(instance, {position, column->column})
                                : std::nullopt;
        if (beside && *beside != state.item) moveBeside(instance, *beside);
        if (!state.reloads) return;
        state.reloads = false;
        vxMakeItemCurrent(instance, state.item, {.asksHost = false, .tellsHost = false});
    }
    // Called if rows are side by side and the current row gets another position in its line. Each position in the line
    // has column objects and tab stops of its own. Makes the item at the new position current, and puts the typed text
    // there.
    static void moveBeside(VX_INSTANCE& instance, Item item) {
        const std::optional<EditSnapshot> kept =
            ::isUserTyping(instance) ? std::optional(snapshotEdit(instance)) : std::nullopt;
        vxMakeItemCurrent(instance, item, {.asksHost = false, .tellsHost = false});
        if (!kept) return;
        if (currentItem(instance) == item)
            restoreEdit(instance, *kept);
        else if (const auto place = vxNupToRowColumn(instance, item))  // the item could not become current
            storeSnapshot(instance, place->row, place->column, *kept);
    }
    // Called when the current item may have another value. Decides whether this value replaces the text in the edit.
    // While the program handles VX_EVENT_ITEM_CHANGED, the typed text stays in the edit, because it is still to be
    // stored.
    static void itemIsOther(VX_INSTANCE& instance, From from) {
        EditState& state = editState(instance);
        if (from == From::elsewhere && buttonDropsText(instance)) return reloadText(instance);
        if (state.tellsItemChanged || (from == From::unknown && state.isModified)) return;
        const Text now = textOfItem(instance);
        // The typed text stays in the edit if the item has already had this value since the user began to type.
        const auto isSame = [&](const Text& text) { return now == text && now.given() == text.given(); };
        if (from == From::unknown && isSame(state.text)) return;
        const bool isKnown = isSame(state.text) || (state.isModified && std::ranges::any_of(state.knownTexts, isSame));
        const bool stays = state.isTypingMeanwhile() || (state.hasStartedTyping && isKnown);
        if (from == From::edit || stays) {
            state.text = now;
            return;
        }
        if (state.hasStartedTyping) {
            onItemLost(instance);
            state.strayTypingAt.itemStillExists = true;
        }
        reloadText(instance);
    }
};

// The area that the focus rectangle surrounds. For check boxes and radio buttons, this is usually the text of the box
// or of the chosen button.
Rect focusOfCurrent(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, const Rect& area) {
    return byStyle(
        currentEdit(instance),
        [&](const CheckBox&) {
            const MarkedText parts = checkBoxParts(instance, column, area);
            return parts.focus.empty() ? parts.mark : parts.focus;
        },
        [&](const RadioButtons&) {
            const CodeTable* codes = codeTableOf(instance, column.column);
            if (!codes) return area;
            std::vector<Text> texts;
            for (const CodeTable::Entry& entry : codes->entries()) texts.push_back(entry.shown);
            const auto buttons = radioButtonParts(instance, column, area, texts);
            const int row = currentRow(instance);
            const Value value = itemValue(instance, row, column.column);
            const CodeTable::Entry* chosen =
                codes->storing(isNull(value) ? Text(nullWord) : vxItemEditText(instance, row, column));
            const std::size_t number = chosen ? static_cast<std::size_t>(chosen - codes->entries().data()) : 0;
            return number < buttons.size() ? buttons[number].focus : area;
        },
        [&](const DropDownEdit&) { return area; }, [&](const TypedEdit&) { return area; });
}

struct PaintEditDelegateImpl final : PaintEditDelegate {
    bool hasFocus(VX_INSTANCE& instance) override { return editState(instance).hasFocus; }
    int currentRow(VX_INSTANCE& instance) override { return ::currentRow(instance); }
    bool isCurrentItem(VX_INSTANCE& instance, const VX_GOB_COLUMN& column, int row) override {
        return currentColumn(instance) == &column && ::currentRow(instance) == row;
    }
    Button stateOf(VX_INSTANCE& instance, const VX_GOB_BUTTON& button, int row) override {
        const EditState& state = editState(instance);
        const bool isPressed =
            state.pressedButton == &button && std::max(0, state.pressedRow->find()) == row && state.looksPressed;
        return {isPressed, isPressed};
    }
    bool isHot(VX_INSTANCE& instance, const VX_GOB& object, int row, int part, Pane pane) override {
        const EditState::Hot& hot = editState(instance).hot;
        return hot.object == &object && (hot.row == row || hot.row < 0) && hot.part == part && hot.pane == pane;
    }
    void drawFocus(VX_INSTANCE& instance, DeviceContext& device, Pane pane) override {
        const EditState& state = editState(instance);
        const VX_GOB_COLUMN* column = currentColumn(instance);
        if (!column || !state.hasFocus || LayoutScale(instance).isPaper()) return;
        const auto* typed = as<TypedEdit>(currentEdit(instance));
        if (typed && !typed->focusRectangle) return;
        if ((pane == Pane::right) != state.isInRightPane) return;
        const auto area = vxItemRect(instance, currentItem(instance).row, *column, pane);
        if (!area) return;
        vxDrawFocusRect(instance, device, focusOfCurrent(instance, *column, *area).grownBy(1));
    }
    bool mayGoOn(VX_INSTANCE& instance) override { return !instance.printing || !instance.printing->isCancelled; }
};

struct ItemsEditDelegateImpl final : ItemsEditDelegate {
    VX_INSTANCE* reportOf(VX_INSTANCE& instance, const VX_GOB_COLUMN& column) override {
        return dropDownReport(instance, column);
    }
};

struct DataListsDelegateImpl final : DataListsDelegate {
    VX_INSTANCE* ownerOf(VX_INSTANCE& list) override { return ownerOfList(list); }
    void retrieve(VX_INSTANCE& owner, ListsToRead which) override { retrieveDropDownReports(owner, which); }
};

struct WindowEditDelegateImpl final : WindowEditDelegate {
    void begin(VX_INSTANCE& instance) override {
        retryMissingLists(instance);
        setPaintDelegate(instance, items);
        if (instance.rows.set->count() > 0)
            vxMakeItemCurrent(instance, {0, 0}, {.asksHost = false, .tellsHost = false});
        else
            // There is no row that could become current. If a row is added later, it becomes current with the usual
            // events.
            editState(instance).itemToChoose = EditState::ItemToChoose::none;
    }
    std::optional<std::intptr_t> handle(VX_INSTANCE& instance, const Message& message) override {
        switch (message.number) {
            case messageSetFocus:
                return gotFocus(instance);
            case messageKillFocus:
                return lostFocus(instance, static_cast<WindowHandle>(message.word));
            case messageCommand:
                return command(instance, message);
            case messageShow:
                if (message.word == 0) closeList(instance);
                return {};
            case messageMove:
                closeList(instance);
                return {};
            case messageActivate:
            case messageMouseActivate:
                if (hasStyle(instance, styleDropDown) || hasStyle(instance, styleNotActivated)) return 3;
                if (message.number == messageActivate && inPlaceDocument(instance))
                    vxNotifyHost(instance, message.word ? VX_EVENT_ACTIVATED : VX_EVENT_DEACTIVATED);
                return {};
            case messageEditColors:
            case messageStaticColors:
                return colours(instance, message);
            default:
                break;
        }
        if (const auto answer = keyMessage(instance, message)) return answer;
        return mouseMessage(instance, message);
    }
    void beforePaint(VX_INSTANCE& instance) override {
        ensureCurrentItem(instance);
        // Finding the pressed row may retrieve rows, which must not happen during painting. So find it now.
        if (const auto& pressed = editState(instance).pressedRow) pressed->find();
        followItem(instance);
        placeEdit(instance);
        moveInPlaceDocument(instance);
    }
    void scrolled(VX_INSTANCE& instance) override {
        EditState& state = editState(instance);
        const auto before = std::exchange(state.paintedRowTop, placeInView(instance));
        if (before != state.paintedRowTop) state.wasScrolledAway = true;
        if (targetOf(instance).scroll.split <= 0) state.isInRightPane = false;
        if (!staysOpen(instance)) closeList(instance);
        updateHover(instance);
    }
    int currentRow(VX_INSTANCE& instance) override { return ::currentRow(instance); }
    void settingsChanged(VX_INSTANCE& instance) override { remakeEditors(instance); }

private:
    static bool isWhole(VX_INSTANCE& instance) {
        const RowsShown shown = vxComputeVisibleRows(instance);
        const int row = currentItem(instance).row;
        return row >= 0 && row >= shown.first && row <= shown.last;
    }
    // The distance from the top of the window to the current row, if the row is at least partly visible.
    static std::optional<int> placeInView(VX_INSTANCE& instance) {
        const int row = currentItem(instance).row;
        const auto area = row < 0 ? std::nullopt : vxRowRect(instance, row);
        if (!area || !(isWhole(instance) || meet(*area, bandArea(instance, instance.detail)))) return {};
        return area->top;
    }
    // Scrolls to the current row if it may have moved and is not completely visible. Otherwise a form would show
    // another row as if that were the current one. A list only scrolls if the row was visible before. A row that is
    // partly visible can stay if its top is still at the same height in the window.
    static void followItem(VX_INSTANCE& instance) {
        EditState& state = editState(instance);
        const bool isOnScreen = !instance.richTextView && !instance.print.preview;
        const bool isWanted = state.paintedRowTop || isLowerThanRow(instance);
        if (std::exchange(state.hasRowMoved, false) && isOnScreen && isWanted && !isWhole(instance)) {
            const auto place = placeInView(instance);
            if (!place || place != state.paintedRowTop) scrollToRow(instance, currentItem(instance).row);
        }
        if (currentItem(instance).row >= 0) state.paintedRowTop = placeInView(instance);
    }
    // Selects the whole text when the user comes back from another report of the window, as if the item had just become
    // current. Does nothing if the program had only moved the focus away for a moment, or if the text can have several
    // lines.
    static void beginAnew(VX_INSTANCE& instance) {
        EditState& state = editState(instance);
        const int left = std::exchange(state.leftReportInStep, 0), step = inputStep();
        if (left == 0 || step == 0 || step == left || breaksLines(instance) || !selectWholeText(instance)) return;
        state.hasStartedTyping = state.isModified;
        state.returnedInStep = step;
    }
    static std::optional<std::intptr_t> gotFocus(VX_INSTANCE& instance) {
        EditState& state = editState(instance);
        invalidateReport(instance);
        if (std::exchange(state.hasFocus, true)) return 0;
        state.opensList = true;
        beginAnew(instance);
        syncOpenDocuments(instance);  // the user may have changed them in other applications
        vxNotifyHost(instance, VX_EVENT_FOCUS_GOT);
        return 0;
    }
    static std::optional<std::intptr_t> lostFocus(VX_INSTANCE& instance, WindowHandle next) {
        EditState& state = editState(instance);
        const WindowHandle control = windowOf(instance);
        if (next == control || (next != 0 && parentOf(next) == control)) return 0;  // the focus stays in this report
        closeList(instance);
        invalidateReport(instance);
        if (!std::exchange(state.hasFocus, false)) return 0;
        vxNotifyHost(instance, VX_EVENT_FOCUS_LOST);
        checkPinned();
        VX_INSTANCE* const now = reportIn(next) ? reportIn(next) : reportIn(parentOf(next));
        if (now && topLevelOf(next) == topLevelOf(control)) {
            state.isUserInItem = false;
            state.strayTypingAt = 0;  // keys that the user presses after coming back are not stray
            state.leftReportInStep = inputStep();
        }
        const bool showsSameItems = now && now->rows.set == instance.rows.set;
        if (showsSameItems) vxAcceptText(instance, Accept::changes);
        return 0;
    }
    // Gives the edit the usual colors of its cell, even in a selected row.
    static std::optional<std::intptr_t> colours(VX_INSTANCE& instance, const Message& message) {
        const VX_GOB_COLUMN* column = currentColumn(instance);
        auto* device = reinterpret_cast<DeviceContext*>(message.word);
        const EditState& state = editState(instance);
        if (!column || !device || !state.editor || state.editor->window != static_cast<WindowHandle>(message.value))
            return {};
        const EvaluationRow scope(instance, ::currentRow(instance));
        const Background background = backgroundOf(instance, column->background);
        const std::uint32_t band = colorOfBand(instance, instance.detail, ::currentRow(instance));
        const bool hasBand = column->band == &instance.detail && !isTransparent(band);
        device->setTextColor(vxColorToRGB(static_cast<std::uint32_t>(numberOf(instance, column->color))));
        device->setBackgroundColor(background.opaque ? background.color
                                   : hasBand         ? vxColorToRGB(band)
                                                     : backgroundColor(instance).value_or(white));
        return 1;
    }
    PaintEditDelegateImpl items;
};

}  // namespace

void connectEditDelegates(VX_INSTANCE& instance) {
    static ExprEditDelegateImpl facts;
    static DataEditDelegateImpl rows;
    static ItemsEditDelegateImpl reports;
    static DataListsDelegateImpl lists;
    static WindowEditDelegateImpl input;
    connectPropsDelegates(instance);
    exprState(instance).edit = &facts;
    instance.data->edit = &rows;
    databaseDelegates(instance).lists = &lists;
    setItemsDelegate(instance, reports);
    windowDelegates(instance).edit = &input;
    editState(instance).itemToChoose = EditState::ItemToChoose::silently;
}
