#include "data/rules/XtraWertung.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "data/schema/QVTables.h"
#include "framework/basics/AllgemeinText.h"

namespace {

// The kind of a runner's result, then his time. On each leg, the runner with the smallest priority
// counts for the team.
using TPriority = std::pair<int, int>;
enum { Valid, WithResultCode, MayStillRun, DroppedOut, NobodyEntered };

TPriority PriorityOf(const TRaceZeit& ziel, bool isNobodyEntered = false) {
    if (ziel.Wert < Zeit::Keine) return {ziel.NCKen != 0 ? WithResultCode : Valid, ziel.Wert};
    if (ziel.NCKen == 0) return {isNobodyEntered ? NobodyEntered : MayStillRun, 0};
    return {DroppedOut, ziel.SortWert()};
}

TPriority PriorityOf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    return PriorityOf(ReadLauf(teilnStDB, teilnDB, katDB).Ziel, TeilnStLeer(teilnStDB));
}

// Returns the current runner's leg, or 0 if it allows no extra runners.
int LegIfXtrasAllowed(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const int leg = GetTeilnStLNr(teilnStDB);
    if (katDB.FieldByName(Kat::KatNr).Value() != katNr && !katDB.Locate(Kat::KatNr, katNr)) {
        return 0;
    }
    return IsInRange(leg, 1, MaxLegs) && katDB.FieldByName(Kat::Xtra(leg)).AsBoolean() ? leg : 0;
}

bool LocateRunner(TDataSet& teilnStDB, const TDataSet& teilnDB, int lNr) {
    return teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                            QVariantList{teilnDB.FieldByName(Teiln::IdNr).Value(), lNr});
}

int RunnerIdNrOf(const TDataSet& teilnStDB) {
    return teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
}

// Moves to the leg's best extra runner other than `skipped`. Returns false if none is better than
// `rankToBeat`.
bool LocateBetterXtra(TTableCursor& runners, TDataSet& teilnDB, TDataSet& katDB, int leg,
                      TPriority rankToBeat, const std::optional<TPersonKey>& skipped = {}) {
    int better = 0;
    for (int lNr = XtraLNr(leg, 1); LocateRunner(runners, teilnDB, lNr); ++lNr) {
        const TPriority rang = PriorityOf(runners, teilnDB, katDB);
        if (rang >= rankToBeat || (skipped && TPersonKey(runners) == *skipped)) continue;
        rankToBeat = rang;
        better = lNr;
    }
    return better > 0 && LocateRunner(runners, teilnDB, better);
}

// Makes the current runner of `promoted` count for the team. The runner who counted so far moves to
// another record. teilnStDB stays on the same runner.
void PromoteXtraRunner(TTableCursor& promoted, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                       TKarteiTable& chipDB, TDataSet& katDB) {
    const int kept = InsertXtraLeg(teilnDB, promoted, chipDB, katDB);
    teilnStDB.Refresh();
    const bool isOfLeg = !teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    if (isOfLeg && kept >= 0) teilnStDB.Locate(TeilnSt::IdNr, kept);
}

} // namespace

bool IsBetterResult(const TWKZeit& a, const TWKZeit& b) {
    return PriorityOf({a.Wert, a.ncKen}) < PriorityOf({b.Wert, b.ncKen});
}

TXtraStatus PromoteBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                              TDataSet& katDB) {
    const int leg = LegIfXtrasAllowed(teilnStDB, teilnDB, katDB);
    if (leg == 0) return TXtraStatus::NoXtra;
    TTableCursor runners(teilnStDB);
    if (!LocateRunner(runners, teilnDB, leg)) return TXtraStatus::NoXtra;
    const bool hasBetter =
        LocateBetterXtra(runners, teilnDB, katDB, leg, PriorityOf(runners, teilnDB, katDB));
    if (hasBetter) PromoteXtraRunner(runners, teilnDB, teilnStDB, chipDB, katDB);

    if (!teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) return TXtraStatus::NoXtra;
    runners.Locate(TeilnSt::IdNr, RunnerIdNrOf(teilnStDB));
    if (!LocateDuplicateRecord(runners)) return TXtraStatus::DoesNotCount;
    if (!hasBetter) { // the team doesn't have the runner's new result yet
        runners.Locate(TeilnSt::IdNr, RunnerIdNrOf(teilnStDB));
        PromoteXtraRunner(runners, teilnDB, teilnStDB, chipDB, katDB);
    }
    return TXtraStatus::Counts;
}

