#include "startlists/restart/QVRptStlRestartClubs.h"

#include "data/race/ListClub.h"

TQVRptStlRestartClubsForm::TQVRptStlRestartClubsForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlRestartClubsForm", "Neustart - Startliste nach Vereinen",
                        4090012, zlLaeufer) {
    AuswahlClubs();
    InitSubIndexes({ByStartNr, ByKat, ByEntry});
}

void TQVRptStlRestartClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const auto starts = TStartliste::RestartLaeufer(
        Liste().Staffeln([&](const TRaceTeam& s) { return ListClubNr(*s.Club) == clubNr; }));
    if (starts.empty()) return;
    WriteStarts(ClubGruppe(*starts.front().Staffel, starts.size()), starts);
    WriteNeueStarts(starts);
}
