// Backup files: zip archives with a competition or archive, and its logs in the subfolder "Logs".
// The functions throw if they fail.
#pragma once

#include <QStringList>

#include <functional>

constexpr auto BackupExt = ".znb";

// Writes a backup whose tables are all of the same moment, even if other PCs are working with them.
// Keeps an existing backup until the new one is complete. If tables are damaged, first calls
// onDamage with a translated line for each table. onDamage may throw to cancel the backup.
void WriteBackup(const QString& verz, const QString& fileName,
                 const std::function<void(const QStringList& damaged)>& onDamage = {});

// Returns whether the folder, and so its backup, contains a key for an online service.
bool HasServiceKey(const QString& verz);

// Returns the name of the competition or archive in the backup. Returns an empty text if the data
// in the folder `verz` have the same name, or if the file isn't a backup.
QString OtherWKNameInBackup(const QString& fileName, const QString& verz);

// Returns the name and date of an extracted backup, or an empty text if the competition in `verz`
// has the same. Clubs use the same name every year, so the date counts too.
QString OtherWKNameInExtractedVerz(const QString& extractedVerz, const QString& verz);

// Copies an extracted backup into the folder, which may be new. May close all tables of the
// program.
void RestoreBackup(const QString& extractedVerz, const QString& verz);
