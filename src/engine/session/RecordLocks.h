// The records that one table manager keeps others from editing, and their locks in the data file.
//
// Each lock makes the system slower to grant the next one. So a transaction that changes many
// records soon locks with each one its neighbours as well, as far as nobody else edits them: where
// nobody edits any, that is the whole table with one lock.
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

    // One attempt; false when somebody else has the record.
    bool Lock(int recordNum, bool inTransaction);
    // A transaction keeps it until Release. False when it isn't locked, or can't be unlocked.
    bool Unlock(int recordNum, bool inTransaction);
    void UnlockAll(); // kept all the same until Release
    // What the transaction has kept. False when that fails; it counts as unlocked all the same.
    bool Release();

private:
    using TRanges = std::map<int, int>; // first record -> last record

    bool LockInFile(int recordNum, bool withNeighbours);
    bool ReleaseUnused();

    TKarteiDataFile& FFile;
    std::set<int> FHeld;
    std::set<int> FKept; // by the transaction
    TRanges FRanges;     // that are locked in the file
};

} // namespace kartei
