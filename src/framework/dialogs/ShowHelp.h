// Shows the guide in the user's language, for "Hilfe" and F1.
#pragma once

class QWidget;

// Opens the guide at the section for this help context, or at the table of contents for 0.
void ShowHelp(QWidget* owner, int helpContext);
void ShowHelpFileMissing(QWidget* owner);
