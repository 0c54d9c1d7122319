#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // bytes; free memory that is kept for reuse

// Makes glibc return freed blocks of LargeBlock bytes or more to the system. By default, glibc
// raises this limit when the first large block is freed, and keeps the memory of freed tables.
void ConfigureAllocator() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// Gives all free memory back to the system. By itself, glibc does so only at the heap's end.
void ReturnFreeMemory() {
    malloc_trim(0);
}
