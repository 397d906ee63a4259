// What the buttons of a report do.
#include "engine/edit/button_actions.h"

#include "engine/data/data.h"
#include "engine/data/database/connection.h"
#include "engine/data/database/update.h"
#include "engine/documents/documents.h"
#include "engine/edit/state.h"
#include "engine/expr/attr_value.h"
#include "engine/messages/messages.h"
#include "engine/model/evaluation_row.h"
#include "engine/notify/host_codes.h"
#include "engine/notify/notify.h"
#include "engine/window/dialogs.h"
#include "platform/db/db.h"
#include "platform/memory/temporary_change.h"

#include <algorithm>

namespace {

FurtherActions furtherActions = nullptr;

bool isInDetail(VX_INSTANCE& instance, const VX_GOB_BUTTON& button) { return button.band == &instance.detail; }

// The current row. If none has been chosen since all rows were retrieved, one becomes current, usually the first.
int chosenRow(VX_INSTANCE& instance) {
    ensureCurrentItem(instance);
    return currentRow(instance);
}

ButtonAction actionOf(VX_INSTANCE& instance, const VX_GOB_BUTTON& button) {
    const EvaluationRow scope(instance, std::max(0, currentRow(instance)));
    return static_cast<ButtonAction>(numberOf(instance, button.action));
}

// Whether the action is not possible yet, because rows are still being retrieved. Otherwise half a list would be saved
// or printed as if it were complete. And if the user asked for query mode, it could not begin yet, and the user would
// type a condition into the first row. If the retrieve was stopped, the rows that are there can be printed and saved to
// a file.
bool lacksRows(VX_INSTANCE& instance, ButtonAction action) {
    using enum ButtonAction;
    const RowsComing rows = areRowsComing(instance);
    if (action == saveAs || action == print) return rows == RowsComing::yes;
    if (action == queryMode || action == querySort) return rows != RowsComing::no;
    if (action != update) return false;
    const std::shared_ptr<Database>& transaction = connectionOf(ownerOfRows(instance)).transaction;
    // The database can also be busy with the rows of another report.
    return rows != RowsComing::no || (transaction && transaction->isComputing());
}

// Called before a button deletes the current row. Scrolls to this row if the user cannot see it, and returns whether
// the view has changed. If it has, the button only shows the row and does not delete it yet.
//
// It is enough if a strip of the current row is visible. There is one exception: the view was scrolled since the user
// clicked an item or a row, and it now begins with another row, with no complete row below. Then more than half of the
// current row has to be visible.
bool bringsIntoView(VX_INSTANCE& instance) {
    const int row = currentRow(instance);
    if (row < 0 || !windowOf(instance) || instance.richTextView || instance.print.preview) return false;
    bringViewUpToDate(instance);
    const RowsShown shown = vxComputeVisibleRows(instance);
    const Rect area = vxRowRect(instance, row).value_or(Rect());
    const int seen = intersection(area, bandArea(instance, instance.detail)).height();
    const bool isOtherWhole = shown.first == shown.last && shown.first != row;
    if (seen > (isOtherWhole && editState(instance).wasScrolledAway ? area.height() / 2 : 0)) return false;
    showRow(instance, row);
    checkPinned();
    return vxComputeVisibleRows(instance) != shown;
}

// Inserts a row before `place`, or at the end. Returns the number of the new row, from 1.
Expected<int> newRow(VX_INSTANCE& instance, const std::optional<TrackedRow>& place) {
    if (tabOrder(instance).columns.empty()) return Status::badColumn;
    if (!vxAcceptText(instance)) return Status::editRefused;
    checkPinned();
    const int row = vxInsertRow(instance, place ? place->find() : atTheEnd);
    checkPinned();
    // Go straight to the first field. Otherwise the user would be in the same column as in the previous row. If this
    // column needs a value, the user could not leave it to fill in the first fields.
    const auto first = vxRowColumnToNup(instance, {row, tabOrder(instance).columns[0]->column});
    vxMakeItemCurrent(instance, first.value_or(Item{row, 0}));
    checkPinned();
    showCurrentItem(instance);
    return row + 1;
}

// Whether there is something to save. This includes documents that the user has changed, in the report or in other
// applications.
bool hasChanges(VX_INSTANCE& instance) {
    if (!acceptInPlaceDocument(instance)) return true;
    syncOpenDocuments(instance);
    checkPinned();
    const RowSet& rows = *ownerOfRows(instance).rows.set;
    return rows.count(RowBuffer::deleted) > 0 || modifiedRows(rows) > 0;
}

Expected<int> sendChanges(VX_INSTANCE& instance) {
    if (instance.queryMode) return 0;
    // A report without fields can still have changes: the user may have drawn a signature, or the program may have
    // deleted rows.
    if (tabOrder(instance).columns.empty() && !hasChanges(instance)) return Status::badColumn;
    if (instance.table->updateTable.empty() && !instance.table->updateMethod) {
        vxMessageBox(instance, vxFormatMessage(MessageName::cannotUpdate));
        return 0;
    }
    if (!vxAcceptText(instance))
        return Status::editRefused;  // nothing is sent: the item keeps the typed text, and the database its rows
    checkPinned();
    return updateAndCommit(instance) == Status::ok ? Expected(1) : Status::failed;
}

Expected<int> carryOut(VX_INSTANCE& instance, const VX_GOB_BUTTON& button, ButtonAction action, const TrackedRow& own) {
    using enum ButtonAction;
    switch (action) {
        case retrieveAll:
        case retrieve:
            return retrieveByAction(instance, {.isWatched = action == retrieveAll});
        case cancelRetrieve:
            vxCancelDBRequest(instance);
            endWork(instance, false);
            return 0;
        case nextPage:
        case previousPage:
            vxNavigate(instance, action == nextPage ? Navigation::nextPage : Navigation::previousPage);
            return vxComputeVisibleRows(instance).first + 1;
        case firstRow:
        case lastRow:
            // These numbers stand for whichever row is first or last after the typed text was accepted.
            vxNavigate(instance, Navigation::row,
                       action == firstRow ? std::numeric_limits<int>::min() : std::numeric_limits<int>::max());
            return vxComputeVisibleRows(instance).first + 1;
        case deleteRow: {
            if (tabOrder(instance).columns.empty()) return Status::badColumn;
            if (!isInDetail(instance, button)) {
                vxDeleteRow(instance, chosenRow(instance));
                return 0;
            }
            const bool isDeleted = !own.isGone() && vxDeleteRow(instance, own.find());
            return isDeleted ? Expected(1) : Status::badRow;
        }
        case appendRow:
            return newRow(instance, {});
        case insertRow:
            return newRow(instance, isInDetail(instance, button) ? own : TrackedRow(instance, chosenRow(instance)));
        case update:
            return sendChanges(instance);
        default:
            return furtherActions ? furtherActions(instance, action).value_or(0) : 0;
    }
}

}  // namespace

