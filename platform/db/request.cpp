#include "platform/db/request.h"

#include "platform/db/sql_text.h"

#include <algorithm>
#include <mutex>
#include <thread>
#include <utility>

namespace {

constexpr int usualRows = 1000;  // how many rows are usually fetched at once

// The paused requests whose rows keep other connections from committing. Each thread uses only its own requests.
class LockingRequests {
public:
    void add(OpenRequest& request) {
        const std::lock_guard guard(lock_);
        all_.emplace_back(std::this_thread::get_id(), &request);
    }
    void remove(OpenRequest& request) {
        const std::lock_guard guard(lock_);
        std::erase_if(all_, [&](const Entry& entry) { return entry.second == &request; });
    }
    std::vector<OpenRequest*> ofThisThread() {
        const std::lock_guard guard(lock_);
        std::vector<OpenRequest*> found;
        for (const auto& [thread, request] : all_)
            if (thread == std::this_thread::get_id()) found.push_back(request);
        return found;
    }

private:
    using Entry = std::pair<std::thread::id, OpenRequest*>;
    std::mutex lock_;
    std::vector<Entry> all_;
};

LockingRequests& allLocking() {
    // Never destroyed, because the program may still close connections while it ends.
    static LockingRequests* const only = new LockingRequests;
    return *only;
}

// Protects the current transaction while remaining rows are read into memory. In some databases, an error in these rows
// would make the whole transaction useless. KeptWork is not used here, because it can end the transaction, and rows are
// also read into memory while a transaction begins or ends.
class SavepointForRows {
public:
    explicit SavepointForRows(DatabaseConnection& connection)
        : connection_(connection), isSet_(connection.failureSpoilsWork() && run(u"SAVEPOINT orvex_rest")) {}
    ~SavepointForRows() {
        if (!isSet_) return;
        if (!areRead_) run(u"ROLLBACK TO SAVEPOINT orvex_rest");
        run(u"RELEASE SAVEPOINT orvex_rest");
    }
    SavepointForRows(const SavepointForRows&) = delete;
    SavepointForRows& operator=(const SavepointForRows&) = delete;

    void done() { areRead_ = true; }

private:
    bool run(std::u16string_view sql) {
        try {
            connection_.run(sql);
            return true;
        } catch (const DatabaseError&) { return false; }  // if the connection is lost, the next statement reports it
    }

    DatabaseConnection& connection_;
    const bool isSet_;
    bool areRead_ = false;
};

}  // namespace

std::vector<OpenRequest*> lockingRequests() { return allLocking().ofThisThread(); }

template <class Action>
auto OpenRequest::guarded(Action action) {
    try {
        // No savepoint is needed if everything is rolled back after a failure anyway.
        KeptWork work(*database, isCovered || ownWork);
        if constexpr (std::is_void_v<decltype(action())>) {
            action();
            work.done();
        } else {
            auto result = action();
            work.done();
            return result;
        }
    } catch (const DatabaseError& error) {
        if (!isGivenUp) database->noteFailure(error);
        if (ownWork) ownWork = WorkEnd::rollBack;
        const bool isProcedure = isCall && isFetching;
        close();
        // Make the next prepare() prepare the statement again, even if the text is the same. A driver may wait forever
        // if it executes a statement that was given up.
        sql.clear();
        if (isProcedure && database->connection_) database->connection_->takeBackProcedure();
        database->endFailedRead();
        throw;
    } catch (...) {
        if (ownWork) ownWork = WorkEnd::rollBack;
        close();
        throw;
    }
}

void OpenRequest::set(std::unique_ptr<DatabaseStatement> next) {
    reuse();
    statement = std::move(next);
    sql.clear();
    isCall = false;
}

void OpenRequest::reuse() {
    close();
    isBound = false;
}

bool OpenRequest::tryToPrepare(const std::u16string& text) {
    checkBatch();
    try {
        set(database->readyConnection().prepare(text));
        sql = text;
        return true;
    } catch (const DatabaseError&) { return false; }
}

DatabaseStatement& OpenRequest::prepared() const {
    database->connection();
    if (!statement) throw DatabaseError(foundHere, u"No statement was prepared.");
    return *statement;
}

DatabaseStatement& OpenRequest::start() {
    DatabaseStatement& ready = prepared();
    checkBatch();
    close();
    database->readyConnection();
    if (ready.changesData()) database->beginWork();
    return ready;
}

