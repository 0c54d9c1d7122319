// Inserts a card of a chip log into the competition, as if it had been read at the finish. The log
// may be from any PC or from a reader's memory. The card's runner is found in this order:
//
// - If the run is already stored for a runner or in the reserve class, it stays there.
// - With KeepsAssignment, the runner in the log entry gets the card. This rule is skipped if he has
//   another run, or if the card is now entered for another runner instead.
// - Otherwise the runner is found as at the readout (CardOwner.h).
//
// A card from another race (RaceDay.h) replaces no result, and the runner in its log entry is
// ignored.
#pragma once

#include "finish/cards/CardIntake.h"

// Which cards are written.
enum class TInsertMode {
    InsertUpdate,  // all
    InsertOnly,    // cards whose runner has none yet
    UpdateOnly,    // cards whose runner has one already
    UpdateIfNewer, // cards that were read later than their runner's stored one
    AllToReserve,  // all, each for a reserve team of its own
};

struct TInsertOptions {
    TInsertMode Mode = TInsertMode::InsertUpdate;
    bool IgnoresUnknown = false; // otherwise an unknown card gets a reserve team
    bool KeepsAssignment = false;
    // Corrects mixed-up cards within a team. If the card doesn't fit its runner's course, but fits
    // that of the first teammate without a run, the teammate gets the card.
    bool GuessesRunner = false;
    bool IsDazetag = false;      // see TReadCardOptions
    bool IsReaderMemory = false; // the log is a reader's memory, which has no reading times
};

struct TInsertedCard {
    QString Rejection;  // not translated yet; empty if the card was accepted
    TStoredCard Stored; // of a refused card only IdNr, if its runner was found
};

// The card's IdNr must be that of its log entry. If the card was read in the emergency mode,
// ignores options.Mode and uses InsertUpdate, since the card was never stored.
TInsertedCard InsertLoggedCard(TCardTables& db, TChipSatz card, const TInsertOptions& options);
