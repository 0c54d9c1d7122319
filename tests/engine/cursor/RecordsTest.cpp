/*
 * Checks what writing through a cursor does to a table: default values and automatic numbers,
 * limits of fields, and records that are added, changed or deleted together with their index keys,
 * memos, locks and triggers. Most tests share a table with a unique number, a name and a memo, and
 * compare the outcome with CheckTable, which reads it in two sessions and verifies the indexes.
 * Some damage files or indexes on purpose, or let a trigger fail, to see what an interrupted write
 * leaves behind. Writes apply to the current record, so a test first goes to it and mostly locks
 * it.
 */
#include "base/Abort.h"
#include "engine/maintenance/IndexCheck.h"
#include "engine/support/DateTime.h"
#include "engine/support/Decimals.h"
#include "support/engine/CursorTable.h"
#include "support/engine/Damage.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <array>

namespace kartei {
namespace {

// Returns the numbers of all records in the order of an index.
std::vector<int> Numbers(TKarteiCursor& cursor, std::string_view indexName = "") {
    // The index stays selected and the cursor ends behind the last record, so callers have to
    // position it again before they write.
    cursor.SetIndexName(indexName);
    cursor.SetToBegin();
    std::vector<int> numbers;
    TestRecord record(cursor);
    while (cursor.GetNextRecord(record) == 0)
        numbers.push_back(static_cast<int>(record.Number("Nr")));
    return numbers;
}

void Append(TKarteiCursor& cursor, int nr, std::string_view name) {
    cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", name));
}

// Selects the index Nr and uses the same record for the key and for the result. A failed ASSERT
// leaves just this helper, and the calling test runs on.
void Goto(TKarteiCursor& cursor, int nr, TestRecord& record) {
    cursor.SetIndexName("Nr");
    ASSERT_TRUE(cursor.Find(false, record.Set("Nr", nr), 1, false, 0, record));
}

class Records : public testing::Test {
protected:
    Records() {
        FDatabase.Create("T", TestTable()
                                  .Field("Nr", dtInteger)
                                  .Field("Name", dtString, 20)
                                  .Field("Notiz", dtBlob, 0, subMemo)
                                  .Index("Nr", {"Nr"}, {.Unique = true})
                                  .Index("Name", {"Name"}));
    }

    // Expects the numbers in ascending order, since they are read by the index Nr. Exclusive
    // cursors have to be closed before, or the second session couldn't open the table.
    void CheckTable(const std::vector<int>& numbers) {
        for (const int session : {0, 1}) { // includes what another user reads
            TKarteiCursor& cursor = FDatabase.Open("T", session);
            EXPECT_EQ(Numbers(cursor, "Nr"), numbers);
            EXPECT_EQ(cursor.TotalRecordCount(), static_cast<int>(numbers.size()));
            // The upper bound is included, because the position of an index counts from 1; Name
            // has position 2.
            for (int pos = 0; pos <= cursor.IndexCount(); pos++)
                EXPECT_TRUE(VerifyIndex(Working(cursor), pos, static_cast<int>(numbers.size())))
                    << pos;
            // Closed again so that a test can open the table exclusively afterwards.
            cursor.CloseCursor();
        }
    }

