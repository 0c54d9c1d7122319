// Stores where a window was when it was closed, and restores it. The section of the settings file
// is named after the window's object name.
#pragma once

class QRect;
class QString;
class QWidget;

// Shrinks and moves a window as far as needed to make all of it visible. A window that is fully
// visible across several screens stays unchanged.
void FitOntoScreen(QWidget* window);

// Moves a form for this time only. WriteFormPlacement doesn't store the position unless the user
// has changed it.
void MoveAside(QWidget* form, const QRect& place);

// Restores the stored position and the normal window state, and makes the whole form visible. If
// hardly anything of the form would be visible, for example because a screen was removed, moves it
// to the upper left corner of the nearest screen. A form inside another window moves to the corner
// of its parent. Returns false if a top-level window wasn't fully visible at the stored position.
bool ReadFormPlacement(QWidget* form, const QString& iniFileName);
// Stores the position of the form; for a maximised one, its normal position. Throws EFileError if
// that fails.
void WriteFormPlacement(const QWidget* form, const QString& iniFileName);
