// Adds radio punches that are on read cards but missing in SpPunch. Never changes existing rows.
//
//     TPunchUpdate update(*AktWK(), firstLesezeit, seenBefore);
//     while (update.Step()) …
//     seenBefore = update.SeenCards();
//
// Checks the cards read or edited since firstLesezeit, and also all cards that are new or changed
// since the update that returned seenBefore. firstLesezeit alone isn't enough: it has no date, so a
// card read the next morning may seem to be older.
//
// Between two steps, nothing is locked, and all punches found so far are stored. After an
// exception, begin a new update.
#pragma once

#include "chips/card/ChipSatz.h"
#include "data/rules/TableChanges.h"
#include "finish/checks/FinishCheck.h"
#include "online/controls/Funkposten.h"
#include "online/server/SpPunchRows.h"

#include <map>

struct TPunchUpdateCounts {
    // Competition times: the start of the covered period, and when the last card was read or
    // edited.
    int FirstLesezeit = 0, LastLesezeit = 0;
    int AnzChips = 0;
    int AnzStempel = 0; // checked radio controls and stations
    int AnzStempelUpdates = 0;
};

// When each runner's card was read and edited, by the runner's IdNr.
using TSeenCards = QHash<int, std::pair<QDateTime, QDateTime>>;

// Returns the readout time from which an update evaluates cards, usually `typedLesezeit`. Returns 0
// (all cards) if `typedLesezeit` is Zeit::Keine, or before the zero time of a race of one day.
int FirstEvaluatedLesezeit(const TChipOptions& options, int typedLesezeit);

class TPunchUpdate {
public:
    TPunchUpdate(const TQVWKDaten& wk, int firstLesezeit,
                 std::optional<TSeenCards> seenBefore = {});

    bool Step(); // checks the next few cards; false after the last ones
    const TPunchUpdateCounts& Counts() const { return counts_; }
    const TSeenCards& SeenCards() const { return seen_; }

private:
    struct TControl {
        int LNr, CodeNr;
    };
    struct TMissing {
        TSpPunch Punch;
        bool ByChip;
        int Start; // start of the leg
    };
    using TRowKey = std::array<int, 5>; // team, leg, type, code and chip

    void ReadFunkpostenAndXtraLegs();
    void ReadStoredPunches();
    int ZeitOf(const char* field) const;
    void ProcessCard();
    void UpdateChip(const TZielLaeufer& laeufer);
    void CollectIfMissing(const TZielLaeufer& laeufer, int opTyp, int codeNr, int wkZeit);
    void StoreMissingPunches();

    const TQVWKDaten& wk_;
    TTableCursor chipDB_, spPunchDB_;
    TChipSatz chip_;
    std::optional<TZielSnapshot> stand_; // std::nullopt if there are no radio controls
    std::optional<TFinishCheck> check_;  // refers to stand_
    std::vector<TOpTypRow> stations_;
    std::map<int, std::vector<TControl>> controls_; // by class
    QSet<std::pair<int, int>> xtraLegs_;            // class and leg
    std::map<TRowKey, int> stored_;                 // latest times when the run began
    std::vector<TMissing> missing_;
    TPunchUpdateCounts counts_;
    const std::optional<TSeenCards> seenBefore_;
    TSeenCards seen_;
};