    TestDatabase FDatabase;
};

// New records

TEST(NewRecords, TakeTheirDefaultValues) {
    TestDatabase db;
    TestTable table;
    // The default is given as text for every type, and InitRecord turns it into a value. A dtBcd
    // field gets two decimals.
    const auto field = [&](std::string_view name, int type, const char* text, int length = 0,
                           int subType = subNone) {
        table.Field(name, type, length, subType, type == dtBcd ? 2 : 0).Last().Default =
            std::string_view(text);
    };
    field("Ohne", dtInteger, "");
    field("Text", dtString, "Kurz", 10);
    field("Guid", dtString, "current_guid", 38, subGUID);
    field("Ja", dtBoolean, "true");
    field("Klein", dtSmallInt, "-7");
    field("Gross", dtLargeInt, "5000000000");
    field("Komma", dtFloat, "2.5");
    field("Geld", dtBcd, "12.34");
    field("Tag", dtDate, "2024-02-29");
    field("Heute", dtDate, "Current_Date");
    field("Zeit", dtTime, "10:30");
    field("Uhr", dtTimestamp, "CURRENT_TIME");
    db.Create("T", table);
    TKarteiCursor& cursor = db.Open("T");
    TestRecord record(cursor);
    cursor.InitRecord(record);

    EXPECT_TRUE(record.IsNull("Ohne"));
    EXPECT_EQ(record.Text("Text"), "Kurz");
    // The value differs with each run, so just the length can be checked.
    EXPECT_EQ(record.Text("Guid").size(), 38u);
    EXPECT_EQ(record.Number("Ja"), 1);
    EXPECT_EQ(record.Number("Klein"), -7);
    EXPECT_EQ(record.Number("Gross"), 5e9);
    EXPECT_EQ(record.Number("Komma"), 2.5);
    // Counted in days from 30 December 1899: 1 January 2024 is 45292, and 29 February comes 59
    // days later.
    EXPECT_EQ(DayNumberToDateTime(static_cast<int>(record.Number("Tag"))), 45351);
    EXPECT_EQ(record.Number("Heute"), DateTimeToDayNumber(Now()));
    // Times are milliseconds since midnight, so 10:30 is 37800000.
    EXPECT_EQ(record.Number("Zeit"), 10.5 * 3600000);
    EXPECT_LT(TimestampToDateTime(record.Number("Uhr")), 1); // a time without a date
    TKarteiBcd geld;
    // Fields are numbered from 1; Geld is the eighth.
    EXPECT_TRUE(cursor.GetField(8, record, &geld));
    // Currency values carry four decimals, so 12.34 becomes 123400.
    EXPECT_EQ(BcdToCurrency(geld), 123400);
}

TEST(NewRecords, CountOnFromTheHighestNumber) {
    TestDatabase db;
    // Nr has no unique index here, so the number 1 can be given twice in this test.
    db.Create("T", TestTable().Field("Nr", dtInteger, 0, subAutoInc).Field("Name", dtString, 9));
    TKarteiCursor& cursor = db.Open("T");
    const auto add = [&](int nr) {
        TestRecord record(cursor);
        // Zero means that the field stays Null and the counter supplies the number.
        if (nr) record.Set("Nr", nr);
        cursor.AppendRecord(record);
        cursor.GetCurrentRecord(record);
        return static_cast<int>(record.Number("Nr"));
    };
    EXPECT_EQ(add(0), 1);
    // A number set by hand raises the counter if it is higher. The 7 does so, the 3 doesn't lower
    // it again, and the next automatic number is 8.
    EXPECT_EQ(add(7), 7);
    EXPECT_EQ(add(3), 3);
    EXPECT_EQ(add(0), 8);
    EXPECT_EQ(db.Session().SessionLastAutoInc, 8);
    EXPECT_EQ(add(INT32_MAX), INT32_MAX);
    EXPECT_EQ(add(0), 1); // after the highest number, the counter starts again
    EXPECT_EQ(add(0), 2);
}

TEST(ChangedRecords, RaiseTheNextAutomaticNumber) {
    TestDatabase db;
    db.Create("T", TestTable().Field("Nr", dtInteger, 0, subAutoInc).Field("Name", dtString, 9));
    TKarteiCursor& cursor = db.Open("T");
    TestRecord record(cursor);
    const auto change = [&](const char* field, double number) {
        // Locks the current record, which is the one added last.
        cursor.GetCurrentRecord(record, true);
        cursor.ModifyRecord(record.Set(field, number));
    };
    const auto add = [&] {
        cursor.AppendRecord(TestRecord(cursor));
        cursor.GetCurrentRecord(record);
        return static_cast<int>(record.Number("Nr"));
    };
    EXPECT_EQ(add(), 1);
    // Changing a number counts like adding it: 1 becomes 5 and the next record gets 6. When 6
    // becomes 2, the counter keeps its value and gives 7.
    change("Nr", 5);
    EXPECT_EQ(add(), 6);
    change("Nr", 2);
    EXPECT_EQ(add(), 7);
    change("Nr", INT32_MAX);
    EXPECT_EQ(add(), 1); // after the highest number, the counter starts again
}

// Checks

struct TLimitCase {
    // More than a label: the text "required" makes the test define the field as required.
    const char* What;
    int DataType;
    const char* Minimum;
    const char* Maximum;
    // Used for fields that aren't strings, unless Text is "-".
    double Value;
    const char* Text; // for a string field; "-" for Null
    // The expected error code, or 0 if the record is to be written.
    int Error;
};

class Limits : public testing::TestWithParam<TLimitCase> {};

TEST_P(Limits, AreEnforcedWhenWriting) {
    const TLimitCase& c = GetParam();
    TestDatabase db;
    TestTable table;
    table.Field("Wert", c.DataType, c.DataType == dtString ? 20 : 0);
    table.Last().Minimum = std::string_view(c.Minimum);
    table.Last().Maximum = std::string_view(c.Maximum);
    table.Last().Required = std::string_view(c.What) == "required";
    db.Create("T", table);
    TKarteiCursor& cursor = db.Open("T");
    TestRecord record(cursor);
    if (std::string_view(c.Text) == "-")
        record.SetNull("Wert");
    else if (c.DataType == dtString)
        record.Set("Wert", c.Text);
    else
        record.Set("Wert", c.Value);
    // Without an exception the expected code has to be 0, so a limit that isn't enforced fails the
    // test as well.
    try {
        cursor.AppendRecord(record);
        EXPECT_EQ(c.Error, 0);
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, c.Error);
        EXPECT_EQ(e.Names.FieldName, "Wert");
    }
    // The comparison gives 1 for an accepted record and 0 for a refused one, which must not be in
    // the table.
    EXPECT_EQ(cursor.RecordCount(), c.Error == 0);
}

// In the case "unsigned", 50000 - 65536 is -15536, the signed number with the same 16 bits as
// 50000. Compared as signed it would pass below 40000. In the case "time", 35999999 is one
// millisecond before 10:00. For booleans True sorts before False, so a minimum of False refuses
// True.
INSTANTIATE_TEST_SUITE_P(
    , Limits,
    testing::Values(
        TLimitCase{"required", dtInteger, "", "", 0, "-", KARTEI_REQDERR},
        TLimitCase{"required", dtString, "", "", 0, "", KARTEI_REQDERR},
        TLimitCase{"Null has no limits", dtInteger, "1", "9", 0, "-", 0},
        TLimitCase{"Null text is the empty one", dtString, "a", "", 0, "-", KARTEI_MINVALERR},
        TLimitCase{"lowest", dtInteger, "1", "9", 1, "", 0},
        TLimitCase{"below", dtInteger, "1", "9", 0, "", KARTEI_MINVALERR},
        TLimitCase{"above", dtSmallInt, "-5", "9", 10, "", KARTEI_MAXVALERR},
        TLimitCase{"unsigned", dtWord, "", "40000", 50000 - 65536, "", KARTEI_MAXVALERR},
        TLimitCase{"large", dtLargeInt, "5000000000", "", 4999999999, "", KARTEI_MINVALERR},
        TLimitCase{"float", dtFloat, "", "2.5", 2.51, "", KARTEI_MAXVALERR},
        TLimitCase{"umlaut", dtString, "", "n", 0, "Müller", 0},
        TLimitCase{"text", dtString, "", "M", 0, "Zoller", KARTEI_MAXVALERR},
        TLimitCase{"time", dtTime, "10:00", "", 35999999, "", KARTEI_MINVALERR},
        TLimitCase{"True may not be below True", dtBoolean, "True", "", 0, "", 0},
        TLimitCase{"True is below False", dtBoolean, "False", "", 1, "", KARTEI_MINVALERR}));

// Writing

TEST_F(Records, AreReadBackInTheOrderOfEachIndex) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    // Numbers fall while the names are in no order, so file, number and name order all differ. By
    // name the order is Ärni, maier, Müller, Muller, Zoller; comparing plain bytes would put maier
    // and Ärni behind Zoller.
    const std::array<const char*, 5> names = {"Zoller", "M\xFCller", "Muller", "maier", "\xC4rni"};
    for (int i = 0; i < 5; i++) Append(cursor, 50 - 10 * i, names[i]);
    EXPECT_EQ(Numbers(cursor), (std::vector{50, 40, 30, 20, 10}));
    EXPECT_EQ(Numbers(cursor, "Nr"), (std::vector{10, 20, 30, 40, 50}));
    EXPECT_EQ(Numbers(cursor, "Name"), (std::vector{10, 20, 40, 30, 50}));

