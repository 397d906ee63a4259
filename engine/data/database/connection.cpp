// What retrieve, reselect and update have in common: they open a connection, show statements to the program before they
// are executed, and report failures.
#include "engine/data/data.h"
#include "engine/data/database/state.h"
#include "engine/data/database/update_statement.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/messages/messages.h"
#include "engine/notify/notify.h"
#include "platform/db/sql_text.h"

#include <algorithm>
#include <utility>

namespace {

// Every new RetrieveState points to these four objects until other delegates are set, so the code
// below calls window and lists without checking for null.
DataWindowDelegate nobody;
DataListsDelegate noLists;
DataCrosstabDelegate noCrosstab;
DataDocumentsDelegate noDocuments;

// Whether all parameters are there that a connection needs. The others are for the driver, and can be missing.
bool isComplete(const ConnectParameters& parameters) {
    return parameters.vendor.given() && parameters.loginId.given() && parameters.loginPassword.given() &&
           parameters.server.given() && parameters.database.given() && parameters.userId.given() &&
           parameters.databasePassword.given();
}

// Sets the statement that the program can read during an event, and restores the previous one at the end.
class ShownStatement {
public:
    // Members are initialised in the order of their declaration, so state_ has to stay declared
    // before before_, whose initialiser already writes through it.
    ShownStatement(VX_INSTANCE& instance, const Text& statement)
        : state_(retrieveState(instance)), before_(std::exchange(state_.statement, statement)) {}
    // This also drops a statement that the program has put in its place, so a caller that wants
    // the replacement has to read it while this object exists.
    ~ShownStatement() { state_.statement = before_; }
    ShownStatement(const ShownStatement&) = delete;
    ShownStatement& operator=(const ShownStatement&) = delete;

private:
    RetrieveState& state_;
    Text before_;
};

}  // namespace

RetrieveState::RetrieveState() : DatabaseDelegates{&nobody, &noLists, &noCrosstab, &noDocuments} {}

// Leaves `running` alone: an operation that is under way keeps its connection until
// ~DatabaseWork() lets go of it, even though the transaction is released here.
void RetrieveState::close() {
    isCancelled = true;
    isPending = false;
    if (open) open->request.cancel();
    transaction.reset();
}

bool isDatabaseWorking(VX_INSTANCE& instance) { return retrieveState(instance).isWorking; }

RowsComing areRowsComing(VX_INSTANCE& instance) {
    // Reports that share rows have one retrieval, that of the owner, so its state is asked and not
    // that of the instance.
    const RetrieveState& state = retrieveState(ownerOfRows(instance));
    if (!state.areRowsComing) return RowsComing::no;
    return state.isCancelled ? RowsComing::stopped : RowsComing::yes;
}

bool isFetchingRows(VX_INSTANCE& instance) {
    const RetrieveState& state = retrieveState(ownerOfRows(instance));
    return state.open && !state.isPending;
}

// Makes the state on first use. Code that reads instance.retrieval directly relies on an earlier
// call of this function for the same instance.
RetrieveState& retrieveState(VX_INSTANCE& instance) {
    return instance.retrieval ? *instance.retrieval : instance.retrieval.make();
}

ReportConnection& connectionOf(VX_INSTANCE& instance) { return retrieveState(instance); }
DatabaseNews& databaseNews(VX_INSTANCE& instance) { return retrieveState(instance); }
DatabaseDelegates& databaseDelegates(VX_INSTANCE& instance) { return retrieveState(instance); }
bool hasRetrieved(VX_INSTANCE& instance) { return retrieveState(instance).hasRetrieved; }
void markRetrieved(VX_INSTANCE& instance) { retrieveState(instance).hasRetrieved = true; }

bool isConnectable(const ReportConnection& connection) {
    return connection.transaction || isComplete(connection.parameters);
}

// Indicators can be nested. Only the step of `waits` from 0 to 1 and the one back to 0 reach the
// window, so for 1, 2, 1, 0 it is told twice, not four times.
BusyIndicator::BusyIndicator(VX_INSTANCE& instance) : operation_(instance), instance_(instance) {
    RetrieveState& state = retrieveState(instance);
    if (++state.waits == 1) state.window->showWaiting(instance, true);
}
BusyIndicator::~BusyIndicator() {
    RetrieveState& state = *instance_.retrieval;
    // The report may have been destroyed while the work went on. The count is still reduced then,
    // but the window is no longer told.
    if (--state.waits == 0 && instance_.isAlive) state.window->showWaiting(instance_, false);
}
bool isWaitedFor(VX_INSTANCE& instance) {
    // An instance may not have a row set yet. Its owner is asked only if there is one.
    return retrieveState(instance).waits > 0 || (instance.rows.set && retrieveState(ownerOfRows(instance)).waits > 0);
}

// Claims the report for one operation at a time. The exchange sets isWorking and tells in the same
// step whether it was set before, as when an event handler starts a second operation during the
// first. A refused object changes nothing else, so the cancellation and the error of the running
// operation stay as they are.
DatabaseWork::DatabaseWork(VX_INSTANCE& instance)
    : operation_(instance), instance_(instance), isRefused_(std::exchange(retrieveState(instance).isWorking, true)) {
    if (isRefused_) return;
    instance.retrieval->isCancelled = false;
    instance.retrieval->error = {};
    waiting_.emplace(instance);
}

