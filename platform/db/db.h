// Databases: connect, fetch rows, and change them.
//
// A Database is a connection. Its transaction is called work here. Work begins by itself with the first statement that
// may change something, and ends with commit() or rollBack(). If executeProcedure() has begun the work, this work ends
// with the request at the latest (see OpenRequest::ownWork). Reading alone begins no work, so no locks remain after the
// last row. A DatabaseRequest executes one statement at a time. Several requests of a database can be open at the same
// time, each with rows that are still to be fetched.
//
// Pass values as parameters, and don't write them into the SQL. If a statement has to contain a value, write it with
// literal() or literalForColumn(), which escape it.
//
// Failures are thrown as a DatabaseError. If a statement fails while it is executed or its rows are fetched, its
// request is closed. The end of the rows is not a failure.
//
// Between two calls of these functions, the program may get an event in which it cancels a request or disconnects. A
// cancelled request has no more rows, and a request of a closed database throws an error.
#pragma once

#include "orvex/types.h"
#include "platform/db/row_block.h"

#include <cstdint>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

class DatabaseError : public std::exception {
public:
    DatabaseError(int code, std::u16string_view text);

    // Returns the error code of the database or of the engine, or the constant `foundHere`.
    int code() const { return code_; }
    const Text& text() const { return text_; }
    const char* what() const noexcept override { return plain_.c_str(); }  // returns text() in UTF-8

private:
    int code_;
    Text text_;
    std::string plain_;
};

constexpr int foundHere = -2;  // the code of a DatabaseError for which the database has not reported a code

// For the vendor "SQLite", `database` is the file. For "ODBC", `server` is the data source or a connection string. What
// the vendor does not need may be empty. Driver parameters are name=value, separated by ";". With Literals=yes, values
// are written into the statements and not bound, except large objects and the arguments of callProcedure().
struct ConnectParameters {
    Text vendor, loginId, loginPassword, server, database, userId, databasePassword, driverParameters;
};

// A value for a "?" in a statement. A null value needs a type, too.
struct DatabaseParameter {
    DatabaseType type = DatabaseType::text;
    DatabaseValue value;
};

struct ProcedureArgument : DatabaseParameter {
    Text name;
    bool isInput = true, isOutput = false;  // the call replaces the value of an output
};

struct ResultColumn {
    Text name;               // the name in the result
    Text table, sourceName;  // the table and column from which the values come, if the database reports them
    Text schema;             // the schema of the table, or its database if the server has no schemas; may be empty
    DatabaseType type = DatabaseType::unknown;
    int length = 0;  // the maximum length of a text column, in characters
    // The digits and decimal places of a decimal. `digits` is 0 if unknown. If a decimal has no limits, some drivers
    // report limits of their own.
    int digits = 0, scale = 0;
    bool isIdentity = false, isNullable = true;
    bool keepsDates = false;  // a text that may be a date or time, because the database has no types for them
    bool isGuessed = false;   // the database reports no type, so it was guessed from the rows of the result
};

// How the values of a result column are to be fetched.
struct ResultBinding {
    DatabaseType type = DatabaseType::unknown;  // unknown if the column is not needed
    int scale = 0;                              // the minimum number of decimal places of a decimal
    // For keys. Fetching fails if a number is so large that a double may have rounded it, because another row could
    // have the rounded key.
    bool isKey = false;
    // Rounds decimals to exactly `scale` places. If a value was rounded or converted, a condition that compares the
    // column with the new value might not find the row. RowBlock::unrounded then has the original value.
    bool isRounded = false;
};

// What the catalogue says about a column of a table
struct DeclaredColumn {
    Text name;
    bool isComputed = false;   // the database computes the column, and accepts no value for it
    bool isComparable = true;  // a condition can compare the column with a value
    bool takesNumbers = true;  // the column accepts numbers as literals; otherwise they have to be written as texts
    // Whether the texts may be filled with spaces up to the length of the column. True unless the catalogue says that
    // they are not.
    bool mayBeFilled = true;
};

// The length that is reported for text columns without a limit, and through ODBC also for columns with a higher limit.
constexpr int unlimitedTextLength = 32766;

