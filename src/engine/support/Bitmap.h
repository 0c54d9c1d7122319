// A set of numbers from 1 to BitCount, one bit for each.
//
// Other numbers aren't allowed, but the Next and Prior functions may start at 0 or BitCount + 1.
#pragma once

#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiBitmap {
public:
    explicit TKarteiBitmap(int bitCount = 0) { SetBitCount(bitCount); }

    int BitCount() const { return FBitCount; }
    void SetBitCount(int count); // removes the numbers above

    bool BitSet(int value) const { return FWords[Word(value)] & Mask(value); }
    void SetBit(int value) { FWords[Word(value)] |= Mask(value); }
    void ClearBit(int value) { FWords[Word(value)] &= ~Mask(value); }
    int TotalBitsSet() const;

    // Move `value` up (Next) or down (Prior) to a number that is in the set (Set) or not (Clear).
    // Return false and leave `value` unchanged if there is none.
    bool NextBitSet(int& value) const;
    bool NextBitClear(int& value) const;
    bool PriorBitSet(int& value) const;
    bool PriorBitClear(int& value) const;

    // `source` must have at least as many bits as this set.
    void AndBits(const TKarteiBitmap& source);
    void OrBits(const TKarteiBitmap& source);
    void XorBits(const TKarteiBitmap& source);
    void NotBits();
    void SetBits(); // all numbers
    void ClearBits();

private:
    static std::size_t Word(int value) { return static_cast<std::size_t>(value - 1) / 64; }
    static std::uint64_t Mask(int value) { return std::uint64_t{1} << ((value - 1) % 64); }
    bool FindAbove(int& value, std::uint64_t invert) const;
    bool FindBelow(int& value, std::uint64_t invert) const;
    void ClearBitsBeyondCount();

    std::vector<std::uint64_t> FWords; // the bits behind the last number are always 0
    int FBitCount = 0;
};

} // namespace kartei
