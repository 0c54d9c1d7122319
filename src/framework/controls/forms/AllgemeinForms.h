// Small routines for windows: places, the layer that darkens an owner, the waiting cursor.
#pragma once

#include "framework/controls/forms/Forms.h"

class QLineEdit;
class TZNGraphicButton;

// --- Places ---

// On the form's owner, else on the main window, else on the screen; never left of or above it. Over
// the main window it stays below its title and above the lower edge of the screen.
void CenterDlgForm(QWidget* form);
void CenterFormOnMonitor(QWidget* form, int monitor); // -1 is the monitor of the main window

// A half-transparent grey layer over the owner, to be held as long as a dialog is open. None when
// there is no owner to be seen.
TFormPtr<QWidget> CreateDarkLayer(QWidget* owner, bool dark);

// --- Waiting ---

// Lets events through that wait. Whatever the caller holds may be gone afterwards.
void ProcessMessages();
void Delay(int milliseconds); // with events let through

// The waiting cursor until CursorNormal. Both let paints, timers and posted calls through; what the
// user presses meanwhile is dealt with later.
void CursorWait();
void CursorNormal();

// The same for a scope: on every way out the cursor is what it was before. A dialog that opens
// while its caller waits takes the usual cursor with false.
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

// The dialog gets the picture of the button that opened it and keeps it.
void CopyFormIcon(const TZNGraphicButton* button, QWidget* form);

// An edit loses its selection when the grid refuses its value. This sends the present one to the
// form, which puts it back when the grid is done.
void PostEditSelection(QWidget* form, QLineEdit* edit);
void RestoreEditSelection(const TRestoreSelectionMsg& message);

void ShowNochNichtImplementiert(const QString& caption, bool beta);
