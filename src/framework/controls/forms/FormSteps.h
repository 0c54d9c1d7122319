// Steps that the base forms of dialogs, work windows and reports have in common when they open,
// check their input, and close.
#pragma once

#include "framework/controls/forms/GuardedWidget.h"

// Runs a step that must not keep a window from opening or closing. An error is only written to the
// log.
void RunQuietly(const QObject* form, const std::function<void()>& step);

// Updates all layouts within a panel. While a window is hidden, its layouts don't notice changes in
// inner panels.
void UpdateLayouts(QWidget* panel);

// Opens the pages and panels that contain the control, scrolls to it, and sets the focus to it.
void RevealAndFocus(QWidget* control);
// If the typed text of a control can't be read, sets the focus to the first such control and
// aborts. The control has already marked the error.
void CheckInputFormats(QWidget* form);
