// How an update finds the row in the database that was read some time ago: which columns must still have the old
// values.
#pragma once

#include "engine/model/table.h"

// The last rule that a definition can name. Higher numbers are refused.
constexpr VX_TABLE::WhereClause lastUpdateRule = VX_TABLE::WhereClause::keysAndModified;

// Returns whether a row is updated only if a column still has its old value in the database. `isChanged` is true if the
// column has another value in the report now. Updates make their conditions with this function, and web pages use it to
// include the old values that an update will need.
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
