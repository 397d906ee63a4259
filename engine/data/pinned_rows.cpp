/*
 * Holds the row sets of pinned instances as long as a PinnedRows exists, and pins the first
 * instance in shownBy of each set.
 */
#include "engine/data/pinned_rows.h"

#include "engine/data/data.h"

PinnedRows::PinnedRows() {
    for (const VX_INSTANCE* instance : pinnedInstances())
        if (instance->rows.set) rows_.push_back(instance->rows.set);
    // A set shared by several pinned instances is held once for each, and let go equally often.
    for (const auto& rows : rows_) rows->hold();
}

PinnedRows::~PinnedRows() {
    for (const auto& rows : rows_) rows->letGo();
}

void pinOwnersOfRows(Operation& operation) {
    for (const VX_INSTANCE* instance : pinnedInstances()) {
        if (!instance->rows.set || instance->rows.set->shownBy.empty()) continue;
        VX_INSTANCE* const owner = instance->rows.set->shownBy.front();
        if (owner != instance) operation.pin(*owner);
    }
}
