// Handles typed and corrected times, and bib numbers that are typed before the runners finish.
#include "base/Abort.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "finish/timing/window/ZeitnahmeColumns.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"

#include <QScopedValueRollback>

using namespace std::chrono_literals;

static constexpr char HasTimeText[] = "Hat schon eine Zeit";
static constexpr char NoLegText[] = "Unzulaessige Strecke";

// --- The bib numbers ---

void TQVZielZeitnahmeBaseForm::ShowStartNrPanel(bool show) {
    show |= fld_AssignStartnr->count() > 0;
    gb_AssignStartNr->setVisible(show);
    fld_ShowAssignStartNr->setChecked(show);
}

int TQVZielZeitnahmeBaseForm::FindLeg(int startNr, int typedLeg, int zeit, int displayedLeg) {
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    if (typedLeg > 0)
        return !team || team->Runner(typedLeg) || team->HasXtra(typedLeg) ? typedLeg : 0;
    return IsStartNrSurelyUnknown(startNr) ? displayedLeg
                                           : log_.FindLegForZiel(startNr, zeit, displayedLeg);
}

TStartNrListe::TEntry TQVZielZeitnahmeBaseForm::TypedRunnerOrAbort(int zeit) {
    const int startNr = fld_StartNr->Value().toInt();
    const TStartNrListe::TEntry entry{startNr, FindLeg(startNr, fld_LNr->Value().toInt(), zeit)};
    if (entry.LNr <= 0) SetFehler(fld_LNr, NoLegText);
    CheckEingabe(fld_StartNr);
    CheckFehler();
    if (IsStartNrSurelyUnknown(entry.StartNr)) {
        fld_StartNr->selectAll(); // the next digits replace the number
        SetFehler(fld_StartNr, "Startnummer unbekannt");
        CheckFehler();
    }
    return entry;
}

// Returns false if the number can't be looked up now.
bool TQVZielZeitnahmeBaseForm::IsStartNrSurelyUnknown(int startNr) {
    bool isRead = false;
    (void)RunUnattended(LockWait, [&] { isRead = log_.ReadTeamIfReachable(startNr); });
    return isRead && !log_.Teams.Find(startNr);
}

// Selects the last bib number, so that the next typed one replaces it.
void TQVZielZeitnahmeBaseForm::FocusStartNr() {
    fld_StartNr->setFocus();
    fld_StartNr->selectAll();
}

// Focuses the bib number field instead. In the grid, typing would replace the focused row's runner.
void TQVZielZeitnahmeBaseForm::FocusWorkGrid() {
    IsBusy() ? TBaseWorkForm::FocusWorkGrid() : FocusStartNr();
}

// Returns whether the runner has finished. If the leg has extra runners and `runner` doesn't say
// which one is meant, returns whether all runners of the leg have finished.
bool TQVZielZeitnahmeBaseForm::HaveAllPossibleRunnersFinished(TStartNrListe::TEntry runner) const {
    const TRaceTeam* const team = log_.Teams.Find(runner.StartNr);
    const auto [leg, xtraNr] = SplitLNr(runner.LNr);
    const bool isOpen = xtraNr == 0 && team && team->HasXtra(leg);
    if (!isOpen) return log_.HasFinishInTeamOrLog(runner.StartNr, runner.LNr);
    return std::ranges::all_of(team->Runners, [&](const TRaceRunner& each) {
        return each.Leg() != leg || log_.HasFinishInTeamOrLog(runner.StartNr, each.LNr);
    });
}

const TLogRow* TQVZielZeitnahmeBaseForm::FindTimeAwaitingStartNr() {
    std::erase_if(unnumberedTimes_, [this](int idNr) {
        const TLogRow* const row = log_.FindRow(idNr);
        return !row || !row->LacksNumber();
    });
    return unnumberedTimes_.empty() ? nullptr : log_.FindRow(unnumberedTimes_.front());
}

