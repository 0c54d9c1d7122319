// How the program starts and ends.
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
constexpr int Margin = 10; // to the edges of the screen and between the two windows
constexpr int EndOfSession = 60'000; // ms after all have agreed; else another program has refused

constexpr char BuildDateKey[] = "BuildDate"; // of the program that ran last

} // namespace

// --- Start ---

void TWKMainForm::Construct() {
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

    InitDBEngine(); // without it the program can't go on
    show();
    if (splash_) splash_->raise();
    ProcessMessages();
    Guarded([this] { RunStartup(); });
    PostCall(this, [this] { FinishStartup(); });
}

// Both stand beside each other in the upper left corner of the screen that the program was last on.
// Of the stored places only the widths count.
void TWKMainForm::PositionMainForms() {
    const QString iniFileName = AppCfg().GetIniDateiName();
    const QScreen* const screen = splash_ ? splash_->screen() : QGuiApplication::primaryScreen();
    const QRect room = screen->availableGeometry() - QMargins(Margin, Margin, Margin, Margin);
    ShowMenuPictures(true);
    resize(std::max(OrgWidth, MenuWidth()), OrgHeight);
    ReadFormPlacement(this, iniFileName);
    ReadFormPlacement(Fenster, iniFileName);

    // On a small screen the list gives way first.
    const int both = room.width() - Margin;
    Fenster->resize(Fenster->size()
                        .boundedTo({both - width(), room.height()})
                        .expandedTo(Fenster->minimumSize()));
    resize(QSize(width(), OrgHeight).boundedTo({both - Fenster->width(), room.height()}));
    Fenster->move(room.topLeft());
    move(room.topLeft() + QPoint(Fenster->width() + Margin, 0));
}

void TWKMainForm::RunStartup() {
    CheckHelpFile();
    const bool isFirstStart = !AppCfg().VerzRegKeyFound;
    if (isFirstStart) {
        const TWaitCursor usual(false);
        Guarded([this] { ChangeLanguage(*this); });
        if (const QString verz = MissingSettingsVerz(); !verz.isEmpty()) {
            ShowFehler(this, MLText("Der Ordner mit den Programm-Einstellungen wurde nicht "
                                    "gefunden:") +
                                 '\n' + ToSystemPath(verz) + "\n\n" +
                                 MLText("Schliessen Sie sein Laufwerk an, oder waehlen Sie jetzt "
                                        "einen anderen Ordner."));
        }
        Guarded([this] { ChangeSettingsPath(*this); });
    } else if (!CheckWriteAccess()) {
        programEnds_ = true;
        return;
    }
    CheckNetworkFileSettings();
    Guarded([this] {
        if (IsNewBuild()) CopyDemoWettkaempfe();
    });
    OpenLastWK();
    Guarded([] { RemoveObsoleteLogVerz(AppCfg().LastWKVerz); });
    SetMainCaption();
    SetMenuState();
    Guarded([] { AppCfg().WriteAppCfg(); });
}

void TWKMainForm::CheckHelpFile() {
    if (AppCfg().AssignHelpFile() || QFileInfo::exists(AppCfg().HelpFile)) return;
    ShowHelpFileMissing(this);
}

bool TWKMainForm::CheckWriteAccess() {
    const QString failed = AppCfg().FindUnwritableSettings();
    if (failed.isEmpty()) return true;
    SystemBeep();
    ShowFehler(this, MLText("Unzureichende Zugriffsrechte auf Programmeinstellungen") + ": \n" +
                         ToSystemPath(failed));
    ShowMeldung(this, GetAppVersionText(), "Programm wird abgebrochen");
    return false;
}

bool TWKMainForm::IsNewBuild() const {
    const IniFile ini(AppCfg().GetIniDateiName());
    const QString last = ini.ReadString("General", BuildDateKey);
    return !last.isEmpty() && last != GetBuildDate().toString(Qt::ISODate);
}

// An outage can look like anything, and can begin in the middle. What is wrong with a damaged
// competition, or with one of another version, is told when it is opened.
void TWKMainForm::OpenLastWK() {
    TQVAppCfg& cfg = AppCfg();
    const QString folder = cfg.LastWKVerz;
    if (folder.isEmpty()) return;
    TWKContent inhalt;
    QString question;
    do {
        inhalt = InspectWKFolder(folder, "QV", true);
        if (inhalt == wiThisApp || inhalt == wiUnreadable) {
            cfg.LastWKVerz = folder;
            Guarded([this] { OpenWK(); });
            if (!WKVerzToRepair().isEmpty()) return; // it is open, or damaged
            inhalt = InspectWKFolder(folder, "QV", true);
        }
        // People may have mended the network before they closed the message.
        const QString notFound = MLText("Zuletzt bearbeiteter Wettkampf wurde nicht gefunden");
        question = (inhalt == wiThisApp ? QString() : notFound + ":\n") + ToSystemPath(folder) +
                   "\n\n" + MLText("Noch einmal versuchen?");
    } while (FrageJaNein(this, GetAppVersionText(), question));
    if (inhalt == wiThisApp) return;

    const auto keep = qScopeGuard([&] { cfg.PreservesStoredLastWK = true; });
    cfg.LastWKVerz.clear();
    IsWKOfApp({}, "QV", true); // forgets the folder
    if (!IsNetzwerkLaufwerk(folder) && folder != cfg.LastWKVerzRemote) return;
    ShowFehler(this, "Der zuletzt benutzte Netzwerk-Ordner wurde nicht gefunden.\\\\nEs wird auf "
                     "den lokalen Betrieb zurueckgesetzt.");
    if (!cfg.LastDatenVerzLokal.isEmpty()) cfg.aktDatenVerz = cfg.LastDatenVerzLokal;
    if (!IsWKOfApp(cfg.LastWKVerzLokal, "QV", true)) return;
    cfg.LastWKVerz = cfg.LastWKVerzLokal;
    Guarded([this] { OpenWK(); });
}

// The program is ready: the event loop runs.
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

// Something still runs and needs its windows and tables, though it lets events through.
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

// The PC is being shut down. Another program may still refuse, so nothing closes yet.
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
    PostCallAfter(this, EndOfSession, [this] { EndShutdownWait(); });
}

void TWKMainForm::EndShutdownWait() {
    if (!std::exchange(awaitsShutdown_, false)) return;
    closeGranted_ = false;
    ResetCloseConfirmations();
}

// An agreed shutdown ends with Quit, for which Qt would close the windows in any order. What people
// do before it is worth another question.
bool TWKMainForm::EventFilter(QObject* watched, QEvent* e) {
    if (e->type() == QEvent::Quit && watched == qApp) {
        awaitsShutdown_ = false;
        e->setAccepted(Close());
        return true;
    }
    // While a window opens, a second click on its menu item raises the main window above it.
    if (e->type() == QEvent::MouseButtonPress && watched->isWidgetType()) justOpened_.clear();
    if (e->type() == QEvent::MouseButtonDblClick && watched == this && justOpened_) {
        Fenster->BringToFront(justOpened_);
    }
    if (awaitsShutdown_ && e->spontaneous() &&
        (e->type() == QEvent::KeyPress || e->type() == QEvent::MouseButtonPress ||
         e->type() == QEvent::Close)) {
        EndShutdownWait();
    }
    return TZNTitleForm::EventFilter(watched, e);
}

// The order matters: the lists name the windows that are open, the engine needs them closed, and
// the settings are written when nobody changes them any more.
void TWKMainForm::FormClose(TCloseAction& action) {
    RunQuietly(this, [this] { Fenster->Save(AppCfg().GetIniDateiName()); });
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
