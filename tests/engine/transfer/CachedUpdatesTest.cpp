/*
 * Edits a private copy of a table and applies the changes to the real one. FTable is the cursor
 * whose updates are cached, the copy receives the edits, and FOther sees the table as other users
 * do. Tests compare the text from Read before and after applying. The second test changes the same
 * records through FOther in the meantime, so that each kind of change meets a conflict and the
 * handler has to decide.
 */
#include "engine/transfer/CachedUpdates.h"
#include "Transfer.h"
#include "base/Abort.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/filter/CursorConditions.h"

namespace kartei {
namespace {

// The table has records 2 to 5 at positions 2 to 5. In the copy, they have other positions.
class CachedUpdates : public Transfer {
protected:
    CachedUpdates() {
        Import(FTable, "1,a\r\n2,b\r\n3,c\r\n4,d\r\n5,e");
        Delete(FTable, 1);
    }
    // Finds a record by its key and not by its position, as positions differ between table and
    // copy. The refresh makes changes made through other cursors visible first.
    static TestRecord Goto(TKarteiCursor& cursor, int nr) {
        TestRecord record(cursor);
        cursor.Refresh();
        EXPECT_TRUE(cursor.Find(false, TestRecord(cursor).Set("Nr", nr), 1, false, 0, record));
        return record;
    }
    static void Delete(TKarteiCursor& cursor, int nr) { cursor.DeleteRecord(Goto(cursor, nr)); }
    // Changes the name and the memo.
    static void Change(TKarteiCursor& cursor, int nr, const std::string& name) {
        // The order matters: the blob is opened for this record buffer, written, and stored with
        // the record by ModifyRecord. Only then are the handles released.
        TestRecord record = Goto(cursor, nr);
        cursor.OpenBlob(3, record.Set("Name", name), bmReadWrite);
        cursor.PutBlob(3, record, 0, name.data(), static_cast<int>(name.size()));
        cursor.ModifyRecord(record);
        cursor.ReleaseBlobHandles(record, fnCursor);
    }
    // Returns number, name and memo of each record, such as "2b 3neu/neu ".
    static std::string Read(TKarteiCursor& cursor) {
        cursor.Refresh();
        cursor.SetToBegin();
        std::string text;
        for (TestRecord record(cursor); cursor.GetNextRecord(record) == 0;) {
            const TKarteiBytes memo = ReadBlobContent(cursor, cursor.GetFieldDefinition(3), record);
            text += std::to_string(int(record.Number("Nr"))) + record.Text("Name") +
                    (memo.empty() ? "" : "/") + std::string(memo.begin(), memo.end()) + " ";
        }
        return text;
    }

