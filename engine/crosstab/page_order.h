// Keeps the objects in the definition of a crosstab in order when one of its columns gets another width or position.
//
// Which headings and totals belong to a column is known only from their positions. So they move with the column, and
// the columns to the right of it make space. The crosstab that the user sees is made from this definition.
#pragma once

#include "engine/model/instance.h"

#include <vector>

class PageOrder {
public:
    void remember(VX_INSTANCE& definition);
    void restore(VX_INSTANCE& definition);  // call this after statements have changed the definition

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
