// Lets the open competition show the chip settings, and check stored times after a change.
#pragma once

// Call this once at the program's start.
void RegisterChipCallbacks();
