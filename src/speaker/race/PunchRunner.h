// Finds the runner of a punch on legs with extra runners.
#pragma once

#include "data/race/Race.h"

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr);

// Returns the runner of the punch's leg who has the punch's card, or nullptr.
const TRaceRunner* FindPunchRunner(const TRaceKat& kat, const TRaceTeam& team,
                                   const TRacePunch& punch);

// Returns the runner who has punched the leg's finish, if his card isn't read yet. Otherwise
// returns the leg's regular runner.
const TRaceRunner* RunnerOfLegFinish(const TRaceTeam& team, int lNr);
