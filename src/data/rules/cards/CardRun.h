// Finds the punch with which the last run on a card begins. If the card wasn't cleared, it still
// has the punches of earlier runs, such as another leg or last week's training.
//
// Punches are in the order in which they were made. Station clocks may be wrong by minutes, an hour
// or a day, and no runner may lose a control or the finish because of that. So punches before the
// start of the leg are only left out if the card seems to have two runs.
#pragma once

#include "framework/basics/WKZeit.h"

#include <vector>

// Times in this file count from the zero time and include the day: a punch on the day before is
// negative. Unknown times are Zeit::Keine or more.
struct TRunPunch {
    int CodeNr;
    int Zeit;
    int CountOnCourse = 1; // 2 if the control is on both of two laps
};

// What is known of the run besides the punches at controls. Unknown times are Zeit::Keine.
struct TRunStart {
    int LegStart = Zeit::Keine; // start of the leg, as stored in the team
    int Clear = Zeit::Keine;    // the punch at the clear station
    int Check = Zeit::Keine;    // the check punch or start punch, whichever is later
    int Read = Zeit::Keine;     // when the card was read
};

class TCardRun {
public:
    TCardRun(std::vector<TRunPunch> punches, const TRunStart& start);

    // Returns the index of the last run's first punch. If the start of the leg isn't known, an
    // earlier run of the same day may be included.
    int FirstPunchIndex() const { return begin_; }
    // Returns whether the finish punch belongs to the last run. It is older if the runner forgot to
    // punch the finish in that run.
    bool IsZielOfRun(int ziel) const;

private:
    void MoveOldPunchesToLastWeek();
    int EstimateFirstIndexAfter(int zeit) const;
    bool IsRunBoundary(int place, int startZeit) const;
    bool IsPunchedTooOften(int codeNr) const;
    int IndexAfterLongestPause(int latestIndex, int startZeit) const;
    bool IsPunchOfSlowClock(int place, int startZeit) const;

    std::vector<TRunPunch> punches_;
    TRunStart start_;
    int begin_ = 0;
};
