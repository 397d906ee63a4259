#include "platform/db/db.h"
#include "platform/db/request.h"
#include "platform/db/sql_text.h"
#include "platform/db/stored_values.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace {

std::string plainNumber(double value, DatabaseType type) {
    if (!std::isfinite(value)) throw DatabaseError(foundHere, u"An infinite number can't be stored.");
    return type == DatabaseType::real ? numberText(static_cast<float>(value)) : numberText(value);
}

std::u16string numberLiteral(double value, DatabaseType type) {
    constexpr double largestPlain = 2147483647;
    const std::string plain = plainNumber(value, type);
    return sqlText(type == DatabaseType::number && std::abs(value) > largestPlain ? exponentText(value) : plain);
}

// Finds requests that may lose rows while an object of this class exists. Some drivers read the rows of all requests in
// one transaction, and drop the remaining rows when this transaction ends. The destructor makes fetch() throw an error
// after the last row that such a request still has. Otherwise the rows would seem to be complete.
class ListsRead {
public:
    explicit ListsRead(const std::vector<OpenRequest*>& requests) {
        std::ranges::copy_if(requests, std::back_inserter(coming_), [](const OpenRequest* request) {
            return request->isFetching && !request->statement->mayBeCut();
        });
    }
    ~ListsRead() {
        for (OpenRequest* request : coming_)
            if (request->statement->mayBeCut()) request->loseRest();
    }
    ListsRead(const ListsRead&) = delete;
    ListsRead& operator=(const ListsRead&) = delete;

private:
    std::vector<OpenRequest*> coming_;
};

}  // namespace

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

WorkCounts workEndedBetween(const WorkCounts& before, const WorkCounts& now) {
    WorkCounts ends = {now.begins - before.begins, now.commits - before.commits, now.rollbacks - before.rollbacks,
                       now.undone - before.undone};
    // After a deadlock, the database undoes the changes of the statement, and then those of the whole transaction. If a
    // procedure has handled the error, these two counts in `undone` are the only trace of the deadlock. Two failed
    // statements leave the same trace. So they are mistaken for a deadlock if the savepoint has disappeared for another
    // reason, such as a TRUNCATE, which commits.
    const bool isEndedByStatement = ends.begins > 0 || ends.commits > 0 || ends.rollbacks > 0;
    if (!isEndedByStatement && ends.undone > 1) ends.rollbacks = 1;
    return ends;
}

// Database

std::shared_ptr<Database> Database::connect(const ConnectParameters& parameters) {
    std::unique_ptr<DatabaseConnection> connection;
    if (sameName(parameters.vendor, u"SQLite")) connection = connectSqlite(parameters);
    if (sameName(parameters.vendor, u"ODBC")) connection = connectOdbc(parameters);
    if (!connection)
        throw DatabaseError(foundHere, u"\"" + std::u16string(parameters.vendor) +
                                           u"\" is not a known kind of database. Use SQLite or ODBC.");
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
    // Some drivers drop the rows that are still to be fetched when a transaction begins. In this case, read these rows
    // into memory first. With every driver, this is also necessary for two kinds of requests. A paused request has to
    // return the rows as they were before the next change. And if a request has called a procedure in a transaction of
    // its own, this transaction has to end before a new one begins. It can only end when all rows of the procedure have
    // been read.
    const bool keepsRows = connection().keepsRowsAtBegin();
    for (OpenRequest* request : requests_)
        if (!keepsRows || request->isPaused || request->ownWork) request->keepRest();
    ++changes_;
    // When beginWork() begins a transaction, some servers compute all rows of open requests, which may fail. `lists`
    // then makes these requests report that rows are missing.
    const ListsRead lists(requests_);
    connection().beginWork();
    if (work_ == Work::none) work_ = Work::begun;
}

void Database::onWorkCommitted() {
    ++commits_;
    onWorkEnded(WorkEnd::commit);
    work_ = Work::begun;
}

std::optional<WorkCounts> Database::endsSinceCall() {
    if (!endsBefore_) return {};
    try {
        return workEndedBetween(*endsBefore_, connection().endsOfWork().value());
    } catch (const DatabaseError&) { return {}; }
}

void Database::keepWork() {
    if (savepoints_ == 0 && work_ == Work::begun) work_ = Work::kept;
}

void Database::endEmptyWork() {
    if (savepoints_ > 0 || work_ != Work::begun || !connection_) return;
    try {
        rollBack();
    } catch (const DatabaseError&) {}  // no harm is done, because there were no changes to keep
}

void Database::endFailedRead() {
    if (!connection_) return;
    const ListsRead lists(requests_);
    connection_->endFailedRead();
}

bool Database::hasLostWork() {
    if (work_ == Work::kept && connection().hasLostWork()) work_ = Work::lost;
    return work_ == Work::lost;
}

void Database::checkWork() {
    if (hasLostWork())
        throw DatabaseError(foundHere,
                            u"The database has undone all changes since the last commit. Roll back before you go on.");
}

void Database::commit() {
    for (const OpenRequest* request : requests_) request->checkBatch();
    checkWork();
    endWork(WorkEnd::commit);
}

