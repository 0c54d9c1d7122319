// The way of a card from the reader to its runner, on which it is never lost.
//
//     const TOutcome logged = queue.Log(treiber.ControlcardListe);
//     if (logged) treiber.SetSignal(true);
//     queue.StoreWaiting(false);
//     … while cards wait, from a timer: queue.StoreWaiting(true);
//
// First it goes into the chip log on this PC, marked as waiting. Then card and result are stored
// together. The log gets its runner with the next card, or with StoreWaiting(true): a commit of its
// own would hold up this card on a slow disk. What can't be stored waits while later cards go by,
// and what still waits when the program ends is found in the log by the next Recover. A card that
// is stored, but not confirmed by the disk, waits too: trying again stores nothing twice.
//
// Nothing here raises, shows a box, lets events through or waits long for a lock. But while a share
// hangs, a single call of the system can take ten seconds. Behind one the folder is left alone for
// a moment, in all windows: what was put in meanwhile gets into the log, and its signal, first.
#pragma once

#include "finish/cards/CardIntake.h"
#include "finish/cards/CardLog.h"
#include "framework/controls/forms/Event.h"

#include <QDeadlineTimer>

#include <list>

class TCardQueue {
public:
    explicit TCardQueue(TQVWKDaten& wk) : wk_(wk) {}
    ~TCardQueue() { WriteRunnersToLog(); }

    bool ReadsDazetags = false;
    // Cards only go into the emergency log, and the competition's folder is left alone.
    bool IsNotfallModus = false;

    // The tables are open, for the card's line in a protocol. What this raises is lost.
    TEvent<const TStoredCard&, TCardTables&> OnStored;
    TEvent<const TBaseControlCard&, const QString& /*error*/> OnWaiting; // once for each card
    TEvent<const TBaseControlCard&> OnNotfall;                           // it is in that log
    // So many cards of another race wait in the log, the last from then. They stay there.
    TEvent<int /*count*/, const QDateTime& /*last*/> OnFormerCards;

    // Takes those out of the list that are on the disk, the oldest first. Where the chip log
    // fails, the emergency log steps in.
    TOutcome Log(std::vector<TBaseControlCard>& cards);
    // Those that haven't been tried yet; with again also some of those that wait, and what the log
    // still has to hear.
    void StoreWaiting(bool again);
    bool HasRunnersToLog() const { return !runnersToLog_.empty(); }
    // For whatever else the window does in the folder; not at all while that is left alone.
    static void RunUnlessFolderHangs(const std::function<void()>& work);

    // Some wait only since another PC was storing something: that is over in a moment.
    bool IsLockedBriefly() const;
    TOutcome Recover();

    QList<int> WaitingChipNrs() const;
    QString LastError() const { return lastError_; } // why they wait

private:
    struct TWaiting {
        TBaseControlCard Card;
        int RecordIdNr = -1; // in the chip log; -1 when it is in the emergency log
        int Tries = 0;
        bool IsLocked = false;                  // it was somebody's lock, at the last try
        std::optional<TStoredCard> Unconfirmed; // what a power cut could still undo
    };

    TOutcome AppendToLog(const TBaseControlCard& card, bool isNotfall, int& recordIdNr);
    static bool IsFolderPaused() { return !folderPause_.hasExpired(); }
    bool TryToStore(TWaiting& waiting);
    void WriteRunnersToLog();

    static inline QDeadlineTimer folderPause_;
    TQVWKDaten& wk_;
    std::optional<TCardTables> db_;
    std::list<TWaiting> waiting_;   // in the order in which they were read
    std::vector<TLogEntryRunner> runnersToLog_; // stored, but still marked as waiting in the log
    QString lastError_;
};
