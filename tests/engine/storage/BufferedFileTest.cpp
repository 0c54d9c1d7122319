/*
 * Tests the block cache of TKarteiBufferedFile against a file that is kept in a vector. Get, Set
 * and Fetch go through GetBuffer, which calls ReadAt and WriteAt when the cache isn't enough.
 * These copy from and to Stored and note their range in Log, so a test can tell a cached block
 * from one that was read. Several tests first fill the cache, then call TakeLog to discard the
 * entries so far, and compare the log of the calls that follow. The last test checks the contents
 * against a plain array.
 */
#include "engine/storage/BufferedFile.h"
#include "FakeTable.h"

#include <gmock/gmock.h>

#include <random>

using namespace kartei;
using testing::ElementsAre;

namespace {

const int BlockSize = 8;
using TBlock = std::uint64_t;

class FakeBlock final : public TKarteiBuffer {
public:
    explicit FakeBlock(TKarteiBufferedFile& file) : TKarteiBuffer(file, BlockSize) {}
    void Read(std::uint8_t* readBuffer) override { std::memcpy(Buffer(), readBuffer, BlockSize); }
    void Write(std::uint8_t* writeBuffer) const override {
        std::memcpy(writeBuffer, Buffer(), BlockSize);
    }

    TBlock Value() const { return LoadValue<TBlock>(Buffer()); }
    // Without the dirty mark a flush wouldn't write the new value.
    void SetValue(TBlock value) {
        StoreValue(Buffer(), value);
        SetIsDirty(true);
    }
};

// A file of eight-byte blocks without a header, stored in a vector. Its log has the blocks that are
// read and written, as "first-last".
class FakeFile final : public TKarteiBufferedFile, public TKarteiBlockReader {
public:
    explicit FakeFile(int blocks, int maxBuffers = 100)
        : TKarteiBufferedFile(Registry, Table),
          Stored(blocks),
          Used(blocks),
          MaxBuffers(maxBuffers) {
        // Block n holds the value n at first, so a value shows which block was really read.
        for (int i = 0; i < blocks; i++) Stored[i] = i + 1;
        // This comes after the base constructor has ended, since virtual calls reach the overrides
        // of this class only from then on.
        InitializeBuffers();
    }

    TKarteiFileRegistry Registry;
    FakeTable Table;
    std::vector<TBlock> Stored;
    // The number of blocks that the file claims to have. It is separate from the size of Stored,
    // so a test can make the file shorter than its claim.
    int Used;
    int MaxBuffers;
    int MaxReadAhead = 8;
    int Expand = 4;
    // So many of the next writes fail, and each failure counts it down.
    int FailingWrites = 0;
    bool ChangedByOthers = false;
    std::vector<std::string> Log;

    // The value is copied before the block is released at the end of the method. Fetch must not
    // return null here, as it can after a change by others.
    TBlock Get(int number, TKarteiDirection direction = dirNone) {
        TKarteiHeld<FakeBlock> block(Fetch(number, direction));
        return block->Value();
    }
    void Set(int number, TBlock value) { TKarteiHeld<FakeBlock>(Fetch(number))->SetValue(value); }
    // The block stays in use, and so can't be replaced in the cache, until its holder releases it.
    FakeBlock* Fetch(int number, TKarteiDirection direction = dirNone) {
        return static_cast<FakeBlock*>(GetBuffer(this, 0, number, true, direction));
    }
    std::vector<std::string> TakeLog() { return std::exchange(Log, {}); }

    bool ReadLockTableForChanges() override {
        if (ChangedByOthers) FreeBuffers();
        // Reports a change once. The exchange resets the flag, so the next attempt finds the table
        // unchanged and can read.
        return std::exchange(ChangedByOthers, false);
    }
    int CalcReadAheadRecords(int count, TKarteiDirection) override { return count; }
    int ReadAheadBlocks() const override { return 1; }

