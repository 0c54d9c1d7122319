// The guide of the user's language, for "Hilfe" and F1.
#pragma once

class QWidget;

// At the section of that help context; 0 is its contents. What goes wrong is told.
void ShowHelp(QWidget* owner, int helpContext);
void ShowHelpFileMissing(QWidget* owner);
