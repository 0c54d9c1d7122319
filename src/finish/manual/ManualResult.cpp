#include "finish/manual/ManualResult.h"

#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/XtraWertung.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/ManualDecision.h"

std::optional<int> TManualResult::ZielToStore(const TRaceZeit& stored) const {
    const bool isAboutCode = NCKen && (*NCKen != Wertung::OK || stored.NCKen != Wertung::OK);
    return isAboutCode && Ziel >= Zeit::Keine ? std::nullopt : Ziel;
}

bool TManualResult::ClearsZiel(const TRaceZeit& stored) const {
    return stored.Wert < Zeit::Keine &&
           MergeResult(stored, {ZielToStore(stored), NCKen}).Wert >= Zeit::Keine;
}

namespace {

// Marks runners of later legs as not started if they can't start without a handover from this leg.
// Stops at a leg with several runners, since one of them may still come.
void MarkLaterLegsNotStarted(TTableCursor& teams, TTableCursor& runners, TDataSet& katDB, int leg) {
    const QVariant team = teams.FieldByName(Teiln::IdNr).Value();
    runners.SetIndexName(TeilnSt::ByStLNr);
    runners.SetRange({team}, {team});
    const TTeilnStListe entered = SortTeilnstDB(runners);
    for (const int later : LegsWaitingFor(teams, katDB, leg)) {
        const auto isOfLeg = [&](auto& runner) { return SplitLNr(runner.LNr).Leg == later; };
        if (std::ranges::count_if(entered, isOfLeg) > 1) break;
        SetResultAndUpdateLaterLegs(teams, katDB, later, {.NCKen = Wertung::NichtAngetreten});
    }
    teams.PostPendingEdit();
}

} // namespace

bool StoreManualResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TDataSet& katDB,
                       const TManualResult& typed, const std::function<bool()>& isValid) {
    const int leg = GetTeilnStLNr(teilnStDB);
    const int anzL = katDB.FieldByName(Kat::AnzL).AsInteger();
    const QVariant team = teilnDB.FieldByName(Teiln::IdNr).Value();
    const TPersonKey laeufer(teilnStDB);

    TTableCursor teams(teilnDB), runners(teilnStDB);
    TTableCursor chips(TKarteiTable(teilnDB.DatabaseName(), Chip::Table));
    TTableTransaction transaction({&teams, &runners, &chips});
    if (!isValid()) return false;
    // A card that was read meanwhile may have changed the runner's IdNr.
    if (teilnStDB.Locate(TeilnSt::IdNr, teilnStDB.FieldByName(TeilnSt::IdNr).Value())) {
        LocateRunnerInSameLeg(laeufer, teilnStDB);
    }
    const int runner = teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
    const bool isXtra = teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    TLegResult result{.IsHandover = isXtra || leg < anzL};
    // If the runner was deleted, skips this step, and StoreResultAndPromoteBest() throws.
    if (runners.Locate(TeilnSt::IdNr, runner) && teams.Locate(Teiln::IdNr, team)) {
        result.Ziel = typed.ZielToStore(StoredResult(teams, runners));
        result.NCKen = typed.NCKen;
        result = StoreManualAndAddNCKen(teams, runners, result);
    }
    StoreResultAndPromoteBest(teilnDB, teilnStDB, chips, katDB, result);
    if (typed.NCKen == Wertung::NichtAngetreten && teams.Locate(Teiln::IdNr, team)) {
        teams.Refresh();
        // Marks the later legs only if no other runner of this leg can hand over to them.
        const bool isLegAbsent = teams.FieldByName(Teiln::NCKen(leg)).AsInteger() == typed.NCKen;
        if (isLegAbsent) MarkLaterLegsNotStarted(teams, runners, katDB, leg);
    }
    transaction.Commit();
    teilnDB.Refresh();
    return true;
}
