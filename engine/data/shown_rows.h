// Functions that the files of engine/data share: which instances show which rows, and how their windows are notified.
#pragma once

#include "engine/data/data.h"
#include "engine/data/delegates.h"
#include "engine/model/life.h"

#include <algorithm>

struct ExprDataDelegate;

ShownRows newRowsFor(VX_INSTANCE& instance);  // an empty set, which the instance owns

// Returns where the instance stores this row set: in VX_INSTANCE::rows, in DataState::objectOrder or, for a nested
// report, in one of its NestEntry objects. Returns null if the row set is in none of these places.
ShownRows* placeOf(const RowSet& rows, VX_INSTANCE& shows);

// Ends sharing in both directions. Reports that only showed the rows of another one have no rows afterwards.
void leaveSharedRows(VX_INSTANCE& instance);

// Returns the report whose connection is used for the reports that are nested in `parent` and have no connection of
// their own. This is the outermost report, unless only the owner of its rows has a connection.
VX_INSTANCE& connectionOwnerFor(VX_INSTANCE& parent);

// Returns the state of the rows, the definition and the selection, as far as groups and aggregates depend on them. If
// two calls return the same state while the report has the same RowSet, nothing of this has changed between them. This
// does not hold during a RowWalk: if the program changes values then, the state stays the same.
StateOfRows stateOfRows(VX_INSTANCE& instance);

// Calls DataEditDelegate::acceptEdit() for all reports that show the rows. Returns false as soon as one of them refuses
// its edit.
bool acceptEdits(VX_INSTANCE& owner);
// Call it before the program or the user sorts or filters the rows. Calls `accept`, which accepts the edits, and
// returns false if `accept` does. Otherwise no item of `owner` is current afterwards, unless the user is working in a
// report that shows these rows.
bool acceptBeforeReorder(VX_INSTANCE& owner, bool (*accept)(VX_INSTANCE& owner) = acceptEdits);

// Call it before rows are removed, so that another row can become current.
void notifyRowsWillBeRemoved(VX_INSTANCE& instance, RowBuffer buffer, RowRange range,
                             ReplacementRow current = ReplacementRow::next);
void discardRows(RowSet& rows, RowBuffer buffer, RowRange range);  // removes them from the set and all its views

// Call it after rows got values that nobody has typed, for example from the database. If the current item has a new
// value, its edit then shows it, unless the user has already changed the text.
void refreshEdits(VX_INSTANCE& owner);

ExprDataDelegate& aggregateResults();

DataEditDelegate& defaultEditDelegate();  // for rows that no window shows

// Calls `use` for each of these instances that still exists when its turn comes. Code of the program may run in between
// and destroy some of them. Returns false as soon as `use` does.
template <class Use>
bool allOfLiveInstances(const std::vector<VX_INSTANCE*>& instances, Use use) {
    std::vector<InstanceHandle> handles;
    for (const VX_INSTANCE* instance : instances) handles.push_back(instance->handle);
    return std::ranges::all_of(handles, [&](InstanceHandle handle) {
        VX_INSTANCE* instance = findInstance(handle);
        if (!instance) return true;
        try {
            const Operation pinned(*instance);
            return use(*instance);
        } catch (const InstanceGone&) {
            checkPinned();  // throws if an instance is gone that the caller needs
            return true;
        }
    });
}

// Calls `tell` for the windows of all reports that show the rows. A report in query mode is left out if it shows its
// criteria instead.
template <class Tell>
void tellWindows(VX_INSTANCE& instance, Tell tell) {
    const std::shared_ptr<RowSet> rows = instance.rows.set;
    const std::vector<VX_INSTANCE*>& all = rows->shownBy;
    if (all.size() == 1) return tell(*all[0]->data->edit, *all[0]);
    allOfLiveInstances(all, [&](VX_INSTANCE& shows) {
        if (!shows.queryMode || shows.rows.set == rows) tell(*shows.data->edit, shows);
        return true;
    });
}
