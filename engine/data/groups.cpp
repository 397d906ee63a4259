#include "engine/data/groups.h"

#include "engine/data/questions.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/compare.h"
#include "engine/expr/eval_rows.h"
#include "engine/expr/row_compare.h"

#include <algorithm>
#include <utility>

namespace {

constexpr std::size_t blockSize = 1024;

// Finds the rows at which a key differs from the row before, for keys that are evaluated as Type.
template <class Type, class Differ, class Report>
void findChanges(const Attr& key, VX_EVAL_CONTEXT& context, int count, Differ differ, Report report) {
    std::vector<Type> values(blockSize + 1);  // the first one is the last of the block before
    for (int first = 0; first < count; first += blockSize) {
        const int size = std::min(count - first, static_cast<int>(blockSize));
        vxEvalRows(key, context, first, std::span(values).subspan(1, size));
        for (int i = first == 0 ? 1 : 0; i < size; ++i) {
            const auto at = static_cast<std::size_t>(i);
            if (differ(values[at], values[at + 1])) report(first + i);
        }
        values[0] = std::move(values[size]);
    }
}

// Truth values and whole numbers never break a group; what is none of the known types always does.
template <class Report>
void findChanges(const Attr& key, VX_EVAL_CONTEXT& context, int count, Report report) {
    using Moment = const VX_DATETIME&;
    switch (key->root) {
        case Root::number:
            return findChanges<double>(
                key, context, count, [](double a, double b) { return vxCompareDouble(a, b) != 0; }, report);
        case Root::text:
        case Root::format:
            return findChanges<Text>(
                key, context, count,
                [](const Text& a, const Text& b) {
                    return a.given() != b.given() || (!(a == b) && compareByLocale(a, b) != 0);
                },
                report);
        case Root::date:
            return findChanges<VX_DATETIME>(
                key, context, count, [](Moment a, Moment b) { return vxCompareDate(a, b) != 0; }, report);
        case Root::time:
            return findChanges<VX_DATETIME>(
                key, context, count, [](Moment a, Moment b) { return vxCompareTime(a, b) != 0; }, report);
        case Root::datetime:
            return findChanges<VX_DATETIME>(
                key, context, count, [](Moment a, Moment b) { return vxCompareDateTime(a, b) != 0; }, report);
        case Root::boolean:
        case Root::whole:
            return;
        default:
            for (int row = 1; row < count; ++row) report(row);
    }
}

void makeGroups(VX_INSTANCE& instance, GroupState& groups) {
    const std::size_t levels = instance.groups.size();
    const int count = instance.rows.set->count();
    std::vector<std::uint16_t> outermost(count, static_cast<std::uint16_t>(levels));
    VX_EVAL_CONTEXT context(instance, 0);
    for (std::size_t level = 0; level < levels && !instance.queryMode; ++level) {
        for (const Attr& key : instance.groups[level]->keys) {
            findChanges(key, context, count, [&](int row) {
                std::uint16_t& found = outermost[row];
                found = std::min(found, static_cast<std::uint16_t>(level));
            });
        }
    }
    if (count) outermost[0] = 0;
    groups.firstRows.assign(levels, {});
    for (int row = 0; row < count; ++row) {
        for (std::size_t level = outermost[row]; level < levels; ++level) groups.firstRows[level].push_back(row);
    }
}

std::optional<RowReads> readsOfKeys(const VX_INSTANCE& instance) {
    RowReads reads;
    for (const auto& group : instance.groups)
        for (const Attr& key : group->keys)
            if (!addReads(instance, key->tree.get(), reads)) return {};
    return reads;
}

// Writes the rows of a range group by group, inner groups in their own order within each.
class GroupOrder {
public:
    explicit GroupOrder(VX_INSTANCE& instance) : groups_(groupsOf(instance)), rows_(instance.rows.set->rows()) {
        VX_EVAL_CONTEXT context(instance, 0);
        context.rowAlone = true;
        for (const auto& group : instance.groups) {
            std::vector<RowKeys>& keys = keys_.emplace_back();
            for (const auto& [key, order] : group->sort.keys) {
                if (key) keys.emplace_back(key, order, context, 0, static_cast<int>(rows_.size()));
            }
        }
        write(0, 0, static_cast<int>(rows_.size()));
    }

