// How times and punches get from their sources into the log.
#include "chips/daze/DazeTreiber.h"
#include "data/rules/times/LegResult.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/window/QVZielZeitnahmeBase.h"
#include "finish/timing/window/ZeitnahmeColors.h"
#include "framework/basics/ZNML.h"
#include "platform/system/System.h"

// --- From the sources to the waiting list ---

int TQVZielZeitnahmeBaseForm::ToWKZeit(const QDateTime& moment) const {
    return CutZeitToFinerFormat(TRaceDay(*AktWK()).ZeitAt(moment));
}

int TQVZielZeitnahmeBaseForm::UpdatePCClockAhead() {
    if (log_.IsNotfallModus()) return pcAhead_;
    const int former = std::exchange(pcAhead_, log_.PCClockAhead());
    if (pcAhead_ == former) return pcAhead_;
    lbl_ClockDifference->setText(
        MLText(pcAhead_ < 0 ? "Uhr der Zielstation geht vor:" : "Uhr der Zielstation geht nach:") +
        ' ' + TWKZeit().Init(std::abs(pcAhead_)).RptText());
    lbl_ClockDifference->setVisible(pcAhead_ != 0);
    return pcAhead_;
}

// Deduces the day, because devices send only a time of day.
static int ZeitOfDevice(QTime uhrzeit) {
    const TQVWKDaten& wk = *AktWK();
    return TRaceDay(wk).WithDeducedDay(TWKZeit().Init(uhrzeit, SSMMSSHH, wk.NullZeit).Wert);
}

int TQVZielZeitnahmeBaseForm::CutZeitToFinerFormat(int exact) const {
    return std::max(CutZeit(exact, fld_ZeitFormat->WKZeitFormat()),
                    CutZeit(exact, AktWK()->ChipOptions.WKCalcZeitFormat));
}

void TQVZielZeitnahmeBaseForm::AddTime(TWaitingTimes& list, int zeit, int flags,
                                       TStartNrListe::TEntry runner, const QDateTime& lesezeit) {
    if (zeit >= Zeit::Keine) return;
    list.Add(TMeasuredTime{.Zeit = zeit,
                           .Flags = flags,
                           .StartNr = runner.StartNr,
                           .LNr = runner.LNr,
                           .Lesezeit = log_.Clock.ToFolderTime(lesezeit),
                           .Nullzeit = AktWK()->NullZeit});
}

void TQVZielZeitnahmeBaseForm::StoreTime(int zeit, int flags,
                                         std::optional<TStartNrListe::TEntry> runnerOrNext) {
    // Times that came before this one get their bib numbers first.
    ProcessDeviceItems();
    if (zeit < Zeit::Keine && !runnerOrNext) runnerOrNext = fld_AssignStartnr->RemoveFirst();
    AddTime(waiting_, zeit, flags, runnerOrNext.value_or(TStartNrListe::TEntry()),
            QDateTime::currentDateTime());
    StoreAndSendWaiting();
}

void TQVZielZeitnahmeBaseForm::HoldChipPunch(const TBaseOnlineStempel& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return;
    if (punch.opTyp == OpTyp::Impuls) {
        AddTime(held_, ChipTeilnRpt->GetWKZeitsc6(punch.CodeTag, punch.CodeZeit), LogFlag::Device,
                {}, punch.Lesezeit);
    } else {
        held_.Add(TFinishPunch{.ChipNr = punch.ChipNr,
                               .CodeNr = punch.CodeNr,
                               .CodeTag = punch.CodeTag,
                               .CodeZeit = punch.CodeZeit,
                               .Lesezeit = log_.Clock.ToFolderTime(punch.Lesezeit)});
    }
}

// Ignores repetitions: the device sends a card again and again while the card stays there.
void TQVZielZeitnahmeBaseForm::HoldDazePunch(const TDazeOnlineStempel& punch) {
    const int last = std::exchange(LetzteECardNr, punch.ChipNr);
    if (punch.ChipNr > 0 && punch.ChipNr == last) return;
    const int zeit = CutZeitToFinerFormat(ZeitOfDevice(punch.Uhrzeit.time()));
    if (punch.opTyp == OpTyp::Impuls) {
        return AddTime(held_, zeit, LogFlag::Device, {}, punch.Lesezeit);
    }
    const bool isLong = AktWK()->ChipOptions.WKDauerSI == WKDauerUeber24h;
    const int sinceMidnight = AddWKZeit(AktWK()->NullZeit, zeit);
    const int days = sinceMidnight < Zeit::Keine ? sinceMidnight / Zeit::Tag : 0;
    const QDate day = AktWK()->NzDatum.date().addDays(days);
    held_.Add(TFinishPunch{.ChipNr = punch.ChipNr,
                           .CodeNr = gb_Daze->EffectiveCodeNr(punch.CodeNr),
                           .CodeTag = isLong ? WochenTag(day) : -1,
                           .CodeZeit = isLong ? sinceMidnight - days * Zeit::Tag : sinceMidnight,
                           .IsDazetag = DazeChipTreiber()->dazeTyp == DazeTyp::Dazetag,
                           .Lesezeit = log_.Clock.ToFolderTime(punch.Lesezeit)});
}

