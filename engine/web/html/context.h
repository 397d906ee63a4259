// What people did on a page, as it comes back with every action.
//
//     (htmlvx 20) (7 (ModifyRow 2 ((1 0 '3')) ((2 0 'Pear')))) ((DeleteRow ((1 0 '4'))) (Row 5))
//
// The page writes its name and first row, then what the server knew of changed rows when it made the page, with the
// number of that page, and last what people changed since. A value is its column, whether it is null, and a text. Rows
// count from 0, columns from 1.
#pragma once

#include "platform/text/text.h"

#include <cstdint>
#include <optional>
#include <string_view>
#include <vector>

struct VX_HTML_VALUE {
    int column = 0;
    Text text;  // not given: null
};

struct VX_HTML_CHANGE {
    enum Kind { insert, modify, remove, unmodify, find };
    Kind kind;
    int pageRow = -1;  // as the page counts them; -1: it does not say
    std::vector<VX_HTML_VALUE> key, values;
    int row = 0;  // where it was carried out, from 1
};

struct CvxHTMLVXContext {
    int pageFirstRow = -1;
    std::int64_t generation = -1;
    std::vector<VX_HTML_CHANGE> knownToServer, fromPage;
    int actionRow = -1, currentRow = -1, currentColumn = -1;
    Text sort;
    int session = 0, sessionPage = 0;
};

// Nothing for a text that is no context: then none of its changes may be carried out.
std::optional<CvxHTMLVXContext> parseContext(std::u16string_view text);
