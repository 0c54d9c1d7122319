/*
 * Tests the dense and the sparse bitmap, whose bits are numbered from 1. Fixed cases cover the
 * ends of the range, resizing and walks from bit to bit. The last test applies the same random
 * operations to a sparse bitmap and to a std::set, held together in a TTwin, and compares the two
 * after each round. Changes that affect both must go through TTwin's methods or be repeated by
 * hand on `Plain`, or the comparison loses its meaning.
 */
#include "engine/support/Bitmap.h"
#include "engine/support/SparseBitmap.h"

#include <gmock/gmock.h>

#include <random>
#include <set>

using namespace kartei;

namespace {

// NextBitSet itself moves `i` to the next set bit, so the loop has no step of its own. Starting
// from 0 includes bit 1, and the result is in ascending order.
std::vector<int> Members(const TKarteiSparseBitmap& bitmap) {
    std::vector<int> members;
    for (int i = 0; bitmap.NextBitSet(i);) members.push_back(i);
    return members;
}

// A bitmap and a plain set that must always contain the same numbers.
struct TTwin {
    explicit TTwin(int limit) : Bitmap(limit) {}

    void Set(int number) {
        Bitmap.SetBit(number);
        // The bitmap ignores numbers outside 1 to BitCount, so the set must not take them either.
        if (number >= 1 && number <= Bitmap.BitCount()) Plain.insert(number);
    }
    void Clear(int number) {
        Bitmap.ClearBit(number);
        Plain.erase(number);
    }
    void Resize(int limit) {
        Bitmap.SetBitCount(limit);
        // Shrinking drops the numbers above the new limit. Growing removes nothing here, and the
        // new bits must be clear.
        Plain.erase(Plain.upper_bound(limit), Plain.end());
    }
    // Keeps only the numbers for which the rule returns true.
    template <class TRule>
    void Keep(TRule rule) {
        std::set<int> kept;
        for (int i = 1; i <= Bitmap.BitCount(); ++i) {
            // The numbers come in ascending order, so the end is the right hint for each
            // insertion.
            if (rule(Plain.contains(i))) kept.insert(kept.end(), i);
        }
        Plain = kept;
    }

    // Checks that the bitmap finds the nearest set bit and the nearest clear bit above and below
    // `number`. `Plain` has the numbers of the set bits.
    void CheckNeighbours(int number) const {
        const int limit = Bitmap.BitCount();
        // The start may lie beyond the bitmap. With limit 70000 and number 140004, the search
        // downwards begins at 70000, while `above` is 140005 and counts as not found. Both loops
        // end because `Plain` is finite and never has 0.
        int above = number + 1, below = std::min(number - 1, limit);
        while (Plain.contains(above)) ++above;
        while (Plain.contains(below)) --below;
        // upper_bound skips `number` itself, and the element before lower_bound is the greatest
        // one below `number`. A walk must never return its own start.
        const auto next = Plain.upper_bound(number), prior = Plain.lower_bound(number);
        EXPECT_EQ(Walk(&TKarteiSparseBitmap::NextBitSet, number), next == Plain.end() ? 0 : *next);
        EXPECT_EQ(Walk(&TKarteiSparseBitmap::PriorBitSet, number),
                  prior == Plain.begin() ? 0 : *std::prev(prior));
        EXPECT_EQ(Walk(&TKarteiSparseBitmap::NextBitClear, number), above > limit ? 0 : above);
        EXPECT_EQ(Walk(&TKarteiSparseBitmap::PriorBitClear, number), std::max(below, 0));
    }
    // The step moves the local copy of `number`. 0 stands for "none found", which is unambiguous
    // because bits start at 1.
    int Walk(bool (TKarteiSparseBitmap::*step)(int&) const, int number) const {
        return (Bitmap.*step)(number) ? number : 0;
    }

    TKarteiSparseBitmap Bitmap;
    std::set<int> Plain;
};

} // namespace

TEST(Bitmap, SetsNoBitsBeyondItsSize) {
    TKarteiBitmap bitmap(40);
    // 40 is not a multiple of 32, so inverting whole words would also set spare bits behind the
    // end. These must not be counted or found.
    bitmap.NotBits();
    EXPECT_EQ(bitmap.TotalBitsSet(), 40);
    int value = 40;
    EXPECT_FALSE(bitmap.NextBitClear(value));
    value = 41;
    EXPECT_TRUE(bitmap.PriorBitSet(value));
    EXPECT_EQ(value, 40);
    // Bits 31 to 40 must be forgotten on shrinking. If they came back on growing, the count would
    // be 40 again.
    bitmap.SetBitCount(30);
    bitmap.SetBitCount(40);
    EXPECT_EQ(bitmap.TotalBitsSet(), 30);
}

