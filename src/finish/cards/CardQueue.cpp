#include "finish/cards/CardQueue.h"

#include "data/rules/TableChanges.h"
#include "data/rules/times/RaceDay.h"
#include "data/schema/FieldNames.h"
#include "finish/cards/CardOwner.h"
#include "framework/basics/ZNML.h"
#include "framework/controls/forms/Guard.h"
#include "tables/engine/SafeCommit.h"

#include <QElapsedTimer>
#include <QScopeGuard>

// Milliseconds.
static constexpr int RetryTime = 300;   // StoreWaitingCards() stops retrying after this time
static constexpr int HangTime = 4000;   // longer file access counts as hung; slow disks need less
static constexpr int LeaveAlone = 1500; // pause after file access has hung

static constexpr char NotConfirmed[] = "Der Datentraeger hat das Speichern noch nicht bestaetigt.";

// Converts the punches back to times of day, since the zero time may change before the card is
// stored.
static TBaseControlCard ToControlCard(const TChipSatz& chip) {
    const auto punch = [&](TStempelRec stempel) {
        int tag = 0;
        chip.GetAbsStempelZeitsc6(stempel.CodeZeit, tag, stempel.CodeZeit);
        return stempel;
    };
    TBaseControlCard card{.ChipNr = chip.ChipNr,
                          .ChipVersion = chip.ChipVersion,
                          .LeseZeit = chip.LeseZeit,
                          .DazeProdWeek = chip.DazeProdWeek,
                          .DazeProdYear = chip.DazeProdYear,
                          .ClearStempel = punch(chip.ClearStempel),
                          .CheckStempel = punch(chip.CheckStempel),
                          .StartStempel = punch(chip.StartStempel),
                          .ZielStempel = punch(chip.ZielStempel),
                          .Stempel = {}};
    for (const TTeilnStempel& stempel : chip.Stempel) card.Stempel.push_back(punch(stempel));
    return card;
}

// --- The logs. They are open only for a moment: other windows read and empty them ---

TOutcome TCardQueue::AppendToLog(const TBaseControlCard& card, bool isNotfall, int& recordIdNr) {
    return RunUnattended(LockWait, [&] {
        TKarteiTable log;
        isNotfall ? wk_.CheckNotfallChipLogDB(0, log) : wk_.CheckChipLogDB(0, log);
        log.Open();
        TChipSatz chip = ToChipSatz(wk_, card);
        chip.IdNr = isNotfall ? LogIdNr::Notfall : LogIdNr::Waiting;
        TTableTransaction transaction(log);
        // First writes the runners of earlier cards to their log entries, which are found by
        // RecordIdNr. If the log has been emptied, the new entry may get the RecordIdNr of a
        // deleted entry. It could then get the deleted entry's runner too.
        if (!isNotfall) ::WriteRunnersToChipLog(log, runnersToLog_);
        chip.WriteToDB(log, true);
        const int number = log.FieldByName(Chip::RecordIdNr).AsInteger();
        transaction.Commit();
        if (isNotfall) return;
        recordIdNr = number;
        runnersToLog_.clear();
    });
}

TOutcome TCardQueue::MoveToLogAndQueue(std::vector<TBaseControlCard>& cards) {
    while (!cards.empty()) {
        TWaiting waiting{cards.front()};
        const bool isNotfall =
            IsNotfallModus || !AppendToLog(waiting.Card, false, waiting.RecordIdNr);
        if (isNotfall) {
            if (TOutcome outcome = AppendToLog(waiting.Card, true, waiting.RecordIdNr); !outcome) {
                return outcome;
            }
        }
        cards.erase(cards.begin());
        if (!IsNotfallModus) waiting_.push_back(waiting);
        if (isNotfall) Guarded([&] { OnNotfall(waiting.Card); });
    }
    return {};
}

// If the log is locked, keeps runnersToLog_ for the next attempt. After another error, clears it:
// the log still marks the cards as waiting, so RecoverWaitingCards() queues them again.
void TCardQueue::WriteRunnersToChipLog() {
    if (!::WriteRunnersToChipLog(wk_, runnersToLog_).IsLocked) runnersToLog_.clear();
}

// Queues the cards still waiting in the log, except those of another race, e.g. of an earlier
// competition with the same name.
TOutcome TCardQueue::RecoverWaitingCards() {
    const TRaceDay race(wk_);
    std::vector<QDateTime> former;
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        TKarteiTable log;
        wk_.CheckChipLogDB(0, log);
        log.Open();
        std::set<int> entries = FindLogRecordIdNrs(log, Chip::ByIdNr, LogIdNr::Waiting);
        for (const TWaiting& waiting : waiting_) entries.erase(waiting.RecordIdNr);
        for (const int recordIdNr : entries) {
            TChipSatz chip(wk_, recordIdNr);
            if (!chip.ReadFromDB(log)) continue;
            if (race.IsOfRace(chip.LeseZeit)) {
                waiting_.push_back({ToControlCard(chip), recordIdNr, 1});
            } else {
                former.push_back(chip.LeseZeit);
            }
        }
    });
    if (!former.empty()) {
        Guarded([&] { OnFormerCards(static_cast<int>(former.size()), std::ranges::max(former)); });
    }
    // Opens the tables and creates the reserve class before the first card comes.
    const TOutcome opened = RunUnattended(LockWait, [&] {
        db_.emplace(wk_).Refresh();
        const TCardTables::TTransaction nothing(*db_);
    });
    if (!opened) db_.reset(); // the first card opens them
    return outcome;
}

