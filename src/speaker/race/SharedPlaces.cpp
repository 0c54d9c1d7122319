/*
 * Sorts a copy of the entries and writes places and gaps through their pointers, so the caller's
 * own order stays.
 */
#include "speaker/race/SharedPlaces.h"

int SharePlaces(std::vector<TPlaceEntry> entries) {
    std::ranges::stable_sort(entries, {}, [](const TPlaceEntry& e) { return e.Zeit->Wert; });
    int leader = Zeit::Keine, placed = 0;
    const TPlacedZeit* previous = nullptr;
    for (const auto& [zeit, isOutside] : entries) {
        zeit->Pl = 0;
        zeit->Diff = Zeit::Keine;
        if (!zeit->Counts()) continue;
        if (!isOutside) {
            if (++placed == 1) leader = zeit->Wert;
            // Times 100, 110, 110, 120 get 1, 2, 2, 4: `placed` counts on while a tie copies the
            // place before it.
            zeit->Pl = previous && previous->Wert == zeit->Wert ? previous->Pl : placed;
            previous = zeit;
        }
        zeit->Diff = placed > 0 ? SubWKZeit(zeit->Wert, leader) : 0;
    }
    return leader;
}
