// How a cursor moves: by the keys of the active index, or by record numbers in natural order.

#include "engine/cursor/Cursor.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>
#include <utility>

namespace kartei {

// Moves a cursor in one of two ways: along the keys of the active index tree, or, in physical
// navigation, over the set bits of the filter bitmap, which is indexed by record number. The
// low-level moves set only the position: page, key counter, sequence number, key copy, record
// number and the BOF and EOF flags. Public moves wrap them in a read access, then call
// RefreshCurrentRecord to load the record and VerifyCurrentRecord to skip what range or filters no
// longer admit, in that order. BOF and EOF set together mean that there is no current record.
static TKarteiDirection Opposite(TKarteiDirection direction) {
    return direction == dirForward ? dirBackward : dirForward;
}

// The active index

const TKarteiIndexKeys& TKarteiCursor::Keys(int indexPos) const {
    // Keys are created on first use and then kept for this index. A position outside the list
    // throws here.
    auto& keys = FIndexKeys.at(indexPos);
    if (!keys) keys = std::make_unique<TKarteiIndexKeys>(*FTableManager, indexPos);
    return *keys;
}

void TKarteiCursor::SelectIndexPos(int indexPos) {
    // The lookup can throw, so it comes before FIndexPos changes.
    FActiveKeys = indexPos == NaturalOrderPos ? &FNaturalOrder : &Keys(indexPos);
    FIndexPos = indexPos;
    UpdateFiltersInEffect();
}

void TKarteiCursor::ResetIndexKeys() {
    // FActiveKeys may point at one of the objects destroyed on the next line, so it is parked on
    // the natural order until SelectIndexPos has created the keys anew.
    FActiveKeys = &FNaturalOrder;
    for (auto& keys : FIndexKeys) keys.reset();
    SelectIndexPos(FIndexPos);
}

void TKarteiCursor::SetIndexPos(int value) {
    if (value == FIndexPos) return;
    auto read = ReadAccess();
    // The range edges are keys of the old index and can't be compared by the rules of the new one,
    // so the range goes first.
    ClearRange();
    SelectIndexPos(value);
    RefreshRangeAndFilters();
    // Builds the key for the new index from the record buffer, so the cursor stays on its record
    // if that is still shown.
    RepositionCurrentRecord();
    read.Run();
}

// Places in the index

void TKarteiCursor::SetCurrentPlace(const TKarteiIndexPlace& place) {
    // A key whose record number lies outside the table shows that index and table don't match.
    // This is checked before the first assignment, so the old position is still whole.
    if (place.RecordNumber() < 1 || place.RecordNumber() > PhysicalRecordsUsed())
        Index().RaiseCorruptError();
    FCurrentPage = place.Page->Number();
    FCurKeyCounter = place.KeyCounter;
    FSequenceNumber = place.SequenceNumber;
    FCurRecordNumber = place.RecordNumber();
    // The stamp tells CurrentPlace whether page and counter still point at this key. Once the
    // index has changed, only the key copied below can find the place again.
    FPlaceStamp = FTableManager->LastIndexUpdateStamp();
    std::memcpy(FCurrentKey, place.Key(), KeySize());
    // Callers that ran past an end must set FBOF or FEOF after this call, not before it.
    FBOF = FEOF = false;
    FNeighbourDirection = dirNone;
}

// Returns the place of the current key, even if the index has changed. If the key is gone, returns
// a neighbour's place, and sets neighbourDirection to its side.
TKarteiIndexPlace TKarteiCursor::CurrentPlace(TKarteiIndexTree& tree,
                                              TKarteiDirection& neighbourDirection) const {
    neighbourDirection = dirNone;
    if (FCurrentPage == 0) return {};
    // With an unchanged stamp, the stored page and counter are still right and no search is
    // needed.
    if (FPlaceStamp == FTableManager->LastIndexUpdateStamp())
        return {tree.GetPage(FCurrentPage), FCurKeyCounter, FSequenceNumber};
    // With keys 10, 20 and 30 and the cursor on a removed 20, this finds 30 and the side is
    // dirForward. With a removed 30 nothing follows, so the result is 20 and dirBackward.
    TKarteiIndexPlace place = tree.FirstNotBelow(FCurrentKey);
    if (!place) {
        neighbourDirection = dirBackward;
        return tree.Last();
    }
    if (Keys().CompareKeys(place.Key(), FCurrentKey) != 0) neighbourDirection = dirForward;
    return place;
}

void TKarteiCursor::SetEmptyPosition() {
    FBOF = FEOF = true;
    FNeighbourDirection = dirNone;
    FSequenceNumber = FCurRecordNumber = FCurrentPage = FCurKeyCounter = FFilterKeyPos = 0;
    std::memset(FCurrentKey, 0, KeySize());
}

// Moves from `place` to the nearest record that passes range and filters, which may be `place`
// itself. Returns false if there is none.
bool TKarteiCursor::SkipHiddenKeys(TKarteiIndexTree& tree, TKarteiIndexPlace& place,
                                   TKarteiDirection direction) const {
    const bool forward = direction == dirForward;
    do {
        // Only the edge ahead is compared; FindShownRecord takes care of the edge behind. Testing
        // it before the filter ends the walk at the range's edge, rather than searching the rest
        // of the index for a record that passes.
        if (FRangeInEffect) {
            const int order = Keys().CompareKeys(place.Key(), forward ? FEndBuffer : FBeginBuffer);
            if (forward ? order > 0 : order < 0) return false;
        }
        if (!FFiltersInEffect || FFilterBitmap.BitSet(place.RecordNumber())) return true;
    } while (forward ? tree.Next(place) : tree.Prior(place));
    return false;
}

// Returns the first record from `key` on that passes range and filters. If `key` is null, begins at
// the first record, or for dirBackward at the last.
TKarteiIndexPlace TKarteiCursor::FindShownRecord(TKarteiIndexTree& tree, const std::uint8_t* key,
                                                 TKarteiDirection direction) const {
    const bool forward = direction == dirForward;
    if (FRangeInEffect) {
        const std::uint8_t* edge = forward ? FBeginBuffer : FEndBuffer;
        const int order = key ? Keys().CompareKeys(key, edge) : 0;
        // A key before the near edge is replaced by that edge. In a range from 10 to 50, a forward
        // search for 5 starts at 10. A search for 60 starts at 60, and SkipHiddenKeys then rejects
        // it as beyond the far edge.
        if (!key || (forward ? order < 0 : order > 0)) key = edge;
    }
    TKarteiIndexPlace place = key ? (forward ? tree.FirstNotBelow(key) : tree.LastNotAbove(key))
                                  : (forward ? tree.First() : tree.Last());
    // A place without a page counts as not found, which is what callers test for.
    if (place && !SkipHiddenKeys(tree, place, direction)) place.Page.reset();
    return place;
}

// Moving by keys

bool TKarteiCursor::GotoFilterKey(int index) {
    // Looks up the stored key at this list position in the tree. On a miss the cursor doesn't move
    // and the list is dropped, so callers can go on by walking the tree from the old position.
    const bool found = Walk([&](TKarteiIndexTree& tree) {
        if (index < 0 || index >= FFilterKeys.Count()) return false;
        const TKarteiIndexPlace place = tree.Find(FFilterKeys[index]);
        if (place) SetCurrentPlace(place);
        return bool(place);
    });
    if (found)
        FFilterKeyPos = index;
    else
        FFilterKeys.ClearFilterKeys(); // they no longer match the table
    return found;
}

void TKarteiCursor::GotoFirstInDirection(TKarteiDirection direction) {
    if (RecordCount() == 0) return SetEmptyPosition();
    const bool forward = direction == dirForward;
    if (IsPhysicalNavigation()) {
        FBOF = FEOF = false;
        // Starts just outside the table, because StepPhysical looks beyond the current number.
        // With 100 bits, a backward search starts at 101, so record 100 is the first candidate.
        FCurRecordNumber = forward ? 0 : FFilterBitmap.BitCount() + 1;
        if (!StepPhysical(direction, 1)) SetEmptyPosition();
        return;
    }
    // If the stored key is not found, the search through the tree below takes over.
    if (FilterKeysInUse() && GotoFilterKey(forward ? 0 : FFilterKeys.Count() - 1)) return;
    const bool found = Walk([&](TKarteiIndexTree& tree) {
        const TKarteiIndexPlace place = FindShownRecord(tree, nullptr, direction);
        if (place) SetCurrentPlace(place);
        return bool(place);
    });
    if (!found) SetEmptyPosition();
}

void TKarteiCursor::GotoFirst() {
    GotoFirstInDirection(dirForward);
}

void TKarteiCursor::GotoLast() {
    GotoFirstInDirection(dirBackward);
}

void TKarteiCursor::MoveBy(int count) {
    if (count == 0) return;
    if (RecordCount() == 0) return SetEmptyPosition();
    const TKarteiDirection direction = count > 0 ? dirForward : dirBackward;
    // If another user has deleted the current record, the cursor is already on its neighbour in
    // FNeighbourDirection. A move in this direction then needs one step less.
    const int steps = std::abs(count) - (FNeighbourDirection == direction);
    // The allowance holds for one move only. With the neighbour ahead, MoveBy(1) takes 0 steps and
    // stays on it, MoveBy(3) takes 2, and MoveBy(-1) takes its full step back.
    FNeighbourDirection = dirNone;
    bool reached = true;
    if (IsPhysicalNavigation()) {
        reached = StepPhysical(direction, steps);
    } else if (FilterKeysInUse()) {
        reached = MoveByFilterKeys(direction, steps);
    } else {
        reached = MoveByKeys(direction, steps);
    }
    // The position is empty and both flags are set. The lines below would clear at least one of
    // them.
    if (FCurRecordNumber == 0) return;
    // A move that runs out leaves the cursor on the last shown record in its direction, and only
    // the flag tells that it wanted to go further.
    FBOF = !reached && direction == dirBackward;
    FEOF = !reached && direction == dirForward;
}

bool TKarteiCursor::MoveByFilterKeys(TKarteiDirection direction, int count) {
    const int last = FFilterKeys.Count() - 1;
    // With 5 keys and the cursor at position 3, a move forward by 4 wants 7. It goes to position
    // 4, the last, and returns false, so MoveBy sets FEOF.
    const int wanted = FFilterKeyPos + (direction == dirForward ? count : -count);
    if (GotoFilterKey(std::clamp(wanted, 0, last))) return wanted >= 0 && wanted <= last;
    return MoveByKeys(direction, count);
}

// If there aren't enough records, moves to the last one in this direction and returns false.
bool TKarteiCursor::MoveByKeys(TKarteiDirection direction, int count) {
    return Walk([&](TKarteiIndexTree& tree) {
        int remaining = count;
        TKarteiDirection neighbourDirection;
        TKarteiIndexPlace place = CurrentPlace(tree, neighbourDirection);
        bool reached = bool(place);
        // If the current key is gone and its neighbour lies in the direction of the move, reaching
        // the neighbour is already the first step. With 20 gone between 10 and 30, one step
        // forward ends on 30, and one step back goes from 30 to 10. The neighbour must still pass
        // range and filters.
        if (reached && neighbourDirection == direction && remaining > 0) {
            reached = SkipHiddenKeys(tree, place, direction);
            remaining--;
        }
        for (; remaining > 0 && reached; remaining--) {
            reached = (direction == dirForward ? tree.Next(place) : tree.Prior(place)) &&
                      SkipHiddenKeys(tree, place, direction);
        }
        // The walk may have ended outside the range or on a hidden key, so the last shown record
        // is searched for from the far end.
        if (!reached) place = FindShownRecord(tree, nullptr, Opposite(direction));
        if (place)
            SetCurrentPlace(place);
        else
            SetEmptyPosition();
        return reached;
    });
}

bool TKarteiCursor::SeekKey(const std::uint8_t* key, bool softSeek) {
    if (RecordCount() == 0) {
        SetEmptyPosition();
        return false;
    }
    const bool found = Walk([&](TKarteiIndexTree& tree) {
        TKarteiIndexPlace place = FindShownRecord(tree, key, dirForward);
        const bool found = place && Keys().CompareKeys(place.Key(), key) == 0;
        // A hard seek that misses leaves the position as it was.
        if (!found && !softSeek) return false;
        const bool atEnd = !place;
        // No shown key is at or above `key`, so the nearest one below it is taken. With keys 10
        // and 20, a soft seek for 25 lands on 20, sets FEOF and returns false.
        if (atEnd) place = FindShownRecord(tree, key, dirBackward);
        if (place)
            SetCurrentPlace(place);
        else
            SetEmptyPosition();
        // Must come after SetCurrentPlace, which clears FEOF.
        FEOF |= atEnd;
        return found;
    });
    // SetCurrentPlace leaves FFilterKeyPos alone, but MoveByFilterKeys counts from it.
    UpdateFilterKeyPos();
    return found;
}

void TKarteiCursor::GotoSequenceNumber(int value) {
    GotoFirst();
    if (FCurRecordNumber == 0) return;
    // The cursor is on the first shown record here. If filters hide the first three keys, its
    // number is 4, and a request for 2 stays on it with FBOF set.
    if (value < (IsPhysicalNavigation() ? 1 : RecordNumber())) {
        FBOF = true;
        return;
    }
    bool found;
    // One past the table is as unreachable as any larger number, and it keeps the sum below from
    // overflowing.
    value = std::min(value, PhysicalRecordsUsed() + 1);
    if (IsPhysicalNavigation()) {
        // Counting from 0 makes `value` the ordinal among the set bits: 3 goes to the third shown
        // record.
        FCurRecordNumber = 0;
        found = StepPhysical(dirForward, value);
    } else {
        found = Walk([&](TKarteiIndexTree& tree) {
            // Converts a number within the range to one within the whole index, the reverse of
            // RecordNumber. In a range that begins at 11, number 3 is key 13. If that record is
            // hidden, the next shown one is taken.
            TKarteiIndexPlace place = tree.FindBySequenceNumber(value + FBeginSequenceNumber - 1);
            if (!place || !SkipHiddenKeys(tree, place, dirForward)) return false;
            SetCurrentPlace(place);
            return true;
        });
        if (!found) GotoLast();
        UpdateFilterKeyPos();
    }
    FEOF = !found;
}

// Moving by record numbers

bool TKarteiCursor::StepPhysical(TKarteiDirection direction, int count) {
    // The bitmap moves FCurRecordNumber and reports in `steps` how many set bits it passed. Fewer
    // than `count` means that it ran out.
    int steps = 0;
    if (direction == dirForward)
        FFilterBitmap.NextBitsSet(FCurRecordNumber, steps, count);
    else
        FFilterBitmap.PriorBitsSet(FCurRecordNumber, steps, count);
    return steps == count;
}

void TKarteiCursor::RepositionPhysical() {
    // NextBitSet looks beyond the number it gets, so starting one lower lets the current record be
    // found itself. If no bit is set from there on, the search back from the end finds the nearest
    // earlier record.
    int number = std::max(0, FCurRecordNumber - 1);
    if (!FFilterBitmap.NextBitSet(number)) {
        number = FFilterBitmap.BitCount() + 1;
        if (!FFilterBitmap.PriorBitSet(number)) return SetEmptyPosition();
    }
    FCurRecordNumber = number;
    FBOF = FEOF = false;
}

void TKarteiCursor::GotoPhysicalRecordOrNeighbour(int recordNumber) {
    // The inner max keeps the upper bound from falling below 1 in an empty table, as std::clamp
    // requires.
    FCurRecordNumber = std::clamp(recordNumber, 1, std::max(1, PhysicalRecordsUsed()));
    RepositionPhysical();
}

// Public moves

void TKarteiCursor::SetToBegin() {
    auto read = ReadAccess();
    GotoFirst();
    RefreshCurrentRecord(dirForward);
    VerifyCurrentRecord(dirForward);
    // Set last, because the moves above clear it. At BOF the cursor counts as before the first
    // record, so the next forward Step returns that record and not the second.
    FBOF = true;
    read.Run();
}

void TKarteiCursor::SetToEnd() {
    auto read = ReadAccess();
    GotoLast();
    RefreshCurrentRecord(dirBackward);
    VerifyCurrentRecord(dirBackward);
    FEOF = true;
    read.Run();
}

bool TKarteiCursor::SetToRecordNumber(int value) {
    auto read = ReadAccess();
    GotoSequenceNumber(value);
    RefreshCurrentRecord(dirForward);
    VerifyCurrentRecord(dirForward);
    read.Run();
    return RecordNumber() == value;
}

void TKarteiCursor::SetCurrentRecord(int recordNumber) {
    auto read = ReadAccess();
    // Takes the record by its number, without regard to range, filters or index. A number outside
    // the table blanks the buffer and leaves the position alone.
    if (recordNumber < 1 || recordNumber > PhysicalRecordsUsed()) {
        FCurrentRecord->Initialize(0);
    } else {
        TKarteiHeld<TKarteiRecord> stored;
        while (!stored) stored = GetTableRecord(recordNumber);
        FCurrentRecord->Copy(*stored);
        FCurRecordNumber = recordNumber;
        FBOF = FEOF = false;
    }
    if (FHasExpressionFields) CalcExpressionFields(CurrentRecordBuffer());
    read.Run();
}

int TKarteiCursor::RecordNumber() {
    // 0 stands for no number, as in physical navigation or without a place in the index.
    if (RecordCount() == 0 || FCurrentPage == 0 || IsPhysicalNavigation()) return 0;
    // Such an index has no stored counts to rely on, so the sequence number is counted in the tree
    // on each call.
    if (Keys().Definition().NoKeyStatistics) {
        auto read = KeepReadLock();
        FSequenceNumber = Walk([&](TKarteiIndexTree& tree) {
            TKarteiDirection neighbourDirection;
            return tree.CountSequenceNumber(CurrentPlace(tree, neighbourDirection));
        });
        read.Run();
    }
    return FSequenceNumber - FBeginSequenceNumber + 1;
}

int TKarteiCursor::RecordCount() const {
    // With filters, the number of passing records was counted beforehand. Otherwise the sequence
    // numbers of the range edges give it: 5 to 9 are 5 records, and an edge of 0 or less means
    // none.
    if (FFiltersInEffect) return FFilterRecordCount;
    return FBeginSequenceNumber <= 0 || FEndSequenceNumber <= 0
               ? 0
               : FEndSequenceNumber - FBeginSequenceNumber + 1;
}

int TKarteiCursor::PhysicalRecordNumber() const {
    return RecordCount() == 0 ? 0 : FCurRecordNumber;
}

// The current record

void TKarteiCursor::RefreshCurrentRecord(TKarteiDirection direction) {
    // Repeats until a record is copied or none is left, since each new position may again have
    // been changed by another user.
    for (;;) {
        const int number = PhysicalRecordNumber();
        if (number == 0) {
            FCurrentRecord->Initialize(0);
            break;
        }
        if (TryCopyTableRecord(number, CurrentRecordBuffer(), direction)) break;
        // Another user has changed the table: this place may now hold another record.
        RefreshStampsAndFilters();
        if (IsPhysicalNavigation()) {
            RepositionPhysical();
        } else {
            TKarteiKey key;
            // Seeking overwrites FCurrentKey, so the key to look for must be a copy.
            std::memcpy(key, FCurrentKey, KeySize());
            // The key is gone and the cursor is on the one after it. A backward read came from
            // there, so without this step it would return the same record twice.
            if (RepositionByKey(key) == dirForward && direction == dirBackward) MoveBy(-1);
        }
    }
    if (FHasExpressionFields) CalcExpressionFields(CurrentRecordBuffer());
}

// Skips records that were changed since the filters were evaluated, and no longer pass.
void TKarteiCursor::VerifyCurrentRecord(TKarteiDirection direction) {
    if (IsPhysicalNavigation()) return;
    // dirNone, the direction of a plain refresh, counts as forward.
    const TKarteiDirection first = direction == dirBackward ? dirBackward : dirForward;
    if (SkipHiddenRecords(first)) return;
    // Nothing passes ahead, so the search turns round. Its moves clear the flag of the first
    // direction, which is therefore set again when a record is found.
    if (SkipHiddenRecords(Opposite(first))) {
        (first == dirForward ? FEOF : FBOF) = true;
    } else {
        SetEmptyPosition();
        RefreshCurrentRecord();
    }
}

bool TKarteiCursor::SkipHiddenRecords(TKarteiDirection direction) {
    // A reference, because MoveBy changes the flag inside the loop.
    const bool& atEnd = direction == dirForward ? FEOF : FBOF;
    while (!atEnd) {
        if (VerifyRangeAndFilters(PhysicalRecordNumber(), CurrentRecordBuffer())) return true;
        MoveBy(direction == dirForward ? 1 : -1);
        // The next check reads the record buffer, so it has to be loaded after each move.
        RefreshCurrentRecord(direction);
    }
    return false;
}

void TKarteiCursor::RepositionCurrentRecord() {
    RepositionOrGotoNeighbour();
}

// If the current record is gone, returns on which side of it the cursor is now.
TKarteiDirection TKarteiCursor::RepositionOrGotoNeighbour() {
    auto read = KeepReadLock();
    TKarteiDirection neighbourDirection = dirNone;
    if (IsPhysicalNavigation()) {
        if (!RestoreBofOrEof()) RepositionPhysical();
    } else {
        TKarteiKey key;
        // The key comes from the record buffer and not from FCurrentKey, which still has the old
        // index's key after SetIndexPos.
        GetKeyValues(CurrentRecordBuffer(), key);
        neighbourDirection = RepositionByKey(key);
    }
    RefreshCurrentRecord();
    VerifyCurrentRecord();
    read.Run();
    return neighbourDirection;
}

TKarteiDirection TKarteiCursor::RepositionByKey(const std::uint8_t* key) {
    // After the seek, FBOF is set only if the position is empty, and then there is no side to
    // report.
    if (RestoreBofOrEof() || SeekKey(key, true) || FBOF) return dirNone;
    // SeekKey sets FEOF if no key follows `key`. The cursor is then on the last key before it, and
    // not at EOF.
    return std::exchange(FEOF, false) ? dirBackward : dirForward;
}

// Moves a cursor at BOF or EOF to the first or last record that the table has now, so that a loop
// from there doesn't miss new records.
bool TKarteiCursor::RestoreBofOrEof() {
    if (!FBOF && !FEOF) return false;
    // Remembered because the move below clears or changes both flags. An empty position, with both
    // set, is treated as BOF.
    const bool atBegin = FBOF;
    GotoFirstInDirection(atBegin ? dirForward : dirBackward);
    (atBegin ? FBOF : FEOF) = true;
    return true;
}

} // namespace kartei
