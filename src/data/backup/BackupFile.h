// Backup files: zip archives with the files of a competition or an archive, and its logs below
// "Logs". Failures are raised.
#pragma once

#include <QStringList>

#include <functional>

constexpr auto BackupExt = ".znb";

// The tables are those of one moment, also while other PCs work with them. Backups that lie in the
// folder are left out. A former one of that name stays until the new one is whole. When tables are
// damaged, onDamage gets a native line for each before anything is written, and may raise.
void WriteBackup(const QString& verz, const QString& fileName,
                 const std::function<void(const QStringList& damaged)>& onDamage = {});

// Whether the competition knows a key that an online service has given people: backups take it
// along.
bool HasServiceKey(const QString& verz);

// The name of what the file is a backup of, unless it is the competition or archive in the folder.
// Empty also for any other file.
QString OtherWKNameInBackup(const QString& fileName, const QString& verz);

// The same of what was extracted from a backup, with its date: clubs use one name every year.
QString OtherWKNameInVerz(const QString& extractedVerz, const QString& verz);

// Puts what was extracted from a backup into the folder, which may be new; its other files stay.
// It may close all tables of the program.
void RestoreBackup(const QString& extractedVerz, const QString& verz);
