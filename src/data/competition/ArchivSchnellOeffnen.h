// Advises the user whether to turn on the option "Schnell oeffnen" (open quickly) for the archive.
// This option only helps with large archives.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// Returns false if the user wants to change the option "Schnell oeffnen". Only asks him if the
// option doesn't suit the size of the archive.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
