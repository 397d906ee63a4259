// The grid in which people type criteria for a retrieve: a report in query mode, with the columns of the one that asks.
#pragma once

#include "engine/dialogs/dialogs.h"
#include "engine/model/life.h"

class CriteriaGrid {
public:
    enum { id = 111 };  // of its window

    // In a window, with what was typed last. It ends with that window, or when the next one is shown.
    void show(VX_INSTANCE& asking, CriteriaColumns columns, WindowHandle around, const Rect& area,
              const std::optional<std::vector<Text>>& references = {});

    // What was typed, for the QueryState of the report that asks. False: something is missing, which was told.
    bool take(VX_INSTANCE& asking) const;

    VX_INSTANCE* report() const { return findInstance(report_); }  // null when it is gone

private:
    InstanceHandle report_ = 0;
};
