#include "startlists/restart/QVRptStlRestartClubs.h"

#include "data/race/ListClub.h"

TQVRptStlRestartClubsForm::TQVRptStlRestartClubsForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlRestartClubsForm", "Neustart - Startliste nach Vereinen",
                        4090012, zlLaeufer) {
    DefineClubAuswahl();
    InitSubIndexes({ByStartNr, ByKat, ByEntry});
}

void TQVRptStlRestartClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const auto starts = TStartliste::RestartLaeufer(
        Startliste().Staffeln([&](const TRaceTeam& s) { return ListClubNr(*s.Club) == clubNr; }));
    if (starts.empty()) return;
    WriteStarts(ClubHeader(*starts.front().Staffel, starts.size()), starts);
    WriteOutdatedStarts(starts);
}
