/*
 * Adds the separately mapped blocks to the heap figures of mallinfo2().
 */
#include "platform/memory/memory_usage.h"

#include <malloc.h>

MemoryUsage memoryUsage() {
    const struct mallinfo2 heap = mallinfo2();
    return {heap.arena + heap.hblkhd, heap.uordblks + heap.hblkhd, heap.fordblks, heap.ordblks + heap.hblks};
}
