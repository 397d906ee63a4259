// Tables whose rows name their kind. The compiler checks what has to be there, and names the kind that is wrong.
#pragma once

#include <algorithm>
#include <cstddef>

template <class Rows, class Kind>
constexpr std::size_t rowsFor(const Rows& rows, Kind kind) {
    return static_cast<std::size_t>(std::ranges::count(rows, kind, [](const auto& row) { return row.kind; }));
}

template <const auto& rows, auto kind>
constexpr void needsOneRow() {
    static_assert(rowsFor(rows, kind) > 0, "this kind has no row");
    static_assert(rowsFor(rows, kind) < 2, "this kind has several rows");
}
