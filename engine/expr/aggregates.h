// Registered aggregates.
//
// sum(x) is not computed again for each row that shows it. When its value is needed for the first time, it is computed
// from all rows of its range. Most expressions that contain the same aggregate share the result (see mayBeShared()).
// Registering an expression finds or creates an entry for each of its aggregates, and stores the entry with the
// expression (VX_ATTR_EXPR::aggregates). An entry exists as long as an expression uses it. If an expression is not
// registered, functions such as sum(x) return null in it.
#pragma once

#include "engine/expr/context.h"

#include <cstdint>

struct AggregateEntry {
    ExprTree aggregate;        // the node with function, arguments, range and DISTINCT keys
    AggregatePlaces inner;     // entries of the aggregates within this one, by VX_EXPR_NODE::place
    int slot = 0;              // its index in AggregateSlots, which is reused when the entry is gone
    std::uint64_t number = 0;  // distinguishes it from earlier entries with the same slot; grows with each new entry
};

// The entries of one range of rows, by slot. Free slots are null.
using AggregateSlots = std::vector<const AggregateEntry*>;

// Registers the aggregates of an expression, or of all items if the value is a list. Those in expressions for mouse
// pointers are left out.
void vxExprRegisterAggregates(VX_INSTANCE& instance, const Attr& value);
// Returns the registered aggregates of one range. `range` is an AggregateRange, or the level of a group, from 0.
const AggregateSlots& aggregatesOf(VX_INSTANCE& instance, int range);
