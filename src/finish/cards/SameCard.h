// Compares a card that has just been read with a stored one.
#pragma once

#include "chips/card/ChipSatz.h"

// Returns whether both are the same card after the same run. The runner may have punched the finish
// since, and the stored card may have been corrected or merged.
bool IsSameRun(const TChipSatz& stored, const TChipSatz& read);

// Returns whether the card has no punches, because it was read before its run.
bool IsEmptyCard(const TChipSatz& card);

// Returns whether the read card has the same run as the stored one and nothing new. The runner may
// want a second ticket, or the card comes from a log and was read before he went back for a
// control.
bool IsRepeat(const TChipSatz& stored, const TChipSatz& read);

// Returns whether the runner had missed something and has gone back for it: the read card has all
// punches of the stored one, and more. The stored card must be checked.
bool IsContinuedRun(const TChipSatz& stored, const TChipSatz& read);

// Returns whether the stored run was complete, and the runner has only punched a few controls on
// his way home since. They don't change his result. The stored card must be checked.
bool AddsOnlyStrayPunches(const TChipSatz& stored, const TChipSatz& read);

// Return the competition time of the card's first or last punch, or Zeit::Keine if there is none.
int FirstPunchTime(const TChipSatz& card);
int LastPunchTime(const TChipSatz& card);
// Returns the date and time of each punch, as far as the card has them.
std::vector<QDateTime> PunchMomentsOf(const TChipSatz& card);

// Returns whether a runner may have carried both cards together: neither begins after the finish of
// the other.
bool CanBeCarriedTogether(const TChipSatz& a, const TChipSatz& b);
