// Databases: connect, ask, fetch, change.
//
// A Database is one connection with the work done on it. Work begins by itself with the first statement that changes
// something and ends with commit() or rollBack(), so rows that were only read lock nobody out. A DatabaseRequest is one
// statement; several may be open on a database at a time, each with rows still to come.
//
// Values are bound, never pasted into SQL. Where a statement must hold them all the same, literal() writes them, and
// that is the only place that escapes.
//
// Every failure is thrown as a DatabaseError and leaves the request closed. The end of the rows is no failure.
//
// A host may cancel, disconnect or let go of anything in an event between two calls: what was open finds no more rows,
// and a request on a closed database fails.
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

    int code() const { return code_; }  // the database's own, or foundHere, or one of the engine
    const Text& text() const { return text_; }
    const char* what() const noexcept override { return plain_.c_str(); }  // the same in UTF-8

private:
    int code_;
    Text text_;
    std::string plain_;
};

constexpr int foundHere = -2;  // the code of failures that no database reported

// Vendor "SQLite": the database is the file. Vendor "ODBC": the server is the data source or a connection string. What
// the vendor has no use for may be empty. Driver parameters are name=value, separated by ";"; Literals=yes asks for
// statements that hold their values.
struct ConnectParameters {
    Text vendor, loginId, loginPassword, server, database, userId, databasePassword, driverParameters;
};

// A value for a place in a statement. Its type counts for null values too.
struct DatabaseParameter {
    DatabaseType type = DatabaseType::text;
    DatabaseValue value;
};

struct ProcedureArgument : DatabaseParameter {
    Text name;
    bool isInput = true, isOutput = false;  // the value of an output is replaced by the call
};

struct ResultColumn {
    Text name;               // as the statement calls it
    Text table, sourceName;  // where its values come from, when the database tells
    Text schema;             // of the table, or what stands before its name in place of one
    DatabaseType type = DatabaseType::unknown;
    int length = 0;             // of a text, in characters
    int digits = 0, scale = 0;  // of a decimal; no digits: nobody knows how many it may have
    bool isIdentity = false, isNullable = true;
    bool keepsDates = false;  // a text, in a database that has no other type for dates and times
    bool isGuessed = false;   // the type is that of its first value: the database gives the column none
};

// How the values of a result column are wanted.
struct ResultBinding {
    DatabaseType type = DatabaseType::unknown;  // unknown: the column is not wanted
    int scale = 0;                              // a decimal comes with at least so many places
    bool isKey = false;                         // a number that a double does not hold exactly is a failure
    // For values that find their row again: a decimal comes with exactly so many places, and the block tells where it,
    // or a floating number, is not what the database holds.
    bool isRounded = false;
};

// What the catalogue says of a column of a table
struct DeclaredColumn {
    Text name;
    bool isComputed = false;   // by the database, which takes no value for it
    bool isComparable = true;  // with a value, in a condition
    bool takesNumbers = true;  // as they are; else a literal for it is a text
    bool mayBeFilled = true;   // with blanks, up to its length
};

// A length for texts that the database does not limit.
constexpr int unlimitedTextLength = 32766;

// Whether values of a result column can come as this type. A column without a type of its own gives any.
bool canFetchAs(DatabaseType column, DatabaseType wanted);
bool canFetchAs(const ResultColumn& column, DatabaseType wanted);

// What the database makes or changes of a row that is inserted: its keys
struct NewRowColumns {
    Text table;
    std::vector<std::u16string> names;  // as they stand in statements
    std::vector<ResultBinding> bindings;
    std::optional<std::size_t> numbered;  // the one that gets a number, for a database that tells nothing else
};

class DatabaseConnection;  // platform/db/driver.h
struct OpenRequest;        // platform/db/database.cpp
class KeptWork;            // there too
class DatabaseRequest;
enum class WorkEnd : std::uint8_t { commit, rollBack };
struct WorkCounts {                              // that statements brought, such as those of a procedure
    int begins = 0, commits = 0, rollbacks = 0;  // a begin commits what was before
};

