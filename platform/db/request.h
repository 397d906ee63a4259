// A statement that runs, inside db.h: what a request and its database know of each other.
#pragma once

#include "platform/db/driver.h"

#include <deque>
#include <exception>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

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
    void loseRest();  // the same with those that have come, and others are missing
    bool pause();
    void goOn();

    template <class Action>
    bool compute(Action action);  // guarded, and may take long. False when it was given up
    bool askWhetherToGoOn();

    template <class Action>
    auto guarded(Action action);  // a failure leaves nothing open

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

// Of this thread: those whose rows still to come keep other connections from committing
std::vector<OpenRequest*> lockingRequests();
