// The interface of a database driver. SQLite and ODBC implement it. What all databases have in common is in
// database.cpp and request.cpp.
#pragma once

#include "platform/db/db.h"
#include "platform/db/fetching.h"

#include <functional>

// A prepared statement. It can be executed several times, but has to be prepared again after an error.
class DatabaseStatement {
public:
    virtual ~DatabaseStatement() = default;

    virtual bool changesData() const = 0;
    // Returns the columns of the result. If the database does not report the type of a column, some drivers take it
    // from the values of the result, but only after execute().
    virtual std::vector<ResultColumn> describe() = 0;
    virtual void bindResults(std::vector<WantedColumn> columns) = 0;
    virtual void execute(std::span<const DatabaseParameter> parameters) = 0;
    virtual void fetch(RowBlock& rows) = 0;  // adds rows to the block, or none after the last row
    // Skips the remaining rows and results of a procedure. Throws if one of its statements fails meanwhile.
    virtual void finish() {}
    virtual void close() = 0;  // discards the rows that are left
    virtual std::int64_t rowsMatched() const = 0;
    // Shows whether the driver may have dropped rows without an error when a transaction began or ended. Call this
    // before and after. If the result has changed from false to true, rows may be missing.
    virtual bool mayBeCut() const { return false; }

    virtual void add(std::span<const DatabaseParameter> parameters) = 0;
    virtual std::vector<std::int64_t> flush() = 0;

    // Sets a function that is called every few milliseconds while the database computes the result of execute() or
    // fetch(). It must not throw. If it returns false, the statement is cancelled, so execute() or fetch() may throw an
    // error. An empty function ends the calls.
    virtual void setWaitCallback(std::function<bool()> mayGoOn) = 0;
    virtual bool fetchesManyAtOnce() const { return false; }  // whether waiting for one row takes as long as for many

    // Large objects. readBytes() returns the first value of the first row. executeWithBytes() uses the bytes for the
    // first "?".
    virtual std::optional<std::vector<std::uint8_t>> readBytes(std::span<const DatabaseParameter> parameters) = 0;
    virtual void executeWithBytes(std::span<const std::uint8_t> bytes,
                                  std::span<const DatabaseParameter> parameters) = 0;
};

class DatabaseConnection {
public:
    virtual ~DatabaseConnection() = default;

    virtual std::unique_ptr<DatabaseStatement> prepare(std::u16string_view sql) = 0;

    virtual void run(std::u16string_view sql) = 0;  // executes a command such as SAVEPOINT

    virtual void beginWork() = 0;  // does nothing if work has begun already
    virtual void endWork(WorkEnd end) = 0;
    // Returns an error if a commit would fail now because of a foreign key. std::nullopt also if the database cannot
    // tell.
    virtual std::optional<DatabaseError> pendingForeignKeyError() const { return {}; }
    // Whether the current work has to be taken for lost, because the database may have rolled it back, for example
    // after a deadlock or a failed commit.
    virtual bool hasLostWork() const = 0;
    // Whether a failed statement makes all current work useless, unless it is rolled back to a savepoint.
    virtual bool failureSpoilsWork() const = 0;
    // Cleans up after a select that has failed outside of a transaction, so that the next statement can be executed.
    virtual void endFailedRead() {}

    // Returns how often this connection has ended a transaction or undone changes until now (see WorkCounts), or
    // std::nullopt if the database does not report these numbers.
    virtual std::optional<WorkCounts> endsOfWork() { return {}; }
    // Whether a table still has its changes after a rollback. Call it directly after the rollback.
    virtual bool keptChanges(const std::vector<std::u16string>& /*table*/) { return false; }

    // What happens to statements that still have rows to be fetched
    virtual bool keepsRowsAfter(WorkEnd end) const = 0;  // whether the rows survive the end of the transaction
    // Whether the rows can still be fetched after a new transaction has begun.
    virtual bool keepsRowsAtBegin() const { return true; }
    // Whether several statements can have rows to be fetched at the same time.
    virtual bool hasSeveralResults() const = 0;
    // Whether rows that are still to be fetched keep other connections from committing.
    virtual bool readersBlockCommits() const = 0;

    virtual bool sendsManyAtOnce() const { return false; }
    virtual bool hasProcedures() const = 0;
    // If a transaction is open, call beginProcedure() before a procedure that returns rows. If the procedure fails
    // while its rows are fetched, call takeBackProcedure() to roll back its changes.
    virtual void beginProcedure() {}
    virtual void takeBackProcedure() {}
    virtual std::unique_ptr<DatabaseStatement> executeProcedure(std::u16string_view call, int resultSet,
                                                                std::span<const DatabaseParameter> parameters) = 0;
    virtual std::int64_t callProcedure(const std::vector<std::u16string>& name,
                                       std::vector<ProcedureArgument>& arguments) = 0;

    // How names and values are written in the SQL of this database
    virtual std::u16string quotedPart(std::u16string_view name) const = 0;
    std::u16string quotedName(const std::vector<std::u16string>& parts) const {
        std::u16string name;
        for (const std::u16string& part : parts) name += (name.empty() ? u"" : u".") + quotedPart(part);
        return name;
    }
    virtual std::u16string textLiteral(std::u16string_view text) = 0;
    // Whether a number must be written as a text, such as '12.5', if it is compared with a column or stored in it. The
    // database then gives the text the type of the column. Columns that are known to take numbers don't need this.
    virtual bool quotesNumbersForColumns() const { return false; }
    virtual bool takesNulCharacters() const { return false; }
    virtual std::u16string likeOperand(std::u16string_view expression) const { return std::u16string(expression); }
    virtual std::u16string exactMatchOperand(std::u16string_view column,
                                             const std::vector<std::u16string>& /*table*/) const {
        return std::u16string(column);
    }
    virtual bool locksScannedRows() const { return false; }  // see Dialect
    // Whether the database can find out the type of every "?", from the text around it or from the value.
    virtual bool infersParameterTypes() const { return true; }
    virtual std::u16string decimalLiteral(const VX_DECIMAL& value) const = 0;
    virtual std::u16string dateTimeLiteral(const VX_DATETIME& value, DatabaseType type) const = 0;

    // Whether to try RETURNING with these columns in an INSERT of one row. Some databases refuse it only when the
    // INSERT is prepared.
    virtual bool returnsInserted(const std::vector<std::u16string>& table, std::span<const std::u16string> columns) = 0;
    // Returns the select for the automatic number of the last inserted row, for an INSERT without RETURNING. Empty if
    // there is no such select.
    virtual std::u16string identityQuery(const std::vector<std::u16string>& table, std::u16string_view column) = 0;
    // Returns the select for the automatic number if an INSERT with RETURNING has returned no row, because a trigger
    // has put the row into another table.
    virtual std::u16string movedIdentityQuery(const std::vector<std::u16string>& /*table*/,
                                              std::u16string_view /*column*/) {
        return {};
    }
    virtual std::vector<Text> primaryKey(const std::vector<std::u16string>& table) = 0;
    virtual std::vector<DeclaredColumn> tableColumns(const std::vector<std::u16string>& table) = 0;
    // Returns the maximum size of a value of the column in bytes. Only for databases that may cut longer values without
    // an error.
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
