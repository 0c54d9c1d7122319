// Tables whose keys are many times larger than the caches.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"
#include "support/engine/FileCalls.h"

#include <gmock/gmock.h>

#include <algorithm>
#include <random>

#ifdef __SANITIZE_ADDRESS__
// Tables are indexed, altered, optimised, repaired and copied with caches of 32 KB, so that
// sorting their keys has to go through files. The tests compare the order of the keys with a sort
// in memory, look into the sort files for readable text, and let the disk fail while these are
// written. With AddressSanitizer, its allocation hooks also measure how much memory each operation
// takes at its peak. Most tests start with Fill, whose names repeat from run to run because the
// seed is fixed.
extern "C" std::size_t __sanitizer_get_allocated_size(const volatile void* memory);
extern "C" int __sanitizer_install_malloc_and_free_hooks(void (*taken)(const volatile void*,
                                                                       std::size_t),
                                                         void (*freed)(const volatile void*));
#endif

namespace kartei {
namespace {

const int BufferSize = 32768; // of each cache

class LargeTable : public testing::Test {
protected:
    LargeTable() {
        FDatabase.Engine.MaxDataBufferSize = FDatabase.Engine.MaxIndexBufferSize = BufferSize;
        FDatabase.Engine.TempTablesInDatabase = true;
    }

    static TestTable Teiln() {
        return TestTable().Field("Nr", dtInteger).Field("Name", dtString, 200).Index("Nr", {"Nr"});
    }
    // Builds a whole table definition to get one index from it. The result is a copy, as the
    // temporary table is gone after the return.
    static TKarteiIndexDefinition ByName(const TestTable::TKind& kind) {
        return Teiln().Index("Name", {"Name"}, kind).Definition.SecondaryIndexes.back();
    }
    // The numbers ascend. The names have no order, and many of them occur twice.
    std::vector<std::string> Fill(const TestTable& table, int count) {
        FDatabase.Create("Teiln", table);
        TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
        std::mt19937 random(1);
        std::vector<std::string> names;
        for (int nr = 0; nr < count; nr++) {
            // The numbers have six digits for every count used here, so their order as text is
            // also their numeric order. A count of 0 never gets here, where it would be a division
            // by zero.
            names.push_back("Altdorf " + std::to_string(100000 + random() % count));
            cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", names.back()));
        }
        FDatabase.Database().RemoveCursor(cursor);
        return names;
    }
    // The cursor is exclusive but not opened, as the operations on whole tables open it
    // themselves.
    TKarteiCursor& Closed() {
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        cursor.Exclusive = true;
        return cursor;
    }