class Database : public std::enable_shared_from_this<Database> {
public:
    static std::shared_ptr<Database> connect(const ConnectParameters& parameters);
    explicit Database(std::unique_ptr<DatabaseConnection> connection);
    ~Database();  // what was not committed is rolled back

    void commit();
    void rollBack();
    void commitOrRollBack();  // for those who leave nothing behind when they fail
    // Called once, when the work done so far is stored or taken back; at once where there is none.
    void whenWorkEnds(std::function<void(WorkEnd)> tell);
    void disconnect();  // open requests end with it

    // The last one of any statement, for those who only hear that something failed
    const std::optional<DatabaseError>& lastFailure() const { return lastFailure_; }
    void noteFailure(std::optional<DatabaseError> failure) { lastFailure_ = std::move(failure); }

    // Questions with an answer for each database, to be asked once for an operation
    bool bindsParameters() const { return bindsParameters_; }  // "?" in statements; else they hold literals
    bool bindsArguments() const;  // also where people write what stands around them, as in a select
    bool hasProcedures() const;
    bool sendsManyAtOnce() const;   // rows that are added to a statement
    bool locksScannedRows() const;  // by a change, also those that it doesn't mean

    // Names and values as they stand in a statement for this database. A name may be dotted; each part is quoted.
    std::u16string quotedName(std::u16string_view dottedName) const;
    std::u16string literal(const DatabaseParameter& value) const;
    std::u16string literalForColumn(const DatabaseParameter& value) const;  // compared with one, or stored in it
    bool takesNulCharacters() const;                                        // in the midst of texts
    // An expression before LIKE, so that the pattern meets the text without the blanks that fill it up
    std::u16string likeOperand(std::u16string_view expression) const;
    // A column before "=", where "ann" would be found as "Änn" or "ANN"
    std::u16string exactMatchOperand(std::u16string_view column, std::u16string_view table) const;

    // What keeps the work from being committed, though nothing failed: a reference to a row that is not there.
    std::optional<DatabaseError> pendingForeignKeyError() const;

    // The catalogue
    std::vector<Text> primaryKey(std::u16string_view table);
    std::vector<DeclaredColumn> tableColumns(std::u16string_view table) const;  // none of what is no table, like a view
    bool isReferredTo(std::u16string_view table);  // by foreign keys, also its own; and where nobody can tell
    bool hasTable(std::u16string_view name);       // or view; asking does no harm to the work that has begun

    bool isComputing() const { return isComputing_; }  // for a request that waits, and can do nothing else

    // The large object of one row. `row` is the condition behind WHERE, with "?" for the values.
    struct LargeObject {
        std::u16string_view table, column;
        std::u16string_view row;
        std::span<const DatabaseParameter> values;
    };
    std::optional<std::vector<std::uint8_t>> readLargeObject(const LargeObject& place);    // none: no row, or null
    bool writeLargeObject(const LargeObject& place, std::span<const std::uint8_t> bytes);  // false: no such row

private:
    friend class DatabaseRequest;
    friend class Savepoint;
    friend struct OpenRequest;
    friend class KeptWork;
    DatabaseConnection& connection() const;  // throws when it is closed
    DatabaseConnection& readyConnection();   // for another statement

    // What was not committed yet
    enum class Work : std::uint8_t {
        none,
        begun,  // and nothing was done that has to stay
        kept,
        lost,  // taken back although nobody asked for that
    };
    void beginWork();
    void onWorkCommitted();  // by a procedure; what was changed behind that is new work
    std::optional<WorkCounts> endsSinceCall();
    void keepWork();      // a step of it succeeded
    void endEmptyWork();  // so that nobody is locked out
    void endFailedRead();
    bool hasLostWork();
    void checkWork();  // throws when it is lost
    void endWork(WorkEnd end);
    DatabaseValue firstValue(std::u16string_view query, const ResultBinding& binding);  // null without a query
    void onWorkEnded(WorkEnd end);

