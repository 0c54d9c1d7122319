// Advises when to open the archive quickly: that option pays only for large archives.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// Returns false if the user wants to change the option.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
