#include "engine/data/groups.h"

#include "engine/data/aggregates.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/delegates.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/compare.h"
#include "engine/expr/eval_rows.h"
#include "engine/expr/row_compare.h"
#include "platform/memory/difference.h"
#include "platform/memory/temporary_change.h"

#include <algorithm>
#include <numeric>
#include <utility>

namespace {

// Finds the rows of a range, except the first, in which a key has another value than in the row before. Type is the
// type of the key.
template <class Type, class Differ, class Report>
void findChanges(const Attr& key, VX_EVAL_CONTEXT& context, RowRange rows, Differ differ, Report report) {
    const int blockSize = rowsAtOnce(context, rows.end - rows.first);
    std::vector<Type> values(blockSize + 1);  // the first one is the last value of the block before
    for (int first = rows.first; first < rows.end; first += blockSize) {
        const int size = std::min(rows.end - first, blockSize);
        evalRows(key, context, first, std::span(values).subspan(1, size));
        for (int i = first == rows.first ? 1 : 0; i < size; ++i) {
            const auto at = static_cast<std::size_t>(i);
            if (differ(values[at], values[at + 1])) report(first + i);
        }
        values[0] = std::move(values[size]);
    }
}

// Does the same as findChanges() for a key that is a column of decimals. They are compared with all their digits.
template <class Report>
void findChangesOfDecimals(int column, VX_EVAL_CONTEXT& context, RowRange rows, Report report) {
    const int blockSize = rowsAtOnce(context, rows.end - rows.first);
    Value before;
    for (int first = rows.first; first < rows.end; first += blockSize) {
        int row = first;
        for (Value& value : columnValues(column, context, first, std::min(rows.end - first, blockSize))) {
            if (row > rows.first && compareValues(before, value) != 0) report(row);
            before = std::move(value);
            ++row;
        }
    }
}

// Calls `report` for each row of a range, except the first, in which the key has another value than in the row before.
// By design, a key that is a boolean or a whole number (Root::whole) does not divide the rows into groups, so it never
// counts as changed. A key of a type that is not handled here counts as changed in every row.
template <class Report>
void findChanges(const Attr& key, VX_EVAL_CONTEXT& context, RowRange rows, Report report) {
    using Moment = const VX_DATETIME&;
    switch (key->root) {
        case Root::number:
            if (const int column = decimalColumnOf(key->tree.get(), context))
                return findChangesOfDecimals(column, context, rows, report);
            return findChanges<double>(
                key, context, rows,
                [](double a, double b) { return a != b && vxCompareDouble(keyOfAmount(a), keyOfAmount(b)) != 0; },
                report);
        case Root::text:
        case Root::format:
            return findChanges<Text>(
                key, context, rows,
                [](const Text& a, const Text& b) {
                    return a.given() != b.given() || (!(a == b) && compareByLocale(a, b) != 0);
                },
                report);
        case Root::date:
            return findChanges<VX_DATETIME>(
                key, context, rows, [](Moment a, Moment b) { return vxCompareDate(a, b) != 0; }, report);
        case Root::time:
            return findChanges<VX_DATETIME>(
                key, context, rows, [](Moment a, Moment b) { return vxCompareTime(a, b) != 0; }, report);
        case Root::datetime:
            return findChanges<VX_DATETIME>(
                key, context, rows, [](Moment a, Moment b) { return vxCompareDateTime(a, b) != 0; }, report);
        case Root::boolean:
        case Root::whole:
            return;
        default:
            for (int row = rows.first + 1; row < rows.end; ++row) report(row);
    }
}

std::optional<RowReads> readsOfKeys(const VX_INSTANCE& instance) {
    RowReads reads;
    for (const auto& group : instance.groups)
        for (const Attr& key : group->keys)
            if (!addReads(instance, key->tree.get(), reads)) return {};
    return reads;
}

// Finds the groups in a range of rows again.
void findGroups(VX_INSTANCE& instance, GroupState& groups, RowRange rows) {
    rows.end = std::min(rows.end, instance.rows.set->count());
    if (rows.first >= rows.end) return;
    const std::size_t levels = instance.groups.size();
    std::vector<std::uint16_t> outermost(rows.end - rows.first, static_cast<std::uint16_t>(levels));
    VX_EVAL_CONTEXT context(instance, 0);
    for (std::size_t level = 0; level < levels && !instance.queryMode; ++level) {
        for (const Attr& key : instance.groups[level]->keys) {
            findChanges(key, context, {std::max(0, rows.first - 1), rows.end}, [&](int row) {
                std::uint16_t& found = outermost[row - rows.first];
                found = std::min(found, static_cast<std::uint16_t>(level));
            });
        }
    }
    if (rows.first == 0) outermost[0] = 0;
    for (std::size_t level = 0; level < levels; ++level) {
        std::vector<int>& all = groups.firstRows[level];
        std::vector<int> found;
        for (int row = rows.first; row < rows.end; ++row)
            if (outermost[row - rows.first] <= level) found.push_back(row);
        const auto first = std::ranges::lower_bound(all, rows.first), end = std::ranges::lower_bound(all, rows.end);
        all.insert(all.erase(first, end), found.begin(), found.end());
    }
}

// Updates the groups after rows were changed, added, removed or moved. Evaluates the keys only where something may have
// changed. That is enough if keys read only their own row.
void changeGroups(VX_INSTANCE& instance, GroupState& groups, const std::vector<int>& changedRows) {
    const std::span<const RowId> now = instance.rows.set->rows();
    const auto [same, sameAtEnd] = difference(groups.order, now);
    const int first = static_cast<int>(same), endBefore = static_cast<int>(std::ssize(groups.order) - sameAtEnd),
              end = static_cast<int>(std::ssize(now) - sameAtEnd);
    if (first < endBefore || first < end) {
        for (std::vector<int>& all : groups.firstRows) {
            const auto gone = std::ranges::lower_bound(all, first);
            auto behind = all.erase(gone, std::ranges::lower_bound(all, endBefore));
            for (; behind != all.end(); ++behind) *behind += end - endBefore;
        }
        findGroups(instance, groups, {first, end + 1});
    }
    for (const int row : changedRows) findGroups(instance, groups, {row, row + 2});
}

void bringUpToDate(VX_INSTANCE& instance, GroupState& groups) {
    // Without groups, nothing has to be remembered.
    if (instance.groups.empty()) {
        if (!groups.firstRows.empty()) ++groups.version;
        groups.firstRows.clear();
        groups.order = {};
        groups.keysRead.reset();
        return;
    }
    const RowSet& set = *instance.rows.set;
    const auto changed = rowsChangedSince(instance, groups.madeFrom, groups.keysRead, SinceThen::anyRows);
    const bool haveMoved = groups.madeFrom.rows < set.orderedAt();
    if (changed && changed->empty() && !haveMoved) return;
    const auto before = groups.firstRows;
    // Leave keysRead empty until the groups are complete. If an exception ends this function early, the next call then
    // computes all groups again.
    auto reads = std::exchange(groups.keysRead, {});
    if (changed) {
        changeGroups(instance, groups, *changed);
    } else {
        // Code of the program may ask for a group while the keys are evaluated. Until the groups are known, all rows
        // are one group.
        groups.firstRows.assign(instance.groups.size(), std::vector<int>(std::min(set.count(), 1)));
        findGroups(instance, groups, {0, set.count()});
        reads = instance.queryMode ? std::nullopt : readsOfKeys(instance);
    }
    // Code of the program may have read the groups while they were being made. Whatever was computed from them has to
    // be computed again.
    if (std::exchange(groups.isReadMeanwhile, false) || groups.firstRows != before) ++groups.version;
    if (!reads)
        groups.order.clear();
    else if (haveMoved || !changed)
        groups.order.assign(set.rows().begin(), set.rows().end());
    groups.keysRead = std::move(reads);
}

// The sort keys of a level, evaluated for some of its groups. A group is given by its first row.
class SortedLevel {
public:
    SortedLevel(const VX_GROUP& group, VX_EVAL_CONTEXT& context, std::span<const int> firstRows) {
        for (const auto& [key, order] : group.sort.keys)
            if (key) keys_.emplace_back(key, order, context, firstRows);
    }
    int compare(int a, int b) const {
        for (const RowKeys& key : keys_)
            if (const int result = key.compare(a, b)) return result;
        return 0;
    }

private:
    std::vector<RowKeys> keys_;
};

// The rows sorted by groups. Within each group, the inner groups are sorted as well.
class GroupOrder {
public:
    explicit GroupOrder(VX_INSTANCE& instance) : groups_(groupsOf(instance)), rows_(instance.rows.set->rows()) {
        VX_EVAL_CONTEXT context(instance, 0);
        context.rowAlone = true;
        for (std::size_t level = 0; level < instance.groups.size(); ++level)
            levels_.emplace_back(*instance.groups[level], context, groups_.firstRows[level]);
        order.reserve(rows_.size());
        write(0, 0, static_cast<int>(rows_.size()));
    }

