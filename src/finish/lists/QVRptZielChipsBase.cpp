#include "finish/lists/QVRptZielChipsBase.h"

#include "data/competition/QVWKDaten.h"
#include "framework/formats/RptFontStyle.h"

static constexpr int StempelLayout = 2;
static constexpr int MostPunches = 64; // a runner's rows have room for at least so many

TQVRptZielChipsBaseForm::TQVRptZielChipsBaseForm(QWidget* owner, const char* name,
                                                 const TListInfo& info)
    : TZielListForm(owner, name, info), reportId_(info.ReportId) {
    SetListInfo({.Help = 5070});
    if (reportId_ != ChipReport::Daze99) DefineLaeuferAuswahl(WithReserve);
}

void TQVRptZielChipsBaseForm::SetListTitel() {
    TZielListForm::SetListTitel();
    ReportWriter.HTMLColorZeile[1] = IsStempelReport();
}

void TQVRptZielChipsBaseForm::BeforeWrite() {
    TZielListForm::BeforeWrite();
    const TWKZeit anzeige = Formats().Anzeige;
    ChipTeilnRpt.emplace(*AktWK(), -1, anzeige.WKZeitFormat, anzeige.WKZeitAbs && !IsSollReport());
    ChipTeilnRpt->AddReservePosten(PosReservDB);
    RptAnzStempelSpalten = ReportWriter.GetAnzReihenFelder(StempelLayout, Feld::Stempel);
}

// --- Cards ---

bool TQVRptZielChipsBaseForm::LoadChipTeilnRpt(const TZielLaeufer& laeufer) {
    ChipTeilnRpt->IdNr = laeufer.IdNr;
    if (!laeufer.IsChipRead || !ChipTeilnRpt->ReadFromDB(ChipDB)) return false;
    ChipTeilnRpt->Check({laeufer.Bahn->Sollposten, laeufer.Start, laeufer.Ziel});
    return true;
}

// --- Lines ---

void TQVRptZielChipsBaseForm::ProcessLaeufer(const TZielLaeufer& laeufer) {
    if (!IsStempelReport()) return WriteTeilnZeile(laeufer);
    if (!LoadChipTeilnRpt(laeufer)) return;
    if (IsSollReport()) ChipTeilnRpt->CalcErgStempel();
    if (!AcceptChip()) return;
    if (RptAnzStempelSpalten == 0) return WriteTeilnZeile(laeufer);

    const std::vector<TCell> cells = PunchCells();
    ReportWriter.WriteCondFF((int(cells.size()) - 1) / RptAnzStempelSpalten * 2 + 2);
    WriteTeilnZeile(laeufer);
    WritePunchRows(cells);
}

TReportFelder TQVRptZielChipsBaseForm::BuildLaeuferZeile(const TZielLaeufer& laeufer) {
    TReportFelder zeile = TZielListForm::BuildLaeuferZeile(laeufer);
    if (!IsStempelReport()) return zeile;
    const TListFormats formats = Formats();
    zeile.WriteFeld(TimeOfDayText(ChipTeilnRpt->ManuellZeit), Feld::Manzeit);
    for (const auto& [feld, punch] : {std::pair(Feld::ClearStempel, ChipTeilnRpt->ClearStempel),
                                      {Feld::CheckStempel, ChipTeilnRpt->CheckStempel},
                                      {Feld::StartStempel, ChipTeilnRpt->StartStempel},
                                      {Feld::ZielStempel, ChipTeilnRpt->ZielStempel}}) {
        zeile.WriteFeld(formats.ZeitText(punch.CodeZeit), feld);
    }
    return zeile;
}

// Returns the card's punches and the finish. For the list "Fehlstempel", returns the controls of
// the course, the finish and, after a gap, the punches at other controls.
std::vector<TQVRptZielChipsBaseForm::TCell> TQVRptZielChipsBaseForm::PunchCells() const {
    const TChipSatz& card = *ChipTeilnRpt;
    // The list "Fehlstempel" shows times from the start: runners know how long they were out.
    const int from = IsSollReport() && card.Start <= Zeit::Max ? card.Start : 0;
    const auto zeitText = [&](int zeit) {
        return card.StempelZeitStr(zeit <= Zeit::Max ? zeit - from : zeit);
    };
    std::vector<TCell> cells;
    for (int i = 0; i < card.Stempel.Count(); ++i) {
        const QString mark =
            card.Stempel[i].IsFromEarlierRun ? QString(RptMark::Italic) : QString();
        cells.push_back({mark + QString("%1(%2)").arg(i + 1).arg(card.CodeNrStr(i)),
                         mark + zeitText(card.Stempel[i].CodeZeit)});
    }
    cells.push_back({MLText("Z_Finishpunch"), zeitText(card.Ziel)});
    if (!card.FehlendeStempel.empty()) cells.emplace_back();
    for (int i = 0; i < card.FehlendeStempel.Count(); ++i) {
        cells.push_back({RptMark::Italic + ('*' + card.FehlCodeNrStr(i)),
                         RptMark::Italic + zeitText(card.FehlendeStempel[i].CodeZeit)});
    }
    return cells;
}

void TQVRptZielChipsBaseForm::WritePunchRows(const std::vector<TCell>& cells) {
    const int RptMaxAnzPostenZeilen = MostPunches / RptAnzStempelSpalten + 1;
    const int count = std::min(int(cells.size()), RptMaxAnzPostenZeilen * RptAnzStempelSpalten);
    for (int first = 0; first < count; first += RptAnzStempelSpalten) {
        for (const QString TCell::*text : {&TCell::Code, &TCell::Zeit}) {
            TReportFelder zeile(ReportWriter, StempelLayout);
            for (int i = first; i < std::min(first + RptAnzStempelSpalten, count); ++i) {
                zeile.WriteFeld(cells[i].*text, Feld::Stempel, i - first + 1);
            }
            zeile.WriteList(TReportZeile::Fortsetzung);
        }
    }
}

void TQVRptZielChipsBaseForm::WriteHintIfNoChipsFound() {
    if (!TeilnGefunden) WriteBetweenBlankLines(" - " + MLText("Keine Chips gefunden") + " - ");
}