    TestDatabase FDatabase;
};

// The memory holds 153 keys, or 156 unique ones. A merge combines up to 15 sorted runs.
TEST_F(LargeTable, KeysComeInTheirOrder) {
    // The counts lie on both sides of each limit. 153 and 156 just fit into memory, 154 and 157
    // don't, and 306 makes two runs. 2400 makes 16 runs, one too many for a single merge, and 6000
    // makes about 40.
    for (const int count : {0, 1, 153, 154, 156, 157, 306, 2400, 6000}) {
        const std::vector<std::string> names = Fill(Teiln(), count);
        for (const bool unique : {false, true}) {
            SCOPED_TRACE(testing::Message() << count << " records, unique " << unique);
            std::vector<std::pair<std::string, int>> expected;
            for (int nr = 0; nr < count; nr++) expected.emplace_back(names[nr], nr);
            std::ranges::sort(expected);
            if (unique) { // of each name, the first record stays
                // Pairs are sorted by name and then by number, so the one kept has the lowest
                // number: of ("A", 4) and ("A", 9), the first remains.
                const auto rest =
                    std::ranges::unique(expected, {}, [](auto& a) { return a.first; });
                expected.erase(rest.begin(), rest.end());
            }

            TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
            cursor.AddSecondaryIndex(ByName({.Unique = unique}), true);
            cursor.SetIndexName("Name");
            cursor.SetToBegin();
            std::vector<std::pair<std::string, int>> found;
            for (TestRecord record(cursor); cursor.GetNextRecord(record) == 0;)
                found.emplace_back(record.Text("Name"), record.Number("Nr"));
            // Compares the numbers too, so records of the same name must come in ascending order
            // of their numbers.
            EXPECT_TRUE(found == expected);
            EXPECT_TRUE(VerifyIndex(cursor, 2, static_cast<int>(expected.size())));
            // The second pass adds an index of the same name to the same table.
            cursor.DeleteIndex("Name");
            FDatabase.Database().RemoveCursor(cursor);
        }
    }
    // No sort file may remain after all these indexes.
    EXPECT_THAT(FileNamesOfFolder(FDatabase.File("")),
                testing::ElementsAre("Teiln.dat", "Teiln.idx", "kartei.lck"));
}

TEST_F(LargeTable, EncipheredKeysAreNeverReadable) {
    TestTable table = Teiln();
    table.Definition.Encrypted = true;
    table.Definition.Password = "geheim";
    Fill(table, 1000);
    TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
    bool sawRuns = false;
    // Looks at the files while the index is being built, because the sort files are gone
    // afterwards.
    cursor.OnProgress = [&](int) {
        for (const auto& [name, bytes] : FilesOfFolder(FDatabase.File(""))) {
            sawRuns |= name.ends_with(".srt") && !bytes.empty();
            EXPECT_EQ(bytes.find("Altdorf"), std::string::npos) << name;
        }
    };
    cursor.AddSecondaryIndex(ByName({}), false);
    // Without this, the test would also pass if no sort file had ever been seen with contents.
    EXPECT_TRUE(sawRuns);
    // The repair below wants the table exclusively, so this cursor has to let go of it first.
    cursor.CloseCursor();
    EXPECT_TRUE(RepairTable(Closed(), true, false, false, false));
}

TEST_F(LargeTable, NoRoomForSortingLeavesTheOldTable) {
    Fill(Teiln(), 1000);
    const auto before = FilesOfFolder(FDatabase.File(""));
    int writes = 0;
    const TFileCalls disk([&](const TFileCall& call) {
        // Counts only the calls for sort files, as && skips the increment for others. The first 20
        // pass and each later one fails, so sorting has already begun when the disk gets full.
        const bool isFull = call.FileName.ends_with(".srt") && ++writes > 20;
        return isFull ? TFileCalls::FailHalfway : TFileCalls::Pass;
    });
    const TestTable indexed = Teiln().Index("Name", {"Name"});
    EXPECT_EQ(EngineErrorOf([&] { AlterTable(Closed(), indexed.Definition, true); }),
              KARTEI_WRITEERR);
    EXPECT_TRUE(FilesOfFolder(FDatabase.File("")) == before);
}

#ifdef __SANITIZE_ADDRESS__

// Returns the highest net growth during the work, in bytes. Taking 500, taking 300, freeing 500
// and taking 100 gives 800. The counters belong to the calling thread, so memory that the work
// takes in other threads isn't counted.
std::int64_t PeakMemoryOf(const std::function<void()>& work) {
    static thread_local std::int64_t now, peak;
    // A static variable is initialised once, so repeated calls don't install the hooks again.
    [[maybe_unused]] static const int isInstalled = __sanitizer_install_malloc_and_free_hooks(
        [](const volatile void*, std::size_t size) {
            peak = std::max<std::int64_t>(peak, now += size);
        },
        [](const volatile void* memory) { now -= __sanitizer_get_allocated_size(memory); });
    now = peak = 0;
    work();
    return peak;
}

// The index by name has 4 MB of keys. Each operation may use only 600 KB of memory, which is enough
// for the caches and the table's definitions.
TEST_F(LargeTable, MemoryIsBoundedByTheBuffers) {
    Fill(Teiln(), 20000);
    const TestTable indexed = Teiln().Index("Name", {"Name"});
    // The order matters. The first work adds the index "Name", by which the second one sorts and
    // which the others then have to process too.
    const std::pair<const char*, std::function<void(TKarteiCursor&)>> works[] = {
        {"index", [&](TKarteiCursor& cursor) { AlterTable(cursor, indexed.Definition, true); }},
        {"optimise", [](TKarteiCursor& cursor) { OptimizeTable(cursor, "Name", true); }},
        {"rebuild", [](TKarteiCursor& cursor) { RepairTable(cursor, false, false, true, false); }},
        {"copy",
         [](TKarteiCursor& cursor) {
             cursor.OpenCursor();
             CopyTable(cursor, "", "Kopie", true, true);
         }},
    };
    for (const auto& [name, work] : works) {
        TKarteiCursor& cursor = Closed();
        // The capture is written out because not every compiler lets a lambda capture a structured
        // binding by its name alone.
        const std::int64_t peak = PeakMemoryOf([&, &work = work] { work(cursor); });
        EXPECT_LT(peak, 600 << 10) << name;
        FDatabase.Database().RemoveCursor(cursor);
    }
}

#endif

} // namespace
} // namespace kartei
