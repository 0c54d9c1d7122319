#include "entries/rules/MoveKat.h"

#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"

int MoveKategorie(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB) {
    const QVariant katNrNach = katDB.FieldByName(Kat::KatNr).Value();
    TOwnTable& teams = staffeln.Teiln;
    const std::set<int> moved = IdNrsOf(teams, katNrVon);
    for (const int team : moved) {
        teams.Locate(Teiln::IdNr, team);
        teams.SetValues(teams.FieldList(Teiln::KatNr), {katNrNach});
    }
    if (!moved.empty()) staffeln.AdjustKategorie(katDB);
    return static_cast<int>(moved.size());
}
