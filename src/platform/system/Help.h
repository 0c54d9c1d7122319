// The guide, an HTML file, in the user's browser.
#pragma once

class QString;

// Opens the file at the place whose id is "h" and the page's number; page 0 is its beginning. False
// when the system has no browser. Raises EFileError when the file is missing.
bool ShowHelpPage(const QString& fileName, int page);
