// Makes the definition of a crosstab, which shows the rows of a source report as a matrix.
//
// The lists of expressions from which the matrix is made come from a crosstab object, or from the caller. The
// definition of a dynamic crosstab has only one group of columns, which is copied later for the keys that are found.
// Any other definition has a group of columns for each combination of keys in the rows that the source has now.
#pragma once

#include "engine/compiler/compile.h"
#include "engine/model/embedded.h"
#include "engine/props/delegates.h"

#include <optional>

enum class CrosstabKind : std::uint8_t { fixed, dynamic };

struct DefinedCrosstab {
    // Empty if the crosstab cannot be defined, for example because there are no rows from which to take the keys.
    CompiledReport report;
    bool hasTooMany = false;  // there are too many keys, so the last ones are left out
};
DefinedCrosstab defineCrosstab(VX_INSTANCE& report, CrosstabKind kind);

// Defines a crosstab again with other lists of expressions. Columns whose expressions are still in the lists keep their
// format and name.
DefinedCrosstab redefineCrosstab(VX_INSTANCE& report, const CrosstabLists& lists, CrosstabKind kind);

// Says which lists of expressions differ between a crosstab and the new lists that compareCrosstabLists() gets. If only
// the order has changed, this counts as a difference for columns, but not for rows and values. The result is
// std::nullopt if the lists cannot be compared, for example because an expression is invalid.
struct ChangedLists {
    bool columns = false, rows = false, values = false;
};
std::optional<ChangedLists> compareCrosstabLists(VX_INSTANCE& report, const CrosstabLists& lists);
