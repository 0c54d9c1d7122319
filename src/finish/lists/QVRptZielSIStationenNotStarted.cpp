#include "finish/lists/QVRptZielSIStationenNotStarted.h"

#include "chips/sportident/PostenDaten.h"
#include "data/competition/QVWKDaten.h"
#include "finish/checks/BatchCorrections.h"
#include "framework/basics/MomentText.h"
#include "framework/controls/AddControls.h"
#include "framework/controls/forms/ZNMessageDlg.h"
#include "framework/formats/RptFontStyle.h"
#include "reports/window/AuswahlSearch.h"

namespace {

constexpr int MostLines = 50000;
constexpr int BarMargin = 6;
constexpr int SettingsWidth = 240;
constexpr char StempelCaption[] = "Stempel, die geprueft werden sollen";

struct TRunTexts {
    const char *Title, *Question, *Done, *Nobody;
};
constexpr TRunTexts DetectTexts{"Nicht gestartete Teilnehmer ermitteln",
                                "%1 Teilnehmer haben keinen Stempel und werden jetzt als nicht "
                                "gestartet gewertet.",
                                "Diese Teilnehmer wurden als nicht gestartet gewertet.",
                                "+++ Es wurden keine fehlenden Teilnehmer gefunden."};
constexpr TRunTexts UndoTexts{
    "Nicht gestartete Teilnehmer zuruecksetzen",
    "%1 Teilnehmer haben keinen Stempel und werden wieder auf OK zurueckgesetzt.",
    "Diese Teilnehmer wurden wieder zurueckgesetzt.",
    "+++ Es wurden keine passenden Teilnehmer gefunden."};

const TRunTexts& RunTextsOf(bool setNotStarted) {
    return setNotStarted ? DetectTexts : UndoTexts;
}

// Counts runners, since the card table may have several records for one card.
qsizetype CountReadChips(const TZielSnapshot& snapshot) {
    qsizetype count = 0;
    for (const TZielStaffel& staffel : snapshot.Staffeln()) {
        count += std::ranges::count(staffel.Laeufer, true, &TZielLaeufer::IsChipRead);
    }
    return count;
}

} // namespace

// --- The frame ---

TQVRptZielSIStationenNotStartedForm::TQVRptZielSIStationenNotStartedForm(QWidget* owner)
    : TZielListForm(owner, "QVRptZielSIStationenNotStartedForm",
                    {.Title = DetectTexts.Title, .ReportId = 5190001, .Help = 5190}) {
    IsWorkReport = IsAppendingReport = true;
    ReportWriter.IsLogWindow = true;
    ReportWriter.LogLinesLimit = MostLines;
    miRefresh->hide();
    DefineLaeuferAuswahl(WithoutReserve, {Ausw::IdNr, Ausw::StartNr, Ausw::LNr, Ausw::ChipNr,
                                          Ausw::Name, Ausw::Vorname, Ausw::Start, Ausw::Ziel,
                                          Ausw::ncKen, Ausw::Club, Ausw::StBez, Ausw::KatKurz});
    AddSearchField();

    spReportLeft->SetOpenedLimits(SettingsWidth, 2 * SettingsWidth);
    gb_Settings->SetCaption("Nicht gestartete");
    TZNGroupbox* const group = AddGroup(gb_Settings, "gb_Stempel", StempelCaption);
    fld_CheckStempel = AddCheckbox(group, "fld_CheckStempel", "Pruefstempels");
    fld_StartStempel = AddCheckbox(group, "fld_StartStempel", "Startstempels");
    fld_ClearStempel = AddCheckbox(group, "fld_ClearStempel", "Loeschstempels");
    fld_CheckStempel->setChecked(true);
    fld_StartStempel->setChecked(true);
    punchKinds_ = {{fld_CheckStempel, OpTyp::Check, "Anzahl Pruefstempel:"},
                   {fld_StartStempel, OpTyp::Start, "Anzahl Startstempel:"},
                   {fld_ClearStempel, OpTyp::Clear, "Anzahl Loeschstempel:"}};

    BottomPanel->Items->setContentsMargins(BarMargin, BarMargin, BarMargin, BarMargin);
    BottomPanel->Items->setSpacing(BarMargin);
    btn_Start = AddPushButton(BottomPanel, "btn_Start", "Start_Action", DetectTexts.Title,
                              [this] { MarkOrUnmarkNotStarted(true); });
    btn_Undo = AddPushButton(BottomPanel, "btn_Undo", "ZuruecksetzenTOK", UndoTexts.Title,
                             [this] { MarkOrUnmarkNotStarted(false); });
    for (TZNButton* button : {btn_Start, btn_Undo}) button->setMinimumWidth(120);
    BottomPanel->Items->addStretch();
    BottomPanel->show();
}