TEST(SparseBitmap, IgnoresNumbersOutside) {
    TKarteiSparseBitmap bitmap(100);
    for (const int value : {-5, 0, 101, 70'000}) {
        bitmap.SetBit(value);
        EXPECT_FALSE(bitmap.BitSet(value)) << value;
        bitmap.ClearBit(value);
    }
    EXPECT_EQ(bitmap.TotalBitsSet(), 0);
    int value = 0;
    EXPECT_FALSE(bitmap.PriorBitSet(value));
}

TEST(SparseBitmap, MovesAcrossSetBitsUntilTheCountIsReached) {
    TKarteiSparseBitmap bitmap(100);
    for (const int value : {12, 15, 40, 41}) bitmap.SetBit(value);
    // The walk starts above 10 with a count of 5: 12 makes it 6, 15 makes it 7 and 40 makes it 8,
    // where it stops.
    int value = 10, count = 5;
    EXPECT_TRUE(bitmap.NextBitsSet(value, count, 8));
    EXPECT_EQ(value, 40);
    EXPECT_EQ(count, 8);
    // Only 41 is left, so the count ends at 9 instead of 100. Moving at least once is enough for
    // true, and the next call finds nothing and returns false.
    EXPECT_TRUE(bitmap.NextBitsSet(value, count, 100));
    EXPECT_EQ(value, 41);
    EXPECT_EQ(count, 9);
    EXPECT_FALSE(bitmap.NextBitsSet(value, count, 100));
    // Going down from 41 also counts upwards: 40 makes it 10 and 15 makes it 11.
    EXPECT_TRUE(bitmap.PriorBitsSet(value, count, 11));
    EXPECT_EQ(value, 15);
}

TEST(SparseBitmap, HighestNumber) {
    TKarteiSparseBitmap bitmap(INT32_MAX);
    bitmap.SetBit(INT32_MAX);
    bitmap.SetBit(1);
    // The last step of Members starts at INT32_MAX, where adding 1 to an int would overflow.
    EXPECT_THAT(Members(bitmap), testing::ElementsAre(1, INT32_MAX));
    int value = INT32_MAX;
    EXPECT_TRUE(bitmap.PriorBitClear(value));
    EXPECT_EQ(value, INT32_MAX - 1);
    EXPECT_TRUE(bitmap.PriorBitSet(value));
    EXPECT_EQ(value, 1);
}

TEST(SparseBitmap, EqualsAPlainSetAfterRandomOperations) {
    // The fixed seed makes a failure repeatable.
    std::minstd_rand random(2024);
    // 140000 reaches into a third section of 65536 numbers. The other bitmap is shorter, so
    // AndBits and OrBits also meet operands of different sizes.
    TTwin twin(140'000), other(70'000);
    const auto number = [&] {
        // Half of the numbers are near the edges of the bitmap's sections.
        if (random() % 2) return static_cast<int>(random() % 140'005);
        // This gives 0, 65536 or 131072 plus 0 to 4, for example 2 * 65536 + 3 = 131075.
        return static_cast<int>(random() % 3 * 65536 + random() % 5);
    };
    for (int round = 0; round < 40; ++round) {
        for (int i = 0; i < 20; ++i) {
            twin.Set(number());
            twin.Clear(number());
            other.Set(number());
        }
        for (int i = 0; i < 5; ++i) twin.CheckNeighbours(number());
        switch (random() % 6) {
        case 0:
            twin.Bitmap.AndBits(other.Bitmap);
            std::erase_if(twin.Plain, [&](int i) { return !other.Plain.contains(i); });
            break;
        case 1:
            twin.Bitmap.OrBits(other.Bitmap);
            twin.Plain.insert(other.Plain.begin(), other.Plain.end());
            // The numbers of `other` may lie beyond the twin's limit, as after a resize to 60000.
            // Resizing to the bitmap's own count cuts the set to whatever size the bitmap now has.
            twin.Resize(twin.Bitmap.BitCount());
            break;
        case 2:
            twin.Bitmap.NotBits();
            twin.Keep([](bool had) { return !had; });
            break;
        case 3:
            twin.Bitmap.SetBits();
            twin.Keep([](bool) { return true; });
            break;
        case 4:
            // The new size is between 60000 and 139999, so the bitmap can shrink or grow and gain
            // or lose sections.
            twin.Resize(60'000 + static_cast<int>(random() % 80'000));
            break;
        case 5:
            twin.Bitmap.ClearBits();
            twin.Plain.clear();
            break;
        }
        // Comparing only the counts is quick enough for each round. The members themselves are
        // compared once, after the last round.
        ASSERT_EQ(twin.Bitmap.TotalBitsSet(), static_cast<int>(twin.Plain.size()));
    }
    EXPECT_THAT(Members(twin.Bitmap), testing::ElementsAreArray(twin.Plain));
}
