#include "engine/web/posted/keyless_rows.h"

#include "engine/data/data.h"
#include "engine/model/web_settings.h"

#include <algorithm>

bool getsNewKey(const VX_INSTANCE& owner, RowId row) {
    const RowSet& rows = *owner.rows.set;
    return rows.marks(row).isNew ||
           (rows.hasOriginals(row) &&
            std::ranges::any_of(owner.table->keyColumns, [&](int key) { return rows.original(row, key).has_value(); }));
}

static void lookAtRows(KeylessRows& known, const VX_INSTANCE& owner) {
    const std::shared_ptr<RowSet>& rows = owner.rows.set;
    if (known.lookedAt.lock() == rows && known.changes == rows->changes()) return;
    known.found.clear();
    for (int place = 0; const RowId row : rows->rows()) {
        if (getsNewKey(owner, row)) known.found.emplace_back(place, RememberedRow(rows, row));
        ++place;
    }
    known.lookedAt = rows;
    known.changes = rows->changes();
}

void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber) {
    const VX_INSTANCE& owner = ownerOfRows(instance);
    if (!owner.rows.set) return;
    auto& state = instance.web->page.keylessRows;
    KeylessRows& known = state ? *state : state.make();
    lookAtRows(known, owner);
    // Those that were read again have their keys.
    std::erase_if(known.byPage, [&](const auto& page) { return !page.second.front().second.isOf(*owner.rows.set); });
    if (!known.found.empty()) known.byPage.emplace(pageNumber, known.found);
}

std::vector<std::pair<int, RowId>> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber) {
    const RowSet& rows = *ownerOfRows(instance).rows.set;
    const auto& known = instance.web->page.keylessRows;
    std::vector<std::pair<int, RowId>> found;
    if (!known) return found;
    const auto page = known->byPage.find(pageNumber);
    if (page == known->byPage.end()) return found;
    for (const auto& [place, row] : page->second)
        if (row.isOf(rows)) found.emplace_back(place, row.id());
    return found;
}
