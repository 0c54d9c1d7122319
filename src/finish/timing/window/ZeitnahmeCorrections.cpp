// What people do by hand: start numbers for the next times, typed times, and corrections.
#include "base/Abort.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "finish/cards/TakenTime.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColumns.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "platform/system/System.h"

#include <QScopedValueRollback>

using namespace std::chrono_literals;

// --- The start numbers ---

void TQVZielZeitnahmeBaseForm::ShowStartNrPanel(bool show) {
    show |= fld_AssignStartnr->count() > 0;
    gb_AssignStartNr->setVisible(show);
    fld_ShowAssignStartNr->setChecked(show);
}

// None need be typed for a class with one leg, nor for somebody who has punched about then; 0 when
// it is missing.
int TQVZielZeitnahmeBaseForm::LegOf(int startNr, int typed, int zeit) {
    if (typed > 0 || startNr <= 0 || IsUnknown(startNr)) return typed;
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    return team && team->Kat && team->Kat->AnzL == 1 ? 1 : log_.LegAt(startNr, zeit);
}

TStartNrListe::TEntry TQVZielZeitnahmeBaseForm::TypedRunner(int zeit) {
    const int startNr = fld_StartNr->Value().toInt();
    const TStartNrListe::TEntry entry{startNr, LegOf(startNr, fld_LNr->Value().toInt(), zeit)};
    if (entry.LNr <= 0) CheckEingabe(fld_LNr);
    CheckEingabe(fld_StartNr);
    CheckFehler();
    if (IsUnknown(entry.StartNr)) {
        fld_StartNr->selectAll(); // the next digits are another try
        SetFehler(fld_StartNr, "Startnummer unbekannt");
        CheckFehler();
    }
    return entry;
}

// One that can't be looked up now is taken as it is.
bool TQVZielZeitnahmeBaseForm::IsUnknown(int startNr) {
    std::optional<bool> isKnown;
    (void)RunUnattended(LockWait, [&] { isKnown = log_.HasTeam(startNr); });
    return isKnown == false;
}

// On a leg with extra runners it is somebody else each time.
bool TQVZielZeitnahmeBaseForm::HasFinish(TStartNrListe::TEntry runner) const {
    const TRaceTeam* const team = log_.Teams.Find(runner.StartNr);
    const bool isXtra = team && team->HasXtra(SplitLNr(runner.LNr).Leg);
    return !isXtra && log_.HasFinish(runner.StartNr, runner.LNr);
}

// --- Times ---

// Who types 12, space, 14, space has seen them come in. While numbers wait in the list the next
// time is theirs, and what stands in the edit may be half a number: he goes on typing it. One that
// was refused stays there with its mark, and says nothing about who comes next.
void TQVZielZeitnahmeBaseForm::TakeTimeOfTyped(int zeit, int flags) {
    const bool isTyped = !fld_StartNr->IsNull() && !isTypedRefused_;
    const bool hasNext = fld_AssignStartnr->count() > 0;
    const TTakenTime corrected = std::exchange(corrected_, {});
    if (hasNext || (isTyped && IsTypedBehind())) return TakeTime(zeit, flags);
    if (!isTyped) return TakeTimeAfter(corrected, zeit, flags);
    ClearFehler();
    const int startNr = fld_StartNr->Value().toInt();
    const TStartNrListe::TEntry runner{startNr, LegOf(startNr, fld_LNr->Value().toInt(), zeit)};
    const bool lacksLeg = runner.LNr <= 0;
    const char* const fehler = lacksLeg                    ? "Eingabe fehlt"
                               : IsUnknown(runner.StartNr) ? "Startnummer unbekannt"
                               : HasFinish(runner)         ? "Hat schon eine Zeit"
                                                           : nullptr;
    if (!fehler) {
        // Another number is of who comes in now: the one before has been left to later.
        const bool isCorrected = startNr == refused_.StartNr && GiveRefusedTime(runner);
        if (refused_.Zeit < Zeit::Keine) typed_.push_back({{}, refused_.Zeit});
        refused_ = {};
        if (!isCorrected) typed_.push_back({runner, zeit - Zeit::Sekunde});
        TakeTime(zeit, flags, isCorrected ? TStartNrListe::TEntry() : runner);
        return fld_StartNr->ClearValue();
    }
    refused_ = {.Zeit = zeit, .StartNr = startNr};
    TakeTime(zeit, flags);
    ShowStatus("Zeit gespeichert, aber nicht bei der Staffel eingetragen!");
    SetFehler(lacksLeg ? fld_LNr : fld_StartNr, fehler);
    SystemBeep(Beep::Warning);
    fld_StartNr->selectAll();
    if (lacksLeg && fld_StartNr->hasFocus()) fld_LNr->setFocus(); // what is typed next is the leg
    isTypedRefused_ = true;
}

