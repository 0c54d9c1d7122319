// Times and punches on their way into the finish log. Nothing leaves the list before it is stored.
//
//     waiting.Recover(); // what a crash has left
//     waiting.Add(time);
//     waiting.Store(log, stored);
//
// What can't be stored at once is on this PC's disk meanwhile, beside the log of the cards; where
// the competition lies on another PC it is there before that one is asked. Entries of another race
// stay there: two competitions can have one folder for their logs.
#pragma once

#include "finish/timing/log/FinishLog.h"

#include <variant>

class TWaitingTimes {
public:
    explicit TWaitingTimes(const TQVWKDaten& wk) : wk_(wk) {}

    void Add(const TTakenTime& time) { items_.push_back({time}); }
    void Add(const TFinishPunch& punch) { items_.push_back({punch}); }

    bool IsEmpty() const { return items_.empty(); }
    int TimeCount() const;
    int PunchCount() const { return static_cast<int>(items_.size()) - TimeCount(); }
    bool AreKept() const; // all are on the disk, and come back with Recover
    // What was held in the other list comes behind this one's. Times without a start number get
    // one.
    void Release(TWaitingTimes& held, const std::function<void(TTakenTime&)>& giveNumber);
    void Keep() noexcept; // so that they are

    // Other windows may have theirs there too. The finish log takes none twice.
    void Recover() noexcept;

    // One pass, oldest first, for a punch looks for a time that was taken before it. What comes
    // behind a failure waits too; only times go past a punch, since they can be stored without it.
    // The failure is raised at the end.
    void Store(TFinishLog& log, std::vector<TFinishLog::TStored>& stored);

private:
    struct TWaiting {
        std::variant<TTakenTime, TFinishPunch> Item;
        int EntryNr = -1; // on the disk
    };

    bool OpenEntries(TKarteiTable& entries, bool create) const;
    void StoreItems(TFinishLog& log, std::vector<TFinishLog::TStored>& stored);

    const TQVWKDaten& wk_;
    std::vector<TWaiting> items_;
    std::vector<int> done_; // entries of what is stored
};