    int IOBlockSize() const override { return BlockSize; }
    int BufferSize() const override { return BlockSize; }
    std::int64_t HeaderSize() const override { return 0; }
    int IOBlocksUsed() const override { return Used; }
    std::int32_t LastUpdateStamp() const override { return 0; }
    void ReadHeader() override {}
    bool WriteHeader(bool) override { return false; }
    void UpdateHeaderStamp() override {}
    void ClearHeader() override { Used = 0; }
    void CheckHeader() override {}
    bool RepairHeader(const TKarteiLogEvent&, bool) override { return true; }
    void RaiseCorruptError() const override { RaiseError(KARTEI_FILECORRUPT); }

protected:
    std::unique_ptr<TKarteiBuffer> CreateBuffer() override {
        return std::make_unique<FakeBlock>(*this);
    }
    void CheckGrowth() const override {}
    void AddBlock() override { Used++; }
    int GetMaxBuffers() const override { return MaxBuffers; }
    int GetMaxReadAheadBuffers() const override { return std::min(MaxReadAhead, MaxBuffers); }
    int GetReadAheadCount(TKarteiBlockReader& reader, TKarteiDirection direction) const override {
        return reader.CalcReadAheadRecords(ReadAheadBuffers(), direction);
    }
    int BufferExpand() const override { return Expand; }

    void Note(std::int64_t position, int count) {
        // Turns bytes into block numbers, which start at 1: position 72 with 32 bytes gives 72 / 8
        // + 1 = 10 and 10 + 4 - 1 = 13, hence "10-13".
        const std::int64_t first = position / BlockSize + 1;
        Log.push_back(std::to_string(first) + "-" + std::to_string(first + count / BlockSize - 1));
    }
    int ReadAt(std::int64_t position, void* buffer, int count) override {
        Note(position, count);
        const auto size = std::int64_t(Stored.size()) * BlockSize;
        // A read past the end returns fewer bytes, as with a real file. With 6 stored blocks, 56
        // bytes from position 24 give 48 - 24 = 24. Beyond the end the difference is negative and
        // becomes 0, and Stored isn't accessed.
        const auto there = std::clamp<std::int64_t>(size - position, 0, count);
        if (there > 0) std::memcpy(buffer, &Stored[position / BlockSize], there);
        return static_cast<int>(there);
    }
    void WriteAt(std::int64_t position, const void* buffer, int count) override {
        // The error comes before the note and the copy, so a failed write leaves Log and Stored as
        // they were.
        if (FailingWrites > 0) {
            FailingWrites--;
            RaiseError(KARTEI_WRITEERR);
        }
        Note(position, count);
        const std::size_t end = (position + count) / BlockSize;
        if (end > Stored.size()) Stored.resize(end);
        std::memcpy(&Stored[position / BlockSize], buffer, count);
    }
};

} // namespace

TEST(BufferedFile, ReadsNeighboursWithOneRead) {
    FakeFile file(30);
    file.Get(2);
    file.Get(14);
    file.TakeLog();
    EXPECT_EQ(file.Get(10, dirForward), 10u); // stops before block 14
    EXPECT_EQ(file.Get(28, dirForward), 28u); // and at the end of the file
    EXPECT_EQ(file.Get(3, dirBackward), 3u);  // and at its beginning
    // Eight blocks, the whole of MaxReadAhead, since nothing between 25 and 18 stops the read.
    EXPECT_EQ(file.Get(25, dirBackward), 25u);
    EXPECT_EQ(file.Get(11), 11u); // already in the cache
    EXPECT_THAT(file.TakeLog(), ElementsAre("10-13", "28-30", "1-3", "18-25"));
}

TEST(BufferedFile, ReadsAheadPastACachedBlock) {
    FakeFile file(30);
    file.Get(14);
    file.Set(15, 1500);
    file.Stored[13] = 1400; // as if another program had written it
    // Block 15 has a change that isn't written yet. The read below covers it, but must not replace
    // the 1500 in the cache with this value.
    file.Stored[14] = 1;
    file.TakeLog();
    file.Get(10, dirForward);
    EXPECT_THAT(file.TakeLog(), ElementsAre("10-17"));
    EXPECT_EQ(file.Get(14), 1400u); // read again, since the block is neither in use nor changed
    EXPECT_EQ(file.Get(15), 1500u);
}

TEST(BufferedFile, AppendsWithoutReading) {
    FakeFile file(3);
    // The number right after the last block appends a new one. It is filled with zeros and counts
    // as used at once, without access to the file.
    EXPECT_EQ(file.Get(4), 0u);
    EXPECT_EQ(file.IOBlocksUsed(), 4);
    EXPECT_THAT(file.TakeLog(), ElementsAre());
    file.FlushBuffers();
    EXPECT_EQ(file.Stored.size(), 4u); // even if nothing was written into the block
}

