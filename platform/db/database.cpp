#include "platform/db/db.h"
#include "platform/db/driver.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <deque>
#include <mutex>
#include <thread>

// What was done before a statement must outlast its failure, also where the database thinks otherwise. And a statement
// that failed leaves no work that locks others out.
class KeptWork {
public:
    explicit KeptWork(Database& database, bool isCovered = false) : database_(database) {
        const bool maySpoilWork = database.connection().failureSpoilsWork() && !database.hasLostWork();
        if (maySpoilWork && !isCovered) before_ = std::make_unique<Savepoint>(database, Savepoint::Around::statement);
    }
    ~KeptWork() {
        before_.reset();
        database_.endEmptyWork();
    }
    KeptWork(const KeptWork&) = delete;
    KeptWork& operator=(const KeptWork&) = delete;

    void done() {
        if (before_) before_->keep();
        database_.keepWork();
    }

private:
    Database& database_;
    std::unique_ptr<Savepoint> before_;
};

// The requests whose rows still to come keep other connections from committing. Each thread works with its own.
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

static LockingRequests& lockingRequests() {
    static LockingRequests* const only = new LockingRequests;  // outlives whatever a host closes while the program ends
    return *only;
}

// A statement, with the rows that were read before anybody asked for them.
struct OpenRequest {
    explicit OpenRequest(Database& owner) : database(owner.shared_from_this()) { owner.requests_.push_back(this); }
    ~OpenRequest() {
        if (ownWork) close();
        goOn();
        std::erase(database->requests_, this);
    }

    void set(std::unique_ptr<DatabaseStatement> next);
    void reuse();
    bool tryToPrepare(const std::u16string& text);  // where a mistake in it does no harm
    DatabaseStatement& prepared() const;
    DatabaseStatement& start();  // makes all ready for its execution
    void checkBatch() const;
    void close();
    void abandon();  // the connection goes
    void endOwnWork();
    void leaveOwnWork();  // for those who can't fail

    std::vector<ResultColumn> describe();
    void bind(const std::vector<ResultBinding>& bindings);
    void bindAsDescribed();
    bool fetch(RowBlock& rows, int limit);
    void readNext(RowBlock& rows);
    bool keepBlock();
    void keepRest();  // rows still to come stand in memory then, and the database is free of them
    bool pause();
    void goOn();

    template <class Action>
    bool compute(Action action);  // guarded, and may take long. False when it was given up
    bool askWhetherToGoOn();

    // A failure leaves nothing open.
    template <class Action>
    auto guarded(Action action) {
        try {
            KeptWork work(*database, isCovered || ownWork);  // which goes as a whole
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
            sql.clear();  // drivers may wait for ever with a statement that was given up
            if (isProcedure && database->connection_) database->connection_->takeBackProcedure();
            if (database->connection_) database->connection_->endFailedRead();
            throw;
        } catch (...) {
            if (ownWork) ownWork = WorkEnd::rollBack;
            close();
            throw;
        }
    }

    std::shared_ptr<Database> database;
    std::unique_ptr<DatabaseStatement> statement;
    std::u16string sql;  // of a statement that can be prepared again for nothing
    bool isFetching = false, isAdding = false;
    bool isCall = false;     // whose results come one behind the other; some databases do nothing else meanwhile
    bool isCovered = false;  // by a savepoint that a failure goes back to
    bool isPaused = false, locksOut = false;

    // A procedure may write while it brings rows, also through others that its text doesn't show. Where nobody else has
    // begun any work, that ends behind its last row, like a select. Rows that nobody wanted leave nothing behind.
    std::optional<WorkEnd> ownWork;

    bool isBound = false;
    std::vector<DatabaseType> types;
    std::optional<bool> returnsInserted;  // once it was asked

    std::deque<RowBlock> kept;
    int rowsTaken = 0;  // of the first block kept
    std::exception_ptr failureOfRest;

    std::function<bool()> mayGoOn;
    bool isComputing = false, isGivenUp = false;
    std::exception_ptr failureWhileWaiting;
};

