// The files that make up a competition, an archive or their logs.
#pragma once

#include <QStringList>

// Returns the paths of the folder's files, without subfolders, locks, the journal and leftovers.
QStringList PermanentFiles(const QString& verz);

// Returns PermanentFiles() without backups, since each new backup would contain all former ones.
QStringList PermanentFilesExceptBackups(const QString& verz);

// Returns the files in which imports remember the lines of their last lists.
QStringList ImportHistoryFiles(const QString& verz);

// Returns files that a killed program has left while sorting or building tables. They may be all
// that is left of a table.
QStringList LeftoverFiles(const QString& verz);

// Returns conflict copies, such as "Teiln-LAPTOP.dat" and "Teiln (1).dat". A service that
// synchronises folders creates them if two PCs have changed a table.
QStringList ConflictCopies(const QString& verz);

// Returns the files that the program has created, but not the user's own, such as maps.
QStringList FilesMadeByProgram(const QString& verz);

// Returns `files` without those that would overwrite the user's own files in the folder `verz`. All
// files must be from one folder.
QStringList ExcludeExistingUserFiles(const QStringList& files, const QString& verz);

// Call this in a catch block. Shows the exception to the user, unless it is EAbort.
void ShowCurrentException(class QWidget* owner);
