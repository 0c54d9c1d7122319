// Compares a card that has just been read with a stored one.
#pragma once

#include "chips/card/ChipSatz.h"

// Returns whether both are readings of the same card after the same run. Ignores a finish punch
// between the two readings, and people's corrections of the stored card.
bool IsSameRun(const TChipSatz& stored, const TChipSatz& read);

bool IsEmptyCard(const TChipSatz& card);

// Returns whether the read card has the stored run and nothing new.
bool IsRepeat(const TChipSatz& stored, const TChipSatz& read);

// Returns whether the runner had missed something and has gone back for it: the read card has all
// punches of the stored one, and more. Call stored.Check() first.
bool IsContinuedRun(const TChipSatz& stored, const TChipSatz& read);

// Returns whether the stored run was complete, and the runner has since only punched a few controls
// on his way home. Call stored.Check() first.
bool AddsOnlyStrayPunches(const TChipSatz& stored, const TChipSatz& read);

// Return the competition time of the card's first or last punch, or Zeit::Keine if there is none.
int FirstPunchTime(const TChipSatz& card);
int LastPunchTime(const TChipSatz& card);
// Returns the date and time of each punch, as far as the card has them.
std::vector<QDateTime> PunchMomentsOf(const TChipSatz& card);

// Returns whether a runner may have carried both cards at the same time: neither card's first punch
// is after the finish on the other.
bool MayHaveBeenCarriedTogether(const TChipSatz& a, const TChipSatz& b);
