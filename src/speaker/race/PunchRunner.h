// Finds the runner of a punch on legs with extra runners.
#pragma once

#include "data/race/Race.h"

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr);

// Returns the runner of the punch's leg who has the punch's card, or nullptr.
const TRaceRunner* MatchRunner(const TRaceKat& kat, const TRaceTeam& team, const TRacePunch& punch);

// Returns the runner who has brought the team its finish. As long as the finish is only punched,
// this is the runner who punched, and otherwise the leg's own runner.
const TRaceRunner* FinishRunner(const TRaceTeam& team, int lNr);
