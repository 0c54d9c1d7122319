// The text of the user guide that ships with the program. Languages are columns of the text table.
#pragma once

#include <QString>

QString GuideText(int language);
bool GuideHasSection(int language, int helpContext);
