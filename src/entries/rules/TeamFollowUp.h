// Updates the data that depend on the classes of teams. Use it when teams move to another class,
// are added or deleted, or become vacant places:
//
//     TTeamFollowUp folgen(teilnDB);          // before the change
//     … in a transaction: change the teams and adjust their runners
//     folgen.Apply(teilnDB, katDB);        // at its end
//
// - If a leg of the new class has another forked course, the forkings of moved teams are deleted,
//   since nobody has chosen a variant there.
// - The cards of moved teams are checked with their new courses. Their starts stay: a chasing start
//   is calculated in its own window, and the class may have been a typing error.
// - If a class had exactly the planned number of vacant places, the planned number follows the
//   actual one, since the drawn start numbers still fit. If a class has lost its last team, no
//   vacant places are planned any more, since the next draw would create them.
//
// Cards and planned numbers are updated after the commit. If that fails, the user isn't told,
// because the change itself is stored.
#pragma once

#include "tables/engine/KarteiTable.h"

#include <map>

class TTeamFollowUp {
public:
    explicit TTeamFollowUp(const TKarteiTable& teilnDB) : before_(Read(teilnDB)) {}

    // Call it after all teams were deleted, before others are added. The planned vacant places then
    // still have to be created.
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
