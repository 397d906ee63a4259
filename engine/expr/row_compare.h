// Rows in the order of their keys: for sorting, grouping, crosstabs and graphs.
//
// A key is evaluated once for each row, and the values are compared as often as needed.
#pragma once

#include "engine/expr/eval_rows.h"
#include "engine/model/band.h"

#include <memory>

class RowKeys {
public:
    // The keys of `count` rows from `firstRow` on. As a sort does it, each row stands alone: x[1] is null.
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count);
    RowKeys(RowKeys&&) noexcept;
    ~RowKeys();

    // -1, 0 or 1 as the first row comes before, with or after the second; both count from the first key's row. Nulls
    // come first, also in a descending order.
    int compare(int a, int b) const;

private:
    struct Values;
    std::unique_ptr<Values> values_;
};

// Two rows by one key, ascending. `nullDecided` tells that a null took part.
int vxCompareRowsByExpr(VX_EVAL_CONTEXT& context, const Attr& key, int rowA, int rowB, bool* nullDecided = nullptr,
                        bool byCode = false);
