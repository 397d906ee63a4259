// Moves, copies, deletes and discards rows.
#include "engine/data/changes/exchange.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/state.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/row_key.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <algorithm>

namespace {

// Returns the rows of the range that exist, or std::nullopt if the first row of the range does not exist.
std::optional<RowRange> existing(const RowSet& rows, RowBuffer buffer, RowRange range) {
    range.end = std::min(range.end, rows.count(buffer));
    return range.first >= 0 && range.first < range.end ? std::optional(range) : std::nullopt;
}

// Rows that a program has named by their positions. Before they are moved, edits are accepted. That sends events, and
// in these events other rows may get the positions. So this class remembers the rows themselves, and finds them again
// after the events.
class NamedRows {
public:
    NamedRows(const RowSet& rows, RowBuffer buffer, RowRange range)
        : set_(rows), buffer_(buffer), range_(range), generation_(rows.generation()), orderedAt_(rows.orderedAt()) {
        const std::optional<RowRange> there = existing(rows, buffer, range);
        // If the range contains all rows of the buffer, its positions are enough to find them again.
        if (!there || *there == RowRange{0, rows.count(buffer)}) return;
        const auto named = rows.rows(buffer, there->first, there->end - there->first);
        named_.assign(named.begin(), named.end());
    }

    // Returns where the rows are now, or std::nullopt if they are gone, or are not adjacent any more. If all rows were
    // discarded meanwhile, returns the new rows at the same positions, if there are any.
    std::optional<RowRange> find() const {
        const bool areOthers = set_.generation() != generation_;  // all rows were discarded meanwhile
        if (named_.empty() || areOthers || set_.orderedAt() == orderedAt_) return existing(set_, buffer_, range_);
        std::vector<int> places;
        for (const RowId row : named_)
            if (const int place = set_.positionOf(row, buffer_); place >= 0) places.push_back(place);
        if (places.empty()) return {};
        const auto [first, last] = std::ranges::minmax(places);
        return last - first + 1 == std::ssize(places) ? std::optional(RowRange{first, last + 1}) : std::nullopt;
    }

private:
    const RowSet& set_;
    const RowBuffer buffer_;
    const RowRange range_;
    const std::uint32_t generation_;
    const std::uint64_t orderedAt_;
    std::vector<RowId> named_;
};

bool mustBeDeletedInDatabase(const VX_TABLE& table, RowMarks marks) {
    return (!marks.isNew || marks.isBeingSent) && (!table.updateTable.empty() || table.deleteMethod);
}

void dropRows(RowSet& rows, RowBuffer buffer, RowRange range) {
    noteDroppedRows(rows, rows.rows(buffer, range.first, range.end - range.first));
    discardRows(rows, buffer, range);
}

void copyRows(const RowSet& from, std::span<const RowId> rows, RowSet& to, RowBuffer buffer, int position) {
    const int end = to.count(buffer);
    // A copy, because `rows` can be a part of the buffer that grows here.
    for (const RowId row : std::vector(rows.begin(), rows.end())) {
        const RowId copy = to.append(buffer);
        for (int column = 1; column <= to.columnCount(); ++column) {
            to.store(copy, column, from.value(row, column));
            if (const LargeObject* object = from.largeObject(row, column)) to.storeLargeObject(copy, column, *object);
        }
        to.setMarks(copy, {.isNew = true, .modified = true});
    }
    to.move(buffer, end, to.count(buffer) - end, buffer, position);
}

// Notifies the windows before rows are moved. If the rows stay in the same buffer, a user who is working in one of them
// goes on there.
void tellRowsMove(VX_INSTANCE& source, RowBuffer buffer, RowRange range, bool isWithin) {
    if (buffer != RowBuffer::primary) return;
    tellWindows(source, [&](DataEditDelegate& window, VX_INSTANCE& shows) {
        if (!isWithin || !window.isItemInUse(shows)) window.rowsWillBeRemoved(shows, range, ReplacementRow::before);
    });
}

}  // namespace

void notifyRowsWillBeRemoved(VX_INSTANCE& instance, RowBuffer buffer, RowRange range, ReplacementRow current) {
    if (buffer != RowBuffer::primary) return;
    tellWindows(instance,
                [&](DataEditDelegate& window, VX_INSTANCE& shows) { window.rowsWillBeRemoved(shows, range, current); });
}

