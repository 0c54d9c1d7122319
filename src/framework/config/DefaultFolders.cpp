#include "framework/config/DefaultFolders.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"

#include <QDir>
#include <QStandardPaths>

#include <algorithm>

namespace {

QString SystemDocuments() {
    return WithSlash(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
}

// Ignores the sample data that comes with the program.
bool HasUserFiles(const QString& folder) {
    const QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    return std::any_of(names.begin(), names.end(),
                       [](const QString& name) { return name != "Samples"; });
}

QStringList offeredFolders; // created since the program's start, parents first

bool IsInChosenFolder(const QString& folder) {
    const QString path = WithSlash(QFileInfo(folder).canonicalFilePath());
    const TAppCfg& cfg = AppCfg();
    const QStringList chosen{cfg.AppSettingsVerz, cfg.aktDatenVerz, cfg.aktArchivDatenVerz};
    return std::any_of(chosen.begin(), chosen.end(), [&](const QString& verz) {
        const QString root = QFileInfo(verz).canonicalFilePath();
        return !root.isEmpty() && path.startsWith(WithSlash(root), Qt::CaseInsensitive);
    });
}

} // namespace

bool EnsureProvisionalFolder(const QString& folder) {
    const QString path = QDir::cleanPath(folder);
    const QString parent = QFileInfo(path).path();
    if (QFileInfo(path).isDir()) return true;
    if (parent == path || !EnsureProvisionalFolder(parent) || !QDir().mkdir(path)) return false;
    offeredFolders += path;
    return true;
}

void DeleteProvisionalFolders() {
    for (; !offeredFolders.isEmpty(); offeredFolders.removeLast()) {
        QDir folder(offeredFolders.last());
        if (IsInChosenFolder(folder.path())) continue;
        // Deletes window positions from the time before the user chose another settings folder.
        if (folder.dirName() == "Cfg") {
            for (const QString& name : folder.entryList({"Form*.ini"})) folder.remove(name);
        }
        QDir().rmdir(folder.path());
    }
}

QString DocumentsFolder() {
    const QString documents = SystemDocuments();
    return QDir(documents).exists() ? documents : WithSlash(QDir::homePath());
}

QString VisibleFolderFor(const QString& folder) {
    const QString root = ParentOfDataFolders();
    if (!root.contains("/.") || !folder.startsWith(root) || HasUserFiles(folder)) return folder;
    return SystemDocuments() + folder.mid(root.size());
}

QString SamplesFolder() {
    const QString samples = PathAsOnDisk(AppCfg().AppInstallVerz + "Samples/");
    const QString english = WithSlash(samples) + "English/";
    const TMLTranslator* const translator = TMLTranslator::Instance();
    const bool isEnglish = translator && !translator->IsGerman() && QDir(english).exists();
    return isEnglish ? english : WithSlash(samples);
}

QString BackupDefaultVerz() {
    return VisibleFolderFor(AppCfg().GetAutoBackupVerz());
}
