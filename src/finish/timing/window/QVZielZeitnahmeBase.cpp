// The window's opening and closing, settings, status line and emergency mode.
#include "finish/timing/window/QVZielZeitnahmeBase.h"

#include "base/Abort.h"
#include "chips/daze/DazeTreiber.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/cards/FormerCards.h"
#include "framework/basics/AllgemeinText.h"
#include "framework/basics/MomentText.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/FormSteps.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/grid/GridLayout.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/work/ConfirmVerluste.h"
#include "platform/files/Files.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"

static constexpr QSize FirstSize{1340, 680};
static constexpr int RetryInterval = 2000; // ms
static constexpr int RefreshInterval = 1000;
static constexpr int BlinkInterval = 750;

TQVZielZeitnahmeBaseForm::TQVZielZeitnahmeBaseForm(QWidget* owner, const char* name)
    : TBaseWorkForm(owner, name),
      IsDaze(AktWK()->ChipSystem == TChipSystem::Daze),
      log_(*AktWK()),
      waiting_(*AktWK()),
      held_(*AktWK()) {
    BuildLogGrid();
    BuildStatusPanel();
    BuildNotfallPanel();
    BuildEntryBar();
    BuildCorrectionButtons();
    BuildStartNrListPanel();
    BuildXtraPanel();
    BuildSettings();
    ConnectLogGrid();
    retryTimer_.setInterval(RetryInterval);
    Connect(&retryTimer_, &QTimer::timeout, this, [this] { StoreAndSendWaiting(true); });
    refreshTimer_.setSingleShot(true);
    Connect(&refreshTimer_, &QTimer::timeout, this, [this] { HandleRefreshTimer(); });
    BlinkTimer.setInterval(BlinkInterval);
    Connect(&BlinkTimer, &QTimer::timeout, this, [this] {
        QPalette colors = lbl_NotfallModus->palette();
        const bool isRed = colors.color(QPalette::WindowText) == Qt::red;
        colors.setColor(QPalette::WindowText, isRed ? Qt::darkGreen : Qt::red);
        lbl_NotfallModus->setPalette(colors);
    });
    resize(FirstSize);
}

TQVZielZeitnahmeBaseForm::~TQVZielZeitnahmeBaseForm() = default;

// --- Opening ---

void TQVZielZeitnahmeBaseForm::InitForm() {
    TBaseWorkForm::InitForm();
    HelpContext = 5220;
    gb_Daze->setVisible(IsDaze);
    SIPanel->setVisible(!IsDaze);
}

void TQVZielZeitnahmeBaseForm::InitStatusLine() {
    auto* const separator = new TZNMenuSeparator;
    WorkStatusLine->InitLayout({stf_Geaendert, sep_Geaendert, stf_Hint, separator, ZnLED, CSLed});
}

// Once the window exists, the log opens its tables by itself.
void TQVZielZeitnahmeBaseForm::OpenTables() {
    if (!Creating) return;
    try {
        log_.Open();
    } catch (const EDatabaseError& error) {
        ShowDatabaseError(this, error, FinishLog::Table);
        Abort();
    }
}

void TQVZielZeitnahmeBaseForm::AfterCreate() {
    TBaseWorkForm::AfterCreate();
    ChipTeilnRpt.emplace(*AktWK());
    fld_ShowBottomSlider->hide(); // the panel opens when a runner has to be chosen
    EndXtraSelection();
    ShowCalcZeitFormat();
    InitChipTreiber();
    InitZnTreiber();
}

void TQVZielZeitnahmeBaseForm::AfterShow() {
    TBaseWorkForm::AfterShow();
    spWorkLeft->SetIsOpen(true);
    gb_CSDevice->ShowDriverBaud();
    gb_CSDevice->SelectRememberedOrFree();
}

void TQVZielZeitnahmeBaseForm::AfterVisible() {
    TBaseWorkForm::AfterVisible();
    gridFont_ = tvFinishLog->font();
    RefreshData();
    if (fld_FontSize->IntValue() != 100) ApplyZoom();
    tvFinishLog->FocusRow(tvFinishLog->RowCount() - 1);
    waiting_.RecoverItemsFromDisk();
    StoreAndSendWaiting(true);
    ConnectDevices(); // also fetches the times that the log lacks
    refreshTimer_.start(RefreshInterval);
    QString former;
    (void)RunUnattended(LockWait, [&] { former = CardsFromEarlierDaysText(*AktWK()); });
    if (!former.isEmpty()) ShowStatus(former + ". " + CardsFromEarlierDaysAdvice());
}

