// Copies tables, and rewrites them in the order of an index.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <vector>

namespace kartei {
namespace {

// OpenBlob returns the memo's length for the buffer. FreeBlob ends the use of the memo, so a walk
// over many records doesn't gather open ones.
std::string ReadMemo(TKarteiCursor& cursor, TestRecord& record, int fieldNum = 3) {
    std::string memo(cursor.OpenBlob(fieldNum, record, bmRead), 0);
    cursor.GetBlob(fieldNum, record, 0, memo.data(), static_cast<int>(memo.size()));
    cursor.FreeBlob(fieldNum, record);
    return memo;
}

// The contents of a record follow from its number: Fill writes Name(nr) and Memo(nr), and Numbers
// computes both again for what it reads. A test that compares lists of numbers therefore checks
// the contents too.
class CopyTest : public testing::Test {
protected:
    // Adds records 1 to count, and deletes every fifth of them. The names are in reverse order of
    // the numbers.
    TKarteiCursor& Fill(const TestTable& table, int count) {
        FDatabase.Create("Teiln", table);
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        for (int nr = 1; nr <= count; nr++) {
            TestRecord record(cursor);
            record.Set("Nr", nr).Set("Name", Name(nr));
            const std::string memo = Memo(nr);
            cursor.OpenBlob(3, record, bmReadWrite);
            cursor.PutBlob(3, record, 0, memo.data(), static_cast<int>(memo.size()));
            cursor.AppendRecord(record);
            cursor.ReleaseBlobHandles(record, fnCursor);
            // After appending, the cursor stands on the new record. It is read again, so that the
            // deletion works on the record as stored.
            if (nr % 5 == 0) {
                cursor.GetCurrentRecord(record);
                cursor.DeleteRecord(record);
            }
        }
        return cursor;
    }
    static TestTable Teiln() {
        return TestTable()
            .Field("Nr", dtInteger, 0, subAutoInc)
            .Field("Name", dtString, 20)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Index("Name", {"Name"}, {.CaseInsensitive = true})
            .Index("Nr", {"Nr"}, {.Unique = true, .Descending = true});
    }
    // 1 gives N999 and 300 gives N700. The reverse order holds up to 900, as long as the names
    // have three digits.
    static std::string Name(int nr) { return "N" + std::to_string(1000 - nr); }
    // The lengths jump from record to record: 1 gives 37 times b, and 41 gives 17 times p.
    static std::string Memo(int nr) { return std::string(nr * 37 % 1500, char('a' + nr % 26)); }

    // Walks what the cursor shows at present, with its index, range and filter.
    std::vector<int> Numbers(TKarteiCursor& cursor) {
        std::vector<int> numbers;
        TestRecord record(cursor);
        cursor.SetToBegin();
        while (cursor.GetNextRecord(record) == 0) {
            const int nr = static_cast<int>(record.Number("Nr"));
            EXPECT_EQ(record.Text("Name"), Name(nr));
            EXPECT_EQ(ReadMemo(cursor, record), Memo(nr));
            numbers.push_back(nr);
        }
        return numbers;
    }
    static std::vector<int> Expected(int count) {
        std::vector<int> numbers;
        for (int nr = 1; nr <= count; nr++)
            if (nr % 5 != 0) numbers.push_back(nr);
        return numbers;
    }
    static void CheckIndexes(TKarteiCursor& cursor) {
        for (int pos = 0; pos <= cursor.IndexCount(); pos++)
            EXPECT_TRUE(VerifyIndex(Working(cursor), pos, cursor.TotalRecordCount())) << pos;
    }

