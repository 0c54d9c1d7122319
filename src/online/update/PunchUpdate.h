// One run of the reconciliation: the radio punches that the read cards hold and SpPunch lacks are
// inserted. No row is ever changed. A card that was only tried has none, and where a radio control
// has seen such a trial the punch of the run is lacking.
//
//     TPunchUpdate update(*AktWK(), from, seen);
//     while (update.Step()) …
//     seen = update.SeenCards();
//
// The clocks of the PCs that read cards differ, and cards are read on several days. So a card that
// the run before hasn't seen is taken whatever its time.
//
// Each table is read in one pass. Between two steps nothing is locked, and all that is counted is
// on the disk. Failures are raised, and a run ends with one.
#pragma once

#include "chips/card/ChipSatz.h"
#include "data/rules/TableChanges.h"
#include "finish/checks/FinishCheck.h"
#include "online/controls/Funkposten.h"
#include "online/server/SpPunchRows.h"

#include <map>

struct TPunchUpdateCounts {
    // Competition times: from which on cards are taken, and when the latest was read or edited.
    int FirstLesezeit = 0, LastLesezeit = 0;
    int AnzChips = 0;
    int AnzStempel = 0; // radio controls and stations that were looked at
    int AnzStempelUpdates = 0;
};

// By runner: when his card was read and edited.
using TSeenCards = QHash<int, std::pair<QDateTime, QDateTime>>;

// Where a run begins that is asked to begin at that time; Zeit::Keine is with the first card.
int FirstLesezeitOf(const TChipOptions& options, int from);

class TPunchUpdate {
public:
    // Without a run before, only the time tells which cards are taken.
    TPunchUpdate(const TQVWKDaten& wk, int firstLesezeit,
                 std::optional<TSeenCards> seenBefore = {});

    bool Step(); // the next few cards; false when they were the last
    const TPunchUpdateCounts& Counts() const { return counts_; }
    const TSeenCards& SeenCards() const { return seen_; }

private:
    struct TControl {
        int LNr, CodeNr;
    };
    struct TMissing {
        TSpPunch Punch;
        bool ByChip;
        int Start; // of the leg
    };
    using TRowKey = std::array<int, 5>; // team, leg, type, code and chip

    void ReadFunkposten();
    void ReadStoredPunches();
    int ZeitOf(const char* field) const;
    void ProcessCard();
    void UpdateChip(const TZielLaeufer& laeufer);
    void AddIfMissing(const TZielLaeufer& laeufer, int opTyp, int codeNr, int wkZeit);
    void InsertMissing();

    const TQVWKDaten& wk_;
    TTableCursor chipDB_, spPunchDB_;
    TChipSatz chip_;
    std::optional<TZielSnapshot> stand_; // none without radio controls
    std::optional<TFinishCheck> check_; // of stand_
    std::vector<TOpTypRow> stations_;
    std::map<int, std::vector<TControl>> controls_; // by class
    QSet<std::pair<int, int>> xtraLegs_;            // class and leg
    std::map<TRowKey, int> stored_;                 // the latest times when the run began
    std::vector<TMissing> missing_;
    TPunchUpdateCounts counts_;
    const std::optional<TSeenCards> seenBefore_;
    TSeenCards seen_;
};
