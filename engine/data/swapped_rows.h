// Two runs of whole groups that stood side by side and changed places: what is known of each group goes with it.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

struct SwappedRows {
    int first, middle, end;  // as the runs stood before
    int meet() const { return first + end - middle; }
};

// The same in a list with something for each group.
struct SwappedPlaces {
    std::ptrdiff_t first, middle, end;
    template <class List>
    void swapIn(List& list) const {
        std::rotate(list.begin() + first, list.begin() + middle, list.begin() + end);
    }
};

// In a list of the rows where something begins.
inline SwappedPlaces swapFirstRows(const SwappedRows& swapped, std::vector<int>& firstRows) {
    const auto placeOf = [&](int row) { return std::ranges::lower_bound(firstRows, row) - firstRows.begin(); };
    const SwappedPlaces places = {placeOf(swapped.first), placeOf(swapped.middle), placeOf(swapped.end)};
    for (std::ptrdiff_t i = places.first; i < places.end; ++i)
        firstRows[i] += i < places.middle ? swapped.end - swapped.middle : swapped.first - swapped.middle;
    places.swapIn(firstRows);
    return places;
}
