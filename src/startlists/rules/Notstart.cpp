#include "startlists/rules/Notstart.h"

#include "data/competition/WKDatenAllg.h"
#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "startlists/rules/Neustart.h"
#include "tables/dataset/RecordReader.h"

static constexpr auto NoStart = "Keine Startzeit definiert (Startlisten-Organisation)";
static constexpr auto BeforeStart = "Notstartzeit frueher als Startzeit";

// --- The times of a class ---

static std::vector<int> NotstartLegs(const TRaceKat& kat) {
    std::vector<int> legs;
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        if (kat.Notstart[lNr] < Zeit::Keine) legs.push_back(lNr);
    }
    return legs;
}

std::vector<TLegFehler> CheckNotstarts(const TRaceKat& kat) {
    const TZeitByLeg& zeit = kat.Notstart;
    const std::vector<int> legs = NotstartLegs(kat);
    if (legs.empty()) return {{2, "Eingabe fehlt"}};
    const auto isBeforeEarlierLeg = [&](int lNr) {
        return std::ranges::any_of(
            legs, [&](int other) { return other < lNr && zeit[lNr] < zeit[other]; });
    };
    const std::pair<const char*, std::function<bool(int lNr)>> checks[] = {
        {NoStart, [&](int lNr) { return lNr == legs.front() && !kat.HasStart(); }},
        {BeforeStart, [&](int lNr) { return zeit[lNr] < kat.StartZ1; }},
        {"Unzulaessige Reihenfolge der Notstarts", isBeforeEarlierLeg},
    };
    std::vector<TLegFehler> faults;
    for (const auto& [text, isWrong] : checks) {
        for (const int lNr : legs) {
            if (isWrong(lNr)) faults.push_back({lNr, text});
        }
        if (!faults.empty()) break;
    }
    return faults;
}

void MoveNotstartKeepingOrder(TRaceKat& kat, int formerZeit, int newZeit) {
    MoveNotstartKeepingOrder(kat, kat.LegsWithZeit(kat.Notstart, formerZeit), newZeit);
}

void MoveNotstartKeepingOrder(TRaceKat& kat, const std::vector<int>& legs, int newZeit) {
    if (legs.empty()) return;
    TZeitByLeg& zeit = kat.Notstart;
    const int formerZeit = zeit[legs.front()];
    for (const int lNr : legs) zeit[lNr] = newZeit;
    if (formerZeit >= Zeit::Keine) return;
    for (const int lNr : NotstartLegs(kat)) {
        if (formerZeit < newZeit && lNr > legs.front()) zeit[lNr] = std::max(zeit[lNr], newZeit);
        if (formerZeit >= newZeit && lNr < legs.front()) zeit[lNr] = std::min(zeit[lNr], newZeit);
    }
}

void StoreNotstarts(TKarteiTable& katDB, const TRaceKat& kat) {
    TTableTransaction transaction(katDB);
    katDB.Edit();
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        katDB.FieldByName(Kat::NotStartZ1(lNr)).SetValue(kat.Notstart[lNr]);
    }
    katDB.Post();
    transaction.Commit();
    RecheckKatCardsAfterCommit(katDB);
}

std::optional<TKatFehler> MoveNotstartsAt(const TKarteiTable& katDB, int formerZeit, int newZeit) {
    TTableCursor table(katDB);
    TTableTransaction transaction(table);
    TRaceKats kats = ReadKats(table);
    std::erase_if(
        kats, [&](const auto& kat) { return kat.LegsWithZeit(kat.Notstart, formerZeit).empty(); });
    for (const TRaceKat& kat : kats) {
        if (newZeit < kat.StartZ1) return {{kat.KatKurz, kat.HasStart() ? BeforeStart : NoStart}};
    }
    for (TRaceKat& kat : kats) {
        MoveNotstartKeepingOrder(kat, formerZeit, newZeit);
        if (table.Locate(Kat::KatNr, kat.KatNr)) StoreNotstarts(table, kat);
    }
    transaction.Commit();
    return {};
}

int CountTeamsWithChangedResults(const TUrWKDaten& wk,
                                 const std::function<void(TRaceKat& kat)>& change) {
    std::array tables{wk.CreateWKTable(Teiln::Table), wk.CreateWKTable(TeilnSt::Table),
                      wk.CreateWKTable(Kat::Table), wk.CreateWKTable(Club::Table)};
    for (TKarteiTable& table : tables) table.Open();
    const TRace race = ReadRace({tables[0], tables[1], tables[2], tables[3]}, {});
    return static_cast<int>(std::ranges::count_if(race.Teams, [&](const auto& entry) {
        const TRaceLegs& currentLegs = entry.second.Legs;
        TRaceKat kat = *entry.second.Kat;
        change(kat);
        const TRaceLegs changedLegs = currentLegs.WithKat(kat);
        for (int lNr = 1; lNr <= kat.AnzL; ++lNr) {
            const TRaceLeg &leg = currentLegs[lNr], &changedLeg = changedLegs[lNr];
            if (leg.Ziel >= Zeit::Keine) continue;
            if (leg.Einzel != changedLeg.Einzel || leg.Gesamt != changedLeg.Gesamt) return true;
        }
        return false;
    }));
}

