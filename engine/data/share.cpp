#include "engine/data/delegates.h"
#include "engine/data/shown_rows.h"

#include "engine/data/data.h"
#include "engine/data/database/retrieve.h"
#include "engine/data/database/state.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/model/table.h"

#include <algorithm>

namespace {

// Rows store dates and datetimes in the same form.
ColumnType comparableType(const VX_COLUMN_DESC& column) {
    return column.type == ColumnType::date ? ColumnType::datetime : column.type;
}

void detach(VX_INSTANCE& view) {
    const std::shared_ptr<RowSet> rows = view.data->sharedRows.lock();
    view.data->sharedRows.reset();
    if (!rows) return;
    std::erase(rows->shownBy, &view);
    // An object such as a chart can use the rows in an order of its own. Then there is a second row set, which has a
    // copy of `shownBy`.
    for (VX_INSTANCE* const shows : rows->shownBy)
        for (const ShownRows* const ordered : {&shows->rows, &shows->data->objectOrder})
            if (ordered->set) std::erase(ordered->set->shownBy, &view);
    if (ShownRows* place = placeOf(*rows, view)) *place = newRowsFor(view);
}

std::vector<VX_INSTANCE*> viewsOf(VX_INSTANCE& owner) {
    const std::vector<VX_INSTANCE*>& all = owner.rows.set->shownBy;
    return all.front() == &owner ? std::vector(all.begin() + 1, all.end()) : std::vector<VX_INSTANCE*>();
}

}  // namespace

bool vxTableColumnsCompatible(const VX_TABLE& a, const VX_TABLE& b) {
    return std::ranges::equal(a.columns, b.columns, {}, comparableType, comparableType);
}

ShownRows newRowsFor(VX_INSTANCE& instance) {
    ShownRows rows = {std::make_shared<RowSet>(*instance.table), std::make_shared<RowView>()};
    rows.set->shownBy = {&instance};
    rows.set->keepOnDisk(instance.table->keepsRowsOnDisk);
    return rows;
}

// Returns the member in which the report `shows` stores this row set (see engine/data/shown_rows.h). A nested report
// shares the rows of another report only for one row of its parent: the row that was the first one when the sharing
// began. While the nested report is not entered for this row (see engine/data/nest.h), the shared rows are stored in
// the NestEntry of this row.
ShownRows* placeOf(const RowSet& rows, VX_INSTANCE& shows) {
    if (shows.rows.set.get() == &rows) return &shows.rows;
    // While an aggregate is computed in the order of a chart or a similar object, shows.rows has the rows in this
    // order. The row set that is usually in shows.rows is then in objectOrder.
    if (shows.data->objectOrder.set.get() == &rows) return &shows.data->objectOrder;
    const std::vector<NestEntry*> entries = allEntriesOf(shows);
    const auto found = std::ranges::find(entries, &rows, [](const NestEntry* entry) { return entry->rows.set.get(); });
    return found == entries.end() ? nullptr : &(*found)->rows;
}

void leaveSharedRows(VX_INSTANCE& instance) {
    if (!instance.rows.set) return;
    for (VX_INSTANCE* view : viewsOf(instance)) detach(*view);
    detach(instance);
}

Status vxShareDataStart(VX_INSTANCE& primary, VX_INSTANCE& view) {
    if (&primary == &view || isNestedChild(primary)) return Status::refused;
    VX_INSTANCE& owner = ownerOfRows(primary);
    if (&owner == &view || isNestedChild(owner)) return Status::refused;
    // Refuse this while the engine works with the rows. The program may have called this function from an expression.
    if (owner.rows.set->isWalked() || (view.rows.set && view.rows.set->isWalked())) return Status::refused;

    const DataRows data(owner);
    // In query mode, the view would show its own criteria instead of the shared rows. So end query mode first.
    if (view.queryMode && !vxToggleQueryMode(view)) return Status::refused;
    // If the view still shows criteria, a caller has created a DataRows for it, which has put the data in place of the
    // criteria for a while. The destructor of the DataRows would later replace the shared rows with the criteria.
    if (showsCriteria(view)) return Status::refused;
    Operation operation(view);
    operation.pin(owner);
    EnteredReports entered;
    if (isNestedChild(view) && !entered.enter(view, 0)) return Status::refused;
    if (!vxTableColumnsCompatible(*owner.table, *view.table)) return Status::refused;
    if (view.rows.set == owner.rows.set) return Status::ok;

    vxShareDataStop(view);
    checkPinned();
    view.rows = {owner.rows.set, std::make_shared<RowView>()};
    view.data->sharedRows = owner.rows.set;
    owner.rows.set->shownBy.push_back(&view);
    retrieveRestIfNeeded(view);
    checkPinned();
    retrieveUnreadObjects(view);
    checkPinned();
    tellRowsChanged(view);
    retrieveState(view).lists->retrieve(view, ListsToRead::empty);
    checkPinned();
    return Status::ok;
}

void vxShareDataStop(VX_INSTANCE& instance) {
    if (instance.rows.set) instance.rows.set->throwIfBusy();
    const DataRows data(instance);
    std::vector<VX_INSTANCE*> changed = viewsOf(instance);
    if (!instance.data->sharedRows.expired()) changed.push_back(&instance);
    leaveSharedRows(instance);
    allOfLiveInstances(changed, [](VX_INSTANCE& view) {
        view.data->edit->rowsChanged(view);
        return true;
    });
}

bool acceptEdits(VX_INSTANCE& owner) { return owner.data->edit->acceptEdit(owner) && vxShareAcceptViewEdits(owner); }

bool acceptBeforeReorder(VX_INSTANCE& owner, bool (*accept)(VX_INSTANCE& owner)) {
    const bool stays = std::ranges::any_of(owner.rows.set->shownBy,
                                           [](VX_INSTANCE* view) { return view->data->edit->isItemInUse(*view); });
    return accept(owner) && (stays || owner.data->edit->leaveItem(owner));
}

bool vxShareAcceptViewEdits(VX_INSTANCE& instance) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    return allOfLiveInstances(viewsOf(owner), [](VX_INSTANCE& view) { return view.data->edit->acceptEdit(view); });
}
