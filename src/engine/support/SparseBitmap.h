// A set of record numbers from 1 to BitCount, which may be as high as 2147483647.
//
// The set takes memory only for those ranges of 65536 numbers that aren't empty. Numbers outside of
// 1 to BitCount are ignored: they are never in the set. By default BitCount is 0, so set it first.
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

    // Move `value` to the next number above it, or below it, that is in the set (or not in it). If
    // there is none, return false and leave `value` unchanged. Start with 0, or with BitCount + 1
    // to go down.
    bool NextBitSet(int& value) const;
    bool NextBitClear(int& value) const;
    bool PriorBitSet(int& value) const;
    bool PriorBitClear(int& value) const;

    // Move `value` along the numbers of the set, up or down, and add 1 to `count` for each. Stop
    // when `count` is maxCount. Return whether there was any number.
    bool NextBitsSet(int& value, int& count, int maxCount) const;
    bool PriorBitsSet(int& value, int& count, int maxCount) const;

    // These functions change only the numbers 1 to BitCount of this set.
    void AndBits(const TKarteiSparseBitmap& source);
    void OrBits(const TKarteiSparseBitmap& source);
    void NotBits();
    void SetBits(); // all numbers
    void ClearBits();

private:
    static constexpr int PartSize = 65536;

    int PartCount() const { return FBitCount == 0 ? 0 : (FBitCount - 1) / PartSize + 1; }
    bool HasPart(int index) const;
    const TKarteiBitmap& Part(int index) const; // an empty one if the set has none there
    TKarteiBitmap& MakePart(int index);
    void DropPartIfEmpty(int index);
    void ClearBitsBeyondCount();
    bool FindAbove(int& value, bool set) const;
    bool FindBelow(int& value, bool set) const;

    std::vector<TKarteiBitmap> FParts; // each has PartSize numbers, or none if it is empty
    int FBitCount;
};

} // namespace kartei