namespace {

std::vector<std::u16string> partsOf(std::u16string_view name) {
    if (auto parts = nameParts(name)) return *parts;
    std::vector<std::u16string> parts(1);  // a name with blanks that nobody quoted
    for (const char16_t c : name) {
        if (c == u'.')
            parts.emplace_back();
        else
            parts.back() += c;
    }
    return parts;
}

constexpr int usualRows = 1000;  // of a block

std::string plainNumber(double value, DatabaseType type) {
    if (!std::isfinite(value)) throw DatabaseError(foundHere, u"An infinite number can't be stored.");
    return type == DatabaseType::real ? numberText(static_cast<float>(value)) : numberText(value);
}

std::u16string numberLiteral(double value, DatabaseType type) {
    constexpr double largestPlain = 2147483647;
    const std::string plain = plainNumber(value, type);
    return sqlText(type == DatabaseType::number && std::abs(value) > largestPlain ? exponentText(value) : plain);
}

}  // namespace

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
    if (isComputing) {  // the statement is in use until the database has heard of it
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
    } catch (const DatabaseError&) {}  // the database remembers it as its last failure
}

void OpenRequest::abandon() {
    close();
    statement.reset();
}

// Nothing may leave through the database, which calls this.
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

// For the work on the database a statement that was given up has failed; for its owner there are just no rows.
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
                    request.statement->waitWith([&waits] { return waits.askWhetherToGoOn(); });
                }
                ~Wait() {
                    request.statement->waitWith({});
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

// A failure waits for whoever asks for the rows: it must not stop the end of other work.
bool OpenRequest::keepBlock() {
    if (!isFetching || database->isComputing_) return false;
    try {
        if (!isBound) bindAsDescribed();
        RowBlock block;
        block.startToKeep(types);
        readNext(block);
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

bool OpenRequest::pause() {
    if (ownWork) keepRest();  // what it has written would lock others out
    if (!isFetching) return false;
    goOn();
    isPaused = true;
    locksOut = database->connection().readingLocksOut();
    if (locksOut) lockingRequests().add(*this);
    return locksOut;
}

void OpenRequest::goOn() {
    isPaused = false;
    if (std::exchange(locksOut, false)) lockingRequests().remove(*this);
}

DatabaseError::DatabaseError(int code, std::u16string_view text) : code_(code), text_(text), plain_(toUtf8(text)) {}

bool canFetchAs(DatabaseType column, DatabaseType wanted) {
    const auto isNumber = [](DatabaseType type) {
        return type == DatabaseType::number || type == DatabaseType::decimal || type == DatabaseType::real ||
               type == DatabaseType::wholeNumber || type == DatabaseType::unsignedNumber;
    };
    switch (column) {
        case DatabaseType::unknown:
            return true;
        case DatabaseType::text:
        case DatabaseType::longText:
            return wanted == DatabaseType::text;
        case DatabaseType::date:
            return wanted == DatabaseType::date || wanted == DatabaseType::datetime;
        case DatabaseType::time:
            return wanted == DatabaseType::time || wanted == DatabaseType::datetime;
        case DatabaseType::datetime:
            return wanted == DatabaseType::date || wanted == DatabaseType::time || wanted == DatabaseType::datetime;
        case DatabaseType::timestamp:
        case DatabaseType::blob:
            return wanted == column;
        default:
            return isNumber(wanted);
    }
}

bool canFetchAs(const ResultColumn& column, DatabaseType wanted) {
    return canFetchAs(column.type, wanted) || (column.keepsDates && canFetchAs(DatabaseType::datetime, wanted));
}

// Database

std::shared_ptr<Database> Database::connect(const ConnectParameters& parameters) {
    std::unique_ptr<DatabaseConnection> connection;
    if (sameName(parameters.vendor, u"SQLite")) connection = connectSqlite(parameters);
    if (sameName(parameters.vendor, u"ODBC")) connection = connectOdbc(parameters);
    if (!connection)
        throw DatabaseError(foundHere, u"\"" + std::u16string(parameters.vendor) +
                                           u"\" is no known database vendor. SQLite and ODBC are.");
    auto database = std::make_shared<Database>(std::move(connection));
    for (const DriverParameter& parameter : driverParameters(parameters.driverParameters))
        if (sameName(parameter.name, u"Literals")) database->bindsParameters_ = !sameName(parameter.value, u"yes");
    return database;
}

Database::Database(std::unique_ptr<DatabaseConnection> connection) : connection_(std::move(connection)) {}

Database::~Database() = default;

DatabaseConnection& Database::connection() const {
    if (!connection_) throw DatabaseError(foundHere, u"The connection to the database is closed.");
    if (isComputing_) throw DatabaseError(foundHere, u"The database is still busy with other rows.");
    return *connection_;
}

DatabaseConnection& Database::readyConnection() {
    const bool hasSeveral = connection().hasSeveralResults();
    for (OpenRequest* request : requests_)
        if (!hasSeveral || request->isCall) request->keepRest();
    return connection();
}

// Work

void Database::beginWork() {
    checkWork();
    // Paused rows are those of the time when they were asked for, whatever changes now.
    for (OpenRequest* request : requests_)
        if (request->isPaused || request->ownWork) request->keepRest();
    ++changes_;
    connection().beginWork();
    if (work_ == Work::none) work_ = Work::begun;
}

void Database::workWasCommitted() {
    ++commits_;
    workHasEnded(WorkEnd::commit);
    work_ = Work::begun;
}

std::optional<EndsOfWork> Database::endsSinceCall() {
    if (!endsBefore_) return {};
    try {
        const EndsOfWork now = connection().endsOfWork().value();
        return EndsOfWork{now.begins - endsBefore_->begins, now.commits - endsBefore_->commits,
                          now.rollbacks - endsBefore_->rollbacks};
    } catch (const DatabaseError&) { return {}; }
}

void Database::keepWork() {
    if (savepoints_ == 0 && work_ == Work::begun) work_ = Work::kept;
}

void Database::endEmptyWork() {
    if (savepoints_ > 0 || work_ != Work::begun || !connection_) return;
    try {
        rollBack();
    } catch (const DatabaseError&) {}  // there is nothing in it
}

bool Database::hasLostWork() {
    if (work_ == Work::kept && connection().hasLostWork()) work_ = Work::lost;
    return work_ == Work::lost;
}

void Database::checkWork() {
    if (hasLostWork())
        throw DatabaseError(foundHere,
                            u"What was done since the last commit is lost: the database took it back. Roll "
                            u"back to begin again.");
}

void Database::commit() {
    for (const OpenRequest* request : requests_) request->checkBatch();
    checkWork();
    endWork(WorkEnd::commit);
}

void Database::rollBack() {
    if (isComputing_) {
        isRolledBack_ = true;
        for (OpenRequest* request : requests_) request->close();
        return;
    }
    for (OpenRequest* request : requests_)
        if (request->isAdding) request->close();  // its rows belong to the work that goes
    endWork(WorkEnd::rollBack);
}

void Database::commitOrRollBack() {
    try {
        commit();
    } catch (const DatabaseError& error) {
        try {
            rollBack();
        } catch (const DatabaseError&) {}  // then there is nothing to take back
        noteFailure(error);
        throw;
    }
}

void Database::endWork(WorkEnd end) {
    for (OpenRequest* request : requests_) request->ownWork.reset();
    if (end == WorkEnd::commit && work_ != Work::none)
        for (OpenRequest* request : lockingRequests().ofThisThread())
            if (request->database.get() != this) request->keepRest();
    // Those that a statement brings while it writes are part of the work.
    const bool keepsRows = work_ == Work::none || connection().keepsRowsAfter(end);
    for (OpenRequest* request : requests_)
        if (!keepsRows || (request->isFetching && request->statement->changesData())) request->keepRest();
    connection().endWork(end);
    if (end == WorkEnd::commit) ++commits_;
    workHasEnded(end);
}

void Database::workHasEnded(WorkEnd end) {
    work_ = Work::none;
    for (const auto& tell : std::exchange(toldOfEnd_, {})) tell(end);
}

void Database::whenWorkEnds(std::function<void(WorkEnd)> tell) {
    work_ == Work::none ? tell(WorkEnd::commit) : toldOfEnd_.push_back(std::move(tell));
}

void Database::disconnect() {
    if (isComputing_) {
        isLeft_ = true;
        for (OpenRequest* request : requests_) request->close();
        return;
    }
    for (OpenRequest* request : requests_) request->abandon();
    connection_.reset();
    workHasEnded(WorkEnd::rollBack);
}

bool Database::bindsArguments() const { return bindsParameters_ && connection().typesPlaces(); }
bool Database::sendsManyAtOnce() const { return connection().sendsManyAtOnce(); }
bool Database::locksRowsLookedThrough() const { return connection().locksRowsLookedThrough(); }
bool Database::hasProcedures() const { return connection().hasProcedures(); }

std::u16string Database::quotedName(std::u16string_view dottedName) const {
    std::u16string quoted;
    for (const std::u16string& part : partsOf(dottedName)) {
        if (!quoted.empty()) quoted += u'.';
        quoted += part == u"*" ? part : connection().quotedPart(part);
    }
    return quoted;
}

std::u16string Database::literal(const DatabaseParameter& parameter) const {
    const DatabaseValue& value = parameter.value;
    if (const double* number = std::get_if<double>(&value)) return numberLiteral(*number, parameter.type);
    if (const Text* text = std::get_if<Text>(&value)) return connection().textLiteral(*text);
    if (const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&value)) return connection().decimalLiteral(*decimal);
    if (const VX_DATETIME* moment = std::get_if<VX_DATETIME>(&value))
        return connection().dateTimeLiteral(*moment, parameter.type);
    return u"NULL";
}

std::u16string Database::literalForColumn(const DatabaseParameter& parameter) const {
    const double* number = std::get_if<double>(&parameter.value);
    const VX_DECIMAL* decimal = std::get_if<VX_DECIMAL>(&parameter.value);
    if ((!number && !decimal) || !connection().quotesNumbersForColumns()) return literal(parameter);
    return u'\'' + sqlText(decimal ? shortDecimalText(*decimal) : plainNumber(*number, parameter.type)) + u'\'';
}

bool Database::takesZeros() const { return connection().takesZeros(); }

std::u16string Database::matchedText(std::u16string_view expression) const {
    return connection().matchedText(expression);
}

std::u16string Database::exactText(std::u16string_view column, std::u16string_view table) const {
    return connection().exactText(column, partsOf(table));
}

std::optional<DatabaseError> Database::openReference() const { return connection().openReference(); }

bool Database::hasTable(std::u16string_view name) { return connection().hasTable(partsOf(name)); }
std::vector<Text> Database::primaryKey(std::u16string_view table) { return connection().primaryKey(partsOf(table)); }

std::vector<DeclaredColumn> Database::tableColumns(std::u16string_view table) const {
    return connection().tableColumns(partsOf(table));
}

bool Database::isReferredTo(std::u16string_view table) { return connection().isReferredTo(partsOf(table)); }

std::optional<std::vector<std::uint8_t>> Database::readLargeObject(const LargeObject& place) {
    const std::u16string sql = u"SELECT " + quotedName(place.column) + u" FROM " + quotedName(place.table) +
                               u" WHERE " + std::u16string(place.row);
    const auto statement = readyConnection().prepare(sql);
    KeptWork work(*this);
    auto bytes = statement->readBytes(place.values);
    work.done();
    return bytes;
}

bool Database::writeLargeObject(const LargeObject& place, std::span<const std::uint8_t> bytes) {
    const std::optional<std::uint64_t> room =
        readyConnection().roomFor(partsOf(place.table), partsOf(place.column).back());
    if (room && bytes.size() > *room)
        throw DatabaseError(foundHere, u"Data too long for column '" + partsOf(place.column).back() + u"'");
    const std::u16string sql = u"UPDATE " + quotedName(place.table) + u" SET " + quotedName(place.column) +
                               u" = ? WHERE " + std::u16string(place.row);
    const auto statement = readyConnection().prepare(sql);
    beginWork();
    KeptWork work(*this);
    statement->executeWithBytes(bytes, place.values);
    work.done();
    return statement->rowsMatched() > 0;
}

// DatabaseRequest

DatabaseRequest::DatabaseRequest(Database& database) : open_(std::make_unique<OpenRequest>(database)) {}
DatabaseRequest::~DatabaseRequest() = default;
DatabaseRequest::DatabaseRequest(DatabaseRequest&&) noexcept = default;
DatabaseRequest& DatabaseRequest::operator=(DatabaseRequest&&) noexcept = default;

void DatabaseRequest::coverWith(const Savepoint& savepoint) { open_->isCovered = savepoint.isOpen(); }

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
    const std::optional<DatabaseError> failureBefore = database.lastFailure();
    try {
        number = database.firstValue(connection.movedIdentityQuery(table, name), binding);
    } catch (const DatabaseError&) { database.noteFailure(failureBefore); }  // the trigger made a number of its own
    return values;
}

DatabaseValue Database::firstValue(std::u16string_view query, const ResultBinding& binding) {
    if (query.empty()) return {};
    DatabaseRequest request(*this);
    request.prepare(query);
    request.bindResults({binding});
    request.execute();
    RowBlock rows;
    return request.fetch(rows, 1) ? rows.value(0, 0) : DatabaseValue();
}

void DatabaseRequest::waitWith(std::function<bool()> mayGoOn) { open_->mayGoOn = std::move(mayGoOn); }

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

// Savepoint

Savepoint::Savepoint(Database& database, Around what) : database_(database.shared_from_this()) {
    if (what == Around::changes) database_->beginWork();
    commitsBefore_ = database_->commits_;
    changesBefore_ = database_->changes_;
    isOpen_ = run(u"SAVEPOINT orvex");
    ++database_->savepoints_;
}

bool Savepoint::takeBack(std::u16string_view table) {
    if (std::exchange(hasEnded_, true)) return true;
    bool hasStayed = false;
    if (isOpen_ && database_->connection_) {
        if (run(u"ROLLBACK TO SAVEPOINT orvex")) {
            hasStayed = !table.empty() && database_->connection_->keptChanges(partsOf(table));
            run(u"RELEASE SAVEPOINT orvex");
        } else {
            hasStayed = wasStored();
        }
    }
    end();
    database_->endEmptyWork();
    return !hasStayed;
}

// When it is gone, the database took back more than it was told to, unless somebody committed meanwhile.
void Savepoint::keep() {
    if (isOpen_ && database_->commits_ == commitsBefore_) {
        try {
            database_->connection().run(u"RELEASE SAVEPOINT orvex");
        } catch (const DatabaseError&) {
            const std::optional<EndsOfWork> ends = database_->endsSinceCall();
            if (!ends || ends->rollbacks > 0) throw;
            database_->workWasCommitted();
        }
    }
    hasEnded_ = true;
    end();
    database_->keepWork();
}

void Savepoint::end() {
    if (--database_->savepoints_ == 0) database_->endsBefore_.reset();
}

bool Savepoint::wasStored() {
    // Before the one that failed, also those of other work that waited for the commit
    const bool hadChanges = database_->changes_ > changesBefore_ + 1 || database_->work_ == Database::Work::kept;
    if (database_->commits_ != commitsBefore_) return hadChanges;
    const std::optional<EndsOfWork> ends = database_->endsSinceCall();
    if (!ends) return false;
    const bool isLost = ends->rollbacks > 0 || database_->connection_->hasLostWork();
    const bool isCommitted = ends->begins > 0 || ends->commits > 0 || !isLost;
    if (isCommitted)
        database_->workWasCommitted();
    else if (database_->work_ == Database::Work::kept)
        database_->work_ = Database::Work::lost;
    return ends->commits > 0 || (isCommitted && hadChanges);
}

// A database without savepoints goes on without them.
bool Savepoint::run(std::u16string_view sql) {
    try {
        database_->connection().run(sql);
        return true;
    } catch (const DatabaseError&) { return false; }
}

// Driver parameters

std::vector<DriverParameter> driverParameters(std::u16string_view text) {
    std::vector<DriverParameter> parameters;
    while (!text.empty()) {
        std::size_t end = 0;  // behind the parameter; a ";" in braces belongs to it
        for (bool isInBraces = false; end < text.size() && (isInBraces || text[end] != u';'); ++end) {
            if (text[end] == u'{') isInBraces = true;
            if (text[end] == u'}') isInBraces = !isInBraces && end > 0 && text[end - 1] == u'}';  // two stand for one
        }
        const std::u16string_view parameter = text.substr(0, end);
        const std::size_t sign = std::min(parameter.find(u'='), parameter.size());
        const std::u16string_view name = trimmed(parameter.substr(0, sign));
        if (!name.empty())
            parameters.push_back({std::u16string(name), std::u16string(withoutLeading(
                                                            parameter.substr(std::min(sign + 1, parameter.size()))))});
        text.remove_prefix(std::min(end + 1, text.size()));
    }
    return parameters;
}
