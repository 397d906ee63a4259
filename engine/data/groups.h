// The groups that rows fall into, and the aggregates over them.
//
// A group of a level ends where one of the level's keys changes from one row to the next, and every inner group ends
// with it. Levels count from 0, the outermost.
#pragma once

#include "engine/data/row_reads.h"

#include <cstdint>
#include <optional>
#include <vector>

struct GroupState {
    std::vector<std::vector<int>> firstRows;  // of each level: where its groups begin
    StateOfRows madeFrom;
    StateOfRows sortedFrom;  // when whole groups were sorted
    std::uint64_t sortedVersion = 0;
    std::optional<RowReads> sortReads;  // what decides their order, where a row can only move its own group
    std::optional<RowReads> keysRead;   // what the keys of all levels read
    std::vector<RowId> order;           // of the rows; empty where the keys read more than their own row
    std::uint64_t version = 0;          // another one when a group begins elsewhere
    bool isBeingMade = false, isReadMeanwhile = false;
    std::vector<std::vector<std::vector<int>>> stillRead;  // earlier ones, by whoever walks the rows
};
const GroupState& groupsOf(VX_INSTANCE& instance);  // up to date

int groupAt(VX_INSTANCE& instance, int level, int row);  // which group of its level the row is in, from 0

// The outermost level of which a group begins or ends with the row; -1 for none.
int groupStartingAt(VX_INSTANCE& instance, int row);
int groupEndingAt(VX_INSTANCE& instance, int row);

// The rows that stand side by side with this one. A group ends their line, so its bands have a place. A label stands
// alone.
struct RowRange rowsBeside(VX_INSTANCE& instance, int row);

// The rows of an object with a range of its own: all (0), those in view (-1), the evaluation row (-2), or the group of
// a level that it stands in (from 1).
RowRange rowsInRange(VX_INSTANCE& instance, int range);

// The rows of a graph, crosstab or OLE object, for the aggregates of this object.
void vxCalcObjectAggregates(VX_INSTANCE& instance, int firstRow, int endRow);

// Gives them an order of their own for a time: rows with equal keys, say, stand together in it, and first and end count
// there. The rows must not change meanwhile; what the host asks within an aggregate may give them another order again.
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
