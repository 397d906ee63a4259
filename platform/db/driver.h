// What one kind of database does. What all have in common is in database.cpp.
#pragma once

#include "platform/db/db.h"
#include "platform/db/fetching.h"

#include <functional>

// A prepared statement. It can be executed again and again.
class DatabaseStatement {
public:
    virtual ~DatabaseStatement() = default;

    virtual bool changesData() const = 0;
    virtual std::vector<ResultColumn> describe() = 0;  // after execute() the first row tells more
    virtual void bindResults(std::vector<WantedColumn> columns) = 0;
    virtual void execute(std::span<const DatabaseParameter> parameters) = 0;
    virtual void fetch(RowBlock& rows) = 0;  // fills the block; one that stays empty is the end
    virtual void finish() {}                 // skips the rows still to come, and fails when something behind them did
    virtual void close() = 0;                // gives them up
    virtual std::int64_t rowsMatched() const = 0;
    virtual bool mayBeCut() const { return false; }  // no more rows come, but the last ones may not have been the end

    virtual void add(std::span<const DatabaseParameter> parameters) = 0;
    virtual std::vector<std::int64_t> flush() = 0;

    // Asked every few milliseconds while execute() and fetch() wait for the database, and never throws. False gives the
    // statement up, which fails then. An empty function ends this.
    virtual void setWaitCallback(std::function<bool()> mayGoOn) = 0;
    virtual bool fetchesManyAtOnce() const { return false; }  // then: waiting for one row is as dear as for many

    // Large objects: the first value of the first row, and bytes for the first place.
    virtual std::optional<std::vector<std::uint8_t>> readBytes(std::span<const DatabaseParameter> parameters) = 0;
    virtual void executeWithBytes(std::span<const std::uint8_t> bytes,
                                  std::span<const DatabaseParameter> parameters) = 0;
};

class DatabaseConnection {
public:
    virtual ~DatabaseConnection() = default;

    virtual std::unique_ptr<DatabaseStatement> prepare(std::u16string_view sql) = 0;

    virtual void run(std::u16string_view sql) = 0;  // a command about transactions

    virtual void beginWork() = 0;  // nothing when it has begun
    virtual void endWork(WorkEnd end) = 0;
    // with which a commit would fail
    virtual std::optional<DatabaseError> pendingForeignKeyError() const { return {}; }
    virtual bool hasLostWork() const = 0;        // that has begun: it can't be committed any more
    virtual bool failureSpoilsWork() const = 0;  // the work that has begun, unless it goes back to a savepoint
    virtual void endFailedRead() {}              // outside of any work, so that the next statement finds all in order

    virtual std::optional<WorkCounts> endsOfWork() { return {}; }  // so far; none where procedures can't end it
    // Right behind a rollback: whether the table still has what was changed.
    virtual bool keptChanges(const std::vector<std::u16string>& /*table*/) { return false; }

    // What happens to the rows still to come of other statements
    virtual bool keepsRowsAfter(WorkEnd end) const = 0;
    virtual bool keepsRowsAtBegin() const { return true; }  // of work
    virtual bool hasSeveralResults() const = 0;             // at the same time
    virtual bool readersBlockCommits() const = 0;           // nobody else can commit while there are any

    virtual bool sendsManyAtOnce() const { return false; }
    virtual bool hasProcedures() const = 0;
    // Around a procedure in the midst of other work, which goes on without one that failed
    virtual void beginProcedure() {}
    virtual void takeBackProcedure() {}
    virtual std::unique_ptr<DatabaseStatement> executeProcedure(std::u16string_view call, int resultSet,
                                                                std::span<const DatabaseParameter> parameters) = 0;
    virtual std::int64_t callProcedure(const std::vector<std::u16string>& name,
                                       std::vector<ProcedureArgument>& arguments) = 0;

    // How this database writes things in SQL
    virtual std::u16string quotedPart(std::u16string_view name) const = 0;
    std::u16string quotedName(const std::vector<std::u16string>& parts) const {
        std::u16string name;
        for (const std::u16string& part : parts) name += (name.empty() ? u"" : u".") + quotedPart(part);
        return name;
    }
    virtual std::u16string textLiteral(std::u16string_view text) = 0;
    virtual bool quotesNumbersForColumns() const { return false; }  // so that they take the type of the column
    virtual bool takesNulCharacters() const { return false; }
    virtual std::u16string likeOperand(std::u16string_view expression) const { return std::u16string(expression); }
    virtual std::u16string exactMatchOperand(std::u16string_view column,
                                             const std::vector<std::u16string>& /*table*/) const {
        return std::u16string(column);
    }
    virtual bool locksScannedRows() const { return false; }  // by a change, also those that it doesn't mean
    // "?" for a value, by what stands around it or by the value
    virtual bool infersParameterTypes() const { return true; }
    virtual std::u16string decimalLiteral(const VX_DECIMAL& value) const = 0;
    virtual std::u16string dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const = 0;

    // Whether an INSERT of one row may end with RETURNING and these columns, as far as can be told before.
    virtual bool returnsInserted(const std::vector<std::u16string>& table, std::span<const std::u16string> columns) = 0;
    // Where it can't, the select that answers the value made for the row inserted last. It is empty, or gives no row,
    // when that could belong to another one.
    virtual std::u16string identityQuery(const std::vector<std::u16string>& table, std::u16string_view column) = 0;
    // The same where it can, but answered no row: a trigger has put that into another table.
    virtual std::u16string movedIdentityQuery(const std::vector<std::u16string>& /*table*/,
                                              std::u16string_view /*column*/) {
        return {};
    }
    virtual std::vector<Text> primaryKey(const std::vector<std::u16string>& table) = 0;
    virtual std::vector<DeclaredColumn> tableColumns(const std::vector<std::u16string>& table) = 0;
    // Bytes that a column takes, where more of them would be cut without a failure
    virtual std::optional<std::uint64_t> roomFor(const std::vector<std::u16string>& /*table*/,
                                                 std::u16string_view /*column*/) {
        return {};
    }
    virtual bool isReferredTo(const std::vector<std::u16string>& table) = 0;
    virtual bool hasTable(const std::vector<std::u16string>& name) = 0;
};

struct DriverParameter {
    std::u16string name, value;
};
std::vector<DriverParameter> driverParameters(std::u16string_view text);

std::unique_ptr<DatabaseConnection> connectSqlite(const ConnectParameters& parameters);
std::unique_ptr<DatabaseConnection> connectOdbc(const ConnectParameters& parameters);
