// Registers callbacks of the competition (TQVWKDaten): the dialog of the chip settings, and the
// check of stored times after their change.
#pragma once

// Call this once at the program's start.
void RegisterChipCallbacks();
