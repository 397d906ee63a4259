#include "engine/web/posted/keyless_rows.h"

#include "engine/data/data.h"
#include "engine/model/life.h"
#include "engine/model/web_settings.h"

#include <algorithm>

namespace {

KeylessRows& stateOf(VX_INSTANCE& instance) {
    auto& state = instance.web->page.keylessRows;
    return state ? *state : state.make();
}

void lookAtRows(KeylessRows& known, const VX_INSTANCE& owner) {
    const std::shared_ptr<RowSet>& rows = owner.rows.set;
    if (known.lookedAt.lock() == rows && known.changes == rows->changes()) return;
    std::vector<KeylessRows::Row> found;
    for (int place = 0; const RowId row : rows->rows()) {
        const RowMarks marks = rows->marks(row);
        const bool hasChanged = marks.isNew || marks.modified;  // true for few rows, so it is tested first
        if (hasChanged && getsNewKey(owner, row)) found.push_back({place, RememberedRow(rows, row), marks, {}});
        ++place;
    }
    known.found = std::make_shared<const std::vector<KeylessRows::Row>>(std::move(found));
    known.lookedAt = rows;
    known.changes = rows->changes();
}

const std::vector<KeylessRows::Row>& rowsOf(VX_INSTANCE& instance, std::int64_t pageNumber) {
    static const std::vector<KeylessRows::Row> none;
    const auto& pages = stateOf(instance).byPage;
    const auto page = std::ranges::find(pages, pageNumber, [](const auto& each) { return each.first; });
    return page == pages.end() ? none : *page->second;
}

bool isEmpty(RowMarks marks) { return marks.isNew && !marks.modified; }  // a new row in which nothing was entered

}  // namespace

bool getsNewKey(const VX_INSTANCE& owner, RowId row) {
    const RowSet& rows = *owner.rows.set;
    return rows.marks(row).isNew ||
           (rows.hasOriginals(row) &&
            std::ranges::any_of(owner.table->keyColumns, [&](int key) { return rows.original(row, key).has_value(); }));
}

void noteKeylessRows(VX_INSTANCE& instance, std::uint32_t pageNumber) {
    constexpr std::size_t maxPages = 100;
    const VX_INSTANCE& owner = ownerOfRows(instance);
    if (!owner.rows.set) return;
    KeylessRows& known = stateOf(instance);
    lookAtRows(known, owner);
    if (known.found->empty()) return;
    known.byPage.emplace_back(pageNumber, known.found);
    if (known.byPage.size() > maxPages) known.byPage.pop_front();
}

std::vector<KeylessRow> keylessRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber) {
    const RowSet& rows = *ownerOfRows(instance).rows.set;
    std::vector<KeylessRow> found;
    for (int last = -1; const auto& [place, row, marks, sent] : rowsOf(instance, pageNumber)) {
        const bool isNextOne = std::exchange(last, place) == place;
        if (!row.isKeptIn(rows)) continue;
        const bool isStored = marks.isNew && !rows.marks(row.id()).isNew;
        found.push_back({place, row.id(), isStored || isNextOne, sent, isEmpty(marks)});
    }
    return found;
}

void noteSentRows(VX_INSTANCE& instance, std::int64_t pageNumber, const std::vector<KeylessRow>& sent) {
    const std::shared_ptr<RowSet>& rows = ownerOfRows(instance).rows.set;
    for (auto& [number, known] : stateOf(instance).byPage) {
        if (number != pageNumber || sent.empty()) continue;
        std::vector<KeylessRows::Row> changed = *known;  // other pages share this list
        for (const KeylessRow& each : sent) {
            const auto [first, last] = std::ranges::equal_range(changed, each.place, {}, &KeylessRows::Row::place);
            if (first == last) continue;
            const KeylessRows::Row row = {each.place, RememberedRow(rows, each.row), first->marks, each.sent};
            const auto there = std::find_if(first, last, [&](const auto& other) { return other.row.id() == each.row; });
            if (there == last)
                changed.insert(last, row);
            else
                *there = row;
        }
        known = std::make_shared<const std::vector<KeylessRows::Row>>(std::move(changed));
    }
}

std::vector<int> emptyRowsOf(VX_INSTANCE& instance, std::int64_t pageNumber) {
    std::vector<int> places;
    for (const KeylessRows::Row& row : rowsOf(instance, pageNumber))
        if (isEmpty(row.marks) && (places.empty() || places.back() != row.place)) places.push_back(row.place);
    return places;
}

void noteDeletedRow(VX_INSTANCE& instance, int place) {
    const std::shared_ptr<RowSet>& rows = ownerOfRows(instance).rows.set;
    if (place < 0 || place >= rows->count()) return;
    std::vector<KeylessRows::Deleted>& deleted = stateOf(instance).deleted;
    std::erase_if(deleted, [&](const auto& each) {  // forget deletions if all rows have been retrieved again since
        return each.until == KeylessRows::Deleted::today && !each.row.isOf(*rows);
    });
    deleted.push_back({KeyedRow(instance, rows, rows->rows()[place]), place, instance.web->page.generations.size()});
}

void deleteRowsAsOn(VX_INSTANCE& instance, std::int64_t pageNumber) {
    const std::vector<std::uint32_t>& pages = instance.web->page.generations;
    const auto page = static_cast<std::size_t>(std::ranges::find(pages, pageNumber) - pages.begin());
    const std::shared_ptr<RowSet> rows = ownerOfRows(instance).rows.set;
    std::vector<KeylessRows::Deleted> deleted = stateOf(instance).deleted;
    // Undo the last deletion first. The position that was noted for a row is correct only when all later deletions have
    // been undone.
    for (std::size_t i = deleted.size(); i-- > 0;) {
        const auto [row, place, from, until] = deleted[i];
        const bool isOnPage = page < from || page >= until, isDeleted = until == KeylessRows::Deleted::today;
        if (isOnPage != isDeleted || (isDeleted && !row.isOf(*rows))) continue;
        const RowBuffer buffer = isDeleted ? RowBuffer::deleted : RowBuffer::primary;
        const RowId there = row.in(*rows);
        const int at = rows->positionOf(there, buffer);
        // The row is no longer in this buffer, or the deletion has been saved.
        if (at < 0 || (isDeleted && rows->marks(there).updated)) continue;
        if (isDeleted) {
            std::ignore = vxRowsMoveCopy(instance, {{at, at + 1}, buffer}, instance, place, RowBuffer::primary);
            deleted[i].until = pages.size();
        } else {
            deleted.push_back({KeyedRow(instance, rows, there), at, pages.size()});
            vxDeleteRow(instance, at);
        }
        checkPinned();
    }
    stateOf(instance).deleted = std::move(deleted);
}
