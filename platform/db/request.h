// The state of a DatabaseRequest. The class Database uses it, too, for example to read the remaining rows before a
// transaction ends.
#pragma once

#include "platform/db/driver.h"

#include <deque>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// Protects the changes in the current transaction while a statement is executed. In some databases, one failure makes
// the whole transaction useless, so each statement gets a savepoint there. `isCovered` is true if the caller rolls back
// after a failure anyway, for example to a savepoint of its own. If no statement of the transaction has succeeded and
// no savepoint is open, the destructor ends the transaction, because its locks could keep other connections waiting.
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

// A statement, and those of its rows that were read from the database, but not returned by fetch() yet.
struct OpenRequest {
    explicit OpenRequest(Database& owner) : database(owner.shared_from_this()) { owner.requests_.push_back(this); }
    ~OpenRequest() {
        if (ownWork) close();
        goOn();
        std::erase(database->requests_, this);
    }

    void set(std::unique_ptr<DatabaseStatement> next);
    void reuse();
    bool tryToPrepare(const std::u16string& text);  // returns false if the database refuses the text
    DatabaseStatement& prepared() const;
    // Closes the previous result, and begins a transaction if the statement may change data.
    DatabaseStatement& start();
    void checkBatch() const;
    void close();
    void abandon();  // frees the statement, because the connection is about to be closed
    void endOwnWork();
    void leaveOwnWork();  // works like endOwnWork(), but throws no error

    std::vector<ResultColumn> describe();
    void bind(const std::vector<ResultBinding>& bindings);
    void bindAsDescribed();
    bool fetch(RowBlock& rows, int limit);
    void readNext(RowBlock& rows);
    bool keepBlock();
    void keepRest();  // reads all rows that are left into memory, so that the statement no longer needs the database
    // Called if the driver may have dropped some of the rows that were still to be fetched. Reads the remaining ones
    // into memory. After the last of them, fetch() throws an error.
    void loseRest();
    bool pause();
    void goOn();

    template <class Action>
    // Runs an action that may take long, and calls mayGoOn() meanwhile. Returns false if the action was given up.
    bool compute(Action action);
    bool askWhetherToGoOn();

    template <class Action>
    auto guarded(Action action);  // Runs an action. If it fails, closes the request and throws the error.

    std::shared_ptr<Database> database;
    std::unique_ptr<DatabaseStatement> statement;
    std::u16string sql;  // the text of the statement; empty if it must be prepared again
    bool isFetching = false, isAdding = false;
    // Whether a procedure that returns rows was called. Its results are returned one after another, and some databases
    // can do nothing else meanwhile.
    bool isCall = false;
    bool isCovered = false;  // a savepoint is set already, see useSavepoint()
    bool isPaused = false, locksOut = false;

    // How to end the transaction of a procedure after its last row, or when the request is closed. Only set if the
    // procedure returns rows, and if no transaction was open before it. The text of the call does not show whether the
    // procedure changes something. So the transaction is committed, unless there was an error, or the request is closed
    // before its columns were bound.
    std::optional<WorkEnd> ownWork;

    bool isBound = false;
    std::vector<DatabaseType> types;
    std::optional<bool> returnsInserted;  // whether an INSERT can return the new row; not set before the first INSERT

    std::deque<RowBlock> kept;
    int rowsTaken = 0;  // how many rows of kept.front() were already fetched
    std::exception_ptr failureOfRest;

    std::function<bool()> mayGoOn;
    bool isComputing = false, isGivenUp = false;
    std::exception_ptr failureWhileWaiting;
};

// Returns the paused requests of this thread whose rows keep other connections from committing.
std::vector<OpenRequest*> lockingRequests();
