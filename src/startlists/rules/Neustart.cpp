#include "startlists/rules/Neustart.h"

#include "data/race/RaceReader.h"
#include "data/rules/times/LegResult.h"
#include "data/schema/FieldNames.h"
#include "framework/basics/ZNML.h"
#include "startlists/rules/Notstart.h"

bool PruefeNeustartFolge(const TRaceKat& kat) {
    int last = std::numeric_limits<int>::min();
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        if (!kat.IsRestartLeg(lNr)) continue;
        if (kat.RestartZ[lNr] <= last) return false;
        last = kat.RestartZ[lNr];
    }
    return true;
}

QStringList NeustartWarnings(const TRaceKat& kat, int lNr) {
    QStringList texts;
    if (!kat.HasStart()) texts += MLText("Keine Startzeit definiert");
    if (kat.Notstart[lNr] >= Zeit::Keine && kat.RestartL[lNr] < Zeit::Keine) {
        texts += MLText("Kein Notstart definiert");
    }
    // The user probably typed 0:10 and meant ten minutes.
    if (kat.RestartL[lNr] > 0 && kat.RestartL[lNr] < Zeit::Minute) {
        texts += MLText("Rueckstand unter einer Minute");
    }
    if (kat.IsNotstartBeforeRestart(lNr)) texts += MLText("Notstart frueher als Neustart");
    return texts;
}

// --- The starts of a leg ---

