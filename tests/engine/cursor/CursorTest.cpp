/*
 * Checks what a table cursor does around reading and writing: names, opening and closing,
 * exclusive and read-only use, creating a table, rebuilding its index file, and filters. The
 * fixtures give a test a fresh table, and further sessions, opened by number, play the other
 * users. EngineErrorOf turns an engine error into its code, with 0 for none, so a failed step can
 * be compared like a value. The filter tests start from 60 numbered records and a condition that
 * can count its calls.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <filesystem>

namespace kartei {
namespace {

class Cursor : public testing::Test {
protected:
    void SetUp() override {
        FDatabase.Create(
            "Teiln",
            TestTable().Field("Nr", dtInteger).Field("Name", dtString, 20).Index("Nr", {"Nr"}));
    }
    void Append(TKarteiCursor& cursor, int count) {
        // The numbers start from 1 with each call. The index isn't unique, so a second call may
        // repeat them.
        for (int nr = 1; nr <= count; nr++) cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr));
    }

    TestDatabase FDatabase;
};

TEST_F(Cursor, TableNameIsTheBareName) {
    TKarteiCursor& cursor = FDatabase.NewCursor("C:/Daten/Teiln.DAT ");
    EXPECT_EQ(cursor.TableName(), "Teiln");
    cursor.SetTableName(std::string(70, 'x'));
    EXPECT_EQ(cursor.TableName(), std::string(60, 'x'));
    cursor.SetTableName("teiln");
    cursor.OpenCursor();
    EXPECT_EQ(EngineErrorOf([&] { cursor.SetTableName("Klub"); }), KARTEI_TABLEOPEN);
    EXPECT_EQ(cursor.ProperTableName(), "teiln");
    // A name set this way takes precedence over the table's own in ProperTableName, again without
    // the extension.
    cursor.SetErrorTableName("Teilnehmer.dat");
    EXPECT_EQ(cursor.ProperTableName(), "Teilnehmer");
}

TEST_F(Cursor, ClosedTableHasTheSamePropertiesAsTheOpenOne) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    Append(cursor, 3);
    // The tuple holds copies, so open keeps the values from before the closing.
    const auto properties = [&] {
        return std::tuple(cursor.LocaleID(), cursor.LastAutoIncID(), cursor.BlobBlockSize(),
                          cursor.IndexPageSize(), cursor.UserMajorVersion(), cursor.VersionNum(),
                          cursor.Description(), cursor.LastUpdated(), cursor.Encrypted());
    };
    const auto open = properties();
    EXPECT_GT(cursor.TableSize(), 0);
    cursor.CloseCursor();
    cursor.CloseCursor();
    EXPECT_EQ(properties(), open);
    EXPECT_EQ(std::get<0>(open), 1031);
    EXPECT_EQ(cursor.TableSize(), 0);
}

TEST_F(Cursor, ExclusiveUseKeepsOthersOut) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
    EXPECT_NE(EngineErrorOf([&] { FDatabase.Open("Teiln", 1); }), 0);
    cursor.CloseCursor();
    TKarteiCursor& other = FDatabase.Open("Teiln", 1);
    TKarteiCursor& second = FDatabase.NewCursor("Teiln");
    // Exclusive counts when the table is opened: session 1 still has it, so the attempt fails and
    // leaves the cursor closed. The same cursor can try again once the other is closed.
    second.Exclusive = true;
    EXPECT_NE(EngineErrorOf([&] { second.OpenCursor(); }), 0);
    EXPECT_FALSE(second.IsOpen());
    other.CloseCursor();
    second.OpenCursor();
    EXPECT_TRUE(second.IsOpen());
}

TEST_F(Cursor, EachFailedCheckThrowsItsOwnError) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    EXPECT_EQ(EngineErrorOf([&] { cursor.CheckExclusive(); }), KARTEI_NEEDEXCLACCESS);
    EXPECT_EQ(EngineErrorOf([&] { cursor.CheckNotOpen(); }), KARTEI_TABLEOPEN);
    cursor.CheckNotReadOnly();
    cursor.ReadOnly = true;
    EXPECT_EQ(EngineErrorOf([&] { cursor.CheckNotReadOnly(); }), KARTEI_OSEACCES);
}

TEST_F(Cursor, FilesMarkedReadOnlyAreReadWithoutLocks) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    Append(cursor, 3);
    cursor.CloseCursor();
    for (const char* file : {"Teiln.dat", "Teiln.idx"})
        std::filesystem::permissions(FDatabase.File(file), std::filesystem::perms::owner_read);
    // Opening notices the marks and sets ReadOnly by itself.
    cursor.OpenCursor();
    EXPECT_TRUE(cursor.ReadOnly && cursor.MarkedReadOnly());
    EXPECT_TRUE(cursor.SetToRecordNumber(3));
    EXPECT_EQ(EngineErrorOf([&] { Append(cursor, 1); }), KARTEI_OSEACCES);
}

TEST_F(Cursor, ClosingEndsAnEdit) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    TKarteiCursor& beside = FDatabase.Open("Teiln"); // keeps the table open
    Append(cursor, 1);
    TestRecord record(cursor);
    // Appending leaves the cursor on the new record, which is the last one, so there is no next.
    ASSERT_EQ(cursor.GetNextRecord(record), KARTEI_EOF);
    ASSERT_TRUE(cursor.SetToRecordNumber(1));
    ASSERT_EQ(cursor.GetCurrentRecord(record), 0);
    ASSERT_EQ(cursor.GetCurrentRecord(record, true), 0);
    // With beside still open, a lock can't vanish just because the table is closed: the cursor has
    // to give up its own edit.
    cursor.CloseCursor();
    ASSERT_TRUE(beside.SetToRecordNumber(1));
    EXPECT_EQ(beside.GetCurrentRecord(record, true), 0);
}

TEST_F(Cursor, NewTableReplacesAnOldOneOnlyWhenAsked) {
    TKarteiTableDefinition definition = TestTable().Field("Nr", dtInteger).Definition;
    // Neither size is a multiple of 8. Both are rounded up to the next one, 4100 to 4104 and 500
    // to 504.
    definition.IndexPageSize = 4100;
    definition.BlobBlockSize = 500;
    TKarteiCursor& cursor = FDatabase.NewCursor("Klub");
    const auto create = [&](bool overwrite, bool leaveOpen) {
        return EngineErrorOf([&] { CreateTable(cursor, definition, overwrite, leaveOpen); });
    };
    EXPECT_EQ(create(false, true), KARTEI_NEEDEXCLACCESS);
    cursor.Exclusive = true;
    ASSERT_EQ(create(false, true), 0);
    EXPECT_EQ(cursor.IndexPageSize(), 4104);
    EXPECT_EQ(cursor.BlobBlockSize(), 504);
    Append(cursor, 2);
    // An open table isn't replaced, even with overwrite. Once closed, it is refused without
    // overwrite because it exists, and it keeps its two records.
    EXPECT_EQ(create(true, true), KARTEI_TABLEOPEN);
    cursor.CloseCursor();

    EXPECT_EQ(create(false, false), KARTEI_TABLEEXISTS);
    cursor.OpenCursor();
    EXPECT_EQ(cursor.RecordCount(), 2);
    cursor.CloseCursor();
    EXPECT_EQ(create(true, false), 0);
    EXPECT_FALSE(cursor.IsOpen());
    cursor.OpenCursor();
    EXPECT_EQ(cursor.RecordCount(), 0);
}

TEST_F(Cursor, LostIndexFileIsBuiltFromTheRecords) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    Append(cursor, 100);
    cursor.SetToRecordNumber(40);
    cursor.DeleteRecord(cursor.CurrentRecordBuffer());
    cursor.CloseCursor();
    // The index now has to come from the data file alone, and the deleted record must not return
    // with it: position 99 is Nr 100, as 40 is missing.
    std::filesystem::remove(FDatabase.File("Teiln.idx"));

    cursor.OpenCursor();
    EXPECT_EQ(cursor.RecordCount(), 99);
    EXPECT_TRUE(cursor.SetToRecordNumber(99));
    EXPECT_EQ(TestRecord(cursor, cursor.CurrentRecordBuffer()).Number("Nr"), 100);
}

TEST_F(Cursor, OthersChangesShowAfterRefresh) {
    TKarteiCursor& here = FDatabase.Open("Teiln");
    TKarteiCursor& there = FDatabase.Open("Teiln", 1);
    Append(there, 2);
    here.Refresh();
    EXPECT_EQ(here.RecordCount(), 2);
    // A second cursor of the same session shares everything but the position.
    TKarteiCursor& beside = FDatabase.Open("Teiln");
    // Adds a second record with Nr 1, the third in the table, and here finds it without Refresh.
    Append(beside, 1);
    EXPECT_TRUE(here.SetToRecordNumber(3));
}

// Filters

class Filters : public Cursor {
protected:
    void SetUp() override {
        Cursor::SetUp();
        FCursor = &FDatabase.Open("Teiln");
        Append(*FCursor, 60);
        FCursor->SetIndexPos(1);
    }
    int Add(int divisor, bool useExisting = false) {
        return FCursor->AddFilter(
            [this, divisor](TKarteiCursor&, const std::uint8_t* record, int) {
                FAsked++;
                // Nr is the first field; its value starts one byte after the record header.
                return LoadValue<std::int32_t>(record + RecordHeaderSize + 1) % divisor == 0;
            },
            useExisting);
    }

    TKarteiCursor* FCursor;
    int FAsked = 0;
};

TEST_F(Filters, AreCombinedAndCanBeDroppedOneByOne) {
    const int two = Add(2);
    // AddFilter just registers a filter, so the count stays at 60. With useExisting, activating it
    // checks the records that passed before instead of the whole table.
    const int three = Add(3, true);
    EXPECT_EQ(FCursor->RecordCount(), 60);
    FCursor->ActivateFilter(two);
    EXPECT_EQ(FCursor->RecordCount(), 30);
    FAsked = 0;
    FCursor->ActivateFilter(three);
    EXPECT_EQ(FCursor->RecordCount(), 10);
    EXPECT_LT(FAsked, 60); // only the records that pass the first filter, and the current one
    // Filter `three` has only checked the records that passed filter `two`. When `two` is dropped,
    // the other multiples of 3 must appear too.
    FCursor->DropFilter(two);
    EXPECT_EQ(FCursor->RecordCount(), 20);
    // With 0 in place of a filter's number, the call drops what is still there.
    FCursor->DropFilter(0);
    EXPECT_EQ(FCursor->RecordCount(), 60);
    EXPECT_FALSE(FCursor->FiltersInEffect());
}

TEST_F(Filters, AreUpdatedWhenRecordsChange) {
    FCursor->ActivateFilter(Add(2));
    FCursor->AppendRecord(TestRecord(*FCursor).Set("Nr", 61));
    EXPECT_EQ(FCursor->RecordCount(), 30);
    FCursor->AppendRecord(TestRecord(*FCursor).Set("Nr", 62));
    EXPECT_EQ(FCursor->RecordCount(), 31);
    TestRecord record(*FCursor);
    FCursor->SetToBegin();
    ASSERT_EQ(FCursor->GetNextRecord(record), 0);
    ASSERT_EQ(FCursor->GetCurrentRecord(record, true), 0);
    // Record 2 is the first that passes. Changed to 1 it fails the condition, so it leaves the
    // count and the cursor moves on to the next one that passes, 4.
    FCursor->ModifyRecord(record.Set("Nr", 1));
    EXPECT_EQ(FCursor->RecordCount(), 30);
    EXPECT_EQ(TestRecord(*FCursor, FCursor->CurrentRecordBuffer()).Number("Nr"), 4);
}

TEST_F(Filters, HaveALimit) {
    // Fills the cursor up to its limit, so that the 65th filter is refused. The conditions are the
    // same, so 30 records pass however many are active.
    for (int i = 0; i < 64; i++) Add(2);
    EXPECT_EQ(EngineErrorOf([&] { Add(2); }), KARTEI_INTERNALLIMIT);
    EXPECT_EQ(EngineErrorOf([&] { FCursor->FindFilter(65); }), KARTEI_NOSUCHFILTER);
    FCursor->ActivateFilter(0);
    EXPECT_EQ(FCursor->RecordCount(), 30);
}

TEST_F(Filters, ThatThrowLeaveNoLockOnTheTable) {
    const int filter = FCursor->AddFilter(
        [](TKarteiCursor&, const std::uint8_t*, int) -> bool { throw EError("Bedingung"); }, false);
    EXPECT_THROW(FCursor->ActivateFilter(filter), EError);
    EXPECT_EQ(FCursor->RecordCount(), 60);
    // A lock left behind by the exception would hold up the append of the other session; without
    // retries it fails at once.
    FDatabase.Session(1).LockRetries = 0;
    TKarteiCursor& other = FDatabase.Open("Teiln", 1);
    other.AppendRecord(TestRecord(other).Set("Nr", 61));
}

} // namespace
} // namespace kartei
