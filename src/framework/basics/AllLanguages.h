// Finds words in files and competitions that come from PCs with another program language.
#pragma once

#include <QStringList>

// Returns the native text and all its translations.
QStringList AllTranslations(const QString& text);