// --- The competition ---

void TCardQueue::RunUnlessFolderHangs(const std::function<void()>& work) {
    if (IsFolderPaused()) return;
    QElapsedTimer clock;
    clock.start();
    const auto end = qScopeGuard([&] {
        if (clock.elapsed() > HangTime) folderPause_.setRemainingTime(LeaveAlone);
    });
    work();
}

// Returns whether the first attempt has stored the card although it reported a failure. Then the
// second attempt has changed nothing.
static bool WasStoredByFirstTry(TCardTables& db, const std::optional<TStoredCard>& first,
                                const TStoredCard& second) {
    if (!first || (!second.IsOutdated && !second.IsSecondCard)) return false;
    return first->IdNr == second.IdNr ||
           (db.Locate(first->IdNr) && IdNrShownInLists(db) == second.IdNr);
}

bool TCardQueue::TryToStore(TWaiting& waiting) {
    const bool hasWaited = waiting.Tries++ > 0;
    std::optional<TStoredCard> stored;
    const TOutcome outcome = RunUnattended(LockWait, [&] {
        if (!db_) db_.emplace(wk_);
        if (!db_->Teiln.Active()) db_->Refresh();
        TCardTables::TTransaction transaction(*db_);
        wk_.ReadWKCfgOrThrow(); // other PCs can't change the zero time now
        TStoredCard card = ProcessReadCard(*db_, ToChipSatz(wk_, waiting.Card),
                                           {.IsDazetag = ReadsDazetags, .OnlyIfNewer = hasWaited});
        if (WasStoredByFirstTry(*db_, waiting.Unconfirmed, card)) card = *waiting.Unconfirmed;
        transaction.Commit();
        waiting.Unconfirmed = card;
        if (!IsLastCommitOnDisk(db_->Teiln)) throw EError(MLText(NotConfirmed).toStdString());
        stored = card;
    });
    if (!stored) {
        waiting.IsLocked = outcome.IsLocked;
        if (!outcome.IsLocked) db_.reset(); // the connection may be broken
        lastError_ = outcome.Error;
        if (!hasWaited) Guarded([&] { OnWaiting(waiting.Card, outcome.Error); });
        return false;
    }
    if (waiting.RecordIdNr >= 0)
        runnersToLog_.push_back({waiting.RecordIdNr, waiting.Card.ChipNr, stored->IdNr});
    (void)RunUnattended(LockWait, [&] { OnStored(*stored, *db_); });
    return true;
}

// Begins with the cards that were tried least, so that a team being edited doesn't hold up the
// others. The readings of one card keep their order, which decides to which legs they belong.
void TCardQueue::StoreWaitingCards(bool withFailedCards) {
    const auto nameRunners = qScopeGuard([&] {
        if (withFailedCards) WriteRunnersToChipLog();
    });
    if (IsNotfallModus || IsFolderPaused()) return;
    std::vector<std::list<TWaiting>::iterator> cardsToTry;
    for (auto entry = waiting_.begin(); entry != waiting_.end(); ++entry) {
        if (withFailedCards || entry->Tries == 0) cardsToTry.push_back(entry);
    }
    std::ranges::stable_sort(cardsToTry, {}, [](auto entry) { return entry->Tries; });
    std::vector<std::pair<int, bool>> chips; // chip number, and whether it is the first try
    for (const auto entry : cardsToTry) chips.emplace_back(entry->Card.ChipNr, entry->Tries == 0);

    QElapsedTimer clock;
    clock.start();
    for (const auto& [chipNr, isNew] : chips) {
        if (!isNew && clock.elapsed() > RetryTime) return;
        const auto isOfChip = [&](const TWaiting& entry) { return entry.Card.ChipNr == chipNr; };
        bool isHeldUp = false;
        for (auto entry = waiting_.begin(); entry != waiting_.end();) {
            if (IsFolderPaused()) return;
            bool isStored = false;
            if (isOfChip(*entry) && !isHeldUp)
                RunUnlessFolderHangs([&] { isStored = TryToStore(*entry); });
            if (isStored) {
                entry = waiting_.erase(entry);
                continue;
            }
            if (isOfChip(*entry) && std::exchange(isHeldUp, true) && entry->Tries++ == 0) {
                Guarded([&] { OnWaiting(entry->Card, lastError_); });
            }
            ++entry;
        }
    }
}

// After one failed attempt to store a card, the lock on its team probably ends soon. After two,
// somebody is editing the team.
bool TCardQueue::HasBrieflyLockedCard() const {
    return std::ranges::any_of(
        waiting_, [](const TWaiting& waiting) { return waiting.IsLocked && waiting.Tries == 1; });
}

QList<int> TCardQueue::WaitingChipNrs() const {
    QList<int> numbers;
    for (const TWaiting& waiting : waiting_) numbers += waiting.Card.ChipNr;
    return numbers;
}
