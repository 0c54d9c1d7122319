// Folders that the program uses until the user chooses others. Their names end with "/".
#pragma once

#include <QString>

QString DocumentsFolder(); // the user's documents, or his home folder if there are none

// Replaces a folder within the program's data folder, which file managers may hide, by the same
// path within the user's documents. Folders with the user's files stay unchanged.
QString VisibleFolderFor(const QString& folder);

// Returns the chosen settings folder if it was missing at the program's start, for example on a
// disconnected drive. Otherwise returns an empty text.
QString MissingSettingsVerz();

// Creates a default folder and its parents, and returns false on failure. If the user then chooses
// other folders, DeleteUnchosenFolders deletes the created ones that are empty.
bool CreateOfferedFolder(const QString& folder);
void DeleteUnchosenFolders();

// Returns the folder of the shipped sample data, in the user's language.
QString SamplesFolder();

// Returns the default folder for the user's backups, which needn't exist yet.
QString BackupDefaultVerz();
