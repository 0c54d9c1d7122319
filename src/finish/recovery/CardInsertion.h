// A card of a chip log goes into the competition, as if it had been read at the finish. The log may
// be that of a readout, on any PC, or hold the memory of a reader.
//
// A run stays with whom the desk has given it to, or on its reserve place. Only where nobody has it
// yet, the runner counts whom the log names, if he has no other and that is to be kept, unless
// somebody else is entered with the card and he isn't. Else it is found as at the readout
// (CardOwner.h). A card that is refused changes nothing, and one that is
// taken is one transaction.
//
// Of another race (RaceDay.h) a log names nobody, and its cards replace no result.
#pragma once

#include "finish/cards/CardIntake.h"

// Which cards are written.
enum class TInsertMode {
    InsertUpdate,  // all
    InsertOnly,    // where the runner has none
    UpdateOnly,    // where he has one
    UpdateIfNewer, // where his was read earlier
    AllToReserve,  // all, each to a reserve team of its own
};

struct TInsertOptions {
    TInsertMode Mode = TInsertMode::InsertUpdate;
    bool IgnoresUnknown = false; // else a chip that is nobody's gets a reserve team
    bool KeepsAssignment = false;
    // A card that fits the course of the first team mate without one, and not its runner's, is the
    // mate's: they have mixed up their chips. The protocol tells of every runner who was guessed.
    bool GuessesRunner = false;
    bool IsDazetag = false;      // see TReadCardOptions
    bool IsReaderMemory = false; // of a reader, which has no time of reading
};

struct TInsertedCard {
    QString Rejection;  // native; empty when it was taken
    TStoredCard Stored; // of a refused one only IdNr, if its runner was found
};

// The card's IdNr is that of its entry in the log. One of the emergency mode has never been stored:
// the mode doesn't hold for it. What people have decided stays.
TInsertedCard InsertLoggedCard(TCardTables& db, TChipSatz card, const TInsertOptions& options);