// Whether values of a result column may be fetched as this type. If the type of the column is unknown, any type is
// possible.
bool canFetchAs(DatabaseType column, DatabaseType wanted);
bool canFetchAs(const ResultColumn& column, DatabaseType wanted);

// The columns to read after an INSERT, because the database may have set or changed their values: the keys, and the
// automatic number.
struct NewRowColumns {
    Text table;
    std::vector<std::u16string> names;  // the names as they are written in statements
    std::vector<ResultBinding> bindings;
    // The index of the column with an automatic number. Some databases can return only this number of a new row, not
    // its other values.
    std::optional<std::size_t> numbered;
};

class DatabaseConnection;  // platform/db/driver.h
struct OpenRequest;        // platform/db/request.h
class KeptWork;            // platform/db/request.h
class DatabaseRequest;
enum class WorkEnd : std::uint8_t { commit, rollBack };
// How often the statements BEGIN, COMMIT and ROLLBACK were executed, also in procedures. Only MariaDB and MySQL report
// these numbers.
struct WorkCounts {
    int begins = 0, commits = 0, rollbacks = 0;  // BEGIN also commits the work before it
    int undone = 0;  // how often the changes of a statement or a transaction were undone, for whatever reason
};
// Returns what has happened between two counts. If the database seems to have rolled back the transaction itself, for
// example after a deadlock, this counts as a rollback, too. Use it only if a savepoint has disappeared meanwhile.
WorkCounts workEndedBetween(const WorkCounts& before, const WorkCounts& now);

// A connection to a database, and the work on it.
//
// A database can undo more than the statement that failed, for example when the disk is full or the connection breaks.
// Then everything since the last commit is lost. From that moment on, all changes and commit() fail until rollBack() is
// called. Otherwise half of the work could be saved by accident.
class Database : public std::enable_shared_from_this<Database> {
public:
    static std::shared_ptr<Database> connect(const ConnectParameters& parameters);
    explicit Database(std::unique_ptr<DatabaseConnection> connection);
    ~Database();  // rolls back what was not committed

    void commit();
    void rollBack();
    void commitOrRollBack();  // Commits the work. If that fails, rolls it back and throws the error.
    // Calls the function once, when the current work is committed or rolled back. If there is no work, calls it
    // immediately.
    void whenWorkEnds(std::function<void(WorkEnd)> tell);
    void disconnect();  // also closes all open requests

    // The error that was last passed to noteFailure(), for code that only knows that something has failed.
    const std::optional<DatabaseError>& lastFailure() const { return lastFailure_; }
    void noteFailure(std::optional<DatabaseError> failure) { lastFailure_ = std::move(failure); }

    // Properties of the database. Some of these functions ask the driver each time, so do not call them for every row.
    //
    // Whether statements can contain "?" for values. Otherwise values have to be written as literals.
    bool bindsParameters() const { return bindsParameters_; }
    // Whether "?" can also be used for arguments in selects that people write. In such a select, some databases cannot
    // find out the type of a "?".
    bool bindsArguments() const;
    bool hasProcedures() const;
    bool sendsManyAtOnce() const;   // whether rows passed to add() are sent together
    bool locksScannedRows() const;  // whether an UPDATE should use an index, so that it locks fewer rows

    // Return names and values as they are written in a statement for this database. A dotted name is quoted part by
    // part.
    std::u16string quotedName(std::u16string_view dottedName) const;
    std::u16string literal(const DatabaseParameter& value) const;
    // Returns a literal for a value that is compared with a column or stored in it.
    std::u16string literalForColumn(const DatabaseParameter& value) const;
    bool takesNulCharacters() const;  // whether texts in statements can contain NUL characters (U+0000)
    // Returns what to write before LIKE to search an expression, or before "=" to compare a column as a text. In
    // PostgreSQL, this removes the spaces with which the database fills a char(n).
    std::u16string likeOperand(std::u16string_view expression) const;
    // Returns what to write before "=" to search a column. If the database is known to ignore case or accents, this
    // makes the comparison exact, so that "ann" does not find "Änn" or "ANN".
    std::u16string exactMatchOperand(std::u16string_view column, std::u16string_view table) const;

