// Times and punches that wait to be stored in the finish log. An item leaves the list only after it
// is stored.
//
//     waiting.RecoverItemsFromDisk(); // what a crash has left
//     waiting.Add(time);
//     waiting.Store(log, stored);
//
// Items that can't be stored at once are kept in a table in this PC's log folder. If the
// competition is on another PC, all items are written to that table first. Items of other races
// stay in the table, because two competitions can share a log folder.
#pragma once

#include "finish/timing/log/FinishLog.h"

#include <variant>

class TWaitingTimes {
public:
    explicit TWaitingTimes(const TQVWKDaten& wk) : wk_(wk) {}

    void Add(const TMeasuredTime& time) { items_.push_back({time}); }
    void Add(const TFinishPunch& punch) { items_.push_back({punch}); }

    bool IsEmpty() const { return items_.empty(); }
    int TimeCount() const;
    int PunchCount() const { return static_cast<int>(items_.size()) - TimeCount(); }
    bool AreAllOnDisk() const;
    // Moves the items of `held` into this list. Calls assignStartNr for times without a bib number.
    void MoveItemsFrom(TWaitingTimes& held,
                       const std::function<void(TMeasuredTime&)>& assignStartNr);
    void UpdateDiskCopy() noexcept; // writes new items, and deletes stored ones

    // Adds the waiting items found on the disk. Some may also be in another open window's list, but
    // the log stores no item twice.
    void RecoverItemsFromDisk() noexcept;

    // Tries to store each item once, oldest first. If a time can't be stored, all later items wait.
    // If a punch can't be stored, only the other punches wait. Rethrows the failure at the end.
    void Store(TFinishLog& log, std::vector<TFinishLog::TStored>& stored);

private:
    struct TWaiting {
        std::variant<TMeasuredTime, TFinishPunch> Item;
        int EntryNr = -1; // IdNr on the disk, -1 if it isn't there
    };

    bool OpenEntries(TKarteiTable& entries, bool create) const;
    void StoreItems(TFinishLog& log, std::vector<TFinishLog::TStored>& stored);

    const TQVWKDaten& wk_;
    std::vector<TWaiting> items_;
    std::vector<int> storedEntryNrs_; // entries to be deleted from the disk
};
