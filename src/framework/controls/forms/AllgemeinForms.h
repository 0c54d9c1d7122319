#pragma once

#include "framework/controls/forms/Forms.h"

class QLineEdit;
class TZNGraphicButton;

// --- Positions ---

// Centres the form on its owner, or else on the main window or the screen, but never beyond the
// left or upper edge of the screen. On the main window, it also stays below the title bar.
void CenterDlgForm(QWidget* form);
void CenterFormOnMonitor(QWidget* form, int monitor); // -1 is the monitor of the main window

// Covers the owner's window with a half-transparent grey layer until the result is deleted. Returns
// null if the owner is null or invisible.
TFormPtr<QWidget> CreateDarkLayer(QWidget* owner, bool dark);

// --- Waiting ---

// Processes the waiting events, which may delete objects that the caller uses.
void ProcessMessages();
// Updates the screen. The user's input stays in the queue, so that it can't start another command.
void ProcessNonInputEvents();
void Delay(int milliseconds); // processes events meanwhile

// CursorWait shows the wait cursor until CursorNormal is called. Both process all waiting events
// except user input.
void CursorWait();
void CursorNormal();

// Shows the wait cursor until the end of the scope. With `wait` false, shows the normal cursor, for
// a dialog that may open meanwhile.
class TWaitCursor {
public:
    explicit TWaitCursor(bool wait = true);
    ~TWaitCursor();
    TWaitCursor(const TWaitCursor&) = delete;
    TWaitCursor& operator=(const TWaitCursor&) = delete;

private:
    bool before_;
};

// --- Between windows ---

// Makes the button's picture the permanent icon of the dialog that the button has opened.
void CopyFormIcon(const TZNGraphicButton* button, QWidget* form);

// If a grid refuses the value of an edit, the edit loses its selection. PostEditSelection makes the
// form restore the selection after the grid has finished.
void PostEditSelection(QWidget* form, QLineEdit* edit);
void RestoreEditSelection(const TRestoreSelectionMsg& message);

void ShowNochNichtImplementiert(const QString& caption, bool isBeta);