void OpenRequest::checkBatch() const {
    if (isAdding) throw DatabaseError(foundHere, u"Rows of a batch were not sent yet.");
}

void OpenRequest::close() {
    goOn();
    if (isComputing) {  // the driver still uses the statement; compute() closes it afterwards
        isGivenUp = true;
        return;
    }
    if (ownWork == WorkEnd::commit && isFetching) {
        try {
            statement->finish();
        } catch (const DatabaseError&) { ownWork = WorkEnd::rollBack; }
    }
    isFetching = isAdding = false;
    kept.clear();
    rowsTaken = 0;
    failureOfRest = nullptr;
    if (statement) statement->close();
    leaveOwnWork();
}

void OpenRequest::endOwnWork() {
    if (!ownWork) return;
    *std::exchange(ownWork, {}) == WorkEnd::commit ? database->commitOrRollBack() : database->rollBack();
}

void OpenRequest::leaveOwnWork() {
    try {
        endOwnWork();
    } catch (const DatabaseError&) {}  // the error of a failed commit is in Database::lastFailure()
}

void OpenRequest::abandon() {
    close();
    statement.reset();
}

// Calls mayGoOn(), and returns whether the statement may go on. The driver calls this function, so no exception may
// leave it.
bool OpenRequest::askWhetherToGoOn() {
    database->isComputing_ = true;
    try {
        if (!isGivenUp && !mayGoOn()) isGivenUp = true;
    } catch (...) {
        failureWhileWaiting = std::current_exception();
        isGivenUp = true;
    }
    database->isComputing_ = false;
    return !isGivenUp;
}

// Runs an action that may take long. Returns false if the action was given up, because mayGoOn() has returned false or
// the request was closed meanwhile. Then no more rows are read. The caller gets no error in this case, unless mayGoOn()
// has thrown one.
template <class Action>
bool OpenRequest::compute(Action action) {
    if (!mayGoOn) {
        guarded(action);
        return true;
    }
    try {
        guarded([&] {
            struct Wait {
                explicit Wait(OpenRequest& waits) : request(waits) {
                    request.isComputing = true;
                    request.statement->setWaitCallback([&waits] { return waits.askWhetherToGoOn(); });
                }
                ~Wait() {
                    request.statement->setWaitCallback({});
                    request.isComputing = false;
                }
                OpenRequest& request;
            } wait(*this);
            action();
        });
    } catch (...) {
        if (!isGivenUp) throw;
    }
    const bool isWanted = !std::exchange(isGivenUp, false);
    if (!isWanted) close();
    if (std::exchange(database->isRolledBack_, false)) database->rollBack();
    if (std::exchange(database->isLeft_, false)) database->disconnect();
    if (failureWhileWaiting) std::rethrow_exception(std::exchange(failureWhileWaiting, nullptr));
    return isWanted;
}

std::vector<ResultColumn> OpenRequest::describe() {
    return guarded([&] { return prepared().describe(); });
}

void OpenRequest::bind(const std::vector<ResultBinding>& bindings) {
    std::vector<WantedColumn> wanted = wantedColumns(bindings, describe());
    types.clear();
    for (const WantedColumn& column : wanted) types.push_back(column.as.type);
    statement->bindResults(std::move(wanted));
    isBound = true;
    if (ownWork) ownWork = WorkEnd::commit;
}

void OpenRequest::bindAsDescribed() {
    std::vector<ResultBinding> bindings;
    for (const ResultColumn& column : describe()) {
        DatabaseType type = column.type;
        if (type == DatabaseType::unknown || type == DatabaseType::longText) type = DatabaseType::text;
        if (type == DatabaseType::blob) type = DatabaseType::unknown;
        bindings.push_back({type, column.scale});
    }
    bind(bindings);
}

