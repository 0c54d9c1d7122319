// Whose time a finish punch takes. Times come without names, and punches a few seconds later. But
// people keep their order, need about the same time from the line to the station, and there wait
// for their turn. So the last times and punches are laid beside each other in every order-keeping
// way, for a station at every distance. Any of them may stay alone: a spectator crosses the line,
// somebody ducks below the beam or doesn't punch. All this together says how probable a pair is.
//
// Everybody has a time at once: the likeliest one that keeps the order, or else his punch less the
// usual way. It is marked as a guess unless it is nearly certain. For a minute each further time
// and punch, and also time that passes without any, may say something else. What people have typed
// is certain.
//
// Pairs made before are no evidence, so one mistake doesn't bring the next. Only when the beam has
// failed do they tell the way. But a time changes only for one that is clearly likelier, and not to
// and fro.
//
//     for (const auto& [before, after] : TPunchTimes(lastRows, nullZeit).Changes()) …
#pragma once

#include "finish/timing/log/LogRow.h"

// From one time of day to the other; midnight may lie between.
int Between(int from, int to);

// Without a number Before is new, without After it goes.
struct TRowChange {
    TLogRow Before;
    std::optional<TLogRow> After;
};

class TPunchTimes {
public:
    static constexpr std::size_t Rows = 60; // are enough to tell the way
    static constexpr int StaysOpen = 60;    // s, who has which time

    // The rows of the race, the newest first. Without a moment it is that of the last row.
    TPunchTimes(std::vector<TLogRow> last, int nullZeit, QDateTime now = {});

    // Times and punches come from two clocks, which may be minutes or hours apart. By how much that
    // of the punches is ahead, as this one and the last time have come to the PC; none without a
    // time.
    std::optional<int> ClockAhead(const TLogRow& punch) const;

    // What the rows have to become so that each punch has its likeliest time. A time and its punch
    // are in the row of the time. Empty when it is so.
    std::vector<TRowChange> Changes() const;

private:
    const TLogRow* LastTime() const; // that wasn't typed

    std::vector<TLogRow> last_;
    int nullZeit_;
    QDateTime now_;
};