    RowIds order;

private:
    void write(std::size_t level, int first, int end) {
        if (level == levels_.size()) {
            order.insert(order.end(), rows_.begin() + first, rows_.begin() + end);
            return;
        }
        const std::vector<int>& all = groups_.firstRows[level];
        const auto from = static_cast<int>(std::ranges::lower_bound(all, first) - all.begin());
        const auto to = static_cast<int>(std::ranges::lower_bound(all, end) - all.begin());
        std::vector<int> groups(to - from);
        std::iota(groups.begin(), groups.end(), from);
        std::ranges::stable_sort(groups, [&](int a, int b) { return levels_[level].compare(a, b) < 0; });
        for (const int group : groups) write(level + 1, all[group], group + 1 == to ? end : all[group + 1]);
    }

    const GroupState& groups_;
    const std::span<const RowId> rows_;
    std::vector<SortedLevel> levels_;
};

// Returns the columns that decide the order of groups, or std::nullopt if this order also depends on anything else.
std::optional<RowReads> readsOfSort(const VX_INSTANCE& instance) {
    std::optional<RowReads> reads = readsOfKeys(instance);
    bool sortsWithin = false;  // whether sorting an inner level may give a group another first row
    for (std::size_t level = instance.groups.size(); reads && level-- > 0;) {
        const auto& keys = instance.groups[level]->sort.keys;
        for (const auto& [key, order] : keys)
            if (key && !addReadsOfGroup(instance, key->tree.get(), static_cast<int>(level), sortsWithin, *reads))
                return {};
        sortsWithin = sortsWithin || !keys.empty();
    }
    return reads;
}

std::vector<std::size_t> countsOfGroups(const GroupState& groups) {
    std::vector<std::size_t> counts;
    for (const std::vector<int>& firstRows : groups.firstRows) counts.push_back(firstRows.size());
    return counts;
}

// The rows around this row that belong to the same group of the next outer level. For the outermost level, all rows.
RowRange rowsAround(VX_INSTANCE& instance, const GroupState& groups, std::size_t level, int row) {
    const int count = instance.rows.set->count();
    if (level == 0) return {0, count};
    const std::vector<int>& outer = groups.firstRows[level - 1];
    const auto next = std::ranges::upper_bound(outer, row);
    return {*std::prev(next), next == outer.end() ? count : *next};
}

// Whether the groups of some changed rows are still in order with the groups beside them.
bool areStillSorted(VX_INSTANCE& instance, const GroupState& groups, const std::vector<int>& changedRows) {
    VX_EVAL_CONTEXT context(instance, 0);
    context.rowAlone = true;
    for (std::size_t level = 0; level < instance.groups.size(); ++level) {
        if (instance.groups[level]->sort.keys.empty()) continue;
        const std::vector<int>& all = groups.firstRows[level];
        for (const int row : changedRows) {
            const auto [first, end] = rowsAround(instance, groups, level, row);
            auto from = std::prev(std::ranges::upper_bound(all, row)), to = std::next(from);
            if (*from > first) --from;
            if (to != all.end() && *to < end) ++to;
            const SortedLevel beside(*instance.groups[level], context, std::span(from, to));
            for (int group = 1; group < to - from; ++group)
                if (beside.compare(group - 1, group) > 0) return false;
        }
    }
    return true;
}

// Returns true if it is certain that the groups need not be sorted again. If the values that decide their order have
// changed in more than a few rows, returns false without a test.
bool staySorted(VX_INSTANCE& instance, GroupState& groups) {
    constexpr std::size_t few = 8;
    const auto changed = rowsChangedSince(instance, groups.sortedFrom, groups.sortReads);
    if (!changed || changed->size() > few) return false;
    if (!changed->empty()) {
        if (groupsOf(instance).version != groups.sortedVersion) return false;
        const RowWalk walk(instance);
        if (!areStillSorted(instance, groups, *changed)) return false;
    }
    groups.sortedFrom = stateOfRows(instance);
    return true;
}

// Finds the new position of a group after one of its rows has changed. Call it only if all other groups within the same
// outer group are still sorted. Returns the exchange of this group with those that it has to pass, or std::nullopt if
// it stays.
std::optional<SwappedRows> placeOfGroup(VX_INSTANCE& instance, const GroupState& groups, std::size_t level, int row) {
    const RowWalk walk(instance);
    const RowRange around = rowsAround(instance, groups, level, row);
    const std::vector<int>& all = groups.firstRows[level];
    const auto from = std::ranges::lower_bound(all, around.first), to = std::ranges::lower_bound(all, around.end),
               own = std::prev(std::ranges::upper_bound(all, row)), next = std::next(own);
    VX_EVAL_CONTEXT context(instance, 0);
    context.rowAlone = true;
    const auto compareWith = [&](int other) {
        const int both[] = {*own, other};
        return SortedLevel(*instance.groups[level], context, both).compare(0, 1);
    };
    const auto firstRowAt = [&](auto group) { return group == to ? around.end : *group; };
    // Equal groups keep their order.
    const auto before = std::partition_point(from, own, [&](int other) { return compareWith(other) >= 0; });
    if (before != own) return SwappedRows{*before, *own, firstRowAt(next)};
    const auto behind = std::partition_point(next, to, [&](int other) { return compareWith(other) > 0; });
    if (behind != next) return SwappedRows{*own, *next, firstRowAt(behind)};
    return {};
}

void swapRows(VX_INSTANCE& instance, GroupState& groups, std::size_t level, const SwappedRows& swapped) {
    const StateOfRows before = stateOfRows(instance);
    const std::uint64_t versionBefore = groups.version;
    instance.rows.set->move(RowBuffer::primary, swapped.first, swapped.middle - swapped.first, RowBuffer::primary,
                            swapped.end);
    for (std::size_t inner = level; inner < groups.firstRows.size(); ++inner)
        swapFirstRows(swapped, groups.firstRows[inner]);
    SwappedPlaces{swapped.first, swapped.middle, swapped.end}.swapIn(groups.order);
    groups.madeFrom = stateOfRows(instance);
    ++groups.version;
    swapTotalsOfGroups(instance, static_cast<int>(level), swapped, before, versionBefore);
}

// If only one row has changed, moves the groups that contain this row. Returns false if all groups have to be sorted.
bool moveGroupOfChangedRow(VX_INSTANCE& instance, GroupState& groups) {
    const auto changed = rowsChangedSince(instance, groups.sortedFrom, groups.sortReads);
    if (!changed || changed->size() != 1 || groupsOf(instance).version != groups.sortedVersion || groups.order.empty())
        return false;
    int row = changed->front();
    std::vector<int> junctions;
    for (std::size_t level = 0; level < instance.groups.size(); ++level) {
        if (instance.groups[level]->sort.keys.empty()) continue;
        const auto swapped = placeOfGroup(instance, groups, level, row);
        if (!swapped) continue;
        swapRows(instance, groups, level, *swapped);
        row += row < swapped->middle ? swapped->end - swapped->middle : swapped->first - swapped->middle;
        junctions.insert(junctions.end(), {swapped->first, swapped->meet(), swapped->end});
    }
    const std::vector<std::size_t> countsBefore = countsOfGroups(groups);
    for (const int junction : junctions) findGroups(instance, groups, {junction, junction + 1});
    if (countsOfGroups(groups) != countsBefore) {
        ++groups.version;
        groups.sortReads.reset();  // see vxRegroupRows()
    }
    groups.sortedFrom = stateOfRows(instance);
    groups.sortedVersion = groups.version;
    return true;
}

bool sortsGroups(const VX_INSTANCE& owner) {  // criteria of query mode are never sorted
    return !owner.queryMode &&
           std::ranges::any_of(owner.groups, [](const auto& group) { return !group->sort.keys.empty(); });
}

}  // namespace

