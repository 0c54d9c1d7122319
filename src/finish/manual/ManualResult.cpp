#include "finish/manual/ManualResult.h"

#include "data/rules/LegResult.h"
#include "data/rules/StaffelTexte.h"
#include "data/rules/TableChanges.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardCorrections.h"

bool TManualResult::Withdraws(const TManualResult& stored) const {
    return IsEmpty() && stored.NCKen != Wertung::OK && stored.Ziel != Zeit::Keine;
}

bool TManualResult::Clears(const TManualResult& stored) const {
    if (stored.IsEmpty()) return false;
    return (NCKen == Wertung::NichtAngetreten && stored.NCKen != Wertung::NichtAngetreten) ||
           (IsEmpty() && stored.Ziel != Zeit::Keine && !Withdraws(stored));
}

static TManualResult ResultIn(const TDataSet& table, const QString& ziel, const QString& ncKen) {
    const TField& time = table.FieldByName(ziel);
    return {time.IsNull() ? Zeit::Keine : time.AsInteger(), table.FieldByName(ncKen).AsInteger()};
}

bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid) {
    const int leg = GetTeilnStLNr(teilnStDB);
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();
    const int runner = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const bool isXtra = teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();

    TOwnTable teams(teilnDB), runners(teilnStDB);
    TOwnTable chips(TKarteiTable(teilnDB.DatabaseName(), Chip::Table));
    TTableTransaction transaction({&teams, &runners, &chips});
    if (!isValid()) return false;
    TManualResult stored; // without his record WriteRunnerResult raises
    if (isXtra && runners.Locate(TeilnSt::IdNr, runner)) {
        stored = ResultIn(runners, TeilnSt::Ziel, TeilnSt::NCKen);
    } else if (!isXtra && teams.Locate(Teiln::IdNr, team)) {
        stored = ResultIn(teams, Teiln::Ziel(leg), Teiln::NCKen(leg));
    }
    const bool withdraws = typed.Withdraws(stored);
    // "OK" is also what stands there when only a time is typed.
    if (typed.NCKen != Wertung::OK || withdraws) MarkCorrected(chips, runner);
    const bool keepsZiel = withdraws || (typed.NCKen != 0 && typed.Ziel == Zeit::Keine);
    const int ziel = keepsZiel ? stored.Ziel : typed.Ziel;
    if (isXtra) {
        WriteRunnerResult(teilnDB, teilnStDB, katDB, {ziel, typed.NCKen});
        transaction.Commit();
        return true;
    }
    WriteRunnerResult(teilnDB, teilnStDB, katDB,
                      {.Ziel = ziel, .NCKen = typed.NCKen, .IsHandover = leg < anzL});
    if (typed.NCKen == Wertung::NichtAngetreten && teams.Locate(Teiln::IdNr, team)) {
        teams.Refresh();
        for (int later = leg + 1; later <= anzL; ++later) {
            const TField& laterZiel = teams.FieldByName(Teiln::Ziel(later));
            if (!laterZiel.IsNull() && laterZiel.AsInteger() != Zeit::Keine) continue;
            SetLegResult(teams, katDB, later, {.NCKen = typed.NCKen});
        }
        teams.CheckBrowseMode();
    }
    transaction.Commit();
    teilnDB.Refresh();
    return true;
}