    TestRecord record(cursor);
    Goto(cursor, 20, record);
    ASSERT_EQ(cursor.GetCurrentRecord(record, true), 0);
    // Both keys change at once, so the record moves to the end of both indexes.
    cursor.ModifyRecord(record.Set("Name", "Zwahlen").Set("Nr", 60));
    cursor.GetCurrentRecord(record);
    EXPECT_EQ(record.Number("Nr"), 60); // the cursor moves with its record
    EXPECT_FALSE(cursor.RecordIsLocked());
    EXPECT_EQ(Numbers(cursor, "Name"), (std::vector{10, 40, 30, 50, 60}));

    // Goto also selects the index Nr, and that order decides which record follows the deleted one.
    Goto(cursor, 40, record);
    cursor.DeleteRecord(record);
    cursor.GetCurrentRecord(record);
    EXPECT_EQ(record.Number("Nr"), 50); // the next record
    CheckTable({10, 30, 50, 60});
}

// Query results are written without updating the order after each record.
TEST_F(Records, WritesWithoutRefreshKeepTheIndexesCorrect) {
    TKarteiCursor& cursor = FDatabase.Open("T", 0, true);
    cursor.SetIndexName("Nr");
    for (const int nr : {3, 1, 2})
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr), {.RefreshFilter = false});
    TestRecord record(cursor);
    // ExactFind searches by the selected index, so it has to find its keys although the order
    // hasn't been refreshed since the appends.
    ASSERT_TRUE(cursor.ExactFind(record.Set("Nr", 1), record));
    cursor.ModifyRecord(record.Set("Nr", 7), {.RefreshFilter = false, .SkipKeyChecks = true});
    ASSERT_TRUE(cursor.ExactFind(record.Set("Nr", 2), record));
    cursor.DeleteRecord(record, false);
    // Makes up for the updates left out above, before the records are read in order.
    cursor.ForceRefresh();
    EXPECT_EQ(Numbers(cursor, "Nr"), (std::vector{3, 7}));
    // The cursor is exclusive and would keep CheckTable from opening the table.
    cursor.CloseCursor();
    CheckTable({3, 7});
}

