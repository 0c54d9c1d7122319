#include "platform/files/Files.h"
#include "platform/system/SystemParts.h"

#include <QCoreApplication>
#include <QDir>
#include <QFileInfo>

#include <shlobj.h>
#include <windows.h>

// --- Folders ---

static QString KnownFolder(const KNOWNFOLDERID& id) {
    PWSTR path = nullptr;
    const bool found = SHGetKnownFolderPath(id, KF_FLAG_CREATE, nullptr, &path) == S_OK;
    const QString result = found ? WithSlash(QString::fromWCharArray(path)) : QString();
    CoTaskMemFree(path);
    return result;
}

QString RoamingAppDataFolder() {
    return KnownFolder(FOLDERID_RoamingAppData);
}

// Uses the drive of the user's folder, unless the folder is on a server, as in companies.
QString ParentOfDataFolders() {
    const QString folder = RoamingAppDataFolder();
    return folder.startsWith("//") ? QDir::rootPath() : folder.left(3);
}

QString CommonStartMenuFolder() {
    return KnownFolder(FOLDERID_CommonPrograms);
}

bool IsNetworkOrUnreachablePath(const QString& path) {
    const QString folder = ToForwardSlashes(path);
    if (folder.startsWith("//")) return true;
    if (folder.isEmpty()) return false;
    const QString root = QFileInfo(folder).absoluteFilePath().left(3).replace('/', '\\');
    const UINT type = GetDriveTypeW(reinterpret_cast<LPCWSTR>(root.utf16()));
    return type == DRIVE_REMOTE || type == DRIVE_UNKNOWN || type == DRIVE_NO_ROOT_DIR;
}

// --- Parts ---

const char* const SystemLineEnd = "\r\n";

int LanguageNumber(const QLocale&) {
    return static_cast<int>(GetUserDefaultLCID());
}

// Uses a named file mapping as the lock, since Windows removes it when the process ends.
bool AcquireInstanceLock() {
    const QString name = QCoreApplication::applicationFilePath().remove('/').remove('\\');
    CreateFileMappingW(INVALID_HANDLE_VALUE, nullptr, PAGE_READWRITE, 0, 50,
                       reinterpret_cast<LPCWSTR>(name.utf16()));
    return GetLastError() != ERROR_ALREADY_EXISTS;
}

void PlayBeep(enum Beep kind) { // `enum`, since the system has a function named Beep
    static const UINT Sounds[] = {MB_OK, MB_ICONERROR, MB_ICONWARNING, MB_ICONINFORMATION,
                                  MB_ICONQUESTION};
    MessageBeep(Sounds[static_cast<int>(kind)]);
}