const TLogRow* TQVZielZeitnahmeBaseForm::TakenAt(int zeit) const {
    const auto found = std::ranges::find_if(log_.Rows(), [zeit](const auto& entry) {
        return entry.second.IsTaken() && entry.second.Zeit == zeit;
    });
    return found == log_.Rows().end() ? nullptr : &found->second;
}

// By hand, behind it. False when there is none, or people or a punch have said by now that it is
// somebody else's. Of two times of a runner one was misread: the earlier row is red.
bool TQVZielZeitnahmeBaseForm::GiveTime(const TLogRow* row, TStartNrListe::TEntry runner) {
    if (!row) return false;
    const TLogRow seen = *row;
    if (seen.StartNr == runner.StartNr && seen.LNr == runner.LNr) return true;
    const bool isFree =
        seen.SaidBy() == TSaidBy::Guess || (!seen.IsAssigned() && seen.SaidBy() != TSaidBy::Person);
    if (!isFree || HasFinish(runner)) return false;
    if (Correct([&] { return log_.Assign(seen, runner.StartNr, runner.LNr); })) {
        ShowStatus({});
        SendZeitExt(seen.IdNr);
    }
    return true;
}

// A number that was refused for a time and is then corrected belongs to that time.
bool TQVZielZeitnahmeBaseForm::GiveRefusedTime(TStartNrListe::TEntry runner) {
    const TLogRow* const row = TakenAt(refused_.Zeit);
    const bool wasHis = row && row->StartNr == runner.StartNr;
    if (!GiveTime(row, runner)) return false;
    const TTakenTime refused = std::exchange(refused_, {});
    const bool isOther = refused.StartNr != runner.StartNr && !wasHis;
    if (isOther) corrected_ = {.Zeit = refused.Zeit, .StartNr = runner.StartNr};
    return true;
}

// The number that has got a refused time may have been the next runner's, typed ahead. So whoever
// comes in soon without one gets it too: his row is red until somebody says who it was. Meanwhile
// the former time counts, for mostly it was a correction.
void TQVZielZeitnahmeBaseForm::TakeTimeAfter(const TTakenTime& corrected, int zeit, int flags) {
    constexpr int soon = 2 * Zeit::Minute;
    const TLogRow* const row = TakenAt(corrected.Zeit);
    const bool isHis = row && row->StartNr == corrected.StartNr && zeit - row->Zeit < soon;
    if (!isHis || !HasFinish({row->StartNr, row->LNr})) return TakeTime(zeit, flags);
    const TLogRow former = *row;
    TakeTime(zeit, flags, {former.StartNr, former.LNr});
    if (!waiting_.IsEmpty()) return;
    if (Correct([&] { return log_.Assign(former, former.StartNr, former.LNr); })) {
        SendZeitExt(former.IdNr);
    }
}

void TQVZielZeitnahmeBaseForm::btn_ManuellzeitClick() {
    ClearFehler();
    if (fld_Manuellzeit->IsFormatFehler()) Abort();
    CheckEingabe(fld_Manuellzeit);
    CheckFehler();
    const int typed = fld_Manuellzeit->Wert();
    const int zeit = fld_Manuellzeit->WKZeitAbs() ? TRaceDay(*AktWK()).WithDay(typed) : typed;
    const TStartNrListe::TEntry runner =
        fld_StartNr->IsNull() ? TStartNrListe::TEntry() : TypedRunner(zeit);
    const bool isSecond = runner.StartNr > 0 && HasFinish(runner);
    TakeTime(zeit, LogFlag::Typed, runner);
    if (isSecond && waiting_.IsEmpty()) {
        ShowStatus(QString("%1 - %2: ").arg(runner.StartNr).arg(runner.LNr) +
                   MLText("Hatte schon eine Zeit"));
        SystemBeep(Beep::Warning);
    }
    if (TRaceDay(*AktWK()).IsAhead(zeit) && waiting_.IsEmpty()) {
        ShowStatus(ZukunftText);
        SystemBeep(Beep::Warning);
    }
    fld_StartNr->ClearValue();
    fld_Manuellzeit->ClearValue();
    fld_StartNr->setFocus();
}

void TQVZielZeitnahmeBaseForm::btn_InsertTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row || !row->HasZeit()) return SystemBeep();
    TakeTime(row->Zeit, LogFlag::Typed);
}

