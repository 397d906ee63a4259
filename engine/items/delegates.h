// What items ask of data entry, which has the lists of columns. An instance points to who answers, in its ItemsState.
#pragma once

#include "engine/model/column_object.h"

struct ItemsEditDelegate {
    virtual ~ItemsEditDelegate() = default;
    virtual VX_INSTANCE* reportOf(VX_INSTANCE&, const VX_GOB_COLUMN&) { return nullptr; }  // null: there is none
};
void setItemsDelegate(VX_INSTANCE& instance, ItemsEditDelegate& reports);
