// Advice on the option that opens the archive quickly: it pays from some size on.
#pragma once

class QWidget;

constexpr int LargeArchivSize = 20000; // runners

// False when the user wants the option changed.
bool CheckArchivSchnellOeffnen(QWidget* owner, int anzTeiln, bool schnellOeffnen);
