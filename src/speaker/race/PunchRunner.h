// Whose punch it is, on legs that several run.
#pragma once

#include "data/race/Race.h"

std::vector<const TRaceRunner*> XtraRunners(const TRaceKat& kat, const TRaceTeam& team, int lNr);

// Whose chip it is, of those who run the punch's leg.
const TRaceRunner* MatchRunner(const TRaceKat& kat, const TRaceTeam& team, const TRacePunch& punch);

// Who has brought the team its finish: the leg's own runner or, while that is only punched, whoever
// has punched it.
const TRaceRunner* FinishRunner(const TRaceTeam& team, int lNr);
