// Highlights a row that has changed, for a limited time.
#pragma once

#include "framework/basics/WKZeit.h"

struct TMarker {
    // What has changed in the row. The radio controls are numbered from FirstControl on.
    static constexpr int None = -1, Finish = 0, Handover = 1, FirstControl = 5;

    int SelTime = None;
    int SelTimeZiel = Zeit::Keine; // when the marker was set

    explicit operator bool() const { return SelTime != None; }
    void Toggle(int now) { *this = *this ? TMarker() : TMarker{Finish, now}; }
    void Expire(int now, int lifetime) {
        if (SelTimeZiel < Zeit::Keine && SubWKZeit(now, SelTimeZiel) > lifetime) *this = {};
    }
};

struct TMarkerRules {
    int Now = 0;
    int MaxHighlight = 999; // last place that is highlighted
    int ClearHighlight = 3 * Zeit::Minute;
};