void TQVRptZielSIStationenNotStartedForm::AddSearchField() {
    auto* const panel = new TZNMenuPanel(Qt::Horizontal);
    panel->Items->setContentsMargins(BarMargin, 0, BarMargin, 0);
    AuswahlMenu->Items->addWidget(panel);
    miSuchen = AddAuswahlSearch(panel, *tvReportAuswahl);
}

void TQVRptZielSIStationenNotStartedForm::EnableControls(bool enable) {
    BottomPanel->setEnabled(enable);
    TZielListForm::EnableControls(enable);
}

// --- A run ---

void TQVRptZielSIStationenNotStartedForm::CheckNotStartedEingabe() {
    if (std::ranges::none_of(punchKinds_,
                             [](const TPunchKind& art) { return art.Box->isChecked(); })) {
        ShowFehlerAbort(this, "Keine Stempel ausgewaehlt");
    }
    if (tvReportAuswahl->SelectedCount() == 0) {
        ShowFehlerAbort(this, "Keine Teilnehmer ausgewaehlt");
    }
}

void TQVRptZielSIStationenNotStartedForm::MarkOrUnmarkNotStarted(bool setNotStarted) {
    ClearDlgFehler();
    CheckNotStartedEingabe();
    DoSetNotStartedReport = setNotStarted;
    const QScopedValueRollback running(isRunning_, true);
    miRefreshClick();
}

void TQVRptZielSIStationenNotStartedForm::RefreshReport() {
    SetListTitel();
    ZoomChanged();
    if (isRunning_) return TZielListForm::RefreshReport();
    ShowInstruction("Pruefen Sie links die Einstellungen.\\\\nFalls noetig, waehlen Sie die "
                    "gewuenschten Teilnehmer aus der Liste.\\\\nKlicken Sie dann auf Start!");
}

void TQVRptZielSIStationenNotStartedForm::BeforeWrite() {
    TZielListForm::BeforeWrite();
    TeilnListe.clear();
    startedAfterAll_.clear();
    doubtful_.clear();
    yetToStart_.clear();
    check_.emplace(*AktWK(), Snapshot());
    stationPunchCount_ = 0;

    ReportWriter.WriteLeer();
    WriteBoldLine(MLText(RunTextsOf(DoSetNotStartedReport).Title) + "  " +
                  TimeOfDayText(QDateTime::currentDateTime()));
    ReportWriter.WriteLog(MLText("Anzahl ausgewaehlte Teilnehmer") + ": " + fld_Anz->Caption());
    ReportWriter.WriteLog(MLText(StempelCaption));
    for (const auto& [box, opTyp, countText] : punchKinds_) {
        QString line = "    " + box->text() + ": " + MLText(box->isChecked() ? "Ja" : "Nein");
        if (box->isChecked()) {
            const int count = check_->Sightings().CountStationPunchesOfRace(opTyp);
            stationPunchCount_ += count;
            line += QString("  %1 %2").arg(MLText(countText)).arg(count);
        }
        ReportWriter.WriteLog(line);
    }
    WriteStations();
    ReportWriter.WriteLog(" ");
    ReportWriter.WriteLog(MLText("Anzahl eingelesene Chips:") + ' ' +
                          QString::number(CountReadChips(Snapshot())));
    ReportWriter.WriteLog(" ");
}