TRestartTeams ReadRestartTeams(TKarteiTable& katDB, int lNr) {
    const QVariant katNr = katDB.FieldByName(Kat::KatNr).Value();
    TTableCursor table(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    table.SetIndexName(Teiln::ByKatNr);
    table.SetRange({katNr}, {katNr});
    const TField& club = table.FieldByName(Teiln::ClubNr);
    const TField& start = table.FieldByName(Teiln::Start(lNr));
    TRestartTeams teams;
    for (table.First(); !table.Eof(); table.Next()) {
        const TRaceLegs legs = ReadLegsOfTeam(table, katDB);
        // A vacant place without a finish time is unused, not still on the course.
        if (club.Value() == QVariant(VakantClubNr) && !legs.HasAnyZiel()) continue;
        const TRaceLeg& before = legs[lNr - 1];
        teams.push_back({.IdNr = table.FieldByName(Teiln::IdNr).AsInteger(),
                         .Gesamt = before.Gesamt.Wert,
                         .NCKen = before.Gesamt.NCKen,
                         .Handover = before.Ziel,
                         .Ziel = legs[lNr].Ziel,
                         .Start = start.IsNull() ? Zeit::Keine : start.AsInteger()});
    }
    return teams;
}

static void StoreStart(TTableCursor& teams, const TRestartTeam& team, int lNr, int start) {
    if (team.Start == start || !teams.Locate(Teiln::IdNr, team.IdNr)) return;
    teams.StoreValues({&teams.FieldByName(Teiln::Start(lNr))}, {start});
}

// Returns the team's start after the restart has moved from `from` to `to`, where Zeit::Keine means
// no restart.
static int StartAfterNeustartMove(const TRestartTeam& team, int from, int to,
                                  bool hasAnyTeamFinished) {
    if (to >= Zeit::Keine)
        return hasAnyTeamFinished && team.HasStart() ? team.Start : team.Handover;
    if (from >= Zeit::Keine) {
        return team.HasStart() || team.HasRunBefore(to) ? team.Start : Zeit::Keine;
    }
    const bool isMoved = team.HasStart() && team.Start < Zeit::Keine;
    return isMoved ? team.Start + to - from : team.Start;
}

// --- The restarts of a class ---

void MoveNeustart(TRaceKat& kat, int lNr, int restartZ, TFollowingStarts notstart) {
    const int former = std::exchange(kat.RestartZ[lNr], restartZ), zeit = kat.Notstart[lNr];
    if (notstart == TFollowingStarts::Stay || std::max({former, restartZ, zeit}) >= Zeit::Keine) {
        return;
    }
    MoveNotstartKeepingOrder(kat, std::vector{lNr}, zeit + restartZ - former);
}

void StoreNeustart(TKarteiTable& katDB, int lNr, int restartZ, int maxGap,
                   TFollowingStarts notstart) {
    TTableCursor table(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(katDB, {&table});
    const TRaceKat kat = ReadKat(katDB);
    const TRestartTeams teams = ReadRestartTeams(katDB, lNr);
    TRaceKat moved = kat;
    MoveNeustart(moved, lNr, restartZ, notstart);
    if (moved.Notstart != kat.Notstart) StoreNotstarts(katDB, moved);
    katDB.Edit();
    katDB.FieldByName(Kat::RestartZ(lNr)).SetValue(restartZ);
    katDB.FieldByName(Kat::RestartL(lNr)).SetValue(maxGap);
    katDB.Post();
    const bool isOver = std::ranges::any_of(
        teams, [](const TRestartTeam& team) { return team.Ziel < Zeit::Keine; });
    for (const TRestartTeam& team : teams) {
        StoreStart(table, team, lNr,
                   StartAfterNeustartMove(team, kat.RestartZ[lNr], restartZ, isOver));
    }
    transaction.Commit();
    RecheckKatCardsAfterCommit(katDB);
}

void ShiftNeustartsOfKat(TKarteiTable& katDB, int by) {
    TTableCursor teams(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction(katDB, {&teams});
    const TRaceKat kat = ReadKat(katDB);
    for (int lNr = 2; lNr <= kat.AnzL; ++lNr) {
        if (!kat.IsRestartLeg(lNr)) continue;
        StoreNeustart(katDB, lNr, kat.RestartZ[lNr] + by, kat.RestartL[lNr]);
    }
    transaction.Commit();
}

void MoveNeustartsAt(const TKarteiTable& katDB, int formerZeit, int newZeit,
                     TFollowingStarts notstart) {
    TTableCursor kats(katDB), teams(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction({&kats, &teams});
    for (const TRaceKat& kat : ReadKats(kats)) {
        for (const int lNr : kat.LegsWithZeit(kat.RestartZ, formerZeit)) {
            if (!kats.Locate(Kat::KatNr, kat.KatNr)) continue;
            StoreNeustart(kats, lNr, newZeit, kat.RestartL[lNr], notstart);
        }
    }
    transaction.Commit();
}

// --- The calculation ---

TNeustartResult BerechneNeustart(TKarteiTable& katDB, int katNr, int lNr, bool mayBeIncomplete) {
    katDB.Refresh();
    if (!katDB.Locate(Kat::KatNr, katNr)) return {TNeustartResult::NoKat};
    const TRaceKat kat = ReadKat(katDB);
    if (!kat.IsRestartLeg(lNr)) return {TNeustartResult::NoRestart};

    TTableCursor table(TKarteiTable(katDB.DatabaseName(), Teiln::Table));
    TTableTransaction transaction({&table});
    TRestartTeams teams = ReadRestartTeams(katDB, lNr);
    const int restartZ = kat.RestartZ[lNr], notstart = kat.Notstart[lNr];
    std::erase_if(teams, [&](const auto& team) { return team.HasRunBefore(restartZ); });
    const bool hasBegun = HasRestartBegun(teams, restartZ);
    const int leader = hasBegun ? LeaderGesamtFromStarts(teams, restartZ) : LeaderGesamt(teams);
    TNeustartResult result{TNeustartResult::Done};
    if (hasBegun) result.Kept = FindOutdatedStarts(teams, kat, lNr);
    for (const TRestartTeam& team : teams) {
        const bool getsNewStart = !hasBegun || !team.HasStart();
        const int start = getsNewStart
                              ? ComputeRestartStart(team, restartZ, kat.RestartL[lNr], leader)
                              : team.Start;
        if (getsNewStart && team.IsStillRunning() && !mayBeIncomplete)
            return {TNeustartResult::Incomplete};
        StoreStart(table, team, lNr, start);
        if (start == Zeit::Keine) continue;
        if (team.HasStart() && team.Start > notstart && start <= notstart) {
            result.Released.push_back(team.IdNr);
        }
        // A team starts in the mass restart if its own start is later. Its own start may be
        // Zeit::Notstart, which is greater than every value of `notstart`.
        ++(start > notstart ? result.ImNotstart : result.Restarted);
        if (start > notstart && notstart == Zeit::Keine) result.WithoutStart.push_back(team.IdNr);
    }
    transaction.Commit();
    RecheckKatCardsAfterCommit(katDB);
    return result;
}
