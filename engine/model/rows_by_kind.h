// Tables in which each row belongs to a kind, such as an ObjectKind. The compiler checks that they are complete. If a
// kind has no row, or several, its error message names the kind.
#pragma once

#include <algorithm>
#include <array>
#include <cstddef>
#include <iterator>
#include <utility>

template <class Rows, class Kind>
constexpr std::size_t rowsFor(const Rows& rows, Kind kind) {
    return static_cast<std::size_t>(std::ranges::count(rows, kind, [](const auto& row) { return row.kind; }));
}

template <const auto& rows, auto kind>
constexpr bool needsOneRow() {
    static_assert(rowsFor(rows, kind) > 0, "this kind has no row");
    static_assert(rowsFor(rows, kind) < 2, "this kind has several rows");
    return true;
}

// An enum of kinds must have no gaps between its numbers, and end with `count`.
template <class Kind>
constexpr std::size_t kindCount = static_cast<std::size_t>(Kind::count);

template <class Kind>
constexpr auto allKinds = []<std::size_t... number>(std::index_sequence<number...>) {
    return std::array{static_cast<Kind>(number)...};
}
(std::make_index_sequence<kindCount<Kind>>());

template <const auto& rows, class Kind>
constexpr auto placesByKind = []<std::size_t... number>(std::index_sequence<number...>) {
    static_assert((needsOneRow<rows, allKinds<Kind>[number]>() && ...));
    static_assert(std::size(rows) == sizeof...(number), "there are more kinds than their count says");
    std::array<std::size_t, sizeof...(number)> places{};
    for (std::size_t place = 0; place < std::size(rows); ++place)
        places[static_cast<std::size_t>(rows[place].kind)] = place;
    return places;
}
(std::make_index_sequence<kindCount<Kind>>());

// The row for a kind, in a table that has one for each.
template <const auto& rows, class Kind>
constexpr const auto& rowOf(Kind kind) {
    return rows[placesByKind<rows, Kind>[static_cast<std::size_t>(kind)]];
}

template <class Kind, class Value>
struct ByKind : std::array<Value, kindCount<Kind>> {
    using All = std::array<Value, kindCount<Kind>>;
    constexpr Value& operator[](Kind kind) { return All::operator[](static_cast<std::size_t>(kind)); }
    constexpr const Value& operator[](Kind kind) const { return All::operator[](static_cast<std::size_t>(kind)); }
};
