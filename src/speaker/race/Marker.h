// The colour on a row that has news, and how long it stays.
#pragma once

#include "framework/basics/WKZeit.h"

struct TMarker {
    // What is new. The radio controls count on from the first.
    static constexpr int None = -1, Finish = 0, Handover = 1, FirstControl = 5;

    int SelTime = None;
    int SelTimeZiel = Zeit::Keine; // when it was set

    explicit operator bool() const { return SelTime != None; }
    void Toggle(int now) { *this = *this ? TMarker() : TMarker{Finish, now}; }
    void Expire(int now, int lifetime) {
        if (SelTimeZiel < Zeit::Keine && SubWKZeit(now, SelTimeZiel) > lifetime) *this = {};
    }
};

struct TMarkerRules {
    int Now = 0;
    int MaxHighlight = 999; // the last place that is news
    int ClearHighlight = 3 * Zeit::Minute;
};
