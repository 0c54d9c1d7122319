// Finds the punch on a card with which the run of a leg begins. A card that wasn't cleared before
// the run still has the punches of an earlier run, such as that of another leg or of last week's
// training.
//
// A card has its punches in the order in which they were made, even if the clocks of the stations
// differ. The times of the punches are only used to find the begin of the run. But station clocks
// may be wrong by minutes, an hour or a day, and no runner may lose a control or the finish because
// of that. So the start of the leg divides the card only if its punches look like two runs.
#pragma once

#include "framework/basics/WKZeit.h"

#include <vector>

// Times in this file are competition times with their real day, so those of yesterday are negative.
// Values from Zeit::Keine on mean that there is no time.
struct TRunPunch {
    int CodeNr;
    int Zeit;
    int CountOnCourse = 1; // such as 2 if the control is on both of two laps
};

// What is known of the run besides the punches at controls. Zeit::Keine means that a time isn't
// known.
struct TRunStart {
    int LegStart = Zeit::Keine; // start of the leg, as stored in the team
    int Clear = Zeit::Keine;    // the punch at the clear station
    int Check = Zeit::Keine;    // the check punch or start punch, whichever is later
    int Read = Zeit::Keine;     // when the card was read
};

class TCardRun {
public:
    TCardRun(std::vector<TRunPunch> punches, const TRunStart& start);

    // Returns the index of the first punch of the last run. If the start of the leg isn't known, an
    // earlier run on the same day may be included.
    int FirstPunchIndex() const { return begin_; }
    // Returns whether the finish punch belongs to the last run. If a runner forgets to punch at the
    // finish, the card may still have an older finish punch.
    bool IsZielOfRun(int ziel) const;

private:
    void ShiftPunchesOfLastWeek();
    int SplitIndex(int zeit) const;
    bool IsRunBoundary(int place, int zeit) const;
    bool IsPunchedTooOften(int codeNr) const;
    int IndexAfterRest(int place, int zeit) const;
    bool HasSlowClock(int place, int zeit) const;

    std::vector<TRunPunch> punches_;
    TRunStart start_;
    int begin_ = 0;
};