    TestDatabase FDatabase;
};

TEST_F(CopyTest, CopyHasAllOfTheTable) {
    TKarteiCursor& source = Fill(Teiln(), 300);
    // By name the highest numbers come first. 300 is deleted, so the first record is 299 and the
    // next one 298.
    source.SetIndexName("Name");
    source.SetToBegin();
    TestRecord first(source);
    ASSERT_EQ(source.GetNextRecord(first), 0);
    CopyTable(source, "", "Kopie", true, true);
    EXPECT_EQ(source.GetNextRecord(first), 0);
    EXPECT_EQ(first.Number("Nr"), 298); // the cursor's position hasn't changed

    TKarteiCursor& copy = FDatabase.Open("Kopie");
    EXPECT_EQ(Numbers(copy), Expected(300));
    EXPECT_EQ(copy.IndexCount(), 2);
    // 60 of the 300 records are deleted and take no space in the copy. The last number and the
    // last ID stay 300 although that record is gone, so new records go on behind it.
    EXPECT_EQ(copy.PhysicalRecordsUsed(), 240);
    EXPECT_EQ(copy.LastAutoIncID(), 300);
    EXPECT_EQ(copy.Data().GetLastRecordID(), 300);
    CheckIndexes(copy);
    // The copy must have the same record IDs and hashes.
    source.SetIndexName("");
    source.SetToBegin();
    copy.SetToBegin();
    TestRecord a(source), b(copy);
    while (source.GetNextRecord(a) == 0) {
        ASSERT_EQ(copy.GetNextRecord(b), 0);
        const auto headerA = TKarteiCursor::RecordHeader(a),
                   headerB = TKarteiCursor::RecordHeader(b);
        ASSERT_EQ(int(headerA.ID), int(headerB.ID));
        ASSERT_EQ(TMD5Digest(headerA.Hash), TMD5Digest(headerB.Hash));
    }
}

TEST_F(CopyTest, CopyTakesWhatTheCursorShows) {
    TKarteiCursor& source = Fill(Teiln(), 50);
    source.SetIndexName("Nr");
    TestRecord begin(source), end(source);
    // The index is descending, so the range begins at the higher number. Of the even numbers from
    // 10 to 30, Fill has deleted 10, 20 and 30.
    begin.Set("Nr", 30);
    end.Set("Nr", 10);
    source.SetRange(false, begin, 1, end, 1);
    source.ActivateFilter(
        source.AddFilter([](TKarteiCursor& cursor, const std::uint8_t* record,
                            int) { return int(TestRecord(cursor, record).Number("Nr")) % 2 == 0; },
                         false));
    CopyTable(source, "", "Kopie", true, true);
    TKarteiCursor& copy = FDatabase.Open("Kopie");
    // The primary index sorts by record ID, so the numbers ascend here although the source showed
    // them descending.
    EXPECT_EQ(Numbers(copy), (std::vector<int>{12, 14, 16, 18, 22, 24, 26, 28}));
    CheckIndexes(copy);
    // The file contains the records in the order of the copied index.
    copy.SetIndexPos(NaturalOrderPos);
    EXPECT_EQ(Numbers(copy), (std::vector<int>{28, 26, 24, 22, 18, 16, 14, 12}));
    // The next copy goes to the same name, and an open table couldn't be replaced.
    copy.CloseCursor();

    // With both flags false no records are copied, but the last automatic number is.
    CopyTable(source, "", "Kopie", false, false); // replaces the first copy
    EXPECT_EQ(FDatabase.Open("Kopie").TotalRecordCount(), 0);
    EXPECT_EQ(FDatabase.NewCursor("Kopie").LastAutoIncID(), 50);
}

TEST_F(CopyTest, EncryptedTableStaysSo) {
    TestTable table = Teiln();
    table.Definition.Encrypted = true;
    table.Definition.Password = "geheim";
    CopyTable(Fill(table, 20), FDatabase.File(""), "Kopie", true, true);
    // Opening must fail without the password, which shows that the copy is encrypted too.
    FDatabase.Session().DeleteAllPasswords();
    EXPECT_EQ(EngineErrorOf([&] { FDatabase.Open("Kopie"); }), KARTEI_NOTSUFFTABLERIGHTS);
    FDatabase.Session().AddPassword("geheim");
    EXPECT_EQ(Numbers(FDatabase.Open("Kopie")), Expected(20));
}

TEST_F(CopyTest, CopyGoesToMemoryAndBack) {
    TKarteiCursor& source = Fill(Teiln(), 20);
    CopyTable(source, "Memory", "Teiln", true, true);
    TKarteiDatabaseManager& memory = FDatabase.Session().OpenDatabase("Memory", "", false, false);
    TKarteiCursor& copy = memory.AddCursor(std::make_unique<TKarteiCursor>(memory));
    copy.SetTableName("Teiln");
    copy.OpenCursor();
    EXPECT_EQ(Numbers(copy), Expected(20));
    copy.CloseCursor();
    copy.Exclusive = true;
    // Optimizing needs an exclusive cursor and returns the number of records, here 20 less the 4
    // deleted.
    EXPECT_EQ(OptimizeTable(copy, "Name", true), 16);
    TKarteiTableDefinition longer = Teiln().Definition;
    longer.Fields[1].Length = 30;
    longer.LastAutoIncID = -1;
    AlterTable(copy, longer, false);
    // Neither optimizing nor altering may leave a temporary table behind.
    EXPECT_EQ(memory.ListTableNames(), std::vector<std::string>{"Teiln"});
    copy.OpenCursor();
    CopyTable(copy, FDatabase.File(""), "Zurueck", true, true);
    EXPECT_EQ(Numbers(FDatabase.Open("Zurueck")), Expected(20));
}

// Tables from other programs may have settings of a full-text index on a page of their own.
TEST_F(CopyTest, SettingsOfTheTextIndexStay) {
    TKarteiCursor& cursor = Fill(Teiln(), 10);
    cursor.CloseCursor();
    cursor.Exclusive = true;
    cursor.OpenCursor();
    {
        // Holds the page within this block, so it is released before the table is copied.
        const TKarteiHeld<TKarteiPage> page(
            cursor.Index().GetPage(nullptr, TextIndexPos, cursor.Index().GetNextFreePageNumber()));
        page->SetPageType(ptTextSettings);
        page->AllocateBuffer();
        // The number of words, the length of the word, then its letters with d in the lowest byte.
        const std::int32_t settings[] = {1, 3, 'd' | 'e' << 8 | 'r' << 16}; // one stop word
        std::memcpy(page->Buffer(), settings, sizeof settings);
        // The word ends at 4 + 4 + 3 = 11. There follows the length of a character set, and 4 + 32
        // bytes later, at 47, that of a second one. Offset 11 is also the last of the 12 bytes
        // copied before, so these values have to be stored after them.
        for (const int setAt : {11, 47}) StoreValue<std::int32_t>(page->Buffer() + setAt, 32);
        cursor.Index().SetDataRootPageNumber(TextIndexPos, page->Number());
    }
    // Page number 0 means that there are no settings. Otherwise the letters start behind the two
    // numbers, at 8.
    const auto stopWord = [&](TKarteiCursor& table) {
        const int number = table.Index().GetDataRootPageNumber(TextIndexPos);
        if (number == 0) return std::string();
        const TKarteiHeld<TKarteiPage> page(table.Index().GetPage(nullptr, TextIndexPos, number));
        return std::string(reinterpret_cast<const char*>(page->Buffer()) + 8, 3);
    };
    CopyTable(cursor, "", "Kopie", true, true);
    EXPECT_EQ(stopWord(FDatabase.Open("Kopie")), "der");
    cursor.CloseCursor();
    OptimizeTable(cursor, "", true);
    TKarteiTableDefinition longer = Teiln().Definition;
    longer.Fields[1].Length = 30;
    AlterTable(cursor, longer, true);
    cursor.OpenCursor();
    EXPECT_EQ(stopWord(cursor), "der");
    cursor.EmptyTable();
    EXPECT_EQ(stopWord(cursor), "der");
}

TEST_F(CopyTest, RefusedCopyLeavesEverythingAsItWas) {
    TKarteiCursor& source = Fill(Teiln(), 20);
    EXPECT_EQ(EngineErrorOf([&] { CopyTable(source, "", "Teiln", true, true); }), KARTEI_OSEACCES);
    CopyTable(source, "", "Kopie", true, true);
    // Holds the target open, so that it can't be replaced.
    TKarteiCursor& copy = FDatabase.Open("Kopie", 1);
    EXPECT_EQ(EngineErrorOf([&] { CopyTable(source, "", "Kopie", false, false); }),
              KARTEI_OSEACCES);
    EXPECT_EQ(Numbers(copy), Expected(20));
    EXPECT_EQ(Numbers(source), Expected(20));
    // Nothing half finished may be left beside the two tables.
    EXPECT_EQ(FDatabase.Database().ListTableNames().size(), 2u);
}

TEST_F(CopyTest, OptimizedTableLiesInIndexOrder) {
    for (const bool inDatabase : {true, false}) {
        // Covers both settings for temporary tables. The last argument of OptimizeTable changes
        // along with it; when true, no backup Teiln.dbk is kept.
        FDatabase.Engine.TempTablesInDatabase = inDatabase;
        Fill(Teiln(), 100).CloseCursor();
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        std::vector<int> percents;
        cursor.OnProgress = [&](int percent) { percents.push_back(percent); };
        EXPECT_EQ(EngineErrorOf([&] { OptimizeTable(cursor, "Name", false); }),
                  KARTEI_NEEDEXCLACCESS);
        cursor.Exclusive = true;
        EXPECT_EQ(OptimizeTable(cursor, "Name", !inDatabase), 80);
        EXPECT_FALSE(cursor.IsOpen());
        EXPECT_EQ(percents.size(), 20u);
        EXPECT_EQ(percents.back(), 100);
        EXPECT_EQ(std::filesystem::exists(FDatabase.File("Teiln.dbk")), inDatabase);
        // The backup would otherwise still be there in the second round, which expects none.
        std::filesystem::remove(FDatabase.File("Teiln.dbk"));

        cursor.OpenCursor();
        EXPECT_EQ(Numbers(cursor), Expected(100)); // in the order of their former IDs
        cursor.SetIndexPos(NaturalOrderPos);
        // By Name the highest number comes first, so the file now holds the records backwards.
        std::vector<int> backward = Expected(100);
        std::reverse(backward.begin(), backward.end());
        EXPECT_EQ(Numbers(cursor), backward);
        EXPECT_EQ(cursor.LastAutoIncID(), 100);
        EXPECT_EQ(cursor.Data().GetLastRecordID(), 100);
        CheckIndexes(cursor);
        cursor.CloseCursor();
        EXPECT_EQ(FDatabase.Database().ListTableNames(), std::vector<std::string>{"Teiln"});
    }
}

} // namespace
} // namespace kartei
