// What follows by itself when teams get another class, come, go or give up their places:
//
//     TTeamFolgen folgen(teilnDB, teams);   // before the change
//     … in a transaction: they get another class, and the runners that it asks for
//     folgen.Follow(teilnDB, katDB);        // at its end
//
// - Their starts are those of the class: handovers, or where a leg restarts that of the gap, if the
//   others there have theirs. In any restart somebody who has run keeps the start by which he went.
//   Whoever was put into a mass start that isn't there is released until his team is in a class
//   again that has one on that leg: the other class may have been mistyped.
// - Their cards are checked with the courses there. Who restarts and when follows from that.
// - A class that planned as many vacant places as it had plans as many as it has now: its start
//   numbers still fit. One that has lost its last team plans none: the next draw would make them.
//
// Cards and plans follow once the change is on the disk, and fail without a word: it holds,
// whatever becomes of them.
#pragma once

#include "data/rules/times/LegResult.h"

#include <set>

class TTeamFolgen {
public:
    // Of those that may get another class, teams has all whose cards could say something else
    // there.
    explicit TTeamFolgen(const TKarteiTable& teilnDB, const std::set<int>& teams = {});

    // All teams have been deleted since, and others come. What was planned is still to be made.
    void ForgetVakant();
    void Follow(const TKarteiTable& teilnDB, const TKarteiTable& katDB) const;

private:
    struct TPlatz {
        int KatNr;
        bool IsVakant;
    };
    using TPlaetze = std::map<int, TPlatz>; // by team
    static TPlaetze Read(const TKarteiTable& teilnDB);

    TPlaetze before_;
    std::optional<TKatStartChange> cards_;
};
