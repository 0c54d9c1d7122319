// Small functions for windows: positions, the grey layer over the owner of a dialog, and the wait
// cursor.
#pragma once

#include "framework/controls/forms/Forms.h"

class QLineEdit;
class TZNGraphicButton;

// --- Positions ---

// Centres the form on its owner, or else on the main window, or else on the screen. The form is
// never moved beyond the left or upper edge of the screen. On the main window, it also stays below
// the title bar and above the lower edge of the screen.
void CenterDlgForm(QWidget* form);
void CenterFormOnMonitor(QWidget* form, int monitor); // -1 is the monitor of the main window

// Covers the owner's window with a half-transparent grey layer. Keep the result as long as a dialog
// is open. It is null if the owner is null or invisible.
TFormPtr<QWidget> CreateDarkLayer(QWidget* owner, bool dark);

// --- Waiting ---

// Processes the waiting events. Objects that the caller uses may be deleted meanwhile.
void ProcessMessages();
void Delay(int milliseconds); // processes events meanwhile

// Show the wait cursor until CursorNormal() is called. Both functions process paint events, timers
// and posted calls, but input of the user is handled later.
void CursorWait();
void CursorNormal();

// Shows the wait cursor until the end of the scope, and then restores the previous one. A dialog
// that may open while its caller waits passes false, and so shows the normal cursor.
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

// Shows the picture of the button that opened a dialog as the dialog's icon. The dialog then keeps
// this icon.
void CopyFormIcon(const TZNGraphicButton* button, QWidget* form);

// If a grid refuses the value of an edit, the edit loses its selection. PostEditSelection sends the
// current selection to the form. The form calls RestoreEditSelection when the grid has finished.
void PostEditSelection(QWidget* form, QLineEdit* edit);
void RestoreEditSelection(const TRestoreSelectionMsg& message);

void ShowNochNichtImplementiert(const QString& caption, bool beta);
