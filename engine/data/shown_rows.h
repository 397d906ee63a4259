// What the files of this room share: how instances, their rows and their windows hang together.
#pragma once

#include "engine/data/data.h"
#include "engine/model/life.h"

struct AggregateAnswers;

ShownRows newRowsFor(VX_INSTANCE& instance);  // an empty set that it owns

// Ends sharing in both directions. Who only looked at the rows has none afterwards.
void leaveSharedRows(VX_INSTANCE& instance);

// Another number when something changed that groups or aggregates may depend on.
std::uint64_t stateOfRows(VX_INSTANCE& instance);

bool acceptEdits(VX_INSTANCE& owner);  // of all that show the rows; false: one was refused

void discardRows(RowSet& rows, RowBuffer buffer, RowRange range);  // from the set and all its views

AggregateAnswers& aggregateResults();

// Tells the windows of all that show the rows. Code of the host may run there and destroy some of them.
template <class Tell>
void tellWindows(VX_INSTANCE& instance, Tell tell) {
    const std::vector<VX_INSTANCE*>& all = instance.rows.set->shownBy;
    if (all.size() == 1) return tell(*all[0]->data->window, *all[0]);
    std::vector<InstanceHandle> handles;
    for (const VX_INSTANCE* shows : all) handles.push_back(shows->handle);
    for (const InstanceHandle handle : handles) {
        if (VX_INSTANCE* shows = findInstance(handle)) tell(*shows->data->window, *shows);
    }
}
