// What a server remembers of the requests that it has handled, for all reports and threads of the program.
//
// A page may be sent twice: the response got lost, or the user pressed a button twice, reloaded the page, or went back
// to it. If a request equals the previous one of the same visitor in the same tab of the browser, and that one was
// successful, it is not carried out again. But these requests are always carried out:
//
// - requests without an action or without a context, and those to retrieve rows
// - requests from a page that another report has made, unless they save the rows and the page has a valid seal
//
// The seal is a signature in the page. If it is valid, the page was made by a report with the same secret key.
//
// A new row that was stored by a request may be sent again, too. If its values are the same, it is the row that was
// stored the first time, even if that row has been changed or deleted since. If its values differ, it is another row.
// It is also another row if the user has entered further rows in the same position in between (VX_HTML_CHANGE::turn),
// because users go back to an empty row to enter the next one there.
#pragma once

#include "engine/model/value.h"
#include "engine/web/posted/context.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

// A row that was stored by a request of a page. The page still refers to it by its previous key, or as a row without a
// key.
struct StoredRow {
    using Key = std::vector<std::pair<int, Value>>;  // columns and their values

    int pageRow = -1;
    // The columns and values by which the row is found. For a new row these include the values that the user has
    // entered (but no passwords), because the database may have assigned a key that the server does not know.
    Key key;
    // The hash of the values that were sent for a new row. Empty if the row was not new. Such a row is remembered
    // because its key has changed.
    std::u16string sent;
};
// Returns a hash of the values that a page has sent for one of its rows, and of the row's VX_HTML_CHANGE::turn.
std::u16string fingerprintOfValues(const std::vector<VX_HTML_CHANGE>& fromPage, int pageRow);

// Returns the rows that noteStoredRows() has noted for the page with this name. Returns std::nullopt if nothing was
// noted for it, or if that has been forgotten since.
std::optional<std::vector<StoredRow>> rowsStoredFrom(const std::u16string& page);
void noteStoredRows(const std::u16string& page, std::vector<StoredRow> rows);

struct Answer {
    std::u16string request;  // a hash of everything that was sent
    int result = 0;
    bool isStored = false;  // the request has stored the rows
};
std::optional<Answer> lastAnswerTo(const std::u16string& visitor);
void noteAnswer(const std::u16string& visitor, Answer answer);
