#include "finish/lists/QVRptZielSIStationenNotStarted.h"

#include "finish/checks/BatchCorrections.h"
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
                                "Die angezeigten Teilnehmer haben keinen Stempel und werden jetzt "
                                "als nicht gestartet gewertet.",
                                "Diese Teilnehmer wurden als nicht gestartet gewertet.",
                                "+++ Es wurden keine fehlenden Teilnehmer gefunden."};
constexpr TRunTexts UndoTexts{
    "Nicht gestartete Teilnehmer zuruecksetzen",
    "Die angezeigten Teilnehmer haben keinen Stempel und werden wieder auf OK zurueckgesetzt.",
    "Diese Teilnehmer wurden wieder zurueckgesetzt.",
    "+++ Es wurden keine passenden Teilnehmer gefunden."};

const TRunTexts& TextsOf(bool setNotStarted) {
    return setNotStarted ? DetectTexts : UndoTexts;
}

// Not the records of their table: a long card fills several, and on a leg with extra runners the
// card that counts is there twice.
qsizetype CountReadChips(const TZielStand& stand) {
    qsizetype count = 0;
    for (const TZielStaffel& staffel : stand.Staffeln()) {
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
    AuswahlLaeufer(WithoutReserve,
                   {Ausw::IdNr, Ausw::StartNr, Ausw::LNr, Ausw::ChipNr, Ausw::Name, Ausw::Vorname,
                    Ausw::Start, Ausw::Ziel, Ausw::ncKen, Ausw::Club, Ausw::StBez, Ausw::KatKurz});
    BuildSearch();

    spReportLeft->SetOpenedLimits(SettingsWidth, 2 * SettingsWidth);
    gb_Settings->SetCaption("Nicht gestartete");
    TZNGroupbox* const group = AddGroup(gb_Settings, "gb_Stempel", StempelCaption);
    fld_CheckStempel = AddCheckbox(group, "fld_CheckStempel", "Pruefstempels");
    fld_StartStempel = AddCheckbox(group, "fld_StartStempel", "Startstempels");
    fld_ClearStempel = AddCheckbox(group, "fld_ClearStempel", "Loeschstempels");
    fld_CheckStempel->setChecked(true);
    fld_StartStempel->setChecked(true);
    arten_ = {{fld_CheckStempel, OpTyp::Check, "Anzahl Pruefstempel:"},
              {fld_StartStempel, OpTyp::Start, "Anzahl Startstempel:"},
              {fld_ClearStempel, OpTyp::Clear, "Anzahl Loeschstempel:"}};

    BottomPanel->Items->setContentsMargins(BarMargin, BarMargin, BarMargin, BarMargin);
    BottomPanel->Items->setSpacing(BarMargin);
    btn_Start = AddPushButton(BottomPanel, "btn_Start", "Start_Action", DetectTexts.Title,
                              [this] { Run(true); });
    btn_Undo = AddPushButton(BottomPanel, "btn_Undo", "ZuruecksetzenTOK", UndoTexts.Title,
                             [this] { Run(false); });
    for (TZNButton* button : {btn_Start, btn_Undo}) button->setMinimumWidth(120);
    BottomPanel->Items->addStretch();
    BottomPanel->show();
}

void TQVRptZielSIStationenNotStartedForm::BuildSearch() {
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
    if (std::ranges::none_of(arten_, [](const TStempelArt& art) { return art.Box->isChecked(); })) {
        ShowFehlerAbort(this, "Keine Stempel ausgewaehlt");
    }
    if (tvReportAuswahl->SelectedCount() == 0) {
        ShowFehlerAbort(this, "Keine Teilnehmer ausgewaehlt");
    }
}

void TQVRptZielSIStationenNotStartedForm::Run(bool setNotStarted) {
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
    ShowGridText("Pruefen Sie links die Einstellungen.\\\\nFalls noetig, waehlen Sie die "
                 "gewuenschten Teilnehmer aus der Liste.\\\\nKlicken Sie dann auf Start!");
}

void TQVRptZielSIStationenNotStartedForm::BeforeWrite() {
    TZielListForm::BeforeWrite();
    TeilnListe.clear();
    startedAfterAll_.clear();
    punches_.emplace(*AktWK());

    ReportWriter.WriteLeer();
    WriteResult(MLText(TextsOf(DoSetNotStartedReport).Title) + "  " +
                TimeOfDay(QDateTime::currentDateTime()));
    ReportWriter.WriteLog(MLText("Anzahl ausgewaehlte Teilnehmer") + ": " + fld_Anz->Caption());
    ReportWriter.WriteLog(MLText(StempelCaption));
    for (const auto& [box, opTyp, countText] : arten_) {
        QString line = "    " + box->text() + ": " + MLText(box->isChecked() ? "Ja" : "Nein");
        if (box->isChecked()) {
            line += QString("  %1 %2").arg(MLText(countText)).arg(punches_->CountAtStations(opTyp));
        }
        ReportWriter.WriteLog(line);
    }
    ReportWriter.WriteLog(" ");
    ReportWriter.WriteLog(MLText("Anzahl eingelesene Chips:") + ' ' +
                          QString::number(CountReadChips(Stand())));
    ReportWriter.WriteLog(" ");
}

bool TQVRptZielSIStationenNotStartedForm::HasStempel(const TZielLaeufer& laeufer) const {
    return std::ranges::any_of(arten_, [&](const TStempelArt& art) {
        return art.Box->isChecked() && punches_->WasAtStation(laeufer.ChipNr.toInt(), art.opTyp);
    });
}

void TQVRptZielSIStationenNotStartedForm::WriteLaeufer(const TZielLaeufer& laeufer) {
    if (!MayNotHaveStarted(laeufer)) return;
    const bool isMarked = laeufer.NCKen() == Wertung::NichtAngetreten;
    if (HasStempel(laeufer)) {
        if (DoSetNotStartedReport && isMarked) startedAfterAll_.push_back(laeufer.IdNr);
        return;
    }
    // Who has a finish has run, even when a missing handover leaves him without a leg time.
    const bool isOpen = laeufer.NCKen() == Wertung::OK && laeufer.Ziel == Zeit::Keine;
    if (DoSetNotStartedReport ? !isOpen : !isMarked) return;
    WriteTeilnZeile(laeufer);
    TeilnListe.push_back(laeufer.IdNr);
}

void TQVRptZielSIStationenNotStartedForm::AfterWrite() {
    if (!startedAfterAll_.empty()) {
        TCardTables db(*AktWK());
        SetNotStarted(db, startedAfterAll_, false);
    }
    ReportWriter.WriteLog(" ");
    WriteResult(MLText("Anzahl Teilnehmer") + ": " + QString::number(TeilnListe.size()));

    const TRunTexts& texts = TextsOf(DoSetNotStartedReport);
    if (TeilnListe.empty()) return WriteResult(MLText(texts.Nobody));
    bool isWanted = false;
    {
        const TWaitCursor usual(false);
        isWanted = FrageJaNein(this, windowTitle(), texts.Question);
    }
    isWanted ? StoreListed() : WriteResult(MLText("+++ Aktion abgebrochen"));
}

// Runners come in while the question is open.
void TQVRptZielSIStationenNotStartedForm::StoreListed() {
    TCardTables db(*AktWK());
    const std::vector<int> left = SetNotStarted(db, TeilnListe, DoSetNotStartedReport);
    WriteResult("***** " + MLText(TextsOf(DoSetNotStartedReport).Done));
    if (left.empty()) return;
    WriteResult("+++ " + MLText("Ausser diesen, die inzwischen geaendert wurden:"));
    for (const int idNr : left) WriteTeilnZeile(*Stand().FindLaeufer(idNr));
}

void TQVRptZielSIStationenNotStartedForm::WriteResult(const QString& text) {
    ReportWriter.WriteLog(RptMark::Bold + text);
    ReportWriter.WriteLog(" ", true);
}
