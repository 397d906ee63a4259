// The handles by which programs and screen readers refer to reports and their children.
#include "engine/accessible/accessible.h"
#include "engine/data/nest.h"
#include "engine/rows/rows.h"
#include "engine/window/window.h"

#include <compare>
#include <map>

namespace {

// What a handle refers to. Until a handle is released, the same target gets it again. A new object can have the address
// of a destroyed one, so the names of objects are compared, too.
struct Target {
    InstanceHandle report = 0;
    const VX_GOB* object = nullptr;  // null for the report itself
    RowId row = 0;
    int button = -1;
    // The handle of the object that shows the report, or 0 for the outermost report. It stays valid as long as the
    // handle of this target.
    AccessibleHandle around = 0;
    friend auto operator<=>(const Target&, const Target&) = default;
};

struct Kept {
    Target target;
    AccessibleChild child;
    Text objectName;
    int id = 0;  // the number of the child when the handle was made
    int references = 1;
};

struct AllKept {
    std::map<AccessibleHandle, Kept> handles;
    std::map<Target, AccessibleHandle> targets;
    AccessibleHandle last = 0;
};
AllKept& kept() {
    static AllKept all;
    return all;
}

Target reportTarget(const VX_INSTANCE& instance) { return {.report = instance.handle}; }
Target childTarget(const VX_INSTANCE& instance, const AccessibleChild& child, AccessibleHandle around = 0) {
    const bool hasRow = isRepeated(child.band) && child.row < instance.rows.set->count();
    const RowId row = hasRow ? instance.rows.set->rows()[child.row] : 0;
    return {instance.handle, child.object, row, child.button, around};
}

AccessibleHandle handleOf(const Target& target, const Text& objectName) {  // 0 if there is none
    const auto known = kept().targets.find(target);
    const bool isSame = known != kept().targets.end() && kept().handles.at(known->second).objectName == objectName;
    return isSame ? known->second : 0;
}

AccessibleHandle keep(Kept made) {
    // Handles are odd numbers: 1, 3, 5 ... A window can have the same number, but no function accepts both.
    kept().last += 2;
    const AccessibleHandle handle = kept().last - 1;
    kept().targets[made.target] = handle;
    retainAccessible(made.target.around);
    kept().handles.emplace(handle, std::move(made));
    return handle;
}

}  // namespace

bool isReportKept(const VX_INSTANCE& instance) { return kept().targets.contains(reportTarget(instance)); }

AccessibleHandle keepReport(VX_INSTANCE& instance) {
    const Target target = reportTarget(instance);
    const AccessibleHandle again = retainAccessible(handleOf(target, {}));
    return again ? again : keep({.target = target});
}

AccessibleHandle retainAccessible(AccessibleHandle handle) {
    const auto place = kept().handles.find(handle);
    if (place == kept().handles.end()) return 0;
    ++place->second.references;
    return handle;
}

AccessibleHandle objectAround(AccessibleHandle handle) {
    const auto place = kept().handles.find(handle);
    return place == kept().handles.end() ? 0 : place->second.target.around;
}

bool isChildKept(VX_INSTANCE& instance, const AccessibleChild& child) {
    return handleOf(childTarget(instance, child), child.object->name) != 0;
}

AccessibleHandle keepChild(VX_INSTANCE& instance, const AccessibleChild& child, AccessibleHandle around) {
    const Target target = childTarget(instance, child, around);
    const AccessibleHandle again = retainAccessible(handleOf(target, child.object->name));
    if (again) return again;
    return keep({.target = target, .child = child, .objectName = child.object->name, .id = idOf(instance, child)});
}

std::optional<FoundAccessible> findAccessible(AccessibleHandle handle) {
    const auto place = kept().handles.find(handle);
    if (place == kept().handles.end()) return {};
    const Kept& each = place->second;
    const auto& [report, object, row, button, around] = each.target;
    VX_INSTANCE* const instance = findInstance(report);
    const bool isAnswering = instance && (around ? instance->nest->enterCount > 0 : windowOf(*instance) != 0);
    if (!isAnswering) return {};
    if (!object) return FoundAccessible{instance, {}};
    AccessibleChild child = each.child;
    followBand(*instance, child);
    if (row) child.row = instance->rows.set->positionOf(row, RowBuffer::primary);
    // idOf() finds out whether the object still exists. Only then can its name be read. A radio button exists as long
    // as its entry in the code table.
    const bool isThere = child.row >= 0 && idOf(*instance, child) != 0 && object->name == each.objectName;
    return isThere ? std::optional(FoundAccessible{instance, child}) : std::nullopt;
}

std::optional<ReleasedAccessible> releaseAccessible(AccessibleHandle handle) {
    const auto place = kept().handles.find(handle);
    if (place == kept().handles.end()) return {};
    Kept& each = place->second;
    const ReleasedAccessible gone{each.target.report, each.id, --each.references == 0};
    if (!gone.isLast) return gone;
    const auto known = kept().targets.find(each.target);
    if (known != kept().targets.end() && known->second == handle) kept().targets.erase(known);
    const AccessibleHandle around = each.target.around;
    kept().handles.erase(place);
    releaseAccessible(around);
    return gone;
}
