// Lets a competition (TQVWKDaten) open the chip settings dialog and check stored times.
#pragma once

// Call this once at the program's start.
void RegisterChipCallbacks();
