// Lets the open competition show the chip settings, and check stored times after a change.
#pragma once

// Sets TQVWKDaten::OnEditChipOptions and OnCheckStempelZeiten. Call it once at the program's start.
void RegisterChipCallbacks();
