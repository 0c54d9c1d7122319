/*
 * Runs the punch update from a window, once or at intervals, and logs a line for each run.
 * RunUpdate determines the first readout time and starts stepTimer_. RunNextStep then does one
 * step per timer event, so the window can handle other events in between. EndRun cleans up and, in
 * automatic mode, starts UpdateTimer for the next run. A successful run passes on its seen cards
 * and its last readout time; after a failed one, both keep their old values, so the next run
 * covers that period again.
 */
#include "online/update/QVSpPunchUpdate.h"

#include "framework/basics/AllgemeinText.h"
#include "framework/controls/AddControls.h"
#include "platform/files/IniFile.h"
#include "platform/system/System.h"
#include "reports/window/WithoutLabels.h"

namespace {

using namespace std::chrono_literals;

constexpr auto StepLockWait = 1s; // a step that fails ends the run
constexpr auto ClockInterval = 1s;
constexpr int UsualInterval = 30 * Zeit::Minute;
constexpr int ClockDifference = 2 * Zeit::Stunde; // maximum, between the PCs that read cards
constexpr int BarMargin = 6;
const QString Section = "Update";

QString ClockText(QTime time) {
    return time.toString("H:mm:ss");
}

} // namespace

TQVSpPunchUpdateForm::TQVSpPunchUpdateForm(QWidget* owner)
    : TLogForm(owner, "QVSpPunchUpdateForm",
               {.Title = "Online-Stempel Abgleich", .ReportId = 6060001, .Help = 6060}) {
    HideLabels(*this);
    fld_UpdateChipsZeitVon =
        AddLabeled<TZNWKZeitEdit>(TopPanel, "fld_UpdateChipsZeitVon", "Chips ab",
                                  "Bearbeitungszeit des 1. Chips (SS:MM:SS, leer=alle)");
    fld_UpdateChipsZeitVon->setFixedWidth(90);
    fld_UpdateChipsZeitVon->SetWKZeitAbs(true);
    fld_UpdateChipsIntervall =
        AddLabeled<TIntervalEdit>(TopPanel, "fld_UpdateChipsIntervall", "Update-Intervall",
                                  "Update-Intervall fuer Automatik (MMM:SS)");
    FormSettings.Bind(fld_UpdateChipsZeitVon, "ChipsStartTime", Zeit::Keine, Section);
    FormSettings.Bind(fld_UpdateChipsIntervall, "Interval", UsualInterval, Section);

    btn_StartUpdate = AddPushButton(BottomPanel, "btn_StartUpdate", "Start_Action",
                                    "Abgleich starten", [this] { btn_StartUpdateClick(); });
    btn_StartAuto =
        AddPushButton(BottomPanel, "btn_StartAuto", "Automatisch", "Automatischen Abgleich starten",
                      [this] { btn_StartAutoClick(); });
    btn_StopAuto =
        AddPushButton(BottomPanel, "btn_StopAuto", "Anhalten", "Automatischen Abgleich anhalten",
                      [this] { btn_StopAutoClick(); });
    for (TZNMenuPanel* bar : {TopPanel, BottomPanel}) {
        bar->Items->setContentsMargins(BarMargin, BarMargin, BarMargin, BarMargin);
        bar->Items->setSpacing(BarMargin);
        bar->Items->addStretch(1);
        bar->show();
    }
    UpdateButtonStates();

    // EndRun starts this timer again after each automatic run. So the interval counts from the end
    // of a run, and a long run can't overlap with the next one.
    UpdateTimer.setSingleShot(true);
    // The timer must be precise, since the status line shows when the next update begins.
    UpdateTimer.setTimerType(Qt::PreciseTimer);
    stepTimer_.setSingleShot(true);
    Connect(&UpdateTimer, &QTimer::timeout, this, [this] { RunUpdate(); });
    Connect(&stepTimer_, &QTimer::timeout, this, [this] { RunNextStep(); });
    Connect(&ClockTimer, &QTimer::timeout, this,
            [this] { SetGeaendertText(ClockText(QTime::currentTime())); });
}

