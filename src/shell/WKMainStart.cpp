// Starts and ends the program.
#include "data/competition/DamagedData.h"
#include "data/competition/WKFolders.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/DefaultFolders.h"
#include "framework/config/FormPlacement.h"
#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ShowHelp.h"
#include "framework/dialogs/ZNWarteDlg.h"
#include "framework/tabledb/DBEngine.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "shell/NetworkFileSettings.h"
#include "shell/Splash.h"
#include "shell/TitleMenus.h"
#include "shell/WKMain.h"
#include "shell/WKMainFenster.h"

#include <QScopeGuard>
#include <QSessionManager>

namespace {

constexpr int OrgHeight = 400;
constexpr int OrgWidth = 900;
constexpr int Margin = 10; // distance to the edges of the screen, and between the two windows
// Milliseconds. If the program still runs so long after it has agreed to a shutdown of the system,
// another program has refused the shutdown.
constexpr int EndOfSession = 60'000;

constexpr char BuildDateKey[] = "BuildDate"; // build date of the program that ran last

} // namespace

// --- Start ---

void TWKMainForm::AfterConstruction() {
    const TWaitCursor wait;
    SetMainForm(this);
    InitMenus();
    ConnectTitleMenus(*this);
    InitFormFonts(this);
    translator_ = std::make_unique<TMLTranslator>(this);
    translator_->SaveOwnerNative();
    Fenster = CreateForm<TWKMainFensterForm>(this);
    Guarded([this] { ApplyLanguage(); });
    Guarded([this] { PositionMainForms(); });

    InitDBEngine(); // the program can't run without it
    show();
    if (splash_) splash_->raise();
    ProcessMessages();
    Guarded([this] { RunStartup(); });
    PostCall(this, [this] { FinishStartup(); });
}

// Shows the main window and the list of windows side by side, with their stored widths.
void TWKMainForm::PositionMainForms() {
    const QString iniFileName = AppCfg().GetIniDateiName();
    const QScreen* const screen = splash_ ? splash_->screen() : QGuiApplication::primaryScreen();
    const QRect area = screen->availableGeometry() - QMargins(Margin, Margin, Margin, Margin);
    ShowMenuPictures(true);
    resize(std::max(OrgWidth, NeededMenuWidth()), OrgHeight);
    ReadFormPlacement(this, iniFileName);
    ReadFormPlacement(Fenster, iniFileName);

    // On a small screen, the list of windows is narrowed first, then the main window.
    const int availableWidth = area.width() - Margin;
    Fenster->resize(Fenster->size()
                        .boundedTo({availableWidth - width(), area.height()})
                        .expandedTo(Fenster->minimumSize()));
    resize(QSize(width(), OrgHeight).boundedTo({availableWidth - Fenster->width(), area.height()}));
    Fenster->move(area.topLeft());
    move(area.topLeft() + QPoint(Fenster->width() + Margin, 0));
}

void TWKMainForm::RunStartup() {
    AssignHelpFileOrReport();
    const bool isFirstStart = !AppCfg().VerzRegKeyFound;
    if (isFirstStart) {
        const TWaitCursor usual(false);
        Guarded([this] { ChangeLanguage(*this); });
        if (const QString verz = SettingsVerzMissingAtStart(); !verz.isEmpty()) {
            ShowFehler(this, MLText("Der Ordner mit den Programm-Einstellungen wurde nicht "
                                    "gefunden:") +
                                 '\n' + ToSystemPath(verz) + "\n\n" +
                                 MLText("Schliessen Sie sein Laufwerk an, oder waehlen Sie jetzt "
                                        "einen anderen Ordner."));
        }
        Guarded([this] { ChangeSettingsPath(*this); });
    } else if (!CanWriteSettingsOrReport()) {
        programEnds_ = true;
        return;
    }
    CheckNetworkFileSettings();
    Guarded([this] {
        if (HasBuildChanged()) CopyDemoWettkaempfe();
    });
    OpenLastOrLocalWK();
    Guarded([] { RemoveObsoleteLogVerz(AppCfg().LastWKVerz); });
    SetMainCaption();
    SetMenuState();
    Guarded([] { AppCfg().WriteAppCfg(); });
}

void TWKMainForm::AssignHelpFileOrReport() {
    if (AppCfg().AssignHelpFile() || QFileInfo::exists(AppCfg().HelpFile)) return;
    ShowHelpFileMissing(this);
}

bool TWKMainForm::CanWriteSettingsOrReport() {
    const QString unwritableFile = AppCfg().FindUnwritableSettings();
    if (unwritableFile.isEmpty()) return true;
    SystemBeep();
    ShowFehler(this, MLText("Unzureichende Zugriffsrechte auf Programmeinstellungen") + ": \n" +
                         ToSystemPath(unwritableFile));
    ShowMeldung(this, GetAppVersionText(), "Programm wird abgebrochen");
    return false;
}

bool TWKMainForm::HasBuildChanged() const {
    const IniFile ini(AppCfg().GetIniDateiName());
    const QString last = ini.ReadString("General", BuildDateKey);
    return !last.isEmpty() && last != GetBuildDate().toString(Qt::ISODate);
}

