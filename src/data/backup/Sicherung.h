// Backup files: zip archives with the files of a competition or an archive, and its logs below
// "Logs". Failures are raised.
#pragma once

#include <QString>

constexpr auto SicherungExt = ".znb";

// The tables are those of one moment, also while other PCs work with them. A former backup of that
// name stays until the new one is whole.
void WriteSicherung(const QString& verz, const QString& fileName);

// Whether the competition is linked to an online service that gave it a key of its own: backups
// take it along.
bool HasServiceKey(const QString& verz);

// The name of what the file is a backup of, unless it is the competition or archive in the folder.
// Empty also for any other file.
QString OtherInSicherung(const QString& fileName, const QString& verz);

// Puts what was extracted from a backup into the folder, which may be new; its other files stay.
// It may close all tables of the program.
//
// Logs that are there stay: those of the competition itself have the cards that were read after the
// backup, and a competition of an archive's name has the same folder for them. Only where another
// competition was in the folder, its logs go with it.
void RestoreSicherung(const QString& extractedVerz, const QString& verz, bool isArchiv);