const TQVRptZielSIStationenNotStartedForm::TPunchKind*
TQVRptZielSIStationenNotStartedForm::FindChosenPunchKind(int opTyp) const {
    const auto art = std::ranges::find(punchKinds_, opTyp, &TPunchKind::opTyp);
    return art != punchKinds_.end() && art->Box->isChecked() ? &*art : nullptr;
}

// Lists the stations that were read, so that users notice a missing one. Runners seen only by that
// station would be marked as not started.
void TQVRptZielSIStationenNotStartedForm::WriteStations() {
    ReportWriter.WriteLog(MLText("Ausgelesene Stationen dieser Arten:"));
    bool hasAny = false;
    for (const TReadStation& station : check_->Sightings().Stations()) {
        if (!FindChosenPunchKind(GetSIModeOpTyp(station.ModeId))) continue;
        hasAny = true;
        QString line = QString("    %1 %2 (%3): ")
                           .arg(GetSIStationModeName(station.ModeId))
                           .arg(station.CodeNr)
                           .arg(station.Boardnumber);
        line += MLText("%1 Stempel, davon %2 von einem anderen Tag")
                    .arg(station.PunchCount)
                    .arg(station.OldPunchCount);
        if (station.LeseZeit.isValid()) {
            line += MLText(", gelesen %1").arg(MomentText(station.LeseZeit));
        }
        ReportWriter.WriteLog(line);
    }
    if (!hasAny) ReportWriter.WriteLog("    " + MLText("Keine"));
}

// Start, check and clear punches count only if the user has chosen them or if they came by radio.
std::optional<TSighting> TQVRptZielSIStationenNotStartedForm::FindStartEvidence(
    const TFinishCheck& check, const TZielLaeufer& laeufer, bool isSure) const {
    for (const TSighting& punch : check.Sightings().SightingsOf(laeufer)) {
        const bool isOnTheWay = punch.opTyp == OpTyp::Control || punch.opTyp == OpTyp::Finish;
        if (punch.IsSure == isSure &&
            (punch.IsRadio || isOnTheWay || FindChosenPunchKind(punch.opTyp)))
            return punch;
    }
    const std::optional<TSighting> ziel = check.FindZielStempelWithoutZeitnahme(laeufer);
    return ziel && ziel->IsSure == isSure ? ziel : std::nullopt;
}

bool TQVRptZielSIStationenNotStartedForm::CollectIfUncertain(const TZielLaeufer& laeufer) {
    if (FindStartEvidence(*check_, laeufer, false)) {
        doubtful_.push_back(&laeufer);
    } else if (check_->IsYetToStart(laeufer)) {
        yetToStart_.push_back(&laeufer);
    } else {
        return false;
    }
    return true;
}

void TQVRptZielSIStationenNotStartedForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    if (!TFinishCheck::TakesPart(*laeufer.Staffel) || check_->IsCardReadAfterRun(laeufer) ||
        laeufer.HasZeit()) {
        return;
    }
    const bool isMarked = laeufer.NCKen() == Wertung::NichtAngetreten;
    if (FindStartEvidence(*check_, laeufer, true)) {
        if (DoSetNotStartedReport && isMarked) startedAfterAll_.push_back(laeufer.IdNr);
        return;
    }
    // A runner with a finish has run, even if he has no leg time because a handover is missing.
    const bool isOpen = laeufer.NCKen() == Wertung::OK && laeufer.Ziel == Zeit::Keine;
    if (DoSetNotStartedReport ? !isOpen || stationPunchCount_ == 0 : !isMarked) return;
    if (DoSetNotStartedReport && CollectIfUncertain(laeufer)) return;
    WriteTeilnZeile(laeufer);
    TeilnListe.push_back(laeufer.IdNr);
}

