// Connects competitions (TQVWKDaten) with the chip settings dialog and the check of stored times.
#pragma once

// Call this once at the program's start.
void RegisterChipCallbacks();
