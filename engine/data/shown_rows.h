// What the files of this room share: how instances, their rows and their windows hang together.
#pragma once

#include "engine/data/data.h"
#include "engine/data/delegates.h"
#include "engine/model/life.h"

#include <algorithm>

struct ExprDataDelegate;

ShownRows newRowsFor(VX_INSTANCE& instance);  // an empty set that it owns

// Where the instance has this set: a nested child may not be entered now. Null when it has other rows by now.
ShownRows* placeOf(const RowSet& rows, VX_INSTANCE& shows);

// Ends sharing in both directions. Who only looked at the rows has none afterwards.
void leaveSharedRows(VX_INSTANCE& instance);

// Whose connection the reports within use. One that shows the rows of another report may have none of its own.
VX_INSTANCE& connectionOwnerFor(VX_INSTANCE& parent);

// Another one when something changed that groups or aggregates may depend on.
StateOfRows stateOfRows(VX_INSTANCE& instance);

bool acceptEdits(VX_INSTANCE& owner);  // of all that show the rows; false: one was refused
// Accepts the edits before rows get another order. The first one is current then, unless somebody works in any report
// that shows them.
bool acceptBeforeReorder(VX_INSTANCE& owner, bool (*accept)(VX_INSTANCE& owner) = acceptEdits);

void notifyRowsWillBeRemoved(VX_INSTANCE& instance, RowBuffer buffer, RowRange range,  // the windows, before it happens
                             ReplacementRow current = ReplacementRow::next);
void discardRows(RowSet& rows, RowBuffer buffer, RowRange range);  // from the set and all its views

// To be called when rows got values that nobody typed: one may lie under the text that a person is about to edit.
void refreshEdits(VX_INSTANCE& owner);

ExprDataDelegate& aggregateResults();

DataEditDelegate& defaultEditDelegate();  // in which nobody shows the rows

// For each of them that is alive when its turn comes: code of the host may run in between, and close it, too. False as
// soon as one is.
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
            checkPinned();  // the caller needs the others
            return true;
        }
    });
}

// Tells the windows of all that show the rows. Who asks for conditions just now shows others.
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