bool OpenRequest::fetch(RowBlock& rows, int limit) {
    database->connection();
    goOn();
    if (!kept.empty()) {
        RowBlock& block = kept.front();
        if (rowsTaken == 0 && block.rowCount() <= limit) {
            rows = std::move(block);
            kept.pop_front();
            return true;
        }
        rows.copyRows(block, rowsTaken, std::min(limit, usualRows));
        rowsTaken += rows.rowCount();
        if (rowsTaken == block.rowCount()) kept.pop_front(), rowsTaken = 0;
        return true;
    }
    if (failureOfRest) std::rethrow_exception(std::exchange(failureOfRest, nullptr));
    rows.start(types, 1);
    if (!isFetching) return false;
    const bool readsMore = limit < usualRows && mayGoOn && statement->fetchesManyAtOnce();
    compute([&] {
        if (!isBound) bindAsDescribed();
        rows.start(types, readsMore ? usualRows : limit);
        readNext(rows);
    });
    if (!isFetching) endOwnWork();
    if (rows.rowCount() <= limit) return rows.rowCount() > 0;
    kept.push_back(std::exchange(rows, {}));
    return fetch(rows, limit);
}

void OpenRequest::readNext(RowBlock& rows) {
    statement->fetch(rows);
    isFetching = rows.rowCount() > 0;
}

// Reads a block of rows into memory. Throws nothing, because the caller may be about to commit other work. If reading
// fails, fetch() throws the error later, after it has returned the earlier blocks.
bool OpenRequest::keepBlock() {
    if (!isFetching || database->isComputing_) return false;
    try {
        if (!isBound) bindAsDescribed();
        RowBlock block;
        block.startToKeep(types);
        {
            SavepointForRows savepoint(*database->connection_);
            readNext(block);
            savepoint.done();
        }
        if (block.rowCount() > 0) kept.push_back(std::move(block));
        if (!isFetching) endOwnWork();
    } catch (...) {
        failureOfRest = std::current_exception();
        isFetching = false;
        statement->close();
        if (isCall) database->connection_->takeBackProcedure();
        if (ownWork) ownWork = WorkEnd::rollBack;
        leaveOwnWork();
    }
    return isFetching;
}

void OpenRequest::keepRest() {
    while (keepBlock()) {}
    goOn();
}

void OpenRequest::loseRest() {
    keepRest();
    if (!failureOfRest)
        failureOfRest = std::make_exception_ptr(
            DatabaseError(foundHere, u"Some rows are missing because of an earlier error. Read them again."));
}

bool OpenRequest::pause() {
    // If the request has called a procedure in a transaction of its own, read all rows, so that this transaction can
    // end. Otherwise its locks would keep other connections waiting.
    if (ownWork) keepRest();
    if (!isFetching) return false;
    goOn();
    isPaused = true;
    locksOut = database->connection().readersBlockCommits();
    if (locksOut) allLocking().add(*this);
    return locksOut;
}

void OpenRequest::goOn() {
    isPaused = false;
    if (std::exchange(locksOut, false)) allLocking().remove(*this);
}

// DatabaseRequest

DatabaseRequest::DatabaseRequest(Database& database) : open_(std::make_unique<OpenRequest>(database)) {}
DatabaseRequest::~DatabaseRequest() = default;
DatabaseRequest::DatabaseRequest(DatabaseRequest&&) noexcept = default;
DatabaseRequest& DatabaseRequest::operator=(DatabaseRequest&&) noexcept = default;

void DatabaseRequest::useSavepoint(const Savepoint& savepoint) { open_->isCovered = savepoint.isOpen(); }

void DatabaseRequest::prepare(std::u16string_view sql) {
    open_->checkBatch();
    if (open_->statement && open_->sql == sql) return open_->reuse();
    try {
        open_->set(open_->database->readyConnection().prepare(sql));
    } catch (const DatabaseError& error) {
        open_->database->noteFailure(error);
        throw;
    }
    open_->sql = sql;
}

void DatabaseRequest::executeProcedure(std::u16string_view text, std::span<const DatabaseParameter> parameters) {
    const std::optional<ProcedureCall> call = procedureCall(text);
    if (!call) throw DatabaseError(foundHere, u"This is no call of a stored procedure.");
    open_->close();
    DatabaseConnection& connection = open_->database->readyConnection();
    Database& database = *open_->database;
    const bool isAlone = database.work_ == Database::Work::none;
    database.beginWork();
    open_->guarded([&] {
        if (!isAlone) connection.beginProcedure();
        open_->set(connection.executeProcedure(call->call, call->resultSet, parameters));
    });
    open_->isFetching = open_->isCall = true;
    if (isAlone) open_->ownWork = WorkEnd::rollBack;
}

