// Detects controls whose clocks are wrong by whole hours, because summer time was forgotten or a
// device sends UTC. Only reports them, since this PC's clock may be the wrong one.
//
// A clock is wrong if all its punches are off by the same hours for some minutes. A single punch
// may just have been sent late.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QDateTime>

#include <map>

class TControlHours {
public:
    // Call it for each live punch. Returns how many hours the control's clock is ahead when this is
    // first detected, otherwise 0.
    int ReportNewHourOffset(int codeNr, int uhrzeit, const QDateTime& now);

    static inline std::chrono::minutes ObservationTime{5}; // all punches must be off for this long

private:
    struct TClock {
        int Ahead = 0;
        QDateTime Since;
        int ReportedHours = 0;
    };
    std::map<int, TClock> clocks_; // by code
};
