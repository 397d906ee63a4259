// Rows on the pages of a report that the next update gives a key, or another one. A page also knows them by their
// places, but on the server they may stand elsewhere by the time when it comes back.
#pragma once

#include "engine/model/instance.h"
#include "engine/rows/remembered_row.h"

#include <cstdint>
#include <map>
#include <utility>
#include <vector>

struct KeylessRows {
    std::map<std::int64_t, std::vector<std::pair<int, RememberedRow>>> byPage;  // by its number; never empty
};

bool getsNewKey(const VX_INSTANCE& owner, RowId row);
void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber);
std::vector<std::pair<int, RowId>> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber);  // by their places