// Who clicks just when another PC has changed a row means the runner whom it had before.
bool TQVZielZeitnahmeBaseForm::WereSeen(const std::vector<TLogRow>& rows) {
    constexpr qint64 reactionTime = 1000; // ms
    const bool wereSeen = std::ranges::none_of(rows, [this](const TLogRow& row) {
        const auto news = news_.constFind(row.IdNr);
        return news != news_.constEnd() && !news->hasExpired(reactionTime);
    });
    if (wereSeen) return true;
    SystemBeep();
    ShowStatus("Diese Zeit wurde inzwischen von jemand anderem geaendert.");
    return false;
}

// Times may come in meanwhile, so it tells without a box, and waits for a lock no longer than
// somebody does who has just typed.
bool TQVZielZeitnahmeBaseForm::Correct(const std::function<bool()>& correction) {
    constexpr std::chrono::milliseconds typedLockWait{1500};
    const QScopedValueRollback correcting(isCorrecting_, true);
    bool isDone = false;
    const TOutcome outcome = RunUnattended(typedLockWait, [&] { isDone = correction(); });
    TakeSettings(); // as it has read them
    if (isDone) return true;
    SystemBeep(outcome ? Beep::Default : Beep::Error);
    if (outcome && Geaendert()) CancelRecord(); // the log has shown the rows as they are now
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
    Correct([&] { return log_.Delete(seen); });
}

// --- Assignments ---

void TQVZielZeitnahmeBaseForm::btn_CancelTimeClick() {
    const TLogRow* const row = FocusedLogRow();
    if (!row || !row->IsAssigned() || !row->HasZeit()) return SystemBeep();
    if (!WereSeen({*row})) return;
    Correct([&, seen = *row] { return log_.CancelAssignment(seen); });
}

// The nearest such row before or after the focused one, which has to be somebody's. The user knows
// when there is none.
std::optional<TLogRow> TQVZielZeitnahmeBaseForm::FindNeighbour(bool isNext,
                                                               bool (*isIt)(const TLogRow& row)) {
    const std::vector<TZNGridColumn*> sorted = tvFinishLog->SortedColumns();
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
            const TLogRow* const row = RowOf(tvFinishLog->RecordAt(at));
            if (row && isIt(*row)) return *row;
        }
    }
    SystemBeep();
    return {};
}

void TQVZielZeitnahmeBaseForm::ShiftAssignment(bool toNext) {
    const std::optional<TLogRow> target =
        FindNeighbour(toNext, [](const TLogRow& row) { return !row.IsAssigned(); });
    if (!target) return;
    const TLogRow from = *FocusedLogRow();
    if (!WereSeen({from, *target})) return;
    if (!Correct([&] { return log_.Shift(from, *target); })) return;
    SendZeitExt(target->IdNr);
    FocusLogRow(target->IdNr);
}

void TQVZielZeitnahmeBaseForm::SwapTimes(bool withNext) {
    const std::optional<TLogRow> neighbour =
        FindNeighbour(withNext, [](const TLogRow& row) { return row.HasZeit(); });
    if (!neighbour) return;
    const TLogRow own = *FocusedLogRow();
    if (log_.LegFinish(own) >= Zeit::Keine) return SystemBeep();
    if (!WereSeen({own, *neighbour})) return;
    if (!Correct([&] { return log_.Swap(own, *neighbour); })) return;
    SendZeitExt(neighbour->IdNr);
    SendZeitExt(own.IdNr);
    FocusLogRow(neighbour->IdNr);
}

// --- Typing in the grid ---

void TQVZielZeitnahmeBaseForm::PostRecord() {
    if (!Geaendert() || !editedRow_ || !tvFinishLog->CloseEditor()) return;
    ClearFehler();
    const TLogRow seen = *editedRow_;
    const QVariant typed = tvFinishLog->Value(edited_, LogColumn::StartNr);
    const int startNr = typed.toInt();
    // In a row that had somebody else the leg may be still his.
    const int shown = tvFinishLog->Value(edited_, LogColumn::LNr).toInt();
    const bool isTyped = startNr == seen.StartNr || shown != std::max(seen.LNr, 0);
    const int known = LegOf(startNr, isTyped ? shown : 0, seen.Zeit);
    const int lNr = known > 0 ? known : log_.LegInPlaceOf(shown, startNr, seen.Zeit);
    if (startNr <= 0 && (lNr <= 0 || !typed.isNull())) {
        return SaveAssignment(seen, -1, -1, false);
    }
    if (startNr <= 0 || lNr <= 0) {
        tvFinishLog->FocusColumn(
            &tvFinishLog->Column(lNr <= 0 ? LogColumn::LNr : LogColumn::StartNr));
        tvFinishLog->ShowEditor();
        return ShowStatus("Eingabe fehlt");
    }
    (void)RunUnattended(LockWait, [&] { log_.HasTeam(startNr); });
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    const bool isChoice = team && team->HasXtra(SplitLNr(lNr).Leg);
    if (!isChoice || !ShowXtraSelection(seen, startNr, lNr, isTyped)) {
        SaveAssignment(seen, startNr, lNr, false);
    }
}

