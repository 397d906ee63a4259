// Rows in the order of their keys: for sorting, grouping, crosstabs and graphs.
//
// A key is evaluated once for each row, and the values are compared as often as needed.
#pragma once

#include "engine/expr/eval_rows.h"
#include "engine/model/band.h"

#include <memory>
#include <span>
#include <vector>

class RowKeys {
public:
    // The keys of `count` rows from `firstRow` on. For a sort, where each row stands alone, the context says so.
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count);
    // Those of some rows, in their order, which stand for the whole groups that begin with them
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, std::span<const int> rows);
    RowKeys(RowKeys&&) noexcept;
    ~RowKeys();

    // -1, 0 or 1 as the first row comes before, with or after the second; both count from the first key's row, or in
    // the rows given. Nulls come first, also in a descending order.
    int compare(int a, int b) const;
    bool isNull(int row) const;

private:
    friend std::vector<int> orderOf(std::span<const RowKeys> keys, int count);
    void sort(std::vector<int>& rows) const;

    struct Run {  // rows that follow each other
        int firstRow, count;
    };
    static std::vector<Run> runsOf(std::span<const int> rows);
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, const std::vector<Run>& runs);

    struct Values;
    std::unique_ptr<Values> values_;
};

// The rows sorted by all keys. Those that are equal in all of them keep their order.
std::vector<int> orderOf(std::span<const RowKeys> keys, int count);

// Two rows by one key, ascending. `nullDecided` tells that a null took part.
int vxCompareRowsByExpr(VX_EVAL_CONTEXT& context, const Attr& key, int rowA, int rowB, bool* nullDecided = nullptr,
                        bool byCode = false);