    RowIds order;

private:
    void write(std::size_t level, int first, int end) {
        if (level == keys_.size()) {
            order.insert(order.end(), rows_.begin() + first, rows_.begin() + end);
            return;
        }
        const std::vector<int>& all = groups_.firstRows[level];
        const auto from = std::ranges::lower_bound(all, first), to = std::ranges::lower_bound(all, end);
        std::vector<std::pair<int, int>> ranges;
        for (auto group = from; group != to; ++group) ranges.emplace_back(*group, group + 1 == to ? end : group[1]);
        std::ranges::stable_sort(ranges, [&](const auto& a, const auto& b) {
            for (const RowKeys& key : keys_[level])
                if (const int result = key.compare(a.first, b.first)) return result < 0;
            return false;
        });
        for (const auto& [begin, behind] : ranges) write(level + 1, begin, behind);
    }

    const GroupState& groups_;
    const std::span<const RowId> rows_;
    std::vector<std::vector<RowKeys>> keys_;  // of each level; a group is compared by its first row
};

bool sortsGroups(const VX_INSTANCE& owner) {  // criteria stay where they were typed
    return !owner.queryMode &&
           std::ranges::any_of(owner.groups, [](const auto& group) { return !group->sort.keys.empty(); });
}

}  // namespace

const GroupState& groupsOf(VX_INSTANCE& instance) {
    const std::shared_ptr<RowView> view = instance.rows.view;  // a function of the host may run
    if (!view->groups) view->groups.make();
    GroupState& groups = *view->groups;
    if (groups.isBeingMade || groups.madeFrom == stateOfRows(instance)) return groups;

    groups.isBeingMade = true;
    struct Done {
        GroupState& groups;
        ~Done() { groups.isBeingMade = false; }
    } done{groups};
    const RowWalk walk(instance);
    const StateOfRows state = stateOfRows(instance);
    const auto changed = rowsChangedSince(instance, groups.madeFrom, groups.keysRead);
    if (!changed || !changed->empty()) {
        const auto before = std::exchange(groups.firstRows, {});
        makeGroups(instance, groups);
        if (groups.firstRows != before) ++groups.version;
        groups.keysRead = readsOfKeys(instance);
    }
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

RowRange rowsInRange(VX_INSTANCE& instance, int range) {
    constexpr int inView = -1, evaluationRow = -2;
    const int count = instance.rows.set->count();
    if (range == inView) return instance.data->edit->rowsShown(instance);
    const int now = instance.evaluationRow();
    if (range == evaluationRow) return now >= 0 && now < count ? RowRange{now, now + 1} : RowRange();
    const int level = std::min(range - 1, static_cast<int>(instance.groups.size()));
    if (level < 1 || count == 0) return {0, count};
    // Within the innermost of these groups
    const int row = std::clamp(now, 0, count - 1);
    const std::vector<int>& firstRows = groupsOf(instance).firstRows[level - 1];
    const auto next = std::ranges::upper_bound(firstRows, row);
    return {next == firstRows.begin() ? 0 : *std::prev(next), next == firstRows.end() ? count : *next};
}

bool vxRegroupRows(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    if (!sortsGroups(owner) || owner.rows.set->isWalked()) return false;
    const std::shared_ptr<RowView> view = owner.rows.view;
    if (view->groups && view->groups->sortedFrom == stateOfRows(owner)) return false;
    RowIds order;
    {
        const RowWalk walk(owner);
        order = GroupOrder(owner).order;
    }
    const bool isOther = !std::ranges::equal(order, owner.rows.set->rows());
    if (isOther) owner.rows.set->arrange(RowBuffer::primary, std::move(order));
    groupsOf(owner);
    view->groups->sortedFrom = stateOfRows(owner);
    return isOther;
}

void bringRowsUpToDate(VX_INSTANCE& instance) {
    if (vxRegroupRows(instance)) tellRowsChanged(instance);
}

// The filter may ask for the place of a row, so whole groups are in order before it.
void arrangeRows(VX_INSTANCE& instance, Arranging steps) {
    if (steps.sorts) vxResortRows(instance);
    vxRegroupRows(instance);
    if (steps.filters && instance.table->filter) vxApplyFilter(instance);
    tellRowsChanged(instance);
    checkPinned();
}
