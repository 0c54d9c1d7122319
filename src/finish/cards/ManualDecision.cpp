#include "finish/cards/ManualDecision.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

TLegResult ResultFromCard(const TChipSatz& card, const TManualDecision& decision,
                          bool isTrialReading) {
    TLegResult result{.NCKen = decision.NCKen};
    if (!result.NCKen) {
        const int typed = decision.Ziel.value_or(Zeit::Keine);
        result.NCKen = isTrialReading ? Wertung::OK : NCKenFromCard(card, typed);
    }
    if (UsesZielStempel(card.ChipOptions) && !decision.Ziel) {
        result.Ziel = isTrialReading ? Zeit::Keine : card.Ziel;
    }
    return result;
}

// Returns whether the finish is the card's finish punch. The two times may be whole days apart if
// the date or zero time was wrong.
static bool IsZielFromCard(int ziel, const TChipSatz* card) {
    if (!card || !UsesZielStempel(card->ChipOptions)) return false;
    const int punched = CutZeit(card->ZielStempel.CodeZeit, card->ChipOptions.WKCalcZeitFormat);
    return punched < Zeit::Keine && (punched - ziel) % Zeit::Tag == 0;
}

std::optional<int> ManualNCKen(const TDataSet& teilnStDB) {
    const QString said = teilnStDB.FieldByName(TeilnSt::Gesagt).AsString();
    return said.isEmpty() ? std::nullopt : std::optional(said.back().digitValue());
}

void StoreManualNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen) {
    StoreInBothRecords(teilnStDB, TeilnSt::Gesagt, ncKen ? QString::number(*ncKen) : QVariant());
}

TManualDecision ManualDecisionOf(const TCardTables& db, const TChipSatz* card) {
    const TWKZeit stored = db.Ziel();
    TManualDecision decision;
    // A code that cards can't give was set by people. Any other code was set by people if Gesagt
    // has the same code.
    const bool canBeOfCard = IsOKOrFehlstempel(stored.ncKen) ||
                             (stored.ncKen == Wertung::Disqu && stored.Wert >= Zeit::Keine);
    if (!canBeOfCard || ManualNCKen(db.TeilnSt) == stored.ncKen) decision.NCKen = stored.ncKen;
    if (stored.Wert < Zeit::Keine && !IsZielFromCard(stored.Wert, card))
        decision.Ziel = stored.Wert;
    return decision;
}

int StoreManualAndComputeNCKen(TCardTables& db, const TLegResult& change) {
    const TWKZeit stored = db.Ziel();
    const bool isAbsent = stored.ncKen == Wertung::NichtAngetreten;
    const bool hasStarted = isAbsent && change.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    if (change.NCKen == Wertung::NichtAngetreten || (isAbsent && !hasStarted && !change.NCKen)) {
        return Wertung::NichtAngetreten;
    }
    const std::optional<TChipSatz> card = db.LocateAndLoadCard(db.IdNr());
    const bool hasRun = card && !IsTrialReading(db, *card);
    const int ofCard =
        hasRun ? NCKenFromCard(*card, change.Ziel.value_or(stored.Wert)) : int(Wertung::OK);
    // An "OK" that replaces "N Ang" isn't remembered: it only means that the runner has started.
    if (change.NCKen && !(isAbsent && change.NCKen == Wertung::OK)) {
        const bool isOfCard = change.NCKen == ofCard && IsOKOrFehlstempel(ofCard);
        StoreManualNCKen(db.TeilnSt, isOfCard ? std::nullopt : change.NCKen);
        return *change.NCKen;
    }
    if (!hasRun && !hasStarted && !change.NCKen) return stored.ncKen;
    return (isAbsent ? ManualNCKen(db.TeilnSt) : ManualDecisionOf(db, nullptr).NCKen)
        .value_or(ofCard);
}

TLegResult StoreManualAndAddNCKen(const TDataSet& teilnDB, const TDataSet& teilnStDB,
                                  TLegResult change) {
    const bool isOK = StoredResult(teilnDB, teilnStDB).NCKen == Wertung::OK;
    if (isOK && !change.NCKen && change.Ziel.value_or(Zeit::Keine) < Zeit::Keine) return change;
    TCardTables db(*AktWK());
    const bool isThere = db.Locate(teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (isThere) change.NCKen = StoreManualAndComputeNCKen(db, change);
    return change;
}

bool HasTooFewPunchesForRun(const TChipSatz& card) {
    constexpr int Fewest = 3;
    const int ziel = card.ZielStempel.CodeZeit < Zeit::Keine ? 1 : 0;
    if (card.Sollposten.isEmpty()) return card.Stempel.Count() + ziel < Fewest;
    return 2 * card.GetMissingPosten().Count() > card.Sollposten.size();
}

bool IsTrialReading(const TQVWKDaten& wk, const TChipSatz& card, const TTrialReadingFacts& runner) {
    const TRaceDay race(wk);
    const QDateTime begin = race.EarliestRaceMoment(race.Nullzeit());
    if (!begin.isValid() || !card.LeseZeit.isValid()) return false;
    if (!race.IsInRacePeriod(card.LeseZeit)) {
        return card.LeseZeit < begin && QDateTime::currentDateTime() >= begin;
    }
    const int start = card.Start < Zeit::Keine ? card.Start : runner.KatStart;
    if (start >= Zeit::Keine) return false;
    const int read = race.SignedZeitAt(card.LeseZeit);
    const bool isWaiting =
        card.Start >= Zeit::Keine && runner.Leg > 1 && !runner.IsPredecessorBackWithoutOK;
    // If a card with few controls was read soon after the planned start, the runner may not have
    // started yet: clocks differ, and classes may start late.
    const bool isSoon = read < start + 15 * Zeit::Minute;
    return read < start || ((isWaiting || isSoon) && HasTooFewPunchesForRun(card));
}

TTrialReadingFacts TrialReadingFactsOf(const TRaceTeam& team, int leg) {
    const TRaceZeit mate{team.Leg(leg - 1).Ziel, team.Leg(leg - 1).Einzel.NCKen};
    return {.Leg = leg,
            .KatStart = team.Kat ? team.Kat->StartZ1 : Zeit::Keine,
            .IsPredecessorBackWithoutOK = mate.NCKen != Wertung::OK && !IsWithoutHandover(mate)};
}

bool IsTrialReading(TCardTables& db, const TChipSatz& card) {
    if (db.IsReserve()) return false;
    const TRaceKat kat = ReadKatOfTeam(db.Teiln, db.Kat);
    TRaceTeam team;
    team.Kat = &kat;
    team.Legs = ReadLegsOfTeam(db.Teiln, db.Kat);
    return IsTrialReading(db.WK, card, TrialReadingFactsOf(team, GetTeilnStLNr(db.TeilnSt)));
}

int FirstStart(const TQVWKDaten& wk) {
    int first = Zeit::Keine;
    TTableCursor kats(wk.CreateWKTable(Kat::Table));
    for (TRecordReader kat(kats); kat.Next();) {
        if (!kat[Kat::StartZ1].isNull()) first = std::min(first, kat[Kat::StartZ1].toInt());
    }
    return first;
}

bool CountsAsReadBeforeRace(TCardTables& db, const TChipSatz& card) {
    TChipSatz seen = card;
    seen.Start = FirstStart(db.WK);
    return IsTrialReading(db.WK, seen, TTrialReadingFacts());
}
