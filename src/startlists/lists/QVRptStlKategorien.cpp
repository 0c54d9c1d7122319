/*
 * Prints one block for each selected class, with the class header above its teams.
 */
#include "startlists/lists/QVRptStlKategorien.h"

static constexpr int LinesPerTeam = 8;

TQVRptStlKategorienForm::TQVRptStlKategorienForm(QWidget* owner, const char* name)
    : TQVRptStlBaseForm(owner, name, "Startliste nach Kategorien", 4090001) {
    DefineKatAuswahl();
    InitSubIndexes({ByStartNr, ByClub, ByEntry});
    ReportWriter.TeilnReportTyp = trtKategorie;
    DefineKatXMLExport();
}

void TQVRptStlKategorienForm::WriteRecord(int katNr, TGridRecord) {
    const TRaceKat* const kat = Startliste().FindKat(katNr);
    const auto staffeln = Startliste().Staffeln([&](const TRaceTeam& s) { return s.Kat == kat; });
    // kat is null if the number isn't found. The filter then picks teams without a class, so kat
    // needs its own check.
    if (!kat || staffeln.empty()) return;
    WriteStaffeln(KatHeader(*kat, {}, staffeln.size(), kat->StartZ1), staffeln, LinesPerTeam);
}