// --- Settings ---

void TQVZielZeitnahmeBaseForm::ReadSettings() {
    TBaseWorkForm::ReadSettings();
    const IniFile ini(FormIniDateiName);
    gb_Server->ReadSettings(ini);
    if (IsDaze) gb_Daze->ReadSettings(ini, objectName());
}

void TQVZielZeitnahmeBaseForm::WriteSettings() {
    TBaseWorkForm::WriteSettings();
    IniFile ini(FormIniDateiName);
    gb_Server->WriteSettings(ini);
    if (IsDaze) gb_Daze->WriteSettings(ini, objectName());
    ini.Save();
}

void TQVZielZeitnahmeBaseForm::ApplyChangedSettings() {
    const int mark = AktWK()->LastTimeBasisVersion();
    if (std::exchange(appliedSettingsMark_, mark) != mark) {
        ChipTeilnRpt.emplace(*AktWK());
        ShowCalcZeitFormat();
        UpdateZeitColumn();
    }
    if (shownSettingsMark_ == mark || IsBusy() || Closing) return;
    PostCall(this, [this] {
        if (!Closing) RefreshData();
    });
}

void TQVZielZeitnahmeBaseForm::ShowCalcZeitFormat() {
    fld_CalcZeitFormat->SetCaption(fld_ZeitFormat->itemText(AktWK()->ChipOptions.WKCalcZeitFormat));
}

// --- Layouts ---

void TQVZielZeitnahmeBaseForm::StoreOrgGridLayout() {
    TBaseWorkForm::StoreOrgGridLayout();
    ::StoreOrgGridLayout(*TeilnAuswGrid, FormIniDateiName);
}

void TQVZielZeitnahmeBaseForm::ReadGridLayout() {
    TBaseWorkForm::ReadGridLayout();
    const IniFile ini(FormIniDateiName);
    LoadViewLayout(*tvTeilnAusw, ini, tvTeilnAusw->Name());
    const auto readSize = [&](TZNSlidePanel* panel, const char* key) {
        if (const int size = ini.ReadInteger(objectName(), key, 0); size > 0) {
            panel->SetOpenedSize(size);
        }
    };
    readSize(spWorkBottom, "SelectHeight");
    readSize(gb_AssignStartNr, "StartNrPanelWidth");
    ShowStartNrPanel(ini.ReadBool(objectName(), "ShowStartNrPanel", true));
}

void TQVZielZeitnahmeBaseForm::SaveGridLayout() {
    TBaseWorkForm::SaveGridLayout();
    IniFile ini(FormIniDateiName);
    WriteViewLayout(*tvTeilnAusw, ini, tvTeilnAusw->Name());
    ini.WriteInteger(objectName(), "SelectHeight", spWorkBottom->OpenedSize());
    ini.WriteInteger(objectName(), "StartNrPanelWidth", gb_AssignStartNr->OpenedSize());
    ini.WriteBool(objectName(), "ShowStartNrPanel", !gb_AssignStartNr->isHidden());
    ini.Save();
}

void TQVZielZeitnahmeBaseForm::RestoreOrgGridLayout() {
    TBaseWorkForm::RestoreOrgGridLayout();
    LoadViewLayout(*tvTeilnAusw, IniFile(FormIniDateiName), tvTeilnAusw->Name() + OrgLayoutSuffix);
}

void TQVZielZeitnahmeBaseForm::OptimizeWorkGrid() {
    TBaseWorkForm::OptimizeWorkGrid();
    tvTeilnAusw->ApplyBestFit();
}

// --- While the window is open ---

