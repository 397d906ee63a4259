/*
 * Answers reads of aggregates from results that are kept in the row view, and computes a result
 * only when it is read and out of date. A read enters at Results::result(), which finds the slot
 * for the aggregate. Then upToDate() compares the slot with the state of the rows and keeps it,
 * corrects it with followChanges() or fills it again with make(). Running sums need one more step
 * for the piece with the row that is read. While a slot is in work its flag isBeingMade is set, so
 * an argument that leads back to its own aggregate gets null instead of recursing without end.
 */
#include "engine/data/aggregates.h"

#include "engine/data/delegates.h"
#include "engine/data/groups.h"
#include "engine/data/order_statistics.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/delegates.h"
#include "engine/expr/symbols.h"

#include <algorithm>
#include <array>
#include <optional>
#include <type_traits>

namespace {

RowRange rowsOfPage(VX_INSTANCE& instance) {
    const auto page = exprState(instance).pages->rowsOfTextPage(instance);
    if (!page) return instance.data->edit->rowsShown(instance);
    // A text page without rows stands for all rows, not for an empty range: with 50 rows the
    // result is {0, 50}.
    if (page->count <= 0) return {0, instance.rows.set->count()};
    return {page->first, page->first + page->count};
}

// The result can point into `only`, so the caller must keep that array for as long as it uses the
// ranges. For groups it points into the group state instead.
RangesOfRows rangesOf(VX_INSTANCE& instance, int range, std::array<int, 1>& only) {
    const int count = instance.rows.set->count();
    if (range >= 0) {
        const auto& levels = groupsOf(instance).firstRows;
        // A level that does not exist gives no ranges at all.
        return {static_cast<std::size_t>(range) < levels.size() ? levels[range] : std::span<const int>(), count};
    }
    RowRange rows = {0, count};
    if (range == pageRows) rows = rowsOfPage(instance);
    if (range == objectRows) rows = instance.data->objectRows;
    // The end is limited first, because the first row is then limited by it. With 10 rows, {8, 20}
    // becomes {8, 10}, and {12, 20} becomes the empty range {10, 10}.
    rows.end = std::clamp(rows.end, 0, count);
    only[0] = std::clamp(rows.first, 0, rows.end);
    return {only, rows.end};
}

// While it exists, the report has its rows in the order that ObjectRowOrder has set for an object. The aggregates of
// this object are computed in that order.
class UseObjectOrder {
public:
    explicit UseObjectOrder(VX_INSTANCE& instance) : instance_(instance), walk_(instance) {
        // In the meantime objectOrder holds the usual rows, so nothing is lost and the destructor
        // only has to swap again. The member walk_ is made before this swap and is destroyed after
        // the swap back, so it spans both.
        std::swap(instance.rows, instance.data->objectOrder);
    }
    ~UseObjectOrder() { std::swap(instance_.rows, instance_.data->objectOrder); }
    UseObjectOrder(const UseObjectOrder&) = delete;
    UseObjectOrder& operator=(const UseObjectOrder&) = delete;

private:
    VX_INSTANCE& instance_;
    const RowWalk walk_;
};

class Results : public ExprDataDelegate {
public:
    Value result(const AggregateEntry& entry, const VX_EVAL_CONTEXT& context) override {
        VX_INSTANCE& instance = context.instance;
        const int range = entry.aggregate->range;
        const bool isInRows =
            context.buffer == RowBuffer::primary && context.row >= 0 && context.row < instance.rows.set->count();
        // A result for groups needs a row that lies in one of them, so rows of other buffers and
        // row numbers out of range give null. Levels count from 0 in `range` and from 1 in
        // group().
        if (range >= 0 && (!isInRows || !instance.group(range + 1))) return {};

        const std::shared_ptr<RowView> view = instance.rows.view;  // code of the program may replace the view
        // The result lies in the view held above, so that pointer must live until valueAt() has
        // copied the value. This also holds for an object's order, where the slot is still taken
        // from the usual view.
        const AggregateResult& result = range == objectRows && instance.data->objectOrder.set
                                            ? upToDateInOrder(instance, *view, entry, context.row)
                                            : upToDateAt(instance, *view, entry, context.row);
        if (result.isBeingMade) return {};
        std::size_t place = 0;
        if (entry.aggregate->kind == ExprKind::cumulativeSum) {
            if (!isInRows || context.row < result.rows.first) return {};
            // Running sums are stored from the first row of the range. If a page starts at row 20,
            // row 23 has place 3. Rows behind the range are caught by the size check in valueAt().
            place = static_cast<std::size_t>(context.row - result.rows.first);
        } else if (range >= 0) {
            place = static_cast<std::size_t>(groupAt(instance, range, context.row));
        }
        return valueAt(result.values, place);
    }

private:
    // Turns a stored value into a Value. The lists hold null as a special value of their type,
    // which must not get out as a number or date. A place behind the end is null, too.
    static Value valueAt(const AggregateValues& values, std::size_t place) {
        return std::visit(
            [&](const auto& all) -> Value {
                if (place >= all.size()) return {};
                const auto& value = all[place];
                // `value` is declared as a const reference, so decltype gives the reference type,
                // and the comparison has to name it in the same way.
                if constexpr (std::is_same_v<decltype(value), const double&>) {
                    if (value == nullNumber) return {};
                } else if constexpr (std::is_same_v<decltype(value), const Text&>) {
                    if (!value.given()) return {};
                } else if (value.year == ORVEX_NO_DATE && value.hour == ORVEX_NO_TIME) {
                    return {};
                }
                return value;
            },
            values);
    }

