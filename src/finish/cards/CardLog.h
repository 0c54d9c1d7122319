// The chip log of this PC. Each card is written here before it is stored in the competition. Cards
// of the readout come through CardQueue.h, cards from a reader's memory through TMemoryCards.
#pragma once

#include "chips/card/ChipSatz.h"
#include "framework/controls/forms/Unattended.h"

#include <map>
#include <set>

// IdNr of log entries that don't name the card's runner.
namespace LogIdNr {
constexpr int Nobody = -1;
constexpr int Waiting = -2;
constexpr int Notfall = -10; // read in the emergency mode
} // namespace LogIdNr

std::set<int> FindLogRecordIdNrs(TKarteiTable& log, const char* index, int value);

// The runner of a stored card, to be written to the card's log entry.
struct TLogEntryRunner {
    int RecordIdNr, ChipNr, IdNr;
};
// Begin a transaction of `log` before you pass it.
void WriteRunnersToChipLog(TKarteiTable& log, const std::vector<TLogEntryRunner>& cards);
TOutcome WriteRunnersToChipLog(TQVWKDaten& wk, const std::vector<TLogEntryRunner>& cards);

// Logs the cards that are read from a reader's memory, and later their runners.
//
//     TMemoryCards memory(*AktWK());
//     memory.Log(cards);
//     … memory.QueueRunnerToLog(card.IdNr, runner);
//
// These cards aren't marked as waiting to be stored, since the user decides which ones to store.
class TMemoryCards {
public:
    explicit TMemoryCards(TQVWKDaten& wk) : wk_(wk) {}
    TMemoryCards(const TMemoryCards&) = delete;
    ~TMemoryCards() { (void)WriteRunnersToChipLog(wk_, runnersToLog_); }

    // Writes the cards to the chip log or, if that fails, to the emergency log. Skips runs that the
    // log already has. Each card needs its own IdNr, by which QueueRunnerToLog() finds it.
    void Log(const std::vector<TChipSatz>& cards);
    void QueueRunnerToLog(int cardIdNr, int runnerIdNr);

private:
    void WriteMissingTo(TKarteiTable& log, const std::vector<TChipSatz>& cards);

    TQVWKDaten& wk_;
    std::map<int, TLogEntryRunner> entries_; // by the card's IdNr
    std::vector<TLogEntryRunner> runnersToLog_;
};