void TQVZielZeitnahmeBaseForm::SaveAssignment(const TLogRow& seen, int startNr, int lNr,
                                              bool isChosen) {
    // The cursor stays where it is, and what is typed there next would make the time another
    // team's: most rows have their leg already.
    tvFinishLog->HoldTyping();
    if (!Correct([&] { return log_.Assign(seen, startNr, lNr, isChosen); })) return;
    if (HasFinish({startNr, lNr})) fld_AssignStartnr->Drop({startNr, lNr});
    CancelRecord(); // the cells show what is stored
    SendZeitExt(seen.IdNr);
}

void TQVZielZeitnahmeBaseForm::CancelRecord() {
    const TLogRow* const row = RowOf(edited_);
    tvFinishLog->CancelEditor();
    HideXtraSelection();
    ClearFehler();
    SetGeaendert(false);
    if (row) FillFinishLogRow(*row);
}

// --- Legs with extra runners ---

// Without a sign who it was nobody is marked, and Enter decides nothing. A number alone means the
// one who lacks his time, if that is clear.
bool TQVZielZeitnahmeBaseForm::ShowXtraSelection(const TLogRow& seen, int startNr, int lNr,
                                                 bool isAsked) {
    std::vector<TXtraCandidate> candidates;
    int likely = -1;
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        candidates = log_.XtraCandidates(startNr, SplitLNr(lNr).Leg);
        std::vector<int> runners;
        for (const TXtraCandidate& runner : candidates) runners.push_back(runner.IdNr);
        likely = WhoCameIn(runners, seen.Zeit);
    });
    if (!outcome) ShowStatus(outcome.Error);
    const TRaceTeam* const team = log_.Teams.Find(startNr);
    if (candidates.empty() || !team) return false;
    const auto found = std::ranges::find(candidates, likely, &TXtraCandidate::IdNr);
    if (!isAsked && found != candidates.end()) {
        SaveAssignment(seen, startNr, found->LNr, true);
        return true;
    }

    tvTeilnAusw->ClearRecords();
    TGridRecord chosen = TGridRecord::None;
    for (const TXtraCandidate& runner : candidates) {
        const TGridRecord record =
            tvTeilnAusw->AddRecord({startNr, runner.LNr, runner.Name, runner.Vorname, runner.Ziel,
                                    runner.ChipNr, team->Staffel, team->KatKurz()});
        const bool isHis = seen.StartNr == startNr && seen.LNr == runner.LNr;
        if (isHis || (chosen == TGridRecord::None && runner.IdNr == likely)) chosen = record;
    }
    tvTeilnAusw->FocusNone();
    tvTeilnAusw->FocusRecord(chosen);
    spWorkBottom->show();
    spWorkBottom->SetIsOpen(true);
    tvTeilnAusw->setFocus();
    xtraRow_ = seen;
    WorkPanel->layout()->activate();
    tvFinishLog->MakeVisible(tvFinishLog->FocusedRow());
    return true;
}

void TQVZielZeitnahmeBaseForm::TakeXtraSelection() {
    const int startNr = tvTeilnAusw->FocusedValue(LogColumn::StartNr).toInt();
    const int lNr = tvTeilnAusw->FocusedValue(LogColumn::LNr).toInt();
    if (!xtraRow_ || startNr <= 0) return SystemBeep();
    const TLogRow seen = *xtraRow_;
    FocusWorkGrid();
    HideXtraSelection();
    FocusLogRow(seen.IdNr);
    SaveAssignment(seen, startNr, lNr, true);
    // In the leg's cell the number of the runner's record would stay open.
    tvFinishLog->FocusColumn(&tvFinishLog->Column(LogColumn::StartNr));
}

void TQVZielZeitnahmeBaseForm::HideXtraSelection() {
    if (std::exchange(xtraRow_, std::nullopt)) PostMsg<TChipReadMsg>(this);
    spWorkBottom->hide();
}
