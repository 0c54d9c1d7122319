// Shows the guide, an HTML file, in the user's browser.
#pragma once

class QString;

// Opens the guide at the element whose id is "h" and the page's number. Page 0 is the beginning.
// Returns false if the system has no browser. Throws EFileError if the file is missing.
bool ShowHelpPage(const QString& fileName, int page);
