// The database connection of a report, and how the program and the user learn what happens on it.
#pragma once

#include "engine/messages/messages.h"
#include "engine/model/life.h"
#include "engine/rows/rows.h"
#include "platform/db/db.h"

#include <memory>

struct ReportConnection {
    // The transaction that the program has assigned, or null. The program commits the transaction. Some buttons also
    // commit it or roll it back.
    std::shared_ptr<Database> transaction;
    // For connections that the report opens. The program has to set each parameter except driverParameters, even if the
    // text is empty. Otherwise the report cannot connect.
    ConnectParameters parameters;
};
ReportConnection& connectionOf(VX_INSTANCE& instance);

// Whether the program has assigned a transaction, or all parameters that the report needs to open a connection itself.
// Otherwise vxDbOpenRequest() sends an event, in which the program can provide a transaction.
bool isConnectable(const ReportConnection& connection);

// Returns the transaction of the program, or a new connection. If that fails, reports the failure and returns null.
std::shared_ptr<Database> vxDbOpenRequest(VX_INSTANCE& instance);

// What the program can read about the database. The statement and the row are only there during an event.
struct DatabaseNews {
    // The statement that is about to be executed, or the one that has failed. The program can replace a statement
    // before it is executed.
    Text statement;
    // The position of the row that an update is sending or has sent last, counted from 1 within its buffer. 0 if no
    // update is running.
    int updateRow = 0;
    RowBuffer updateBuffer = RowBuffer::primary;
    struct {
        int code = 0;
        Text text;
    } error;
};
DatabaseNews& databaseNews(VX_INSTANCE& instance);

// Shows the user that the report is busy.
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
                 MessageName caption = MessageName::orvexError);  // shows nothing if the report suppresses messages

// Tells the user why something cannot be done, such as an update. There is no event for this, so without a window, the
// program has to read the error itself.
void refuse(VX_INSTANCE& instance, const Text& message);
