#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // bytes; free memory that is kept for reuse

// glibc returns large blocks to the system when they are freed. But by default, the first one
// raises the limit for "large", and later ones stay in the heap. The program frees whole tables
// several times a second, so the limit is fixed here.
void ConfigureAllocator() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// By itself, glibc only returns free memory at the end of its heap.
void ReturnFreeMemory() {
    malloc_trim(0);
}
