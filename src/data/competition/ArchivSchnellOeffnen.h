// Advises users about the option to open the archive quickly, which only helps with large archives.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// Returns whether the option "Schnell oeffnen" can stay as it is. If it doesn't suit the size of
// the archive, asks the user.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
