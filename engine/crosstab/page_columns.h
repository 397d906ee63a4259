// What a definition shows side by side on the page: the columns that a crosstab repeats for its keys, and the others.
#pragma once

#include "engine/model/instance.h"

#include <vector>

int leftOf(const VX_GOB& object);  // a line has the places of its ends instead
int widthOf(const VX_GOB& object);

// An object of the detail that makes a column on the page, with everything that stands above and below it.
struct PageColumn {
    const VX_GOB* object = nullptr;
    std::vector<const VX_GOB*> stacked;
    bool repeats = false;
    int total = -1;  // which level of the keys it sums up; -1: it is no total

    int left() const { return leftOf(*object); }
    int right() const { return left() + widthOf(*object); }
};

struct DefinedPage {
    // The first columns of the table, `rowColumns` of them, show keys and not values.
    DefinedPage(VX_INSTANCE& definition, int rowColumns);

    std::vector<PageColumn> columns;    // from left to right
    std::vector<const VX_GOB*> others;  // that belong to none of them
};
