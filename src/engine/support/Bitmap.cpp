/*
 * Stores number n as bit (n - 1) % 64 of word (n - 1) / 64. The four searches share FindAbove()
 * and FindBelow(), which look for a 1 after an XOR with `invert`: all ones turn the search for
 * clear bits into one for set bits. Methods that could set bits behind the last number end with
 * ClearBitsBeyondCount(), or TotalBitsSet() would count them.
 */
#include "engine/support/Bitmap.h"

#include <algorithm>
#include <bit>

namespace kartei {

namespace {
const std::uint64_t AllBits = ~std::uint64_t{0};
}

void TKarteiBitmap::SetBitCount(int count) {
    // Rounds up: 65 numbers need two words. New words are 0, so added numbers aren't in the set.
    FWords.resize((static_cast<std::size_t>(count) + 63) / 64);
    FBitCount = count;
    ClearBitsBeyondCount();
}

void TKarteiBitmap::ClearBitsBeyondCount() {
    // With 70 numbers, the last word keeps its lowest 6 bits. A multiple of 64 has no unused bits,
    // and for 0 there is no last word.
    if (FBitCount % 64) FWords.back() &= AllBits >> (64 - FBitCount % 64);
}

int TKarteiBitmap::TotalBitsSet() const {
    int total = 0;
    for (const std::uint64_t word : FWords) total += std::popcount(word);
    return total;
}

bool TKarteiBitmap::NextBitSet(int& value) const {
    return FindAbove(value, 0);
}
bool TKarteiBitmap::NextBitClear(int& value) const {
    return FindAbove(value, AllBits);
}
bool TKarteiBitmap::PriorBitSet(int& value) const {
    return FindBelow(value, 0);
}
bool TKarteiBitmap::PriorBitClear(int& value) const {
    return FindBelow(value, AllBits);
}

bool TKarteiBitmap::FindAbove(int& value, std::uint64_t invert) const {
    if (value >= FBitCount) return false;
    std::size_t word = static_cast<std::size_t>(value) / 64;
    // Bit `value`, counted from 0, stands for the number value + 1, so the search starts just
    // above `value`.
    std::uint64_t bits = (FWords[word] ^ invert) & (AllBits << (value % 64));
    while (!bits) {
        if (++word == FWords.size()) return false;
        bits = FWords[word] ^ invert;
    }
    // NextBitClear() can find an unused bit behind the last number. Ignore it.
    const std::size_t found = word * 64 + std::countr_zero(bits) + 1;
    if (found > static_cast<std::size_t>(FBitCount)) return false;
    value = static_cast<int>(found);
    return true;
}

bool TKarteiBitmap::FindBelow(int& value, std::uint64_t invert) const {
    // The number value - 1 has bit value - 2.
    const int last = std::min(value - 2, FBitCount - 1); // counted from 0
    if (last < 0) return false;
    std::size_t word = static_cast<std::size_t>(last) / 64;
    std::uint64_t bits = (FWords[word] ^ invert) & (AllBits >> (63 - last % 64));
    while (!bits) {
        if (word == 0) return false;
        bits = FWords[--word] ^ invert;
    }
    // If bit 5 is the highest one found, 58 zeros precede it, which gives the 6th number of the
    // word.
    value = static_cast<int>(word * 64 + 64 - std::countl_zero(bits));
    return true;
}

void TKarteiBitmap::AndBits(const TKarteiBitmap& source) {
    // Needs no clearing: the unused bits are 0 here, whatever `source` has there.
    for (std::size_t i = 0; i < FWords.size(); ++i) FWords[i] &= source.FWords[i];
}

void TKarteiBitmap::OrBits(const TKarteiBitmap& source) {
    for (std::size_t i = 0; i < FWords.size(); ++i) FWords[i] |= source.FWords[i];
    ClearBitsBeyondCount();
}

void TKarteiBitmap::XorBits(const TKarteiBitmap& source) {
    for (std::size_t i = 0; i < FWords.size(); ++i) FWords[i] ^= source.FWords[i];
    ClearBitsBeyondCount();
}

void TKarteiBitmap::NotBits() {
    for (std::uint64_t& word : FWords) word = ~word;
    ClearBitsBeyondCount();
}

void TKarteiBitmap::SetBits() {
    std::fill(FWords.begin(), FWords.end(), AllBits);
    ClearBitsBeyondCount();
}

void TKarteiBitmap::ClearBits() {
    std::fill(FWords.begin(), FWords.end(), 0);
}

} // namespace kartei
