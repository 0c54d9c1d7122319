#include "entries/MoveKat.h"

#include "tables/DatasetGuards.h"
#include "tables/FilterText.h"

int MoveKategorie(TStaffelTables& staffeln, int katNrVon, TDataSet& katDB) {
    const QVariant katNrNach = katDB.FieldByName("KatNr").Value();
    int moved = 0;
    {
        TOwnTable& teams = staffeln.Teiln;
        const TFilterGuard filter(teams);
        teams.SetFilter(FilterText("KatNr", katNrVon));
        teams.SetFiltered(true);
        // A team that was moved isn't among them any more, so it is always the first one's turn.
        for (teams.First(); !teams.IsEmpty(); teams.First()) {
            teams.SetValues(teams.FieldList("KatNr"), {katNrNach});
            ++moved;
        }
    }
    if (moved > 0) staffeln.AdjustKategorie(katDB);
    return moved;
}
