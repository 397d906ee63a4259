// Rows in the order of their keys: for sorting, grouping, crosstabs and graphs.
//
// A key is evaluated once for each row, and the values are compared as often as needed.
#pragma once

#include "engine/expr/eval_rows.h"
#include "engine/expr/node.h"
#include "engine/model/band.h"

#include <memory>
#include <span>
#include <vector>

// What decides the order of a row, and whose group it is in. Decimals of a column count with all their digits; of
// doubles those that people cannot tell apart are one (amounts.h), unless rows are only sorted by a column of them.
Value evalKey(const VX_EXPR_NODE* key, VX_EVAL_CONTEXT& context);
Value evalKey(const Attr& key, VX_EVAL_CONTEXT& context);

// The column whose decimals are the key, which have more digits than a double; 0 for all other keys.
int decimalColumnOf(const VX_EXPR_NODE* key, const VX_EVAL_CONTEXT& context);
std::vector<Value> columnValues(int column, const VX_EVAL_CONTEXT& context, int firstRow, int count);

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