// Shows the time that gets the next typed bib number. Leaves out times that have had no number for
// 15 seconds, since they may belong to no runner.
void TQVZielZeitnahmeBaseForm::ShowTimeForNextStartNr() {
    constexpr int soon = 15; // seconds
    if (FindTimeAwaitingStartNr() && fld_StartNr->IsNull()) {
        const QDateTime last =
            std::max(log_.FindRow(unnumberedTimes_.back())->Lesezeit, lastNumberedAt_);
        if (last.secsTo(log_.Clock.Now()) >= soon) unnumberedTimes_.clear();
    }
    const TLogRow* const open = FindTimeAwaitingStartNr();
    const QString zeit = !fld_Manuellzeit->IsNull() ? fld_Manuellzeit->text()
                         : open                     ? ZeitText(open->Zeit)
                                                    : QString();
    fld_TimeOfEnter->SetCaption(zeit.isEmpty() ? MLText(NextTimeText)
                                               : MLText("Eingabe: fuer") + ' ' + zeit);
    fld_TimeOfEnter->SetFill(zeit.isEmpty() ? QColor(Qt::white) : ZeitnahmeColor::Warning);
}

void TQVZielZeitnahmeBaseForm::QueueStartNr() {
    ClearFehler();
    const TStartNrListe::TEntry runner = TypedRunnerOrAbort(ToWKZeit(QDateTime::currentDateTime()));
    if (HaveAllPossibleRunnersFinished(runner)) {
        fld_StartNr->selectAll();
        SetFehler(fld_StartNr, HasTimeText);
        CheckFehler();
    }
    if (const TLogRow* const open = FindTimeAwaitingStartNr()) {
        const TLogRow former = *open;
        if (!AssignAndSendTime(former, runner)) return fld_StartNr->selectAll();
        lastNumberedAt_ = log_.Clock.Now();
        ShowStatus(runner, ZeitText(former.Zeit));
        if (fld_ScrollAuto->isChecked() && !IsBusy()) FocusLogRow(former.IdNr);
    } else {
        const bool isLeft = std::ranges::any_of(log_.Rows(), [this](const auto& entry) {
            return entry.second.LacksNumber() && log_.IsOfRace(entry.second);
        });
        QueueRunner(runner, fld_AssignStartnr->Has(runner) ? "* " : isLeft ? "! " : "");
    }
    fld_StartNr->ClearValue();
    fld_StartNr->setFocus();
}

void TQVZielZeitnahmeBaseForm::QueueRunner(TStartNrListe::TEntry runner, const QString& warning,
                                           bool atFront) {
    ShowStartNrPanel(true);
    fld_AssignStartnr->Add(runner, warning, atFront);
    ShowStatus(runner, "wartet auf die naechste Zeit");
    if (!warning.isEmpty()) SystemBeep(Beep::Warning);
}

bool TQVZielZeitnahmeBaseForm::AssignAndSendTime(const TLogRow& seen, TStartNrListe::TEntry runner,
                                                 bool isRunnerChosen) {
    if (!RunCorrectionOrReport(
            [&] { return log_.Assign(seen, runner.StartNr, runner.LNr, isRunnerChosen); })) {
        return false;
    }
    if (HaveAllPossibleRunnersFinished(runner)) fld_AssignStartnr->RemoveAll(runner);
    SendZeitExt(seen.IdNr);
    return true;
}

// --- Times ---

// Stores the new time for the typed bib number, or for the next waiting number if none is typed. If
// the user is also typing a time, or an earlier time still lacks its number, the typed number
// belongs to that time. The new time is then stored without a runner.
void TQVZielZeitnahmeBaseForm::StoreTimeWithTypedStartNr(int zeit, int flags) {
    if (fld_StartNr->IsNull()) return StoreTime(zeit, flags);
    if (!fld_Manuellzeit->IsNull() || FindTimeAwaitingStartNr()) {
        StoreTime(zeit, flags, TStartNrListe::TEntry());
        ShowStatus("Zeit gespeichert, aber nicht bei der Staffel eingetragen!");
        return SystemBeep(Beep::Warning);
    }
    ClearFehler();
    const int startNr = fld_StartNr->Value().toInt();
    const TStartNrListe::TEntry runner{startNr, FindLeg(startNr, fld_LNr->Value().toInt(), zeit)};
    const char* const fehler = runner.LNr <= 0                          ? NoLegText
                               : IsStartNrSurelyUnknown(runner.StartNr) ? "Startnummer unbekannt"
                               : HaveAllPossibleRunnersFinished(runner) ? HasTimeText
                                                                        : nullptr;
    if (!fehler) {
        StoreTime(zeit, flags, runner);
        return fld_StartNr->ClearValue();
    }
    StoreTime(zeit, flags, TStartNrListe::TEntry());
    ShowStatus("Zeit gespeichert, aber nicht bei der Staffel eingetragen!");
    SetFehler(runner.LNr <= 0 ? fld_LNr : fld_StartNr, fehler);
    SystemBeep(Beep::Warning);
    fld_StartNr->selectAll();
}

