#include "entries/rules/MoveKat.h"

#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"

int MoveKategorie(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB) {
    const QVariant katNrNach = katDB.FieldByName(Kat::KatNr).Value();
    TOwnTable& teams = staffeln.Teiln;
    const std::set<int> moved = IdNrsOf(teams, katNrVon);
    TStartWechsel starts(staffeln, katDB);
    for (const int team : moved) {
        if (!teams.Locate(Teiln::IdNr, team)) continue;
        teams.SetValues(teams.FieldList(Teiln::KatNr), {katNrNach});
        starts.TakeOver(katNrVon);
    }
    if (!moved.empty()) staffeln.AdjustKategorie(katDB);
    return static_cast<int>(moved.size());
}