// --- Life cycle ---

// The time "Chips ab" is valid only for one competition and day. So this text is stored with it. If
// the stored text is another one when the window opens, the time is cleared.
static QString CompetitionAndDay() {
    return AktWK()->NzDatum.date().toString(Qt::ISODate) + ' ' +
           QDate::currentDate().toString(Qt::ISODate) + ' ' + AktWK()->aktWKVerz;
}

void TQVSpPunchUpdateForm::ReadSettings() {
    TLogForm::ReadSettings();
    const IniFile ini(ReportIniDateiName);
    // If no text is stored yet, the default equals the current text, and the time is kept.
    const QString competition = ini.ReadString(Section, "Competition", CompetitionAndDay());
    if (competition != CompetitionAndDay()) fld_UpdateChipsZeitVon->ClearValue();
    // Must follow the clearing above. RunUpdate compares the field with this value to see whether
    // it still holds the time from the last session.
    remembered_ = fld_UpdateChipsZeitVon->Wert();
}

void TQVSpPunchUpdateForm::WriteSettings() {
    TLogForm::WriteSettings();
    IniFile ini(ReportIniDateiName);
    ini.WriteString(Section, "Competition", CompetitionAndDay());
    ini.Save();
}

void TQVSpPunchUpdateForm::ApplyZeitFormat() {
    fld_UpdateChipsZeitVon->SetWKNullzeit(AktWK()->NullZeit);
}

void TQVSpPunchUpdateForm::AfterVisible() {
    ReportWriter.WriteLog(" ");
}

void TQVSpPunchUpdateForm::FreeObjects() {
    // The timers must stop first, since a late step would create a new update after the reset.
    for (QTimer* timer : {&UpdateTimer, &ClockTimer, &stepTimer_}) timer->stop();
    update_.reset();
}

// --- Commands ---

void TQVSpPunchUpdateForm::btn_StartUpdateClick() {
    ClearDlgFehler();
    CheckControls();
    RunUpdate();
}

void TQVSpPunchUpdateForm::btn_StartAutoClick() {
    ClearDlgFehler();
    CheckControls();
    CheckEingabe(fld_UpdateChipsIntervall);
    CheckDlgFehler();
    // Must be set before RunUpdate, which shows the mode in the status line and sets the buttons
    // by it. EndRun plans the next run only if it is set.
    isAutomatic_ = true;
    ClockTimer.start(ClockInterval);
    RunUpdate();
}

void TQVSpPunchUpdateForm::btn_StopAutoClick() {
    isAutomatic_ = false;
    UpdateTimer.stop();
    ClockTimer.stop();
    UpdateButtonStates();
    ShowStatusHint({});
    SetGeaendertText({});
}

void TQVSpPunchUpdateForm::UpdateButtonStates() {
    // In automatic mode, the window is not idle between two runs either: the start buttons stay
    // disabled, and "Anhalten" is available only during this wait. "Chips ab" is locked only
    // during a run, so a time typed between two runs applies to the next one.
    const bool isIdle = !IsUpdateRunning && !isAutomatic_;
    btn_StartUpdate->setEnabled(isIdle);
    btn_StartAuto->setEnabled(isIdle);
    fld_UpdateChipsIntervall->setEnabled(isIdle);
    btn_StopAuto->setEnabled(!IsUpdateRunning && isAutomatic_);
    fld_UpdateChipsZeitVon->setReadOnly(IsUpdateRunning);
}

QString TQVSpPunchUpdateForm::AutoOrManualText() const {
    return MLText(isAutomatic_ ? "Automatischer Abgleich" : "Manueller Abgleich");
}

// --- A run ---