    // Returns an error if a commit would fail now because a foreign key refers to a row that does not exist. Only the
    // built-in SQLite can tell.
    std::optional<DatabaseError> pendingForeignKeyError() const;

    // The catalogue
    std::vector<Text> primaryKey(std::u16string_view table);
    // Returns the columns of a table. The result is empty for a view, and if there is no such table.
    std::vector<DeclaredColumn> tableColumns(std::u16string_view table) const;
    // Whether foreign keys of any table, also of this one, refer to the table. Also true if the database cannot tell.
    bool isReferredTo(std::u16string_view table);
    // Whether there is such a table or view. This only asks the catalogue, so a missing table does not make the current
    // transaction useless, as a failed select could.
    bool hasTable(std::u16string_view name);

    // Whether a request is still waiting for the database. Meanwhile, no other statement can be executed.
    bool isComputing() const { return isComputing_; }

    // The large object of one row. `row` is the condition after WHERE, with "?" for the values.
    struct LargeObject {
        std::u16string_view table, column;
        std::u16string_view row;
        std::span<const DatabaseParameter> values;
    };
    // Reads a large object. Returns std::nullopt if there is no such row, or if the value is null.
    std::optional<std::vector<std::uint8_t>> readLargeObject(const LargeObject& place);
    // Replaces a large object. Returns false if there is no such row.
    bool writeLargeObject(const LargeObject& place, std::span<const std::uint8_t> bytes);

private:
    friend class DatabaseRequest;
    friend class Savepoint;
    friend struct OpenRequest;
    friend class KeptWork;
    DatabaseConnection& connection() const;  // throws if the connection is closed, or if a request is waiting for it
    // Returns the connection for another statement. If necessary, first reads the rows that are still to be fetched.
    DatabaseConnection& readyConnection();

    // The state of the work that is not committed yet.
    enum class Work : std::uint8_t {
        none,
        begun,  // no changes yet, or only those of a Savepoint object that still exists
        kept,
        lost,  // was or may have been rolled back, but not by rollBack()
    };
    void beginWork();
    void onWorkCommitted();  // Called when a procedure has committed the work. Later changes are new work.
    std::optional<WorkCounts> endsSinceCall();
    // Notes that there are changes to commit. Called after a statement has succeeded. Does nothing while a Savepoint
    // object exists, because the changes may still be rolled back. Savepoint::keep() then calls this function again.
    void keepWork();
    void endEmptyWork();  // ends work without changes or savepoints, because its locks may keep others waiting
    void endFailedRead();
    bool hasLostWork();
    void checkWork();  // throws if the work is lost (Work::lost)
    void endWork(WorkEnd end);
    // Returns the first value in the result of a query. Null if the query is empty or finds no row.
    DatabaseValue firstValue(std::u16string_view query, const ResultBinding& binding);
    void onWorkEnded(WorkEnd end);

    std::unique_ptr<DatabaseConnection> connection_;
    Work work_ = Work::none;
    std::vector<std::function<void(WorkEnd)>> endCallbacks_;
    int savepoints_ = 0;  // the number of Savepoint objects that have not ended, even if isOpen() is false
    int commits_ = 0;     // the number of commits so far; each one ends all savepoints before it
    int changes_ = 0;     // the number of calls of beginWork(), which precedes each change or batch of changes
    // Set by the first callProcedure() after a savepoint was opened: the counts before this call.
    std::optional<WorkCounts> endsBefore_;
    bool isComputing_ = false;
    // Whether disconnect() or rollBack() has to wait until a running request has ended. OpenRequest::compute() then
    // calls the function again.
    bool isLeft_ = false, isRolledBack_ = false;
    std::vector<OpenRequest*> requests_;
    std::optional<DatabaseError> lastFailure_;
    bool bindsParameters_ = true;
};

class Savepoint;

class DatabaseRequest {
public:
    explicit DatabaseRequest(Database& database);
    ~DatabaseRequest();
    DatabaseRequest(DatabaseRequest&&) noexcept;
    DatabaseRequest& operator=(DatabaseRequest&&) noexcept;

    // Keeps the following statements from getting a savepoint each, which can take longer than the statement itself.
    // Call this before many statements within a savepoint, if you will roll back to it when one of them fails.
    void useSavepoint(const Savepoint& savepoint);

