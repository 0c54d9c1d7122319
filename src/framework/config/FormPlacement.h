// Where a window was when it was last closed, in a section of a settings file that bears its object
// name.
#pragma once

class QRect;
class QString;
class QWidget;

// Makes a window smaller and moves it as far as needed for all of it to be seen. One that lies
// across several screens, and on nothing else, stays.
void FitOntoScreen(QWidget* window);

// Moves a form for this time only. WriteFormPlacement doesn't store such a place unless people have
// changed it.
void MoveAside(QWidget* form, const QRect& place);

// The form is in its normal state afterwards, and fitted onto the screen. One that could hardly be
// seen, as on a screen that is gone, moves to the upper left corner of the nearest screen, and a
// window inside another one to that of its parent. Returns false if a window had to be fitted.
bool ReadFormPlacement(QWidget* form, const QString& iniFileName);
// A maximised window stores the place it goes back to. A failure raises EFileError.
void WriteFormPlacement(const QWidget* form, const QString& iniFileName);
