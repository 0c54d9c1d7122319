// The records that a table manager has locked against other editors.
//
// The more locks there are, the slower the system grants the next one. So a transaction that
// changes many records uses few large locks. These include neighbouring records that no other user
// has locked.
#pragma once

#include <map>
#include <set>

namespace kartei {

class TKarteiDataFile;

class TKarteiRecordLocks {
public:
    explicit TKarteiRecordLocks(TKarteiDataFile& file) : FFile(file) {}

    const std::set<int>& Held() const { return FHeld; }
    bool Contains(int recordNum) const { return FHeld.contains(recordNum); }
    bool IsEmpty() const { return FHeld.empty() && FKept.empty(); }

    // Tries once. Returns false if another user has locked the record.
    bool Lock(int recordNum, bool inTransaction);
    // In a transaction, the record stays locked for other users until Release(). Returns false if
    // the record isn't locked or can't be unlocked.
    bool Unlock(int recordNum, bool inTransaction);
    void UnlockAll(); // other users find the records locked until Release()
    // Unlocks the records that the transaction has kept locked. Even if this fails and returns
    // false, they count as unlocked.
    bool Release();

private:
    using TRanges = std::map<int, int>; // first record -> last record

    bool LockInFile(int recordNum, bool withNeighbours);
    bool TryReleaseUnusedRanges();

    TKarteiDataFile& FFile;
    std::set<int> FHeld;
    std::set<int> FKept; // unlocked, but the transaction keeps their locks
    TRanges FRanges;     // locked in the file
};

} // namespace kartei
