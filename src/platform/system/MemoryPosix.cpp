#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // kept for what is needed again at once

// Blocks of some size come from the system and go back to it. But as soon as the first one was
// freed, glibc takes the next from its heap, where what is small and stays settles in their place.
// Here whole tables come and go several times a second.
void KeepLargeBlocksApart() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// By itself glibc only gives back what is free at the end of the heap.
void ReturnFreeMemory() {
    malloc_trim(0);
}
