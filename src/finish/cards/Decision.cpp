#include "finish/cards/Decision.h"

#include "data/race/RaceReader.h"
#include "data/rules/Strecken.h"
#include "data/rules/names/StaffelTexte.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/SameCard.h"
#include "framework/basics/AllgemeinText.h"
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

// A finish that is off by whole days was punched too: date or zero time were wrong then.
static bool IsPunched(int ziel, const TChipSatz* card) {
    return card && UsesZielStempel(card->ChipOptions) && card->Ziel < Zeit::Keine &&
           (card->Ziel - ziel) % Zeit::Tag == 0;
}

std::optional<int> SaidNCKen(const TDataSet& teilnStDB) {
    const QString said = teilnStDB.FieldByName(TeilnSt::Gesagt).AsString();
    return said.isEmpty() ? std::nullopt : std::optional(said.back().digitValue());
}

TDecision DecisionOf(const TCardTables& db, const TChipSatz* card) {
    const TWKZeit stored = db.Ziel();
    TDecision decided{.NCKen = SaidNCKen(db.TeilnSt)};
    if (stored.ncKen == Wertung::NichtAngetreten) decided.NCKen = stored.ncKen;
    if (stored.Wert < Zeit::Keine && !IsPunched(stored.Wert, card)) decided.Ziel = stored.Wert;
    return decided;
}

int SayResult(TCardTables& db, const TLegResult& said) {
    const TWKZeit stored = db.Ziel();
    const bool isAbsent = stored.ncKen == Wertung::NichtAngetreten;
    const bool hasCome = isAbsent && said.Ziel.value_or(Zeit::Keine) < Zeit::Keine;
    if (said.NCKen == Wertung::NichtAngetreten || (isAbsent && !hasCome && !said.NCKen)) {
        return Wertung::NichtAngetreten;
    }
    const std::optional<TChipSatz> card = db.LoadCard(db.IdNr());
    const bool hasRun = card && !WasOnlyTried(db, *card);
    if (!hasRun && !hasCome && !said.NCKen) return stored.ncKen; // then only people change it
    const auto codeAfter = [&](const QString& codes) {
        if (!codes.isEmpty()) return codes.back().digitValue();
        return hasRun ? ReadoutNCKen(*card, said.Ziel.value_or(stored.Wert)) : int(Wertung::OK);
    };
    const QString before = db.TeilnSt.FieldByName(TeilnSt::Gesagt).AsString();
    QString codes = before;
    if (said.NCKen) {
        if (said.NCKen == Wertung::Fehlstempel && codeAfter({}) == said.NCKen) codes.clear();
        while (!codes.isEmpty() && codeAfter(codes) != said.NCKen) codes.chop(1);
        // "Disqu" also follows from a missing finish, and whoever says so means it.
        const bool isMeant = before.isEmpty() && !isAbsent && !IsOfCard(*said.NCKen);
        const bool isNew = isMeant || codeAfter(codes) != said.NCKen;
        const bool hasStarted = isAbsent && said.NCKen == Wertung::OK;
        if (isNew) codes = hasStarted ? before : before + QString::number(*said.NCKen);
    }
    constexpr int size = 10; // of the field
    if (codes != before) SetInBoth(db.TeilnSt, TeilnSt::Gesagt, codes.right(size));
    return codeAfter(codes);
}

TLegResult SayResult(const TDataSet& teilnDB, const TDataSet& teilnStDB, TLegResult said) {
    const bool isOK = StoredResult(teilnDB, teilnStDB).NCKen == Wertung::OK;
    if (isOK && !said.NCKen && said.Ziel.value_or(Zeit::Keine) < Zeit::Keine) return said;
    TCardTables db(*AktWK());
    const bool isThere = db.Locate(teilnStDB.FieldByName(TeilnSt::IdNr).AsInteger());
    if (isThere) said.NCKen = SayResult(db, said); // else whoever stores it raises
    return said;
}

// Of what was punched on the checked card nearly all is of his course, however much is missing.
static bool IsOfCourse(const TChipSatz& card) {
    const auto isOfRun = [](const TTeilnStempel& punch) { return !punch.IsAlt; };
    const auto isDue = [](const TTeilnStempel& punch) { return punch.PNr > 0; };
    const auto due = std::ranges::count_if(card.Stempel, isDue);
    return card.Sollposten.isEmpty() ||
           (due > 0 && 4 * due >= 3 * std::ranges::count_if(card.Stempel, isOfRun));
}

// The date of the PC that has read it was wrong: all of it has the race's weekday.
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

bool HasFewControls(const TChipSatz& card) {
    constexpr int Fewest = 3;
    const int ziel = card.ZielStempel.CodeZeit < Zeit::Keine ? 1 : 0;
    if (card.Sollposten.isEmpty()) return card.Stempel.Count() + ziel < Fewest;
    return 2 * card.GetFehlendePosten().Count() > card.Sollposten.size();
}

// On the days before it people rehearse, and then what they read counts. On another day than the
// race's only the time of day tells.
bool WasOnlyTried(const TQVWKDaten& wk, const TChipSatz& card, const TCardRunner& runner) {
    const TRaceDay race(wk);
    const QDateTime begin = race.Begin(race.Nullzeit());
    if (!begin.isValid() || !card.LeseZeit.isValid()) return false;
    const bool isOfRace = race.IsRaceTime(card.LeseZeit);
    if (!isOfRace && card.LeseZeit < begin && QDateTime::currentDateTime() >= begin &&
        !IsRunOfRaceDay(race, card)) {
        return true;
    }
    const int start = card.Start < Zeit::Keine ? card.Start : runner.KatStart;
    if (start >= Zeit::Keine) return false;
    if (!isOfRace) {
        const int last = LastPunch(card);
        return race.ZeitAt(card.LeseZeit) < start && (last >= Zeit::Keine || last < start);
    }
    constexpr int SoonestReturn = 15 * Zeit::Minute, SlowestPC = 65 * Zeit::Minute;
    const int read = race.RealZeitAt(card.LeseZeit);
    const bool wasReadBehind = read >= start;
    // Clocks differ, and a class may start later than anybody has entered yet.
    const bool isSoon = wasReadBehind && read < start + SoonestReturn;
    const bool isWaiting = card.Start >= Zeit::Keine && runner.Leg > 1 && !runner.IsMateBack;
    // What is later than the reading is of another week, unless the clock of the PC is slow.
    const std::vector<QDateTime> moments = MomentsOf(card);
    const auto punchedBehind = std::ranges::count_if(moments, [&](const QDateTime& moment) {
        return IsInRange(race.PunchedAt(moment), start, read + SlowestPC);
    });
    // Who has run a mate's fork lacks controls too, but has punched as many, and the finish.
    const auto due = card.Sollposten.size() + 1;
    const bool hasRun = due > 1 && 2 * punchedBehind > due;
    if ((isWaiting || (isSoon && !hasRun)) && HasFewControls(card)) return true;
    if (moments.empty()) return !wasReadBehind;
    const bool wasPunchedBehind = punchedBehind > 0;
    return wasReadBehind + wasPunchedBehind + IsOfCourse(card) < 2;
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
