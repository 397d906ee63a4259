// The interface by which items get the reports that list the choices of a column. engine/edit has these reports.
// ItemsState::reports points to the object that implements the interface.
#pragma once

#include "engine/model/column_object.h"

struct ItemsEditDelegate {
    virtual ~ItemsEditDelegate() = default;
    virtual VX_INSTANCE* reportOf(VX_INSTANCE&, const VX_GOB_COLUMN&) { return nullptr; }  // null if there is none
};
void setItemsDelegate(VX_INSTANCE& instance, ItemsEditDelegate& reports);