TEST_F(Records, WithoutCurrentRecordNothingIsDeletedOrChanged) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    TestRecord record(cursor);
    // Reading returns the code, while the two writes below raise it. The number is set first to
    // make visible that the buffer is cleared.
    EXPECT_EQ(cursor.GetCurrentRecord(record.Set("Nr", 1), true), KARTEI_NOCURRREC);
    EXPECT_TRUE(record.IsNull("Nr"));
    EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteRecord(record.Set("Nr", 1)); }), KARTEI_NOCURRREC);
    EXPECT_TRUE(record.IsNull("Nr"));
    EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(record); }), KARTEI_NOCURRREC);
    CheckTable({});
}

TEST_F(Records, RefusedWriteChangesNothing) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    for (const int nr : {1, 2, 3}) Append(cursor, nr, "Name");
    // Remembered to show later that the refused append hasn't used up a place in the data file.
    const int free = cursor.Data().GetNextFreeRecordNumber();
    TestRecord record(cursor);
    try {
        Append(cursor, 2, "Neu");
        ADD_FAILURE();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_KEYVIOL);
        EXPECT_EQ(e.Names.IndexName, "Nr");
    }
    Goto(cursor, 3, record);
    cursor.GetCurrentRecord(record, true);
    EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(record.Set("Nr", 1)); }), KARTEI_KEYVIOL);
    EXPECT_TRUE(cursor.RecordIsLocked()); // the user can correct the record
    // The lock from before the refused change still holds, so the corrected record is written
    // without reading it again.
    cursor.ModifyRecord(record.Set("Nr", 4));
    EXPECT_EQ(cursor.Data().GetNextFreeRecordNumber(), free);
    CheckTable({1, 2, 4});
}

