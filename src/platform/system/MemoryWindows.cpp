#include "platform/system/Memory.h"

// Nothing to do: the system's heap returns free memory by itself.
void ConfigureAllocator() {}
void ReturnFreeMemory() {}
