// Counting places where equal times share one: 1, 2, 2, 4. Which times are compared, and who stays
// without a place, is for each list to say.
#pragma once

#include "speaker/race/Race.h"

// A time in such a list.
struct TPlacedZeit : TRaceZeit {
    int Pl = 0;             // 0 is none
    int Diff = Zeit::Keine; // behind the first

    void Set(const TRaceZeit& zeit) { TRaceZeit::operator=(zeit); }
    bool Is(const TRaceZeit& zeit) const { return Wert == zeit.Wert && NCKen == zeit.NCKen; }
};

struct TPlaceEntry {
    TPlacedZeit* Zeit;
    bool IsOutside = false; // gets a gap, but takes no place; ahead of the first the gap is 0
};

// Sets place and gap of all and returns the time of the first; Zeit::Keine when nobody has a place.
int SharePlaces(std::vector<TPlaceEntry> entries);
