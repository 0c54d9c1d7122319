#include "entries/rules/MoveKat.h"

#include "data/schema/FieldNames.h"
#include "entries/rules/KatLaeufer.h"
#include "tables/dataset/DatasetGuards.h"
#include "tables/dataset/FilterText.h"

int MoveKategorie(TStaffelTables& staffeln, int katNrVon, TKarteiTable& katDB) {
    const QVariant katNrNach = katDB.FieldByName(Kat::KatNr).Value();
    const TRaceKat kat = ReadKat(katDB);
    const std::optional<TRaceKat> former = FindKat(katNrVon, katDB);
    int moved = 0;
    {
        TOwnTable& teams = staffeln.Teiln;
        const TFilterGuard filter(teams);
        teams.SetFilter(FilterText(Teiln::KatNr, katNrVon));
        teams.SetFiltered(true);
        // A team that was moved isn't among them any more, so it is always the first one's turn.
        for (teams.First(); !teams.IsEmpty(); teams.First()) {
            if (former) TakeOverStarts(staffeln, *former, kat);
            teams.SetValues(teams.FieldList(Teiln::KatNr), {katNrNach});
            ++moved;
        }
    }
    if (moved > 0) staffeln.AdjustKategorie(katDB);
    return moved;
}
