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

// Windows get their turns while rows arrive: often enough that people see them come and can stop them, and seldom
// enough that this takes but a part of the time.
class WindowTurns {
public:
    template <class Work>
    bool take(Work work) {  // what the work answers; true when it is too early for it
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

// A statement that has more rows to give.
struct OpenRetrieve {
    std::shared_ptr<Database> database;
    DatabaseRequest request;
    Text statement;
    std::vector<int> columns;       // of the table, for each one that is fetched
    VX_INSTANCE* source = nullptr;  // that the rows go to in place of the report; it lives as long as the report does
    WindowTurns turns = {};
};

struct LastKey;  // engine/data/row_key.h

struct RetrieveState : ReportConnection, DatabaseNews, DatabaseDelegates {
    RetrieveState();
    void close();

    // What went wrong in the reports within this one, and in its lists
    std::vector<InstanceHandle> reportedFailures;  // since it retrieved: a nested report fails in each row
    int unreadChildren = 0;                        // so far
    bool owesChildren = false;                     // the database was busy when they were wanted
    bool hasRetrieved = false;                     // the rows that are there

    std::vector<std::weak_ptr<LastKey>> keyedRows;  // that somebody looks for when all were read again
    std::uint32_t exchangesAs = 0;                  // the report that this one was, before it was stored
    std::uint32_t changesBefore = 0;                // and how many that one had; see changesNumber
    bool hasSentChanges = false;                    // this one, or the one before: answers may come
    std::vector<std::uint32_t> askerNames;          // the names under which it lately had others store its changes

    // What runs
    bool isWorking = false, isCancelled = false;
    int waits = 0;                       // of those who have people wait, one within another
    std::shared_ptr<Database> running;   // that the work is done on
    std::unique_ptr<OpenRetrieve> open;  // while rows are fetched, or pending
    bool isPending = false;
    bool areRowsComing = false;
    bool owesEndEvent = false;  // to the host, when pending rows are given up
};
RetrieveState& retrieveState(VX_INSTANCE& instance);

// One retrieve, reselect or update. It is refused while another one of the report runs.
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

// Numbers that hosts know
enum class RequestKind { retrieve = 1, reselect = 2, update = 3 };
enum class StatementKind { select = 1, insert = 2, remove = 3, update = 4 };
struct BufferRow {
    RowBuffer buffer = RowBuffer::primary;
    int row = 0;  // from 1
};

// Shows a statement to the host, which may replace it. The host's answer.
int previewStatement(VX_INSTANCE& heardBy, SqlStatement& statement, RequestKind request, StatementKind kind,
                     BufferRow place = {});

struct DatabaseFailure {
    int code = 0;
    Text message, statement;
    BufferRow place;
};

// Tells the host, and then the person at the window, unless the host did.
void tellFailure(VX_INSTANCE& instance, VX_INSTANCE& heardBy, const DatabaseFailure& failure,
                 MessageName caption = MessageName::orvexError);

// Who hears of failures: the report around a nested one, the owner of a drop-down.
VX_INSTANCE& failureReceiver(VX_INSTANCE& instance);
