/*
 * Creates the rows of a report, replaces them and gives them up, and passes on news about them.
 * The first report in the `shownBy` list of a row set is its owner, whose table has the settings
 * for all that share the set. Caches compare the two counters from stateOfRows() to find out
 * whether their results still hold.
 */
#include "engine/data/column_value.h"
#include "engine/data/data.h"
#include "engine/data/delegates.h"
#include "engine/data/nest.h"
#include "engine/data/query/query_mode.h"
#include "engine/data/shown_rows.h"
#include "engine/expr/symbols.h"
#include "engine/messages/messages.h"
#include "engine/notify/notify.h"

namespace {

void reportLostDisk(VX_INSTANCE& owner) {
    constexpr int foundHere = -1;
    if (!owner.table->keepsRowsOnDisk || !owner.rows.set->lostDisk()) return;
    // Cleared before the event is sent, so that a handler that changes rows again does not cause a
    // second report.
    owner.table->keepsRowsOnDisk = false;
    vxNotifyHost(owner, VX_EVENT_DATABASE_ERROR,
                 {foundHere, vxFormatMessage(MessageName::rowsStayInMemory), Text(u""), 0, 0});
}

}  // namespace

DataEditDelegate& defaultEditDelegate() {
    static DataEditDelegate nobody;
    return nobody;
}

// `edit` starts with a shared delegate that does nothing for a window, so callers can use it
// without a test for null.
DataState::DataState(VX_INSTANCE& ofInstance) : instance(ofInstance), edit(&defaultEditDelegate()) {}

void DataState::close() {
    // The data rows have to be back in `rows` before sharing ends, because leaveSharedRows()
    // starts from this member.
    if (instance.queryMode) std::swap(instance.rows, query->aside);
    instance.queryMode = false;
    leaveSharedRows(instance);
}

void startRows(VX_INSTANCE& instance) {
    if (!instance.table) instance.table = std::make_unique<VX_TABLE>();
    if (!instance.data) instance.data.make(instance);
    exprState(instance).aggregates = &aggregateResults();
    instance.rows = newRowsFor(instance);

    RowSet& rows = *instance.rows.set;
    for (const std::vector<Value>& stored : instance.table->storedRows) {
        const RowId row = rows.append();
        // Columns count from 1, but stored values from 0. With five stored values and three
        // columns, the last two values are ignored.
        for (int column = 1; column <= rows.columnCount() && column <= static_cast<int>(stored.size()); ++column)
            rows.store(row, column, valueFitting(stored[column - 1], instance.table->column(column)).value_or(Value()));
    }
}

void startRowsOfTable(VX_INSTANCE& instance) {
    leaveSharedRows(instance);
    for (ShownRows* rows : allRowsOf(instance)) *rows = newRowsFor(instance);
    for (NestEntry* entry : allEntriesOf(instance))
        if (entry != instance.nest->entered.get()) entry->filter = instance.table->filter;
}

// newRowsFor() puts the owner into the list first, and sharing appends views behind it. The
// instance must have a row set.
VX_INSTANCE& ownerOfRows(VX_INSTANCE& instance) { return *instance.rows.set->shownBy.front(); }

void tellRowsChanged(VX_INSTANCE& instance) {
    // Groups are updated before the windows are told, because they may ask for them at once.
    if (placesMayChange(instance)) vxRegroupRows(instance);
    reportLostDisk(ownerOfRows(instance));
    tellWindows(instance, [](DataEditDelegate& window, VX_INSTANCE& shows) { window.rowsChanged(shows); });
}

void tellStatusChanged(VX_INSTANCE& instance) {
    tellWindows(instance, [](DataEditDelegate& window, VX_INSTANCE& shows) { window.statusChanged(shows); });
}

StateOfRows stateOfRows(VX_INSTANCE& instance) { return {instance.rows.set->changes(), instance.data->changes}; }

// Computes nothing itself. The new count makes every earlier StateOfRows differ.
void vxRecalcAllAggregates(VX_INSTANCE& instance) { ++instance.data->changes; }

void vxSetStorageMode(VX_INSTANCE& instance, bool onDisk) {
    VX_INSTANCE& owner = ownerOfRows(instance);
    const DataRows data(owner);
    owner.table->keepsRowsOnDisk = onDisk;
    // The table keeps the setting for sets that newRowsFor() creates later, and this call applies
    // it to the present one.
    owner.rows.set->keepOnDisk(onDisk);
}
