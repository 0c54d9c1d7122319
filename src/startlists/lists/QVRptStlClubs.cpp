#include "startlists/lists/QVRptStlClubs.h"

#include "data/race/ListClub.h"
#include "reports/window/MailItems.h"

static constexpr int MailCode = 4090202;

TQVRptStlClubsForm::TQVRptStlClubsForm(QWidget* owner)
    : TQVRptStlBaseForm(owner, "QVRptStlClubsForm", "Startliste nach Vereinen", 4090002) {
    AuswahlClubs();
    InitSubIndexes({ByStartNr, ByKat, ByEntry});
    OfferEMails(*this, MailCode);
}

void TQVRptStlClubsForm::WriteRecord(int clubNr, TGridRecord) {
    const auto staffeln =
        Liste().Staffeln([&](const TRaceTeam& s) { return ListClubNr(*s.Club) == clubNr; });
    if (!staffeln.empty()) WriteStaffeln(ClubGruppe(*staffeln.front(), staffeln.size()), staffeln);
}
