// The help files and the system's viewer for them.
#pragma once

class QString;

// Opens the file at the page with that number. Raises EFileError when the file is missing or the
// system has no viewer for it.
void ShowHelpPage(const QString& fileName, int page);