// Reads the timing device first, because each punch is matched to a time taken before it.
void TQVZielZeitnahmeBaseForm::ProcessDeviceItems() {
    ApplyChangedSettings();
    for (TBaseChipTreiber* treiber : {ZeitnahmeTreiber.get(), ChipTreiber.get()}) {
        if (!treiber) continue;
        for (const TBaseOnlineStempelList::TItem& item : treiber->PunchListe.Items()) {
            if (const auto* time = item->As<TTimeOnlineStempel>()) {
                if (time->CodeZeit < Zeit::Keine) {
                    const QTime uhrzeit = QTime(0, 0).addMSecs(time->CodeZeit % Zeit::Tag * 10);
                    AddTime(held_, ZeitOfDevice(uhrzeit), LogFlag::Device,
                            {time->StartNr, time->LNr}, time->Lesezeit);
                }
            } else if (const auto* daze = item->As<TDazeOnlineStempel>()) {
                HoldDazePunch(*daze);
            } else if (const auto* punch = item->As<TBaseOnlineStempel>()) {
                HoldChipPunch(*punch);
            }
            treiber->PunchListe.ClearTempList(1);
        }
    }
    AllowReceive() ? AssignAndReleaseHeldItems() : held_.UpdateDiskCopy();
}

// Assigns bib numbers only on release, because people can reorder them while the times are held.
void TQVZielZeitnahmeBaseForm::AssignAndReleaseHeldItems() {
    waiting_.MoveItemsFrom(held_, [this](TMeasuredTime& time) {
        const TStartNrListe::TEntry runner = fld_AssignStartnr->RemoveFirst();
        time.StartNr = runner.StartNr;
        time.LNr = runner.LNr;
    });
}

bool TQVZielZeitnahmeBaseForm::AllowReceive() const {
    return isLogShown_ && !btn_StopCS->isHidden() && !fld_AssignStartnr->IsDragging();
}

void TQVZielZeitnahmeBaseForm::StoreDeviceItemsIfIdle() {
    ProcessDeviceItems();
    if (!AllowReceive() || IsBusy()) {
        waiting_.UpdateDiskCopy();
        return ShowCounters();
    }
    // With Daze, the focus moves to the new time, unless the user is working in the log. With
    // SportIdent, the focus never moves.
    StoreAndSendWaiting(false, !IsDaze || IsUserWorkingInLog());
}

// The log must not move while the user is about to click or type there. In an open cell he gets
// more time, to ask the runner for his number.
bool TQVZielZeitnahmeBaseForm::IsUserWorkingInLog() const {
    const qint64 aimingTime = tvFinishLog->Editor() ? 60000 : 10000; // ms
    return sinceMouseUse_.isValid() && !sinceMouseUse_.hasExpired(aimingTime);
}

void TQVZielZeitnahmeBaseForm::SetStoringStopped(bool stopped) {
    btn_StopCS->setVisible(!stopped);
    btn_StartCS->setVisible(stopped);
    StoreDeviceItemsIfIdle();
}

// --- From the waiting list to the log ---

void TQVZielZeitnahmeBaseForm::StoreAndSendWaiting(bool isRetry, bool keepsFocus) {
    if (!isLogShown_ && !waiting_.IsEmpty()) retryTimer_.start();
    if (!isLogShown_ || waiting_.IsEmpty()) return ShowCounters();
    std::vector<TFinishLog::TStored> stored;
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        const TGridUpdate update(*tvFinishLog);
        waiting_.Store(log_, stored);
    });
    ApplyChangedSettings(); // storing has read the settings again
    ShowCounters();
    waiting_.IsEmpty() ? retryTimer_.stop() : retryTimer_.start();

    bool areApplied = true;
    for (const TFinishLog::TStored& item : stored) {
        const TLogRow* const row = log_.FindRow(item.IdNr);
        if (!row) continue;
        if (item.IsToSend) SendZeitExt(item.IdNr);
        if (item.IsTime) ShowLastTime(row->Zeit);
        // A runner who has his time or has punched must not get the next time.
        const TStartNrListe::TEntry runner{row->StartNr, row->LNr};
        if (!item.IsTime || HaveAllPossibleRunnersFinished(runner))
            fld_AssignStartnr->RemoveAll(runner);
        if (item.IsTime && row->LacksNumber()) unnumberedTimes_.push_back(item.IdNr);
        areApplied &= item.IsApplied;
    }
    ShowTimeForNextStartNr();
    const int last = stored.empty() ? -1 : stored.back().IdNr;
    const bool mayMove = !IsBusy() && !QApplication::activeModalWidget();
    if (fld_ScrollAuto->isChecked() && records_.contains(last) && mayMove) {
        // While the user is typing a bib number, focuses the time that will get it, so that he
        // can delete a wrong time.
        const bool isTyping = !fld_StartNr->IsNull() && FindTimeAwaitingStartNr();
        const bool takesFocus = !keepsFocus && !isRetry;
        if (takesFocus) FocusLogRow(isTyping ? unnumberedTimes_.front() : last);
        if (takesFocus || !IsUserWorkingInLog())
            tvFinishLog->ScrollToRow(tvFinishLog->RowOf(records_[last]));
    }

    if (waiting_.IsEmpty()) {
        if (!areApplied) ShowStatus("Zeit gespeichert, aber nicht bei der Staffel eingetragen!");
        if (!areApplied && !log_.IsNotfallModus()) SystemBeep(Beep::Warning);
        if (isRetry && areApplied) ShowStatus("Alle Zeiten sind jetzt gespeichert.");
        return;
    }
    ShowStatus(MLText("Nicht gespeichert, wird wiederholt:") + ' ' + outcome.Error);
    if (isRetry) return;
    SystemBeep();
    SystemBeep();
}

void TQVZielZeitnahmeBaseForm::ShowCounters() {
    for (const auto& [field, count] :
         {std::pair(fld_AnzZeiten, held_.TimeCount() + waiting_.TimeCount()),
          std::pair(fld_AnzStempel, held_.PunchCount() + waiting_.PunchCount())}) {
        field->SetCaption(QString::number(count));
        field->SetFill(count > 0 ? ZeitnahmeColor::Bad : QColor(Qt::white));
    }
    fld_AnzNotfallZeiten->SetCaption(QString::number(log_.Rows().size()));
}
