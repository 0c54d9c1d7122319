// The text of the user guide. `language` is a column of the text table.
#pragma once

#include <QString>

QString GuideText(int language);
bool GuideHasSection(int language, int helpContext);
