// Advises users whether to open the archive quickly, which only helps with large archives.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// Returns false if the user wants to change the option "Schnell oeffnen". Only asks him if it
// doesn't suit the size of the archive.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
