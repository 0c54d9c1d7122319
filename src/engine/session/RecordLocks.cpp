#include "engine/session/RecordLocks.h"

#include "engine/session/EngineManager.h"
#include "engine/storage/DataFile.h"

#include <algorithm>
#include <iterator>

namespace kartei {

// From this number of locks on, a transaction locks ranges of records instead of single ones.
static const std::size_t FewLocks = 16;

bool TKarteiRecordLocks::Lock(int recordNum, bool inTransaction) {
    const auto next = FRanges.upper_bound(recordNum);
    const bool isLocked = next != FRanges.begin() && std::prev(next)->second >= recordNum;
    const bool withNeighbours = inTransaction && FRanges.size() >= FewLocks;
    if (!isLocked && !LockInFile(recordNum, withNeighbours)) return false;
    FHeld.insert(recordNum);
    FKept.erase(recordNum);
    return true;
}

bool TKarteiRecordLocks::LockInFile(int recordNum, bool withNeighbours) {
    int first = recordNum;
    int last = recordNum;
    if (withNeighbours) {
        const auto next = FRanges.upper_bound(recordNum);
        first = next == FRanges.begin() ? 1 : std::prev(next)->second + 1;
        // Include numbers behind the last record, since the transaction may add records.
        const int maxRecordNum = TKarteiEngineManager::MaximumNumRecords();
        last = std::min(maxRecordNum, 2 * std::max(recordNum, FFile.IOBlocksUsed()));
        if (next != FRanges.end()) last = std::min(last, next->first - 1);
    }
    while (!FFile.LockRecords(first, last)) {
        if (first == last) return false;
        const int middle = first + (last - first) / 2; // continue with the half that has recordNum
        (recordNum <= middle ? last : first) = recordNum <= middle ? middle : middle + 1;
    }
    FRanges.emplace(first, last);
    return true;
}

bool TKarteiRecordLocks::Unlock(int recordNum, bool inTransaction) {
    const bool wasHeld = FHeld.erase(recordNum) > 0;
    const bool wasKept = FKept.erase(recordNum) > 0;
    if (!wasHeld && !wasKept) return false;
    if (!inTransaction) return TryReleaseUnusedRanges();
    FKept.insert(recordNum);
    return true;
}

void TKarteiRecordLocks::UnlockAll() {
    FKept.merge(FHeld);
    FHeld.clear();
}

bool TKarteiRecordLocks::Release() {
    FKept.clear();
    return TryReleaseUnusedRanges();
}

// Releases the locked ranges of records, except those with a record that is still edited.
bool TKarteiRecordLocks::TryReleaseUnusedRanges() {
    bool released = true;
    std::erase_if(FRanges, [&](const auto& range) {
        const auto [first, last] = range;
        for (const auto* used : {&FHeld, &FKept}) {
            const auto found = used->lower_bound(first);
            if (found != used->end() && *found <= last) return false;
        }
        released = FFile.UnlockRecords(first, last) && released;
        return true;
    });
    return released;
}

} // namespace kartei
