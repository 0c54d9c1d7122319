// Returns freed memory to the system, since the C library would keep it.
#pragma once

void ConfigureAllocator(); // call it once, when the program starts
void ReturnFreeMemory();   // call it after freeing much memory; takes a few milliseconds
