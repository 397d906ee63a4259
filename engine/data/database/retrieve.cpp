#include "engine/data/database/retrieve.h"

#include "engine/data/data.h"
#include "engine/data/database/result.h"
#include "engine/data/database/select.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/large_object_columns.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/aggregates.h"
#include "engine/expr/node.h"
#include "engine/messages/messages.h"
#include "engine/model/column_types.h"
#include "engine/model/names.h"
#include "engine/notify/notify.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace {

constexpr int noLimit = std::numeric_limits<int>::max();

void tellRetrieveEnded(VX_INSTANCE& owner) {
    owner.retrieval->owesEndEvent = owner.retrieval->areRowsComing = false;
    if (isNestedChild(owner)) return;
    const RowSet& rows = *owner.rows.set;
    vxNotifyHost(owner, VX_EVENT_RETRIEVE_END, {rows.count() + rows.count(RowBuffer::filtered)});
}

void tellSelectFailed(VX_INSTANCE& owner, const DatabaseError& error, const Text& statement) {
    tellFailure(owner, failureReceiver(owner),
                {error.code(), vxFormatMessage(MessageName::selectError, {error.text()}), statement, {}});
}

// Fetching

struct FetchOptions {
    int limit = noLimit;
    bool isWatched = false, dispatchesMessages = false;
};

// In a watched retrieve, lets the window and the program react to the rows that have just arrived. Returns false if the
// retrieve has to stop.
bool mayGoOn(VX_INSTANCE& owner, const FetchOptions& options) {
    const RetrieveState& state = *owner.retrieval;
    if (!options.isWatched) return !state.isCancelled;
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    // The rows of a crosstab are computed from those of its source.
    const VX_INSTANCE* const source = state.open->source;
    const int arrived = source ? source->rows.set->count() : rows->count();
    const bool goesOn = state.open->turns.take([&] {
        tellRowsChanged(owner);
        checkPinned();
        return !options.dispatchesMessages || state.window->dispatchMessages(owner);
    });
    checkPinned();
    if (!goesOn) return false;
    if (state.isCancelled || vxNotifyHost(owner, VX_EVENT_RETRIEVE_ROW, {arrived}) != 0) return false;
    return !state.isCancelled && owner.rows.set == rows;  // the program may have replaced the rows
}

void fetchLargeObjects(VX_INSTANCE& owner, Database& database, int rowCount) {
    LargeObjectColumns columns(owner, database);
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    for (int row = rows->count() - rowCount; row < rows->count(); ++row) columns.fetch(rows->rows()[row]);
}

// Rows that were painted while the database was busy still lack their nested reports. Makes the windows lay out these
// rows again, which also retrieves the nested reports.
void letChildrenCome(VX_INSTANCE& owner) {
    for (VX_INSTANCE* const shows : owner.rows.set->shownBy) {
        if (!shows->retrieval || !std::exchange(shows->retrieval->owesChildren, false)) continue;
        RoomState<NestedRows>& children = shows->rows.view->children;
        ++(children ? *children : children.make()).changes;
    }
}

// Fetches rows. Returns true if there may be more, and false if there are no more or the retrieve was stopped. If the
// program gets an event for each row, they are fetched one by one.
bool vxFetchRows(VX_INSTANCE& owner, const FetchOptions& options) {
    OpenRetrieve& open = *owner.retrieval->open;
    // A handle, because the source is destroyed if the program changes the select or loads stored rows.
    const InstanceHandle source = open.source ? open.source->handle : 0;
    RowBlock block;
    for (int fetched = 0; fetched < options.limit; fetched += block.rowCount()) {
        const bool isHeard = options.isWatched && hostWants(owner, VX_EVENT_RETRIEVE_ROW);
        const bool hasMore = open.request.fetch(block, isHeard ? 1 : options.limit - fetched);
        letChildrenCome(owner);
        if (!hasMore) return false;
        (open.source ? *open.source : owner).rows.set->append(block, open.columns);
        if (!open.source) fetchLargeObjects(owner, *open.database, block.rowCount());
        if (!mayGoOn(owner, options) || (source && !findInstance(source))) return false;
    }
    return true;
}