    // Adds empty slots until the wanted one exists. Callers keep the reference while arguments are
    // computed, which can add slots for other aggregates, so the lists must not move their
    // elements.
    static AggregateResult& slotOf(RowView& view, const AggregateEntry& entry) {
        if (!view.aggregates) view.aggregates.make();
        const auto at = [](auto& list, int place) -> auto& {
            while (list.size() <= static_cast<std::size_t>(place)) list.emplace_back();
            return list[place];
        };
        return at(at(view.aggregates->ranges, entry.aggregate->range - objectRows), entry.slot);
    }

    static const AggregateResult& upToDateInOrder(VX_INSTANCE& instance, RowView& view, const AggregateEntry& entry,
                                                  int row) {
        const UseObjectOrder order(instance);
        // The usual order is back when this returns. The reference stays valid because it points
        // into `view`, which is not part of the swap.
        return upToDateAt(instance, view, entry, row);
    }

    static const AggregateResult& upToDateAt(VX_INSTANCE& instance, RowView& view, const AggregateEntry& entry,
                                             int row) {
        AggregateResult& result = upToDate(instance, view, entry);
        const bool isThere = !result.isBeingMade && row >= result.rows.first && row < result.rows.end;
        // Only the piece with this row is summed. For a row outside the range there is no piece to
        // find, and result() gives null for it.
        if (entry.aggregate->kind == ExprKind::cumulativeSum && isThere) {
            const RowWalk walk(instance);
            const BeingMade mark(result);
            std::array<int, 1> only;
            const RangesOfRows ranges = rangesOf(instance, entry.aggregate->range, only);
            sumPieceOf(instance, entry, ranges, row, result.pieces, result.values);
        }
        return result;
    }

    static AggregateResult& upToDate(VX_INSTANCE& instance, RowView& view, const AggregateEntry& entry) {
        AggregateResult& result = slotOf(view, entry);
        const int range = entry.aggregate->range;
        // A slot can still hold the result of another registered aggregate, so its number is
        // compared as well as the state of the rows.
        const bool isOld = result.entry != entry.number || result.madeFrom != stateOfRows(instance);
        // For all rows and for groups, an unchanged state means unchanged ranges. The rows of a
        // page or an object can change without any change of data, for example from {0, 20} to
        // {20, 40}, so they are determined anew and compared below.
        if (result.isBeingMade || (!isOld && range != pageRows && range != objectRows)) return result;

        const RowWalk walk(instance);
        std::array<int, 1> only;
        const RangesOfRows ranges = rangesOf(instance, range, only);
        if ((isOld || !(ranges.all() == result.rows)) && !followChanges(instance, entry, ranges, result))
            make(instance, view, entry, ranges);
        return result;
    }

