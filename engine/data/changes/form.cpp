#include "engine/data/changes/form.h"

#include "engine/data/shown_rows.h"
#include "engine/model/column_types.h"
#include "engine/model/embedded.h"
#include "engine/model/table.h"
#include "engine/rows/rows.h"

#include <algorithm>

std::vector<bool> changes_form::columnsWithObjects(VX_INSTANCE& instance) {
    const VX_TABLE& table = *instance.table;
    std::vector<bool> columns(static_cast<std::size_t>(table.columnCount()));
    forEachObject(instance, [&](const VX_GOB& object) {
        const BlobSource* source = blobSourceOf(&object);
        if (source && table.hasColumn(source->column) && isLargeObject(table.column(source->column).type))
            columns[static_cast<std::size_t>(source->column - 1)] = true;
    });
    return columns;
}

bool changes_form::travels(ColumnType type) {
    return type != ColumnType::timestamp && !isLargeObject(type) && type != ColumnType::unknown;
}

void discardDeleted(RowSet& rows, const std::vector<bool>& areStored) {
    const auto all = rows.rows(RowBuffer::deleted);
    RowIds order(all.begin(), all.end());
    const auto stored = std::ranges::stable_partition(order, [&](RowId row) { return !areStored[row]; });
    const int kept = static_cast<int>(order.size() - stored.size());
    if (stored.empty()) return;
    rows.arrange(RowBuffer::deleted, std::move(order));
    discardRows(rows, RowBuffer::deleted, {kept, rows.count(RowBuffer::deleted)});
}
