// Two adjacent ranges of whole groups that were exchanged. What is known about each group has to be exchanged, too.
#pragma once

#include <algorithm>
#include <cstddef>
#include <vector>

struct SwappedRows {
    // The ranges [first, middle) and [middle, end) have changed places. These are the positions before the exchange.
    int first, middle, end;
    int meet() const { return first + end - middle; }
};

// An exchange of rows (SwappedRows), applied to a list that has an element for each row, or for each group or other
// part of the rows. The numbers are positions in this list.
struct SwappedPlaces {
    std::ptrdiff_t first, middle, end;
    template <class List>
    void swapIn(List& list) const {
        std::rotate(list.begin() + first, list.begin() + middle, list.begin() + end);
    }
};

// Updates a list of first rows after two adjacent ranges of rows were exchanged. `firstRows` contains the position of
// the first row of each part of the rows, such as a group. Use the returned SwappedPlaces to exchange the same parts in
// other lists that have an element for each part.
inline SwappedPlaces swapFirstRows(const SwappedRows& swapped, std::vector<int>& firstRows) {
    const auto placeOf = [&](int row) { return std::ranges::lower_bound(firstRows, row) - firstRows.begin(); };
    const SwappedPlaces places = {placeOf(swapped.first), placeOf(swapped.middle), placeOf(swapped.end)};
    for (std::ptrdiff_t i = places.first; i < places.end; ++i)
        firstRows[i] += i < places.middle ? swapped.end - swapped.middle : swapped.first - swapped.middle;
    places.swapIn(firstRows);
    return places;
}
