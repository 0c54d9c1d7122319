// The files that make up a competition, an archive or their logs.
#pragma once

#include <QStringList>

// The paths of all files of the folder, but not of its sub-folders. Locks, the journal and
// leftovers aren't among them.
QStringList DataFiles(const QString& verz);

// What a killed program has left of sorting, and of tables that it was building. Where a table is
// missing this may be all that is left of it.
QStringList Leftovers(const QString& verz);

// For a catch block: tells the user what went wrong, unless it is the silent abort.
void ShowDataFailure(class QWidget* owner);
