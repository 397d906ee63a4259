// What a report keeps about its database, and the steps that retrieve, reselect and update have in common.
#pragma once

#include "engine/data/database/retrieve.h"
#include "engine/data/database/statement.h"
#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"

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

struct DataAsksWindow;  // questions.h
struct DataAsksLists;
struct DataAsksCrosstab;
struct DataAsksDocuments;

struct RetrieveState {
    RetrieveState();
    void close();

    // Where the data are
    std::shared_ptr<Database> transaction;  // of the host, which commits it; null: a connection of our own
    ConnectParameters parameters;           // for that; one that was not given() is missing

    // What the host can ask for in events
    Text statement;     // about to be executed; the host may put another one here
    int updateRow = 0;  // from 1, in its buffer; 0 when none is being sent
    RowBuffer updateBuffer = RowBuffer::primary;
    struct {
        int code = 0;
        Text text;
    } error;

    // What went wrong in the reports within this one, and in its lists
    std::vector<InstanceHandle> toldOf;  // since it retrieved: a nested report fails in each row
    int unreadChildren = 0;              // so far
    bool owesChildren = false;           // the database was busy when they were wanted
    bool hasRetrieved = false;  // the rows that are there

    // What runs
    bool isWorking = false, isCancelled = false;
    int waits = 0;                       // of those who have people wait, one within another
    std::shared_ptr<Database> running;   // that the work is done on
    std::unique_ptr<OpenRetrieve> open;  // while rows are fetched, or pending
    bool isPending = false;
    bool owesEndEvent = false;  // to the host, when pending rows are given up

    // Answered by higher rooms; never null
    DataAsksWindow* window;
    DataAsksLists* lists;
    DataAsksCrosstab* crosstab;
    DataAsksDocuments* documents;
};
RetrieveState& retrieveState(VX_INSTANCE& instance);

// Whether there is a transaction, or all that a connection needs. Else the host is asked for a transaction.
bool isConnectable(const RetrieveState& state);

// People see that the report is busy as long as this lives.
class ShownWaiting {
public:
    explicit ShownWaiting(VX_INSTANCE& instance);
    ~ShownWaiting();
    ShownWaiting(const ShownWaiting&) = delete;
    ShownWaiting& operator=(const ShownWaiting&) = delete;

private:
    const Operation operation_;
    VX_INSTANCE& instance_;
};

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
    std::optional<ShownWaiting> waiting_;
};

// The transaction of the host, or a new connection. Null after a failure, which was told.
std::shared_ptr<Database> vxDbOpenRequest(VX_INSTANCE& instance);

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

void showMessage(VX_INSTANCE& instance, const Text& message,
                 MessageName caption = MessageName::orvexError);  // unless it shows none

// Tells why nothing was begun. That is no event, but without a window the host is the only one who can ask.
void refuse(VX_INSTANCE& instance, const Text& message);

struct DatabaseFailure {
    int code = 0;
    Text message, statement;
    BufferRow place;
};

// Tells the host, and then the person at the window, unless the host did.
void tellFailure(VX_INSTANCE& instance, VX_INSTANCE& heardBy, const DatabaseFailure& failure,
                 MessageName caption = MessageName::orvexError);

// Who hears of failures: the report around a nested one, the owner of a drop-down.
VX_INSTANCE& failuresHeardBy(VX_INSTANCE& instance);
VX_INSTANCE& outermost(VX_INSTANCE& instance);
