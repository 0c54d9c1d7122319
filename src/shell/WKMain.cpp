#include "shell/WKMain.h"

#include "data/competition/QVWKDaten.h"
#include "data/competition/WKNames.h"
#include "framework/basics/AllgemeinFiles.h"
#include "framework/config/FormPlacement.h"
#include "framework/config/ProgTexts.h"
#include "framework/config/QVAppCfg.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/dialogs/ZNNetzwerkFehlerDlg.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/work/ChosenAgain.h"
#include "framework/work/WindowRegistry.h"
#include "platform/files/Files.h"
#include "platform/files/SilentFolder.h"
#include "platform/system/Memory.h"
#include "shell/WKMainFenster.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/KarteiSession.h"

namespace {

constexpr int WindowIsGone = 1000;  // ms after closing, when the window has been destroyed
constexpr int MenuDistance = 4;     // between the menu and windows below it
constexpr int Cascade = 26;         // pixels between the title bars of overlapping windows
constexpr double LeastShown = 0.8;  // part of a window's size that must fit on the screen
constexpr double LeastWidth = 0.96; // part of a window's width that its table needs

} // namespace

TWKMainForm::~TWKMainForm() = default;

// --- Opening windows ---

int TWKMainForm::OpenModalDlg(const QString& windowClass, const TZNGraphicButton* item,
                              bool needAllClosed) {
    if (needAllClosed && !AskAllFormsClosed()) return mrNone;
    const TFormPtr dialog(CreateRegisteredWindow(windowClass, this));
    CopyFormIcon(item, dialog.get());
    return dialog->ShowModal();
}

bool TWKMainForm::OpenImportDlg(const QString& windowClass, const TZNGraphicButton* item,
                                int code) {
    if (!AskAllFormsClosed()) return false;
    const QString number = QString::number(code).rightJustified(9, '0');
    {
        const TFormPtr dialog(CreateRegisteredWindow(
            windowClass, this, {.IniDateiName = GetReportIniDateiName(number)}));
        CopyFormIcon(item, dialog.get());
        if (dialog->ShowModal() != mrOk) return false;
    }
    AfterDlgReport(code);
    return true;
}

bool TWKMainForm::OpenWorkForm(const QString& windowClass, TZNMenuItem* item, TFensterArt art,
                               bool reusesOpenForm) {
    CheckWKVerzLost();
    CloseMenusOfInactiveWindows();
    if (reusesOpenForm && ActivateOpenForm(windowClass)) return false;
    const TKarteiSession::TKeptTables tables(GetDefaultSession());
    const QPointer<QWidget> form = CreateRegisteredWindow(windowClass, this);
    Fenster->AddForm(item, form, art);
    ShowNewForm(form, item);
    SaveOpenWindows();
    return true;
}

bool TWKMainForm::OpenReportForm(const QString& windowClass, TZNMenuItem* item, int reportCode) {
    CheckWKVerzLost();
    CloseMenusOfInactiveWindows();
    const TKarteiSession::TKeptTables tables(GetDefaultSession());
    const QPointer<QWidget> form =
        CreateRegisteredWindow(windowClass, this, {.ReportCode = reportCode});
    Fenster->AddForm(item, form, faReport);
    ShowNewForm(form, item);
    return true;
}

bool TWKMainForm::OpenSendMailsForm(const QString& windowClass, QWidget* report,
                                    bool isClubReport) {
    CheckWKVerzLost();
    CloseMenusOfActiveWindow();
    TZNForm* const form = CreateRegisteredWindow(windowClass, this);
    if (auto* mails = dynamic_cast<IMailForm*>(form); mails && report) {
        mails->SetQuellReport(report->windowTitle(), report, isClubReport);
    }
    ShowNewForm(form, nullptr);
    return true;
}

// Moves a window below the main window if there is enough space, or else below the menu bar.
void TWKMainForm::FitBelowMenu(QWidget* form) const {
    const QRect screenArea = screen()->availableGeometry();
    const auto roomFrom = [&](int top) {
        QRect below = screenArea;
        below.setTopLeft(
            {std::max(x(), screenArea.left()), std::min(top + MenuDistance, screenArea.bottom())});
        return below;
    };
    QRect area = roomFrom(frameGeometry().bottom());
    if (area.height() < LeastShown * form->height()) {
        area = roomFrom(mnHauptMenue->mapToGlobal(QPoint(0, mnHauptMenue->height())).y());
    }
    const int left = area.left();
    if (area.width() < LeastWidth * form->width()) area.setLeft(screenArea.left());
    const QSize size = form->size().boundedTo(area.size());
    form->resize(size);
    form->move(std::min(left, screenArea.right() + 1 - size.width()), area.top());
}

