#include "engine/data/nest.h"

#include "engine/data/data.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/model/embedded.h"
#include "engine/model/table.h"
#include "platform/text/unicode.h"

#include <algorithm>
#include <string>
#include <utility>

namespace {

void changePlaces(VX_INSTANCE& child, NestEntry& entry) {
    std::swap(child.rows, entry.rows);
    std::swap(child.table->filter, entry.filter);
}

// Makes a name such as "3_1_2" from the numbers that `numberOf` returns: first the number of the child, then that of
// each report around it, except for the outermost one. For the outermost report itself, the name is null.
template <class NumberOf>
Text pathName(const VX_INSTANCE& child, NumberOf numberOf) {
    std::u16string name;
    for (const VX_INSTANCE* level = &child; isNestedChild(*level); level = level->nest->parent) {
        if (!name.empty()) name += u'_';
        appendNumber(name, numberOf(*level));
    }
    return name.empty() ? Text() : Text(name);
}

// Returns the sets of rows of a parent that can have nested reports. In query mode, this includes the data of the
// parent, which is kept apart while the criteria are shown.
std::vector<ShownRows*> rowsWithChildren(VX_INSTANCE& parent) {
    std::vector<ShownRows*> all = allRowsOf(parent);
    if (parent.data && parent.data->query) all.push_back(&parent.data->query->aside);
    return all;
}

// Calls `change` with the nested reports of each set of rows of the parent. If a loaded file still has rows for the
// child of this object, they are not loaded any more.
template <class Change>
void forEachRowsAround(VX_INSTANCE& parent, const VX_GOB& object, Change change) {
    for (ShownRows* rows : rowsWithChildren(parent)) {
        if (!rows->view || !rows->view->children) continue;
        if (const auto& stored = rows->view->children->stored) stored->forget(object);
        change(*rows->view->children);
    }
}

// Whether the child has unsaved changes for this row of its parent: rows that were inserted, changed or deleted,
// including rows that the filter hides. Changes in the reports that are nested in the child count, too.
bool hasChanges(const NestEntry& entry) {
    const VX_INSTANCE* const child = findInstance(entry.child);
    const bool isEntered = child && child->nest->entered.get() == &entry;  // the child has the rows itself
    const ShownRows& shown = isEntered ? child->rows : entry.rows;
    const RowSet& rows = *shown.set;
    const auto isChanged = [&](RowId row) {
        const RowMarks marks = rows.marks(row);
        return marks.isNew || marks.modified;
    };
    if (rows.count(RowBuffer::deleted) > 0 || std::ranges::any_of(rows.rows(), isChanged) ||
        std::ranges::any_of(rows.rows(RowBuffer::filtered), isChanged))
        return true;
    return shown.view->children && std::ranges::any_of(shown.view->children->entries, [](const auto& ofRow) {
               return std::ranges::any_of(ofRow.second, [](const auto& nested) { return hasChanges(*nested); });
           });
}

}  // namespace

std::uint64_t changesOf(const ShownRows& rows) {
    return rows.set->changes() + (rows.view->children ? rows.view->children->changes : 0);
}

NestState& nestState(VX_INSTANCE& instance) { return instance.nest ? *instance.nest : instance.nest.make(); }

VX_INSTANCE& outermost(VX_INSTANCE& instance) {
    VX_INSTANCE* level = &instance;
    while (isNestedChild(*level)) level = level->nest->parent;
    return *level;
}

void NestState::close() {
    for (const InstanceHandle child : std::exchange(children, {})) {
        if (VX_INSTANCE* instance = findInstance(child)) destroyInstance(*instance);
    }
}

VX_INSTANCE* sharedChild(VX_INSTANCE& parent, const VX_GOB& object) {
    for (const InstanceHandle handle : nestState(parent).children)
        if (VX_INSTANCE* child = findInstance(handle); child && child->nest->object == &object) return child;
    return nullptr;
}