void Database::rollBack() {
    if (isComputing_) {
        if (work_ == Work::none) return;  // the statement that is running only reads rows
        isRolledBack_ = true;
        for (OpenRequest* request : requests_) request->close();
        return;
    }
    // Close requests that have rows from add(), but were not flushed yet. These rows belong to the transaction that is
    // rolled back, so they must not be sent later.
    for (OpenRequest* request : requests_)
        if (request->isAdding) request->close();
    endWork(WorkEnd::rollBack);
}

void Database::commitOrRollBack() {
    try {
        commit();
    } catch (const DatabaseError& error) {
        try {
            rollBack();
        } catch (const DatabaseError&) {}  // the first error is the one to report
        noteFailure(error);
        throw;
    }
}

void Database::endWork(WorkEnd end) {
    for (OpenRequest* request : requests_) request->ownWork.reset();
    if (end == WorkEnd::commit && work_ != Work::none)
        for (OpenRequest* request : lockingRequests())
            if (request->database.get() != this) request->keepRest();
    // If the driver drops the remaining rows at the end of a transaction, read them first. In any case read the rows
    // that are returned by a statement that changes data, such as an INSERT with RETURNING, because they belong to the
    // transaction that ends.
    const bool keepsRows = work_ == Work::none || connection().keepsRowsAfter(end);
    for (OpenRequest* request : requests_)
        if (!keepsRows || (request->isFetching && request->statement->changesData())) request->keepRest();
    connection().endWork(end);
    if (end == WorkEnd::commit) ++commits_;
    onWorkEnded(end);
}

void Database::onWorkEnded(WorkEnd end) {
    work_ = Work::none;
    for (const auto& tell : std::exchange(endCallbacks_, {})) tell(end);
}

void Database::whenWorkEnds(std::function<void(WorkEnd)> tell) {
    work_ == Work::none ? tell(WorkEnd::commit) : endCallbacks_.push_back(std::move(tell));
}

void Database::disconnect() {
    if (isComputing_) {
        isLeft_ = true;
        for (OpenRequest* request : requests_) request->close();
        return;
    }
    for (OpenRequest* request : requests_) request->abandon();
    connection_.reset();
    onWorkEnded(WorkEnd::rollBack);
}

bool Database::bindsArguments() const { return bindsParameters_ && connection().infersParameterTypes(); }
bool Database::sendsManyAtOnce() const { return connection().sendsManyAtOnce(); }
bool Database::locksScannedRows() const { return connection().locksScannedRows(); }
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

bool Database::takesNulCharacters() const { return connection().takesNulCharacters(); }

std::u16string Database::likeOperand(std::u16string_view expression) const {
    return connection().likeOperand(expression);
}

std::u16string Database::exactMatchOperand(std::u16string_view column, std::u16string_view table) const {
    return connection().exactMatchOperand(column, partsOf(table));
}

std::optional<DatabaseError> Database::pendingForeignKeyError() const { return connection().pendingForeignKeyError(); }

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

DatabaseValue Database::firstValue(std::u16string_view query, const ResultBinding& binding) {
    if (query.empty()) return {};
    DatabaseRequest request(*this);
    request.prepare(query);
    request.bindResults({binding});
    request.execute();
    RowBlock rows;
    return request.fetch(rows, 1) ? rows.value(0, 0) : DatabaseValue();
}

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

// Keeps the changes since the savepoint. If the savepoint no longer exists, the changes were committed or rolled back,
// for example by a procedure. In this case, throws an error unless it is certain that they were committed.
void Savepoint::keep() {
    if (isOpen_ && database_->commits_ == commitsBefore_) {
        try {
            database_->connection().run(u"RELEASE SAVEPOINT orvex");
        } catch (const DatabaseError&) {
            const std::optional<WorkCounts> ends = database_->endsSinceCall();
            if (!ends || ends->rollbacks > 0) throw;
            database_->onWorkCommitted();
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
    // Whether there were changes before the statement that failed. Earlier work that was not committed counts, too.
    const bool hadChanges = database_->changes_ > changesBefore_ + 1 || database_->work_ == Database::Work::kept;
    if (database_->commits_ != commitsBefore_) return hadChanges;
    const std::optional<WorkCounts> ends = database_->endsSinceCall();
    if (!ends) return false;
    const bool isLost = ends->rollbacks > 0 || database_->connection_->hasLostWork();
    const bool isCommitted = ends->begins > 0 || ends->commits > 0 || !isLost;
    if (isCommitted)
        database_->onWorkCommitted();
    else if (database_->work_ == Database::Work::kept)
        database_->work_ = Database::Work::lost;
    return ends->commits > 0 || (isCommitted && hadChanges);
}

// Executes a command. Returns false if it fails: some databases have no savepoints, and are used without them.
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
        std::size_t end = 0;  // the end of the parameter; a ";" in braces does not end it
        for (bool isInBraces = false; end < text.size() && (isInBraces || text[end] != u';'); ++end) {
            if (text[end] == u'{') isInBraces = true;
            if (text[end] == u'}') isInBraces = !isInBraces && end > 0 && text[end - 1] == u'}';  // }} stands for }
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
