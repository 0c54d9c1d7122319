/*
 * Downloads the chosen items into one folder, checks a setup's signature and version, and hands
 * the remaining files to ZNUpdater.exe through an ini file. A failed download doesn't stop the
 * others, but makes the final result false. The owner is held in a QPointer, because it may be
 * destroyed while a download or the updater runs.
 */
#include "shell/update/Updater.h"

#include "base/Abort.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/network/Signature.h"
#include "platform/system/OtherProgram.h"
#include "platform/system/System.h"
#include "shell/update/ZNWebUpdate.h"

#include <QVersionNumber>
#include <QtEndian>

namespace {

// These values, 0 to 2, are compared with the exit code of ZNUpdater.exe, so their order must
// match that program.
enum TUpdaterExit { ueOK, ueNoInstallAccess, ueNoMenuAccess };

struct TDownload {
    TUpdateItem Item;
    QString File;
};

QString Download(QWidget* owner, const TUpdateItem& item, const QString& folder) {
    if (!item.HasSafeFileName()) Abort();
    const QString fileName = DownloadWebFile(owner, item.Name(), item.Address, folder);
    QFile file(fileName);
    // Gives the file the server's date, because ReadUpdateList judges installed files by their
    // modification date. ExistingOnly keeps open() from creating an empty file.
    if (item.WebDate.isValid() && file.open(QIODevice::ReadWrite | QIODevice::ExistingOnly))
        file.setFileTime(item.WebDate.startOfDay(), QFile::FileModificationTime);
    return fileName;
}

// Returns the version in the resources of a Windows program, or a null version if there is none.
QVersionNumber VersionOf(const QByteArray& program) {
    // The end of the name "VS_VERSION_INFO", followed by the signature of VS_FIXEDFILEINFO.
    static const QByteArray mark = QByteArray::fromHex("4f0000000000bd04effe");
    // If the mark is missing, indexOf returns -1 and `at` becomes 9, which is less than the mark's
    // 10 bytes.
    const qsizetype at = program.indexOf(mark) + mark.size();
    if (at < mark.size() || program.size() < at + 12) return {};
    const auto word = [&](int place) {
        return qFromLittleEndian<quint16>(program.constData() + at + place);
    };
    // After the signature come 4 bytes of structure version, then pairs of version numbers with
    // the lower one first. If bytes 4 to 7 are 03 00 0C 00, word(6) is 12 and word(4) is 3, so the
    // version starts with 12.3. The third number ends at byte 12, hence the length test above.
    return {word(6), word(4), word(10)};
}

// An attacker could offer an old setup with a valid signature.
bool IsOlderThanThisProgram(const QByteArray& setup) {
    const QVersionNumber version = VersionOf(setup);
    const QString own = QCoreApplication::applicationVersion().remove("V.");
    // Normalizing drops zeros at the end; otherwise 12.3 would count as older than 12.3.0.
    return !version.isNull() && version.normalized() < QVersionNumber::fromString(own).normalized();
}

// If signature or version is wrong, deletes the file and shows an error.
bool ValidateOrDeleteSetup(QWidget* owner, const TDownload& setup, const QString& folder) {
    // Starts with the signature error, so that an abort while fetching the signature or a failed
    // check leaves it set. Only the assignment after the signature check can clear it.
    const char* fault = "Die Datei hat keine gueltige Signatur und wurde geloescht:";
    Guarded([&] {
        const QString signature =
            DownloadWebFile(owner, setup.Item.Name(), setup.Item.Address + ".sig", folder);
        const auto remove = qScopeGuard([&] { QFile::remove(signature); });
        // Reads the setup once, so that signature and version are judged on the same bytes.
        const QByteArray content = ReadWholeFile(setup.File);
        if (!IsSignedBy(WebUpdate().PublicKey, content, ReadWholeFile(signature))) return;
        fault = IsOlderThanThisProgram(content)
                    ? "Die Datei ist aelter als dieses Programm und wurde geloescht:"
                    : nullptr;
    });
    if (!fault) return true;
    QFile::remove(setup.File);
    ShowFehler(owner, MLText(fault) + '\n' + ToSystemPath(setup.File));
    return false;
}

void WriteUpdaterIni(const QString& fileName, const std::vector<TDownload>& downloads) {
    IniFile ini(fileName);
    // The ini file can remain from an earlier run, and its old entries would be passed on again.
    for (const char* section : {"CHM", "PDF", "PDFName", "Dest", "Setup"})
        ini.EraseSection(section);
    ini.WriteString("Dest", "App", ToSystemPath(AppCfg().AppInstallVerz));
    ini.WriteString("Dest", "Menu", ToSystemPath(CommonStartMenuFolder() + "Tessarivandel"));
    const auto append = [&](const char* section, const QString& value) {
        // The number of existing keys becomes the next key: 0, 1, 2. Each handbook adds to both
        // "PDF" and "PDFName", so a file and its title share the same key.
        ini.WriteString(section, QString::number(ini.Keys(section).size()), value);
    };
    for (const auto& [item, file] : downloads) {
        if (item.Kind == wuSetup) ini.WriteString("Setup", "File", ToSystemPath(file));
        if (item.Kind == wuHelp) append("CHM", ToSystemPath(file));
        if (item.Kind != wuHandbook) continue;
        append("PDF", ToSystemPath(file));
        append("PDFName", item.Name());
    }
    ini.Save();
}

QString FailureText(const TProgramEnd& end) {
    if (end.State == TProgramEnd::NotStarted)
        return MLText("Datei nicht gefunden") + '\n' + ToSystemPath(GetUpdaterExeFile());
    if (end.ExitCode == ueNoInstallAccess) return MLText(NoWriteAccessText);
    if (end.ExitCode == ueNoMenuAccess) {
        return MLText("Kein Schreibzugriff auf die Startmenu-Gruppe moeglich.\\\\nVersuchen Sie es "
                      "nochmal mit Administratorrechten.");
    }
    return MLText("Allgemeiner Fehler, Code:") + ' ' + QString::number(end.ExitCode);
}

bool InstallDownloads(const QPointer<QWidget>& owner, const std::vector<TDownload>& downloads,
                      const QString& downloadFolder) {
    const QString iniFile = PathAsOnDisk(WithSlash(downloadFolder) + "ZNUpdater.ini");
    WriteUpdaterIni(iniFile, downloads);
    const TProgramEnd end = RunOtherProgram(GetUpdaterExeFile(), {ToSystemPath(iniFile)});
    if (end.State == TProgramEnd::StillRuns) return false; // the updater still needs the file
    QFile::remove(iniFile);
    if (end.ExitCode != ueOK) ShowFehler(owner, FailureText(end));
    return end.ExitCode == ueOK;
}

} // namespace

QString GetUpdaterExeFile() {
    return PathAsOnDisk(AppCfg().AppInstallVerz + "ZNUpdater.exe");
}

bool DownloadAndInstallUpdates(QWidget* owner, const std::vector<TUpdateItem>& items,
                               const QString& folder) {
    const QPointer<QWidget> window = owner;
    std::vector<TDownload> downloads;
    for (const TUpdateItem& item : items) {
        if (Guarded([&] { downloads.push_back({item, Download(window, item, folder)}); })) continue;
        ShowFehler(window,
                   MLText("HTTP Datei konnte nicht heruntergeladen werden") + ": " + item.Address);
    }
    // Checks the setups after all downloads, so that no later download can replace a checked file.
    std::erase_if(downloads, [&](const TDownload& download) {
        return download.Item.Kind == wuSetup && !ValidateOrDeleteSetup(window, download, folder);
    });
    // Failed and rejected items are gone from `downloads` by now. If 2 of 3 are left, both are
    // passed to the updater, but the result is false.
    return !downloads.empty() && InstallDownloads(window, downloads, folder) &&
           downloads.size() == items.size();
}
