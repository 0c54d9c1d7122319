// Updates dependent data when teams change class, are added or deleted, or become vacant places:
//
//     TTeamFollowUp folgen(teilnDB);   // before the change
//     … in a transaction: change the teams and adjust their runners
//     folgen.Apply(teilnDB, katDB);    // at its end
//
// - Deletes the forkings of a moved team if its new class has another forked course on a leg, since
//   nobody has chosen a variant there.
// - Checks the cards of moved teams with their new courses. Their starts stay, since the class may
//   have been a typing error.
// - If a class had as many vacant places as planned, plans as many as it has now, so that its start
//   list doesn't count as outdated.
// - If a class has lost its last team, plans no vacant places: the next draw would create them.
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
