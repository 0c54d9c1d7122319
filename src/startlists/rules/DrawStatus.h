// Checks the bib numbers of a class, and lists them row by row.
//
// isNumberedByKat: all teams were numbered class by class, so that each class has a range to check.
#pragma once

#include "startlists/rules/StartNrDraw.h"

enum TStlStatus {
    stOK,
    stNotDrawn,
    stNoTeam, // no team, and no vacant place planned
    stFaulty, // numbers are missing or lie outside the range
    stFinished,
    stNoStart,
    stDouble, // a number occurs twice, possibly in another class
    stVakant, // the numbers are correct, but not the count of vacant places
};
QString StlStatusText(TStlStatus status, const TStartKat& kat); // translated; empty for stOK

struct TKatCheck {
    TStlStatus Status = stOK;
    int Numbered = 0;      // teams with a number
    int First = -1;        // the lowest number above 0, or -1
    int Last = -1;         // the highest number, or -1
    bool IsMarked = false; // show the range as doubtful, whatever Status is
};

// If no team of a class has a number, its status is "not drawn" in the overview, but "faulty" in
// the view of its teams.
enum TCheckView { cvOverview, cvTeams };
TKatCheck CheckKat(const TStartKat& kat, bool isNumberedByKat, bool hasDouble,
                   TCheckView view = cvOverview);

struct TStartRow {
    std::optional<TStartTeam> Team; // std::nullopt if no team has this number
    std::optional<int> StartNr;
    bool StartNrOK;
};
// Returns the class's teams and free numbers, sorted by bib number. Teams without a number come
// first. StartNrOK is false for numbers in nrsOfOtherKats.
std::vector<TStartRow> RowsOfTeamsAndNumberGaps(const TStartKat& kat, bool isNumberedByKat,
                                                const std::set<int>& nrsOfOtherKats = {});

// Computes the new bib numbers if the user drags the team of row `from` to row `to`. Returns an
// empty list if the move isn't possible.
//
// - If the target row is a vacant place, and the dragged team's number is missing or wrong, the
//   dragged team takes that place.
// - Otherwise, the team in the target row and its neighbours move by one number to make room. The
//   last of them gets the dragged team's old number or, if it had none, the nearest free number.
std::vector<TNewStartNr> ComputeStartRowMove(const std::vector<TStartRow>& rows, int from, int to);