const GroupState& groupsOf(VX_INSTANCE& instance) {
    const std::shared_ptr<RowView> view = instance.rows.view;  // code of the program may replace the view
    if (!view->groups) view->groups.make();
    GroupState& groups = *view->groups;
    const bool isWalked = instance.rows.set->isWalked();
    if (!isWalked) groups.stillRead.clear();
    groups.isReadMeanwhile |= groups.isBeingMade;
    if (groups.isBeingMade || groups.madeFrom == stateOfRows(instance)) return groups;

    if (isWalked) {
        auto changing = groups.firstRows;
        groups.stillRead.push_back(std::exchange(groups.firstRows, std::move(changing)));
    }
    const TemporaryChange beingMade(groups.isBeingMade, true);
    const RowWalk walk(instance);
    const StateOfRows state = stateOfRows(instance);
    bringUpToDate(instance, groups);
    groups.madeFrom = state;
    return groups;
}

int groupAt(VX_INSTANCE& instance, int level, int row) {
    const std::vector<int>& firstRows = groupsOf(instance).firstRows[level];
    return static_cast<int>(std::ranges::upper_bound(firstRows, row) - firstRows.begin()) - 1;
}

int groupStartingAt(VX_INSTANCE& instance, int row) {
    const auto& levels = groupsOf(instance).firstRows;
    const auto starts = [&](const std::vector<int>& firstRows) { return std::ranges::binary_search(firstRows, row); };
    const auto level = std::ranges::find_if(levels, starts);
    return level == levels.end() ? -1 : static_cast<int>(level - levels.begin());
}