// The new record is in the data file, but not in the indexes, and mostly not even in the header.
TEST_F(Records, InsertOfADeadProgramIsFinished) {
    // Tells where the new record was put and which parts of the insert reached the files before
    // the program ended.
    struct TDeadInsert {
        bool InFreeSlot;
        bool BlobIsWritten;
        bool HeaderIsWritten;
    };
    for (const TDeadInsert& c : {TDeadInsert{false, true, false},
                                 {false, false, false},
                                 {true, true, false},
                                 {false, true, true}}) {
        SCOPED_TRACE(testing::Message() << c.InFreeSlot << c.BlobIsWritten << c.HeaderIsWritten);
        TKarteiCursor& dead = FDatabase.Open("T");
        for (const int nr : {1, 2, 3}) Append(dead, nr, "Name");
        TestRecord deleted(dead);
        Goto(dead, 2, deleted);
        if (c.InFreeSlot) dead.DeleteRecord(deleted);
        // Keeps the files as they are before the insert. Parts of them are put back later to
        // imitate a write that stopped halfway.
        const TDamage before(FDatabase, "T");
        TestRecord added(dead);
        dead.OpenBlob(3, added.Set("Nr", 4).Set("Name", "Neu"), bmReadWrite);
        dead.PutBlob(3, added, 0, "Notiz", 5);
        dead.AppendRecord(added);
        // After closing, the files hold the complete insert, from which the parts that were not
        // written are then taken away.
        dead.CloseCursor();
        const std::string data = before.Load(".dat");
        // Joins the old header with the new records, so the record exists but the header doesn't
        // know of it.
        if (!c.HeaderIsWritten)
            before.Store(".dat", before.SoundFiles().at(".dat").substr(0, FileHeaderSize) +
                                     data.substr(FileHeaderSize));
        // The indexes are put back in every case, so opening the table has to add the missing
        // keys.
        before.Store(".idx", before.SoundFiles().at(".idx"));
        if (!c.BlobIsWritten) before.Store(".blb", before.SoundFiles().at(".blb"));

        TKarteiCursor& next = FDatabase.Open("T", 1);
        // With the old header the place of the deleted record 2 may still look free, although
        // record 4 is in it. The next append must not overwrite that record.
        if (c.InFreeSlot) Append(next, 5, "Danach");
        TestRecord record(next);
        Goto(next, 4, record);
        EXPECT_EQ(record.Text("Name"), "Neu");
        // If the memo never reached its file, the finished record has an empty one.
        EXPECT_EQ(next.OpenBlob(3, record, bmRead), c.BlobIsWritten ? 5 : 0);
        next.ReleaseBlobHandles(record, fnCursor);
        next.CloseCursor();
        CheckTable(c.InFreeSlot ? std::vector{1, 3, 4, 5} : std::vector{1, 2, 3, 4});
        TKarteiCursor& alone = FDatabase.NewCursor("T");
        // Set before the table is opened. The repair runs on the closed cursor, and the table is
        // emptied so that the next case can add 1, 2 and 3 again.
        alone.Exclusive = true;
        EXPECT_TRUE(RepairTable(alone, true));
        alone.OpenCursor();
        alone.EmptyTable();
        alone.CloseCursor();
    }
}

