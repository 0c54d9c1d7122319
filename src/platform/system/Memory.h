// Gives memory that was freed back to the system, where the C library would keep it.
#pragma once

void KeepLargeBlocksApart(); // once, at the program's start
void ReturnFreeMemory();     // after much was freed; takes a few milliseconds