    // Prepares a statement. Preparing the same text again costs nothing, so an update can do it for each row.
    void prepare(std::u16string_view sql);
    std::vector<ResultColumn> describe();
    // Sets the types in which the columns are fetched. Without this call, they are the types of the database, and large
    // objects are not fetched.
    void bindResults(const std::vector<ResultBinding>& columns);
    void execute(std::span<const DatabaseParameter> parameters = {});

    // Inserts one row. Replaces prepare() and execute(). Returns the values that the new row has in `columns`. A value
    // is null if the database does not report it.
    std::vector<DatabaseValue> insert(std::u16string_view sql, std::span<const DatabaseParameter> parameters,
                                      const NewRowColumns& columns);

    // Sets a function that is called every few milliseconds while the database computes rows, so that windows still
    // react. If the function returns false, the request is given up and reads no more rows. While the function runs, no
    // other statement of this database can be executed.
    void setWaitCallback(std::function<bool()> mayGoOn);

    // Fetches the next rows, at most `limit`. Returns false after the last row, and after cancel().
    bool fetch(RowBlock& rows, int limit = 1000);

    // Returns how many rows the last change has matched, including rows that already had the new values.
    std::int64_t rowsMatched() const;

    // Calls a procedure that returns rows. Replaces prepare() and execute(). The text must be a call that
    // procedureCall() recognizes (sql_text.h).
    void executeProcedure(std::u16string_view text, std::span<const DatabaseParameter> parameters = {});
    // Calls a procedure without fetching rows. Returns how many rows the procedure has changed, or another number above
    // 0 if this is not known. 0 means that it has probably changed nothing.
    std::int64_t callProcedure(std::u16string_view name, std::vector<ProcedureArgument>& arguments);

    // Describes a statement that was prepared only for this purpose. If the database does not report the type of a
    // column, executes the statement, and takes the type from a value if possible. Otherwise the column becomes a text.
    std::vector<ResultColumn> describeFully();

    // Executes a statement for many rows: call add() for each row, then flush(). For each call of add(), flush()
    // returns how many rows of the table the statement has matched. Several rows may be sent together. So if one of
    // them fails, any later call may throw the error. Roll back then, because other rows may have been stored.
    void add(std::span<const DatabaseParameter> parameters);
    std::vector<std::int64_t> flush();

    // Call pause() if it may take long until the next fetch. If it returns true, the rows that are still to be fetched
    // keep other connections from changing the database. Then call readAhead() whenever there is time, until it returns
    // false. The remaining rows never keep this connection itself from changing the database.
    bool pause();
    bool readAhead();

    void cancel();  // closes the statement; there are no more rows

private:
    std::unique_ptr<OpenRequest> open_;
};

// Rolls back all changes that were made while this object existed, unless keep() was called. Earlier work is not
// affected. If isOpen() is false and there was earlier work, the changes stay.
class Savepoint {
public:
    // `changes` begins a transaction if there is none. `statement` does not: the savepoint is for a single statement,
    // whose request begins the transaction if necessary.
    enum class Around : std::uint8_t { changes, statement };
    explicit Savepoint(Database& database, Around what = Around::changes);
    ~Savepoint() { takeBack({}); }
    Savepoint(const Savepoint&) = delete;
    Savepoint& operator=(const Savepoint&) = delete;

    void keep();  // throws if the changes are lost, or may be lost
    // Rolls back the changes. Returns false if the database still has some of them, because a procedure has committed
    // them, or because the table cannot roll back. Only the named table is checked for that.
    bool takeBack(std::u16string_view table);
    bool isOpen() const { return isOpen_; }  // false if no savepoint could be set, as in databases that have none

private:
    bool run(std::u16string_view sql);
    bool wasStored();  // Whether the changes were committed. Called if the savepoint no longer exists.
    void end();

    std::shared_ptr<Database> database_;
    int commitsBefore_ = 0, changesBefore_ = 0;
    bool isOpen_ = false, hasEnded_ = false;
};

// Returns the database of a transaction that the program has opened (include/orvex/database.h), or null.
std::shared_ptr<Database> findDatabase(VX_HANDLE transaction);
