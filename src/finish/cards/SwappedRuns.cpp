#include "finish/cards/SwappedRuns.h"

#include "data/race/RaceReader.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/SameCard.h"

namespace {

// Checks the card against the course of the runner `idNr`, but keeps the card's start and finish.
TChipSatz CheckedFor(TCardTables& db, int idNr, TChipSatz card) {
    const int start = card.Start, ziel = card.Ziel;
    db.LocateOrThrow(idNr);
    db.Check(card);
    card.Check({card.Sollposten, start, ziel});
    return card;
}

int CountMissingControls(TCardTables& db, int idNr, const TChipSatz& card) {
    const TChipSatz checked = CheckedFor(db, idNr, card);
    return checked.IsFehlstempel ? checked.GetMissingPosten().Count() : 0;
}

} // namespace

std::optional<TListedCard> FindSwapPartner(TCardTables& db, TListedCard runner) {
    const std::optional<TChipSatz> card = db.LocateAndLoadCard(runner.IdNr);
    if (!card || db.IsReserve()) return {};
    const TRaceLegs legs = ReadLegsOfTeam(db.Teiln, db.Kat);
    const int lNr = db.TeilnSt.FieldByName(TeilnSt::LNr).AsInteger();
    // Leaves out legs with extra runners: several people run them at the same time, and the leg's
    // record belongs to the best one.
    const auto isSingle = [&](int leg) {
        return leg <= MaxLegs && !db.Kat.FieldByName(Kat::Xtra(leg)).AsBoolean();
    };
    for (const TTeilnStZeile& mate :
         RunnersOfTeam(db, db.Teiln.FieldByName(Teiln::IdNr).AsInteger())) {
        if (mate.LNr == lNr || !isSingle(lNr) || !isSingle(mate.LNr)) continue;
        const std::optional<TChipSatz> mateCard = db.LocateAndLoadCard(mate.IdNr);
        if (!mateCard) continue;
        const bool isLater = mate.LNr > lNr;
        const TChipSatz &ofEarlier = isLater ? *card : *mateCard,
                        &ofLater = isLater ? *mateCard : *card;
        const bool wasBack = LastPunchTime(ofLater) < LastPunchTime(ofEarlier) &&
                             LastPunchTime(ofLater) <= legs[std::max(lNr, mate.LNr)].Start;
        if (!wasBack || !CanBeRunOf(db, ofEarlier.IdNr, ofLater)) continue;
        const int missing = CountMissingControls(db, runner.IdNr, *card) +
                            CountMissingControls(db, mate.IdNr, *mateCard);
        const int missingIfSwapped = CountMissingControls(db, mate.IdNr, *card) +
                                     CountMissingControls(db, runner.IdNr, *mateCard);
        db.LocateOrThrow(mate.IdNr);
        if (missingIfSwapped <= missing)
            return TListedCard{mate.IdNr, mateCard->ChipNr, TPersonKey(db.TeilnSt)};
    }
    return {};
}
