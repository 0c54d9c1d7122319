// What the base forms of dialogs, work windows and reports do alike while they open, check and
// close.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

// For steps whose failure must not keep a window from opening or closing: it only goes to the log.
void RunQuietly(const QObject* form, const std::function<void()>& step);

// Layouts of a hidden window don't hear of changes within the panels they hold.
void UpdateLayouts(QWidget* panel);

// Opens the pages and panels that the control lies in, so that it can be seen, and focuses it.
void RevealAndFocus(QWidget* control);
// Goes to the first control of the form that can't read what was typed, and aborts; nothing without
// one. The control has marked itself.
void CheckInputFormats(QWidget* form);
