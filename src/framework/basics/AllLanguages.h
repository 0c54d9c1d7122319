// Finds words in files and competitions that come from PCs with another program language.
#pragma once

#include <QStringList>

// Returns the text, which must be untranslated, and all its translations.
QStringList AllTranslations(const QString& text);
