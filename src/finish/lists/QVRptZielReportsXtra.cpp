#include "finish/lists/QVRptZielReportsXtra.h"

#include "data/rules/XtraLNr.h"
#include "framework/controls/AddControls.h"
#include "framework/formats/RptFontStyle.h"
#include "framework/grid/GridCells.h"

static constexpr int KeysPerTeam = 100;

// By TXtraVerdict.
static constexpr const char* VerdictTexts[] = {
    "Xtra-Strecke nicht im Ziel",
    "Xtra-Strecke nicht in Wertung",
    "Xtra-Strecke: nicht die schnellste Zeit zugeordnet",
    "OK",
};

static bool IsToCheck(const TZielStaffel& staffel, const TXtraStrecke& strecke) {
    return !staffel.IsVakant && strecke.Gesamtzeit.ncKen != Wertung::NichtAngetreten;
}

TQVRptZielReportsXtraForm::TQVRptZielReportsXtraForm(QWidget* owner)
    : TZielListForm(owner, "QVRptZielReportsXtraForm",
                    {.Title = "Zuordnung der Xtra-Strecken", .ReportId = 5060005, .Help = 5060}) {
    MemAuswahl({{Ausw::IdNr, ftInteger},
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

void TQVRptZielReportsXtraForm::AppendAuswahlRows() {
    for (const TZielStaffel& staffel : Stand().Staffeln()) {
        for (const TXtraStrecke& strecke : staffel.XtraStrecken) {
            if (!IsToCheck(staffel, strecke)) continue;
            AppendAuswahlRow({}, {{Ausw::IdNr, staffel.IdNr * KeysPerTeam + strecke.Leg},
                                  {Ausw::StartNr, staffel.StartNr},
                                  {Ausw::LNr, strecke.Leg},
                                  {Ausw::KatKurz, staffel.Kat->KatKurz},
                                  {Ausw::Club, staffel.Club.OrtAbk},
                                  {Ausw::StBez, staffel.StBez},
                                  {Ausw::Start, staffel.Kat->StartZ1}});
        }
    }
}

void TQVRptZielReportsXtraForm::WriteRecord(int key, TGridRecord) {
    const TZielStaffel* const staffel = Stand().FindStaffel(key / KeysPerTeam);
    if (!staffel) return;
    const auto strecke =
        std::ranges::find(staffel->XtraStrecken, key % KeysPerTeam, &TXtraStrecke::Leg);
    if (strecke == staffel->XtraStrecken.end() || !IsToCheck(*staffel, *strecke)) return;
    const TXtraVerdict verdict = GetXtraVerdict(*staffel, *strecke);
    if (verdict == TXtraVerdict::OK && fld_ErrorsOnly->isChecked()) return;

    const std::vector<const TZielLaeufer*> runners = LaeuferOfLeg(*staffel, strecke->Leg);
    ReportWriter.WriteCondFF(int(runners.size()) + 1);
    WriteTeamZeile(*staffel, *strecke, verdict);
    for (const TZielLaeufer* laeufer : runners) WriteLaeuferZeile(*laeufer);
    ReportWriter.WriteLeer();
}

void TQVRptZielReportsXtraForm::WriteTeamZeile(const TZielStaffel& staffel,
                                               const TXtraStrecke& strecke, TXtraVerdict verdict) {
    TReportFelder zeile(ReportWriter, 1);
    WriteStaffelFelder(zeile, staffel);
    zeile.WriteFeld(Style().ZeitText(staffel.Kat->StartZ1), Feld::Startzeit);
    zeile.WriteFeld(strecke.Gesamtzeit.RptText(), Feld::Gesamtzeit);
    zeile.WriteFeld(LegText(strecke.Leg), Feld::LNr);
    zeile.WriteFeld(MLText(VerdictTexts[int(verdict)]), Feld::Text);
    zeile.WriteList(staffel.IdNr);
}

// "31:20", "Fehlst(31:20)", "---"
static QString ZeitText(TWKZeit zeit) {
    if (zeit.IsNull()) return "---";
    const QString text = zeit.RptText();
    const int ncKen = std::exchange(zeit.ncKen, 0);
    if (ncKen == 0 || ncKen == Wertung::NichtAngetreten || zeit.IsNull()) return text;
    return text + '(' + zeit.RptText() + ')';
}

void TQVRptZielReportsXtraForm::WriteLaeuferZeile(const TZielLaeufer& laeufer) {
    TReportFelder zeile(ReportWriter, 2);
    WriteLaeuferFelder(zeile, laeufer);
    if (!laeufer.IsXtra()) zeile.WriteFeld(RptMark::Bold + LegText(laeufer.LNr), Feld::LNr);
    zeile.WriteFeld(ZeitText(laeufer.Einzelzeit), Feld::Zeit);
    zeile.WriteList(laeufer.IdNr);
}