// Moves a window aside if it would hide another one at the same position. At the edge of the screen
// it is also made smaller, if possible.
void TWKMainForm::CascadeForm(QWidget* form) const {
    const auto isTaken = [&](QPoint corner) {
        return std::ranges::any_of(forms_, [&](const QPointer<QWidget>& other) {
            return other && other != form && other->isVisible() &&
                   (other->pos() - corner).manhattanLength() < Cascade;
        });
    };
    const QScreen* const screen = QGuiApplication::screenAt(form->pos());
    const QRect screenArea = (screen ? screen : this->screen())->availableGeometry();
    const QRect original(form->pos(), form->size());
    QRect place = original;
    for (int step = Cascade; isTaken(place.topLeft()); step += Cascade) {
        place = original.translated(step, step) & screenArea;
        if (place.width() < LeastShown * original.width()) return;
        if (place.height() < LeastShown * original.height()) return;
    }
    if (place != original) MoveFormWithoutSaving(form, place);
}

void TWKMainForm::ShowNewForm(QWidget* form, const TZNGraphicButton* item) {
    const QPointer<QWidget> opened = form; // null if the window closes while events are processed
    forms_.emplace_back(form);
    CopyFormIcon(item, form);
    // A window without a stored position opens below the menu.
    if (form->x() < 1 && form->y() < 1) FitBelowMenu(form);
    CascadeForm(form);
    form->winId();
    // With a transient parent, the window would stay above the open menus.
    form->windowHandle()->setTransientParent(nullptr);
    // Raises the other windows above the main window, which the click on the menu has raised.
    for (const auto& other : FindOpenForms()) {
        if (other != form && other->isVisible()) other->raise();
    }
    form->show();
    justOpened_ = form;
    QCoreApplication::processEvents(QEventLoop::ExcludeUserInputEvents);
    SendMsg(opened, TAfterVisibleMsg());
}

// --- Open windows ---

std::vector<QPointer<QWidget>> TWKMainForm::FindOpenForms(const QString& windowClass) const {
    std::vector<QPointer<QWidget>> forms;
    for (const auto& form : forms_) {
        if (!form) continue;
        if (windowClass.isEmpty() || IsWindowOfClass(form, windowClass)) forms.push_back(form);
    }
    return forms;
}

bool TWKMainForm::ActivateOpenForm(const QString& windowClass) {
    const auto forms = FindOpenForms(windowClass);
    if (forms.empty()) return false;
    Fenster->BringToFront(forms.front());
    SendMsg(forms.front(), TChosenAgainMsg());
    return true;
}

void TWKMainForm::CloseFormOfClass(const QString& windowClass) {
    const auto forms = FindOpenForms(windowClass);
    if (!forms.empty()) forms.front()->close();
}

bool TWKMainForm::CloseAllForms() {
    auto forms = FindOpenForms();
    std::reverse(forms.begin(), forms.end());
    for (const auto& form : forms) {
        if (form) form->close();
        ProcessMessages();
    }
    return FindOpenForms().empty();
}

bool TWKMainForm::AskAllFormsClosed() {
    if (FindOpenForms().empty()) return true;
    return FrageIstOK(this, "Hinweis",
                      "Um diese Funktion ausfuehren zu koennen, muessen alle Fenster geschlossen "
                      "werden. OK schliesst sie.") &&
           CloseAllForms();
}

// Asks all windows before any of them closes. If one refuses, all stay open.
bool TWKMainForm::ConfirmCloseForms() {
    const QScopedValueRollback asking(isAsking_, true);
    auto forms = FindOpenForms();
    std::reverse(forms.begin(), forms.end());
    const auto agrees = [this](const QPointer<QWidget>& form) {
        if (form && form->isVisible()) form->raise();
        ProcessMessages();
        auto* window = dynamic_cast<IFensterForm*>(form.data());
        if (!window || window->ConfirmClose()) return true;
        if (form) Fenster->BringToFront(form);
        return false;
    };
    if (std::all_of(forms.begin(), forms.end(), agrees)) return true;
    ResetCloseConfirmations();
    return false;
}

