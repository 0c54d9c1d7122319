#include "startlists/rules/RestartTeams.h"

#include "data/competition/QVWKDaten.h"
#include "data/race/RestartLeader.h"
#include "data/rules/times/RaceDay.h"
#include "framework/basics/Wertung.h"

static constexpr int GesamtBehindAll = 360000101; // ranks teams without a total last

static bool HasPassed(int zeit, const QDateTime& now) {
    const QDateTime moment = TRaceDay(*AktWK()).MomentAt(zeit);
    return moment.isValid() && moment <= now;
}

bool HasRestartBegun(const TRestartTeams& teams, int restartZ, const QDateTime& now) {
    return HasPassed(restartZ, now) || std::ranges::any_of(teams, [&](const TRestartTeam& team) {
               return team.Ziel < Zeit::Keine && team.Ziel > restartZ;
           });
}

static int GesamtForRanking(const TRestartTeam& team) {
    return team.Gesamt < Zeit::Keine ? team.Gesamt : GesamtBehindAll;
}

int LeaderGesamt(const TRestartTeams& teams) {
    return teams.empty() ? GesamtBehindAll
                         : GesamtForRanking(*std::ranges::min_element(teams, {}, GesamtForRanking));
}

int LeaderGesamtFromStarts(const TRestartTeams& teams, int restartZ) {
    TRestartLeader leader(restartZ);
    for (const TRestartTeam& team : teams) {
        if (team.HasStart()) leader.Add(team.Gesamt, team.Start);
    }
    return leader.Gesamt() < Zeit::Keine ? leader.Gesamt() : LeaderGesamt(teams);
}

int RestartZeit(int restartZ, int gesamt, int leader) {
    return AddWKZeit(restartZ, std::max(0, SubWKZeit(gesamt, leader)));
}

int ComputeRestartStart(const TRestartTeam& team, int restartZ, int maxGap, int leader) {
    if (team.NCKen == Wertung::NichtAngetreten) return Zeit::Keine;
    if (team.Gesamt >= Zeit::Keine || team.Gesamt - leader > maxGap) return Zeit::Notstart;
    return RestartZeit(restartZ, team.Gesamt, leader);
}

QString TChangedStart::Text(const TListFormats& formats) const {
    const auto text = [&](int zeit) { return zeit < Zeit::Keine ? formats.ZeitText(zeit) : "---"; };
    return text(Start) + " -> " + text(NewStart);
}

std::vector<TChangedStart> FindOutdatedStarts(const TRestartTeams& teams, const TRaceKat& kat,
                                              int lNr) {
    const int leader = LeaderGesamt(teams);
    std::vector<TChangedStart> starts;
    for (const TRestartTeam& team : teams) {
        const int neu = ComputeRestartStart(team, kat.RestartZ[lNr], kat.RestartL[lNr], leader);
        if (!team.HasStart() || neu == Zeit::Keine) continue;
        // A team starts in the mass restart if its own start is later. Its own start may be
        // Zeit::Notstart, which is greater than every value of kat.Notstart.
        const TChangedStart start{team.IdNr, std::min(team.Start, kat.Notstart[lNr]),
                                  std::min(neu, kat.Notstart[lNr])};
        if (start.Start != start.NewStart) starts.push_back(start);
    }
    return starts;
}
