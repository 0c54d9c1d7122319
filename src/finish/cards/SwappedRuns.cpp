#include "finish/cards/SwappedRuns.h"

#include "data/race/RaceReader.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/SameCard.h"

namespace {

// Checked by the course of that runner, whom the tables stand on afterwards.
TChipSatz CheckedFor(TCardTables& db, int idNr, TChipSatz card) {
    const int start = card.Start, ziel = card.Ziel;
    db.LocateOrThrow(idNr);
    db.Check(card);
    card.Check({card.Sollposten, start, ziel});
    return card;
}

int CountMissingControls(TCardTables& db, int idNr, const TChipSatz& card) {
    const TChipSatz his = CheckedFor(db, idNr, card);
    return his.IsFehlstempel ? his.GetMissingPosten().Count() : 0;
}

} // namespace

std::optional<TListedCard> FindSwapPartner(TCardTables& db, TListedCard runner) {
    const std::optional<TChipSatz> card = db.LoadCard(runner.IdNr);
    if (!card || db.IsReserve()) return {};
    const TRaceLegs legs = ReadLegs(db.Teiln, db.Kat);
    const int lNr = db.TeilnSt.FieldByName(TeilnSt::LNr).AsInteger();
    // Extra runners of a leg start together, and whoever is the best stands in its record.
    const auto isSingle = [&](int leg) {
        return leg <= MaxLegs && !db.Kat.FieldByName(Kat::Xtra(leg)).AsBoolean();
    };
    for (const TTeilnStZeile& mate :
         RunnersOfTeam(db, db.Teiln.FieldByName(Teiln::IdNr).AsInteger())) {
        if (mate.LNr == lNr || !isSingle(lNr) || !isSingle(mate.LNr)) continue;
        const std::optional<TChipSatz> his = db.LoadCard(mate.IdNr);
        if (!his) continue;
        const bool isLater = mate.LNr > lNr;
        const TChipSatz &ofEarlier = isLater ? *card : *his, &ofLater = isLater ? *his : *card;
        const bool wasBack = LastPunchTime(ofLater) < LastPunchTime(ofEarlier) &&
                             LastPunchTime(ofLater) <= legs[std::max(lNr, mate.LNr)].Start;
        if (!wasBack || !CanBeRunOf(db, ofEarlier.IdNr, ofLater)) continue;
        const int missing = CountMissingControls(db, runner.IdNr, *card) +
                            CountMissingControls(db, mate.IdNr, *his);
        const int then = CountMissingControls(db, mate.IdNr, *card) +
                         CountMissingControls(db, runner.IdNr, *his);
        db.LocateOrThrow(mate.IdNr);
        if (then <= missing) return TListedCard{mate.IdNr, his->ChipNr, TPersonKey(db.TeilnSt)};
    }
    return {};
}
