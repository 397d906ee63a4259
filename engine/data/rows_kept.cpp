/*
 * Holds the row sets of the pinned instances until destruction, even if an instance gets other
 * rows meanwhile.
 */
#include "engine/data/data.h"
#include "engine/model/life.h"

RowsKept::RowsKept() {
    for (const VX_INSTANCE* instance : pinnedInstances())
        if (instance->rows.set) rows_.push_back(instance->rows.set);
    for (const auto& rows : rows_) rows->hold();
}

RowsKept::~RowsKept() {
    for (const auto& rows : rows_) rows->letGo();
}
