#include "startlists/restart/QVRptStlRestartKategorien.h"

#include "framework/controls/AddControls.h"

static constexpr int ByStartzeit = 0; // index of the sort order

TQVRptStlRestartKategorienForm::TQVRptStlRestartKategorienForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlRestartKategorienForm",
                        "Neustart - Startliste nach Kategorien", 4090011, zlLaeufer) {
    DefineRestartLegAuswahl();
    InitSubIndexes({{"Startzeit", Teiln::ByKatNr}, ByStartNr, ByClub});
    ReportWriter.TeilnReportTyp = trtKategorie;
    DefineKatXMLExport();

    TZNGroupbox* const group = AddGroup(tbReportLeft, "gb_RptAuswZeiten", "Welche Startzeiten?");
    rb_ZeitenAlle = AddRadioButton(group, "rb_ZeitenAlle", "Alle");
    rb_ZeitenNormal = AddRadioButton(group, "rb_ZeitenNormal", "nur Zeitstart");
    rb_ZeitenNotstart = AddRadioButton(group, "rb_ZeitenNotstart", "nur Notstart");
    rb_ZeitenAlle->setChecked(true);
}

bool TQVRptStlRestartKategorienForm::PassesStartFilter(const TRaceLeg& strecke) const {
    return rb_ZeitenAlle->isChecked() ||
           strecke.IsFixedToNotstart == rb_ZeitenNotstart->isChecked();
}

void TQVRptStlRestartKategorienForm::WriteRecord(int, TGridRecord row) {
    const TKatLeg leg = RestartLegOf(row);
    const TRaceKat* const kat = Startliste().FindKat(leg.KatNr);
    if (!kat || !kat->IsRestartLeg(leg.LNr)) return;
    auto staffeln = Startliste().Staffeln(
        [&](const TRaceTeam& s) { return s.Kat == kat && PassesStartFilter(s.Leg(leg.LNr)); });
    std::vector<TStlStart> ohneStart;
    if (fld_RptSubIndex->currentIndex() == ByStartzeit) {
        ohneStart = TStartliste::RestartLaeufer(staffeln, leg.LNr);
        const auto start = [&](const TRaceTeam* s) { return s->Leg(leg.LNr).Start; };
        std::erase_if(staffeln, [&](const TRaceTeam* s) { return start(s) == Zeit::Keine; });
        std::ranges::stable_sort(staffeln, {}, [&](const TRaceTeam* s) {
            return std::pair(start(s), s->StartNr.toInt());
        });
    }
    std::erase_if(ohneStart, [](const TStlStart& start) { return !start.LacksStart(); });
    if (staffeln.empty() && ohneStart.empty()) return;
    const QString zusatz = "  " + MLText("QV_Strecke") + ' ' + QString::number(leg.LNr);
    const auto starts = TStartliste::RestartLaeufer(staffeln, leg.LNr);
    WriteStarts(KatHeader(*kat, zusatz, staffeln.size(), kat->RestartZ[leg.LNr]), starts);
    WriteMissingStarts(ohneStart);
    WriteOutdatedStarts(starts);
}
