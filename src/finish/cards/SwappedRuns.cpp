#include "finish/cards/SwappedRuns.h"

#include "data/race/RaceReader.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "finish/cards/SameCard.h"
#include "tables/dataset/RecordReader.h"

namespace {

// Checked by the course of that runner, whom the tables stand on afterwards.
TChipSatz CheckedFor(TCardTables& db, int idNr, TChipSatz card) {
    const int start = card.Start, ziel = card.Ziel;
    db.GoTo(idNr);
    db.Check(card);
    card.Check({card.Sollposten, start, ziel});
    return card;
}

// His combination has to explain more punches: one that only lacks a control is no other map.
bool HadMapOf(TCardTables& db, int idNr, const TChipSatz& card) {
    const TChipSatz his = CheckedFor(db, idNr, card);
    return !his.Sollposten.isEmpty() && !his.IsFehlstempel &&
           his.GetZusatzStempel().Count() < card.GetZusatzStempel().Count();
}

// Those of other teams of the class on the leg of the runner whom the tables stand on.
std::vector<int> MispunchedRivals(TCardTables& db) {
    const int leg = GetTeilnStLNr(db.TeilnSt), team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    const int katNr = db.Teiln.FieldByName(Teiln::KatNr).AsInteger();
    const TKarteiTable& teams = db.Teiln;
    TOwnTable ofKat(teams);
    ofKat.SetIndexName(Teiln::ByKatNr);
    ofKat.SetRange({katNr}, {katNr});
    std::vector<int> rivals;
    for (TRecordReader rival(ofKat, QStringList{Teiln::IdNr, Teiln::NCKen(leg)}); rival.Next();) {
        const QVariant idNr = rival.Value(0);
        if (idNr == team || rival.Value(1).toInt() != Wertung::Fehlstempel) continue;
        if (db.TeilnSt.Locate(Keys(TeilnSt::StIdNr, TeilnSt::LNr), QVariantList{idNr, leg})) {
            rivals.push_back(db.IdNr());
        }
    }
    return rivals;
}

int MissingFor(TCardTables& db, int idNr, const TChipSatz& card) {
    const TChipSatz his = CheckedFor(db, idNr, card);
    return his.IsFehlstempel ? his.GetFehlendePosten().Count() : 0;
}

} // namespace

TMapOwner FindMapOwner(TCardTables& db, const TChipSatz& card) {
    const int idNr = db.IdNr(), team = db.Teiln.FieldByName(Teiln::IdNr).AsInteger();
    const auto goBack = qScopeGuard([&] { db.GoTo(idNr); });
    for (const int rival : MispunchedRivals(db)) {
        if (!HadMapOf(db, rival, card)) continue;
        const std::optional<TChipSatz> his = db.LoadCard(rival);
        if (his && HadMapOf(db, idNr, *his)) return {rival, true};
    }
    for (const TTeilnStZeile& mate : RunnersOfTeam(db, team)) {
        if (HadMapOf(db, mate.IdNr, card)) return {mate.IdNr};
    }
    return {};
}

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
