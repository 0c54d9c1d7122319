#include "finish/manual/ManualResult.h"

#include "data/rules/LegResult.h"
#include "data/rules/QVZeiten.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardCorrections.h"

bool TManualResult::Clears(const TManualResult& stored) const {
    if (stored.IsEmpty()) return false;
    return (NCKen == Wertung::NichtAngetreten && stored.NCKen != Wertung::NichtAngetreten) ||
           (IsEmpty() && stored.Ziel != Zeit::Keine);
}

static int ZielOf(const TDataSet& teilnDB, int leg) {
    const TField& ziel = teilnDB.FieldByName(Teiln::Ziel(leg));
    return ziel.IsNull() ? Zeit::Keine : ziel.AsInteger();
}

bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid) {
    const int leg = GetTeilnStLNr(teilnStDB);
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();

    TOwnTable teams(teilnDB), runners(teilnStDB);
    TOwnTable chips(TKarteiTable(teilnDB.DatabaseName(), Chip::Table));
    TTableTransaction transaction({&teams, &runners, &chips});
    if (!isValid()) return false;
    // "OK" is also what stands there when only a time is typed.
    if (typed.NCKen != Wertung::OK) {
        MarkCorrected(chips, teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    }
    if (teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) {
        WriteRunnerResult(teilnDB, teilnStDB, katDB, {typed.Ziel, typed.NCKen});
        transaction.Commit();
        return true;
    }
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
    return true;
}
