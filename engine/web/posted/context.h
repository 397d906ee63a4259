// The context: a text that comes back from a page with every action, and contains the changes of the user. In this
// example, each part is explained beside it:
//
//     (htmlvx 0)                     the name of the client object, and the first row of the page
//     (7                             the number of the page
//      (Columns 2 '5e…')             a hash of the first 2 columns
//      (DeleteRow ((1 0 '4'))        a row that had been deleted when the page was made: its key,
//       ((2 0 'Fig')))               and the values that the database had then
//      (ModifyRow 2 ((1 0 '3'))      a row that had changed when the page was made: its position and its key,
//       ((2 0 'Pear'))               its new values,
//       ((2 0 'Apple')))             and the values that the database had then
//      (InsertRow 7 ((1 1 )(2 1 )))  a new row: its position and its values, which are still null
//      (p41…)                        the number of the visitor
//      (Seal '0f…'))                 a seal for all this. No other page has the same seal
//     ((ModifyRow 7 ((1 1 ))         what the user has changed since: the new row, which has no key yet,
//       ((2 0 'Plum')))              and its new value
//      (Row 5 (((1 0 '6'))))         the row that the action is for, with its key
//      (p7k2…))                      a word that the tab of the browser has added
//     (7 1)                          the new row in position 7 has the turn 1
//
// Each tab of a browser adds a word of its own, because a site may send the same page to many users.
//
// The user can enter several new rows in the same position, one after the other. Each of them has a higher turn than
// the one before it (VX_HTML_CHANGE::turn).
//
// A value consists of the number of its column, a code, and a text. The code is 1 for null, 2 if the text is encrypted
// so that only the server can read it, and 0 for all other values. Row can also end with the values that the database
// had. Positions of rows count from 0, columns from 1.
#pragma once

#include "engine/model/value.h"
#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct VX_INSTANCE;
struct VX_TABLE;

struct VX_HTML_VALUE {
    int column = 0;
    Text text;  // null if the value is null
    bool isLocked = false;
};

struct VX_HTML_CHANGE {
    enum Kind { insert, modify, remove, unmodify };
    Kind kind;
    int pageRow = -1;  // position of the row when the page was made, counted from 0; -1 if not known
    std::vector<VX_HTML_VALUE> key, values, before;
    // After a new row has been stored, the user can go back to the page and enter another new row in the same position.
    // The other row has a higher turn, which tells the two apart.
    int turn = 0;
};

struct CvxHTMLVXContext {
    int pageFirstRow = -1;
    std::int64_t generation = -1;
    std::vector<VX_HTML_CHANGE> knownToServer, fromPage;
    std::u16string visitor, tab;   // the visitor who has the page, and the tab of the browser
    std::u16string seal;           // confirms what the server knew when it made the page
    std::size_t sealedLength = 0;  // the seal covers this many characters at the beginning of the text
    int columnCount = 0;
    Text columns;  // a hash; null if the page does not contain it
    int actionRow = -1, currentRow = -1, currentColumn = -1;
    std::vector<VX_HTML_VALUE> actionKey, actionBefore;
    Text sort;   // the sort order that the user requests
    Text order;  // the sort order of the rows on the page, as requested earlier
    int session = 0, sessionPage = 0;
};

// Returns the updatable columns that are compared with the database, to find out whether another user has changed the
// row. If the table has a timestamp, which protects the whole row, returns all updatable columns. Keys and large
// objects are never among them. A page contains the values of the returned columns as the user has seen them.
std::vector<int> columnsCompared(const VX_INSTANCE& instance);
// Returns the columns of type `timestamp`. If there are any, an update compares the key and one of them, instead of the
// columns that the user can change.
std::vector<int> timestampsOf(const VX_TABLE& table);
// A value that the user has seen on a page. For a password it is a hash, whose type is text.
struct SeenValue {
    ColumnType type;
    Value value;
};
// Returns the value that an update expects to find in the database, in the form for a page. For a password, this is a
// hash, which only shows whether another password has been stored.
SeenValue valueSeen(const VX_INSTANCE& instance, std::uint32_t row, int column, bool isPassword);

// Returns a hash of the names of the first `count` columns. If the definition has changed by the time a page comes
// back, the hash in the page shows whether its column numbers are still right.
std::u16string fingerprintOfColumns(const VX_INSTANCE& instance, int count);

// Reads a context. Returns std::nullopt if the text is not a valid context. Nothing in the text may be applied then.
std::optional<CvxHTMLVXContext> parseContext(std::u16string_view text);

// Returns the seal for the changes that the engine itself writes into a context. With a valid seal, other reports with
// the same table and columns accept these changes without checks, even in another process with the same contextKey().
// In query mode, or without a valid seal, the changes are checked like those of the user.
std::u16string signatureOfState(const VX_INSTANCE& instance, std::u16string_view state);

// Returns the key for seals and passwords. All processes that serve the same reports need the same key.
std::u16string contextKey();
