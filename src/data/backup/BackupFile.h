// Backup files: zip archives with the files of a competition or archive, and its logs in the
// subfolder "Logs". The functions throw if they fail.
#pragma once

#include <QStringList>

#include <functional>

constexpr auto BackupExt = ".znb";

// Writes a backup. Its tables are all of the same moment, even if other PCs are working with them.
// Backups that are in the folder are left out. An existing backup with this name stays until the
// new one is complete. If tables are damaged, calls onDamage with a translated line for each before
// anything is written. onDamage may throw to cancel the backup.
void WriteBackup(const QString& verz, const QString& fileName,
                 const std::function<void(const QStringList& damaged)>& onDamage = {});

// Returns whether the competition's folder contains a key for an online service. Backups contain
// this key too.
bool HasServiceKey(const QString& verz);

// Returns the name of the competition or archive in the backup. Returns an empty text if it is the
// same as in the folder `verz`, or if the file isn't a backup.
QString OtherWKNameInBackup(const QString& fileName, const QString& verz);

// Returns the name and date of the competition or archive in an extracted backup. Returns an empty
// text if both are the same as in the folder `verz`. The date counts too, since clubs use the same
// name every year.
QString OtherWKNameInVerz(const QString& extractedVerz, const QString& verz);

// Copies an extracted backup into the folder, which may be new. Other files in the folder stay. May
// close all tables of the program.
void RestoreBackup(const QString& extractedVerz, const QString& verz);
