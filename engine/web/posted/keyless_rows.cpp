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

void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber) {
    const VX_INSTANCE& owner = ownerOfRows(instance);
    std::vector<std::pair<int, RememberedRow>> keyless;
    for (int place = 0; const RowId row : owner.rows.set->rows()) {
        if (getsNewKey(owner, row)) keyless.emplace_back(place, RememberedRow(owner.rows.set, row));
        ++place;
    }
    auto& known = instance.web->page.keylessRows;
    if (known)  // those that were read again have their keys
        std::erase_if(known->byPage,
                      [&](const auto& page) { return !page.second.front().second.isOf(*owner.rows.set); });
    if (keyless.empty()) return;
    (known ? *known : known.make()).byPage.emplace(pageNumber, std::move(keyless));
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
