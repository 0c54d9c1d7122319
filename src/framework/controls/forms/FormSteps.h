// Steps with which all forms open, check their input, and close.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

// Runs a step that must not keep a window from opening or closing. Errors are only logged.
void RunQuietly(const QObject* form, const std::function<void()>& step);

// Updates all layouts within a panel. Needed in a hidden window, where layouts don't notice changes
// in inner panels.
void UpdateLayouts(QWidget* panel);

// Opens the pages and panels that contain the control, scrolls to it, and sets the focus to it.
void RevealAndFocus(QWidget* control);
// If the text in a control can't be read, sets the focus to the first such control and aborts.
void AbortOnUnreadableInput(QWidget* form);
