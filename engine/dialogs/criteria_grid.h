// A grid in which the user types criteria for a retrieve: a small report in query mode, with the columns of the report
// that will be retrieved.
#pragma once

#include "engine/dialogs/dialogs.h"
#include "engine/model/life.h"

class CriteriaGrid {
public:
    enum { id = 111 };  // the control id of the grid's window

    // Shows the grid in the window `around`, with the criteria in QueryState::asked of the report that will be
    // retrieved. The grid is destroyed with that window, or when show() is called again. `references` are the names
    // that criteria can use after a colon.
    void show(VX_INSTANCE& asking, CriteriaColumns columns, WindowHandle around, const Rect& area,
              const std::optional<std::vector<Text>>& references = {});

    // Stores the criteria in QueryState::asked of the report that will be retrieved. Returns false if a required
    // criterion is missing, or if a criterion is not valid; the user has then seen a message.
    bool take(VX_INSTANCE& asking) const;

    // The small report that serves as the grid. Null if no grid is shown.
    VX_INSTANCE* report() const { return findInstance(report_); }

private:
    InstanceHandle report_ = 0;
};
