// Bands and groups: where objects stand and how often they are drawn.
#pragma once

#include "engine/model/object.h"

#include <memory>
#include <vector>

struct VX_BAND {
    int height = 0;  // units of the report
    bool heightAutosize = false;
    Attr color, pointer;
    int level = 0;                                 // of a further header, from 0
    std::vector<std::unique_ptr<VX_GOB>> objects;  // in the order in which they are drawn
};

// Order codes as stored; the last two compare texts by code point instead of by the locale's order.
enum class SortOrder : std::uint8_t { ascending, descending, ascendingByCode, descendingByCode };

struct SortKey {
    Attr key;
    SortOrder order = SortOrder::ascending;
};

struct VX_SORT_KEYS {
    Text source;  // as written; without keys it could not be read yet
    std::vector<SortKey> keys;
};

struct VX_GROUP {
    int level = 0;  // as written while the text is read, then from 0
    std::vector<Attr> keys;
    VX_SORT_KEYS sort;
    VX_BAND header, trailer;
    bool newPage = false, resetPageCount = false;
};
