/*
 * Maps memory straight from the system, in multiples of 2 megabytes and aligned to that size, so
 * that large pages can hold it.
 */
#include "platform/memory/large_vector.h"

#include <sys/mman.h>

#include <cstdint>

namespace {

constexpr std::size_t pageSize = 2 * 1024 * 1024;

constexpr std::size_t roundedUp(std::size_t bytes) { return (bytes + pageSize - 1) & ~(pageSize - 1); }

}  // namespace

void* takeLargePages(std::size_t bytes) {
    const std::size_t size = roundedUp(bytes);
    // The extra page leaves room for aligning: a mapping at 5 MB is used from 6 MB on, and the
    // rest on both sides is unmapped.
    void* const mapped = ::mmap(nullptr, size + pageSize, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (mapped == MAP_FAILED) throw std::bad_alloc();
    const auto start = reinterpret_cast<std::uintptr_t>(mapped);
    const std::uintptr_t aligned = roundedUp(start);
    if (aligned != start) ::munmap(mapped, aligned - start);
    ::munmap(reinterpret_cast<void*>(aligned + size), start + pageSize - aligned);
    ::madvise(reinterpret_cast<void*>(aligned), size, MADV_HUGEPAGE);
    return reinterpret_cast<void*>(aligned);
}

void giveBackLargePages(void* memory, std::size_t bytes) noexcept { ::munmap(memory, roundedUp(bytes)); }
