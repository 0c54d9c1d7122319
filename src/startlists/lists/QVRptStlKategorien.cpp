#include "startlists/lists/QVRptStlKategorien.h"

static constexpr int LinesPerTeam = 8;

TQVRptStlKategorienForm::TQVRptStlKategorienForm(QWidget* owner, const char* name)
    : TQVRptStlBaseForm(owner, name, "Startliste nach Kategorien", 4090001) {
    AuswahlKategorien();
    InitSubIndexes({ByStartNr, ByClub, ByEntry});
    ReportWriter.TeilnReportTyp = trtKategorie;
    OfferKatXML();
}

void TQVRptStlKategorienForm::WriteRecord(int katNr, TGridRecord) {
    const TRaceKat* const kat = Liste().FindKat(katNr);
    const auto staffeln = Liste().Staffeln([&](const TRaceTeam& s) { return s.Kat == kat; });
    if (!kat || staffeln.empty()) return;
    WriteStaffeln(KatGruppe(*kat, {}, staffeln.size(), kat->StartZ1), staffeln, LinesPerTeam);
}
