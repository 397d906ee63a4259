#include "engine/data/row_key.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/state.h"
#include "engine/expr/compare.h"
#include "engine/model/life.h"

#include <algorithm>
#include <utility>

namespace {

bool hasKey(const RowSet& rows, RowId row, const RowKey& key) {
    return !key.empty() && std::ranges::all_of(key, [&](const auto& item) {
        const auto& [column, value] = item;
        return column <= rows.columnCount() && !isNull(value) && areSameValues(rows.valueBefore(row, column), value);
    });
}

}  // namespace

RowKey keyOfRow(const RowSet& rows, RowId row, const std::vector<int>& columns) {
    RowKey key;
    for (const int column : columns) key.emplace_back(column, rows.valueBefore(row, column));
    return key;
}

RowId rowWithKey(const RowSet& rows, const RowKey& key) {
    for (const RowBuffer buffer : {RowBuffer::primary, RowBuffer::filtered})
        for (const RowId row : rows.rows(buffer))
            if (hasKey(rows, row, key)) return row;
    return 0;
}

struct LastKey {
    void note(const RowSet& rows) {
        if (!row.isKeptIn(rows)) return;
        if (key.empty()) {
            place = rows.positionOf(row.id(), RowBuffer::primary);
            for (int column = 1; column <= rows.columnCount(); ++column) whole.emplace_back(column, Value());
        }
        // If the row was sent but not committed yet, the database has the values that were sent.
        const bool isSent = rows.marks(row.id()).isBeingSent;
        for (auto& [column, value] : key.empty() ? whole : key)
            if (column <= rows.columnCount())
                value = isSent ? rows.value(row.id(), column) : rows.valueBefore(row.id(), column);
    }
    RowId rowLikeItIn(const RowSet& rows) const {
        if (place < 0 || place >= rows.count()) return 0;
        const RowId there = rows.rows()[place];
        const bool isSame = !rows.marks(there).isNew && std::ranges::all_of(whole, [&](const auto& item) {
            return item.first <= rows.columnCount() && areSameValues(rows.valueBefore(there, item.first), item.second);
        });
        return isSame ? there : 0;
    }

    const RememberedRow row;
    RowKey key;
    // For reports without key columns: a row with the same values at the same position is taken for the same row.
    int place = -1;
    RowKey whole;
};

void noteLastKeys(VX_INSTANCE& owner) {
    for (const auto& each : std::exchange(retrieveState(owner).keyedRows, {}))
        if (const auto last = each.lock()) last->note(*owner.rows.set);
}

void KeyedRow::follow(const std::shared_ptr<RowSet>& rows, RowKey key) {
    key_ = std::make_shared<LastKey>(row_, std::move(key));
    if (row_.id() == 0 || rows->shownBy.empty()) return;
    auto& all = retrieveState(*rows->shownBy.front()).keyedRows;
    if (all.size() == all.capacity())  // most entries are needed only for one click, so remove the unused ones
        std::erase_if(all, [](const auto& each) { return each.expired(); });
    all.push_back(key_);
}

KeyedRow::KeyedRow(const std::shared_ptr<RowSet>& rows, RowId row, RowKey key) : row_(rows, row) {
    if (!key.empty()) follow(rows, std::move(key));
}

KeyedRow::KeyedRow(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows, RowId row) : row_(rows, row) {
    follow(rows, keyOfRow(*rows, row, ownerOfRows(instance).table->keyColumns));
}

const RowKey& KeyedRow::key() const {
    static const RowKey none;
    return key_ ? key_->key : none;
}

bool KeyedRow::hasKey() const {
    return !key().empty() && std::ranges::none_of(key(), [](const auto& item) { return isNull(item.second); });
}

RowId KeyedRow::in(const RowSet& rows) const {
    if (row_.isKeptIn(rows)) return row_.id();
    return key_ && key_->key.empty() ? key_->rowLikeItIn(rows) : rowWithKey(rows, key());
}

KeyedRow KeyedRow::as(const std::shared_ptr<RowSet>& rows, RowId row) const {
    KeyedRow same(rows, row, {});
    if (key_) same.follow(rows, key_->key);
    return same;
}

RowId KeyedRow::fetchedIn(VX_INSTANCE& instance) const {
    const RowId row = in(*instance.rows.set);
    const bool mayCome = row == 0 && hasKey() && !isOf(*instance.rows.set);
    const bool hasCome = mayCome && vxRetrieveMore(instance, MoreRows::all);
    checkPinned();
    return hasCome ? in(*instance.rows.set) : row;
}
