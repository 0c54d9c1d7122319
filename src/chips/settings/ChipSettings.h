// Connects the chip system's settings to the open competition.
#pragma once

// Sets TQVWKDaten::OnEditChipOptions and OnCheckStempelZeiten. Call it once when the program
// starts.
void RegisterChipCallbacks();