// Reads the log even if the settings can't be read, e.g. in the emergency mode.
void TQVZielZeitnahmeBaseForm::RefreshData() {
    if (IsBusy()) return;
    const TWaitCursor wait;
    const TOutcome settings = RunUnattended(LockWait, [] { AktWK()->ReadWKCfg(); });
    appliedSettingsMark_ = -1;
    shownSettingsMark_ = AktWK()->LastTimeBasisVersion();
    ApplyChangedSettings();
    log_.Teams.NameLayout = fld_NameLayout->NameLayout();
    const TOutcome rows = RunUnattended(LockWait, [this] { log_.Reload(); });
    FillFinishLogGrid();
    SetFormCaption();
    if (!rows || !settings) ShowStatus(rows ? settings.Error : rows.Error);
    StoreDeviceItemsIfIdle();
}

void TQVZielZeitnahmeBaseForm::HandleRefreshTimer() {
    if (!ChipTreiber) return; // the window has closed
    if (isLogShown_ && waiting_.IsEmpty()) {
        const bool hadPending = !log_.PendingTimes().empty();
        (void)RunUnattended(LockWait, [this] { log_.RefreshAndApplyPending(); });
        if (hadPending && log_.PendingTimes().empty()) {
            ShowStatus("Alle Zeiten sind jetzt bei den Staffeln eingetragen.");
        }
    }
    ShowTimeForNextStartNr();
    CheckClock();
    refreshTimer_.start(RefreshInterval);
}

void TQVZielZeitnahmeBaseForm::SetGeaendert(bool geaendert) {
    if (geaendert == Geaendert()) return;
    edited_ = geaendert ? tvFinishLog->FocusedRecord() : TGridRecord::None;
    editedRow_.reset();
    if (const TLogRow* const row = LogRowOf(edited_)) editedRow_ = *row;
    TBaseWorkForm::SetGeaendert(geaendert);
    if (waiting_.IsEmpty()) WriteHint({});
    EnableControls();
    if (!geaendert) PostMsg<TChipReadMsg>(this);
}

void TQVZielZeitnahmeBaseForm::EnableOwnControls() {
    mp_Zeitnahme->setEnabled(!Geaendert());
    btn_StartNotfallModus->setEnabled(!Geaendert() && !log_.IsNotfallModus());
    fld_ShowAssignStartNr->setEnabled(fld_AssignStartnr->count() == 0);
    btn_CloseAssignStartNr->setEnabled(fld_AssignStartnr->count() == 0);
    ZnLED->setVisible(ZeitnahmeTreiber != nullptr);
}

void TQVZielZeitnahmeBaseForm::SetFormCaption() {
    const QString device = ChipTreiber ? ChipTreiber->aktDeviceName : QString();
    setWindowTitle(device.isEmpty() ? FormCaption : FormCaption + " - " + device);
    FormTitleText->setText(windowTitle());
    ChangeFensterCaption();
}

void TQVZielZeitnahmeBaseForm::HandleMessage(TZNMessage& message) {
    TBaseWorkForm::HandleMessage(message);
    if (!ChipTreiber) return; // the window has closed
    if (message.As<TChipReadMsg>()) StoreDeviceItemsIfIdle();
    if (message.As<TChipErrorMsg>()) HandleChipTreiberError();
}

void TQVZielZeitnahmeBaseForm::ShowStatus(const QString& text) {
    if (!Geaendert()) stf_Geaendert->SetCaption(text.isEmpty() ? QString() : GetTimeText());
    WriteHint(text);
}

void TQVZielZeitnahmeBaseForm::ShowStatus(TStartNrListe::TEntry runner, const QString& text) {
    ShowStatus(QString("%1 - %2: ").arg(runner.StartNr).arg(LegText(runner.LNr)) + MLText(text));
}

QString TQVZielZeitnahmeBaseForm::ZeitText(int zeit) const {
    return TWKZeit()
        .Init(zeit, fld_ZeitFormat->WKZeitFormat(), AktWK()->NullZeit, fld_ZeitAbs->WKZeitAbs())
        .RptText();
}

void TQVZielZeitnahmeBaseForm::ShowLastTime(int zeit) {
    ShowStatus({});
    stf_Hint->SetCaption(MLText("Letzte aufgezeichnete Zeit:") + ' ' + ZeitText(zeit));
    stf_Hint->updateGeometry();
}

// --- The emergency mode ---

