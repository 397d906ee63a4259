// The matrix of a crosstab: the keys of its columns and rows in their order, and the values of its cells. Each group of
// columns has one combination of column keys, and one column for each value expression.
#pragma once

#include "engine/model/embedded.h"
#include "engine/model/instance.h"

#include <vector>

struct CrosstabCells {
    std::vector<ColumnType> rowTypes, valueTypes;
    // For each group of columns, the texts of its keys, one for each column expression. `columnKeys` has the texts for
    // definitions, in which numbers and dates look the same on every machine: 0.1 or 2024-03-02. `shownKeys` has the
    // texts that the user sees.
    std::vector<std::vector<Text>> columnKeys, shownKeys;
    struct Row {
        std::vector<Value> keys;  // one for each row expression
        // For each group of columns (see `columnKeys`), one value for each value expression.
        std::vector<Value> values;
    };
    std::vector<Row> rows;
    bool hasTooMany = false;  // there would be too many columns, so the last keys are left out

    // The number of columns with row keys, which come first in the table.
    int rowColumns() const { return static_cast<int>(rowTypes.size()); }
    int valueCount() const { return static_cast<int>(valueTypes.size()); }
    int groupCount() const { return static_cast<int>(columnKeys.size()); }
    std::size_t levelCount() const { return columnKeys.empty() ? 0 : columnKeys[0].size(); }
    const std::vector<Text>& keysOf(int group) const { return columnKeys[group]; }
    const std::vector<Text>& shownKeysOf(int group) const { return shownKeys[group]; }
    // Returns the index of the group with these keys, or the number of groups if there is none. Definitions contain
    // keys as in `columnKeys`, but older ones as in `shownKeys`. So the keys are compared with both.
    std::size_t groupWith(const std::vector<Text>& keys) const;

    // Returns the number of a column in the table of the crosstab, or 0 if there is none. `defined` is the number that
    // the column has in the definition. Both tables begin with the columns for row keys. After them, the definition has
    // the columns for the value expressions. The crosstab has these columns again for each group.
    int columnFor(int defined, int group) const {
        if (defined <= rowColumns()) return defined;
        const bool hasValue = group >= 0 && defined <= rowColumns() + valueCount();
        return hasValue ? defined + group * valueCount() : 0;
    }

    // Whether one of the first `level` keys of a group is different from that of the previous group.
    bool beginsAt(int group, std::size_t level) const;
    // Returns how many levels of keys end with this group, without the innermost level. A level ends if the next group
    // has another key at this level or at an outer one, or if there is no next group.
    int levelsClosedBy(int group) const;
};

constexpr int maxCrosstabColumns = 300;

// Compiles the expressions of a list, which use the columns of the source. Returns none if one of them is invalid.
std::vector<Attr> crosstabItems(VX_INSTANCE& source, const Text& list);
inline std::vector<Attr> crosstabItems(VX_INSTANCE& source, const Attr& list) {
    return list ? crosstabItems(source, list->source) : std::vector<Attr>();
}

// Computes the matrix from the rows of the source. Returns null if the crosstab has no expressions for columns, rows or
// values, or if one of its expressions cannot be used with this source. If `designedKeys` is not empty, only these keys
// get columns. They are the keys of the columns in a crosstab that is not dynamic.
std::unique_ptr<CrosstabCells> computeCells(VX_INSTANCE& source, const VX_GOB_CROSSTAB& crosstab,
                                            const std::vector<std::vector<Text>>& designedKeys = {});
