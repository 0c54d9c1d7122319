#include "reports/export/ExportDll.h"

#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QCryptographicHash>
#include <QLibrary>

namespace {

const char EntryName[] = "ExecuteExportFile";
// Settings section with the digests of the libraries that the user has agreed to.
const char AgreedSection[] = "AgreedExportDLLs";

struct TExportDll {
    std::unique_ptr<QLibrary> Library;
    void (*ExecuteExportFile)(const char* fileName) = nullptr;
};

TExportDll loadedDll; // empty if no DLL is loaded

} // namespace

bool ConfirmExportDll(QWidget* owner, const QString& dllFileName) {
    const QString digest = QString::fromLatin1(
        QCryptographicHash::hash(ReadWholeFile(dllFileName), QCryptographicHash::Sha256).toHex());
    IniFile ini(AppCfg().GetIniDateiName());
    if (ini.ReadBool(AgreedSection, digest, false)) return true;
    if (!FrageNein(owner, "Dateien mit DLL verarbeiten",
                   MLText("Beim Export wird diese DLL ausgefuehrt:") + '\n' +
                       ToSystemPath(dllFileName) + '\n' +
                       MLText("Kennen Sie die DLL und vertrauen Sie ihr?"))) {
        return false;
    }
    ini.WriteBool(AgreedSection, digest, true);
    ini.Save();
    return true;
}

bool LoadExportDll(const QString& dllFileName) {
    UnloadExportDll();
    auto library =
        std::make_unique<QLibrary>(QFileInfo(PathAsOnDisk(dllFileName)).absoluteFilePath());
    if (!library->load()) {
        qWarning().noquote() << library->errorString();
        return false;
    }
    const QFunctionPointer entry = library->resolve(EntryName);
    if (!entry) {
        library->unload();
        ShowFehler(MainForm(), ToSystemPath(dllFileName) + '\n' +
                                   MLText("Fehlende Funktionen in dieser DLL:") + "\n* " +
                                   EntryName);
        return false;
    }
    loadedDll = {std::move(library), reinterpret_cast<void (*)(const char*)>(entry)};
    return true;
}

void UnloadExportDll() {
    if (loadedDll.Library) loadedDll.Library->unload();
    loadedDll = {};
}

void CallExportDll(const QString& fileName) {
    if (!loadedDll.ExecuteExportFile) return;
    try {
        loadedDll.ExecuteExportFile(QFile::encodeName(ToSystemPath(fileName)).constData());
    } catch (...) {
        qWarning() << EntryName << "failed";
    }
}
