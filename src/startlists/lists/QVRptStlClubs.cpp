/*
 * Prints one block of teams for each selected club, headed by the club and its number of teams.
 */
#include "startlists/lists/QVRptStlClubs.h"

#include "data/race/ListClub.h"
#include "reports/window/MailItems.h"

static constexpr int MailCode = 4090202;

TQVRptStlClubsForm::TQVRptStlClubsForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlClubsForm", "Startliste nach Vereinen", 4090002) {
    DefineClubAuswahl();
    InitSubIndexes({ByStartNr, ByKat, ByEntry});
    DefineEMailMenu(*this, MailCode);
}

void TQVRptStlClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const auto staffeln =
        Startliste().Staffeln([&](const TRaceTeam& s) { return ListClubNr(*s.Club) == clubNr; });
    // The header takes its club from the first team, so front() needs at least one.
    if (!staffeln.empty()) WriteStaffeln(ClubHeader(*staffeln.front(), staffeln.size()), staffeln);
}
