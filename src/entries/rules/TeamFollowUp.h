// What follows by itself when teams get another class, come, go or give up their places:
//
//     TTeamFollowUp folgen(teilnDB);          // before the change
//     … in a transaction: they get another class, and the runners that it asks for
//     folgen.Apply(teilnDB, katDB);        // at its end
//
// - Where a leg has other forks there, they have no combinations any more: these would name forks
//   that nobody has chosen.
// - Their cards are checked with the courses there. Their starts stay: a restart is calculated in
//   its own window, and the class may have been mistyped.
// - A class that planned as many vacant places as it had plans as many as it has now: its start
//   numbers still fit. One that has lost its last team plans none: the next draw would make them.
//
// Cards and plans follow once the change is on the disk, and fail without a word: it holds,
// whatever becomes of them.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TTeamFollowUp {
public:
    explicit TTeamFollowUp(const TKarteiTable& teilnDB) : before_(Read(teilnDB)) {}

    // All teams have been deleted since, and others come. What was planned is still to be made.
    void DiscardVakantCounts();
    void Apply(const TKarteiTable& teilnDB, const TKarteiTable& katDB) const;

private:
    struct TTeamState {
        int KatNr;
        bool IsVakant;
    };
    using TTeamStates = std::map<int, TTeamState>; // by team
    static TTeamStates Read(const TKarteiTable& teilnDB);

    TTeamStates before_;
};