TEST(BufferedFile, RefusesBlocksThatCannotBeThere) {
    FakeFile file(3);
    EXPECT_EQ(EngineErrorOf([&] { file.Get(0); }), KARTEI_FILECORRUPT);
    EXPECT_EQ(EngineErrorOf([&] { file.Get(-7); }), KARTEI_FILECORRUPT);
    // Block 4 could be appended, but 5 would leave a gap. In shared use this is a read error, in
    // exclusive use the file counts as corrupt.
    EXPECT_EQ(EngineErrorOf([&] { file.Get(5); }), KARTEI_READERR);
    file.Exclusive = true;
    file.Set(1, 1);
    file.FlushBuffers();
    EXPECT_EQ(EngineErrorOf([&] { file.Get(5); }), KARTEI_FILECORRUPT);
    EXPECT_EQ(file.Get(2, dirForward), 2u);
}

// The engine tries to read several blocks at once, but the file ends after block 6. The blocks up
// to 6 are still used, and each keeps its number.
TEST(BufferedFile, BlocksOfAShortReadKeepTheirNumbers) {
    FakeFile file(10);
    // The file still claims 10 blocks, so the cache asks for more than there is.
    file.Stored.resize(6);
    EXPECT_EQ(file.Get(4, dirForward), 4u);
    EXPECT_EQ(file.Get(6), 6u);
    // Block 8 itself is missing, so the call fails even if lower blocks of the same read are
    // there. The failure must not leave wrong contents behind for them.
    EXPECT_EQ(EngineErrorOf([&] { file.Get(8, dirBackward); }), KARTEI_READERR);
    EXPECT_EQ(file.Get(2), 2u);
}

TEST(BufferedFile, WritesRunsOfNeighbours) {
    for (const bool exclusive : {true, false}) {
        FakeFile file(10);
        file.Exclusive = exclusive;
        // Block 5 is set twice and far from 6 and 7 in the order of calls, yet the three must be
        // joined to one write. The second flush finds nothing to do and returns false.
        for (const int number : {9, 5, 6, 7, 5}) file.Set(number, 100 + number);
        file.TakeLog();
        EXPECT_TRUE(file.FlushBuffers());
        EXPECT_FALSE(file.FlushBuffers());
        if (exclusive)
            EXPECT_THAT(file.TakeLog(), ElementsAre("5-7", "9-9"));
        else
            // Blocks are written in the order in which they were released.
            EXPECT_THAT(file.TakeLog(), ElementsAre("9-9", "5-7"));
        EXPECT_EQ(file.Stored[4], 105u);
    }
}

TEST(BufferedFile, ReusesTheFreeBlockUsedLongestAgo) {
    FakeFile file(10, 3);
    file.Exclusive = true;
    file.Get(1);
    file.Get(2);
    file.Get(3);
    file.Get(1);
    // From the longest ago to the latest, the blocks were used in the order 2, 3, 1. Block 2 would
    // be next to go, but holding it protects it.
    const TKarteiHeld<FakeBlock> held(file.Fetch(2));
    file.Get(4); // replaces block 3, since block 2 is in use
    file.TakeLog();
    file.Get(1);
    file.Get(4);
    EXPECT_THAT(file.TakeLog(), ElementsAre());
    file.Get(3);
    EXPECT_THAT(file.TakeLog(), ElementsAre("3-3"));
}

TEST(BufferedFile, WritesEarlyOnlyInExclusiveUseWithoutATransaction) {
    struct TCase {
        bool Exclusive, Transaction, BufferAll, Writes;
    };
    // Six changed blocks don't fit into three buffers. Just the first case may write some of them
    // to make room. In the others the changes must stay in memory until a flush, even beyond the
    // limit.
    for (const TCase& c : {TCase{true, false, false, true}, TCase{true, true, false, false},
                           TCase{false, false, false, false}, TCase{true, false, true, false}}) {
        FakeFile file(10, 3);
        file.Exclusive = c.Exclusive;
        file.Table.Transaction = c.Transaction;
        file.BufferAll = c.BufferAll;
        for (int number = 1; number <= 6; number++) file.Set(number, 0);
        EXPECT_EQ(file.Writes() > 0, c.Writes);
        // Block 1 was changed first and so is the first to be written. Its stored value was 1
        // before.
        EXPECT_EQ(file.Stored[0] == 0, c.Writes);
    }
}

