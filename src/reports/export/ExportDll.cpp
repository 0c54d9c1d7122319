#include "reports/export/ExportDll.h"

#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/Files.h"

#include <QLibrary>

namespace {

const char EntryName[] = "ExecuteExportFile";

struct TExportDll {
    std::unique_ptr<QLibrary> Library;
    void (*ExecuteExportFile)(const char* fileName) = nullptr;
};

TExportDll& ExportDll() {
    static TExportDll dll;
    return dll;
}

} // namespace

bool LoadExportDll(const QString& dllFileName) {
    UnloadExportDll();
    auto library = std::make_unique<QLibrary>(QFileInfo(FindPath(dllFileName)).absoluteFilePath());
    if (!library->load()) {
        qWarning().noquote() << library->errorString();
        return false;
    }
    const QFunctionPointer entry = library->resolve(EntryName);
    if (!entry) {
        library->unload();
        ShowFehler(MainForm(), ForPeople(dllFileName) + '\n' +
                                   MLText("Fehlende Funktionen in dieser DLL:") + "\n* " +
                                   EntryName);
        return false;
    }
    ExportDll() = {std::move(library), reinterpret_cast<void (*)(const char*)>(entry)};
    return true;
}

void UnloadExportDll() {
    if (ExportDll().Library) ExportDll().Library->unload();
    ExportDll() = {};
}

void CallExportDll(const QString& fileName) {
    if (!ExportDll().ExecuteExportFile) return;
    try {
        ExportDll().ExecuteExportFile(QFile::encodeName(ForPeople(fileName)).constData());
    } catch (...) {
        qWarning() << EntryName << "failed";
    }
}
