// Registered aggregates.
//
// sum(x) is not computed when an expression is evaluated but before, over the rows of its range, once for all
// expressions that hold it. Registering an expression finds or makes an entry for each of its aggregates and keeps it
// with the expression (VX_ATTR_EXPR::aggregates). An entry lives as long as an expression holds it. Until an expression
// is registered its aggregates are null.
#pragma once

#include "engine/expr/context.h"

#include <cstdint>

struct AggregateEntry {
    ExprTree aggregate;        // function, arguments, range, DISTINCT keys
    AggregatePlaces inner;     // aggregates inside its arguments, by place
    int slot = 0;              // among the entries of its range: never changes, but is used again
    std::uint64_t number = 0;  // tells it from earlier users of the slot; newer entries have higher ones
};

// The entries of one range by slot, with null for free slots.
using AggregateSlots = std::vector<const AggregateEntry*>;

void vxExprRegisterAggregates(VX_INSTANCE& instance, const Attr& value);  // of a list: of all its items
const AggregateSlots& aggregatesOf(VX_INSTANCE& instance, int range);     // AggregateRange, or a group from 0
