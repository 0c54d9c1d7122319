#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // bytes; free memory that is kept for reuse

// Fixes the size from which glibc returns freed blocks to the system. By default, the first large
// block raises this limit, and the memory of freed tables would stay in the heap.
void ConfigureAllocator() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// By itself, glibc returns free memory only from the end of its heap. This returns all of it.
void ReturnFreeMemory() {
    malloc_trim(0);
}
