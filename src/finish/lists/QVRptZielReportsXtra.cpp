#include "finish/lists/QVRptZielReportsXtra.h"

#include "data/race/RaceFelder.h"
#include "data/rules/XtraLNr.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/RptFontStyle.h"
#include "framework/grid/GridCells.h"

static constexpr int KeysPerTeam = 100;

// Indexed by TXtraVerdict.
static constexpr const char* VerdictTexts[] = {
    "Xtra-Strecke nicht im Ziel",
    "Xtra-Strecke nicht in Wertung",
    "Xtra-Strecke: nicht die schnellste Zeit zugeordnet",
    "OK",
};

static bool MayHaveRunLeg(const TZielStaffel& staffel, int leg) {
    return !staffel.IsUnoccupied && staffel.Leg(leg).Gesamt.NCKen != Wertung::NichtAngetreten;
}

TQVRptZielReportsXtraForm::TQVRptZielReportsXtraForm(QWidget* owner)
    : TZielListForm(owner, "QVRptZielReportsXtraForm",
                    {.Title = "Zuordnung der Xtra-Strecken", .ReportId = 5060005, .Help = 5060}) {
    DefineMemAuswahl({{Ausw::IdNr, ftInteger},
                      {Ausw::StartNr, ftInteger},
                      {Ausw::LNr, ftInteger},
                      {Ausw::KatKurz, ftString},
                      {Ausw::Club, ftString},
                      {Ausw::StBez, ftString},
                      {Ausw::Start, ftInteger}},
                     {.Key = Ausw::IdNr, .SortBy = {Ausw::StartNr, Ausw::LNr}},
                     {{Ausw::StartNr, "Startnr", 80},
                      {Ausw::LNr, "QV_Strecke", 80},
                      {Ausw::KatKurz, "Kategorie", 100},
                      {Ausw::Club, "Club", 220},
                      {Ausw::StBez, "Bez", 80},
                      {Ausw::Start, "Start", 80, cvShown, ZeitCells()}});
    tvReportAuswahl->NoDataText = "Keine Staffeln mit Xtra-Strecken gefunden";
    gb_Staffeln = AddGroup(tbReportLeft, "gb_Staffeln", "Staffeln");
    fld_ErrorsOnly = AddCheckbox(gb_Staffeln, "fld_ErrorsOnly", "Nur moegliche Fehler");
    fld_ErrorsOnly->setChecked(true);
}

void TQVRptZielReportsXtraForm::FillMemAuswahl() {
    for (const TZielStaffel& staffel : Snapshot().Staffeln()) {
        for (const int leg : staffel.LegsWithXtra()) {
            if (!MayHaveRunLeg(staffel, leg)) continue;
            AppendAuswahlRow({}, {{Ausw::IdNr, staffel.IdNr * KeysPerTeam + leg},
                                  {Ausw::StartNr, staffel.StartNr},
                                  {Ausw::LNr, leg},
                                  {Ausw::KatKurz, staffel.Kat->KatKurz},
                                  {Ausw::Club, staffel.Club->Text(false)},
                                  {Ausw::StBez, staffel.StBez},
                                  {Ausw::Start, staffel.Kat->StartZ1}});
        }
    }
}

void TQVRptZielReportsXtraForm::WriteRecord(int key, TGridRecord) {
    const TZielStaffel* const staffel = Snapshot().FindStaffel(key / KeysPerTeam);
    const int leg = key % KeysPerTeam;
    if (!staffel || !std::ranges::count(staffel->LegsWithXtra(), leg) ||
        !MayHaveRunLeg(*staffel, leg)) {
        return;
    }
    const TXtraVerdict verdict = XtraLegVerdict(*staffel, leg);
    if (verdict == TXtraVerdict::OK && fld_ErrorsOnly->isChecked()) return;

    const std::vector<const TZielLaeufer*> runners = LaeuferOfLeg(*staffel, leg);
    ReportWriter.WriteCondFF(int(runners.size()) + 1);
    WriteTeamZeile(*staffel, leg, verdict);
    for (const TZielLaeufer* laeufer : runners) WriteLaeuferZeile(*laeufer);
    ReportWriter.WriteLeer();
}

void TQVRptZielReportsXtraForm::WriteTeamZeile(const TZielStaffel& staffel, int leg,
                                               TXtraVerdict verdict) {
    TReportFelder zeile(ReportWriter, 1);
    WriteStaffelFelder(zeile, staffel);
    zeile.WriteFeld(Formats().ZeitText(staffel.Kat->StartZ1), Feld::Startzeit);
    zeile.WriteFeld(staffel.Leg(leg).Gesamt.ToWKZeit(Formats().Anzeige.WKZeitFormat).RptText(),
                    Feld::Gesamtzeit);
    zeile.WriteFeld(LegText(leg), Feld::LNr);
    zeile.WriteFeld(MLText(VerdictTexts[int(verdict)]), Feld::Text);
    zeile.WriteList(staffel.IdNr);
}

// Returns e.g. "31:20", "Fehlst(31:20)" or "---".
static QString ZeitTextWithNCKen(TWKZeit zeit) {
    if (zeit.IsNull()) return "---";
    const QString text = zeit.RptText();
    const int ncKen = std::exchange(zeit.ncKen, 0);
    if (ncKen == 0 || ncKen == Wertung::NichtAngetreten || zeit.IsNull()) return text;
    return text + '(' + zeit.RptText() + ')';
}

void TQVRptZielReportsXtraForm::WriteLaeuferZeile(const TZielLaeufer& laeufer) {
    TReportFelder zeile(ReportWriter, 2);
    WriteLaeuferFelder(zeile, laeufer);
    if (!laeufer.Xtra) zeile.WriteFeld(RptMark::Bold + LegText(laeufer.LNr), Feld::LNr);
    zeile.WriteFeld(ZeitTextWithNCKen(laeufer.Einzel.ToWKZeit(Formats().Anzeige.WKZeitFormat)),
                    Feld::Zeit);
    zeile.WriteList(laeufer.IdNr);
}
