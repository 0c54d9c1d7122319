// The plan of the start: when each class starts its first leg, and how many places stay vacant.
#pragma once

#include "data/race/RaceKat.h"
#include "tables/engine/KarteiTable.h"

#include <optional>

enum TVakantUnit { vuPercent, vuCount }; // as the settings store it

// For a class with so many entered teams and no plan yet. Half a place goes to the even number, and
// any share above 0 is at least one place.
int DefaultVakant(int teams, int value, TVakantUnit unit);

std::set<int> LaterStartsOf(const TRaceKat& kat); // its mass starts and restarts
// The time that a typed one replaces, in Notstart or RestartZ. Where the leg has none, it is the
// last start that the class has up to there: the new one will be on the same day.
int ReplacedStart(const TRaceKat& kat, TZeitByLeg TRaceKat::*zeiten, int lNr);

// When a class gets another start, these can keep their distance from it.
enum class TFollowingStarts { Stay, Move };

// Of the class that the table stands on. The vacant places stay as they are unless they are given.
void SetStartZ1(TKarteiTable& katDB, int startZ1, std::optional<int> vakant = {},
                TFollowingStarts later = TFollowingStarts::Stay);

// Every class that starts at the one time starts at the other. The table is moved.
void MoveStartZ1(TKarteiTable& katDB, int from, int to,
                 TFollowingStarts later = TFollowingStarts::Stay);
