#include "finish/cards/SwappedRuns.h"

#include "data/race/RaceReader.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/SameCard.h"

namespace {

// Checked by the course of that runner, whom the tables stand on afterwards.
TChipSatz CheckedFor(TCardTables& db, int idNr, TChipSatz card) {
    const int start = card.Start, ziel = card.Ziel;
    db.GoTo(idNr);
    db.Check(card);
    card.Check({card.Sollposten, start, ziel});
    return card;
}

int MissingFor(TCardTables& db, int idNr, const TChipSatz& card) {
    const TChipSatz his = CheckedFor(db, idNr, card);
    return his.IsFehlstempel ? his.GetFehlendePosten().Count() : 0;
}

} // namespace

std::optional<TSeenCard> FindChangedLegs(TCardTables& db, TSeenCard runner) {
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
        const bool wasBack = LastPunch(ofLater) < LastPunch(ofEarlier) &&
                             LastPunch(ofLater) <= legs[std::max(lNr, mate.LNr)].Start;
        if (!wasBack || !IsRunOf(db, ofEarlier.IdNr, ofLater)) continue;
        const int missing = MissingFor(db, runner.IdNr, *card) + MissingFor(db, mate.IdNr, *his);
        const int then = MissingFor(db, mate.IdNr, *card) + MissingFor(db, runner.IdNr, *his);
        db.GoTo(mate.IdNr);
        if (then <= missing) return TSeenCard{mate.IdNr, his->ChipNr, TLaeufer(db.TeilnSt)};
    }
    return {};
}
