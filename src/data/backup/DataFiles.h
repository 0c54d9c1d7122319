// The files that make up a competition, an archive or their logs.
#pragma once

#include <QStringList>

// The paths of all files of the folder, but not of its sub-folders. Locks, the journal and
// leftovers aren't among them.
QStringList DataFiles(const QString& verz);

// The same for backups and copies, which leave out the backups that somebody keeps there: each
// would hold all former ones.
QStringList FilesWithoutBackups(const QString& verz);

// Those that say something of the teams alone, and aren't in every competition: what imports have
// read, and who was typed over. Beside other teams they would be wrong.
QStringList ImportHistoryFiles(const QString& verz);

// What a killed program has left of sorting, and of tables that it was building. Where a table is
// missing this may be all that is left of it.
QStringList Leftovers(const QString& verz);

// The names of what a service that synchronises folders has put beside the tables of a competition
// when two PCs had changed one: "Teiln-LAPTOP.dat", "Teiln (1).dat". No table reads it.
QStringList ConflictCopies(const QString& verz);

// All that the program itself makes in the folder of a competition or an archive. People may keep
// other files there: backups, maps, lists.
QStringList FilesMadeByProgram(const QString& verz);

// Which of the files, all of one folder, a backup or a copy may bring to another one. What people
// keep there stays as it is: theirs may be newer, and the other remains where it comes from.
QStringList ExcludeUserFiles(const QStringList& files, const QString& verz);

// For a catch block: tells the user what went wrong, unless it is the silent abort.
void ShowCurrentException(class QWidget* owner);