void TWKMainForm::ResetCloseConfirmations() {
    for (const auto& form : FindOpenForms()) {
        if (auto* window = dynamic_cast<IFensterForm*>(form.data()))
            window->ResetCloseConfirmation();
    }
}

void TWKMainForm::ChangeFensterItemStatus(QWidget* form, TFensterArt, bool minimized) {
    Fenster->SetMinimizedMark(form, minimized);
}

void TWKMainForm::ChangeFensterItemCaption(QWidget* form, TFensterArt, const QString& caption) {
    Fenster->SetCaption(form, caption);
}

void TWKMainForm::RemoveFensterFromItems(QWidget* form, TFensterArt) {
    std::erase_if(forms_, [=](const QPointer<QWidget>& f) { return !f || f == form; });
    Fenster->RemoveForm(form);
    SaveOpenWindows();
    // If the closing window was active, activates another one. Otherwise the system would activate
    // the main window, and a second Alt+F4 would end the program.
    const auto next = std::find_if(forms_.rbegin(), forms_.rend(), [](const auto& f) {
        return f->isVisible() && !f->isMinimized();
    });
    if (form->isActiveWindow() && next != forms_.rend()) Fenster->BringToFront(*next);
    PostCallAfter(this, WindowIsGone, ReturnFreeMemory);
}

// Called whenever a window opens or closes, so that the list of open windows survives a crash. Does
// nothing while the program closes or reopens all windows, since the list is incomplete then.
void TWKMainForm::SaveOpenWindows() const {
    if (closeGranted_ || isReopening_) return;
    RunQuietly(this, [this] { Fenster->SaveWindowList(AppCfg().GetIniDateiName()); });
}

void TWKMainForm::LoadFensterListe() {
    const auto recent = Fenster->LoadWindowList(
        AppCfg().GetIniDateiName(), [this](const QString& name) { return MenuItem(name); });
    Fenster->EnableFavoriten(IsWKOpen());
    if (!IsWKOpen()) return;
    const QScopedValueRollback reopening(isReopening_, true);
    for (const auto& item : recent) {
        Guarded([&] {
            if (item) item->Click();
        });
    }
}

// --- Messages ---

void TWKMainForm::CloseMenusOfActiveWindow() {
    if (Creating) return;
    HideSubMenus(this);
    QWidget* const active = QApplication::activeWindow();
    if (active != this && active != Fenster) SendMsg(active, TCloseSubMenusMsg());
}

// Skips the active window: the click that has activated it may have opened a menu.
void TWKMainForm::CloseMenusOfInactiveWindows() {
    if (Creating) return;
    HideSubMenus(this);
    const QWidget* const active = QApplication::activeWindow();
    for (const auto& form : FindOpenForms()) {
        if (form != active) SendMsg(form, TCloseSubMenusMsg());
    }
}

void TWKMainForm::HandleMessage(TZNMessage& message) {
    if (auto* menus = message.As<TCloseSubMenusMsg>()) {
        menus->OfInactiveWindows ? CloseMenusOfInactiveWindows() : CloseMenusOfActiveWindow();
    } else if (auto* report = message.As<TOpenReportMsg>()) {
        if (AfterDlgReport(report->Code)) return;
        ShowNochNichtImplementiert(MLText("Bericht") + ": " + QString::number(report->Code), false);
    } else if (auto* mails = message.As<TSendMailsMsg>()) {
        if (SendMailsReport(mails->Code, mails->Report)) return;
        ShowNochNichtImplementiert(
            MLText("EMails verschicken") + ": " + QString::number(mails->Code), false);
    } else {
        TZNTitleForm::HandleMessage(message);
    }
}

void TWKMainForm::ChangeEvent(QEvent* e) {
    TZNTitleForm::ChangeEvent(e);
    if (e->type() != QEvent::WindowStateChange) return;
    if (isMinimized()) {
        // The list of windows comes first, so that it isn't in front when all are shown again.
        auto forms = FindOpenForms();
        forms.insert(forms.begin(), Fenster);
        for (const auto& form : forms) {
            if (!form || !form->isVisible()) continue;
            form->hide();
            hiddenForms_.push_back(form);
        }
        return;
    }
    for (const auto& form : std::exchange(hiddenForms_, {})) {
        if (form) form->show();
    }
}

void TWKMainForm::FormActivate() {
    TZNTitleForm::FormActivate();
    if (!Creating && !Fenster->isVisible()) Fenster->show();
}

void TWKMainForm::FormDeactivate() {
    HideSubMenus(this);
    TZNTitleForm::FormDeactivate();
}