void TQVZielZeitnahmeBaseForm::btn_ManuellzeitClick() {
    ClearFehler();
    if (fld_Manuellzeit->IsFormatFehler()) Abort();
    CheckEingabe(fld_Manuellzeit);
    CheckFehler();
    const int typed = fld_Manuellzeit->Wert();
    const int zeit =
        fld_Manuellzeit->WKZeitAbs() ? TRaceDay(*AktWK()).WithDeducedDay(typed) : typed;
    std::optional<TStartNrListe::TEntry> runner;
    if (!fld_StartNr->IsNull()) runner = TypedRunnerOrAbort(zeit);
    const bool isSecond = runner && HaveAllPossibleRunnersFinished(*runner);
    StoreTime(zeit, LogFlag::Typed, runner);
    if (isSecond && waiting_.IsEmpty()) {
        ShowStatus(*runner, "Hatte schon eine Zeit");
        SystemBeep(Beep::Warning);
    }
    if (TRaceDay(*AktWK()).IsInFuture(zeit) && waiting_.IsEmpty()) {
        ShowStatus(FutureTimeText);
        SystemBeep(Beep::Warning);
    }
    fld_StartNr->ClearValue();
    fld_Manuellzeit->ClearValue();
    fld_StartNr->setFocus();
}

void TQVZielZeitnahmeBaseForm::btn_InsertTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row || !row->HasZeit()) return SystemBeep();
    StoreTime(row->Zeit, LogFlag::Typed);
}

// Shows a failure in the status line, not in a message box, since new times may come in meanwhile.
bool TQVZielZeitnahmeBaseForm::RunCorrectionOrReport(const std::function<bool()>& correction) {
    constexpr std::chrono::milliseconds typedLockWait{1500};
    const QScopedValueRollback correcting(isCorrecting_, true);
    bool isDone = false;
    const TOutcome outcome = RunUnattended(typedLockWait, [&] { isDone = correction(); });
    ApplyChangedSettings(); // the correction has read them
    ShowTimeForNextStartNr();
    if (isDone) {
        if (!Geaendert()) FocusStartNr();
        return true;
    }
    SystemBeep(outcome ? Beep::Default : Beep::Error);
    if (outcome && Geaendert()) CancelRecord(); // the rows have been updated
    ShowStatus(outcome ? "Diese Zeit wurde inzwischen von jemand anderem geaendert."
                       : outcome.Error);
    return false;
}

void TQVZielZeitnahmeBaseForm::btn_DeleteTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row) return SystemBeep();
    if (!TFinishLog::CanDelete(*row)) {
        SystemBeep();
        return ShowStatus("Loeschen Sie zuerst die Zuordnung dieser Zeit.");
    }
    const TLogRow seen = *row;
    if (!FrageNein(this, windowTitle(), "Wollen Sie wirklich diese Zeit loeschen?")) return;
    RunCorrectionOrReport([&] { return log_.Delete(seen); });
}

// --- Assignments ---

void TQVZielZeitnahmeBaseForm::btn_CancelTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row || !row->IsAssigned() || !row->HasZeit()) return SystemBeep();
    RunCorrectionOrReport([&, seen = *row] { return log_.UnassignOrDelete(seen); });
}

