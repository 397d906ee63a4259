// Keeps the page of a definition in order when one of its columns gets another width or place.
//
// Only their places tell which headings and totals belong to a column. So these go with it, and what stands behind it
// makes room, as in the crosstab that is seen.
#pragma once

#include "engine/model/instance.h"

#include <vector>

class PageOrder {
public:
    void remember(VX_INSTANCE& definition);
    void restore(VX_INSTANCE& definition);  // after statements that changed it

private:
    struct Placed {
        const VX_GOB* object;
        int left, width;
        int right() const { return left + width; }
    };
    struct Column {
        Placed itself;
        std::vector<Placed> stacked;
    };
    std::vector<Column> columns_;  // from left to right
};
