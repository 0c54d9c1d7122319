// Creates, empties, renames, deletes and measures tables.

#include "engine/maintenance/TableSpace.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace kartei {
namespace {

class Tables : public testing::Test {
protected:
    static TestTable Teiln() {
        return TestTable()
            .Field("Nr", dtInteger, 0, subAutoInc)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Index("Nr", {"Nr"});
    }
    // The cursor comes back configured but not open; CreateTable opens it when its last argument
    // is true.
    TKarteiCursor& Exclusive(const std::string& tableName) {
        TKarteiCursor& cursor = FDatabase.NewCursor(tableName);
        cursor.Exclusive = true;
        return cursor;
    }
    // Field 2 is Notiz. Its memo goes through a blob handle of the record buffer before the record
    // is appended, and the handle is released afterwards.
    static void Append(TKarteiCursor& cursor, int memoSize) {
        const std::string memo(memoSize, 'x');
        TestRecord record(cursor);
        cursor.OpenBlob(2, record, bmReadWrite);
        cursor.PutBlob(2, record, 0, memo.data(), memoSize);
        cursor.AppendRecord(record);
        cursor.ReleaseBlobHandles(record, fnCursor);
    }
    // Counts through a cursor of its own and removes it again, because one left open would make a
    // later replacement, rename or delete fail with KARTEI_OSEACCES.
    int RecordCount(const std::string& tableName) {
        TKarteiCursor& cursor = FDatabase.Open(tableName);
        const int count = cursor.TotalRecordCount();
        FDatabase.Database().RemoveCursor(cursor);
        return count;
    }

    TestDatabase FDatabase;
};

TEST_F(Tables, CreatingReplacesOnlyWhenAskedTo) {
    TKarteiCursor& cursor = Exclusive("Teiln");
    TKarteiTableDefinition definition = Teiln().Definition;
    // Both sizes are rounded up to a multiple of 8: 4100 becomes 4104 and 500 becomes 504.
    definition.IndexPageSize = 4100;
    definition.BlobBlockSize = 500;
    CreateTable(cursor, definition, false, true);
    EXPECT_EQ(cursor.IndexPageSize(), 4104);
    EXPECT_EQ(cursor.BlobBlockSize(), 504);
    Append(cursor, 10);
    // Permission to replace does not help while the cursor itself is open.
    EXPECT_EQ(EngineErrorOf([&] { CreateTable(cursor, definition, true, true); }),
              KARTEI_TABLEOPEN);
    cursor.CloseCursor();

    EXPECT_EQ(EngineErrorOf([&] { CreateTable(cursor, definition, false, false); }),
              KARTEI_TABLEEXISTS);
    EXPECT_EQ(RecordCount("Teiln"), 1);
    {
        // A second open cursor blocks the replacement, and the count afterwards shows that the
        // failed attempt left the record in place.
        TKarteiCursor& user = FDatabase.Open("Teiln", 1);
        EXPECT_EQ(EngineErrorOf([&] { CreateTable(cursor, definition, true, false); }),
                  KARTEI_OSEACCES);
        user.CloseCursor();
    }
    EXPECT_EQ(RecordCount("Teiln"), 1);
    CreateTable(cursor, definition, true, true);
    EXPECT_TRUE(cursor.IsOpen());
    EXPECT_EQ(cursor.TotalRecordCount(), 0);
}

TEST_F(Tables, EmptyTableTakesRecordsAgain) {
    TKarteiCursor& cursor = Exclusive("Teiln");
    CreateTable(cursor, Teiln().Definition, false, true);
    for (int i = 0; i < 50; i++) Append(cursor, 700);
    cursor.SetIndexName("Nr");
    cursor.EmptyTable();
    EXPECT_EQ(cursor.RecordCount(), 0);
    EXPECT_TRUE(cursor.IsBOF() && cursor.IsEOF());
    EXPECT_EQ(cursor.PhysicalBlocksUsed(), 0);
    // The data file shrinks to its bare header.
    EXPECT_EQ(std::filesystem::file_size(FDatabase.File("Teiln.dat")),
              static_cast<std::uintmax_t>(cursor.Data().HeaderSize()));
    Append(cursor, 10);
    EXPECT_EQ(cursor.RecordCount(), 1);
    // The numbering restarts too; a counter that went on would give 51.
    EXPECT_EQ(cursor.LastAutoIncID(), 1);
    cursor.CloseCursor();
    EXPECT_EQ(RecordCount("Teiln"), 1);
}

TEST_F(Tables, NoNameIsTakenFromAnotherTable) {
    FDatabase.Create("Teiln", Teiln());
    // This cursor stays open until Reset, so renaming and deleting Teiln are refused at first.
    Append(FDatabase.Open("Teiln"), 10);
    FDatabase.Create("Klub", Teiln());
    TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
    // The table Laeufer is in use.
    EXPECT_EQ(EngineErrorOf([&] { cursor.RenameTable("Laeufer"); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteTable(); }), KARTEI_OSEACCES);
    FDatabase.Database().Reset(true);
    // With the cursors closed, the refusal now comes from the existing table Klub, and both tables
    // keep their records.
    EXPECT_EQ(EngineErrorOf([&] { cursor.RenameTable("Klub"); }), KARTEI_OSEACCES);
    EXPECT_EQ(RecordCount("Teiln"), 1);
    EXPECT_EQ(RecordCount("Klub"), 0);

    cursor.RenameTable("Laeufer");
    EXPECT_EQ(RecordCount("Laeufer"), 1);
    // The cursor still carries the name Teiln, which no longer exists after the rename.
    EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteTable(); }), KARTEI_OSENOENT);
    FDatabase.NewCursor("Laeufer").DeleteTable();
    EXPECT_EQ(FDatabase.Database().ListTableNames(), std::vector<std::string>{"Klub"});
}

TEST_F(Tables, BlobSpaceCountsWholeBlocks) {
    TKarteiCursor& cursor = Exclusive("Teiln");
    CreateTable(cursor, Teiln().Definition, false, true);
    const int room = cursor.BlobBlockBufferSize();
    // room is the part of a block left for data, so the memos need 0, 1, 1 and 2 blocks, together
    // 4 blocks of 512 bytes.
    for (const int size : {0, 1, room, room + 1}) Append(cursor, size);
    EXPECT_EQ(GetBlobSpaceUsed(cursor), 4 * 512);
}

} // namespace
} // namespace kartei
