// Advises users about the option to open the archive quickly, which only helps with large archives.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// If the option "Schnell oeffnen" doesn't suit the size of the archive, asks whether to change it.
// Returns false if the user agrees.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
