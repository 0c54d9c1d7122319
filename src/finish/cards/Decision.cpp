#include "finish/cards/Decision.h"

#include "data/race/RaceReader.h"
#include "data/rules/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/SameCard.h"
#include "tables/dataset/RecordReader.h"

int CardNCKen(TCardTables& db, const TChipSatz& card, int typedZiel) {
    return IsTrial(db, card) ? Wertung::OK : ReadoutNCKen(card, typedZiel);
}

int TDecision::NCKenWith(TCardTables& db, const TChipSatz& card) const {
    return NCKen ? *NCKen : CardNCKen(db, card, Ziel.value_or(Zeit::Keine));
}

TDecision TDecision::WithoutCard() const {
    TDecision decided = *this;
    if (NCKen && IsOfCard(*NCKen)) decided.NCKen.reset();
    return decided;
}

static bool IsNCKenDecided(const TWKZeit& stored, const TChipSatz* card, bool wasOnlyTried) {
    const int ncKen = stored.ncKen;
    if (ncKen == Wertung::NichtAngetreten && (!card || wasOnlyTried)) return true;
    if (!card) return ncKen != Wertung::OK;
    const bool isOfThisCard = ncKen == ReadoutNCKen(*card, stored.Wert);
    if (card->ManuellZeit.isValid()) return !isOfThisCard || !IsOfCard(ncKen);
    return !isOfThisCard && !IsOfCard(ncKen) && ncKen != Wertung::NichtAngetreten;
}

// A finish that is off by whole days was punched too: date or zero time were wrong then.
static bool IsPunched(int ziel, const TChipSatz* card) {
    return card && UsesZielStempel(card->ChipOptions) && card->Ziel < Zeit::Keine &&
           (card->Ziel - ziel) % Zeit::Tag == 0;
}

TDecision DecisionOf(const TWKZeit& stored, const TChipSatz* card, bool wasOnlyTried) {
    TDecision decided;
    if (stored.Wert < Zeit::Keine && !IsPunched(stored.Wert, card)) decided.Ziel = stored.Wert;
    if (IsNCKenDecided(stored, card, wasOnlyTried)) decided.NCKen = stored.ncKen;
    return decided;
}

TDecision DecisionOf(TCardTables& db, const TChipSatz* card) {
    return DecisionOf(db.Ziel(), card, card && WasOnlyTried(db, *card));
}

void MarkDecided(TChipSatz& card, const TDecision& decided) {
    if (!decided.NCKen || card.ManuellZeit.isValid()) return;
    const bool isLikeCard =
        *decided.NCKen == ReadoutNCKen(card, decided.Ziel.value_or(Zeit::Keine));
    if (isLikeCard || IsOfCard(*decided.NCKen)) card.ManuellZeit = QDateTime::currentDateTime();
}

// The date of the PC that has read it was wrong: the checked card is complete, and all of it has
// the race's weekday.
static bool IsRunOfRaceDay(const TRaceDay& race, const TChipSatz& card) {
    const int weekday = race.Nullzeit().date().dayOfWeek();
    const auto isOfThatDay = [&](const TTeilnStempel& punch) {
        return punch.CodeTag == weekday % 7;
    };
    const auto hasNoDay = [](const TTeilnStempel& punch) { return punch.CodeTag < 0; }; // typed
    return !card.Sollposten.isEmpty() && !card.IsFehlstempel &&
           card.LeseZeit.date().dayOfWeek() != weekday &&
           std::ranges::any_of(card.Stempel, isOfThatDay) &&
           std::ranges::all_of(card.Stempel,
                               [&](auto& p) { return isOfThatDay(p) || hasNoDay(p); });
}

// On the days before it people rehearse, and then what they read counts. On another day than the
// race's only the time of day tells. A punch behind the start tells more, as the PC's clock may be
// wrong.
bool WasReadBefore(const TQVWKDaten& wk, const TChipSatz& card, int start) {
    const TRaceDay race(wk);
    const QDateTime begin = race.Begin(race.Nullzeit());
    if (!begin.isValid() || !card.LeseZeit.isValid()) return false;
    const bool isOfRace = race.IsRaceTime(card.LeseZeit);
    if (!isOfRace && card.LeseZeit < begin && QDateTime::currentDateTime() >= begin &&
        !IsRunOfRaceDay(race, card)) {
        return true;
    }
    if (start >= Zeit::Keine) return false;
    if (isOfRace) {
        const QDateTime first = race.Nullzeit().addMSecs(qint64(start) * 10);
        const QDateTime last = LastMoment(card);
        return card.LeseZeit < first && (!last.isValid() || last < first);
    }
    const int last = LastPunch(card);
    return race.ZeitAt(card.LeseZeit) < start && (last >= Zeit::Keine || last < start);
}

bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card) {
    int first = Zeit::Keine;
    const TKarteiTable& source = db.Kat;
    TOwnTable kats(source);
    for (TRecordReader kat(kats, QStringList{Kat::StartZ1}); kat.Next();) {
        if (!kat.Value(0).isNull()) first = std::min(first, kat.Value(0).toInt());
    }
    return WasReadBefore(db.WK, card, first);
}

static bool WasOnlyTried(const TQVWKDaten& wk, const TChipSatz& card, int katStart) {
    return WasReadBefore(wk, card, card.Start < Zeit::Keine ? card.Start : katStart);
}

bool WasOnlyTried(TCardTables& db, const TChipSatz& card) {
    return WasOnlyTried(db.WK, card, ReadKatOfTeam(db.Teiln, db.Kat).StartZ1);
}

bool IsTrial(const TQVWKDaten& wk, const TChipSatz& card, int katStart) {
    return card.ZielStempel.CodeZeit >= Zeit::Keine && WasOnlyTried(wk, card, katStart);
}

bool IsTrial(TCardTables& db, const TChipSatz& card) {
    return !db.IsReserve() && IsTrial(db.WK, card, ReadKatOfTeam(db.Teiln, db.Kat).StartZ1);
}

std::optional<int> NCKenBeside(int runner, const TRaceZeit& stored, int ziel) {
    if (stored.NCKen == Wertung::OK && ziel < Zeit::Keine) return {};
    TCardTables db(*AktWK());
    const std::optional<TChipSatz> card = db.LoadCard(runner);
    const bool hasStarted = stored.NCKen == Wertung::NichtAngetreten && ziel < Zeit::Keine;
    if (hasStarted && (!card || WasOnlyTried(db, *card))) return Wertung::OK;
    if (!card) return {};
    TDecision decided;
    if (!hasStarted) decided.NCKen = DecisionOf(db, &*card).NCKen;
    if (ziel < Zeit::Keine) decided.Ziel = ziel;
    return decided.NCKenWith(db, *card);
}
