#include "engine/data/row_key.h"

#include "engine/expr/compare.h"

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
