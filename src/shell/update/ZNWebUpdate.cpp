/*
 * Fetches files from the update server and keeps the server settings together with the result of
 * the last help check. StartWebUpdate stores the information file locally, and CheckHelpUpdate
 * then reads it and records the language in WebUpdate().HelpIndex, where the update window finds
 * it. Both this download and DownloadWebFile go through GetWebFile, which reports errors unless it
 * is told to be quiet.
 */
#include "shell/update/ZNWebUpdate.h"

#include "base/Abort.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/web/ZNHttpNeu.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "shell/update/UpdateList.h"

namespace {

constexpr char InfoFolder[] = "/lizenzen/";
constexpr char InfoName[] = "qv12update.znwu";

QString PathOf(QString address) {
    const QString end = WebUpdate().DomainSuffix + '/';
    // With the suffix "org", "xorg/files/a.pdf" becomes "/files/a.pdf". An empty suffix must be
    // skipped, because the search text would then be "/" alone and cut the address at its first
    // slash.
    const qsizetype at = WebUpdate().DomainSuffix.isEmpty() ? -1 : address.indexOf(end);
    if (at >= 0) address.remove(0, at + end.size());
    return address.startsWith('/') ? address : '/' + address;
}

bool GetWebFile(QWidget* owner, const QString& title, const QString& path, const QString& localFile,
                bool quiet) {
    const QPointer<QWidget> window = owner;
    QString text;
    int code = hrFailed;
    if (WebUpdate().Server.isEmpty()) {
        text = MLText("Es ist kein Update-Server eingetragen.");
    } else {
        code = DoRequest(owner, "Tessarivandel " + GetAppVersionText(), "Tessarivandel online",
                         title, true, true, rqLogin, WebUpdate().Server, path, " ", " ", !quiet,
                         nullptr, text, {}, localFile);
    }
    const char* const message =
        code == hrNotSaved ? "Datei konnte nicht gespeichert werden:"
                           : "Verbindung zu Tessarivandel online konnte nicht hergestellt werden.";
    // Guarded keeps an abort in the message from leaving this function, so the caller still gets
    // the result.
    if (!quiet) Guarded([&] { ShowHttpResult(window, code, text, message); });
    return code == hrOK;
}

} // namespace

TWebUpdate& WebUpdate() {
    static TWebUpdate update = [] {
        // Runs at the first call only, so a later change to "defaults.ini" takes effect after a
        // restart.
        const IniFile defaults(ProgramFolder() + "defaults.ini");
        return TWebUpdate{defaults.ReadString("Update", "Server"),
                          defaults.ReadString("Update", "DomainSuffix"),
                          defaults.ReadString("Update", "PublicKey")};
    }();
    return update;
}

QString GetUpdateInfoFileName() {
    return WithSlash(AppCfg().GetAppSettingsSubVerz("Cfg")) + InfoName;
}

bool StartWebUpdate(QWidget* owner, bool quiet) {
    WebUpdate().HelpIndex = -1;
    return GetWebFile(owner, "Lade Update-Informationen", QString(InfoFolder) + InfoName,
                      GetUpdateInfoFileName(), quiet);
}

bool CheckHelpUpdate(QWidget* owner, int language) {
    // Languages count from 1 and HelpIndex from 0, so language 3 looks for index 2. Language 1
    // finds nothing, as ReadUpdateList creates no item with index 0.
    const int index = language - 1;
    const bool found =
        std::ranges::any_of(ReadUpdateList(GetUpdateInfoFileName()), [&](const TUpdateItem& item) {
            return item.Kind == wuHelp && item.HelpIndex == index && item.IsNewer();
        });
    WebUpdate().HelpIndex = found ? index : -1;
    if (found) {
        ShowMeldung(owner, "Hilfedatei verfuegbar",
                    "Es gibt eine aktualisierte Hilfedatei fuer diese Sprache.\\\\nSie koennen die "
                    "Hilfedatei jetzt herunterladen.");
    } else {
        // Nothing is offered, so the file isn't kept for the update window.
        QFile::remove(GetUpdateInfoFileName());
    }
    return found;
}

QString DownloadWebFile(QWidget* owner, const QString& title, const QString& address,
                        const QString& folder) {
    const QString localFile = WithSlash(folder) + GetUrlFileName(address);
    // GetWebFile has already shown the error, so callers need no message of their own.
    if (!GetWebFile(owner, title, PathOf(address), localFile, false)) Abort();
    return PathAsOnDisk(localFile);
}
