// A set of record numbers from 1 to BitCount, which may be as high as 2147483647.
//
// Takes memory only for ranges of 65536 numbers that aren't empty. Numbers outside of 1 to BitCount
// are ignored. At first BitCount is 0, so set it.
#pragma once

#include "engine/support/Bitmap.h"

#include <vector>

namespace kartei {

class TKarteiSparseBitmap {
public:
    explicit TKarteiSparseBitmap(int bitCount = 0) : FBitCount(bitCount) {}

    int BitCount() const { return FBitCount; }
    void SetBitCount(int count); // removes the numbers above

    bool BitSet(int value) const;
    void SetBit(int value);
    void ClearBit(int value);
    int TotalBitsSet() const;

    // Move `value` up (Next) or down (Prior) to a number that is in the set (Set) or not (Clear).
    // Return false and leave `value` unchanged if there is none. Start with 0 or BitCount + 1.
    bool NextBitSet(int& value) const;
    bool NextBitClear(int& value) const;
    bool PriorBitSet(int& value) const;
    bool PriorBitClear(int& value) const;

    // Move `value` from number to number of the set, and add 1 to `count` for each move, until
    // `count` is maxCount or the set ends. Return whether `value` has moved.
    bool NextBitsSet(int& value, int& count, int maxCount) const;
    bool PriorBitsSet(int& value, int& count, int maxCount) const;

    void AndBits(const TKarteiSparseBitmap& source);
    void OrBits(const TKarteiSparseBitmap& source);
    void NotBits();
    void SetBits(); // all numbers
    void ClearBits();

private:
    static constexpr int PartSize = 65536;

    int PartCount() const { return FBitCount == 0 ? 0 : (FBitCount - 1) / PartSize + 1; }
    bool HasPart(int index) const;
    const TKarteiBitmap& Part(int index) const; // empty if the set has no numbers there
    TKarteiBitmap& EnsurePart(int index);
    void DropPartIfEmpty(int index);
    void ClearBitsBeyondCount();
    bool FindAbove(int& value, bool isSet) const;
    bool FindBelow(int& value, bool isSet) const;

    std::vector<TKarteiBitmap> FParts; // each has PartSize numbers, or none if it is empty
    int FBitCount;
};

} // namespace kartei
