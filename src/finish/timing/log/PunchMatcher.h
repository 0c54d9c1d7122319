// Matches finish times to finish punches. A light beam or the space bar takes a time at the line,
// without saying whose it is. The runner punches some seconds later at the finish station.
//
// Runners mostly keep their order, need about the same time from the line to the station, and wait
// there for their turn. So the last times and punches are paired in every way that keeps their
// order, for every possible delay. A time or punch may stay alone: a spectator crosses the line, or
// a runner ducks below the beam or doesn't punch. The result is a probability for each pair.
//
// Each punch gets its most probable time at once. If no time is probable, the punch gets a computed
// time: its own minus the usual delay. A time that isn't nearly certain is marked as a guess. For a
// minute, a punch may still get another time if that is clearly more probable. What people have
// typed stays.
//
// The probabilities don't depend on earlier results, so that one mistake doesn't cause the next.
// Only if the beam has failed, the usual delay comes from earlier results.
//
//     for (const auto& [before, after] : TPunchMatcher(lastRows, nullZeit).ComputeChanges()) …
#pragma once

#include "finish/timing/log/LogRow.h"

// Returns `to` - `from`, at most half a day in either direction.
int TimeOfDayDifference(int from, int to);

// The row is new if Before has no IdNr, and is deleted if After is std::nullopt.
struct TRowChange {
    TLogRow Before;
    std::optional<TLogRow> After;
};

class TPunchMatcher {
public:
    static constexpr std::size_t MaxRows = 60; // enough to know the usual delay
    static constexpr int ReassignSeconds = 60; // s; a time may change its runner until then

    // Expects the rows of the race, newest first. `asOf` is the moment that counts as now, by
    // default the newest row's.
    TPunchMatcher(std::vector<TLogRow> rows, int nullZeit, QDateTime asOf = {});

    // Returns by how much the station's clock is ahead of the clock that takes the times, or
    // std::nullopt if no time was taken yet. Assumes that times and punches arrive equally fast.
    std::optional<int> StationClockAhead(const TLogRow& punch) const;

    // Returns the changes that bring each punch into the row of its most probable time.
    std::vector<TRowChange> ComputeChanges() const;

private:
    const TLogRow* LastMeasuredRow() const; // the last one that wasn't typed

    std::vector<TLogRow> rows_;
    int nullZeit_;
    QDateTime asOf_;
};
