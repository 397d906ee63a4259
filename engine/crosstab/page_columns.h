// Finds the columns that the objects of a crosstab's definition form on the page. The crosstab repeats some of these
// columns for each group of keys. The others appear only once.
#pragma once

#include "engine/model/instance.h"

#include <vector>

int leftOf(const VX_GOB& object);  // for a line, the position of its left end
int widthOf(const VX_GOB& object);

// An object of the detail band that makes a column on the page, with the objects that belong to this column, such as
// its heading and totals.
struct PageColumn {
    const VX_GOB* object = nullptr;
    std::vector<const VX_GOB*> stacked;
    bool repeats = false;
    // For a column with totals, the level of keys to which the totals belong: 1 for the innermost keys, or 0 for grand
    // totals. For all other columns -1.
    int total = -1;

    int left() const { return leftOf(*object); }
    int right() const { return left() + widthOf(*object); }
};

struct DefinedPage {
    // `rowColumns` is the number of columns with row keys. They come first in the table of the definition, before the
    // columns with values.
    DefinedPage(VX_INSTANCE& definition, int rowColumns);

    std::vector<PageColumn> columns;    // from left to right
    std::vector<const VX_GOB*> others;  // objects that belong to no column, without the crosstab itself
};
