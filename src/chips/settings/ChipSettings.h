// Connects the chip system's settings to the open competition.
#pragma once

// Sets TQVWKDaten::OnEditChipOptions and OnCheckStempelZeiten. Call it once at the program's start.
void RegisterChipCallbacks();
