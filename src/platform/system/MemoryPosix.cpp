#include "platform/system/Memory.h"

#include <malloc.h>

static constexpr int LargeBlock = 512 << 10; // bytes
static constexpr int SpareHeap = 4 << 20;    // bytes; free memory that is kept for reuse

// glibc gets large blocks from the system and returns them when they are freed. But after the first
// one was freed, it takes the next ones from its heap, where small, lasting blocks then occupy
// their place. The program allocates and frees whole tables several times a second, so a fixed
// threshold prevents this.
void KeepLargeBlocksApart() {
    mallopt(M_MMAP_THRESHOLD, LargeBlock);
    mallopt(M_TRIM_THRESHOLD, SpareHeap);
}

// By itself, glibc only returns free memory at the end of its heap.
void ReturnFreeMemory() {
    malloc_trim(0);
}
