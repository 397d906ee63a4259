#include "engine/data/changes/changes.h"
#include "engine/data/changes/exchange.h"
#include "engine/data/changes/form.h"
#include "engine/data/changes/read.h"
#include "engine/data/data.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/questions.h"
#include "engine/data/shown_rows.h"
#include "engine/model/table.h"

#include <iterator>

using namespace changes_form;

namespace {

void setContent(RowSet& rows, RowId row, int column, std::span<const std::byte> content) {
    const LargeObject* before = rows.largeObject(row, column);
    if (before && before->content.holds(content)) return;
    rows.editLargeObject(row, column, {LargeBytes(content), before ? before->background : LargeBytes()});
}

void takeAway(RowSet& rows, RowId row, int column) {
    const LargeObject* before = rows.largeObject(row, column);
    if (before && !before->content.given() && rows.original(row, column)) return;
    rows.editLargeObject(row, column, {{}, before ? before->background : LargeBytes()});
}

class ChangesTaker {
public:
    explicit ChangesTaker(VX_INSTANCE& owner) : owner_(owner), rows_(*owner.rows.set) {}

    void take(ComingChanges& changes) {
        rows_.mustBeFree();
        rows_.exchange = std::move(changes.joined.exchange);
        for (const ComingRow& row : changes.rows) known_.push_back(find(row.name));  // while places are known
        for (std::size_t i = 0; i < known_.size(); ++i) {
            if (changes.rows[i].isStored)
                becomeStored(changes.rows[i], known_[i]);
            else
                fill(changes.rows[i], known_[i]);
        }
        moveRows();
        arrangeRows(owner_);
        showInEdits(owner_);
    }

private:
    struct Place {
        RowId row = 0;
        RowBuffer buffer = RowBuffer::primary;
    };

    Place find(ExchangedRow name) const {
        const RowId row = rowOfName(rows_, name);
        for (const Section& section : sections)
            if (row && rows_.positionOf(row, section.buffer) >= 0) return {row, section.buffer};
        return {};
    }

    void becomeStored(const ComingRow& coming, Place known) {
        if (!known.row) return;  // nobody can tell what it was
        // The other one dropped a new row, which an update stored here in the meantime.
        const bool mustBeDeleted = coming.marks.isNew && !rows_.marks(known.row).isNew;
        noteObjects(known.row);
        rows_.dropOriginals(known.row);
        rows_.setMarks(known.row, {});
        rows_.exchange->known.erase(known.row);
        if (coming.buffer == RowBuffer::deleted && !mustBeDeleted)
            gone_.push_back(known.row);
        else
            put(known, coming.buffer);
    }

    void fill(const ComingRow& coming, Place known) {
        if (!known.row) {
            known = {rows_.append(coming.buffer), coming.buffer};
            setExchangedName(rows_, known.row, coming.name);
        }
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            const ComingItem& item = coming.items[column - 1];
            if (item.content) setContent(rows_, known.row, column, *item.content);
            if (item.isTakenAway) takeAway(rows_, known.row, column);
            if (!travels(rows_.type(column))) continue;
            if (item.original) {
                rows_.store(known.row, column, *item.original);  // in the form of this column
                rows_.setOriginal(known.row, column, rows_.value(known.row, column));
            } else if (rows_.hasOriginals(known.row)) {
                rows_.setOriginal(known.row, column, {});
            }
            rows_.store(known.row, column, item.value);
            rows_.setUnrounded(known.row, column, item.held);
        }
        if (!coming.marks.isNew && !coming.marks.modified) {
            noteObjects(known.row);
            rows_.dropOriginals(known.row);
        }
        rows_.setMarks(known.row, coming.marks);
        noteKnownRow(rows_, known.row);
        put(known, coming.buffer);
    }

    // Those that an update sent are what the next one compares.
    void noteObjects(RowId row) {
        for (int column = 1; column <= rows_.columnCount(); ++column) {
            const LargeObject* object = rows_.largeObject(row, column);
            if (object && (rows_.marks(row).isNew || rows_.original(row, column)))
                rows_.setInDatabase(row, column, object->content);
        }
    }

    void put(Place known, RowBuffer buffer) {
        if (known.buffer != buffer) moved_.push_back({known.row, buffer});
    }

    // All at once: one by one would take long with many rows.
    void moveRows() {
        if (moved_.empty() && gone_.empty()) return;
        std::vector<bool> leaves(rows_.lastId() + 1), isGone(rows_.lastId() + 1);
        for (const RowId row : gone_) {
            isGone[row] = true;
            moved_.push_back({row, RowBuffer::deleted});
        }
        for (const Place& each : moved_) leaves[each.row] = true;
        tellThatGo(leaves);
        RowIds buffers[std::size(sections)];
        for (const Section& section : sections)
            for (const RowId row : rows_.rows(section.buffer))
                if (!leaves[row]) buffers[static_cast<std::size_t>(section.buffer)].push_back(row);
        for (const Place& each : moved_) {
            if (leaves[each.row]) buffers[static_cast<std::size_t>(each.buffer)].push_back(each.row);
            leaves[each.row] = false;  // should it be named twice
        }
        for (const Section& section : sections)
            rows_.arrange(section.buffer, std::move(buffers[static_cast<std::size_t>(section.buffer)]));
        discardDeleted(rows_, isGone);
    }

    void tellThatGo(const std::vector<bool>& leaves) {
        const std::vector<RowId> before(rows_.rows().begin(), rows_.rows().end());
        for (int row = 0, count = static_cast<int>(before.size()); row < count; ++row) {
            const int first = row;
            while (row < count && leaves[before[row]]) ++row;
            if (row > first) tellRowsGo(owner_, RowBuffer::primary, {first, row});
        }
    }

    VX_INSTANCE& owner_;
    RowSet& rows_;
    std::vector<Place> known_, moved_;  // where the rows are, and where they go
    std::vector<RowId> gone_;
};

}  // namespace

Status takeChanges(VX_INSTANCE& instance, std::span<const std::byte> blob) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    ComingChanges changes;
    if (const Status mistake = readChanges(owner, blob, changes); mistake != Status::ok) return mistake;
    ChangesTaker(owner).take(changes);
    return Status::ok;
}
