// Updates dependent data when teams change class, are added or deleted, or become vacant places:
//
//     TTeamFollowUp folgen(teilnDB);   // before the change
//     … in a transaction: change the teams and adjust their runners
//     folgen.Apply(teilnDB, katDB);    // at its end
//
// - If a team's new class has another forked course on a leg, deletes the team's forkings.
// - Checks the cards of teams in a new class again. Their starts stay, since the class may have
//   been a typing error.
// - If a class had as many vacant places as planned, plans as many as it has now. So the start list
//   doesn't count as outdated.
// - If a class has lost its last team, plans no vacant places. Otherwise the next draw would create
//   them.
//
// Cards and plans are updated after the commit. A failure isn't reported, since the change itself
// is stored.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TTeamFollowUp {
public:
    explicit TTeamFollowUp(const TKarteiTable& teilnDB) : before_(Read(teilnDB)) {}

    // Call this after all teams were deleted, and before others are added. Keeps the planned
    // numbers of vacant places for the next draw.
    void KeepPlannedVakantCounts();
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
