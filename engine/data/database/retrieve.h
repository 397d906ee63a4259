// Retrieves rows from the database.
//
// A report uses the transaction that its program has assigned, or opens a connection of its own for each operation
// (connection.h). A retrieve fetches all rows. If the definition asks for it and nothing depends on all rows, it
// fetches only as many as the window shows. The others are pending then, and are fetched when they are needed.
//
// The program gets events, can use them to control the work, and can do anything to its reports in them. Only one
// retrieve, reselect or update of a report runs at a time. If another one is started in an event, it is refused.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <optional>
#include <vector>

class Database;  // platform/db

// A retrieval argument as a program passes it.
struct GivenArgument {
    ColumnType type = ColumnType::unknown;  // `unknown` is a null that suits every argument
    // One value, or the elements of a list. If the argument is null, this is a single null value, or empty.
    std::vector<Value> values;
    bool isList = false;
};
using GivenArguments = std::vector<GivenArgument>;

struct RetrieveOptions {
    const GivenArguments* arguments = nullptr;  // if null, the user is asked for the arguments
    // Sends an event for each row, and may dispatch messages while rows arrive.
    bool isWatched = true;
};
// Returns the number of rows that the report has afterwards, without those that the filter hides.
Expected<int> vxRetrieveRows(VX_INSTANCE& instance, const RetrieveOptions& options = {});
// The arguments that were set last, usually those with which the present rows were retrieved.
std::optional<GivenArguments> lastArguments(const VX_INSTANCE& instance);

enum class MoreRows { thatWindowShows, all };
// Fetches pending rows. Returns false if there are none, if the database is busy, and after a failure.
bool vxRetrieveMore(VX_INSTANCE& instance, MoreRows wanted);
void vxRetrieveEnd(VX_INSTANCE& instance);  // gives up the pending rows
// Reads some of the pending rows from the database, because unread rows can keep other programs from changing it. The
// rows are still pending afterwards. Returns false if no rows are pending, or if no more can be read.
bool readPendingAhead(VX_INSTANCE& instance);

// Fetches the pending rows. Call it before you use all rows, for example to save or sort them. Returns false if that
// fails.
bool retrieveRest(VX_INSTANCE& instance);
// Does the same as retrieveRest(), but only if something needs all rows now, for example a new aggregate or chart.
bool retrieveRestIfNeeded(VX_INSTANCE& instance);

// Reads pictures and documents that were not read with their rows, because no report showed them then.
void retrieveUnreadObjects(VX_INSTANCE& instance);

// Retrieves the lists of drop-down columns that are retrieved automatically, for all reports that show the rows of
// `instance`. Lists that have rows are left out. `unread` also leaves out lists that were tried before, and does
// nothing if the report has no rows.
enum class ListsToRead : std::uint8_t { unread, empty };
void retrieveLists(VX_INSTANCE& instance, ListsToRead which = ListsToRead::unread);

// Retrieves one row again from the update table, by its key. Values that the select computes or takes from other tables
// stay. Discards changes that were not sent to the database. The program first gets an event with the select statement
// for this row. Returns the program's answer to this event.
Expected<int> vxReselectRowImpl(VX_INSTANCE& instance, int row);

// Returns the select of the definition in SQL, with all criteria. Without a transaction, it is not known how the
// database writes names and values. So the select is then returned as it is written in the definition. Null if the rows
// do not come from a select, or if the database reports an error.
Text vxSelectNotationToSQL(VX_INSTANCE& instance);
Text vxGetSelectText(VX_INSTANCE& instance);  // does the same, but does not convert the select to SQL

// Whether the last retrieve had no failure. Failures while pending rows are fetched later do not count. False after
// vxResetRows(). Pass the owner of the rows.
bool hasRetrieved(VX_INSTANCE& instance);
// Makes hasRetrieved() true for a drop-down list whose rows were loaded from a file.
void markRetrieved(VX_INSTANCE& instance);
// Whether work with the database is running, such as an update. Pass the owner of the rows.
bool isDatabaseWorking(VX_INSTANCE& instance);
// Whether a retrieve is running. It counts as running until the program gets the event for its end. It does not count
// as running while it has paused because no more rows are needed yet. Code that needs the remaining rows can then fetch
// them at once.
enum class RowsComing : std::uint8_t { no, yes, stopped };
RowsComing areRowsComing(VX_INSTANCE& instance);
// Whether the user is waiting, for example for the database, or for rows to be sorted or printed.
bool isWaitedFor(VX_INSTANCE& instance);
// Whether rows are being fetched at this moment.
bool isFetchingRows(VX_INSTANCE& instance);

// Stops a retrieve, reselect or update, and gives up pending rows. Returns false if nothing was running.
bool vxCancelDBRequest(VX_INSTANCE& instance);
