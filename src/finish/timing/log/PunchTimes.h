// Whose time a finish punch takes. Times come without names, and punches a few seconds later. But
// people keep their order, need about the same time from the line to the station, and there wait
// for their turn. So the last times and punches are laid beside each other in every order-keeping
// way, for a station at every distance. Any of them may stay alone: a spectator crosses the line,
// somebody ducks below the beam or doesn't punch. All this together says how probable a pair is.
// One that is nearly certain is made; until then the punch waits without a time, which people see,
// and each further time and punch may make it clear.
//
// Pairs made before are no evidence, so one mistake doesn't bring the next; what people say is.
//
//     for (const auto& [time, punch, isGuess] : TPunchTimes(lastRows, nullZeit).Pairs()) …
#pragma once

#include "finish/timing/log/LogRow.h"

// From one time of day to the other; midnight may lie between.
int Between(int from, int to);

class TPunchTimes {
public:
    struct TPair {
        TLogRow Time, Punch;
        bool IsGuess = false; // nothing has made it clear for a while, and this is the likeliest
    };

    // The rows of the race, the newest first. A hundred are enough to tell the way. Who hasn't
    // punched by now has hardly crossed the line a moment ago; without it, by the last row.
    TPunchTimes(std::vector<TLogRow> last, int nullZeit, QDateTime now = {});

    // Times and punches come from two clocks, which may be minutes or hours apart. By how much that
    // of the punches is ahead, as this one and the last time have come to the PC; none without a
    // time. Those with that flag are left out.
    std::optional<int> ClockAhead(const TLogRow& punch, int otherSource = 0) const;

    std::vector<TPair> Pairs() const; // of free times and waiting punches

private:
    void LeaveOutSecondTimes();
    void AddPairs(const TLogRow& waiting, std::vector<TPair>& pairs) const;

    std::vector<TLogRow> last_;
    int nullZeit_;
    QDateTime now_;
};