// Returns the nearest accepted row before or after the focused one. Beeps if there is none, or if
// the focused row has no runner.
std::optional<TLogRow>
TQVZielZeitnahmeBaseForm::FindNeighbourOrReport(bool isNext, bool (*accepts)(const TLogRow& row)) {
    const std::vector<TZNGridColumn*> sorted = tvFinishLog->SortingColumns();
    if (sorted.empty() ||
        (sorted[0]->FieldName() != LogColumn::IdNr && sorted[0]->FieldName() != LogColumn::Zeit)) {
        ShowFehler(this, "Fuer diese Funktion muessen die Zeiten in der Eingabereihenfolge oder "
                         "nach Uhrzeit sortiert sein.");
        return {};
    }
    if (FocusedLogRow() && FocusedLogRow()->IsAssigned()) {
        const int step = isNext == (sorted[0]->SortOrder() == soAscending) ? 1 : -1;
        for (int at = tvFinishLog->FocusedRow() + step; at >= 0 && at < tvFinishLog->RowCount();
             at += step) {
            const TLogRow* const row = LogRowOf(tvFinishLog->RecordAt(at));
            if (row && accepts(*row)) return *row;
        }
    }
    SystemBeep();
    return {};
}

void TQVZielZeitnahmeBaseForm::MoveAssignmentToFreeTime(bool toNext) {
    const std::optional<TLogRow> target =
        FindNeighbourOrReport(toNext, [](const TLogRow& row) { return !row.IsAssigned(); });
    if (!target) return;
    const TLogRow from = *FocusedLogRow();
    if (!RunCorrectionOrReport([&] { return log_.MoveAssignment(from, *target); })) return;
    SendZeitExt(target->IdNr);
    FocusLogRow(target->IdNr);
}

void TQVZielZeitnahmeBaseForm::SwapTimes(bool withNext) {
    const std::optional<TLogRow> neighbour =
        FindNeighbourOrReport(withNext, [](const TLogRow& row) { return row.HasZeit(); });
    if (!neighbour) return;
    const TLogRow own = *FocusedLogRow();
    if (log_.LegFinish(own) >= Zeit::Keine) return SystemBeep();
    if (!RunCorrectionOrReport([&] { return log_.SwapAssignments(own, *neighbour); })) return;
    SendZeitExt(neighbour->IdNr);
    SendZeitExt(own.IdNr);
    FocusLogRow(neighbour->IdNr);
}

// --- Typing in the grid ---

void TQVZielZeitnahmeBaseForm::PostRecord() {
    if (!Geaendert() || !editedRow_ || !tvFinishLog->CommitAndCloseEditor()) return;
    ClearFehler();
    const TLogRow seen = *editedRow_;
    const QVariant typed = tvFinishLog->Value(edited_, LogColumn::StartNr);
    const int startNr = typed.toInt();
    // If the user has typed only the bib number, FindLeg() determines the leg, since the
    // displayed one may belong to the time's former runner.
    int lNr = tvFinishLog->Value(edited_, LogColumn::LNr).toInt();
    const bool isTyped = startNr == seen.StartNr || lNr != std::max(seen.LNr, 0);
    const int formerLeg = SplitLNr(lNr).Leg;
    const int displayedLeg = formerLeg > 0 ? formerLeg : SplitLNr(fld_LNr->Value().toInt()).Leg;
    if (startNr > 0) lNr = FindLeg(startNr, isTyped ? lNr : 0, seen.Zeit, displayedLeg);
    if (lNr <= 0 && !isTyped) lNr = formerLeg;
    if (startNr <= 0 && (lNr <= 0 || !typed.isNull())) {
        return SaveAssignment(seen, -1, -1, false);
    }
    if (startNr <= 0 || lNr <= 0) {
        tvFinishLog->FocusColumn(
            &tvFinishLog->Column(lNr <= 0 ? LogColumn::LNr : LogColumn::StartNr));
        tvFinishLog->ShowEditor();
        return ShowStatus(lNr > 0 ? "Eingabe fehlt"
                          : HaveAllPossibleRunnersFinished({startNr, displayedLeg}) ? HasTimeText
                                                                                    : NoLegText);
    }
    (void)RunUnattended(LockWait, [&] { log_.ReadTeamIfReachable(startNr); });
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    const bool isChoice = team && team->HasXtra(SplitLNr(lNr).Leg);
    if (!isChoice || !ShowXtraSelection(seen, startNr, lNr)) {
        SaveAssignment(seen, startNr, lNr, false);
    }
}