std::int64_t DatabaseRequest::callProcedure(std::u16string_view name, std::vector<ProcedureArgument>& arguments) {
    Database& database = *open_->database;
    DatabaseConnection& connection = database.readyConnection();
    database.beginWork();
    if (database.savepoints_ > 0 && !database.endsBefore_) database.endsBefore_ = connection.endsOfWork();
    return open_->guarded([&] { return connection.callProcedure(partsOf(name), arguments); });
}

std::vector<ResultColumn> DatabaseRequest::describe() { return open_->describe(); }

std::vector<ResultColumn> DatabaseRequest::describeFully() {
    const auto isUnknown = [](const ResultColumn& column) { return column.type == DatabaseType::unknown; };
    std::vector<ResultColumn> columns = describe();
    if (std::none_of(columns.begin(), columns.end(), isUnknown)) return columns;
    execute();
    columns = describe();
    cancel();
    for (ResultColumn& column : columns) {
        if (!isUnknown(column)) continue;
        column.type = DatabaseType::text;
        column.length = unlimitedTextLength;
    }
    return columns;
}

void DatabaseRequest::bindResults(const std::vector<ResultBinding>& columns) { open_->bind(columns); }

void DatabaseRequest::execute(std::span<const DatabaseParameter> parameters) {
    DatabaseStatement& statement = open_->start();
    const bool isWanted = open_->compute([&] { statement.execute(parameters); });
    open_->isFetching = isWanted;
}

std::vector<DatabaseValue> DatabaseRequest::insert(std::u16string_view sql,
                                                   std::span<const DatabaseParameter> parameters,
                                                   const NewRowColumns& columns) {
    Database& database = *open_->database;
    DatabaseConnection& connection = database.connection();
    if (!open_->returnsInserted)
        open_->returnsInserted = connection.returnsInserted(partsOf(columns.table), columns.names);
    std::u16string returning;
    if (*open_->returnsInserted) returning = insertReturning(sql, columns.names);
    const bool isReady = !returning.empty() && open_->isBound && open_->sql == returning;
    if (!isReady && !returning.empty()) open_->returnsInserted = open_->tryToPrepare(returning);
    if (!*open_->returnsInserted) returning.clear();
    if (returning.empty()) prepare(sql);
    execute(parameters);

    std::vector<DatabaseValue> values(columns.names.size());
    if (!returning.empty()) {
        if (!isReady) bindResults(columns.bindings);
        RowBlock rows;
        if (fetch(rows)) {
            for (std::size_t i = 0; i < values.size(); ++i) values[i] = rows.value(static_cast<int>(i), 0);
            return values;
        }
    }
    if (!columns.numbered) return values;
    const std::vector<std::u16string> table = partsOf(columns.table);
    const std::u16string name = partsOf(columns.names[*columns.numbered]).back();
    const ResultBinding& binding = columns.bindings[*columns.numbered];
    DatabaseValue& number = values[*columns.numbered];
    if (returning.empty()) {
        number = database.firstValue(connection.identityQuery(table, name), binding);
        return values;
    }
    // The INSERT has returned no row, probably because a trigger has put the new row into another table. The following
    // select fails if this connection has not used the sequence of `table` yet. Then there is no number.
    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        number = database.firstValue(connection.movedIdentityQuery(table, name), binding);
    } catch (const DatabaseError&) { database.noteFailure(failureBefore); }
    return values;
}

void DatabaseRequest::setWaitCallback(std::function<bool()> mayGoOn) { open_->mayGoOn = std::move(mayGoOn); }

void DatabaseRequest::add(std::span<const DatabaseParameter> parameters) {
    if (!open_->isAdding) open_->start();
    open_->isAdding = true;
    open_->guarded([&] { open_->prepared().add(parameters); });
}

std::vector<std::int64_t> DatabaseRequest::flush() {
    if (!std::exchange(open_->isAdding, false)) return {};
    return open_->guarded([&] { return open_->prepared().flush(); });
}

bool DatabaseRequest::fetch(RowBlock& rows, int limit) { return open_->fetch(rows, limit); }

std::int64_t DatabaseRequest::rowsMatched() const { return open_->prepared().rowsMatched(); }

bool DatabaseRequest::pause() { return open_->pause(); }

bool DatabaseRequest::readAhead() {
    if (open_->keepBlock() || open_->database->isComputing_) return true;
    open_->goOn();
    return false;
}

void DatabaseRequest::cancel() { open_->close(); }
