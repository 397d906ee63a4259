// How an update finds a row again that was read some time ago: which columns must still hold what was read.
#pragma once

#include "engine/model/table.h"

// Definitions may name every rule up to this one.
constexpr VX_TABLE::WhereClause lastUpdateRule = VX_TABLE::WhereClause::keysAndModified;

// `isChanged` tells whether the row holds another value than it was read with. Updates send these conditions, and web
// pages bring along what they need: both ask here, so that they agree.
template <class Column>
bool isCompared(VX_TABLE::WhereClause rule, const Column& column, bool isChanged) {
    if (column.isKey) return true;
    if (!column.isInWhereClause) return false;
    switch (rule) {
        case VX_TABLE::WhereClause::keys:
            return false;
        case VX_TABLE::WhereClause::keysAndUpdatable:
            return column.isUpdatable;
        case VX_TABLE::WhereClause::keysAndModified:
            return isChanged;
    }
    return true;
}