void discardRows(RowSet& rows, RowBuffer buffer, RowRange range) {
    for (VX_INSTANCE* shows : rows.shownBy) {
        const ShownRows* const place = placeOf(rows, *shows);
        if (!place) continue;
        for (const RowId row : rows.rows(buffer, range.first, range.end - range.first)) {
            place->view->forget(row);
            if (place->view->children) place->view->children->entries.erase(row);
        }
    }
    rows.discard(buffer, range.first, range.end - range.first);
}

void vxRowDelete(VX_INSTANCE& instance, int row) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner, instance);
    RowSet& rows = *owner.rows.set;
    rows.throwIfBusy();
    notifyRowsWillBeRemoved(owner, RowBuffer::primary, {row, row + 1});
    const RowId id = rows.rows(RowBuffer::primary, row, 1)[0];
    if (mustBeDeletedInDatabase(*owner.table, rows.marks(id))) {
        rows.move(RowBuffer::primary, row, 1, RowBuffer::deleted, rows.count(RowBuffer::deleted));
    } else {
        dropRows(rows, RowBuffer::primary, {row, row + 1});
    }
    tellRowsChanged(owner);
}

void vxResetRows(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    owner.rows.set->throwIfBusy();
    vxRetrieveEnd(owner);
    RowSet& rows = *owner.rows.set;
    notifyRowsWillBeRemoved(owner, RowBuffer::primary, {0, rows.count()});
    retrieveState(owner).documents->rowsWillBeRemoved(owner);
    noteLastKeys(owner);
    rows.discardAll();
    retrieveState(owner).hasRetrieved = false;
    for (VX_INSTANCE* shows : std::vector(rows.shownBy)) {
        if (const ShownRows* place = placeOf(rows, *shows)) place->view->forgetAll();
        vxNestFreeAllChildren(*shows);
    }
    tellRowsChanged(owner);
}

Status vxDiscardRowRange(VX_INSTANCE& instance, RowRange wanted, RowBuffer buffer) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    RowSet& rows = *owner.rows.set;
    rows.throwIfBusy();
    const std::optional<RowRange> range = existing(rows, buffer, wanted);
    if (!range) return Status::refused;
    notifyRowsWillBeRemoved(owner, buffer, *range, ReplacementRow::before);
    dropRows(rows, buffer, *range);
    tellRowsChanged(owner);
    return Status::ok;
}

Status vxRowsMoveCopy(VX_INSTANCE& from, RowsToMove moved, VX_INSTANCE& to, int toRow, RowBuffer toBuffer) {
    VX_INSTANCE& source = ownerOfRows(from);
    VX_INSTANCE& target = ownerOfRows(to);
    const DataRows sourceData(source), targetData(target);
    const std::shared_ptr<RowSet> sourceSet = source.rows.set, targetSet = target.rows.set;
    RowSet &sourceRows = *sourceSet, &targetRows = *targetSet;
    sourceRows.throwIfBusy();
    targetRows.throwIfBusy();
    const bool areThere = existing(sourceRows, moved.buffer, moved.range).has_value();
    if (!vxTableColumnsCompatible(*source.table, *target.table) || !areThere || toRow < 0) return Status::refused;
    const NamedRows named(sourceRows, moved.buffer, moved.range);
    if (!acceptEdits(source) || (&source != &target && !acceptEdits(target))) return Status::refused;
    if (source.rows.set != sourceSet || target.rows.set != targetSet)
        return Status::refused;  // the program has replaced the rows
    const std::optional<RowRange> rows = named.find();
    if (!rows) return Status::refused;

    const int position = std::min(toRow, targetRows.count(toBuffer));
    const bool isSameSet = &sourceRows == &targetRows;
    const bool isSameBuffer = isSameSet && moved.buffer == toBuffer;
    if (isSameBuffer && !moved.copy && position >= rows->first && position <= rows->end) return Status::ok;

    if (!moved.copy) tellRowsMove(source, moved.buffer, *rows, isSameBuffer);
    const int count = rows->end - rows->first;
    if (isSameSet && !moved.copy) {
        sourceRows.move(moved.buffer, rows->first, count, toBuffer, position);
    } else {
        copyRows(sourceRows, sourceRows.rows(moved.buffer).subspan(rows->first, count), targetRows, toBuffer, position);
        if (!moved.copy) dropRows(sourceRows, moved.buffer, *rows);
    }
    tellRowsChanged(target);
    if (!isSameSet) tellRowsChanged(source);
    retrieveLists(target);
    return Status::ok;
}
