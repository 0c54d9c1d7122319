// Where a window was when it was last closed, in a section of a settings file that bears its object
// name.
#pragma once

class QRect;
class QString;
class QWidget;

// Makes a window smaller and moves it as far as needed for all of it to be seen. One that lies
// across several screens, and on nothing else, stays.
void FitOntoScreen(QWidget* window);

// The form is in its normal state afterwards, and fitted onto the screen: where it would end below
// that, it is less high this time. One that could hardly be seen, as on a screen that is gone,
// moves to the upper left corner of the nearest screen, and a window inside another one to that of
// its parent.
void ReadFormPlacement(QWidget* form, const QString& iniFileName);
// The window lies there this time. Where it was before is remembered as its place, unless people
// move it.
void PlaceForNow(QWidget* window, const QRect& place);
// A maximised window stores the place it goes back to. A failure raises EFileError.
void WriteFormPlacement(const QWidget* form, const QString& iniFileName);
