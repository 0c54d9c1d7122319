// The chip system's part in the open competition.
#pragma once

// Fills TQVWKDaten::OnEditChipOptions and OnCheckStempelZeiten; once, at the program's start.
void RegisterChipCallbacks();
