// Who is entered with a chip, for lists of punches and logged cards. Failures are raised.
#pragma once

#include "data/race/Race.h"

#include <QHash>

class TQVWKDaten;

class TChipHolders {
public:
    explicit TChipHolders(const TQVWKDaten& wk);

    // None when there is no such runner, or he has no team.
    std::optional<TRaceTeamRunner> FindByIdNr(int idNr) const;
    std::optional<TRaceTeamRunner>
    FindByChipNr(int chipNr) const; // of several the first that was entered

private:
    TRace race_;
    QHash<int, TRaceTeamRunner> runners_;
    QHash<int, int> idNrs_; // by chip number
};
