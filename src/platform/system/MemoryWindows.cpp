#include "platform/system/Memory.h"

// The system's heap does both by itself.
void ConfigureAllocator() {}
void ReturnFreeMemory() {}
