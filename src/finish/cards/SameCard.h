// What a card that has just been read has to do with one that is stored.
#pragma once

#include "chips/card/ChipSatz.h"

// The same card after the same run. Its runner may have punched the finish since, and the stored
// one may have been corrected or merged.
bool IsSameRun(const TChipSatz& stored, const TChipSatz& read);

// Nothing was punched: the card was read before its run.
bool IsEmptyCard(const TChipSatz& card);

// It is the same run and brings nothing new: somebody wants a second ticket, or a log has what was
// read before he went back.
bool IsRepeat(const TChipSatz& stored, const TChipSatz& read);

// He had missed something and has gone back for it: all that was on the card is there, and more.
// The stored one has been checked.
bool IsContinuedRun(const TChipSatz& stored, const TChipSatz& read);

// Nothing was missing, and he has only punched a few controls on his way home: that changes
// nothing. The stored one has been checked.
bool AddsOnlyStrayPunches(const TChipSatz& stored, const TChipSatz& read);

// The competition times of its first and last punch; Zeit::Keine when there is none.
int FirstPunchTime(const TChipSatz& card);
int LastPunchTime(const TChipSatz& card);
// When it was punched, as far as the card can tell.
std::vector<QDateTime> PunchMomentsOf(const TChipSatz& card);

// Two cards may have been carried together: neither begins after the finish of the other.
bool CanBeCarriedTogether(const TChipSatz& a, const TChipSatz& b);
