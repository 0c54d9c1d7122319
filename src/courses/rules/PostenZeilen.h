// Formats controls for printed lists, in lines with a fixed number of columns.
#pragma once

#include <QStringList>

QStringList GetPostenTexts(const QList<int>& posten, bool withStart, bool withZiel);

// Breaks the entries into lines of at most `columns` cells; no lines if `columns` is 0. Further
// lines begin with `indent` empty cells, but have room for at least one entry. If the last line
// would get a single entry, the entry before it moves there too.
QList<QStringList> WrapPosten(const QStringList& entries, int columns, int indent = 0);
