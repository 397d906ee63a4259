// The columns of a definition, as they are side by side on the page: those that a crosstab repeats for its keys, and
// the others.
#pragma once

#include "engine/model/instance.h"

#include <vector>

int leftOf(const VX_GOB& object);  // for a line, the position of its left end
int widthOf(const VX_GOB& object);

// An object of the detail band that makes a column on the page, with all objects above and below it.
struct PageColumn {
    const VX_GOB* object = nullptr;
    std::vector<const VX_GOB*> stacked;
    bool repeats = false;
    int total = -1;  // the level of the keys for which it is a total, 0 for the grand total; -1 if it is not a total

    int left() const { return leftOf(*object); }
    int right() const { return left() + widthOf(*object); }
};

struct DefinedPage {
    // The first `rowColumns` columns of the table contain keys and not values.
    DefinedPage(VX_INSTANCE& definition, int rowColumns);

    std::vector<PageColumn> columns;    // from left to right
    std::vector<const VX_GOB*> others;  // objects that belong to no column
};
