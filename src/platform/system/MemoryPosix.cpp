#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // bytes; free memory that is kept for reuse

// glibc returns large blocks to the system when they are freed. But after the first one, it takes
// them from its heap, where small, lasting blocks then occupy their place. The program frees whole
// tables several times a second, so the threshold is fixed here.
void ConfigureAllocator() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// By itself, glibc only returns free memory at the end of its heap.
void ReturnFreeMemory() {
    malloc_trim(0);
}