void addChild(VX_INSTANCE& parent, const VX_GOB& object, VX_INSTANCE& child) {
    std::vector<InstanceHandle>& children = nestState(parent).children;
    if (std::ranges::find(children, child.handle) == children.end()) children.push_back(child.handle);
    NestState& state = nestState(child);
    state.parent = &parent;
    state.object = &object;
}

NestEntry& addNestEntry(VX_INSTANCE& parent, const VX_GOB& object, int row, VX_INSTANCE& child, RowBuffer buffer) {
    addChild(parent, object, child);
    RowView& view = *parent.rows.view;
    if (!view.children) view.children.make();
    auto entry = std::make_shared<NestEntry>();
    entry->object = &object;
    entry->child = child.handle;
    entry->rows = newRowsFor(child);
    entry->filter = child.table->filter;
    ++view.children->changes;
    const RowId id = parent.rows.set->rows(buffer)[row];
    return *view.children->entries[id].emplace_back(std::move(entry));
}

std::shared_ptr<NestEntry> vxNestGetChildEntry(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer) {
    const RowSet* rows = parent.rows.set.get();
    if (!rows || row < 0 || row >= rows->count(buffer) || !parent.rows.view->children) return nullptr;
    const auto& entries = parent.rows.view->children->entries;
    const auto ofRow = entries.find(rows->rows(buffer)[row]);
    if (ofRow == entries.end()) return nullptr;
    const auto found = std::ranges::find(ofRow->second, &object, [](const auto& entry) { return entry->object; });
    return found == ofRow->second.end() ? nullptr : *found;
}

void vxNestFreeAllChildren(VX_INSTANCE& parent) {
    if (parent.rows.view) parent.rows.view->children.reset();
    // If the parent is nested itself, keep the instances of its children. The parent has a set of rows for each row of
    // the report around it. Only the present set is without children now, and the other sets still need the instances.
    if (!parent.nest || isNestedChild(parent)) return;
    parent.nest->withoutChild.clear();
    parent.nest->unopened.clear();
    parent.nest->close();
}

void nestFreeChildren(VX_INSTANCE& parent, const VX_GOB& object) {
    forEachRowsAround(parent, object, [&](NestedRows& children) {
        for (auto& [row, entries] : children.entries)
            std::erase_if(entries, [&](const auto& entry) { return entry->object == &object; });
    });
    if (!parent.nest) return;
    std::erase(parent.nest->withoutChild, &object);
    std::erase(parent.nest->unopened, &object);
    for (const InstanceHandle handle : std::vector(parent.nest->children)) {
        VX_INSTANCE* const child = findInstance(handle);
        if (child && child->nest->object != &object) continue;
        std::erase(parent.nest->children, handle);
        if (child) destroyInstance(*child);
    }
}

void markChildrenStale(VX_INSTANCE& parent, const VX_GOB& object) {
    forEachRowsAround(parent, object, [&](NestedRows& children) {
        for (auto& [row, entries] : children.entries)
            for (const auto& entry : entries)
                if (entry->object == &object && !hasChanges(*entry)) entry->read = NestEntry::Read::old;
        ++children.changes;
    });
}

std::vector<NestEntry*> allEntriesOf(const VX_INSTANCE& instance) {
    std::vector<NestEntry*> all;
    if (!isNestedChild(instance)) return all;
    for (const ShownRows* around : rowsWithChildren(*instance.nest->parent)) {
        if (!around->view || !around->view->children) continue;
        for (const auto& [row, entries] : around->view->children->entries)
            for (const auto& entry : entries)
                if (entry->child == instance.handle) all.push_back(entry.get());
    }
    return all;
}

std::vector<ShownRows*> allRowsOf(VX_INSTANCE& instance) {
    std::vector<ShownRows*> all{&instance.rows};
    for (NestEntry* entry : allEntriesOf(instance)) all.push_back(&entry->rows);
    return all;
}