// --- The open competition ---

bool TWKMainForm::IsWKOpen() const {
    return AktWK();
}

void TWKMainForm::SetMainCaption() {
    const TQVWKDaten* const wk = AktWK();
    const QString title = MLText(QCoreApplication::applicationName());
    setWindowTitle(wk ? BezWithUnusualFolder(wk->Bez, wk->aktWKVerz) + "  -  " + title
                      : title + "  " + MLText("- kein Wettkampf ausgewaehlt -"));

    for (QWidget* field : wkFields_) field->setVisible(wk);
    const QString chips =
        wk && wk->ChipSystem == TChipSystem::SportIdent ? "cs_SPORTIdent" : "cs_Daze";
    stf_ChipSystem->SetCaption(wk ? MLText(chips) : QString());
    stf_WKVerz->setText(wk ? ToSystemPath(wk->aktWKVerz) : QString());
    stf_WKVerz->setToolTip(stf_WKVerz->text());
    stf_CopyRight->SetCaption(GetAppVersionText() + ' ' + ProgramName());
    stf_AppDatum->SetCaption(MLText("Version") + GetBuildDate().toString(" d.M.yyyy"));

    const bool remote = wk ? wk->IsRemote() : IsNetzwerkLaufwerk(AppCfg().aktDatenVerz);
    stf_IsRemote->setText(MLText(remote ? "Netzwerk" : "Lokal"));
    QPalette colors;
    colors.setColor(QPalette::WindowText, remote ? QColor(0x80, 0, 0x80) : QColor(0, 0x80, 0));
    stf_IsRemote->setPalette(colors);
    QFont font = stf_IsRemote->font();
    font.setBold(remote);
    stf_IsRemote->setFont(font);
}

// Adds up the menus' widths, since the menu bar only knows its own when it is visible.
int TWKMainForm::NeededMenuWidth() const {
    int width = 20;
    for (int i = 0; i < mnHauptMenue->Items->count(); ++i) {
        width += mnHauptMenue->Items->itemAt(i)->widget()->sizeHint().width();
    }
    return width;
}

void TWKMainForm::ShowMenuPictures(bool show) {
    for (int i = 0; i < mnHauptMenue->Items->count(); ++i) {
        auto* item = static_cast<TZNMenuItem*>(mnHauptMenue->Items->itemAt(i)->widget());
        item->SetImage(show ? &ImageModul().imlMenuMain : nullptr, item->ImageIndex());
    }
}

void TWKMainForm::ShowMenuPicturesIfRoom() {
    ShowMenuPictures(true);
    if (NeededMenuWidth() > width()) ShowMenuPictures(false);
}

void TWKMainForm::ResizeEvent(QResizeEvent* e) {
    TZNTitleForm::ResizeEvent(e);
    ShowMenuPicturesIfRoom();
}

bool TWKMainForm::FormKeyDown(QKeyEvent* e) {
    return menuKeys_->HandleKey(*e) || TZNTitleForm::FormKeyDown(e);
}

void TWKMainForm::ApplyLanguage() {
    translator_->SetOverridesFile(GetMLTranslatorIniName());
    translator_->SetLanguage(AppCfg().Sprache);
    ShowMenuPictures(true);
    const int maxWidth = screen()->availableGeometry().right() + 1 - x();
    if (!isMaximized()) resize(std::max(width(), std::min(NeededMenuWidth(), maxWidth)), height());
    ShowMenuPicturesIfRoom();
    Fenster->Translate();
    SetMainCaption();
    SetMenuState();
}

// Shows errors that another PC or the network has caused. Returns false for all other errors.
static bool ShowIfExternalError(std::exception_ptr error) {
    try {
        std::rethrow_exception(error);
    } catch (const EKarteiEngineError& engineError) {
        if (!IsLockConflictOrOutage(engineError)) return false;
        ShowKarteiError(nullptr, engineError, {});
        return true;
    } catch (const ESilentFolder&) {
        ShowFehler(nullptr, ErrorText(error));
        return true;
    } catch (...) {
        return false;
    }
}

void ShowUnhandledError(std::exception_ptr error) {
    if (ShowIfExternalError(error)) return;
    SystemBeep(Beep::Error);
    ShowMeldung(nullptr, MainForm() ? MainForm()->windowTitle() : GetAppVersionText(),
                MLText("Interner Fehler") + ":\n" + ErrorText(error));
    if (MainForm()) CheckWKVerzLost();
}
