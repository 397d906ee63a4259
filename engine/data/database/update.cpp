/*
 * Saves the changed rows of a report in its database and settles their marks afterwards.
 * vxUpdateData() checks that the report can be saved, update() lets the program cancel and opens
 * the connection, and sendChanges() performs one UpdateRun, whose errors arrive as return values.
 * After success the marks are cleared at once or, with `keepsMarks`, wait until
 * vxResetUpdateFlags() is called. If the transaction is rolled back in between, onWorkEnded()
 * gives up the waiting rows.
 */
#include "engine/data/database/update.h"

#include "engine/data/changes/exchange.h"
#include "engine/data/data.h"
#include "engine/data/database/hidden_values.h"
#include "engine/data/database/update_run.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/messages/messages.h"
#include "engine/notify/notify.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <optional>
#include <utility>

namespace {

bool canUpdate(const VX_TABLE& table) {
    return !table.updateTable.empty() || table.deleteMethod || table.insertMethod || table.updateMethod;
}

// Returns the report that gets an event about the update: the parent of a nested report if it wants this event,
// otherwise the report itself.
VX_INSTANCE& updateHeardBy(VX_INSTANCE& owner, VX_EVENT event) {
    return isNestedChild(owner) && hostWants(*owner.nest->parent, event) ? *owner.nest->parent : owner;
}
// Unlike updateHeardBy(), this does not ask whether the parent wants the event. Statements and
// failures of a nested report go to its parent in any case.
VX_INSTANCE& statementsHeardBy(VX_INSTANCE& owner) { return isNestedChild(owner) ? *owner.nest->parent : owner; }

// `run` is empty if the constructor of UpdateRun threw. Then there is no row or statement to name,
// and the message says that no changes were made.
void tellUpdateFailed(VX_INSTANCE& owner, const std::optional<UpdateRun>& run, const DatabaseError& error) {
    RetrieveState& state = *owner.retrieval;
    const BufferRow place = run ? run->place() : BufferRow();
    const Text statement = run ? HiddenValues(owner, place).without(run->statement()) : Text();
    // Stored before tellFailure() notifies the program, so that they already describe the failed
    // row at that time.
    state.updateRow = place.row;
    state.updateBuffer = place.buffer;
    const MessageName message = !run || run->isTakenBack() ? MessageName::noChangesMade : MessageName::someChangesStay;
    tellFailure(owner, statementsHeardBy(owner),
                {error.code(), vxFormatMessage(message, {error.text(), statement}), statement, place});
    state.error = {};
}

void tellCommitFailed(VX_INSTANCE& owner, const DatabaseError& error) {
    tellFailure(owner, statementsHeardBy(owner),
                {error.code(), vxFormatMessage(MessageName::transactionError, {error.text()}), {}, {}});
    owner.retrieval->error = {};
}

// Sends the changes. If that fails, returns the reason.
std::optional<DatabaseError> send(std::optional<UpdateRun>& run, VX_INSTANCE& owner,
                                  const std::shared_ptr<Database>& database, const UpdateOptions& options) {
    try {
        // If the constructor throws, `run` stays empty. The handler below and tellUpdateFailed()
        // rely on this to tell whether there is a current row.
        run.emplace(owner, statementsHeardBy(owner), database);
        run->send(options.keepsMarks);
        return {};
    } catch (const DatabaseError& failure) {
        // Hidden values are removed before the error goes any further, because both the database
        // object and the message to the user get this copy.
        const DatabaseError error = run ? HiddenValues(owner, run->place()).without(failure) : failure;
        // The engine may have found the error itself. Then `database` does not know of it yet.
        if (error.code() != 0) database->noteFailure(error);
        return error;
    } catch (const RowsUnreadable& error) { return DatabaseError(foundByEngine, fromUtf8(error.what())); }
}

std::optional<DatabaseError> commit(Database& database) {
    try {
        database.commitOrRollBack();
        return {};
    } catch (const DatabaseError& error) { return error; }
}

void onWorkEnded(std::shared_ptr<SentRows> sent, WorkEnd end) {
    RowSet& rows = sent->rows();
    const std::uint64_t before = rows.valueChanges();
    if (end == WorkEnd::commit) {
        sent->onCommitted();
    } else {
        // `sent` still owns the object here, so the rows can let go of it in the next line.
        // Without RowSet::sent, a later vxResetUpdateFlags() takes its other branch and treats all
        // rows alike.
        sent->onRolledBack();
        rows.sent.reset();
        noteRefusedRows(rows);
    }
    sent.reset();  // now, because the notifications below may destroy the rows
    if (rows.valueChanges() == before || rows.shownBy.empty()) return;
    VX_INSTANCE& owner = *rows.shownBy.front();
    const DataRows data(owner);
    tellRowsChanged(owner);
    refreshEdits(owner);
}

// Keeps the rows that an update with `keepsMarks` has sent. They still count as changed until vxResetUpdateFlags()
// marks them as stored. If the transaction is rolled back instead, the next update sends them again.
void keepMarks(const std::shared_ptr<SentRows>& sent, Database& database, bool isCommitted) {
    if (!sent->wait()) return;
    if (isCommitted) return sent->onCommitted();
    // The callback holds only a weak_ptr, so it does not keep the sent rows alive until the
    // transaction ends. If they are gone by then, lock() returns null and nothing happens.
    database.whenWorkEnds([waiting = std::weak_ptr(sent)](WorkEnd end) {
        recover(0, [&] {
            if (auto sent = waiting.lock()) onWorkEnded(std::move(sent), end);
            return 0;
        });
    });
}

bool sendChanges(VX_INSTANCE& owner, const std::shared_ptr<Database>& database, const UpdateOptions& options,
                 UpdateRun::Counts& counts) {
    // A connection other than the assigned transaction belongs to this update, so it is always
    // committed here. In the program's transaction, that happens only with `commits`.
    const bool isOwnConnection = database != owner.retrieval->transaction;
    std::optional<UpdateRun> run;
    if (const auto error = send(run, owner, database, options)) {
        if (isOwnConnection) database->disconnect();  // now, because notifying the program can take long
        tellUpdateFailed(owner, run, *error);
        if (run) run->rows()->failed();
        return false;
    }
    if (const auto error = isOwnConnection || options.commits ? commit(*database) : std::nullopt) {
        if (isOwnConnection) database->disconnect();
        tellCommitFailed(owner, *error);
        run->rows()->failed();
        return false;
    }
    // Reached only after sending and any commit have succeeded. If three rows were inserted but
    // the commit failed, the caller's counts keep their initial values.
    counts = run->counts();
    if (options.keepsMarks)
        keepMarks(run->rows(), *database, isOwnConnection || options.commits);
    else
        run->rows()->markStored();
    return true;
}

struct Sent {
    Status status = Status::failed;
    // Set once the database is open. Without it, vxUpdateData() sends no end event, for example
    // after the program has cancelled.
    bool hasBegun = false;
    UpdateRun::Counts counts;
};

// Throws RowsBusy if the report has deleted rows that it cannot discard now. An update without `keepsMarks` calls this
// first, because it is too late to refuse when the database has deleted the rows.
void deletedRowsMustBeFree(const RowSet& rows) {
    if (rows.count(RowBuffer::deleted) > 0) rows.throwIfBusy();
}

Sent update(VX_INSTANCE& owner, const UpdateOptions& options) {
    const DatabaseWork work(owner);
    // Forget earlier failures of this report, so that the user is told if this update fails.
    std::erase(retrieveState(failureReceiver(owner)).reportedFailures, owner.handle);
    if (!work || (options.acceptsEdits && !acceptEdits(owner))) return {};
    owner.retrieval->documents->bringBack(owner);
    checkPinned();
    // Any answer but 0 cancels. The connection is requested only afterwards, so a cancelled update
    // does not open one.
    if (vxNotifyHost(updateHeardBy(owner, VX_EVENT_UPDATE_START), VX_EVENT_UPDATE_START) != 0)
        return {Status::cancelled};
    const std::shared_ptr<Database> database = vxDbOpenRequest(owner);
    if (!database) return {};
    Sent sent{.hasBegun = true};
    if (sendChanges(owner, database, options, sent.counts)) sent.status = Status::ok;
    return sent;
}

// Rows in the deleted buffer are discarded, and their marks are read before that. In the other
// buffers, every row loses its originals, but a new row that is not modified stays new.
void forgetAllChanges(RowSet& rows) {
    for (const RowId row : rows.rows(RowBuffer::deleted))
        if (rows.marks(row).updated) noteDeletedRow(rows, row);
    if (const int deleted = rows.count(RowBuffer::deleted)) discardRows(rows, RowBuffer::deleted, {0, deleted});
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered}) {
        for (const RowId row : rows.rows(buffer)) {
            RowMarks marks = rows.marks(row);
            rows.dropOriginals(row);
            if (!marks.modified) continue;
            marks.isNew = marks.modified = false;
            rows.setMarks(row, marks);
        }
    }
}

}  // namespace

