#include "framework/config/DefaultFolders.h"

#include "framework/basics/ZNML.h"
#include "framework/config/QVAppCfg.h"
#include "platform/Files.h"
#include "platform/System.h"

#include <QDir>
#include <QStandardPaths>

#include <algorithm>

namespace {

QString SystemDocuments() {
    return WithSlash(QStandardPaths::writableLocation(QStandardPaths::DocumentsLocation));
}

// The demonstrations that come with the program are nobody's data.
bool IsUsed(const QString& folder) {
    const QStringList names = QDir(folder).entryList(QDir::AllEntries | QDir::NoDotAndDotDot);
    return std::any_of(names.begin(), names.end(),
                       [](const QString& name) { return name != "Samples"; });
}

} // namespace

QString DocumentsFolder() {
    const QString documents = SystemDocuments();
    return QDir(documents).exists() ? documents : WithSlash(QDir::homePath());
}

QString VisibleFolder(const QString& folder) {
    const QString root = DataRootFolder();
    if (!root.contains("/.") || !folder.startsWith(root) || IsUsed(folder)) return folder;
    return SystemDocuments() + folder.mid(root.size());
}

QString SamplesFolder() {
    const QString samples = FindPath(AppCfg().AppInstallVerz + "Samples/");
    const QString english = WithSlash(samples) + "English/";
    const TMLTranslator* const translator = TMLTranslator::Instance();
    const bool isEnglish = translator && !translator->IsGerman() && QDir(english).exists();
    return isEnglish ? english : WithSlash(samples);
}

QString BackupDefaultVerz() {
    return VisibleFolder(AppCfg().GetAutoBackupVerz());
}
