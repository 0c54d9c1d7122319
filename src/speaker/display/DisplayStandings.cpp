#include "speaker/display/DisplayStandings.h"

#include "speaker/race/PunchRunner.h"

#include <set>

TDisplayStandings::TDisplayStandings(const TRace& race, int katNr, int lNr, int point,
                                     const std::vector<TRaceControl>& controls, bool notstartAmEnde)
    : aktLNr(lNr), notstartAmEnde_(notstartAmEnde) {
    if (point >= 0 && point < FirstControlPoint + std::ssize(controls)) Point = point;
    if (Point >= FirstControlPoint) codeNr_ = controls[Point - FirstControlPoint].CodeNr;
    if (!race.Kat(katNr)) return;
    Kat = *race.Kat(katNr);
    Update(race);
}

bool TDisplayStandings::IsListed(const TRaceTeam& team) const {
    return team.KatNr == Kat.KatNr && !team.AK && !team.IsVakantWithoutRun() &&
           team.Runner(aktLNr) && team.Leg(aktLNr).Gesamt.NCKen != Wertung::NichtAngetreten;
}

TRaceStanding TDisplayStandings::StandingAtPoint(const TRaceTeam& team) const {
    if (Point == StartPoint || codeNr_ <= 0) return {};
    if (Point == FinishPoint) return team.StandingAfter(aktLNr);
    // A team with a result code gets no place at a control either.
    const TRaceZeit& gesamt = team.LegAfterReadout(aktLNr).Gesamt;
    if (gesamt.NCKen != 0) return {gesamt};
    // On a leg with extra runners, finds the runner's own punch by his card number.
    const int chipNr = Kat.HasXtra(aktLNr) ? team.Runner(aktLNr)->ChipNr : 0;
    const TRacePunch* const punch = team.CountedPunch(aktLNr, codeNr_, chipNr);
    if (!punch) return {};
    return {{Kat.ElapsedGesamtzeit(punch->WKZeit, Restart)}, team.UsedNotstartUpTo(aktLNr)};
}

// Adds late entries. Removes teams that now run in another class or out of competition.
bool TDisplayStandings::AddAndRemoveTeams(const TRace& race) {
    const auto isGone = [&](const TDisplayRow& row) {
        const TRaceTeam* const team = race.Team(row.Key());
        return !team || team->KatNr != Kat.KatNr || team->AK || team->IsVakantWithoutRun() ||
               !team->Runner(aktLNr);
    };
    bool changed = std::erase_if(Rows, isGone) > 0;
    std::set<int> known;
    for (const TDisplayRow& row : Rows) known.insert(row.Key());
    for (const auto& [idNr, team] : race.Teams) {
        if (known.contains(idNr) || !IsListed(team)) continue;
        Rows.push_back({team, *team.Runner(aktLNr)});
        changed = true;
    }
    return changed;
}

bool TDisplayStandings::Update(const TRace& race) {
    if (const TRaceKat* kat = race.Kat(Kat.KatNr)) Kat = *kat;
    Restart = race.LastRestart(Kat, aktLNr, TRace::LastTeam,
                               [this](const TRaceTeam& team) { return IsListed(team); });
    bool changed = AddAndRemoveTeams(race);
    for (TDisplayRow& row : Rows) {
        const TRaceTeam& team = *race.Team(row.Key());
        const TRaceRunner& runner =
            *(Point == FinishPoint ? RunnerOfLegFinish(team, aktLNr) : team.Runner(aktLNr));
        const TRaceStanding stand = StandingAtPoint(team);
        changed |= !row.Zeit.HasSameResult(stand.Gesamt) || row.ImNotstart != stand.UsedNotstart ||
                   row.Runner.Name != runner.Name || row.Team.Staffel != team.Staffel;
        row.Team = team;
        row.Runner = runner; // an extra runner if he finishes first
        row.Zeit.Set(stand.Gesamt);
        row.ImNotstart = stand.UsedNotstart;
        row.StrStart = team.LegAfterReadout(aktLNr).Start;
        row.Ziel = runner.Ziel;
        row.Str.Set(runner.Einzel);
    }
    CalcKatPlaetze();
    return changed;
}

void TDisplayStandings::CalcKatPlaetze() {
    TErgRanking str, atPoint;
    KatLegStartZ = aktLNr == 1 ? Kat.StartZ1 : Zeit::Keine;
    AnzFertig = 0;
    for (TDisplayRow& row : Rows) {
        str.Add(row.Str);
        atPoint.Add(row.Zeit, RankingRuleOf(row.ImNotstart, notstartAmEnde_));
        KatLegStartZ = std::min(KatLegStartZ, row.StrStart);
        if (row.Zeit.Counts()) ++AnzFertig;
    }
    str.ComputePlacesAndBestTime();
    KatAktLeader = atPoint.ComputePlacesAndBestTime();
    std::ranges::sort(Rows, {}, [](const TDisplayRow& row) {
        return std::pair(row.Zeit.SortPlatz(), row.Key());
    });
}

const TDisplayRow* TDisplayStandings::Leader() const {
    const auto first = std::ranges::find(Rows, 1, [](const TDisplayRow& r) { return r.Zeit.Pl; });
    return first == Rows.end() ? nullptr : &*first;
}
