// The hints of all controls, in blue on light yellow.
#pragma once

#include <QString>

// Call it once, before the first window is created. Hints are never interpreted as HTML.
void InstallHints();

// Escapes a hint that a control shows itself. Qt interprets a text that looks like HTML as HTML. A
// club called "<b>" would be invisible, and a team called "<img src=…>" could open any file.
QString EscapeHint(const QString& text);
