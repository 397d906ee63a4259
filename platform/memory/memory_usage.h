// How much memory malloc() has got from the system. The large pages of large_vector.h are not included.
#pragma once

#include <cstddef>

struct MemoryUsage {
    std::size_t total = 0, allocated = 0, free = 0;  // in bytes; `free` is the part that can be used again
    std::size_t pieces = 0;                          // the sum of two numbers: free blocks, and large blocks in use
};
MemoryUsage memoryUsage();