// Returns whether another runner will count for the team once `resultToStore` is stored. If so,
// moves `runners` to that runner.
static bool LocateRunnerToPromote(TTableCursor& runners, TDataSet& teilnDB, TDataSet& katDB,
                                  const TLegResult& resultToStore) {
    const int leg = GetTeilnStLNr(runners);
    const TPersonKey laeufer(runners);
    const TRaceZeit neu = MergeResult(StoredResult(teilnDB, runners), resultToStore);
    const bool counts =
        !runners.FieldByName(TeilnSt::Xtra).AsBoolean() || LocateDuplicateRecord(runners);
    return counts &&
           LocateBetterXtra(runners, teilnDB, katDB, leg, PriorityOf(neu, laeufer.IsNobody()),
                            laeufer.IsNobody() ? std::nullopt : std::optional(laeufer));
}

TXtraStatus StoreResultAndPromoteBest(TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
                                      TKarteiTable& chipDB, TDataSet& katDB,
                                      const TLegResult& result) {
    if (LegIfXtrasAllowed(teilnStDB, teilnDB, katDB) == 0) {
        StoreRunnerResult(teilnDB, teilnStDB, katDB, result);
        return TXtraStatus::NoXtra;
    }
    TTableCursor teams(teilnDB), runners(teilnStDB), cards(chipDB);
    TTableTransaction transaction({&teams, &runners, &cards});
    // If the team or runner was deleted, leaves it to StoreRunnerResult() to throw.
    const bool isThere = teams.Locate(Teiln::IdNr, teilnDB.FieldByName(Teiln::IdNr).Value()) &&
                         runners.Locate(TeilnSt::IdNr, RunnerIdNrOf(teilnStDB));
    if (isThere && LocateRunnerToPromote(runners, teams, katDB, result)) {
        PromoteXtraRunner(runners, teams, teilnStDB, cards, katDB);
        teilnDB.Refresh();
    }
    StoreRunnerResult(teilnDB, teilnStDB, katDB, result);
    const TXtraStatus stand = PromoteBestRunner(teilnDB, teilnStDB, cards, katDB);
    transaction.Commit();
    return stand;
}

bool LocateRunnerInSameLeg(const TPersonKey& laeufer, TKarteiTable& teilnStDB) {
    const bool isThere = TPersonKey(teilnStDB) == laeufer;
    const bool isXtra = teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    if (laeufer.IsNobody() || (isThere && !isXtra)) return isThere;
    const QVariant team = teilnStDB.FieldByName(TeilnSt::StIdNr).Value();
    const int leg = GetTeilnStLNr(teilnStDB);
    TTableCursor runners(teilnStDB);
    const auto goTo = [&](int lNr) {
        return runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr});
    };
    for (int lNr = leg; goTo(lNr); lNr = lNr == leg ? XtraLNr(leg, 1) : lNr + 1) {
        if (TPersonKey(runners) == laeufer)
            return teilnStDB.Locate(TeilnSt::IdNr, RunnerIdNrOf(runners));
    }
    return false;
}

int LocateRunnerAndGetCurrentIdNr(const TPersonKey& laeufer, int formerIdNr,
                                  TKarteiTable& teilnStDB) {
    if (!teilnStDB.Locate(TeilnSt::IdNr, formerIdNr)) return -1;
    LocateRunnerInSameLeg(laeufer, teilnStDB);
    return RunnerIdNrOf(teilnStDB);
}
