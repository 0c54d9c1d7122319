#pragma once

#include <QString>

// Call it before the first window is created. Hints are never interpreted as HTML.
void InstallHints();

// Escapes a text for QToolTip::showText(), which would interpret a name like "<img src=…>" as HTML
// and open the file.
QString EscapeHint(const QString& text);