int groupEndingAt(VX_INSTANCE& instance, int row) {
    const int next = row + 1;
    if (next == instance.rows.set->count()) return instance.groups.empty() ? -1 : 0;
    return groupStartingAt(instance, next);
}

RowRange rowsBeside(VX_INSTANCE& instance, int row) {
    const int step = instance.processing == Processing::label ? 1 : std::max(1, instance.rowsPerDetail);
    if (step == 1) return {row, row + 1};
    RowRange group = {0, instance.rows.set->count()};
    if (!instance.groups.empty()) {
        const std::vector<int>& firstRows = groupsOf(instance).firstRows.back();
        const auto next = std::ranges::upper_bound(firstRows, row);
        if (next != firstRows.begin()) group.first = *std::prev(next);
        if (next != firstRows.end()) group.end = *next;
    }
    const int first = row - (row - group.first) % step;
    return {first, std::max(row + 1, std::min(first + step, group.end))};
}

RowRange rowsInRange(VX_INSTANCE& instance, int range) {
    constexpr int inView = -1, evaluationRow = -2;
    const int count = instance.rows.set->count();
    if (range == inView) return instance.data->edit->rowsShown(instance);
    const int now = instance.evaluationRow();
    if (range == evaluationRow) return now >= 0 && now < count ? RowRange{now, now + 1} : RowRange();
    const int level = std::min(range - 1, static_cast<int>(instance.groups.size()));
    if (level < 1 || count == 0) return {0, count};
    const int row = std::clamp(now, 0, count - 1);
    const std::vector<int>& firstRows = groupsOf(instance).firstRows[level - 1];
    const auto next = std::ranges::upper_bound(firstRows, row);
    return {next == firstRows.begin() ? 0 : *std::prev(next), next == firstRows.end() ? count : *next};
}

