// A set of record numbers from 1 to BitCount, which may be as high as 2147483647.
//
// Only the stretches of 65536 numbers that hold one take memory. Numbers outside of 1 to BitCount
// are ignored: they are never in the set. A new set has BitCount 0, so its owner sets it first.
#pragma once

#include "engine/support/Bitmap.h"

#include <vector>

namespace kartei {

class TKarteiSparseBitmap {
public:
    explicit TKarteiSparseBitmap(int bitCount = 0) : FBitCount(bitCount) {}

    int BitCount() const { return FBitCount; }
    void SetBitCount(int count); // drops the numbers above

    bool BitSet(int value) const;
    void SetBit(int value);
    void ClearBit(int value);
    int TotalBitsSet() const;

    // The next number above value, or below it, that is in the set (or not in it). Without one the
    // result is false and value stays. Start from 0, or from BitCount + 1 to go down.
    bool NextBitSet(int& value) const;
    bool NextBitClear(int& value) const;
    bool PriorBitSet(int& value) const;
    bool PriorBitClear(int& value) const;

    // Walks on over the numbers in the set. Each becomes value and raises count by one, until count
    // is maxCount. True when there was any.
    bool NextBitsSet(int& value, int& count, int maxCount) const;
    bool PriorBitsSet(int& value, int& count, int maxCount) const;

    // Over the numbers 1 to BitCount of this set.
    void AndBits(const TKarteiSparseBitmap& source);
    void OrBits(const TKarteiSparseBitmap& source);
    void NotBits();
    void SetBits(); // all numbers
    void ClearBits();

private:
    static constexpr int PartSize = 65536;

    int PartCount() const { return FBitCount == 0 ? 0 : (FBitCount - 1) / PartSize + 1; }
    bool HasPart(int index) const;
    const TKarteiBitmap& Part(int index) const; // an empty one where the set has none
    TKarteiBitmap& MakePart(int index);
    void DropPartIfEmpty(int index);
    void CutEdge();
    bool FindAbove(int& value, bool set) const;
    bool FindBelow(int& value, bool set) const;

    std::vector<TKarteiBitmap> FParts; // of PartSize numbers, or of none while nothing is in it
    int FBitCount;
};

} // namespace kartei
