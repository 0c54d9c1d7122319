// Default folders, which the program uses until the user chooses others. Their names end with "/".
#pragma once

#include <QString>

QString DocumentsFolder(); // the user's documents, or his home folder if there are none

// Replaces a folder within the program's data folder, which file managers may hide, by the same
// path within the user's documents. If `folder` isn't hidden, or already contains the user's files,
// returns `folder`.
QString VisibleFolderFor(const QString& folder);

// Returns the chosen settings folder if it was missing at the program's start, otherwise an empty
// text. Its drive may be connected again later. Until then the program works as on its first start.
QString MissingSettingsVerz();

// CreateOfferedFolder creates a default folder and its parents, and returns false if it can't. If
// the user then chooses other folders, DeleteUnchosenFolders deletes the created ones that are
// empty.
bool CreateOfferedFolder(const QString& folder);
void DeleteUnchosenFolders();

// Returns the folder of the sample data that comes with the program, in the user's language.
QString SamplesFolder();

// Returns the default folder for backups that the user makes. The folder needn't exist yet.
QString BackupDefaultVerz();