bool vxRegroupRows(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    if (!sortsGroups(owner) || owner.rows.set->isWalked()) return false;
    const std::shared_ptr<RowView> view = owner.rows.view;
    if (view->groups && (view->groups->sortedFrom == stateOfRows(owner) || staySorted(owner, *view->groups)))
        return false;
    if (view->groups && moveGroupOfChangedRow(owner, *view->groups)) return true;
    RowIds order;
    {
        const RowWalk walk(owner);
        order = GroupOrder(owner).order;
    }
    const bool isOther = !std::ranges::equal(order, owner.rows.set->rows());
    if (isOther) owner.rows.set->arrange(RowBuffer::primary, std::move(order));
    const std::vector<std::size_t> countsBefore = countsOfGroups(*view->groups);
    GroupState& groups = *view->groups;
    groupsOf(owner);
    groups.sortedFrom = stateOfRows(owner);
    groups.sortedVersion = groups.version;
    // Sorting may have joined groups with equal keys. A joined group may have to move to another position, which has
    // not happened yet. So leave sortReads empty: the next change then sorts all groups again.
    groups.sortReads = countsOfGroups(groups) == countsBefore ? readsOfSort(owner) : std::nullopt;
    return isOther;
}

void bringRowsUpToDate(VX_INSTANCE& instance) {
    if (vxRegroupRows(instance)) tellRowsChanged(instance);
}

bool placesMayChange(VX_INSTANCE& instance) {
    const std::vector<VX_INSTANCE*>& all = instance.rows.set->shownBy;
    return std::ranges::any_of(all, [](VX_INSTANCE* shows) { return shows->data->edit->isSeen(*shows); });
}

void bringPlacesUpToDate(VX_INSTANCE& instance) {
    if (sortsGroups(ownerOfRows(instance)) && placesMayChange(instance)) bringRowsUpToDate(instance);
}

// Groups are sorted before the filter is applied, because the filter may use the positions of rows.
void arrangeRows(VX_INSTANCE& instance, Arranging steps) {
    if (steps.sorts) vxResortRows(instance);
    vxRegroupRows(instance);
    if (steps.filters && instance.table->filter) vxApplyFilter(instance);
    tellRowsChanged(instance);
    checkPinned();
    retrieveLists(instance);
}
