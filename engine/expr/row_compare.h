// Compares rows by their keys, for sorting, grouping, crosstabs and graphs. RowKeys evaluates a key once for each row,
// and compares the values as often as needed.
#pragma once

#include "engine/expr/eval_rows.h"
#include "engine/expr/node.h"
#include "engine/model/band.h"

#include <memory>
#include <span>
#include <vector>

// Return the value of a key, by which rows are sorted or grouped. If the key is a column of the type
// ColumnType::decimal, the value keeps all its digits. Other numbers are rounded, so that amounts that differ only by
// rounding errors get the same value (amounts.h). The exception is sorting by a column of numbers: its values are not
// rounded, because they can be times in seconds, for example.
Value evalKey(const VX_EXPR_NODE* key, VX_EVAL_CONTEXT& context);
Value evalKey(const Attr& key, VX_EVAL_CONTEXT& context);

// If the key consists of one decimal column, returns this column. Read its values with columnValues(), because a double
// does not have all their digits. Returns 0 for all other keys, such as price[1] and price.original.
int decimalColumnOf(const VX_EXPR_NODE* key, const VX_EVAL_CONTEXT& context);
std::vector<Value> columnValues(int column, const VX_EVAL_CONTEXT& context, int firstRow, int count);

class RowKeys {
public:
    // Evaluates the key for `count` rows, beginning with `firstRow`. To sort the rows of the report by the key, set
    // VX_EVAL_CONTEXT::rowAlone first.
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, int firstRow, int count);
    // Evaluates the key for these rows. To sort groups, pass the first row of each group.
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, std::span<const int> rows);
    RowKeys(RowKeys&&) noexcept;
    ~RowKeys();

    // Returns -1, 0 or 1 if row `a` comes before, with or after row `b`. Both are indexes into the rows for which the
    // key was evaluated. Nulls come first, even in descending order.
    int compare(int a, int b) const;
    bool isNull(int row) const;

private:
    friend std::vector<int> orderOf(std::span<const RowKeys> keys, int count);
    void sort(std::vector<int>& rows) const;

    struct Run {  // consecutive rows
        int firstRow, count;
    };
    static std::vector<Run> runsOf(std::span<const int> rows);
    RowKeys(const Attr& key, SortOrder order, VX_EVAL_CONTEXT& context, const std::vector<Run>& runs);

    struct Values;
    std::unique_ptr<Values> values_;
};

// Returns the indexes of the rows, sorted by all keys. Rows with equal keys keep their order.
std::vector<int> orderOf(std::span<const RowKeys> keys, int count);

// Compares two rows by one key, in ascending order. `nullDecided` returns whether one of the values is null.
int vxCompareRowsByExpr(VX_EVAL_CONTEXT& context, const Attr& key, int rowA, int rowB, bool* nullDecided = nullptr,
                        bool byCode = false);
