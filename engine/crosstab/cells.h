// The matrix itself: keys of columns and rows in their order, and a value for each cell.
#pragma once

#include "engine/model/embedded.h"
#include "engine/model/instance.h"

#include <vector>

struct CrosstabCells {
    std::vector<ColumnType> rowTypes, valueTypes;  // of the expressions
    // Of each group of columns, a text for each column expression: as definitions keep them wherever they are opened,
    // 0.1 or 2024-03-02, and as people see them here.
    std::vector<std::vector<Text>> columnKeys, shownKeys;
    struct Row {
        std::vector<Value> keys;    // one for each row expression
        std::vector<Value> values;  // group by group, in each one for each value expression
    };
    std::vector<Row> rows;
    bool hasTooMany = false;  // columns: the last keys are left out

    int rowColumns() const { return static_cast<int>(rowTypes.size()); }  // of the table, on the left
    int valueCount() const { return static_cast<int>(valueTypes.size()); }
    int groupCount() const { return static_cast<int>(columnKeys.size()); }
    std::size_t levelCount() const { return columnKeys.empty() ? 0 : columnKeys[0].size(); }
    const std::vector<Text>& keysOf(int group) const { return columnKeys[group]; }
    const std::vector<Text>& shownKeysOf(int group) const { return shownKeys[group]; }
    // Definitions from before have their keys as people saw them. The number of groups when there is none.
    std::size_t groupWith(const std::vector<Text>& keys) const;

    // The columns of the table are those on the left, then group by group one for each value. Which of them a group has
    // for a column of the definition, which has the values once; 0: none, the definition has more than the lists.
    int columnFor(int defined, int group) const {
        if (defined <= rowColumns()) return defined;
        const bool hasValue = group >= 0 && defined <= rowColumns() + valueCount();
        return hasValue ? defined + group * valueCount() : 0;
    }

    // Whether another key of this level, counted from 1, begins with the group.
    bool beginsAt(int group, std::size_t level) const;
    int levelsClosedBy(int group) const;  // how many upper levels end with it
};

constexpr int maxCrosstabColumns = 300;

// The expressions of a list, over the columns of the source. None when it cannot be read.
std::vector<Attr> crosstabItems(VX_INSTANCE& source, const Text& list);
inline std::vector<Attr> crosstabItems(VX_INSTANCE& source, const Attr& list) {
    return list ? crosstabItems(source, list->source) : std::vector<Attr>();
}

// Null when the lists of the crosstab do not suit its source, or there are no rows. A crosstab that was designed for
// some keys gets only the columns of these.
std::unique_ptr<CrosstabCells> computeCells(VX_INSTANCE& source, const VX_GOB_CROSSTAB& crosstab,
                                            const std::vector<std::vector<Text>>& designedKeys = {});
