// Where runners were seen without their cards: in the memories of stations that were read out, and
// by radio. Both tables are read in one pass; failures are raised.
#pragma once

#include "finish/checks/ZielStand.h"
#include "finish/stations/StationPunches.h"

#include <optional>

class TSeenPunches {
public:
    explicit TSeenPunches(const TQVWKDaten& wk);

    // --- Of stations. opTyp says what they were set to: start, check, clear or finish ---

    int CountAtStations(int opTyp) const;
    bool WasAtStation(int chipNr, int opTyp) const; // also when the punch has no time
    std::optional<int> FirstAtStation(int chipNr, int opTyp) const;

    // --- Of stations, and failing that of radio controls ---

    // His last start punch. Who has no start time gets that of his check, or else of his clearing.
    std::optional<int> SubstituteStart(const TZielLaeufer& laeufer) const;
    // His first finish punch behind that start: one before it is of a team mate with the same chip.
    std::optional<int> SubstituteZiel(const TZielLaeufer& laeufer, int start) const;

private:
    struct TPunch {
        int opTyp;
        int ChipNr;
        int WKZeit;
    };
    using TPunches = std::vector<TPunch>;

    TPunches StationPunches(int chipNr) const; // those with a time, as the next
    TPunches RadioPunches(const TZielLaeufer& laeufer) const;

    QHash<int, TPunches> stations_;                 // by chip, in the order of their times
    std::map<std::pair<int, int>, TPunches> radio_; // by team and leg
};
