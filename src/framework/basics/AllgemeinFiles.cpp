#include "framework/basics/AllgemeinFiles.h"

#include "base/Abort.h"
#include "base/FolderAnswer.h"
#include "framework/basics/ErrorBox.h"
#include "framework/basics/ZNML.h"
#include "platform/files/Files.h"
#include "platform/files/SilentFolder.h"

#include <QDir>
#include <QFile>
#include <QFileInfo>
#include <QNetworkInterface>

namespace {

constexpr auto AllFiles = QDir::Files | QDir::Hidden | QDir::System;

QFileInfoList FilesOf(const QString& verz, const QString& mask = "*") {
    return QDir(PathAsOnDisk(WithSlash(verz))).entryInfoList({mask}, AllFiles);
}

bool DeleteEvenReadOnly(const QString& fileName) {
    QFile file(fileName);
    if (file.remove()) return true;
    file.setPermissions(file.permissions() | QFileDevice::WriteOwner | QFileDevice::WriteUser);
    return file.remove();
}

} // namespace

bool IsFolder(const QString& path) {
    if (path.isEmpty() || !DoesFolderAnswer(WithSlash(path).toStdString())) return false;
    try {
        return QFileInfo(PathAsOnDisk(path)).isDir();
    } catch (const ESilentFolder&) {
        return false; // its parent folder doesn't answer
    }
}

const char* MissingFolderText(const QString& path) {
    return DoesFolderAnswer(WithSlash(path).toStdString()) ? "Ordner nicht gefunden"
                                                           : ESilentFolder::Message;
}

bool FileVerzExists(const QString& fileName) {
    const QString normal = ToForwardSlashes(fileName);
    return IsFolder(normal.left(normal.lastIndexOf('/') + 1));
}

QString GetExistingVerz(const QString& path) {
    QString verz = ToForwardSlashes(path);
    if (verz.isEmpty()) return QDir::rootPath();
    while (!verz.isEmpty() && !IsFolder(verz)) {
        while (verz.endsWith('/')) verz.chop(1);
        verz.truncate(verz.lastIndexOf('/') + 1);
    }
    return verz;
}

QString GetTempVerz(const QString& verz, bool silent) {
    const QString temp = WithSlash(verz) + "Temp";
    if (IsFolder(temp) || QDir().mkpath(PathAsOnDisk(temp))) return temp;
    if (!silent) {
        ShowErrorBox(MLText("Ordner kann nicht erstellt werden") + ": " + ToSystemPath(temp));
    }
    Abort();
}

bool IsVerzFree(const QString& verz) {
    if (!IsFolder(verz)) return true;
    const QFileInfoList files = FilesOf(verz);
    if (!files.isEmpty()) {
        return std::all_of(files.begin(), files.end(),
                           [](const QFileInfo& file) { return IsFileFree(file.filePath()); });
    }
    const auto folders = QDir(PathAsOnDisk(verz)).entryInfoList(QDir::Dirs | QDir::NoDotAndDotDot);
    return folders.isEmpty() || IsVerzFree(folders.first().filePath());
}

int CountVerzFiles(const QString& verz) {
    return static_cast<int>(FilesOf(verz).size());
}

void CopyVerzFiles(const QString& source, const QString& destination) {
    for (const QFileInfo& file : FilesOf(source)) {
        CopyFileSafely(file.filePath(), WithSlash(destination) + file.fileName());
    }
}

void DeleteFiles(const QString& verz, const QString& mask) {
    for (const QFileInfo& file : FilesOf(verz, mask)) {
        if (!DeleteEvenReadOnly(file.filePath())) {
            throw EFileError("Datei konnte nicht geloescht werden", file.filePath(), {});
        }
    }
}

bool DeleteVerz(const QString& verz) {
    if (!IsFolder(verz)) return true;
    bool allDeleted = true;
    for (const QFileInfo& file : FilesOf(verz))
        allDeleted = DeleteEvenReadOnly(file.filePath()) && allDeleted;
    if (!allDeleted) return false;
    const QDir folder(PathAsOnDisk(verz));
    return folder.isRoot() || QDir().rmdir(folder.path());
}

bool IsFileFree(const QString& fileName) {
    const QString found = PathAsOnDisk(fileName);
    const QString extension = QFileInfo(found).suffix().toLower();
    if (QStringList{"lck", "exe", "dll", "dat", "idx"}.contains(extension)) return true;
    if (!QFileInfo::exists(found)) return true;
    return QFile(found).open(QIODevice::ReadWrite | QIODevice::ExistingOnly);
}

QString PrefixFileName(const QString& fileName, const QString& prefix) {
    const QString normal = ToForwardSlashes(fileName);
    const qsizetype name = normal.lastIndexOf('/') + 1;
    return normal.left(name) + prefix + '_' + normal.mid(name);
}

bool IsInternetConnected() {
    // Only looks for a running network interface, since a real test would need a connection
    // attempt.
    const auto interfaces = QNetworkInterface::allInterfaces();
    return std::any_of(interfaces.begin(), interfaces.end(), [](const QNetworkInterface& i) {
        const auto flags = i.flags();
        return flags.testFlag(QNetworkInterface::IsUp) &&
               flags.testFlag(QNetworkInterface::IsRunning) &&
               !flags.testFlag(QNetworkInterface::IsLoopBack) && !i.addressEntries().isEmpty();
    });
}
