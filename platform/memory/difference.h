// Finds out where two versions of a list differ.
#pragma once

#include <algorithm>
#include <cstddef>
#include <iterator>
#include <utility>

// Returns how many elements are the same at the beginning, and how many of the others are the same at the end.
template <class Before, class Now>
std::pair<std::ptrdiff_t, std::ptrdiff_t> difference(const Before& before, const Now& now) {
    const auto first = std::ranges::mismatch(before, now).in1 - before.begin();
    std::ptrdiff_t same = 0;
    const auto count = std::min(std::ssize(before), std::ssize(now)) - first;
    while (same < count && before.end()[-1 - same] == now.end()[-1 - same]) ++same;
    return {first, same};
}
