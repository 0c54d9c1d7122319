// Finds words in files and competitions from PCs that use the program in another language.
#pragma once

#include <QStringList>

// Returns the text, which must be untranslated, and all its translations.
QStringList AllTranslations(const QString& text);