// If the folder isn't found or the network fails, asks the user whether to try again. OpenWK
// reports a competition that is damaged or has another version.
void TWKMainForm::OpenLastOrLocalWK() {
    TQVAppCfg& cfg = AppCfg();
    const QString folder = cfg.LastWKVerz;
    if (folder.isEmpty()) return;
    TWKContent inhalt;
    QString question;
    do {
        inhalt = TidyAndInspectWKFolder(folder, "QV", true);
        if (inhalt == wiThisApp || inhalt == wiUnreadable) {
            cfg.LastWKVerz = folder;
            Guarded([this] { OpenWK(); });
            if (!OpenOrDamagedWKVerz().isEmpty()) return; // the competition is open or damaged
            inhalt = TidyAndInspectWKFolder(folder, "QV", true);
        }
        // If the folder exists now, the question doesn't say that it is missing: the network may
        // work again.
        const QString notFound = MLText("Zuletzt bearbeiteter Wettkampf wurde nicht gefunden");
        question = (inhalt == wiThisApp ? QString() : notFound + ":\n") + ToSystemPath(folder) +
                   "\n\n" + MLText("Noch einmal versuchen?");
    } while (FrageJaNein(this, GetAppVersionText(), question));
    if (inhalt == wiThisApp) return;

    const auto keep = qScopeGuard([&] { cfg.PreservesStoredLastWK = true; });
    cfg.LastWKVerz.clear();
    TidyAndTestWKOfApp({}, "QV", true); // removes the folder from the settings
    if (!IsNetzwerkLaufwerk(folder) && folder != cfg.LastWKVerzRemote) return;
    ShowFehler(this, "Der zuletzt benutzte Netzwerk-Ordner wurde nicht gefunden.\\\\nEs wird auf "
                     "den lokalen Betrieb zurueckgesetzt.");
    if (!cfg.LastDatenVerzLokal.isEmpty()) cfg.aktDatenVerz = cfg.LastDatenVerzLokal;
    if (!TidyAndTestWKOfApp(cfg.LastWKVerzLokal, "QV", true)) return;
    cfg.LastWKVerz = cfg.LastWKVerzLokal;
    Guarded([this] { OpenWK(); });
}

// Called when the event loop runs.
void TWKMainForm::FinishStartup() {
    if (splash_) splash_->Finish();
    if (programEnds_) {
        OnEnd();
        return;
    }
    Creating = false;
    Guarded([this] {
        Fenster->show();
        if (splash_) splash_->raise();
        activateWindow();
        LoadFensterListe();
    });
    lbl_Init->hide();
    mnHauptMenue->setEnabled(true);
    SetMenuState();
}

// --- End ---

// Returns whether a command is still running, for example one that waits for a message box.
bool TWKMainForm::IsBusy() const {
    const auto windows = QApplication::topLevelWidgets();
    return QGuiApplication::overrideCursor() || QApplication::activeModalWidget() ||
           std::any_of(windows.begin(), windows.end(), [](QWidget* window) {
               return window->isVisible() && dynamic_cast<TWartebox*>(window);
           });
}

void TWKMainForm::FormCloseQuery(bool& canClose) {
    if (closeGranted_) return;
    canClose = !Creating && !isAsking_ && !IsBusy();
    if (!canClose) SystemBeep(Beep::Warning);
    canClose = canClose && ConfirmCloseForms();
    closeGranted_ = canClose;
}

// Closes no window yet, because another program may still refuse the shutdown.
void TWKMainForm::HandleShutdownRequest(QSessionManager& session) {
    bool canClose = session.allowsErrorInteraction();
    if (QWidget* const dialog = QApplication::activeModalWidget()) {
        dialog->raise();
        dialog->activateWindow();
    }
    if (canClose && !Guarded([&] { FormCloseQuery(canClose); })) canClose = false;
    if (!canClose) {
        session.cancel();
        return;
    }
    session.release();
    awaitsShutdown_ = true;
    PostCallAfter(this, EndOfSession, [this] { HandleShutdownCancelled(); });
}

void TWKMainForm::HandleShutdownCancelled() {
    if (!std::exchange(awaitsShutdown_, false)) return;
    closeGranted_ = false;
    ResetCloseConfirmations();
}

// When the system shuts down, Qt would close the windows in any order, so this closes them first.
bool TWKMainForm::EventFilter(QObject* watched, QEvent* e) {
    if (e->type() == QEvent::Quit && watched == qApp) {
        awaitsShutdown_ = false;
        e->setAccepted(Close());
        return true;
    }
    // Brings a new window to the front again if a double-click on the menu has raised the main
    // window.
    if (e->type() == QEvent::MouseButtonPress && watched->isWidgetType()) justOpened_.clear();
    if (e->type() == QEvent::MouseButtonDblClick && watched == this && justOpened_) {
        Fenster->BringToFront(justOpened_);
    }
    if (awaitsShutdown_ && e->spontaneous() &&
        (e->type() == QEvent::KeyPress || e->type() == QEvent::MouseButtonPress ||
         e->type() == QEvent::Close)) {
        HandleShutdownCancelled();
    }
    return TZNTitleForm::EventFilter(watched, e);
}

// Saves the list of open windows before they close, and the settings last, when nothing changes
// them any more.
void TWKMainForm::FormClose(TCloseAction& action) {
    RunQuietly(this, [this] { Fenster->SaveWindowList(AppCfg().GetIniDateiName()); });
    if (!CloseAllForms()) {
        closeGranted_ = false;
        action = caNone;
        return;
    }
    RunQuietly(this, [this] {
        WriteFormPlacement(Fenster, AppCfg().GetIniDateiName());
        WriteFormPlacement(this, AppCfg().GetIniDateiName());
        SaveSplashPos(this);
    });
    RunQuietly(this, [] { DoneDBEngine(); });
    RunQuietly(this, [] {
        IniFile ini(AppCfg().GetIniDateiName());
        ini.WriteString("General", BuildDateKey, GetBuildDate().toString(Qt::ISODate));
        ini.Save();
    });
    RunQuietly(this, [] { AppCfg().WriteAppCfg(); });
    OnEnd();
}
