// Installs the competitions and archives that ship with the program as examples.
#include "data/backup/BackupFile.h"
#include "data/backup/DataFiles.h"
#include "data/competition/QVWKDaten.h"
#include "data/competition/WKMount.h"
#include "data/schema/FieldNames.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "platform/files/Files.h"
#include "platform/files/Zip.h"
#include "shell/WKMain.h"
#include "tables/engine/KarteiSession.h"
#include "tables/engine/SharedFiles.h"

namespace {

// Removes lock files left from former tables. Returns false if one is in use or the folder is
// unusable.
bool EnsureUnlockedFolder(const QString& folder) {
    if (HasLocalLocksOnly(folder) || !QDir().mkpath(folder)) return false;
    GetDefaultSession().DropConnections();
    for (const char* name : {"tessari.znlc", "tessari.znlc.jnl", "kartei.lck"}) {
        const QString fileName = PathAsOnDisk(folder + '/' + name);
        if (QFileInfo::exists(fileName) && !DeleteUnusedFile(fileName)) return false;
    }
    return true;
}

// Returns the folder for new competitions or archives.
QString ParentFolderForDemo(const QString& zipFile) {
    const bool isArchiv = ZipHasFile(zipFile, QString(ArTeiln::Table) + ".dat");
    return WithSlash(isArchiv ? AppCfg().aktArchivDatenVerz : AppCfg().aktDatenVerz);
}

struct TDemoFolder {
    QString Folder;
    bool HasDemo = false; // the folder already contains this demo
};

// Returns the folder that already contains this demo competition, or an unused folder. Skips demos
// that a user has renamed.
TDemoFolder FolderForDemo(const QString& zipFile, const QStringList& usedFolders) {
    const QDir root(ParentFolderForDemo(zipFile));
    const auto hasData = [](const QString& folder) {
        return !QDir(folder).entryList({"*.dat"}, QDir::Files).isEmpty();
    };
    for (const QString& name : root.entryList({"Demo*"}, QDir::Dirs, QDir::Name)) {
        const QString folder = root.filePath(name);
        if (usedFolders.contains(folder) || !hasData(folder) || HasLocalLocksOnly(folder)) continue;
        if (OtherWKNameInBackup(zipFile, folder).isEmpty()) return {folder, true};
    }
    for (qsizetype number = usedFolders.size() + 1;; ++number) {
        const QString folder = root.filePath("Demo" + QString::number(number));
        if (!usedFolders.contains(folder) && !hasData(folder)) return {folder};
    }
}

bool Unpack(const QString& zipFile, const QString& folder) {
    try {
        if (!EnsureUnlockedFolder(folder)) return false;
        for (const QString& file : ImportHistoryFiles(folder))
            DeleteUnusedFile(file); // the import history refers to the former teams
        ExtractZip(zipFile, folder);
        return true;
    } catch (const EError& error) {
        qWarning().noquote() << error.what();
        return false;
    }
}

} // namespace

bool TWKMainForm::CopyDemoWettkaempfe(bool replacesExisting) {
    if (!AppCfg().CopySampleBackups()) return false;
    const QDir samples(SamplesFolder()); // without the user's own backups
    const QStringList names = samples.entryList({"*.znb"}, QDir::Files, QDir::Name);
    if (names.isEmpty()) return true;

    const TFormPtr box(
        CreateForm<TWartebox>(this, windowTitle(), "Kopiere Demo-Wettkaempfe und Demo-Archive"));
    box->InitBar(1, static_cast<int>(names.size()) + 1);
    box->Show();
    bool allCopied = true, openOneChanged = false;
    QStringList usedFolders;
    for (const QString& name : names) {
        box->StepStatus(false);
        box->WriteStatus(name);
        if (!IsZipFile(samples.filePath(name))) continue;
        const auto [folder, hadDemo] = FolderForDemo(samples.filePath(name), usedFolders);
        usedFolders += folder;
        if (hadDemo && !replacesExisting) continue;
        allCopied &= Unpack(samples.filePath(name), folder);
        openOneChanged |= AktWK() && AktWK()->aktWKVerz == folder;
    }
    if (openOneChanged) OpenWK();
    return allCopied;
}
