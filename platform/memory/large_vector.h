// A vector for up to millions of plain values.
//
// The system provides memory in small pages. For a large array, that takes longer than filling it. So this class
// requests large pages for it.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

void* takeLargePages(std::size_t bytes);  // aligned to the page size of 2 megabytes, and filled with zeros
void giveBackLargePages(void* memory, std::size_t bytes) noexcept;

template <class Type>
struct LargeAllocator {
    using value_type = Type;
    static constexpr std::size_t worthIt = 512 * 1024;

    LargeAllocator() = default;
    template <class Other>
    LargeAllocator(const LargeAllocator<Other>&) {}

    Type* allocate(std::size_t count) {
        const std::size_t bytes = count * sizeof(Type);
        return static_cast<Type*>(bytes < worthIt ? ::operator new(bytes) : takeLargePages(bytes));
    }
    void deallocate(Type* memory, std::size_t count) noexcept {
        const std::size_t bytes = count * sizeof(Type);
        if (bytes < worthIt)
            ::operator delete(memory);
        else
            giveBackLargePages(memory, bytes);
    }
    bool operator==(const LargeAllocator&) const { return true; }
};

template <class Type>
using LargeVector = std::vector<Type, LargeAllocator<Type>>;