// Each write fails at its second key, after the record and the first key have been written.
TEST_F(Records, FailureInTheMiddleIsTakenBack) {
    for (const bool exclusive : {false, true}) {
        TKarteiCursor& cursor = FDatabase.Open("T", 0, exclusive);
        TestRecord record(cursor);
        // Both rounds use the same table, so the second one needs other numbers than 1 to 3.
        const int first = exclusive ? 11 : 1;
        for (int nr = first; nr < first + 3; nr++) Append(cursor, nr, "Name");
        Goto(cursor, first, record);
        // The counters that a write raises or lowers; they have to be the same after all the
        // failed writes.
        const auto headers = [&] {
            TKarteiDataHeader data;
            cursor.Data().GetHeader(data);
            return std::array<int, 3>{data.RecordCount, data.LastRecordID, data.LastAutoIncID};
        };
        const auto before = headers();
        TKarteiKey key;
        const int nameIndex = 2;

        cursor.Keys(nameIndex).GetKeyValues(record, key);
        cursor.Tree(nameIndex).RemoveKey(key); // damages the index: it lacks the record's name
        // A shared cursor writes the damage to the file; the exclusive one goes on with its own
        // buffers.
        if (!exclusive) cursor.FlushBuffers(true, false, true, true, false);
        EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteRecord(record); }), KARTEI_INDEXCORRUPT);
        cursor.GetCurrentRecord(record, true);
        // A copy, because the name in the original is still needed for the key that is put back.
        TestRecord changed = record;
        changed.Set("Nr", first + 50).Set("Name", "Neu");
        EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(changed); }), KARTEI_INDEXCORRUPT);
        // The failed change has left the record locked.
        cursor.CancelRecord();
        // Repairs the index for the next step, with the same key and the number of the current
        // record.
        cursor.Tree(nameIndex).AddKey(key, cursor.PhysicalRecordNumber());

        // The index already has the key that the next record will get.
        TestRecord next(cursor);
        next.Set("Nr", first + 3).Set("Name", "Name");
        TKarteiRecordHeader header;
        // The key in Name contains the ID of the record, as the name alone isn't unique. The next
        // append takes the last ID plus 1, for instance 4 after three records, so the key can be
        // built in advance.
        header.ID = before[1] + 1;
        TKarteiCursor::SetRecordHeader(next, header);
        cursor.Keys(nameIndex).GetKeyValues(next, key);
        // The record number 1 doesn't matter here; it is enough that the key is already taken.
        cursor.Tree(nameIndex).AddKey(key, 1);
        if (!exclusive) cursor.FlushBuffers(true, false, true, true, false);
        EXPECT_EQ(EngineErrorOf([&] { cursor.AppendRecord(next); }), KARTEI_INDEXCORRUPT);
        // Removes the planted key, so that the records and the indexes agree again.
        cursor.Tree(nameIndex).RemoveKey(key);
        if (!exclusive) cursor.FlushBuffers(true, false, true, true, false);

        EXPECT_EQ(headers(), before);
        EXPECT_EQ(static_cast<int>(Numbers(cursor, "Nr").size()), before[0]);
        cursor.CloseCursor();
    }
    CheckTable({1, 2, 3, 11, 12, 13});
}

TEST_F(Records, ReadOnlyCursorWritesNothing) {
    TKarteiCursor& cursor = FDatabase.NewCursor("T");
    // Has to be set before the cursor is opened.
    cursor.ReadOnly = true;
    cursor.OpenCursor();
    EXPECT_EQ(EngineErrorOf([&] { Append(cursor, 1, "Neu"); }), KARTEI_OSEACCES);
    EXPECT_EQ(cursor.RecordCount(), 0);
}

// BLOBs