void TQVZielZeitnahmeBaseForm::SaveAssignment(const TLogRow& seen, int startNr, int lNr,
                                              bool isRunnerChosen) {
    if (AssignAndSendTime(seen, {startNr, lNr}, isRunnerChosen)) {
        CancelRecord(); // the cells show what is stored
        const TStartNrListe::TEntry former{seen.StartNr, seen.LNr};
        const bool isReplaced = seen.StartNr > 0 && startNr > 0 && startNr != seen.StartNr;
        // If the replaced bib number was typed in advance, its runner is still on the course and
        // returns to the queue. Otherwise he has finished, or his number was mistyped.
        const bool isToCome = seen.ChipCnt & LogFlag::Numbered && seen.ChipStempel >= Zeit::Keine;
        if (isReplaced && !HaveAllPossibleRunnersFinished(former)) {
            isToCome ? QueueRunner(former, "! ", true) : ShowStatus(former, "hat keine Zeit mehr");
        }
    }
    if (!Geaendert()) FocusStartNr();
}

void TQVZielZeitnahmeBaseForm::CancelRecord() {
    const TLogRow* const row = LogRowOf(edited_);
    tvFinishLog->DiscardEditorInput();
    EndXtraSelection();
    ClearFehler();
    SetGeaendert(false);
    if (row) FillFinishLogRow(*row);
}

// --- Legs with extra runners ---

// Preselects the row's runner. If the row has none, preselects the only runner without a finish. If
// there are several, preselects nobody, so that Enter decides nothing.
bool TQVZielZeitnahmeBaseForm::ShowXtraSelection(const TLogRow& seen, int startNr, int lNr) {
    std::vector<TXtraCandidate> candidates;
    const TOutcome outcome = RunUnattended(
        LockWait, [&] { candidates = log_.EnsureXtraLNrOfRunners(startNr, SplitLNr(lNr).Leg); });
    if (!outcome) ShowStatus(outcome.Error);
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    if (candidates.empty() || !team) return false;

    tvTeilnAusw->ClearRecords();
    const auto lacksTime = [](const TXtraCandidate& runner) { return runner.Ziel >= Zeit::Keine; };
    const bool isClear = std::ranges::count_if(candidates, lacksTime) == 1;
    TGridRecord chosen = TGridRecord::None;
    for (const TXtraCandidate& runner : candidates) {
        const TGridRecord record =
            tvTeilnAusw->AddRecord({startNr, runner.LNr, runner.Name, runner.Vorname, runner.Ziel,
                                    runner.ChipNr, team->Staffel, team->KatKurz()});
        const bool isHis = seen.StartNr == startNr && seen.LNr == runner.LNr;
        if (isHis || (chosen == TGridRecord::None && isClear && lacksTime(runner))) chosen = record;
    }
    tvTeilnAusw->FocusNone();
    tvTeilnAusw->FocusRecord(chosen);
    spWorkBottom->show();
    spWorkBottom->SetIsOpen(true);
    tvTeilnAusw->setFocus();
    xtraRow_ = seen;
    WorkPanel->layout()->activate();
    tvFinishLog->ScrollToRow(tvFinishLog->FocusedRow());
    return true;
}

void TQVZielZeitnahmeBaseForm::TakeXtraSelection() {
    const int startNr = tvTeilnAusw->FocusedValue(LogColumn::StartNr).toInt();
    const int lNr = tvTeilnAusw->FocusedValue(LogColumn::LNr).toInt();
    if (!xtraRow_ || startNr <= 0) return SystemBeep();
    const TLogRow seen = *xtraRow_;
    FocusWorkGrid();
    EndXtraSelection();
    FocusLogRow(seen.IdNr);
    SaveAssignment(seen, startNr, lNr, true);
    // Leaves the leg's cell: for an extra runner, an open editor would show 201 instead of leg 2.
    tvFinishLog->FocusColumn(&tvFinishLog->Column(LogColumn::StartNr));
}

void TQVZielZeitnahmeBaseForm::EndXtraSelection() {
    if (std::exchange(xtraRow_, std::nullopt)) PostMsg<TChipReadMsg>(this);
    spWorkBottom->hide();
}
