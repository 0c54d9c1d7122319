/*
 * Decides who ran a leg that may have extra runners, by comparing the punch's card with the
 * regular runner's and then with those of the extra runners.
 */
#include "speaker/race/PunchRunner.h"

#include "data/rules/XtraLNr.h"

constexpr int LastXtraNr = 9;

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr) {
    std::vector<const TRaceRunner*> runners;
    for (int n = 1; kat.HasXtra(lNr) && n <= LastXtraNr; ++n) {
        if (const TRaceRunner* runner = team.Runner(XtraLNr(lNr, n))) runners.push_back(runner);
    }
    return runners;
}

const TRaceRunner* FindPunchRunner(const TRaceKat& kat, const TRaceTeam& team,
                                   const TRacePunch& punch) {
    const TRaceRunner* const own = punch.LNr > 0 ? team.Runner(punch.LNr) : nullptr;
    // A leg without a regular runner ends here with nullptr, and its extra runners are not
    // searched.
    if (!own || own->ChipNr == punch.ChipNr) return own;
    for (const TRaceRunner* runner : XtraRunners(kat, team, punch.LNr)) {
        if (runner->ChipNr == punch.ChipNr) return runner;
    }
    return nullptr;
}

const TRaceRunner* RunnerOfLegFinish(const TRaceTeam& team, int lNr) {
    const TRacePunch* const punch = team.UnreadFinishPunch(lNr);
    const TRaceRunner* const runner = punch ? FindPunchRunner(*team.Kat, team, *punch) : nullptr;
    // The regular runner stands if there is no unread finish punch or its card fits nobody.
    return runner ? runner : team.Runner(lNr);
}
