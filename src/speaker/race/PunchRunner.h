// Finds the runner of a punch on legs with extra runners.
#pragma once

#include "data/race/Race.h"

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr);

// Returns the runner of the punch's leg who has the punch's card, or nullptr.
const TRaceRunner* FindPunchRunner(const TRaceKat& kat, const TRaceTeam& team,
                                   const TRacePunch& punch);

// Returns the runner whose finish counts for the leg: while no card is read, the one who has
// punched the finish, otherwise the leg's own runner.
const TRaceRunner* RunnerOfLegFinish(const TRaceTeam& team, int lNr);
