// Finds the runner who is entered with a card, for lists of punches and of logged cards.
#pragma once

#include "data/race/Race.h"

#include <QHash>

class TQVWKDaten;

class TChipHolders {
public:
    explicit TChipHolders(const TQVWKDaten& wk);

    // Returns std::nullopt if there is no such runner, or if he has no team.
    std::optional<TRaceTeamRunner> FindByIdNr(int runnerIdNr) const;
    std::optional<TRaceTeamRunner>
    FindByChipNr(int chipNr) const; // the first entered, if there are several

private:
    TRace race_;
    QHash<int, TRaceTeamRunner> runners_;
    QHash<int, int> idNrs_; // by chip number
};