bool hasAggregates(VX_INSTANCE& instance) {
    const auto isUsed = [](const AggregateEntry* entry) { return entry != nullptr; };
    for (int range = objectRows; range < static_cast<int>(instance.groups.size()); ++range)
        if (std::ranges::any_of(aggregatesOf(instance, range), isUsed)) return true;
    return false;
}

// How many rows are fetched at once: as many as fit into the window, if the definition asks for that and nothing
// depends on all rows. Otherwise, and without a window, all rows.
int vxRowsToFillWindow(VX_INSTANCE& owner) {
    const VX_TABLE& table = *owner.table;
    const bool looksAtAll = !table.retrieveAsNeeded || showsCriteria(owner) ||
                            owner.processing == Processing::crosstab || table.filter || !table.sort.keys.empty() ||
                            isNestedChild(owner) ||
                            std::ranges::any_of(owner.rows.set->shownBy, [](VX_INSTANCE* shows) {
                                return shows->hasGraphs || shows->hasReports || hasAggregates(*shows);
                            });
    const int fitting = looksAtAll ? 0 : owner.retrieval->window->rowsThatFit(owner);
    return fitting > 0 ? fitting : noLimit;
}

// Fetches the rows that are needed now. If there may be more rows, they are pending afterwards. If there are no more,
// or if it was stopped, the retrieve has ended.
void fetchWhatIsWanted(VX_INSTANCE& owner, const FetchOptions& options) {
    RetrieveState& state = *owner.retrieval;
    // If we have opened the connection, we must also commit.
    const std::shared_ptr<Database> own = state.transaction ? nullptr : state.open->database;
    if (vxFetchRows(owner, options)) {
        // Don't dispatch window messages from now on, because the other rows may be fetched while the window is
        // painted.
        state.open->request.setWaitCallback({});
        state.isPending = true;
        if (state.open->request.pause()) state.window->scheduleReadAhead(owner);
    } else {
        state.open.reset();
        if (own && !state.isCancelled) own->commitOrRollBack();
    }
}

// Sending the statement

bool isUnknown(const ResultColumn& column) { return column.type == DatabaseType::unknown; }

// Returns the request, ready to fetch rows. Null if its columns do not match those of the report.
std::unique_ptr<OpenRetrieve> openStatement(VX_INSTANCE& owner, const std::shared_ptr<Database>& database,
                                            const SqlStatement& statement, bool dispatchesMessages) {
    auto open = std::make_unique<OpenRetrieve>(database, DatabaseRequest(*database), Text(statement.text));
    const bool isProcedure = owner.table->dataSource == VX_TABLE::DataSource::procedure;
    if (isProcedure)
        vxExecProcedureNumbered(open->request, statement);
    else
        open->request.prepare(statement.text);
    if (dispatchesMessages)
        open->request.setWaitCallback([&owner, &turns = open->turns] {
            const RetrieveState& state = *owner.retrieval;
            return turns.take([&] { return state.window->dispatchMessages(owner); }) && !state.isCancelled;
        });
    std::vector<ResultColumn> described = open->request.describe();
    // For a crosstab, the types of the columns must be known. If the database does not know them, only the rows can
    // show them.
    const bool isExecuted = isProcedure || (vxGetCrosstabDef(owner) && std::ranges::any_of(described, isUnknown));
    if (isExecuted && !isProcedure) {
        open->request.execute(statement.values);
        described = open->request.describe();
    }
    open->source = owner.retrieval->crosstab->sourceFor(owner, described);
    const std::optional<MatchedColumns> matched =
        matchColumns(open->source ? *open->source->table : *owner.table, described);
    if (!matched) return nullptr;
    open->columns = matched->columns;
    open->request.bindResults(matched->bindings);
    if (!isExecuted) open->request.execute(statement.values);
    return open;
}

bool runSelect(VX_INSTANCE& owner, const std::shared_ptr<Database>& database, const SqlStatement& statement,
               bool isWatched) {
    RetrieveState& state = *owner.retrieval;
    retrieveLists(owner, ListsToRead::empty);
    if (state.isCancelled || statement.text.empty()) return true;
    const bool dispatchesMessages = isWatched && !showsCriteria(owner);
    state.open = openStatement(owner, database, statement, dispatchesMessages);
    checkPinned();
    if (!state.open) {
        tellFailure(owner, failureReceiver(owner),
                    {0, vxFormatMessage(MessageName::columnsDoNotMatch), Text(statement.text), {}});
        return false;
    }
    fetchWhatIsWanted(owner, {vxRowsToFillWindow(owner), isWatched, dispatchesMessages});
    return true;
}

