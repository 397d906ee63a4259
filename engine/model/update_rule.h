// How an update finds the row in the database that was read some time ago: which columns must still have the old
// values.
#pragma once

#include "engine/model/table.h"

// The last rule that a definition can name. Higher numbers are refused.
constexpr VX_TABLE::WhereClause lastUpdateRule = VX_TABLE::WhereClause::keysAndModified;

// Returns true if an update must compare a column with the database. The row is then updated only if the column still
// has its old value there. `isChanged` is true if the column counts as changed, even if it has its old value again.
// Updates make their conditions with this function, and web pages use it to include the old values that an update will
// need.
//
// If the table has a column of type `timestamp`, updates compare that column and the keys instead.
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
