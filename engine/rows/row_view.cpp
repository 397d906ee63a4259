#include "engine/rows/rows.h"

#include <algorithm>

void RowView::select(RowId row, bool selected) {
    if (row >= selected_.size()) {
        if (!selected) return;
        selected_.resize(row + 1);
    }
    selected_[row] = selected;
}

void RowView::forget(RowId row) {
    select(row, false);
    ownHeights.erase(row);
}

void RowView::forgetAll() {
    selected_.clear();
    ownHeights.clear();
    children.reset();
}

bool RowView::isAsMade() const { return ownHeights.empty() && std::ranges::count(selected_, true) == 0; }
