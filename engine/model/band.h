// Bands and groups, which contain the objects of a report.
#pragma once

#include "engine/model/object.h"

#include <memory>
#include <vector>

struct VX_BAND {
    int height = 0;  // units of the report
    bool heightAutosize = false;
    Attr color, pointer;
    int level = 0;                                 // for further headers: 1 for header[2], 2 for header[3]
    std::vector<std::unique_ptr<VX_GOB>> objects;  // in the order in which they are drawn
};

// Stored definitions contain these numbers. The last two compare texts by their UTF-16 codes instead of by the rules of
// the locale.
enum class SortOrder : std::uint8_t { ascending, descending, ascendingByCode, descendingByCode };

struct SortKey {
    Attr key;
    SortOrder order = SortOrder::ascending;
};

struct VX_SORT_KEYS {
    Text source;  // the text of the keys; if there are no keys, the text is empty or could not be compiled yet
    std::vector<SortKey> keys;
};

struct VX_GROUP {
    int level = 0;  // from 0; while the definition is being read, the number written there
    std::vector<Attr> keys;
    VX_SORT_KEYS sort;
    VX_BAND header, trailer;
    bool newPage = false, resetPageCount = false;
};