// --- Runners ---

TNotstartFixer::TNotstartFixer(const TKarteiTable& teilnDB, const TKarteiTable& katDB)
    : teams_(teilnDB),
      kats_(katDB),
      runners_(TKarteiTable(teilnDB.DatabaseName(), TeilnSt::Table)),
      chips_(TKarteiTable(teilnDB.DatabaseName(), Chip::Table)) {}

void TNotstartFixer::StoreFixedToNotstart(int stIdNr, int lNr, bool isFixed) {
    const bool isNested = teams_.Database()->InTransaction();
    TTableTransaction transaction({&teams_, &runners_, &chips_});
    if (!teams_.Locate(Teiln::IdNr, stIdNr)) return;
    // Reads the handover inside the transaction, since a card readout may be storing it.
    teams_.StoreValues({&teams_.FieldByName(Teiln::Start(lNr))},
                       {isFixed ? Zeit::Notstart : StartWithoutNotstart(lNr)});
    transaction.Commit();
    // A caller with a transaction of its own rechecks the cards itself.
    if (!isNested) RecheckTeamCardsAfterCommit(*teams_.Database(), {stIdNr});
}

bool TNotstartFixer::WouldChangeResults(int stIdNr, int lNr, bool isFixed) {
    if (!teams_.Locate(Teiln::IdNr, stIdNr)) return false;
    const TRaceLegs legs = ReadLegsOfTeam(teams_, kats_);
    const int start = isFixed ? Zeit::Notstart : StartWithoutNotstart(lNr);
    const TRaceLegs changed = legs.WithStart(ReadKatOfTeam(teams_, kats_), lNr, start);
    const TRaceLeg& leg = legs[lNr];
    const bool isOpen = leg.Start >= Zeit::Keine && leg.Ziel >= Zeit::Keine;
    return legs.HasAnyZiel() && !isOpen && changed[lNr].Start != leg.Start;
}

int TNotstartFixer::StartWithoutNotstart(int lNr) {
    const TRaceKat kat = ReadKatOfTeam(teams_, kats_);
    const TRaceLeg before = ReadLegsOfTeam(teams_, kats_)[lNr - 1];
    if (!kat.IsRestartLeg(lNr)) return before.Ziel;
    const int restartZ = kat.RestartZ[lNr];
    const std::pair leg{kat.KatNr, lNr};
    if (!leaders_.contains(leg)) {
        leaders_[leg] = LeaderGesamtFromStarts(ReadRestartTeams(kats_, lNr), restartZ);
    }
    return RestartZeit(restartZ, before.Gesamt.Wert, leaders_[leg]);
}

std::vector<TFixedStart> StartsFixedToNotstart(const TKarteiTable& teilnDB, int katNr) {
    TTableCursor teams(teilnDB);
    QStringList startFields;
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) startFields += Teiln::Start(lNr);
    std::vector<TFixedStart> starts;
    for (TRecordReader team(teams, startFields); team.Next();) {
        if (team[Teiln::KatNr] != katNr) continue;
        const int idNr = team[Teiln::IdNr].toInt();
        for (int lNr = 2; lNr <= MaxLegs; ++lNr) {
            if (team.Value(lNr - 1) == Zeit::Notstart) starts.push_back({idNr, lNr});
        }
    }
    return starts;
}

void RemoveNotstarts(const TKarteiTable& katDB, const TKarteiTable& teilnDB, int katNr) {
    TTableCursor kats(katDB), teams(teilnDB);
    TNotstartFixer fixer(teilnDB, katDB);
    TTableTransaction transaction({&kats, &teams});
    if (!kats.Locate(Kat::KatNr, katNr)) return;
    const TRaceKat kat = ReadKat(kats);
    for (const auto& [stIdNr, lNr] : StartsFixedToNotstart(teilnDB, katNr)) {
        if (!kat.IsRestartLeg(lNr)) fixer.StoreFixedToNotstart(stIdNr, lNr, false);
    }
    kats.Edit();
    for (int lNr = 1; lNr <= MaxLegs; ++lNr) {
        kats.FieldByName(Kat::NotStartZ1(lNr)).SetValue(Zeit::Keine);
    }
    kats.Post();
    transaction.Commit();
    RecheckKatCardsAfterCommit(kats);
}