std::string Memo(TKarteiCursor& cursor, TestRecord& record) {
    // OpenBlob returns the length, which gives the size of the string. Freeing the memo afterwards
    // makes the next call read it from the table again.
    std::string text(cursor.OpenBlob(3, record, bmRead), 0);
    cursor.GetBlob(3, record, 0, text.data(), static_cast<int>(text.size()));
    cursor.FreeBlob(3, record);
    return text;
}

// The memo stays open with its new text until the record is written, so the caller has to write
// the record first and release the handles after that.
void PutMemo(TKarteiCursor& cursor, TestRecord& record, const std::string& text) {
    cursor.OpenBlob(3, record, bmReadWrite);
    // Without this, a shorter text would keep the end of the old one.
    cursor.TruncateBlob(3, record, 0);
    cursor.PutBlob(3, record, 0, text.data(), static_cast<int>(text.size()));
}

TEST_F(Records, MemosStayWithTheirRecords) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    const auto add = [&](int nr, const std::string& text) {
        TestRecord record(cursor);
        record.Set("Nr", nr);
        if (!text.empty()) PutMemo(cursor, record, text);
        cursor.AppendRecord(record);
        cursor.ReleaseBlobHandles(record, fnCursor);
    };
    const auto memoOf = [&](int nr) {
        TestRecord record(cursor);
        Goto(cursor, nr, record);
        return Memo(cursor, record);
    };
    add(1, std::string(2000, 'a'));
    add(2, std::string(3000, 'b'));
    TestRecord record(cursor);
    Goto(cursor, 1, record);
    // Counted with both memos in the file. The 1500 characters written later fit into the blocks
    // freed by the 2000 of record 1, so the number must be the same at the end.
    const int blocks = cursor.PhysicalBlocksUsed();
    cursor.DeleteRecord(record);
    add(3, ""); // gets the position and blocks of record 1, but not its text
    EXPECT_EQ(memoOf(3), "");
    EXPECT_EQ(memoOf(2), std::string(3000, 'b'));
    Goto(cursor, 3, record);
    cursor.GetCurrentRecord(record, true);
    PutMemo(cursor, record, std::string(1500, 'c'));
    cursor.ModifyRecord(record);
    cursor.ReleaseBlobHandles(record, fnCursor);
    EXPECT_EQ(memoOf(3), std::string(1500, 'c'));
    EXPECT_EQ(memoOf(2), std::string(3000, 'b'));
    EXPECT_EQ(cursor.PhysicalBlocksUsed(), blocks);

    Goto(cursor, 2, record);
    TestRecord clone(cursor);
    // The clone needs blocks of its own: if it shared those of record 2, deleting that record
    // would take the text of record 4 with it.
    ASSERT_EQ(cursor.CloneCurrentRecord(clone), 0);
    cursor.AppendRecord(clone.Set("Nr", 4));
    cursor.ReleaseBlobHandles(clone, fnCursor);
    Goto(cursor, 2, record);
    cursor.DeleteRecord(record);
    EXPECT_EQ(memoOf(4), std::string(3000, 'b'));
}

// Triggers and errors

class WithEvents : public Records {
protected:
    WithEvents() {
        TKarteiEngineEvents& events = FDatabase.Engine.Events;
        // Writes the type and the old and new number to the log, as in " 2:5>6" for a change from
        // 5 to 6. The entry is made before the trigger fails, so a failing one is logged too.
        events.OnTrigger = [this](TKarteiTriggerType type, auto&, TKarteiCursor& cursor, int,
                                  void* record, void* oldRecord) {
            const auto nr = [](void* r) {
                return LoadValue<std::int32_t>(static_cast<std::uint8_t*>(r) + RecordHeaderSize +
                                               1);
            };
            FLog += " " + std::to_string(type) + ":" + std::to_string(nr(oldRecord)) + ">" +
                    std::to_string(nr(record));
            if (type == FFailingTrigger) throw EDatabaseError("no");
        };
        events.OnRecordLockTrigger = [this](TKarteiRecordLockType type, auto&, auto&, int) {
            FLog += type == rlLock ? " lock" : " unlock";
        };
        events.OnError = [this](TKarteiErrorType type, auto&, auto&, int, void* record,
                                const std::exception&) {
            FLog += " error" + std::to_string(type);
            // A retry with the same number would fail again, so the handler changes it to 99 in
            // the record that is about to be written.
            if (FResponse == daRetry)
                StoreValue(static_cast<std::uint8_t*>(record) + RecordHeaderSize + 1, 99);
            return FResponse;
        };
    }
    // Empties the log as well, so each check sees just the events since the last one.
    std::string Log() { return std::exchange(FLog, ""); }

