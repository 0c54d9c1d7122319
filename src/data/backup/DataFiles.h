// The files that make up a competition, an archive or their logs.
#pragma once

#include <QStringList>

// Returns the paths of all files of the folder, without its subfolders. Leaves out locks, the
// journal and leftovers.
QStringList DataFiles(const QString& verz);

// Returns the files of the folder that a backup or copy takes. Leaves out backup files in the
// folder, since each new backup would contain all former ones.
QStringList FilesWithoutBackups(const QString& verz);

// Returns the files that only describe the present teams: what imports have read, and which runners
// were overwritten. They would be wrong for other teams. Not every competition has such files.
QStringList ImportHistoryFiles(const QString& verz);

// Returns files that a killed program has left while it was sorting or building tables. If a table
// is missing, they may be all that is left of it.
QStringList Leftovers(const QString& verz);

// Returns the names of conflict copies, such as "Teiln-LAPTOP.dat" and "Teiln (1).dat". A service
// that synchronises folders creates them beside a table if two PCs have changed it. The program
// doesn't read them.
QStringList ConflictCopies(const QString& verz);

// Returns all files that the program itself has created in the folder of a competition or archive.
// Users may keep other files there, such as backups, maps and lists.
QStringList FilesMadeByProgram(const QString& verz);

// Returns those of `files` that a backup or copy may write to the folder `verz`. Leaves out the
// user's own files that exist there already, since they may be newer. All files must be from one
// folder.
QStringList ExcludeUserFiles(const QStringList& files, const QString& verz);

// Call this in a catch block. Shows the exception to the user, unless it is EAbort.
void ShowCurrentException(class QWidget* owner);
