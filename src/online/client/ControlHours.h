// Controls whose clocks are whole hours off: somebody forgot summer time, or a device sends UTC. It
// may as well be this PC's clock, so they are only named, and times stay as they were punched.
//
// A single punch tells nothing: what was held up may be of any time. So a clock counts as wrong
// when all that has come from the control for some minutes is off by the same hours.
#pragma once

#include "framework/basics/WKZeit.h"

#include <QDateTime>

#include <map>

class TControlHours {
public:
    // A punch has just come. How many hours the control is ahead, below zero behind, when that is
    // news; else 0.
    int FindNewHourOffset(int codeNr, int uhrzeit, const QDateTime& now);

    static inline std::chrono::minutes ObservationTime{5}; // the punches that show it

private:
    struct TClock {
        int Ahead = 0;
        QDateTime Since;
        int ReportedHours = 0;
    };
    std::map<int, TClock> clocks_; // by code
};
