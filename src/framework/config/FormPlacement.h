// Stores and restores the positions of windows in a settings file.
#pragma once

class QRect;
class QString;
class QWidget;

// Shrinks and moves a window until all of it is visible, maybe across several screens.
void FitOntoScreen(QWidget* window);

// Moves a form for this time only: WriteFormPlacement stores the position only if the user changes
// it.
void MoveFormWithoutSaving(QWidget* form, const QRect& place);

// Restores the stored position and makes the whole form visible. If hardly anything of it would be
// visible, moves it to the upper left corner of the nearest screen or of its parent window. Returns
// false if the stored position of a top-level window reaches beyond the screen's top or bottom, or
// far beyond a side.
bool ReadFormPlacement(QWidget* form, const QString& iniFileName);
// Stores the normal position, even of a maximised form. Throws EFileError on failure.
void WriteFormPlacement(const QWidget* form, const QString& iniFileName);
