// Folders that the program uses until the user chooses others. Their names end with "/".
#pragma once

#include <QString>

QString DocumentsFolder(); // the user's documents, or his home folder if there are none

// Replaces a folder in the program's data folder by one in the user's documents, if file managers
// hide the data folder. Returns `folder` itself if it is elsewhere, or already has files of the
// user.
QString VisibleFolderFor(const QString& folder);

// Returns the chosen settings folder if it was missing when the program started, else an empty
// text.
QString SettingsVerzMissingAtStart();

// Creates a default folder and its parents, and returns false on failure. If the user then chooses
// other folders, DeleteProvisionalFolders deletes the created folders that are empty.
bool EnsureProvisionalFolder(const QString& folder);
void DeleteProvisionalFolders();

// Returns the folder of the shipped sample data, in the user's language.
QString SamplesFolder();

// Returns the default folder for the user's backups, which needn't exist yet.
QString BackupDefaultVerz();
