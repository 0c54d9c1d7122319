// What a file or our tables tell of a team.
#pragma once

#include "entries/rules/Runners.h"

struct TTeamSigns {
    // Here; Null: none, or not said. In a line NotHere stands for one that we don't have.
    QVariant ClubNr, KatNr;
    static constexpr int NotHere = -1;
    bool IsVakant = false;             // a vacant place, which has no club
    QString StBez;                     // as it is stored
    std::vector<TRunnerSigns> Runners; // without empty places
    int EntryIdNr = 0, StartNr = 0;    // below 1: none

    // Of a line only:
    bool IsOwn = false;       // of the program's own lists
    bool HasStartNrs = false; // that the team has no number is said as well
    bool HasGone = false;     // of a former one: the list hasn't had it since

    void AddRunner(const TRunnerSigns& runner) {
        if (!runner.IsNobody()) Runners.push_back(runner);
    }
    bool HasAny() const { return !ClubNr.isNull() || !StBez.isEmpty() || !Runners.empty(); }
};