    std::string FLog;
    // The type of the trigger that is to fail; -1 matches none.
    int FFailingTrigger = -1;
    TKarteiErrorResponse FResponse = daFail;
};

TEST_F(WithEvents, TriggersAndLocksComeInOrder) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    TestRecord record(cursor);
    cursor.AppendRecord(record.Set("Nr", 5));
    // When adding, the trigger before the write runs without the lock and the one after it while
    // the lock is held.
    EXPECT_EQ(Log(), " 0:0>5 lock 1:0>5 unlock");
    cursor.GetCurrentRecord(record);
    cursor.GetCurrentRecord(record, true);
    cursor.ModifyRecord(record.Set("Nr", 6));
    // When changing, the lock comes from reading the record, so both triggers run inside it.
    EXPECT_EQ(Log(), " lock 2:5>6 3:5>6 unlock");
    cursor.GetCurrentRecord(record);
    cursor.DeleteRecord(record);
    EXPECT_EQ(Log(), " 4:6>6 lock 5:6>0 unlock");
    // Silences the lock events along with the triggers.
    cursor.SuppressTriggers = true;
    Append(cursor, 7, "");
    EXPECT_EQ(Log(), "");
}

TEST_F(WithEvents, HandlerDecidesAboutFailedWrites) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    Append(cursor, 1, "");
    // Throws away the events of the first record.
    Log();
    EXPECT_EQ(EngineErrorOf([&] { Append(cursor, 1, ""); }), KARTEI_KEYVIOL);
    // The lock is released before the handler is asked, so a handler that waits for the user
    // blocks nobody.
    EXPECT_EQ(Log(), " 0:0>1 lock unlock error0");
    FResponse = daAbort;
    EXPECT_THROW(Append(cursor, 1, ""), EAbort);
    FResponse = daRetry;
    Log();
    Append(cursor, 1, "");
    // The retry starts from the beginning, including the trigger before the insert, which now sees
    // the number 99.
    EXPECT_EQ(Log(), " 0:0>1 lock unlock error0 0:0>99 lock 1:0>99 unlock");
    CheckTable({1, 99});
}

TEST_F(WithEvents, FailingTriggerNeverCausesASecondWrite) {
    TKarteiCursor& cursor = FDatabase.Open("T");
    // If the handler were asked about a failed trigger, the retry would add a record with the
    // number 99, and the table checks would find it.
    FResponse = daRetry;
    FFailingTrigger = ttBeforeInsert;
    EXPECT_THROW(Append(cursor, 1, ""), EDatabaseError);
    CheckTable({});
    // The record is already written when this trigger fails, so 2 stays in the table although the
    // call raises an error.
    FFailingTrigger = ttAfterInsert;
    EXPECT_THROW(Append(cursor, 2, ""), EDatabaseError);
    FFailingTrigger = -1;
    Append(cursor, 3, "");
    Append(cursor, 4, "");
    // Here too the write stands: record 3 is gone despite the error.
    FFailingTrigger = ttAfterDelete;
    TestRecord record(cursor);
    Goto(cursor, 3, record);
    EXPECT_THROW(cursor.DeleteRecord(record), EDatabaseError);
    CheckTable({2, 4});
}

} // namespace
} // namespace kartei