bool vxRetrieveFromDatabase(VX_INSTANCE& owner, bool isWatched) {
    vxRetrieveEnd(owner);
    RetrieveState& state = *owner.retrieval;
    state.areRowsComing = true;
    state.owesEndEvent = isWatched;
    const std::shared_ptr<Database> database = vxDbOpenRequest(owner);
    if (!database || state.isCancelled) return false;
    if (owner.table->dataSource == VX_TABLE::DataSource::unbound) return makeTheOneRow(owner), true;

    std::optional<SqlStatement> statement;
    try {
        statement = vxBuildRetrieveSQL(owner, *database);
        if (!statement) {
            tellFailure(owner, failureReceiver(owner), {0, vxFormatMessage(MessageName::badSelectArguments), {}, {}});
            return false;
        }
        if (!isNestedChild(owner) &&
            previewStatement(owner, *statement, RequestKind::retrieve, StatementKind::select) != 0)
            return true;
        return runSelect(owner, database, *statement, isWatched);
    } catch (const DatabaseError& error) {
        state.open.reset();
        tellSelectFailed(owner, error, statement ? Text(statement->text) : Text());
        return false;
    }
}

// The whole operation

bool askForArguments(VX_INSTANCE& owner) {
    if (owner.table->arguments.empty()) return true;
    const std::optional<GivenArguments> given = owner.retrieval->window->askArguments(owner);
    checkPinned();
    if (!given && owner.suppressesMessages()) refuse(owner, vxFormatMessage(MessageName::badSelectArguments));
    return given && vxSetRetrieveArgs(owner, *given);
}

bool askForCriteria(VX_INSTANCE& owner) {
    const VX_TABLE& table = *owner.table;
    if (table.dataSource != VX_TABLE::DataSource::select || isNestedChild(owner)) return true;
    if (owner.data->query) owner.data->query->added = nullptr;
    if (std::ranges::none_of(table.columns, &VX_COLUMN_DESC::hasCriteriaDialog)) return true;
    const bool goesOn = owner.retrieval->window->askCriteria(owner);
    checkPinned();
    return goesOn;
}

Expected<int> askHostAndRetrieve(VX_INSTANCE& owner, const RetrieveOptions& options) {
    if (options.arguments && !vxSetRetrieveArgs(owner, *options.arguments)) return Status::failed;

    owner.retrieval->reportedFailures.clear();
    const int answer = isNestedChild(owner) ? 0 : vxNotifyHost(owner, VX_EVENT_RETRIEVE_START);
    if (answer == 1) return Status::cancelled;
    if ((!options.arguments && !askForArguments(owner)) || !askForCriteria(owner)) {
        tellRetrieveEnded(owner);
        return Status::failed;
    }
    if (answer == 0) vxResetRows(owner);

    const bool hasRetrieved = vxRetrieveFromDatabase(owner, options.isWatched);
    owner.retrieval->hasRetrieved = hasRetrieved;
    const bool isComplete = hasRetrieved && owner.retrieval->crosstab->makeCells(owner);
    checkPinned();
    arrangeRows(owner);
    if (!showsCriteria(owner)) owner.retrieval->window->showFirstRow(owner);
    checkPinned();
    // The user may have changed documents in other applications while the rows were retrieved. Store these documents in
    // the new rows.
    owner.retrieval->documents->bringBack(owner);
    checkPinned();
    if (!owner.retrieval->isPending) tellRetrieveEnded(owner);
    return isComplete ? Expected(owner.rows.set->count()) : Status::failed;
}

Expected<int> retrieveWhenFree(VX_INSTANCE& owner, const RetrieveOptions& options) {
    const DatabaseWork work(owner);
    if (!work || owner.table->dataSource == VX_TABLE::DataSource::none) return Status::failed;
    owner.rows.set->throwIfBusy();
    if (owner.queryMode && !owner.data->edit->acceptEdit(owner)) return Status::failed;
    checkPinned();
    const DataRows data(owner);
    return askHostAndRetrieve(owner, options);
}

}  // namespace

