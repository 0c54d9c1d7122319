// Brings cards from the reader to their runners, and never loses one.
//
//     const TOutcome logged = queue.MoveToLogAndQueue(treiber.ControlcardListe);
//     if (logged) treiber.SetSignal(true);
//     queue.StoreWaitingCards(false);
//     … while cards wait, from a timer: queue.StoreWaitingCards(true);
//
// - MoveToLogAndQueue() writes each card to the chip log on this PC, marked as waiting.
// - StoreWaitingCards() stores the card and its result together in the competition.
// - The card's log entry gets the runner only when the next card is logged, or by
//   StoreWaitingCards(true). This saves a commit, which is slow on some disks.
//
// A card that can't be stored stays in the queue, while later cards are stored. A stored card stays
// there too, until the disk confirms the write. It isn't stored twice. If the program ends
// meanwhile, the next RecoverWaitingCards() finds the card in the log.
//
// No function throws, shows a message box, processes events or waits long for a lock. If the
// competition's folder hangs, the queue doesn't use it for a moment. Meanwhile new cards are logged
// and signalled.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/cards/CardLog.h"
#include "framework/controls/forms/Event.h"

#include <QDeadlineTimer>

#include <list>

class TCardQueue {
public:
    explicit TCardQueue(TQVWKDaten& wk) : wk_(wk) {}
    ~TCardQueue() { WriteRunnersToChipLog(); }

    bool ReadsDazetags = false;
    // Writes cards only to the emergency log.
    bool IsNotfallModus = false;

    // Called for each stored card. The tables are open, so that a handler can write the card's line
    // in a protocol. Exceptions of handlers are discarded.
    TEvent<const TStoredCard&, TCardTables&> OnStored;
    TEvent<const TBaseControlCard&, const QString& /*error*/> OnWaiting; // once for each card
    TEvent<const TBaseControlCard&> OnNotfall; // the card is in the emergency log
    // The log has `count` waiting cards of another race, the last one read at `last`.
    TEvent<int /*count*/, const QDateTime& /*last*/> OnFormerCards;

    // Writes the cards to the chip log or, if that fails, to the emergency log, and queues them to
    // be stored. Removes each logged card from `cards`.
    TOutcome MoveToLogAndQueue(std::vector<TBaseControlCard>& cards);
    // Stores new cards. `withFailedCards` does two more things: it retries cards that couldn't be
    // stored before, and it writes the runners of stored cards to the log.
    void StoreWaitingCards(bool withFailedCards);
    bool HasRunnersToLog() const { return !runnersToLog_.empty(); }
    // Runs `work`, which uses the competition's folder. Skips it if the folder has just hung.
    static void RunUnlessFolderHangs(const std::function<void()>& work);

    // Returns whether a card waits only because another PC is storing something for a moment.
    bool HasBrieflyLockedCard() const;
    TOutcome RecoverWaitingCards();

    QList<int> WaitingChipNrs() const;
    QString LastError() const { return lastError_; } // why cards wait

private:
    struct TWaiting {
        TBaseControlCard Card;
        int RecordIdNr = -1; // in the chip log; -1 if the card is in the emergency log
        int Tries = 0;
        bool IsLocked = false;                  // the last try failed because of a lock
        std::optional<TStoredCard> Unconfirmed; // stored, but a power cut could still undo it
    };

    TOutcome AppendToLog(const TBaseControlCard& card, bool isNotfall, int& recordIdNr);
    static bool IsFolderPaused() { return !folderPause_.hasExpired(); }
    bool TryToStore(TWaiting& waiting);
    void WriteRunnersToChipLog();

    static inline QDeadlineTimer folderPause_;
    TQVWKDaten& wk_;
    std::optional<TCardTables> db_;
    std::list<TWaiting> waiting_;               // in the order of reading
    std::vector<TLogEntryRunner> runnersToLog_; // stored, but still marked as waiting in the log
    QString lastError_;
};
