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

// The smaller one counts. Who has started comes before those who haven't.
using TRang = std::pair<int, int>;
enum { Gueltig, MitWertung, KannLaufen, Ausgeschieden, Niemand };

// Nobody runs where nobody is entered.
TRang RangOf(const TRaceZeit& ziel, bool isLeer = false) {
    if (ziel.Wert < Zeit::Keine) return {ziel.NCKen != 0 ? MitWertung : Gueltig, ziel.Wert};
    if (ziel.NCKen == 0) return {isLeer ? Niemand : KannLaufen, 0};
    return {Ausgeschieden, ziel.SortWert()};
}

// Of the runner whom the tables stand on.
TRang RangOf(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    return RangOf(ReadLauf(teilnStDB, teilnDB, katDB).Ziel, TeilnStLeer(teilnStDB));
}

// The leg of the runner whom they stand on; 0 when it has no extra runners.
int XtraLeg(TDataSet& teilnStDB, TDataSet& teilnDB, TDataSet& katDB) {
    const QVariant katNr = teilnDB.FieldByName(Teiln::KatNr).Value();
    const int leg = GetTeilnStLNr(teilnStDB);
    if (katDB.FieldByName(Kat::KatNr).Value() != katNr && !katDB.Locate(Kat::KatNr, katNr)) {
        return 0;
    }
    return IsInRange(leg, 1, MaxLegs) && katDB.FieldByName(Kat::Xtra(leg)).AsBoolean() ? leg : 0;
}

bool GoTo(TDataSet& teilnStDB, const TDataSet& teilnDB, int lNr) {
    return teilnStDB.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr),
                            QVariantList{teilnDB.FieldByName(Teiln::IdNr).Value(), lNr});
}

int RunnerIn(const TDataSet& teilnStDB) {
    return teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger();
}

// Goes to the best of the leg's extra runners, if he counts before that. Whoever is left out may
// have a record among theirs.
bool GoToBetter(TOwnTable& runners, TDataSet& teilnDB, TDataSet& katDB, int leg, TRang than,
                const std::optional<TLaeufer>& without = {}) {
    int better = 0;
    for (int lNr = XtraLNr(leg, 1); GoTo(runners, teilnDB, lNr); ++lNr) {
        const TRang rang = RangOf(runners, teilnDB, katDB);
        if (rang >= than || (without && TLaeufer(runners) == *without)) continue;
        than = rang;
        better = lNr;
    }
    return better > 0 && GoTo(runners, teilnDB, better);
}

// The one whom runners stands on takes the leg over. teilnStDB follows its runner.
void TakeOver(TOwnTable& runners, TKarteiTable& teilnDB, TKarteiTable& teilnStDB,
              TKarteiTable& chipDB, TDataSet& katDB) {
    const int kept = InsertXtraLeg(teilnDB, runners, chipDB, katDB);
    teilnStDB.Refresh();
    const bool isOfLeg = !teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    if (isOfLeg && kept >= 0) teilnStDB.Locate(TeilnSt::IdNr, kept);
}

} // namespace

bool CountsBefore(const TWKZeit& a, const TWKZeit& b) {
    return RangOf({a.Wert, a.ncKen}) < RangOf({b.Wert, b.ncKen});
}

TXtraStand CountBestRunner(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                           TDataSet& katDB) {
    const int leg = XtraLeg(teilnStDB, teilnDB, katDB);
    if (leg == 0) return TXtraStand::KeinXtra;
    TOwnTable runners(teilnStDB);
    if (!GoTo(runners, teilnDB, leg)) return TXtraStand::KeinXtra;
    const bool hasBetter =
        GoToBetter(runners, teilnDB, katDB, leg, RangOf(runners, teilnDB, katDB));
    if (hasBetter) TakeOver(runners, teilnDB, teilnStDB, chipDB, katDB);

    if (!teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean()) return TXtraStand::KeinXtra;
    runners.Locate(TeilnSt::IdNr, RunnerIn(teilnStDB));
    if (!LocateOtherRecord(runners)) return TXtraStand::ZaehltNicht;
    if (!hasBetter) { // his card may be a new one
        runners.Locate(TeilnSt::IdNr, RunnerIn(teilnStDB));
        TakeOver(runners, teilnDB, teilnStDB, chipDB, katDB);
    }
    return TXtraStand::Zaehlt;
}

// Whether he counts, and somebody else would before that result: runners goes to that one.
static bool HasToGiveWay(TOwnTable& runners, TDataSet& teilnDB, TDataSet& katDB,
                         const TLegResult& result) {
    const int leg = GetTeilnStLNr(runners);
    const TLaeufer laeufer(runners);
    const TRaceZeit neu = ResultWith(StoredResult(teilnDB, runners), result);
    const bool counts =
        !runners.FieldByName(TeilnSt::Xtra).AsBoolean() || LocateOtherRecord(runners);
    return counts && GoToBetter(runners, teilnDB, katDB, leg, RangOf(neu, laeufer.IsLeer()),
                                laeufer.IsLeer() ? std::nullopt : std::optional(laeufer));
}

TXtraStand StoreRunnerResult(TKarteiTable& teilnDB, TKarteiTable& teilnStDB, TKarteiTable& chipDB,
                             TDataSet& katDB, const TLegResult& result) {
    if (XtraLeg(teilnStDB, teilnDB, katDB) == 0) {
        WriteRunnerResult(teilnDB, teilnStDB, katDB, result);
        return TXtraStand::KeinXtra;
    }
    TOwnTable teams(teilnDB), runners(teilnStDB), cards(chipDB);
    TTableTransaction transaction({&teams, &runners, &cards});
    // When one is gone, WriteRunnerResult raises.
    const bool isThere = teams.Locate(Teiln::IdNr, teilnDB.FieldByName(Teiln::IdNr).Value()) &&
                         runners.Locate(TeilnSt::IdNr, RunnerIn(teilnStDB));
    if (isThere && HasToGiveWay(runners, teams, katDB, result)) {
        TakeOver(runners, teams, teilnStDB, cards, katDB);
        teilnDB.Refresh();
    }
    WriteRunnerResult(teilnDB, teilnStDB, katDB, result);
    const TXtraStand stand = CountBestRunner(teilnDB, teilnStDB, cards, katDB);
    transaction.Commit();
    return stand;
}

bool FollowRunner(const TLaeufer& laeufer, TKarteiTable& teilnStDB) {
    const bool isThere = TLaeufer(teilnStDB) == laeufer;
    const bool isXtra = teilnStDB.FieldByName(TeilnSt::Xtra).AsBoolean();
    if (laeufer.IsLeer() || (isThere && !isXtra)) return isThere;
    const QVariant team = teilnStDB.FieldByName(TeilnSt::StIdNr).Value();
    const int leg = GetTeilnStLNr(teilnStDB);
    TOwnTable runners(teilnStDB);
    const auto goTo = [&](int lNr) {
        return runners.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{team, lNr});
    };
    for (int lNr = leg; goTo(lNr); lNr = lNr == leg ? XtraLNr(leg, 1) : lNr + 1) {
        if (TLaeufer(runners) == laeufer) return teilnStDB.Locate(TeilnSt::IdNr, RunnerIn(runners));
    }
    return false;
}

int FollowRunner(const TLaeufer& laeufer, int idNr, TKarteiTable& teilnStDB) {
    if (!teilnStDB.Locate(TeilnSt::IdNr, idNr)) return -1;
    FollowRunner(laeufer, teilnStDB);
    return RunnerIn(teilnStDB);
}