Expected<int> vxRetrieveRows(VX_INSTANCE& instance, const RetrieveOptions& options) {
    return recover(Expected<int>(Status::failed), [&] {
        VX_INSTANCE& owner = ownerOfRows(instance);
        const Operation operation(owner);
        const Expected<int> rows = retrieveWhenFree(owner, options);
        checkPinned();
        tellWindows(owner, [](DataEditDelegate& window, VX_INSTANCE& shows) { window.rowsReloaded(shows); });
        return rows;
    });
}

bool vxRetrieveMore(VX_INSTANCE& instance, MoreRows wanted) {
    return recover(false, [&] {
        VX_INSTANCE& owner = ownerOfRows(instance);
        RetrieveState& state = retrieveState(owner);
        if (!state.isPending || state.open->database->isComputing()) return false;
        // Fails before anything has changed, so that the other rows can still be fetched later.
        owner.rows.set->throwIfBusy();
        const DatabaseWork work(owner);
        if (!work) return false;
        const DataRows data(owner);

        // Rows that are being fetched do not count as pending. Otherwise the program could give them up in an event.
        state.isPending = false;
        state.areRowsComing = true;
        bool hasFetched = true;
        const bool isWatched = state.owesEndEvent;
        const Text statement = state.open->statement;
        try {
            const int limit = wanted == MoreRows::all ? noLimit : vxRowsToFillWindow(owner);
            fetchWhatIsWanted(owner, {limit, isWatched, false});
        } catch (const DatabaseError& error) {
            state.open.reset();
            tellSelectFailed(owner, error, statement);
            hasFetched = false;
        }
        arrangeRows(owner);
        if (state.isPending) return true;
        retrieveLists(owner, ListsToRead::empty);
        tellRetrieveEnded(owner);
        return hasFetched;
    });
}

void retrieveUnreadObjects(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const bool hasObjects = std::ranges::any_of(owner.table->columns, isLargeObject, &VX_COLUMN_DESC::type);
    if (!hasObjects || !isConnectable(retrieveState(owner))) return;
    const DatabaseWork work(owner);
    const std::shared_ptr<Database> database = work ? vxDbOpenRequest(owner) : nullptr;
    if (!database) return;
    const std::shared_ptr<RowSet> rows = owner.rows.set;
    const LargeObjectColumns columns(owner, *database);
    try {
        for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered}) {
            const auto all = rows->rows(buffer);
            for (const RowId row : RowIds(all.begin(), all.end())) columns.fetchUnread(row);
        }
    } catch (const DatabaseError& error) { tellSelectFailed(owner, error, {}); }
}

void retrieveLists(VX_INSTANCE& instance, ListsToRead which) {
    const RowSet& rows = *instance.rows.set;
    if (which == ListsToRead::unread && rows.count() == 0 && rows.count(RowBuffer::filtered) == 0) return;
    allOfLiveInstances(rows.shownBy, [&](VX_INSTANCE& shows) {
        retrieveState(shows).lists->retrieve(shows, which);
        return true;
    });
    checkPinned();
}

bool readPendingAhead(VX_INSTANCE& instance) {
    const RetrieveState& state = retrieveState(ownerOfRows(instance));
    return state.isPending && state.open->request.readAhead();
}

bool retrieveRest(VX_INSTANCE& instance) {
    if (!retrieveState(ownerOfRows(instance)).isPending) return true;
    const bool hasFetched = vxRetrieveMore(instance, MoreRows::all);
    checkPinned();
    return hasFetched;
}

bool retrieveRestIfNeeded(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    return !retrieveState(owner).isPending || vxRowsToFillWindow(owner) != noLimit || retrieveRest(owner);
}

void vxRetrieveEnd(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    RetrieveState& state = retrieveState(owner);
    if (!std::exchange(state.isPending, false)) return;
    state.open.reset();
    if (state.owesEndEvent) tellRetrieveEnded(owner);
}

bool vxCancelDBRequest(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const Operation operation(owner);
    vxRetrieveEnd(owner);
    RetrieveState& state = *owner.retrieval;
    if (!state.running) return false;
    state.isCancelled = true;
    if (state.open) state.open->request.cancel();
    return true;
}