Status vxUpdateData(VX_INSTANCE& instance, const UpdateOptions& options) {
    return recover(Status::failed, [&] {
        VX_INSTANCE& owner = ownerOfRows(instance);
        Operation operation(owner);
        const DataRows data(owner);
        // The parent may get the start and end events, so it is pinned together with the report.
        if (isNestedChild(owner)) operation.pin(*owner.nest->parent);
        if (!canUpdate(*owner.table)) {
            refuse(owner, vxFormatMessage(MessageName::cannotUpdate));
            return Status::failed;
        }
        // With `keepsMarks` the deleted rows stay for now, and vxResetUpdateFlags() makes this
        // check instead.
        if (!options.keepsMarks) deletedRowsMustBeFree(*owner.rows.set);
        const auto [status, hasBegun, counts] = update(owner, options);
        if (status != Status::ok) noteRefusedRows(*owner.rows.set);
        if (!hasBegun) return status;
        if (status == Status::ok)
            tellWindows(owner, [](DataEditDelegate& window, VX_INSTANCE& shows) { window.rowsSaved(shows); });
        // Also done after a failure, if the update had begun. The end event follows in that case,
        // too, so a start event that was not answered with a cancellation has no end event only if
        // the database could not be opened.
        tellRowsChanged(owner);
        refreshEdits(owner);
        checkPinned();
        vxNotifyHost(updateHeardBy(owner, VX_EVENT_UPDATE_END), VX_EVENT_UPDATE_END,
                     {counts.inserted, counts.updated, counts.deleted});
        return status;
    });
}

void vxResetUpdateFlags(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    RowSet& rows = *owner.rows.set;
    // Checked before any mark changes, so the rows are as before if this throws.
    deletedRowsMustBeFree(rows);
    const std::uint64_t before = rows.valueChanges();
    // The local copy keeps the object alive during markStored(), even if the rows let go of it
    // meanwhile.
    if (const std::shared_ptr<SentRows> sent = rows.sent)
        sent->markStored();
    else
        forgetAllChanges(rows);
    if (rows.valueChanges() == before) return tellStatusChanged(owner);
    tellRowsChanged(owner);
    refreshEdits(owner);
}
