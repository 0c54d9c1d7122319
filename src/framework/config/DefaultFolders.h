// Folders that nobody has chosen yet. Each ends with "/".
#pragma once

#include <QString>

QString DocumentsFolder(); // the user's; his home folder where there is none

// The same folder where file managers show it, for one below the program's data that may be hidden.
// What lies in the former one already goes on there.
QString VisibleFolderFor(const QString& folder);

// The settings folder that was chosen, when it wasn't there at the start: with its disk, it may come
// back. The program goes on as on a first start.
QString MissingSettingsVerz();

// Makes a folder, with its parents, that is only offered: false when it can't be made. When others
// were chosen, what is left of such folders goes again.
bool CreateOfferedFolder(const QString& folder);
void DeleteUnchosenFolders();

// The demonstrations that come with the program, in the user's language.
QString SamplesFolder();

// For backups that people make. It needn't exist.
QString BackupDefaultVerz();
