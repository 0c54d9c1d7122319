#include "shell/TitleMenus.h"

#include "framework/config/DefaultFolders.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ShowHelp.h"
#include "framework/dialogs/ZNMLSelectDlg.h"
#include "platform/files/Files.h"
#include "platform/system/System.h"
#include "shell/OLInfoDlg.h"
#include "shell/WKMain.h"
#include "shell/update/ZNWebUpdate.h"

namespace {

QString WithDetailLine(const QString& text, const QString& detail) {
    return MLText(text) + ":\n" + detail;
}

QString RepairInstallationAdvice() {
    return '\n' + MLText("Bitte reparieren Sie Ihre Installation mit dem Setup-Programm.");
}

// --- Menu "Einstellungen" ---

void EditExtraFieldNames(TWKMainForm& main) {
    // Translates the main window again, which is German while the dialog is open.
    const auto translate = qScopeGuard([&] { Guarded([&] { main.ApplyLanguage(); }); });
    main.OpenModalDlg("TMLOverrideForm", main.MenuItem("miCfgMLOverride"), true);
}

void ChangeUISettingsAndExit(TWKMainForm& main) {
    if (main.OpenModalDlg("TOLCfgUIForm", main.MenuItem("miCfgUI"), true) != mrOk) return;
    if (!AppCfg().LastCfgChangeOK) return;
    ShowMeldung(
        &main, "Einstellungen geaendert",
        "Damit die Einstellungen wirksam werden, wird das Programm beendet.\\\\nSie koennen "
        "es dann erneut ausfuehren.");
    main.Close();
}

void ChangeFormats(TWKMainForm& main) {
    main.OpenModalDlg("TOLCfgFormatForm", main.MenuItem("miCfgStdFormat"), true);
}

// --- Menu "Hilfe" ---

void ShowHelpContents(TWKMainForm& main) {
    ShowHelp(&main, 0);
}

void RestoreDemos(TWKMainForm& main) {
    const QString caption = main.MenuItem("miHilfeDemos")->text();
    if (!main.AskAllFormsClosed() ||
        !FrageNein(
            &main, caption,
            "Die Demo-Wettkaempfe und Demo-Archive werden neu entpackt.\\\\nWas Sie darin "
            "geaendert oder eingetragen haben, geht verloren.\\\\nWollen Sie das wirklich?")) {
        return;
    }
    const QString folder = SamplesFolder();
    const QDir samples(folder);
    if (!samples.exists()) {
        ShowFehler(&main, WithDetailLine("Ordner nicht gefunden", ToSystemPath(folder)) +
                              RepairInstallationAdvice());
    } else if (samples.entryList({"*.znb"}, QDir::Files).isEmpty()) {
        ShowFehler(&main, WithDetailLine("Keine Demo-Wettkaempfe gefunden im Ordner",
                                         ToSystemPath(folder)) +
                              RepairInstallationAdvice());
    } else if (!main.CopyDemoWettkaempfe(true)) {
        ShowFehler(&main, caption + ":\n" +
                              MLText("Es konnten nicht alle Dateien kopiert werden.") + "\n" +
                              MLText("Ist eine Demo auch in einem anderen Programm geoeffnet, dann "
                                     "schliessen Sie sie dort zuerst."));
    }
}

void OpenMakersWebPage(TWKMainForm&) {
    if (!OpenWithDesktop(MakersWebAddress())) SystemBeep();
}

void ShowWebUpdate(TWKMainForm& main) {
    main.OpenModalDlg("TZNWebUpdateForm", main.MenuItem("miHilfeUpdate"));
}

void CheckForUpdates(TWKMainForm& main) {
    if (StartWebUpdate(&main, false)) ShowWebUpdate(main);
}

// Does nothing for English, since the English help file is always installed with the program.
void OfferNewerHelpFile(TWKMainForm& main, int language) {
    constexpr int English = 3;
    if (language == English || !StartWebUpdate(&main, true)) return;
    if (CheckHelpUpdate(&main, language)) ShowWebUpdate(main);
}

void ShowProgramInfo(TWKMainForm& main) {
    main.OpenModalDlg("TOLInfoForm", main.MenuItem("miHilfeInfo"));
}

} // namespace

void ConnectTitleMenus(TWKMainForm& main) {
    constexpr std::pair<const char*, void (*)(TWKMainForm&)> entries[]{
        {"miCfgSettingsPath", ChangeSettingsPath},
        {"miCfgMLOverride", EditExtraFieldNames},
        {"miCfgLanguage", ChangeLanguage},
        {"miCfgUI", ChangeUISettingsAndExit},
        {"miCfgStdFormat", ChangeFormats},
        {"miHilfeInhalt", ShowHelpContents},
        {"miHilfeDemos", RestoreDemos},
        {"miHilfeWWW", OpenMakersWebPage},
        {"miHilfeUpdate", CheckForUpdates},
        {"miHilfeInfo", ShowProgramInfo},
    };
    for (const auto& [name, run] : entries) {
        main.MenuItem(name)->OnClick = [&main, run = run] { run(main); };
    }
    main.MenuItem("miHilfeWWW")->setToolTip(MakersWebAddress());
    if (MakersWebAddress().isEmpty()) main.MenuItem("miHilfeWWW")->hide();
}

void ChangeLanguage(TWKMainForm& main) {
    if (!main.AskAllFormsClosed()) return;
    const int language = AskSprache(main.MenuItem("miCfgLanguage"));
    if (language == 0) return;
    TQVAppCfg& cfg = AppCfg();
    const int formerLanguage = std::exchange(cfg.Sprache, language);
    try {
        main.ApplyLanguage();
    } catch (...) {
        cfg.Sprache = formerLanguage; // the texts of the new language can't be read
        throw;
    }
    // Writes the settings. On the first start, ChangeSettingsPath() does this later.
    if (cfg.VerzRegKeyFound) RunQuietly(&main, [] { AppCfg().WriteAppCfg(); });
    // Doesn't report a missing help file on the first start.
    if (!cfg.AssignHelpFile() && !cfg.VerzRegKeyFound) return;
    Guarded([&] { OfferNewerHelpFile(main, language); });
    if (cfg.AssignHelpFile()) return;
    ShowFehler(&main, MLText("Sprachspezifische Hilfedatei nicht gefunden:") + ' ' +
                          ToSystemPath(GetHelpDateiName(language)));
}

void ChangeSettingsPath(TWKMainForm& main) {
    const bool isFirstStart = !AppCfg().VerzRegKeyFound;
    const int result =
        main.OpenModalDlg("TOLCfgSettingsPathForm", main.MenuItem("miCfgSettingsPath"), true);
    if (result != mrOk) return;
    // Translates again, since the new settings folder may have other names for the extra fields.
    Guarded([&] { main.ApplyLanguage(); });
    // On the first start, RunStartup() does this later.
    if (!isFirstStart) {
        Guarded([&] { main.OpenWK(); });
        main.SetMainCaption();
        main.SetMenuState();
    }
    main.CopyDemoWettkaempfe();
    if (!isFirstStart) main.LoadFensterListe();
}
