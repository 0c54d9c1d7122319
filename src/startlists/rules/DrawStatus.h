// Whether the start numbers of a class are as they should be, and its numbers row by row.
//
// "By class" is the mode of the last numbering of the whole field; numbered by club, a class has no
// range that it could miss.
#pragma once

#include "startlists/rules/StartNrDraw.h"

enum TStlStatus {
    stOK,
    stNotDrawn,
    stNoTeam, // and no vacant place is planned
    stFaulty, // numbers are missing, or lie outside of the range
    stFinished,
    stNoStart,
    stDouble, // also together with another class
    stVakant, // the numbers fit, but there are more or fewer vacant places than planned
};
QString StlStatusText(TStlStatus status, const TStartKat& kat); // translated; empty for stOK

struct TKatCheck {
    TStlStatus Status = stOK;
    int Numbered = 0;      // teams that have a number
    int First = -1;        // the lowest above 0; -1 without one
    int Last = -1;         // the highest
    bool IsMarked = false; // the range is to be looked at, whatever the status says first
};

// Where its teams are listed one by one, a class whose teams have no number at all is faulty, not
// undrawn.
enum TCheckView { cvOverview, cvTeams };
TKatCheck CheckKat(const TStartKat& kat, bool byClass, bool hasDouble,
                   TCheckView view = cvOverview);

struct TStartRow {
    std::optional<TStartTeam> Team; // none: nobody has this number of the range
    std::optional<int> StartNr;
    bool StartNrOK;
};
// In the order of the numbers; teams without one come first. A number that another class has too
// isn't OK.
std::vector<TStartRow> StartRowsOf(const TStartKat& kat, bool byClass,
                                   const std::set<int>& ofOthers = {});

// The team of one row takes the number of another; empty when it can't. If that was a team's, those
// in between close up. A team without a number leaves no gap: the others move to the nearest free
// number of the class, and without one nothing changes. One whose number isn't OK takes a vacant
// place for its own, also one that has come with another class: moved on, that would have the first
// number of the next class.
std::vector<TNewStartNr> ComputeStartRowMove(const std::vector<TStartRow>& rows, int from, int to);
