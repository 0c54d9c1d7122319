// Words that files and competitions bring along from PCs with another language.
#pragma once

#include <QStringList>

// The native text as it is written, and in each language of the text table.
QStringList AllTranslations(const QString& text);
