// The guide that ships with the program, by the number of its language.
#pragma once

#include <QString>

QString GuideText(int language);
bool GuideHasSection(int language, int helpContext);
