// Where the run of a leg begins on a card. One that wasn't cleared before it still has the punches
// of an earlier run: of another leg, or of last Wednesday's training.
//
// A card holds its punches in the order in which they were made, whatever the clocks say, and from
// where the run begins only that order counts. Their times tell where that is. But clocks of
// stations are off by minutes, an hour or a day, and nobody loses a control or the finish to one.
// So the start of the leg divides a card only where its punches look like two runs.
#pragma once

#include "framework/basics/WKZeit.h"

#include <vector>

// Times here are competition times with their real day: yesterday's are below zero. Marks are none.
struct TRunPunch {
    int CodeNr;
    int Zeit;
    int CountOnCourse = 1; // how often the course has this control: twice where it has two laps
};

// What is known beside the punches; Zeit::Keine is nothing.
struct TRunStart {
    int LegStart = Zeit::Keine; // as the team has it
    int Clear = Zeit::Keine; // the card's own punches
    int Check = Zeit::Keine; // or the start, whichever is later
    int Read = Zeit::Keine;  // when the card was
};

class TCardRun {
public:
    TCardRun(std::vector<TRunPunch> punches, const TRunStart& start);

    // The index of the first punch of the last run. An earlier one of the same day may go unnoticed
    // as long as the start of the leg isn't known.
    int FirstPunchIndex() const { return begin_; }
    // The finish punch belongs to it. Who forgets the finish may have an older one on the card.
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
