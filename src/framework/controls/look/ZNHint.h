// The hints of all controls: blue on light yellow.
#pragma once

#include <QString>

// Once, before the first window is made. Hints are never taken for HTML.
void InstallHints();

// For a hint that a control shows itself. Qt takes one that looks like HTML for such: a club called
// "<b>" would show as nothing, and a team called "<img src=…>" have any file opened.
QString EscapeHint(const QString& text);
