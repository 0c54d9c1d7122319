// Functions for files and folders. They throw EFileError unless a comment says otherwise.
#pragma once

#include "platform/system/System.h"

#include <QString>

// --- Folders ---

bool IsFolder(const QString& path); // ignores the path's letter case; false for an empty path
bool FileVerzExists(const QString& fileName);
// Returns the message, still to be translated, that the folder doesn't exist or doesn't answer.
const char* MissingFolderText(const QString& path);
// Returns the folder or its nearest existing parent, or an empty text if there is none. An empty
// path gives the root of the disk.
QString GetExistingVerz(const QString& path);
inline bool IsNetzwerkLaufwerk(const QString& path) {
    return IsNetworkOrUnreachablePath(path);
}
inline QString GetAppDataVerz() {
    return RoamingAppDataFolder();
}
inline QString GetCommonProgramsVerz() {
    return CommonStartMenuFolder();
}
// Returns the folder's subfolder "Temp" and creates it if missing. On failure, shows an error
// unless `silent`, and calls Abort().
QString GetTempVerz(const QString& verz, bool silent = false);

// Returns whether no file of the folder is in use. If there are no files, checks the first
// subfolder. Returns true for a missing folder.
bool IsVerzFree(const QString& verz);

// --- All files of a folder, but not of its sub-folders ---

int CountVerzFiles(const QString& verz);
void CopyVerzFiles(const QString& source, const QString& destination); // overwrites existing files
void DeleteFiles(const QString& verz, const QString& mask);            // mask: such as "*.IBK"
// Deletes the files, then the folder. Returns false if something is left, such as a subfolder.
bool DeleteVerz(const QString& verz);

// --- Files ---

// Returns whether the file can be written. Always true for executable files and engine tables.
bool IsFileFree(const QString& fileName);
// "lists/result.pdf" with the prefix "20240131" becomes "lists/20240131_result.pdf".
QString PrefixFileName(const QString& fileName, const QString& prefix);

bool IsInternetConnected();
