// How much memory the program has asked the system for.
#pragma once

#include <cstddef>

struct MemoryUsage {
    std::size_t total = 0, allocated = 0, free = 0;  // bytes; the free ones wait to be used again
    std::size_t pieces = 0;                          // that the total consists of
};
MemoryUsage memoryUsage();
