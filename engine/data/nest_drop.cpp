// Drops rows of nested reports that are not needed any more. A window or a print job can go through the children of all
// rows, but needs only a few at a time.
#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace {

// Added to the number of rows in each set, because even an empty set needs memory.
constexpr std::int64_t weightOfSet = 25;

// A hash of the texts and numbers in the rows, because the heights of rows can depend on them. Never 0.
std::uint32_t contentOf(const RowSet& rows) {
    std::size_t sum = rows.rows().size();
    for (const RowId row : rows.rows())
        for (int column = 1; column <= rows.columnCount(); ++column) {
            const ColumnType type = rows.type(column);
            sum = sum * 31 + (holdsTexts(type)     ? std::hash<Text>()(rows.text(row, column))
                              : holdsNumbers(type) ? std::hash<double>()(rows.number(row, column))
                                                   : 0);
        }
    return static_cast<std::uint32_t>(sum) | 1;
}

bool isAsRead(const NestEntry& entry) {
    const VX_INSTANCE* const child = findInstance(entry.child);
    const ShownRows& rows = entry.rows;
    const bool isUntouched = child && child->nest->entered.get() != &entry && entry.read == NestEntry::Read::done &&
                             changesOf(rows) == entry.changesWhenRead && rows.view->isAsMade() &&
                             entry.filter == child->table->filter && rows.set.use_count() == 1;
    if (!isUntouched || !rows.view->children) return isUntouched;
    return std::ranges::all_of(rows.view->children->entries, [](const auto& ofRow) {
        return std::ranges::all_of(ofRow.second, [](const auto& within) { return isAsRead(*within); });
    });
}

// Whether this row of the parent was deleted. The rows of its children are kept then, because they are not retrieved
// again for deleted rows.
bool isRemoved(const RowSet& around, RowId row) {
    return around.count(RowBuffer::deleted) > 0 && around.positionOf(row, RowBuffer::deleted) >= 0;
}

}  // namespace

void ReadRows::add(VX_INSTANCE& parent, VX_INSTANCE& child, RowId row, const std::shared_ptr<NestEntry>& entry) {
    const bool isGone = !parent.rows.view || !parent.rows.view->children;  // the program may have reset the report
    // Rows of a crosstab are never dropped, because its columns are made from them.
    if (isGone || child.processing == Processing::crosstab) return;
    const std::int64_t weight = weightOfSet + entry->rows.set->count();
    all_.push_back({entry, parent.rows.set, parent.rows.view, row, weight});
    weight_ += weight;
    NestedRows& around = *parent.rows.view->children;
    if (const auto dropped = around.dropped.find(entry->object); dropped != around.dropped.end()) {
        std::vector<std::uint32_t>& contents = dropped->second;
        const std::uint32_t before = row < contents.size() ? std::exchange(contents[row], 0) : 0;
        if (before != 0 && before != contentOf(*entry->rows.set)) around.changedOnReload.push_back(row);
    }
    const bool canRead =
        isConnectable(retrieveState(child)) || isConnectable(retrieveState(connectionOwnerFor(parent)));
    // Stop after a few sets that have to be kept. Otherwise each call could take long if all sets are needed, or if
    // none can be retrieved again.
    constexpr int maxKept = 8;
    for (int kept = 0; kept < maxKept && weight_ > most && std::ssize(all_) > minSets;) {
        const std::size_t before = all_.size();
        dropOldest(canRead);
        kept += all_.size() == before;
    }
}

void ReadRows::dropOldest(bool canRead) {
    OfRow oldest = std::move(all_.front());
    all_.pop_front();
    const std::shared_ptr<NestEntry> entry = oldest.entry.lock();
    const std::shared_ptr<RowSet> rowsAround = oldest.rowsAround.lock();
    const std::shared_ptr<RowView> around = oldest.viewAround.lock();
    if (entry && rowsAround && around && around->children) {
        if (std::exchange(entry->wasEntered, false) || (entry->isFromDatabase && !canRead))
            return all_.push_back(std::move(oldest));
        if (isAsRead(*entry) && !isRemoved(*rowsAround, oldest.row)) {
            std::vector<std::uint32_t>& contents = around->children->dropped[entry->object];
            if (oldest.row >= contents.size()) contents.resize(oldest.row + 1);
            contents[oldest.row] = contentOf(*entry->rows.set);
            std::vector<std::shared_ptr<NestEntry>>& ofRow = around->children->entries[oldest.row];
            std::erase(ofRow, entry);
            if (ofRow.empty()) around->children->entries.erase(oldest.row);
        }
    }
    // The rows of this set no longer count towards ReadRows::most. The set is gone now, or it stays, for example
    // because it was changed.
    weight_ -= oldest.weight;
}