VX_INSTANCE* vxNestEnterChild(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer) {
    const std::shared_ptr<NestEntry> entry = vxNestGetChildEntry(parent, object, row, buffer);
    VX_INSTANCE* const child = entry ? findInstance(entry->child) : nullptr;
    if (!child) return nullptr;

    NestState& state = *child->nest;
    if (state.enterCount && state.entered != entry) return nullptr;
    if (state.enterCount++ == 0) {
        state.entered = entry;
        entry->wasEntered = true;
        state.parentRow = parent.rows.set->rows(buffer)[row];
        changePlaces(*child, *entry);
        state.changesBefore = changesOf(child->rows);
    }
    return child;
}

void vxNestLeaveChild(VX_INSTANCE& child) {
    NestState& state = *child.nest;
    if (--state.enterCount > 0) return;
    const bool isChanged = changesOf(child.rows) != state.changesBefore;
    changePlaces(child, *std::exchange(state.entered, nullptr));
    // A child is destroyed with its parent. So if the child is not alive, the parent may be gone, too.
    const RowView* around = child.isAlive ? state.parent->rows.view.get() : nullptr;
    const bool isAwaited = std::exchange(state.isAwaited, false) && child.isAlive;
    if ((isChanged || isAwaited) && around && around->children) ++around->children->changes;
    if (isAwaited) tellStatusChanged(outermost(child));  // repaints the rows that are waiting for the child
}

EnteredChild::EnteredChild(VX_INSTANCE& parent, const VX_GOB& object, int row, RowBuffer buffer)
    : child_(vxNestEnterChild(parent, object, row, buffer)) {
    if (child_) operation_.pin(*child_);
}

EnteredChild::~EnteredChild() {
    if (child_) vxNestLeaveChild(*child_);
}

bool EnteredReports::enter(VX_INSTANCE& child, int row) {
    VX_INSTANCE& parent = *child.nest->parent;
    if (isNestedChild(parent) && parent.nest->enterCount == 0 && !enter(parent, 0)) return false;
    // The program may ask for the child in a row that was never shown, so create the child for this row now. This is
    // not done in a composite report, which has only one row.
    const auto* const object = as<VX_GOB_REPORT>(child.nest->object);
    if (object && parent.processing != Processing::composite) vxNestCreateChild(parent, *object, row);
    all.push_back(std::make_unique<EnteredChild>(parent, *child.nest->object, row));
    return bool{*all.back()};
}

void makeTheOneRow(VX_INSTANCE& instance) {
    if (instance.processing == Processing::composite && instance.rows.set->count() == 0) instance.rows.set->append();
}

void forEachNestedChild(VX_INSTANCE& parent, const std::function<void(VX_INSTANCE& child)>& visit) {
    if (!parent.rows.view || !parent.rows.view->children) return;
    for (int row = 0; row < parent.rows.set->count(); ++row) {
        const auto& entries = parent.rows.view->children->entries;
        const auto ofRow = entries.find(parent.rows.set->rows()[row]);
        if (ofRow == entries.end()) continue;
        for (const std::shared_ptr<NestEntry>& entry : std::vector(ofRow->second)) {
            const EnteredChild child(parent, *entry->object, row);
            if (!child) continue;
            visit(*child);
            forEachNestedChild(*child, visit);
        }
    }
}

int vxNestDepth(const VX_INSTANCE& instance) {
    return isNestedChild(instance) ? 1 + vxNestDepth(*instance.nest->parent) : 0;
}

bool wouldNestInItself(const VX_INSTANCE& parent, const Text& definition) {
    return isNestedChild(parent) &&
           (parent.entryName == definition || wouldNestInItself(*parent.nest->parent, definition));
}

Text vxNestObjectPathName(const VX_INSTANCE& child) {
    return pathName(child, [](const VX_INSTANCE& level) { return level.nest->objectNumber; });
}

Text vxNestRowPathName(const VX_INSTANCE& child) {
    return pathName(child, [](const VX_INSTANCE& level) {
        const NestState& state = *level.nest;
        return state.parent->rows.set->positionOf(state.parentRow, RowBuffer::primary) + 1;
    });
}
