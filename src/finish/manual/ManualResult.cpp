#include "finish/manual/ManualResult.h"

#include "data/rules/LegResult.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/Wertung.h"

bool TManualResult::Clears(const TManualResult& stored) const {
    if (stored.IsEmpty()) return false;
    return (NCKen == Wertung::NichtAngetreten && stored.NCKen != Wertung::NichtAngetreten) ||
           (IsEmpty() && stored.Ziel != Zeit::Keine);
}

static int ZielOf(const TDataSet& teilnDB, int leg) {
    const TField& ziel = teilnDB.FieldByName(Teiln::Ziel(leg));
    return ziel.IsNull() ? Zeit::Keine : ziel.AsInteger();
}

void StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed) {
    if (teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) {
        return WriteRunnerResult(teilnDB, teilnStDB, katDB, {typed.Ziel, typed.NCKen});
    }
    const int leg = GetTeilnStLNr(teilnStDB);
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();

    TOwnTable teams(teilnDB), runners(teilnStDB);
    TTableTransaction transaction({&teams, &runners});
    // Without the team WriteRunnerResult raises.
    const bool keepsZiel =
        typed.NCKen != 0 && typed.Ziel == Zeit::Keine && teams.Locate(Teiln::IdNr, team);
    WriteRunnerResult(teilnDB, teilnStDB, katDB,
                      {.Ziel = keepsZiel ? ZielOf(teams, leg) : typed.Ziel,
                       .NCKen = typed.NCKen,
                       .IsHandover = leg < anzL});
    if (typed.NCKen == Wertung::NichtAngetreten && teams.Locate(Teiln::IdNr, team)) {
        teams.Refresh();
        for (int later = leg + 1; later <= anzL; ++later) {
            if (ZielOf(teams, later) != Zeit::Keine) continue;
            SetLegResult(teams, katDB, later, {.NCKen = typed.NCKen});
        }
        teams.CheckBrowseMode();
    }
    transaction.Commit();
    teilnDB.Refresh();
}
