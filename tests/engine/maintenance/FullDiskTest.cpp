// Works on whole tables while the disk gets full. The old table must stay as it was, and no file of
// the new one may remain.

#include "support/engine/CursorTable.h"
#include "support/engine/DiskLimit.h"

#include <gtest/gtest.h>

#include <map>

namespace kartei {
namespace {

// Each operation runs on a filled table under a disk limit that grows until the operation
// succeeds. After each failure, the files of the folder must equal the bytes taken before the
// first attempt, which shows both a changed table and a forgotten file. The operations get a
// cursor that isn't open yet and a fresh definition of the table, which they may change.
struct TOperation {
    const char* Name;
    void (*Run)(TKarteiCursor& cursor, TKarteiTableDefinition definition);

    // GoogleTest finds this by the argument's type and prints the name in its messages, instead of
    // the bytes of the struct.
    friend void PrintTo(const TOperation& operation, std::ostream* stream) {
        *stream << operation.Name;
    }
};

const TOperation Operations[] = {
    {"Alter",
     [](TKarteiCursor& cursor, TKarteiTableDefinition definition) {
         definition.Fields[0].Length = 60;
         AlterTable(cursor, definition, false);
     }},
    {"AddIndex",
     [](TKarteiCursor& cursor, TKarteiTableDefinition definition) {
         definition.SecondaryIndexes.push_back(definition.SecondaryIndexes[0]);
         // Renames only the copy, so the index "Name" that it was taken from stays in the
         // definition.
         definition.SecondaryIndexes.back().IndexName = std::string("Vierter");
         // Changes something besides the indexes, which a failure must leave unchanged as well.
         definition.Description = "mit vier Indexen";
         AlterTable(cursor, definition, false);
     }},
    {"Optimize",
     [](TKarteiCursor& cursor, TKarteiTableDefinition) { OptimizeTable(cursor, "Name", false); }},
    {"Copy",
     [](TKarteiCursor& cursor, TKarteiTableDefinition) {
         // CopyTable gets an open cursor here, while the other operations take it closed.
         cursor.OpenCursor();
         CopyTable(cursor, "", "Kopie", true, true);
     }},
};

class FullDisk : public testing::TestWithParam<TOperation> {
protected:
    static TestTable Teiln() {
        TestTable table(1031, 1024); // makes the index file the longest
        table.Definition.BlobBlockSize = 64;
        return table.Field("Name", dtString, 50)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Index("Name", {"Name"})
            .Index("NameNotCased", {"Name"}, {.CaseInsensitive = true})
            .Index("NameBackward", {"Name"}, {.Descending = true});
    }
    void Fill() {
        FDatabase.Create("Teiln", Teiln());
        TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
        for (int i = 0; i < 400; i++) {
            TestRecord record(cursor);
            // The lengths run through all values from 0 to 49, as 7 and 50 have no common factor.
            // Record 0 gets "aaa", and record 21 gets an empty text because 150 % 50 is 0. The
            // same text goes into the memo.
            const std::string text((i * 7 + 3) % 50, static_cast<char>('a' + i % 26));
            record.Set("Name", text);
            cursor.OpenBlob(2, record, bmReadWrite);
            cursor.PutBlob(2, record, 0, text.data(), static_cast<int>(text.size()));
            cursor.AppendRecord(record);
            cursor.ReleaseBlobHandles(record, fnCursor);
        }
        FDatabase.Database().RemoveCursor(cursor);
    }
    std::map<std::string, std::string> Files() { return FilesOfFolder(FDatabase.File("")); }

    TestDatabase FDatabase;
};

TEST_P(FullDisk, OldTableStays) {
    FDatabase.Engine.TempTablesInDatabase = true;
    Fill();
    const auto before = Files();
    // Adding an index writes into an existing file. Everything else writes new files.
    std::uintmax_t limit =
        GetParam().Name == std::string("AddIndex") ? before.at("Teiln.idx").size() : 300;
    int failures = 0;
    // Failed attempts must change nothing, so all of them can use the same table.
    for (;; limit += 2500) {
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        cursor.Exclusive = true;
        int error = 0;
        {
            // Ends with this block, so that closing the cursor and reading the files below are not
            // limited.
            const TDiskLimit diskLimit(limit);
            error = EngineErrorOf([&] { GetParam().Run(cursor, Teiln().Definition); });
        }
        FDatabase.Database().RemoveCursor(cursor);
        if (error == 0) break;
        failures++;
        ASSERT_EQ(error, KARTEI_WRITEERR);
        ASSERT_TRUE(Files() == before) << limit;
    }
    // Makes sure that the disk got full at several places. Starting from 300, the limits up to
    // 12800 must fail, which are six.
    EXPECT_GT(failures, 5);
    EXPECT_EQ(FDatabase.Open("Teiln").TotalRecordCount(), 400);
}

std::string NameOf(const testing::TestParamInfo<TOperation>& info) {
    return info.param.Name;
}
INSTANTIATE_TEST_SUITE_P(, FullDisk, testing::ValuesIn(Operations), NameOf);

} // namespace
} // namespace kartei
