// The interface by which engine/items gets the reports of drop-down columns. ItemsState::reports points to the object
// that implements it.
#pragma once

#include "engine/model/column_object.h"

struct ItemsEditDelegate {
    virtual ~ItemsEditDelegate() = default;
    // Returns the report of a drop-down column, or null if the column has none.
    virtual VX_INSTANCE* reportOf(VX_INSTANCE&, const VX_GOB_COLUMN&) { return nullptr; }
};
void setItemsDelegate(VX_INSTANCE& instance, ItemsEditDelegate& reports);
