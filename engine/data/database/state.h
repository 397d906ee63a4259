// What a report keeps about its database, and the steps that retrieve, reselect and update have in common.
#pragma once

#include "engine/data/database/connection.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/statement.h"
#include "engine/data/delegates.h"

#include <algorithm>
#include <chrono>
#include <memory>
#include <optional>
#include <vector>

// Decides how often the window can handle messages while rows arrive: often enough that the user sees the rows and can
// stop, but so rarely that it usually takes only a small part of the time.
class WindowTurns {
public:
    // Returns the result of `work`, or true if it is too early to call it.
    template <class Work>
    bool take(Work work) {
        const Clock::time_point start = Clock::now();
        if (start < next_) return true;
        const bool answer = work();
        const Clock::time_point end = Clock::now();
        next_ = end + std::clamp<Clock::duration>(3 * (end - start), shortest, longest);
        return answer;
    }

private:
    using Clock = std::chrono::steady_clock;
    static constexpr std::chrono::milliseconds shortest{50}, longest{500};
    Clock::time_point next_ = Clock::now() + shortest;
};

// A statement that still has rows to fetch.
struct OpenRetrieve {
    std::shared_ptr<Database> database;
    DatabaseRequest request;
    Text statement;
    std::vector<int> columns;  // the column of the table for each fetched column
    // For a crosstab, the hidden report that gets the rows instead.
    VX_INSTANCE* source = nullptr;
    WindowTurns turns = {};
};

struct LastKey;  // defined in engine/data/row_key.cpp

struct RetrieveState : ReportConnection, DatabaseNews, DatabaseDelegates {
    RetrieveState();
    void close();

    // Failures in nested reports and lists

    // Reports whose failure was already reported, for example since the last retrieve. A nested report can fail for
    // each row, but the user is told only once.
    std::vector<InstanceHandle> reportedFailures;
    int unreadChildren = 0;     // how often a nested report could not be opened or retrieved so far
    bool owesChildren = false;  // nested reports were not retrieved, because the database was busy
    bool hasRetrieved = false;  // see hasRetrieved()

    std::vector<std::weak_ptr<LastKey>> keyedRows;  // rows that have to be found after all rows are retrieved again
    // The id of the stored report from which this one was loaded. This report goes on using it when it exchanges
    // changes. 0 if there is none.
    std::uint32_t exchangesAs = 0;
    // changesNumber() adds this number, so that its results continue those of an earlier report with the same id, such
    // as the stored report from which this one was loaded.
    std::uint32_t changesBefore = 0;
    // This report has sent changes, or it was loaded from a stored report that had sent changes. So answers to these
    // changes may still arrive.
    bool hasSentChanges = false;
    // The latest numbers with which this report has identified itself to other reports (see askerOf()), the newest at
    // the end. If this report asks another one to store a row, the other report sends the number back with the row. So
    // this report recognises its own rows.
    std::vector<std::uint32_t> askerNames;

    // The work that is running
    bool isWorking = false, isCancelled = false;
    int waits = 0;                       // BusyIndicators that exist now
    std::shared_ptr<Database> running;   // the database that the work uses
    std::unique_ptr<OpenRetrieve> open;  // the statement whose rows are being fetched or are pending
    bool isPending = false;
    bool areRowsComing = false;
    // A retrieve with RetrieveOptions::isWatched has not ended yet. The program gets the event for its end even if the
    // pending rows are given up.
    bool owesEndEvent = false;
};
RetrieveState& retrieveState(VX_INSTANCE& instance);

// Work with the database, such as a retrieve or an update. It is refused while other work of the same report is
// running.
class DatabaseWork {
public:
    explicit DatabaseWork(VX_INSTANCE& instance);
    ~DatabaseWork();
    DatabaseWork(const DatabaseWork&) = delete;
    DatabaseWork& operator=(const DatabaseWork&) = delete;

    explicit operator bool() const { return !isRefused_; }

private:
    Operation operation_;
    VX_INSTANCE& instance_;
    const bool isRefused_;
    std::optional<BusyIndicator> waiting_;
};

// Programs use these numbers.
enum class RequestKind { retrieve = 1, reselect = 2, update = 3 };
enum class StatementKind { select = 1, insert = 2, remove = 3, update = 4 };
struct BufferRow {
    RowBuffer buffer = RowBuffer::primary;
    int row = 0;  // the position in the buffer, from 1
};

// Shows a statement to the program, which can replace it. Returns the program's answer.
int previewStatement(VX_INSTANCE& heardBy, SqlStatement& statement, RequestKind request, StatementKind kind,
                     BufferRow place = {});

struct DatabaseFailure {
    int code = 0;
    Text message, statement;
    BufferRow place;
};

// Reports a failure to the program, and then to the user. The user sees no message if the program's answer is not 0, or
// if RetrieveState::reportedFailures contains the report.
void tellFailure(VX_INSTANCE& instance, VX_INSTANCE& heardBy, const DatabaseFailure& failure,
                 MessageName caption = MessageName::orvexError);

// Returns the report that gets the failures of `instance`. For a nested report or a drop-down list, that is the
// outermost report to which it belongs.
VX_INSTANCE& failureReceiver(VX_INSTANCE& instance);
