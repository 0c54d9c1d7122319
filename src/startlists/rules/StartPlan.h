// The start time and the vacant places of each class.
#pragma once

#include "data/race/RaceKat.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

enum TVakantUnit { vuPercent, vuCount }; // stored in the settings

// Returns the number of vacant places for a class without a plan: `value` places, or `value`
// percent of the teams. Halves are rounded to even numbers, and a share above 0 gives at least one
// place.
int DefaultVakant(int teams, int value, TVakantUnit unit);

std::set<int> NotstartAndRestartTimes(const TRaceKat& kat);
// Returns the leg's time in `zeiten` or, if it is missing, the class's preceding start. If the user
// types a new time of day, it gets the day of the returned time.
int PlannedOrPrecedingStart(const TRaceKat& kat, TZeitByLeg TRaceKat::*zeiten, int lNr);

// What happens to the later starts of a class if its first start changes.
enum class TFollowingStarts { Stay, Move };

// Sets the start of the current class, and its vacant places if `vakant` is given.
void StoreStartZ1(TKarteiTable& katDB, int startZ1, std::optional<int> vakant = {},
                  TFollowingStarts startsOfLaterLegs = TFollowingStarts::Stay);

// Moves all classes that start at `formerZeit`. May leave katDB at another record.
void MoveStartZ1At(TKarteiTable& katDB, int formerZeit, int newZeit,
                   TFollowingStarts startsOfLaterLegs = TFollowingStarts::Stay);
