// Routines for files and folders. Failures raise EFileError where nothing else is said.
#pragma once

#include "platform/system/System.h"

#include <QString>

// --- Folders ---

bool IsFolder(const QString& path);           // whatever its letter case; an empty path is none
bool FileVerzExists(const QString& fileName); // the folder that the file lies in
// Why it is none, as people are told: it isn't there, or doesn't answer. Native.
const char* FolderErrorText(const QString& path);
// The folder itself or the nearest above it that exists; empty when there is none. No path at all
// gives the root of the disk.
QString GetExistingVerz(const QString& path);
inline bool IsNetzwerkLaufwerk(const QString& path) {
    return IsNetworkPath(path);
}
inline QString GetAppDataVerz() {
    return RoamingAppDataFolder();
}
inline QString GetCommonProgramsVerz() {
    return CommonProgramsFolder();
}
// The folder's own folder "Temp", made when it is missing. When that fails the user is told, unless
// silent, and the action ends with the silent abort.
QString GetTempVerz(const QString& verz, bool silent = false);

// Nobody uses its files. Without files its first sub-folder decides. A missing folder is free.
bool IsVerzFree(const QString& verz);

// --- All files of a folder, but not of its sub-folders ---

int CountVerzFiles(const QString& verz);
void CopyVerzFiles(const QString& source, const QString& destination); // replaces what is there
void DeleteFiles(const QString& verz, const QString& mask);            // "*.IBK"
// Deletes the files and then the folder. False when something of it is left, such as a sub-folder.
bool DeleteVerz(const QString& verz);

// --- Files ---

// Can be written. The engine's own files and programs count as free without a try.
bool IsFileFree(const QString& fileName);
// "lists/result.pdf" with "20240131" is "lists/20240131_result.pdf".
QString PrefixFileName(const QString& fileName, const QString& prefix);

bool IsInternetConnected();