    TKarteiCursor& FTable = Make("Teiln", TestTable()
                                              .Field("Nr", dtInteger)
                                              .Field("Name", dtString, 10)
                                              .Field("Notiz", dtBlob, 0, subMemo)
                                              .Primary({"Nr"})
                                              .Index("Name", {"Name"}));
    TKarteiCursor& FOther = FDatabase.Open("Teiln", 1);
};

TEST_F(CachedUpdates, ChangesStayPrivateUntilTheyAreApplied) {
    Change(FTable, 5, "alt");
    TKarteiCursor& copy = GetCachedUpdatesCursor(FTable);
    Delete(copy, 2);
    Change(copy, 3, "x");
    // The second change of the same record must still be applied against the original record 3,
    // not against the intermediate "x".
    Change(copy, 3, "neu");
    Change(copy, 5, "anders");
    Import(copy, "6,f\r\n7,g");
    Change(copy, 6, "auch");
    // Record 7 was added in the copy alone, so adding and deleting it cancel out and nothing of it
    // reaches the table.
    Delete(copy, 7);
    const std::string changed = "3neu/neu 4d 5anders/anders 6auch/auch ";
    // A second call returns the same copy with its changes, not a fresh one.
    EXPECT_EQ(Read(GetCachedUpdatesCursor(FTable)), changed);
    EXPECT_EQ(Read(FOther), "2b 3c 4d 5alt/alt ");

    // The filter hides record 3, yet its change must arrive. Afterwards FTable counts records 4, 5
    // and 6.
    FTable.ActivateFilter(AddFilter(FTable, "Nr > 3"));
    ApplyCachedUpdatesToCursor(copy, FTable);
    EXPECT_EQ(Read(FOther), changed);
    EXPECT_EQ(FTable.RecordCount(), 3);
    // The three memos "neu", "anders" and "auch" use one block each, so no block of "alt" or of an
    // intermediate memo is left over.
    EXPECT_EQ(Working(FTable).PhysicalBlocksUsed(), 3);

    // Fills the copy again, now through the filter. Record 3 is absent from it, but applying must
    // not take that for a deletion.
    PopulateCachedUpdates(FTable);
    EXPECT_EQ(Read(copy), "4d 5anders/anders 6auch/auch ");
    ApplyCachedUpdatesToCursor(copy, FTable);
    EXPECT_EQ(Read(FOther), changed);
    FTable.CloseCursor();
    FOther.CloseCursor();
    EXPECT_THAT(FDatabase.Engine.Files.GetFileNames("*.dat", true, false, true),
                testing::IsEmpty());
    FTable.Exclusive = true;
    EXPECT_TRUE(RepairTable(FTable, true));
}

TEST_F(CachedUpdates, EachConflictIsAskedAbout) {
    TKarteiCursor& copy = GetCachedUpdatesCursor(FTable);
    Change(copy, 2, "mein");
    Delete(copy, 3);
    Change(copy, 4, "weg");
    Change(copy, 5, "frei");
    Import(copy, "9,i");
    Change(FOther, 2, "sein");
    Change(FOther, 3, "sein");
    Delete(FOther, 4);
    // The position of record 4 is in use again, so checking only whether the position is occupied
    // would overwrite an unrelated record.
    Import(FOther, "9,schon"); // at the position of record 4

    // Without a handler the first conflict is thrown as an error. Neither this attempt nor the
    // aborted one may lose the cached changes, since the third attempt still meets all conflicts.
    EXPECT_EQ(EngineErrorOf([&] { ApplyCachedUpdatesToCursor(copy, FTable); }),
              KARTEI_KEYORRECDELETED);
    FTable.OnCacheError = [](auto&&...) { return crAbort; };
    EXPECT_THROW(ApplyCachedUpdatesToCursor(copy, FTable), EAbort);

    std::vector<std::string> asked;
    FTable.OnCacheError = [&](int number, std::uint8_t* record, std::uint8_t* oldRecord,
                              const std::exception& error, int operation, bool retrying) {
        // The letters rely on insert, update and delete having the values 0, 1 and 2.
        asked.push_back(std::to_string(number) + " " + "IUD"[operation] + " " +
                        std::to_string(ConvertExceptionToCode(error)) + " " +
                        TestRecord(FTable, oldRecord).Text("Name") + (retrying ? "again" : ""));
        const std::int32_t freeNumber = 10;
        // Key 9 is taken, so the record gets the free number 10 before the retry.
        if (operation == coInsert) FTable.PutField(1, record, &freeNumber);
        // Updates and inserts get one retry, and deletions are skipped. Record 2 is therefore
        // overwritten with "mein", record 3 survives, and record 4, which no longer exists, fails
        // again and is given up.
        return retrying || operation == coDelete ? crContinue : crRetry;
    };
    ApplyCachedUpdatesToCursor(copy, FTable);
    // Record 5 does not appear, because nobody else changed it. For record 4 the old name is empty
    // and not "schon".
    EXPECT_THAT(asked, testing::ElementsAre("2 U 8708 sein", "3 D 8708 sein", "4 U 8708 ",
                                            "4 U 8708 again", "0 I 9729 "));
    EXPECT_EQ(Read(FOther), "2mein/mein 3sein/sein 5frei/frei 9schon 10i ");
    Change(FOther, 2, "offen"); // no lock remains
}

} // namespace
} // namespace kartei
