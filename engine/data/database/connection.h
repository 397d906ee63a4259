// The connection that the rows of a report come over, and what its program and its people hear of the work on it.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"
#include "platform/db/db.h"

#include <memory>

struct ReportConnection {
    std::shared_ptr<Database> transaction;  // of the host, which commits it; null: a connection of our own
    ConnectParameters parameters;           // for that; one that was not given() is missing
};
ReportConnection& connectionOf(VX_INSTANCE& instance);

// Whether there is a transaction, or all that a connection needs. Else the host is asked for a transaction.
bool isConnectable(const ReportConnection& connection);

// The transaction of the host, or a new connection. Null after a failure, which was told.
std::shared_ptr<Database> vxDbOpenRequest(VX_INSTANCE& instance);

// What the host can ask for in events
struct DatabaseNews {
    Text statement;     // about to be executed; the host may put another one here
    int updateRow = 0;  // from 1, in its buffer; 0 when none is being sent
    RowBuffer updateBuffer = RowBuffer::primary;
    struct {
        int code = 0;
        Text text;
    } error;
};
DatabaseNews& databaseNews(VX_INSTANCE& instance);

// People see that the report is busy as long as this lives.
class BusyIndicator {
public:
    explicit BusyIndicator(VX_INSTANCE& instance);
    ~BusyIndicator();
    BusyIndicator(const BusyIndicator&) = delete;
    BusyIndicator& operator=(const BusyIndicator&) = delete;

private:
    const Operation operation_;
    VX_INSTANCE& instance_;
};

void showMessage(VX_INSTANCE& instance, const Text& message,
                 MessageName caption = MessageName::orvexError);  // unless it shows none

// Tells why nothing was begun. That is no event, but without a window the host is the only one who can ask.
void refuse(VX_INSTANCE& instance, const Text& message);