void TQVRptZielSIStationenNotStartedForm::WriteUncertainRunners() {
    const TSightingText seenText(*AktWK());
    if (!doubtful_.empty()) {
        WriteBoldLine(MLText("Nicht markiert, weil ein Stempel vielleicht von diesem Lauf ist:") +
                      ' ' + QString::number(doubtful_.size()));
        for (const TZielLaeufer* laeufer : doubtful_) {
            WriteTeilnZeile(*laeufer);
            ReportWriter.WriteLog(
                "        " + seenText(*FindStartEvidence(*check_, *laeufer, false), Formats()));
        }
        ReportWriter.WriteLog(" ");
    }
    if (!yetToStart_.empty()) {
        WriteBoldLine(MLText("Nicht markiert, weil der Start noch bevorsteht:") + ' ' +
                      QString::number(yetToStart_.size()));
        for (const TZielLaeufer* laeufer : yetToStart_) WriteTeilnZeile(*laeufer);
        ReportWriter.WriteLog(" ");
    }
}

void TQVRptZielSIStationenNotStartedForm::AfterWrite() {
    if (!startedAfterAll_.empty()) {
        TCardTables db(*AktWK());
        SetNotStartedAndListSkipped(db, startedAfterAll_, false);
    }
    ReportWriter.WriteLog(" ");
    if (DoSetNotStartedReport && stationPunchCount_ == 0) {
        return WriteBoldLine(
            MLText("+++ Niemand wurde markiert: Es gibt keine Stempel der gewaehlten "
                   "Arten. Lesen Sie zuerst die Stationen aus."));
    }
    WriteBoldLine(MLText("Anzahl Teilnehmer") + ": " + QString::number(TeilnListe.size()));
    WriteUncertainRunners();

    const TRunTexts& texts = RunTextsOf(DoSetNotStartedReport);
    if (TeilnListe.empty()) return WriteBoldLine(MLText(texts.Nobody));
    QString question = MLText(texts.Question).arg(TeilnListe.size());
    // No station can have seen a runner without a card number.
    const auto withoutChip = std::ranges::count_if(
        TeilnListe, [&](int idNr) { return Snapshot().FindLaeufer(idNr)->ChipNr <= 0; });
    if (DoSetNotStartedReport && withoutChip > 0) {
        question += ' ' + MLText("%1 davon haben keine Chipnummer und sind vielleicht doch "
                                 "unterwegs.")
                              .arg(withoutChip);
    }
    bool isWanted = false;
    {
        const TWaitCursor usual(false);
        isWanted = FrageNein(this, windowTitle(), question);
    }
    isWanted ? ChangeResultCodesOfListedRunners() : WriteBoldLine(MLText("+++ Aktion abgebrochen"));
}

// Skips runners who came in or were seen while the user was answering the question.
void TQVRptZielSIStationenNotStartedForm::ChangeResultCodesOfListedRunners() {
    const TZielSnapshot snapshot(*AktWK(), Formats().NameLayout);
    const TFinishCheck check(*AktWK(), snapshot);
    const auto seen = std::ranges::stable_partition(TeilnListe, [&](int idNr) {
        const TZielLaeufer* const laeufer = snapshot.FindLaeufer(idNr);
        return laeufer && !FindStartEvidence(check, *laeufer, true);
    });
    std::vector<int> unchanged(seen.begin(), seen.end());
    TeilnListe.erase(seen.begin(), seen.end());

    TCardTables db(*AktWK());
    for (const int idNr : SetNotStartedAndListSkipped(db, TeilnListe, DoSetNotStartedReport)) {
        unchanged.push_back(idNr);
    }
    WriteBoldLine("***** " + MLText(RunTextsOf(DoSetNotStartedReport).Done));
    if (unchanged.empty()) return;
    WriteBoldLine("+++ " + MLText("Ausser diesen, die einen Stempel, eine Zielzeit oder "
                                  "eine andere Wertung haben:"));
    for (const int idNr : unchanged) WriteTeilnZeile(*Snapshot().FindLaeufer(idNr));
}

void TQVRptZielSIStationenNotStartedForm::WriteBoldLine(const QString& text) {
    ReportWriter.WriteLog(RptMark::Bold + text);
    ReportWriter.WriteLog(" ", true);
}