void TQVSpPunchUpdateForm::RunUpdate() {
    IsUpdateRunning = true;
    UpdateButtonStates();
    ShowStatusHint(AutoOrManualText() + ": " + GetTimeText());
    duration_.start();
    int first = FirstEvaluatedLesezeit(AktWK()->ChipOptions, fld_UpdateChipsZeitVon->Wert());
    // The window's first update begins before the time in "Chips ab". While the window was closed,
    // a PC with a slow clock may have stored earlier readout times.
    const bool isRemembered = !seen_ && fld_UpdateChipsZeitVon->Wert() == remembered_;
    // A remembered 3:00:00 becomes 1:00:00, and 1:30:00 becomes 0, which means all cards.
    if (isRemembered) first = std::max(0, first - ClockDifference);
    // RunNextStep takes the first readout time from here, and the summary uses these values if the
    // run fails before its first step is done.
    counts_ = {first, first};
    stepTimer_.start(0);
}

void TQVSpPunchUpdateForm::RunNextStep() {
    bool isMore = false;
    const TOutcome outcome = RunUnattended(StepLockWait, [&] {
        // The update is created in the first step, inside RunUnattended, so that an error while
        // loading the tables ends the run like any failed step.
        if (!update_) update_.emplace(*AktWK(), counts_.FirstLesezeit, seen_);
        isMore = update_->Step();
        // Copied after each step, so that after a failure the summary still shows what the
        // completed steps have done.
        counts_ = update_->Counts();
    });
    // The last step and a failed one both lead to EndRun, so IsUpdateRunning is reset in either
    // case.
    outcome&& isMore ? stepTimer_.start(0) : EndRun(outcome);
}

void TQVSpPunchUpdateForm::EndRun(const TOutcome& outcome) {
    // Must precede the reset, since SeenCards returns a reference into update_. After a failure,
    // the old list stays, so cards that were new in this run are new again in the next.
    if (outcome && update_) seen_ = update_->SeenCards();
    update_.reset();
    IsUpdateRunning = false;
    UpdateButtonStates();
    ShowStatusHint({});
    // This also applies after an error, so a failed run doesn't end automatic mode.
    if (isAutomatic_) {
        const std::chrono::milliseconds interval = fld_UpdateChipsIntervall->Interval();
        UpdateTimer.start(interval);
        const QTime next = QTime::currentTime().addMSecs(static_cast<int>(interval.count()));
        ShowStatusHint(MLText("Naechster automatischer Abgleich") + ": " + ClockText(next));
    }
    // The next run begins at the latest readout time found. If no card was later, this is the time
    // at which this run began.
    if (outcome) fld_UpdateChipsZeitVon->SetWert(counts_.LastLesezeit);
    WriteSummaryLine();
    if (outcome) return;
    WriteMessage(ErrorMark + MLText("Abgebrochen mit Fehler") + ": " + outcome.Error);
    SystemBeep(Beep::Error);
}

void TQVSpPunchUpdateForm::WriteSummaryLine() {
    const auto clock = [](int wkZeit) {
        return TWKZeit().Init(wkZeit, SSMMSS, AktWK()->NullZeit, true).RptText();
    };
    const QTime duration = QTime(0, 0).addMSecs(static_cast<int>(duration_.elapsed()));
    TReportFelder zeile(ReportWriter, 1);
    zeile.WriteFeld(GetTimeText(), Feld::Lesezeit);
    zeile.WriteFeld(AutoOrManualText(), Feld::Text);
    zeile.WriteFeld(QString::number(counts_.AnzChips), Feld::ChipNr);
    // The columns for start and finish times hold the limits of the covered period here.
    zeile.WriteFeld(clock(counts_.FirstLesezeit), Feld::Startzeit);
    zeile.WriteFeld(clock(counts_.LastLesezeit), Feld::Zielzeit);
    zeile.WriteFeld(duration.toString("mm:ss,zzz"), Feld::Zeit);
    // For example, 120/3 means that 120 controls and stations were checked and 3 punches were
    // added.
    zeile.WriteFeld(QString("%1/%2").arg(counts_.AnzStempel).arg(counts_.AnzStempelUpdates),
                    Feld::Anzahl);
    zeile.WriteList(TReportZeile::KeinSatz);
    ScrollToNewestLine();
}
