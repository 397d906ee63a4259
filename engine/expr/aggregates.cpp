#include "engine/expr/aggregates.h"

#include "engine/expr/symbols.h"
#include "engine/expr/tree.h"

#include <algorithm>
#include <map>
#include <unordered_map>

// The registered aggregates of an instance, by the range of their rows. An entry removes itself from this object when
// the last expression that uses it is gone. This can happen after the ExprState of the instance was destroyed, so each
// entry keeps this object in memory.
struct AggregateLists {
    struct Range {
        AggregateSlots slots;
        std::vector<int> freeSlots;
        std::unordered_multimap<std::size_t, std::weak_ptr<AggregateEntry>> byHash;
        int runningSums = 0;
    };
    std::map<int, Range> ranges;
    std::uint64_t newest = 0;
};

namespace {

AggregateLists::Range& rangeOf(AggregateLists& lists, const VX_EXPR_NODE& aggregate) {
    return lists.ranges[aggregate.range];
}

// Whether equal aggregates share one entry. They don't if each object has its own rows (FOR OBJECT), for LARGE and
// SMALL, and for running sums. While a range has a running sum, new aggregates of this range are not shared either.
bool mayBeShared(const AggregateLists::Range& range, const VX_EXPR_NODE& aggregate) {
    return aggregate.range != objectRows && formOf(aggregate.kind) != ExprForm::ordered && range.runningSums == 0 &&
           aggregate.kind != ExprKind::cumulativeSum;
}

void drop(AggregateLists& lists, AggregateEntry* entry) {
    AggregateLists::Range& range = rangeOf(lists, *entry->aggregate);
    range.slots[entry->slot] = nullptr;
    range.freeSlots.push_back(entry->slot);
    if (entry->aggregate->kind == ExprKind::cumulativeSum) --range.runningSums;
    const auto [first, last] = range.byHash.equal_range(hashOf(*entry->aggregate));
    const auto own = std::find_if(first, last, [](const auto& row) { return row.second.expired(); });
    if (own != last) range.byHash.erase(own);
    delete entry;
}

std::shared_ptr<AggregateEntry> newEntry(const std::shared_ptr<AggregateLists>& lists, const ExprTree& aggregate) {
    AggregateLists::Range& range = rangeOf(*lists, *aggregate);
    if (range.freeSlots.empty()) {
        range.freeSlots.push_back(static_cast<int>(range.slots.size()));
        range.slots.push_back(nullptr);
    }
    const int slot = range.freeSlots.back();
    std::shared_ptr<AggregateEntry> entry(new AggregateEntry{aggregate, {}, slot, ++lists->newest},
                                          [lists](AggregateEntry* gone) { drop(*lists, gone); });
    range.freeSlots.pop_back();
    range.slots[slot] = entry.get();
    if (aggregate->kind == ExprKind::cumulativeSum) ++range.runningSums;
    return entry;
}

std::shared_ptr<AggregateEntry> entryFor(const std::shared_ptr<AggregateLists>& lists, const ExprTree& aggregate,
                                         const AggregatePlaces& places) {
    AggregateLists::Range& range = rangeOf(*lists, *aggregate);
    const std::size_t hash = hashOf(*aggregate);
    if (mayBeShared(range, *aggregate)) {
        const auto [first, last] = range.byHash.equal_range(hash);
        for (auto row = first; row != last; ++row)
            if (auto entry = row->second.lock(); entry && vxExprEqual(entry->aggregate, aggregate)) return entry;
    }
    auto entry = newEntry(lists, aggregate);
    for (const ExprTree& operand : aggregate->operands)
        forEachNode(operand.get(), [&](const VX_EXPR_NODE& node) {
            if (!isAggregate(node.kind)) return;
            if (entry->inner.size() <= node.place) entry->inner.resize(std::size_t{node.place} + 1);
            entry->inner[node.place] = places[node.place];
        });
    range.byHash.emplace(hash, entry);
    return entry;
}

// Registers the aggregates of a tree. Those within another aggregate come first, because entryFor() needs them.
void registerTree(const std::shared_ptr<AggregateLists>& lists, const ExprTree& tree, AggregatePlaces& places) {
    for (const ExprTree& operand : tree->operands) registerTree(lists, operand, places);
    if (!isAggregate(tree->kind)) return;
    if (places.size() <= tree->place) places.resize(std::size_t{tree->place} + 1);
    places[tree->place] = entryFor(lists, tree, places);
}

const std::shared_ptr<AggregateLists>& listsOf(VX_INSTANCE& instance) {
    std::shared_ptr<AggregateLists>& lists = exprState(instance).aggregateLists;
    if (!lists) lists = std::make_shared<AggregateLists>();
    return lists;
}

}  // namespace

void vxExprRegisterAggregates(VX_INSTANCE& instance, const Attr& value) {
    if (!value || value->root == Root::pointer) return;
    for (const Attr& item : value->items) vxExprRegisterAggregates(instance, item);
    AggregatePlaces places;
    if (value->tree) registerTree(listsOf(instance), value->tree, places);
    value->aggregates = std::move(places);
}

const AggregateSlots& aggregatesOf(VX_INSTANCE& instance, int range) { return listsOf(instance)->ranges[range].slots; }