void TQVZielZeitnahmeBaseForm::StartNotfallModus() {
    ForgetFollowedStation();         // the emergency log can't show which punches were missed
    gb_Server->ClearStateHandlers(); // they belong to rows of the other log
    sentRecords_.clear();
    try {
        log_.StartNotfallModus();
    } catch (const EDatabaseError& error) {
        return ShowDatabaseError(this, error, FinishLog::Table);
    }
    tvFinishLog->ClearRecords();
    records_.clear();
    unnumberedTimes_.clear();
    FillFinishLogGrid();
    fld_NotfallLogDateiName->setText(ToSystemPath(log_.FileName()));
    NotfallPanel->show();
    const QString hint =
        MLText("Zum Beenden des Notfall-Modus muss das Fenster geschlossen werden.");
    gb_NotfallModus->setToolTip(hint);
    lbl_NotfallInfo->setToolTip(hint);
    BlinkTimer.start();
    fld_StartNr->setFocus();
    EnableControls();

    // Stores nothing until the user has decided about times of former competitions: a new punch
    // could be paired with one of them.
    const auto refresh = qScopeGuard([this] { Guarded([this] { RefreshData(); }); });
    const QScopedValueRollback holds(isLogShown_, false);
    log_.Reload();
    const TFinishLog::TOtherRacesSummary former = log_.OtherRacesSummary();
    if (former.Count > 0 &&
        FrageNein(this, "Notfall-Modus Logdatei",
                  MLText("In der Notfall-Logdatei sind noch Zeiten von frueheren Wettkaempfen "
                         "gespeichert.\\\\nSollen diese geloescht werden?") +
                      QString("\n\n%1: %2 - %3")
                          .arg(former.Count)
                          .arg(MomentText(former.First), MomentText(former.Last)))) {
        const TWaitCursor wait;
        log_.DeleteTimesOfOtherRaces();
    }
}

// --- Closing ---

void TQVZielZeitnahmeBaseForm::CloseQuery(bool& canClose) {
    ProcessDeviceItems();
    AssignAndReleaseHeldItems();
    StoreAndSendWaiting();
    QStringList typed;
    if (!fld_StartNr->IsNull()) typed += MLText("Startnummer") + ' ' + fld_StartNr->text();
    if (!fld_Manuellzeit->text().isEmpty()) {
        typed += MLText("Zeit") + ' ' + fld_Manuellzeit->text();
    }
    QString question =
        VerlusteQuestionText("Wollen Sie wirklich die Zeitnahme beenden?", typed.join(", "));
    if (!waiting_.IsEmpty()) {
        question = MLText(waiting_.AreAllOnDisk()
                              ? "Noch nicht gespeichert, kommt mit der naechsten Zeitnahme wieder:"
                              : "Noch nicht gespeichert und danach verloren:") +
                   '\n' + MLText("Zeiten") + QString(": %1\n").arg(waiting_.TimeCount()) +
                   MLText("Stempels") + QString(": %1\n\n").arg(waiting_.PunchCount()) + question;
    }
    if (const int unsent = gb_Server->UnsentCount(); unsent > 0) {
        question.prepend(MLText("Nicht gesendet") + QString(": %1\n\n").arg(unsent));
    }
    SystemBeep(Beep::Warning);
    canClose = FrageNein(this, windowTitle(), question);
    if (canClose) TBaseWorkForm::CloseQuery(canClose);
}

void TQVZielZeitnahmeBaseForm::BeforeClose() {
    RunQuietly(this, [this] { StopDevices(); });
    OfferDeviceToOtherWindows();
    ProcessDeviceItems(); // what came while the question was open
    AssignAndReleaseHeldItems();
    StoreAndSendWaiting();
    gb_CSDevice->ApplyChosenBaud();
    ChipTreiber->WriteToIni();
    TBaseWorkForm::BeforeClose();
}

// Frees what uses the competition, which may be closed before the window is deleted.
void TQVZielZeitnahmeBaseForm::FreeObjects() {
    retryTimer_.stop();
    refreshTimer_.stop();
    disconnect(focusWatch_);
    isLogShown_ = false;
    gb_Server->Disconnect();
    gb_CSDevice->SetTreiber(nullptr);
    ChipTreiber.reset();
    ZeitnahmeTreiber.reset();
    log_.Close();
    TBaseWorkForm::FreeObjects();
}
