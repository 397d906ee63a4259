#include "engine/data/row_key.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/expr/compare.h"
#include "engine/model/life.h"

#include <algorithm>

namespace {

bool hasKey(const RowSet& rows, RowId row, const RowKey& key) {
    return !key.empty() && std::ranges::all_of(key, [&](const auto& item) {
        const auto& [column, value] = item;
        return column <= rows.columnCount() && !isNull(value) &&
               compareValues(rows.valueBefore(row, column), value, true) == 0;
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

KeyedRow::KeyedRow(VX_INSTANCE& instance, const std::shared_ptr<RowSet>& rows, RowId row)
    : KeyedRow(rows, row, keyOfRow(*rows, row, ownerOfRows(instance).table->keyColumns)) {}

bool KeyedRow::hasKey() const {
    return !key_.empty() && std::ranges::none_of(key_, [](const auto& item) { return isNull(item.second); });
}

RowId KeyedRow::in(VX_INSTANCE& instance) const {
    const RowId row = in(*instance.rows.set);
    const bool mayCome = row == 0 && hasKey() && !isOf(*instance.rows.set);
    const bool hasCome = mayCome && vxRetrieveMore(instance, MoreRows::all);
    checkPinned();
    return hasCome ? in(*instance.rows.set) : row;
}