TEST(BufferedFile, DropsChangesExceptInBlocksInUse) {
    FakeFile file(5);
    file.Set(1, 100);
    TKarteiHeld<FakeBlock> held(file.Fetch(2));
    held->SetValue(200);
    // The change to block 1 is lost. Block 2 is in use, so its memory must stay valid for the
    // holder, but it no longer belongs to the cache.
    file.FreeBuffers();
    EXPECT_EQ(held->Value(), 200u);
    EXPECT_EQ(file.Get(2), 2u); // a new copy of the block
    held.reset();
    // Releasing the old copy doesn't bring its change back, so there is nothing to write.
    EXPECT_FALSE(file.FlushBuffers());
    EXPECT_EQ(file.Get(1), 1u);
}

TEST(BufferedFile, StartsOverWhenOthersChangedTheTable) {
    FakeFile file(5);
    file.Get(1);
    file.ChangedByOthers = true;
    EXPECT_NE(file.Fetch(1), nullptr); // the block is in the cache, so the file isn't checked
    // Block 2 has to be read, and this is where the change is noticed. Null tells the caller to
    // start over, since what it knew about the table may be outdated.
    EXPECT_EQ(file.Fetch(2), nullptr);
    EXPECT_EQ(file.Get(2), 2u);
}

// Does random work on the file and on a plain array. Writes may fail, but no change may be lost.
TEST(BufferedFile, LosesNoChangeDuringRandomWorkAndFailedWrites) {
    for (unsigned seed = 0; seed < 60; seed++) {
        std::mt19937 random(seed);
        // The remainder gives the same numbers on every platform, because the standard fixes the
        // sequence of mt19937 but not the results of its distributions.
        const auto below = [&](int n) { return static_cast<int>(random() % n); };
        // 1 to 20 buffers for 20 to 69 blocks, so blocks often have to be replaced.
        FakeFile file(20 + below(50), 1 + below(20));
        file.Exclusive = seed % 2 == 0;
        file.BufferAll = seed % 7 == 0;
        std::vector<TBlock> expected = file.Stored;
        std::vector<TKarteiHeld<FakeBlock>> held;
        for (int step = 0; step < 3000; step++) {
            const int number = 1 + below(static_cast<int>(expected.size()));
            const auto direction = static_cast<TKarteiDirection>(below(3));
            // A write can fail in any step that needs a buffer, not just in a flush. The array is
            // changed after the call on the file has succeeded, so a failed step leaves the array
            // as it was.
            try {
                switch (below(10)) {
                case 0:
                    if (expected.size() < 200) {
                        file.Set(static_cast<int>(expected.size()) + 1, step);
                        expected.push_back(step);
                    }
                    break;
                case 1:
                    // One flush in twenty meets a single failing write. If the flush doesn't use
                    // it up, the next assignment resets it.
                    file.FailingWrites = below(20) == 0;
                    if (!file.Exclusive) held.clear();
                    file.FlushBuffers();
                    if (below(2)) file.AdjustBuffers();
                    break;
                case 2:
                    file.Table.Transaction = below(3) == 0;
                    break;
                case 3:
                    // The same block may be held several times, so one release must not free it
                    // for the others.
                    held.emplace_back(file.Fetch(number, direction));
                    break;
                case 4:
                    held.clear();
                    break;
                case 5:
                case 6:
                case 7: {
                    const TKarteiHeld<FakeBlock> block(file.Fetch(number, direction));
                    block->SetValue(step);
                    expected[number - 1] = step;
                    break;
                }
                default:
                    ASSERT_EQ(file.Get(number, direction), expected[number - 1]);
                }
            } catch (const EKarteiEngineError& e) {
                ASSERT_EQ(e.ErrorCode, KARTEI_WRITEERR);
            }
        }
        // With all blocks released and writes working again, one flush must bring out whatever
        // earlier failures left behind. The comparison includes the length, and so the appended
        // blocks.
        held.clear();
        file.FailingWrites = 0;
        file.FlushBuffers();
        ASSERT_EQ(file.Stored, expected) << "seed " << seed;
    }
}