DatabaseWork::~DatabaseWork() {
    // The flags belong to the operation that was accepted. If a refused object reset them, the
    // report would seem idle while that one is still running.
    if (isRefused_) return;
    RetrieveState& state = *instance_.retrieval;
    state.isWorking = state.areRowsComing = false;
    state.running.reset();
    state.updateRow = 0;
}

std::shared_ptr<Database> vxDbOpenRequest(VX_INSTANCE& instance) {
    RetrieveState& state = retrieveState(instance);
    // The answer to the event is not used. What counts is whether a transaction or all parameters
    // are there afterwards, so both are tested again below.
    if (!isConnectable(state)) vxNotifyHost(instance, VX_EVENT_TRANSACTION_NEEDED);
    // A transaction of the program goes before the parameters, even if these are complete.
    // `running` holds the connection during the work, so it outlives a handler that assigns
    // another transaction.
    if (state.transaction) return state.running = state.transaction;

    DatabaseFailure failure;
    if (isComplete(state.parameters)) {
        try {
            return state.running = Database::connect(state.parameters);
        } catch (const DatabaseError& error) {
            failure = {error.code(), vxFormatMessage(MessageName::cannotConnect, {error.text()}), {}, {}};
        }
    } else {
        constexpr int noTransaction = -1;
        failure = {noTransaction, vxFormatMessage(MessageName::noTransaction), {}, {}};
    }
    tellFailure(instance, failureReceiver(instance), failure);
    return nullptr;
}

int previewStatement(VX_INSTANCE& heardBy, SqlStatement& statement, RequestKind request, StatementKind kind,
                     BufferRow place) {
    // Without a listener the statement stays as it is, and the result is 0.
    if (!hostWants(heardBy, VX_EVENT_SQL_PREVIEW)) return 0;
    const Text given(statement.text);
    const ShownStatement shown(heardBy, given);
    const int answer = vxNotifyHost(
        heardBy, VX_EVENT_SQL_PREVIEW,
        {static_cast<int>(request), static_cast<int>(kind), given, static_cast<int>(place.buffer), place.row});
    // Has to be read before the function ends, because the destructor of `shown` puts the earlier
    // statement back.
    const Text& taken = heardBy.retrieval->statement;
    if (!taken.sharesWith(given)) {
        statement.text = taken.view();
        // If the new text has no placeholders, the program has written all values into it.
        if (!hasPlaceholders(taken)) statement.values.clear();
    }
    return answer;
}

// Records the failure, sends the event to `heardBy`, and shows a message unless the program
// answers with something other than 0. The message appears at the report that failureReceiver()
// finds, which can be neither `instance` nor `heardBy`.
void tellFailure(VX_INSTANCE& instance, VX_INSTANCE& heardBy, const DatabaseFailure& failure, MessageName caption) {
    Operation operation(instance);
    operation.pin(heardBy);
    // Stored before the event, so that the handler can already read the error from either report.
    for (VX_INSTANCE* asked : {&instance, &heardBy}) retrieveState(*asked).error = {failure.code, failure.message};
    const Text statement = failure.statement.given() ? failure.statement : Text(u"");
    VX_INSTANCE& front = failureReceiver(instance);  // the report that the user sees
    operation.pin(front);
    const ShownStatement shown(heardBy, statement);
    const int answer = vxNotifyHost(
        heardBy, VX_EVENT_DATABASE_ERROR,
        {failure.code, failure.message, statement, static_cast<int>(failure.place.buffer), failure.place.row});
    checkPinned();
    // A report that is its own receiver gets the plain message, each time it fails. The text with
    // the statement and the list of reported failures are only for nested reports and lists.
    if (&front == &instance) return answer == 0 ? showMessage(instance, failure.message, caption) : void();
    // The message does not say which nested report or list has failed, but the statement shows it.
    std::u16string told(failure.message);
    if (!statement.empty()) (told += u"\r\n\r\n") += statement.view();
    const Text message(told);
    RetrieveState& state = retrieveState(front);
    state.error = {failure.code, message};
    // While a report is in this list, its further failures update the error but show no message,
    // so a nested report that fails for many rows does not open many windows. It is added even if
    // the program has answered the event and no message appears.
    if (std::ranges::find(state.reportedFailures, instance.handle) != state.reportedFailures.end()) return;
    state.reportedFailures.push_back(instance.handle);
    if (answer == 0) showMessage(front, message, caption);
}

void showMessage(VX_INSTANCE& instance, const Text& message, MessageName caption) {
    if (instance.suppressesMessages()) return;
    const Text title = instance.title.empty() ? vxFormatMessage(caption) : instance.title;
    retrieveState(instance).window->showMessage(instance, title, message);
    checkPinned();
}

void refuse(VX_INSTANCE& instance, const Text& message) {
    retrieveState(instance).error = {foundByEngine, message};
    showMessage(instance, message);
}

VX_INSTANCE& failureReceiver(VX_INSTANCE& instance) {
    // A nested report goes straight to the outermost one. A list goes to its owner, which may
    // itself be nested or a list, so the search is repeated from there. For a list in a nested
    // report, it takes two steps.
    if (isNestedChild(instance)) return outermost(instance);
    VX_INSTANCE* const owner = retrieveState(instance).lists->ownerOf(instance);
    return owner ? failureReceiver(*owner) : instance;
}
