// Rows come in from the database.
//
// A report works on the transaction that its host gave it, or else opens a connection of its own for each operation
// (connection.h). A retrieve fetches all rows, or, where the definition asks for it, only as many as the window shows:
// the others are pending then, and come when they are needed.
//
// The host watches and steers by events, and may do anything to its reports in them. Only one retrieve, reselect or
// update of a report runs at a time: another one that is started within is refused.
#pragma once

#include "engine/model/instance.h"
#include "engine/model/status.h"

#include <optional>
#include <vector>

class Database;  // platform/db

// A retrieval argument as a host gives it.
struct GivenArgument {
    ColumnType type = ColumnType::unknown;  // unknown: a null, which suits every argument
    std::vector<Value> values;              // one, unless it is a list
    bool isList = false;
};
using GivenArguments = std::vector<GivenArgument>;

struct RetrieveOptions {
    const GivenArguments* arguments = nullptr;  // null: a person is asked for those that the definition declares
    bool isWatched = true;  // the host hears of every row, and messages are dispatched while rows arrive
};
Expected<int> vxRetrieveRows(VX_INSTANCE& instance, const RetrieveOptions& options = {});  // the number of rows
std::optional<GivenArguments> lastArguments(const VX_INSTANCE& instance);                  // with which the rows came

enum class MoreRows { thatWindowShows, all };
bool vxRetrieveMore(VX_INSTANCE& instance, MoreRows wanted);  // pending ones. False when none are, and after a failure
void vxRetrieveEnd(VX_INSTANCE& instance);                    // gives up the rows that are pending
// Reads some of the pending rows from the database, which they may keep others from changing. They stay pending. False
// when it has no more.
bool readPendingAhead(VX_INSTANCE& instance);

// To be called by whatever looks at all rows, such as saving or sorting. False when the pending ones cannot be fetched.
bool retrieveRest(VX_INSTANCE& instance);
// Fetches them for what the definition looks at since it changed: an aggregate, a chart.
bool retrieveRestIfNeeded(VX_INSTANCE& instance);

// Pictures and documents of the rows that nothing showed when these came
void retrieveUnreadObjects(VX_INSTANCE& instance);

// Lists of columns that read themselves, of all reports that show these rows. Whoever brings rows asks for those that
// nobody has read so far; a retrieve also reads those again that were empty.
enum class ListsToRead : std::uint8_t { unread, empty };
void retrieveLists(VX_INSTANCE& instance, ListsToRead which = ListsToRead::unread);

// Reads one row again by its key and forgets its changes. What the host answered to the statement.
Expected<int> vxReselectRowImpl(VX_INSTANCE& instance, int row);

// The select of the definition in SQL, with the criteria that people typed; not given when the rows come from
// elsewhere. One in the notation stays so until a transaction tells how names are quoted.
Text vxSelectNotationToSQL(VX_INSTANCE& instance);
Text vxGetSelectText(VX_INSTANCE& instance);  // in the notation that the definition has

bool hasRetrieved(VX_INSTANCE& instance);       // the rows that are there
void markRetrieved(VX_INSTANCE& instance);      // before they were stored
bool isDatabaseWorking(VX_INSTANCE& instance);  // a retrieve, reselect or update runs
// From when rows are asked for until the host hears of the last one. Not while they are pending: whoever wants those
// has them at once.
enum class RowsComing : std::uint8_t { no, yes, stopped };
RowsComing areRowsComing(VX_INSTANCE& instance);
bool isWaitedFor(VX_INSTANCE& instance);     // that, or rows are sorted, filtered or printed
bool isFetchingRows(VX_INSTANCE& instance);  // just now: whoever gives it other rows ends that

// Stops what runs. False when nothing does.
bool vxCancelDBRequest(VX_INSTANCE& instance);
