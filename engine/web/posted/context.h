// What people did on a page, as it comes back with every action.
//
//     (htmlvx 20) (7 (Columns 3 '5e…') (ModifyRow 2 ((1 0 '3')) ((2 0 'Pear'))) (p41…) (Seal '0f…'))
//     ((DeleteRow ((1 0 '4'))) (Row 5 (((1 0 '6')))) (p7k2…))(7 1)
//
// The page writes its name and first row, then what the server knew of changed rows when it made the page, with the
// number of that page, a sign of its columns, the number of its visitor and a seal on all that, which no other page
// has, and last what people changed since and the row where they are. There each tab of a browser adds a word of its
// own, as a site may give one page to many. A value is its column, 0 or 1 when it is null, and a text; 2 stands before
// a text that only the server can read. Behind the rest of a row may stand what the database held when the page was
// made. Rows count from 0, columns from 1. At the very end stand new rows that people went back to after they were
// sent, to enter another one there, and how often they did.
#pragma once

#include "engine/model/value.h"
#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

struct VX_INSTANCE;

struct VX_HTML_VALUE {
    int column = 0;
    Text text;  // not given: null
    bool isLocked = false;
};

struct VX_HTML_CHANGE {
    enum Kind { insert, modify, remove, unmodify };
    Kind kind;
    int pageRow = -1;  // as the page counts them; -1: it does not say
    std::vector<VX_HTML_VALUE> key, values, before;
    int turn = 0;  // of a new row, in which people have entered so many others before
};

struct CvxHTMLVXContext {
    int pageFirstRow = -1;
    std::int64_t generation = -1;
    std::vector<VX_HTML_CHANGE> knownToServer, fromPage;
    std::u16string visitor, tab;   // who has the page, and where
    std::u16string seal;           // of what the server knew,
    std::size_t sealedLength = 0;  // and how much of the text that is
    int columnCount = 0;
    Text columns;  // their sign; not given: the page does not say
    int actionRow = -1, currentRow = -1, currentColumn = -1;
    std::vector<VX_HTML_VALUE> actionKey, actionBefore;
    Text sort;   // that people ask for
    Text order;  // that the rows of the page have, by an earlier wish
    int session = 0, sessionPage = 0;
};

// By which an update finds a row besides its key. The page says what it has seen there, so nobody overwrites what
// somebody else stored meanwhile.
std::vector<int> columnsCompared(const VX_INSTANCE& instance);
// What a page says of such a value: what the database held when somebody read the row. In place of a password it has a
// sign, which tells whether another one is stored, and nothing else.
struct SeenValue {
    ColumnType type;
    Value value;
};
SeenValue valueSeen(const VX_INSTANCE& instance, std::uint32_t row, int column, bool isPassword);

// Tells whether the numbers of a page still mean the same columns, when the definition was changed meanwhile.
std::u16string fingerprintOfColumns(const VX_INSTANCE& instance, int count);

// Nothing for a text that is no context: then none of its changes may be carried out.
std::optional<CvxHTMLVXContext> parseContext(std::u16string_view text);

// The engine's own changes in a context bear a seal. Another report of the program, or another process with the same
// key in the settings, takes them back unseen; without it they count as changes of people.
std::u16string signatureOfState(const VX_INSTANCE& instance, std::u16string_view state);

// The key that all processes have which answer for the same reports
std::u16string contextKey();
