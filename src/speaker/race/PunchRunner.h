// Finds the runner of a punch on legs with extra runners.
#pragma once

#include "data/race/Race.h"

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr);

// Returns the runner of the punch's leg who has the punch's card, or nullptr.
const TRaceRunner* FindPunchRunner(const TRaceKat& kat, const TRaceTeam& team,
                                   const TRacePunch& punch);

// Returns the leg's regular runner, or an extra runner who has finished before him.
const TRaceRunner* RunnerOfLegFinish(const TRaceTeam& team, int lNr);
