// Finds words in files and competitions that come from PCs with another program language.
#pragma once

#include <QStringList>

// Returns the native text and its translations into all languages of the text table.
QStringList AllTranslations(const QString& text);
