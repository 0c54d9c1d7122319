#include "reports/editors/files/LayoutFiles.h"

#include "framework/basics/AllgemeinFiles.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"

#include <QDir>

#include <filesystem>

namespace {

QFileInfoList FilesOf(const QString& verz, const QString& mask) {
    if (!IsFolder(verz)) return {};
    return QDir(PathAsOnDisk(verz)).entryInfoList({mask}, QDir::Files);
}

// Reads the data of a layout file. If it can't be read, only name and date are set.
TLayoutFile ReadLayoutFile(const QFileInfo& info) {
    TLayoutFile file{.Datei = info.filePath(),
                     .Datum =
                         QDateTime::fromSecsSinceEpoch(info.lastModified().toSecsSinceEpoch())};
    try {
        const IniFile ini(file.Datei);
        file.Titel = ini.ReadString("General", "Title");
        file.Version = ini.ReadString("General", "Ver");
        file.AppId = ini.ReadInteger("General", "AppId", -1);
        for (const QString& key : ini.Keys("LayoutNames")) {
            file.Namen += ini.ReadString("LayoutNames", key);
            file.Layouts += key + '=' + file.Namen.last() + ' ';
        }
    } catch (const EFileError&) {
    }
    return file;
}

} // namespace

TLayoutCheck CheckLayoutFile(const TLayoutFile& file, int programId) {
    const int appId = programId == 2 ? 0 : programId; // program 2 shares the layouts of program 0
    if (file.AppId != appId) return lcWrongProgram;
    return file.Version == "V120" ? lcOK : lcWrongVersion;
}

TLayoutFolders ReadLayoutFolders(const QString& quellVerz, const QString& zielVerz,
                                 const QString& mask, int programId) {
    TLayoutFolders folders;
    if (!IsFolder(quellVerz)) return folders;
    const QFileInfoList ziele = FilesOf(zielVerz, mask);
    folders.AnzZielGesamt = static_cast<int>(ziele.size());
    for (const QFileInfo& quelle : FilesOf(quellVerz, mask)) {
        auto& pair = folders.Pairs.emplace_back(ReadLayoutFile(quelle));
        folders.QuelleCheck =
            std::max(folders.QuelleCheck, CheckLayoutFile(pair.Quelle, programId));
        if (ziele.isEmpty()) continue;
        const QFileInfo ziel(PathAsOnDisk(WithSlash(zielVerz) + quelle.fileName()));
        if (!ziel.isFile()) continue;
        pair.Ziel = ReadLayoutFile(ziel);
        folders.ZielCheck = std::max(folders.ZielCheck, CheckLayoutFile(*pair.Ziel, programId));
    }
    return folders;
}

QStringList LayoutsLostByCopying(const TLayoutFolders::TPair& pair) {
    const auto& [quelle, ziel] = pair;
    if (!ziel || ReadWholeFile(ziel->Datei) == ReadWholeFile(quelle.Datei)) return {};
    QStringList lost = ziel->Namen;
    if (ziel->Datum > quelle.Datum) return lost;
    erase_if(lost, [&](const QString& name) { return quelle.Namen.contains(name); });
    return lost;
}

bool IsSameFolder(const QString& one, const QString& other) {
    std::error_code missing;
    return std::filesystem::equivalent(QDir(PathAsOnDisk(one)).filesystemPath(),
                                       QDir(PathAsOnDisk(other)).filesystemPath(), missing);
}