bool deletesRow(VX_INSTANCE& instance, const VX_GOB_BUTTON& button) {
    return actionOf(instance, button) == ButtonAction::deleteRow;
}

bool deletesUnread(VX_INSTANCE& instance, const VX_GOB_BUTTON& button, const TrackedRow& row) {
    const auto& deleted = editState(instance).deleted;
    if (!deleted || messageTime() - deleted->at > doubleClickTime || !deletesRow(instance, button)) return false;
    return deleted->next.find() == (isInDetail(instance, button) ? row.find() : currentRow(instance));
}

void closeListForButton(VX_INSTANCE& instance) {
    VX_INSTANCE* const report = reportWithFocus();
    if (!report || !isListOpen(*report) || ownerOfList(instance)) return;
    const Operation operation(*report);
    toggleList(*report);
}

void endWork(VX_INSTANCE& instance, bool isGood) {
    const std::shared_ptr<Database> transaction = connectionOf(instance).transaction;
    if (!transaction) return;
    try {
        isGood ? transaction->commitOrRollBack() : transaction->rollBack();
    } catch (const DatabaseError& error) { vxMessageBox(instance, Text(error.text())); }
}

Status updateAndCommit(VX_INSTANCE& instance) {
    const Status status = vxUpdateData(instance, {.commits = true});
    checkPinned();
    if (status != Status::ok) endWork(instance, false);
    return status;
}

Expected<int> retrieveByAction(VX_INSTANCE& instance, const RetrieveOptions& options) {
    if (instance.queryMode) return 0;
    const Expected<int> rows = vxRetrieveRows(instance, options);
    checkPinned();
    if (rows && *rows > 0) endWork(instance, true);
    return rows;
}

void vxButtonAction(VX_INSTANCE& instance, VX_GOB_BUTTON& button, int row) {
    if (!button.enabled) return;
    const Operation operation(instance);
    const ButtonAction action = actionOf(instance, button);
    using enum ButtonAction;
    const bool isOfProgram = action == ButtonAction();
    if (lacksRows(instance, action)) return vxMessageBox(instance, vxFormatMessage(MessageName::rowsAreComing));
    const bool deletesCurrent = action == deleteRow && !isInDetail(instance, button);
    if (deletesCurrent && !tabOrder(instance).columns.empty() && bringsIntoView(instance)) return;
    const TemporaryChange works(editState(instance).worksForButton,
                                isOfProgram || action == retrieveAll || action == retrieve);
    const Text reference = objectReference(instance, &button);
    const bool isHeard = !button.suppressEvents;
    const TrackedRow own(instance, row);
    if (isHeard) {
        // The program may ask the user for confirmation, and all rows may be retrieved again meanwhile. The button is
        // still meant for the current row, so pretend that the user is working in this row. Then it becomes current
        // again.
        const TemporaryChange isMeant(editState(instance).isUserInItem, true);
        if (vxNotifyHost(instance, VX_EVENT_BUTTON_CLICKING, {row + 1, reference}) != 0) return;
    }
    const Expected<int> result = carryOut(instance, button, action, own);
    checkPinned();
    if (isHeard) vxNotifyHost(instance, VX_EVENT_BUTTON_CLICKED, {row + 1, toHost<int>(result), reference});
    checkPinned();
    if (action != deleteRow) return;
    const int next = isInDetail(instance, button) ? own.find() : currentRow(instance);
    editState(instance).deleted = {tickCount(), TrackedRow(instance, next)};
}

void carryOutFurtherActions(FurtherActions actions) { furtherActions = actions; }
