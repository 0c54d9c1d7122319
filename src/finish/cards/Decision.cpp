#include "finish/cards/Decision.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "tables/dataset/RecordReader.h"

TLegResult ResultOf(const TChipSatz& card, const TDecision& decided, bool wasOnlyTried) {
    TLegResult result{.NCKen = decided.NCKen};
    if (!result.NCKen) {
        const int typed = decided.Ziel.value_or(Zeit::Keine);
        result.NCKen = wasOnlyTried ? Wertung::OK : ReadoutNCKen(card, typed);
    }
    if (UsesZielStempel(card.ChipOptions) && !decided.Ziel) {
        result.Ziel = wasOnlyTried ? Zeit::Keine : card.Ziel;
    }
    return result;
}

// Returns whether the finish is the card's finish punch. They may be whole days apart, if the date
// or the zero time was wrong.
static bool IsPunched(int ziel, const TChipSatz* card) {
    if (!card || !UsesZielStempel(card->ChipOptions)) return false;
    const int punched = CutZeit(card->ZielStempel.CodeZeit, card->ChipOptions.WKCalcZeitFormat);
    return punched < Zeit::Keine && (punched - ziel) % Zeit::Tag == 0;
}

std::optional<int> SaidNCKen(const TDataSet& teilnStDB) {
    const QString said = teilnStDB.FieldByName(TeilnSt::Gesagt).AsString();
    return said.isEmpty() ? std::nullopt : std::optional(said.back().digitValue());
}

void SetSaidNCKen(TKarteiTable& teilnStDB, std::optional<int> ncKen) {
    SetInBoth(teilnStDB, TeilnSt::Gesagt, ncKen ? QString::number(*ncKen) : QVariant());
}

TDecision DecisionOf(const TCardTables& db, const TChipSatz* card) {
    const TWKZeit stored = db.Ziel();
    TDecision decided;
    // Cards give no others, and what was said counts only while it is the result: another program
    // may have changed that.
    const bool canBeOfCard =
        IsOfCard(stored.ncKen) || (stored.ncKen == Wertung::Disqu && stored.Wert >= Zeit::Keine);
    if (!canBeOfCard || SaidNCKen(db.TeilnSt) == stored.ncKen) decided.NCKen = stored.ncKen;
    if (stored.Wert < Zeit::Keine && !IsPunched(stored.Wert, card)) decided.Ziel = stored.Wert;
    return decided;
}

int SayNCKen(TCardTables& db, const TLegResult& said) {
    const TWKZeit stored = db.Ziel();
    const bool isAbsent = stored.ncKen == Wertung::NichtAngetreten;
    const bool hasCome = isAbsent && said.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    if (said.NCKen == Wertung::NichtAngetreten || (isAbsent && !hasCome && !said.NCKen)) {
        return Wertung::NichtAngetreten;
    }
    const std::optional<TChipSatz> card = db.LoadCard(db.IdNr());
    const bool hasRun = card && !WasOnlyTried(db, *card);
    const int ofCard =
        hasRun ? ReadoutNCKen(*card, said.Ziel.value_or(stored.Wert)) : int(Wertung::OK);
    // In place of "N Ang", "OK" only says that he has started.
    if (said.NCKen && !(isAbsent && said.NCKen == Wertung::OK)) {
        const bool isOfCard = said.NCKen == ofCard && IsOfCard(ofCard);
        SetSaidNCKen(db.TeilnSt, isOfCard ? std::nullopt : said.NCKen);
        return *said.NCKen;
    }
    if (!hasRun && !hasCome && !said.NCKen) return stored.ncKen; // then only people change it
    return (isAbsent ? SaidNCKen(db.TeilnSt) : DecisionOf(db, nullptr).NCKen).value_or(ofCard);
}

TLegResult SayResult(const TDataSet& teilnDB, const TDataSet& teilnStDB, TLegResult said) {
    const bool isOK = StoredResult(teilnDB, teilnStDB).NCKen == Wertung::OK;
    if (isOK && !said.NCKen && said.Ziel.value_or(Zeit::Keine) < Zeit::Keine) return said;
    TCardTables db(*AktWK());
    const bool isThere = db.Locate(teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (isThere) said.NCKen = SayNCKen(db, said); // else whoever stores it raises
    return said;
}

bool HasFewControls(const TChipSatz& card) {
    constexpr int Fewest = 3;
    const int ziel = card.ZielStempel.CodeZeit < Zeit::Keine ? 1 : 0;
    if (card.Sollposten.isEmpty()) return card.Stempel.Count() + ziel < Fewest;
    return 2 * card.GetFehlendePosten().Count() > card.Sollposten.size();
}

// On the days before it people rehearse, and then what they read counts.
bool WasOnlyTried(const TQVWKDaten& wk, const TChipSatz& card, const TCardRunner& runner) {
    const TRaceDay race(wk);
    const QDateTime begin = race.Begin(race.Nullzeit());
    if (!begin.isValid() || !card.LeseZeit.isValid()) return false;
    if (!race.IsRaceTime(card.LeseZeit)) {
        return card.LeseZeit < begin && QDateTime::currentDateTime() >= begin;
    }
    const int start = card.Start < Zeit::Keine ? card.Start : runner.KatStart;
    if (start >= Zeit::Keine) return false;
    const int read = race.RealZeitAt(card.LeseZeit);
    const bool isWaiting = card.Start >= Zeit::Keine && runner.Leg > 1 && !runner.IsMateBack;
    // Clocks differ, and a class may start later than anybody has entered yet.
    const bool isSoon = read < start + 15 * Zeit::Minute;
    return read < start || ((isWaiting || isSoon) && HasFewControls(card));
}

TCardRunner RunnerOf(const TRaceTeam& team, int leg) {
    const TRaceZeit mate{team.Leg(leg - 1).Ziel, team.Leg(leg - 1).Einzel.NCKen};
    return {.Leg = leg,
            .KatStart = team.Kat ? team.Kat->StartZ1 : Zeit::Keine,
            .IsMateBack = mate.NCKen != Wertung::OK && !SendsNobodyOff(mate)};
}

bool WasOnlyTried(TCardTables& db, const TChipSatz& card) {
    if (db.IsReserve()) return false;
    const TRaceKat kat = ReadKatOfTeam(db.Teiln, db.Kat);
    TRaceTeam team;
    team.Kat = &kat;
    team.Legs = ReadLegs(db.Teiln, db.Kat);
    return WasOnlyTried(db.WK, card, RunnerOf(team, GetTeilnStLNr(db.TeilnSt)));
}

int FirstStart(const TQVWKDaten& wk) {
    int first = Zeit::Keine;
    TOwnTable kats(wk.CreateWKTable(Kat::Table));
    for (TRecordReader kat(kats, QStringList{Kat::StartZ1}); kat.Next();) {
        if (!kat.Value(0).isNull()) first = std::min(first, kat.Value(0).toInt());
    }
    return first;
}

bool WasReadBeforeRace(TCardTables& db, const TChipSatz& card) {
    TChipSatz seen = card;
    seen.Start = FirstStart(db.WK);
    return WasOnlyTried(db.WK, seen, TCardRunner());
}
