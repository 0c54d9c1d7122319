// The chip log of this PC. It has every card before the competition does: those of the readout get
// there through CardQueue.h, those of a reader's memory through TMemoryCards.
#pragma once

#include "chips/card/ChipSatz.h"
#include "framework/controls/forms/Unattended.h"

#include <map>
#include <set>

// In the IdNr of a chip log, in place of a runner.
namespace LogIdNr {
constexpr int Nobody = -1;
constexpr int Waiting = -2;
constexpr int Notfall = -10; // read in the emergency mode
} // namespace LogIdNr

// The RecordIdNr of each entry that has the value in that index.
std::set<int> FindEntries(TKarteiTable& log, const char* index, int value);

// An entry whose card has been stored, for a runner whom the log doesn't name yet.
struct TLogEntryRunner {
    int RecordIdNr, ChipNr, IdNr;
};
void WriteRunnersToLog(TKarteiTable& log,
                       const std::vector<TLogEntryRunner>& cards); // in its transaction
TOutcome WriteRunnersToLog(TQVWKDaten& wk, const std::vector<TLogEntryRunner>& cards);

// Cards on their way from a reader's memory into the competition.
//
//     TMemoryCards memory(*AktWK());
//     memory.Log(cards);
//     … memory.SetRunner(card.IdNr, runner);
//
// In the log they don't wait: whoever enters them decides which are stored.
class TMemoryCards {
public:
    explicit TMemoryCards(TQVWKDaten& wk) : wk_(wk) {}
    TMemoryCards(const TMemoryCards&) = delete;
    ~TMemoryCards() { (void)WriteRunnersToLog(wk_, runnersToLog_); }

    // Their IdNrs tell them apart. A run that the log has already gets no other entry. Where the
    // chip log fails, the emergency log steps in; raises when that fails too.
    void Log(const std::vector<TChipSatz>& cards);
    void SetRunner(int card, int idNr);

private:
    void WriteTo(TKarteiTable& log, const std::vector<TChipSatz>& cards);

    TQVWKDaten& wk_;
    std::map<int, TLogEntryRunner> entries_; // by the card's IdNr
    std::vector<TLogEntryRunner> runnersToLog_;
};
