// Formats the controls of a course for printed lists, in lines with a fixed number of columns.
#pragma once

#include <QStringList>

QStringList GetPostenTexts(const QList<int>& posten, bool withStart, bool withZiel);

// Breaks the entries into lines of at most `columns` cells. Lines after the first begin with
// `indent` empty cells, but have room for at least one entry. If only the last entry would be left
// for the last line, the entry before it moves there too. Returns no lines if `columns` is 0.
QList<QStringList> WrapPosten(const QStringList& entries, int columns, int indent = 0);
