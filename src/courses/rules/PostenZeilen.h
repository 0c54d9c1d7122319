// The controls of a course as lists print them: between start and finish, in lines of some columns.
#pragma once

#include <QStringList>

QStringList GetPostenTexts(const QList<int>& posten, bool withStart, bool withZiel);

// The cells of each line from its first column on. Lines after the first leave so many columns
// empty, if that leaves them one. The last entry doesn't stand alone where its line has room for
// two. None without columns.
QList<QStringList> WrapPosten(const QStringList& entries, int columns, int indent = 0);
