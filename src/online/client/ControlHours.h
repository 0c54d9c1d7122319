// Controls whose clocks are whole hours off: somebody forgot summer time, or a device sends UTC.
//
// What has just come was punched just now, so it shows the clock. What was held up may be of any
// time: so a clock is slow only if it was so with its first punch, and hasn't been right since. One
// that is ahead shows it at any time, as nothing comes before it is punched.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QTime>

#include <map>

class TControlHours {
public:
    // How many hours the control is ahead, below zero behind, as far as its punches tell.
    int AheadOf(int codeNr, int uhrzeit, QTime now);

    static inline int Drift = 2 * Zeit::Minute; // of clocks that have been set, with the way here

private:
    std::map<int, int> ahead_; // by code
};
