#include "entries/rules/MoveKat.h"

#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"

int MoveAndAdjustTeamsToKat(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB) {
    const QVariant katNrNach = katDB.FieldByName(Kat::KatNr).Value();
    TTableCursor& teams = staffeln.Teiln;
    const std::set<int> moved = TeamIdNrsOfKat(teams, katNrVon);
    for (const int team : moved) {
        teams.Locate(Teiln::IdNr, team);
        teams.StoreValues(teams.FieldList(Teiln::KatNr), {katNrNach});
    }
    if (!moved.empty()) staffeln.AdjustTeamsOfKat(katDB);
    return static_cast<int>(moved.size());
}

QStringList DuplicateTeamNames(const TMldStaffeln& staffeln) {
    QStringList names, doppelte;
    for (const TMldStaffel* const staffel : staffeln) {
        if (staffel->Club->ClubNr <= VakantClubNr || staffel->StBez.isEmpty()) continue;
        (names.contains(staffel->Name()) ? doppelte : names) += staffel->Name();
    }
    doppelte.removeDuplicates();
    return doppelte;
}