    std::unique_ptr<DatabaseConnection> connection_;
    Work work_ = Work::none;
    std::vector<std::function<void(WorkEnd)>> endCallbacks_;
    int savepoints_ = 0;                    // open ones
    int commits_ = 0;                       // so far; each one ends the savepoints before it
    int changes_ = 0;                       // statements that were to change something, so far
    std::optional<WorkCounts> endsBefore_;  // the first call of a procedure within a savepoint
    bool isComputing_ = false;
    bool isLeft_ = false, isRolledBack_ = false;  // meanwhile: whoever waits for the rows does the rest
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

    // For many statements within a savepoint, which is to go when one of them fails. Else each one is made safe by
    // itself, which can take longer than the statement.
    void useSavepoint(const Savepoint& savepoint);

    // The text that is prepared already costs nothing, so an update may prepare the statement of each row.
    void prepare(std::u16string_view sql);
    std::vector<ResultColumn> describe();
    void bindResults(const std::vector<ResultBinding>& columns);  // else each column comes as its own type
    void execute(std::span<const DatabaseParameter> parameters = {});

    // In place of prepare() and execute(), for an INSERT of one row. Answers what that very row has in the columns, and
    // null where the database does not tell.
    std::vector<DatabaseValue> insert(std::u16string_view sql, std::span<const DatabaseParameter> parameters,
                                      const NewRowColumns& columns);

    // Asked every few milliseconds while the database computes rows, so that windows stay alive. False gives them up:
    // there are none then. Whatever else wants the same database meanwhile fails.
    void setWaitCallback(std::function<bool()> mayGoOn);

    // The next rows, at most `limit`. False after the last one, and after cancel().
    bool fetch(RowBlock& rows, int limit = 1000);

    // Rows that the last statement found to change, also those that already held the new values.
    std::int64_t rowsMatched() const;

    // In place of prepare() and execute(), for a text that procedureCall() of sql_text.h knows.
    void executeProcedure(std::u16string_view text, std::span<const DatabaseParameter> parameters = {});
    // A call without rows. Answers the rows it matched, as far as the database tells, else 1.
    std::int64_t callProcedure(std::u16string_view name, std::vector<ProcedureArgument>& arguments);

    // For a statement that is prepared to be described only: a column whose type the database does not tell has that of
    // its value in the first row.
    std::vector<ResultColumn> describeFully();

    // Many rows for one statement: add() each, then flush(). What each row matched stands in the order of adding. The
    // rows may travel together, so a failure of one comes with any later call, and none of its companions stays.
    void add(std::span<const DatabaseParameter> parameters);
    std::vector<std::int64_t> flush();

    // The next fetch may be long away, and rows still to come can keep others from changing the database. True when
    // they do: then readAhead() is to be called whenever there is time, until it answers false. What this program
    // changes itself need not wait for that.
    bool pause();
    bool readAhead();

    void cancel();  // closes the statement; there are no more rows

private:
    std::unique_ptr<OpenRequest> open_;
};

// Changes made while it lives are taken back, unless it is told to keep them. The work before them stays.
class Savepoint {
public:
    enum class Around : std::uint8_t { changes, statement };  // one that begins work by itself, when it needs any
    explicit Savepoint(Database& database, Around what = Around::changes);
    ~Savepoint() { takeBack({}); }
    Savepoint(const Savepoint&) = delete;
    Savepoint& operator=(const Savepoint&) = delete;

    void keep();  // throws when there is nothing left to keep
    // Whether the database has none of the changes. Some tables can't take them back, which it only tells of the one
    // that is named; and a procedure may have committed them.
    bool takeBack(std::u16string_view table);
    bool isOpen() const { return isOpen_; }  // false for a database that has none

private:
    bool run(std::u16string_view sql);
    bool wasStored();  // when it is gone
    void end();

    std::shared_ptr<Database> database_;
    int commitsBefore_ = 0, changesBefore_ = 0;
    bool isOpen_ = false, hasEnded_ = false;
};

// The database behind a transaction that a host opened (include/orvex/database.h), or none.
std::shared_ptr<Database> findDatabase(VX_HANDLE transaction);
