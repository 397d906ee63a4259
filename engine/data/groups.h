// The groups of rows, and the rows that aggregates are computed for.
//
// A group begins at each row in which one of its keys differs from the row before. Keys with a boolean value do not
// count. Where a group ends, every group within it ends, too. Levels count from 0, the outermost one.
#pragma once

#include "engine/data/row_reads.h"

#include <cstdint>
#include <optional>
#include <vector>

struct GroupState {
    std::vector<std::vector<int>> firstRows;  // for each level, the rows with which its groups begin
    StateOfRows madeFrom;
    StateOfRows sortedFrom;  // the state of the rows when groups were last sorted or checked
    std::uint64_t sortedVersion = 0;
    // The columns that decide the order of groups. If this is std::nullopt, all groups have to be sorted again after
    // any change.
    std::optional<RowReads> sortReads;
    std::optional<RowReads> keysRead;  // the columns that the keys of all levels read
    // The order that the rows had when firstRows was made. Empty if a key depends on more than its own row.
    std::vector<RowId> order;
    std::uint64_t version = 0;  // grows when firstRows changes
    bool isBeingMade = false, isReadMeanwhile = false;
    std::vector<std::vector<std::vector<int>>> stillRead;  // earlier values of firstRows that a RowWalk may still use
};
const GroupState& groupsOf(VX_INSTANCE& instance);  // updates them if necessary

int groupAt(VX_INSTANCE& instance, int level, int row);  // the position of the row's group in its level, from 0

// The outermost level in which a group begins with this row, or ends with it. -1 if there is none.
int groupStartingAt(VX_INSTANCE& instance, int row);
int groupEndingAt(VX_INSTANCE& instance, int row);

// The rows that are drawn side by side with this one, including it. They always belong to the same group, so that there
// is space for the bands between groups. For labels, only the row itself is returned.
struct RowRange rowsBeside(VX_INSTANCE& instance, int row);

// The rows of an object that has a range. 0 and 1 mean all rows, -1 the visible ones, and -2 the row for which
// attributes are evaluated. From 2 on it is the group that contains this row: 2 means a group of the outermost level, 3
// one of the next level.
RowRange rowsInRange(VX_INSTANCE& instance, int range);

// Stores which rows belong to a chart, crosstab or OLE object. Aggregates of this object that are read afterwards are
// computed for these rows.
void vxCalcObjectAggregates(VX_INSTANCE& instance, int firstRow, int endRow);

// While it exists, the aggregates of an object see the rows in another order, for example with equal keys side by side.
// vxCalcObjectAggregates() takes positions in this order. Rows must not change meanwhile. Code of the program that runs
// within an aggregate may set yet another order.
class ObjectRowOrder {
public:
    ObjectRowOrder(VX_INSTANCE& instance, const std::vector<int>& rows);
    ~ObjectRowOrder();
    ObjectRowOrder(const ObjectRowOrder&) = delete;
    ObjectRowOrder& operator=(const ObjectRowOrder&) = delete;

private:
    VX_INSTANCE& instance_;
    const ShownRows orderBefore_;
    const RowRange rowsBefore_;
};
