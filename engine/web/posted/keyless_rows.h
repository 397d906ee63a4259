// Rows on the pages of a report that the next update gives a key, or another one. A page also knows them by their
// places, but on the server they may stand elsewhere by the time when it comes back.
#pragma once

#include "engine/model/instance.h"
#include "engine/rows/remembered_row.h"

#include <cstdint>
#include <map>
#include <memory>
#include <utility>
#include <vector>

struct KeylessRows {
    using Rows = std::vector<std::pair<int, RememberedRow>>;  // with their places
    std::map<std::int64_t, Rows> byPage;                      // by its number; never empty

    // What the last look at all rows found holds for further pages, as long as nothing changes.
    Rows found;
    std::weak_ptr<const RowSet> lookedAt;
    std::uint64_t changes = 0;
};

bool getsNewKey(const VX_INSTANCE& owner, RowId row);
void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber);
std::vector<std::pair<int, RowId>> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);  // by their places