    // Updates a result if only a few values have changed since it was made. Returns false if it has to be made again.
    static bool followChanges(VX_INSTANCE& instance, const AggregateEntry& entry, const RangesOfRows& ranges,
                              AggregateResult& result) {
        const int range = entry.aggregate->range;
        // Values can only be corrected if the ranges are still the same. Page and object rows are
        // refused because they may have moved, and groups because a new version can have other
        // boundaries.
        if (result.entry != entry.number || (range < 0 && range != allRows) ||
            result.groups != versionOf(instance, range))
            return false;
        const auto changed = rowsChangedSince(instance, result.madeFrom, result.reads);
        if (!changed) return false;
        // If no changed row matters to what the aggregate reads, its values are still right and
        // only the state is renewed.
        if (!changed->empty()) {
            // The mark ends with this block, also on `return false`. Otherwise make() would find
            // the result marked and skip it.
            const BeingMade mark(result);
            if (result.pieces.exist())
                updateAggregate(instance, entry, ranges, *changed, result.pieces, result.values);
            else if (result.sorted && result.sorted->follow(instance, entry, *changed))
                result.values = computeAggregate(instance, entry, ranges, result.sorted.get(), result.pieces);
            else
                return false;
        }
        result.madeFrom = stateOfRows(instance);
        return true;
    }

    static std::uint64_t versionOf(VX_INSTANCE& instance, int range) {
        // Other ranges have the constant version 0, so the comparison of versions cannot outdate
        // them.
        return range >= 0 ? groupsOf(instance).version : 0;
    }

    static std::optional<RowReads> readsOf(const VX_INSTANCE& instance, const AggregateEntry& entry) {
        RowReads reads;
        // One operand whose reads cannot be listed makes the whole list useless, so there is no
        // partial result.
        for (const ExprTree& operand : entry.aggregate->operands)
            if (!addReads(instance, operand.get(), reads)) return {};
        return reads;
    }

    // Computes the result of an aggregate. If it needs sorted rows, also computes the other aggregates for the same
    // ranges that need the same order, because sorting takes most of the time.
    static void make(VX_INSTANCE& instance, RowView& view, const AggregateEntry& entry, const RangesOfRows& ranges) {
        std::vector<AggregateEntry> together = {entry};
        std::shared_ptr<SortedRanges> sorted;
        if (looksForPlace(*entry.aggregate)) {
            for (const AggregateEntry* other : aggregatesOf(instance, entry.aggregate->range)) {
                if (other && other != &entry && looksForPlace(*other->aggregate) &&
                    haveSameOrder(*other->aggregate, *entry.aggregate))
                    together.push_back(*other);
            }
            // Sort keys can read aggregates, so the entry is marked during the sort. The mark must
            // end before the loop below, which skips marked results.
            const BeingMade mark(slotOf(view, entry));
            // A single plain median does without the full sort; `sorted` is then null.
            if (together.size() > 1 || !isPlainMedian(*entry.aggregate))
                sorted = std::make_shared<SortedRanges>(instance, entry, ranges);
        }
        for (const AggregateEntry& each : together) {
            AggregateResult& result = slotOf(view, each);
            // This one is already being computed further up in the calls, and must not be
            // overwritten from here.
            if (result.isBeingMade) continue;
            const BeingMade mark(result);
            // This comes before the computation, because computeAggregate() computes pieces only
            // if there are none.
            result.pieces = piecesOfAnother(instance, view, each, ranges);
            result.values = computeAggregate(instance, each, ranges, sorted.get(), result.pieces);
            result.sorted = sorted;
            result.entry = each.number;
            result.groups = versionOf(instance, each.aggregate->range);
            result.reads = readsOf(instance, each);
            result.madeFrom = stateOfRows(instance);
            result.rows = ranges.all();
        }
    }

    // Returns a copy of pieces that another aggregate has computed, or empty pieces. Each result
    // can then update its own.
    static AggregatePieces piecesOfAnother(VX_INSTANCE& instance, RowView& view, const AggregateEntry& entry,
                                           const RangesOfRows& ranges) {
        const int range = entry.aggregate->range;
        for (const AggregateEntry* other : aggregatesOf(instance, range)) {
            // The entry is compared by number and not by address, because make() passes copies.
            if (!other || other->number == entry.number || !haveSamePieces(*other->aggregate, *entry.aggregate))
                continue;
            const AggregateResult& result = slotOf(view, *other);
            // The rows are compared, too: two results for a page can have the same state and still
            // belong to different pages.
            if (!result.isBeingMade && result.entry == other->number && result.madeFrom == stateOfRows(instance) &&
                result.groups == versionOf(instance, range) && result.rows == ranges.all())
                return result.pieces;
        }
        return {};
    }

