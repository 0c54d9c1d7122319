// Folders that the program uses until the user chooses others. Their names end with "/".
#pragma once

#include <QString>

QString DocumentsFolder(); // the user's documents, or his home folder if there are none

// If file managers hide the program's data folder and `folder` is in it, returns a folder in the
// user's documents instead. But if `folder` already has files of the user, returns `folder` itself.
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