    struct BeingMade {
        explicit BeingMade(AggregateResult& ofResult) : result(ofResult) { result.isBeingMade = true; }
        // Clears the flag whatever it was before, so a result must not be marked twice at a time.
        // Callers check the flag first.
        ~BeingMade() { result.isBeingMade = false; }
        BeingMade(const BeingMade&) = delete;
        BeingMade& operator=(const BeingMade&) = delete;
        AggregateResult& result;
    };
};

}  // namespace

ExprDataDelegate& aggregateResults() {
    // One object serves all reports, because Results has no fields and the results are in the
    // views.
    static Results results;
    return results;
}

void swapTotalsOfGroups(VX_INSTANCE& instance, int level, const SwappedRows& swapped, const StateOfRows& before,
                        std::uint64_t versionBefore) {
    if (!instance.rows.view->aggregates) return;
    auto& ranges = instance.rows.view->aggregates->ranges;
    const auto& levels = groupsOf(instance).firstRows;
    // Starts at the swapped level. Results for outer levels and other ranges keep their old state,
    // so they are computed again when read.
    for (std::size_t range = level - objectRows; range < ranges.size(); ++range) {
        for (AggregateResult& result : ranges[range]) {
            const AggregatePieces& pieces = result.pieces;
            const bool isOfGroups = pieces.exist() && pieces.ofRows.empty() && pieces.areSummed.empty();
            // Only results that were up to date just before the swap may move. An older one would
            // otherwise be stamped as current below.
            if (result.isBeingMade || !isOfGroups || result.madeFrom != before || result.groups != versionBefore)
                continue;
            const SwappedPlaces swappedPieces = swapFirstRows(swapped, result.pieces.firstRows);
            const auto& firstRows = levels[range + objectRows];
            const auto placeOf = [&](int row) { return std::ranges::lower_bound(firstRows, row) - firstRows.begin(); };
            const std::ptrdiff_t first = placeOf(swapped.first), end = placeOf(swapped.end);
            // The first rows are already in the new order, but the values are still in the old
            // one, so the middle is the old meeting place. With places 4, 6 and 9 for first,
            // meeting row and end, it is 4 + 9 - 6 = 7: the 3 groups that are now last were first
            // before.
            const SwappedPlaces swappedGroups = {first, first + end - placeOf(swapped.meet()), end};
            std::visit(
                [&](auto& values) {
                    if constexpr (!std::is_same_v<decltype(values), std::monostate&>) swappedPieces.swapIn(values);
                },
                result.pieces.values);
            std::visit([&](auto& values) { swappedGroups.swapIn(values); }, result.values);
            result.madeFrom = stateOfRows(instance);
            result.groups = groupsOf(instance).version;
        }
    }
}

void vxCalcObjectAggregates(VX_INSTANCE& instance, int firstRow, int endRow) {
    // Nothing is computed here. The next read finds that the rows differ from those of the stored
    // result.
    instance.data->objectRows = {firstRow, endRow};
}

ObjectRowOrder::ObjectRowOrder(VX_INSTANCE& instance, const std::vector<int>& rows)
    : instance_(instance), orderBefore_(instance.data->objectOrder), rowsBefore_(instance.data->objectRows) {
    const RowSet& set = *instance.rows.set;
    RowIds order;
    order.reserve(rows.size());
    // `rows` are places in the present order and must exist; they are translated to row ids, which
    // the new set needs.
    for (const int row : rows) order.push_back(set.rows()[row]);
    instance.data->objectOrder = {std::make_shared<RowSet>(set, std::move(order)), std::make_shared<RowView>()};
    instance.data->objectOrder.view->selectLike(*instance.rows.view);
}

ObjectRowOrder::~ObjectRowOrder() {
    // Restores what was set before, so these objects can be nested if they end in reverse order.
    instance_.data->objectOrder = orderBefore_;
    instance_.data->objectRows = rowsBefore_;
}
