/*
 * Builds, deletes and damages indexes on small tables and checks that records and index keys
 * belong together afterwards. Open creates the table in FTable, which Definition then uses to look
 * up field names, so Open has to come first. Numbers reads the table in one order, while
 * CheckIndexes compares every index with the stored records. Position 0 is the primary index,
 * secondary indexes follow from 1, and NaturalOrderPos is the order of the file. Several tests
 * make a build fail and go on with the same table, so a failure must leave it usable.
 */
#include "engine/maintenance/IndexCheck.h"
#include "engine/maintenance/TableSpace.h"
#include "support/engine/CursorTable.h"
#include "support/engine/DiskLimit.h"

#include <gtest/gtest.h>

#include <random>

namespace kartei {
namespace {

class Indexes : public testing::Test {
protected:
    // Opens a table with these numbers in this order, and a matching name for each.
    TKarteiCursor& Open(const std::vector<int>& numbers, int indexPageSize = 1024) {
        FTable = TestTable(1031, indexPageSize);
        FTable.Field("Nr", dtInteger).Field("Name", dtString, 40).Field("Notiz", dtBlob);
        // This index takes position 1, so an index added later is found at position 2 until this
        // one is deleted.
        FTable.Index("NrAb", {"Nr"}, {.Descending = true});
        FDatabase.Create("T", FTable);
        // Adding and deleting indexes needs exclusive access, which the last argument asks for. A
        // cursor opened without it gets KARTEI_NEEDEXCLACCESS.
        TKarteiCursor& cursor = FDatabase.Open("T", 0, true);
        for (const int nr : numbers) Add(cursor, nr);
        return cursor;
    }
    static void Add(TKarteiCursor& cursor, int nr) {
        TestRecord record(cursor);
        // The remainder makes names repeat: 1, 98 and 195 all get the same one. An index on Name
        // alone therefore has to store equal values.
        cursor.AppendRecord(record.Set("Nr", nr).Set("Name", "Läufer " + std::to_string(nr % 97)));
    }
    TKarteiIndexDefinition Definition(std::initializer_list<std::string_view> fields,
                                      const TestTable::TKind& kind = {}) const {
        // Works on a copy, so that "Neu" doesn't become part of FTable and each call starts from
        // the same fields.
        TestTable table = FTable;
        return table.Index("Neu", fields, kind).Definition.SecondaryIndexes.back();
    }
    static std::vector<int> Numbers(TKarteiCursor& cursor, int indexPos) {
        std::vector<int> numbers;
        TestRecord record(cursor);
        // The cursor keeps this order afterwards, so a test that depends on another position must
        // set it again.
        cursor.SetIndexPos(indexPos);
        cursor.SetToBegin();
        while (cursor.GetNextRecord(record) == 0) // the natural order includes deleted records
            if (cursor.RecordHeader(record).Status == rsActive)
                numbers.push_back(static_cast<int>(record.Number("Nr")));
        return numbers;
    }
    // Every index must contain all records, each with its own key.
    static void CheckIndexes(TKarteiCursor& shown) {
        TKarteiCursor& cursor = Working(shown);
        int count = 0;
        TKarteiKey key;
        // Goes through the slots of the file and not through an index, so that a record missing
        // from an index is noticed.
        for (int number = 1; number <= cursor.PhysicalRecordsUsed(); number++) {
            const TKarteiHeld<TKarteiRecord> record = cursor.GetTableRecord(number);
            if (record->Status() == rsDeleted) continue;
            count++;
            // IndexCount leaves out the primary index, hence the loop from 0 up to and including
            // IndexCount.
            for (int i = 0; i <= cursor.IndexCount(); i++) {
                cursor.Keys(i).GetKeyValues(record->Buffer(), key);
                ASSERT_TRUE(VerifyKeyEntry(cursor, i, key, number)) << i << ", record " << number;
            }
        }
        EXPECT_EQ(cursor.TotalRecordCount(), count);
        // The lookups above find missing keys. Comparing the number of keys with the records
        // counted also finds keys left over from deleted records.
        for (int i = 0; i <= cursor.IndexCount(); i++)
            EXPECT_TRUE(VerifyIndex(cursor, i, count)) << i;
    }

    TestDatabase FDatabase;
    TestTable FTable;
};

std::vector<int> Shuffled(int count) {
    std::vector<int> numbers(count);
    for (int i = 0; i < count; i++) numbers[i] = i + 1;
    // The fixed seed gives the same order in each run, so a failure can be repeated.
    std::shuffle(numbers.begin(), numbers.end(), std::mt19937(7));
    return numbers;
}

TEST_F(Indexes, NewIndexHasAllRecordsAndIsKeptUpToDate) {
    TKarteiCursor& cursor = Open(Shuffled(1500));
    // This lambda runs at once. OnProgress refers to its local list, so it must be cleared before
    // the list goes out of scope.
    const std::vector<int> percents = [&] {
        std::vector<int> reported;
        cursor.OnProgress = [&](int percent) { reported.push_back(percent); };
        cursor.AddSecondaryIndex(Definition({"Nr"}, {.Unique = true}), false);
        cursor.OnProgress = nullptr;
        return reported;
    }();
    EXPECT_EQ(percents.size(), 20u);
    EXPECT_EQ(percents.back(), 100);
    const std::vector<int> numbers = Numbers(cursor, 2);
    EXPECT_EQ(numbers.size(), 1500u);
    EXPECT_TRUE(std::is_sorted(numbers.begin(), numbers.end()));
    // The index was added as "Neu": upper and lower case make no difference when an index is
    // looked up by name.
    cursor.DeleteIndex("neu");

    for (const int compression : {icNone, icDuplicateByte, icTrailingByte, icFull}) {
        for (const bool noStatistics : {false, true}) {
            cursor.AddSecondaryIndex(Definition({"Name", "Nr"}, {.Compression = compression,
                                                                 .NoKeyStatistics = noStatistics}),
                                     false);
            CheckIndexes(cursor);
            // Nearly full pages must accept further keys, and allow deleting them again.
            for (int nr = 2001; nr <= 2300; nr++) Add(cursor, nr);
            CheckIndexes(cursor);
            // Index 1 is descending, so its first 300 records are just the added ones, from 2300
            // down to 2001. The next round starts with 1500 records again.
            cursor.SetIndexPos(1);
            cursor.SetToBegin();
            for (int i = 0; i < 300; i++) {
                TestRecord record(cursor);
                ASSERT_EQ(cursor.GetNextRecord(record), 0);
                cursor.DeleteRecord(record);
                cursor.SetToBegin();
            }
            CheckIndexes(cursor);
            cursor.DeleteIndex("Neu");
        }
    }
}

// The numbers of the records in the order of the file. 5 and 9 are duplicates.
const std::vector<int> WithDuplicates = {5, 9, 1, 5, 7, 9, 5};

TEST_F(Indexes, DuplicateKeysStopTheBuildUnlessSomebodyAgrees) {
    TKarteiCursor& cursor = Open(WithDuplicates);
    const TKarteiIndexDefinition definition = Definition({"Nr"}, {.Unique = true});
    // The dump contains page numbers as well as keys, so it also shows a changed layout of the old
    // index, not just a lost key.
    const std::string before = DumpIndex(Working(cursor), 1);
    const auto expectUnchanged = [&] {
        EXPECT_EQ(cursor.IndexCount(), 1);
        EXPECT_EQ(cursor.TotalRecordCount(), 7);
        EXPECT_EQ(DumpIndex(Working(cursor), 1), before);
        CheckIndexes(cursor);
    };
    const auto addIndex = [&] {
        return EngineErrorOf([&] { cursor.AddSecondaryIndex(definition, false); });
    };
    EXPECT_EQ(addIndex(), KARTEI_KEYVIOL);
    expectUnchanged();

    int asked = 0;
    cursor.OnDataLost = [&](TDataLossCause cause, const std::string& index, bool& proceed, bool&) {
        EXPECT_EQ(cause, dlKeyViolation);
        EXPECT_EQ(index, "Neu");
        // Agrees twice and refuses the third time. The seven records contain three surplus ones,
        // two with 5 and one with 9, so the build stops at the last of them and the two deletions
        // already agreed to must be undone.
        proceed = ++asked < 3;
    };
    EXPECT_EQ(addIndex(), KARTEI_KEYVIOL);
    EXPECT_EQ(asked, 3);
    expectUnchanged();

    cursor.OnDataLost = [&](TDataLossCause, const std::string&, bool&, bool& stopAsking) {
        asked++;
        // One answer is enough for all three duplicates: asked goes from 3 to 4 and no further.
        stopAsking = true;
    };
    EXPECT_EQ(addIndex(), 0);
    EXPECT_EQ(asked, 4);
    EXPECT_EQ(Numbers(cursor, 2), (std::vector{1, 5, 7, 9}));
    // The first record of each number stays.
    EXPECT_EQ(Numbers(cursor, NaturalOrderPos), (std::vector{5, 9, 1, 7}));
    CheckIndexes(cursor);
}

TEST_F(Indexes, PrimaryIndexDeletesRecordsWithDuplicateKeys) {
    TKarteiCursor& cursor = Open(WithDuplicates);
    // The exception is caught here and not by EngineErrorOf, because the index name in it is
    // checked as well as the code.
    try {
        cursor.AddPrimaryIndex(Definition({"Nr"}), false);
        ADD_FAILURE();
    } catch (const EKarteiEngineError& e) {
        EXPECT_EQ(e.ErrorCode, KARTEI_KEYVIOL);
        EXPECT_EQ(e.Names.IndexName, "Primary");
    }
    EXPECT_TRUE(cursor.AutoPrimaryIndex());
    CheckIndexes(cursor);

    // With true, duplicates are deleted without a handler. Four of the seven records stay, and the
    // index at position 1 must lose the keys of the other three too.
    cursor.AddPrimaryIndex(Definition({"Nr"}), true);
    EXPECT_EQ(Numbers(cursor, 0), (std::vector{1, 5, 7, 9}));
    EXPECT_EQ(Numbers(cursor, 1), (std::vector{9, 7, 5, 1}));
    CheckIndexes(cursor);
    // The permission to delete duplicates doesn't extend to replacing an existing primary index.
    EXPECT_EQ(EngineErrorOf([&] { cursor.AddPrimaryIndex(Definition({"Name"}), true); }),
              KARTEI_PRIMARYKEYREDEFINE);
    EXPECT_EQ(cursor.TotalRecordCount(), 4);

    cursor.DeleteIndex("");
    EXPECT_TRUE(cursor.AutoPrimaryIndex());
    // The records are back in the order in which they were added, but the three deleted duplicates
    // don't return.
    EXPECT_EQ(Numbers(cursor, 0), (std::vector{5, 9, 1, 7}));
    CheckIndexes(cursor);
}

TEST_F(Indexes, FailedWriteLeavesTheTableAsItWas) {
    TKarteiCursor& cursor = Open(Shuffled(1000));
    // Writes the buffers first, so that the file size used for the limit includes the pages of the
    // old index.
    cursor.FlushBuffers(true, false, true, true, false);
    const std::string before = DumpIndex(Working(cursor), 1);
    {
        // The 2000 bytes left are less than two pages of 1024, far too few for 1000 keys, so the
        // build must run out of space. The limit ends with this block.
        const TDiskLimit full(cursor.Index().FileSize() + 2000);
        EXPECT_EQ(EngineErrorOf([&] {
                      cursor.AddSecondaryIndex(Definition({"Name", "Nr"}), false);
                  }),
                  KARTEI_WRITEERR);
        EXPECT_EQ(cursor.IndexCount(), 1);
        EXPECT_EQ(DumpIndex(Working(cursor), 1), before);
        CheckIndexes(cursor);
        cursor.CloseCursor(); // no data are left unwritten
    }
    // A new cursor shows what the failed build left in the file. Without the limit the same
    // definition must succeed.
    TKarteiCursor& again = FDatabase.Open("T", 0, true);
    CheckIndexes(again);
    again.AddSecondaryIndex(Definition({"Name", "Nr"}), false);
    CheckIndexes(again);
}

TEST_F(Indexes, DefinitionsThatDontFitAreRefused) {
    TKarteiCursor& cursor = Open({1, 2});
    // Each call starts from a definition that would fit and spoils one thing, so that the error
    // has a single cause.
    const auto errorOf = [&](auto change) {
        TKarteiIndexDefinition definition = Definition({"Name"});
        change(definition);
        return EngineErrorOf([&] { cursor.AddSecondaryIndex(definition, false); });
    };
    using TIndex = TKarteiIndexDefinition;
    EXPECT_EQ(errorOf([](TIndex& i) { i.IndexName = " "; }), KARTEI_INDEXNAMEREQUIRED);
    EXPECT_EQ(errorOf([](TIndex& i) { i.IndexName = "nrab"; }), KARTEI_INDEXEXISTS);
    // Field numbers start at 1, so 3 is Notiz, a blob, which can't be part of a key.
    EXPECT_EQ(errorOf([](TIndex& i) { i.KeyFields[0] = 3; }), KARTEI_SEARCHCOLREQD);
    EXPECT_EQ(errorOf([](TIndex& i) {
                  for (int n = 0; n < 9; n++) i.KeyFields[n] = 2;
              }),
              KARTEI_INVALIDKEY);
    EXPECT_EQ(EngineErrorOf([&] { cursor.DeleteIndex("Neu"); }), KARTEI_INVALIDINDEXNAME);
    EXPECT_EQ(cursor.IndexCount(), 1);
    CheckIndexes(cursor);
    // The exclusive cursor has to go before the table can be opened for shared use.
    cursor.CloseCursor();

    TKarteiCursor& shared = FDatabase.Open("T");
    EXPECT_EQ(EngineErrorOf([&] { shared.AddSecondaryIndex(Definition({"Nr"}), false); }),
              KARTEI_NEEDEXCLACCESS);
    EXPECT_EQ(EngineErrorOf([&] { shared.DeleteAllIndexes(); }), KARTEI_NEEDEXCLACCESS);
}

TEST_F(Indexes, CanBeAddedToTablesInMemory) {
    TestDatabase memory(true);
    memory.Create("T", TestTable().Field("Nr", dtInteger));
    TKarteiCursor& cursor = memory.Open("T", 0, true);
    for (const int nr : WithDuplicates) cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr));
    // This table is never created. It only turns the field name into an index definition.
    TestTable unique;
    unique.Field("Nr", dtInteger).Index("Nr", {"Nr"}, {.Unique = true});
    const TKarteiIndexDefinition definition = unique.Definition.SecondaryIndexes[0];
    EXPECT_EQ(EngineErrorOf([&] { cursor.AddSecondaryIndex(definition, false); }), KARTEI_KEYVIOL);
    EXPECT_EQ(cursor.IndexCount(), 0);
    cursor.AddSecondaryIndex(definition, true);
    EXPECT_EQ(Numbers(cursor, 1), (std::vector{1, 5, 7, 9}));
    CheckIndexes(cursor);
}

TEST_F(Indexes, DeletedIndexGivesItsPagesBack) {
    TKarteiCursor& cursor = Open(Shuffled(400));
    const TKarteiIndexDefinition definition = Definition({"Name"});
    cursor.AddSecondaryIndex(definition, false);
    // Counted while the index exists. If DeleteIndex kept even one page back, the three rounds
    // below would raise the number.
    const int used = cursor.PhysicalPagesUsed();
    for (int i = 0; i < 3; i++) {
        cursor.DeleteIndex("Neu");
        cursor.AddSecondaryIndex(definition, false);
    }
    EXPECT_EQ(cursor.PhysicalPagesUsed(), used);

    // The current index keeps its definition, but its position changes.
    cursor.SetIndexPos(2);
    cursor.DeleteIndexByPos(1, true, true);
    EXPECT_EQ(cursor.IndexName(), "Neu");
    EXPECT_EQ(cursor.IndexPos(), 1);
    cursor.DeleteAllIndexes();
    EXPECT_EQ(cursor.IndexCount(), 0);
    CheckIndexes(cursor);
}

TEST_F(Indexes, DamagedIndexIsFoundAndCanBeDeleted) {
    TKarteiCursor& cursor = Open(Shuffled(400));
    // Both lambdas fetch their page again on each call, so that no page stays held while
    // VerifyIndex reads the index. In an inner page, GetRecordNumber gives the number of the page
    // below.
    const auto root = [&] { return cursor.Tree(1).GetRootPage(); };
    const auto first = [&] { return cursor.Tree(1).GetPage(root()->GetRecordNumber(1)); };
    // The index is still sound here. Only the expected number of keys is wrong.
    EXPECT_FALSE(VerifyIndex(Working(cursor), 1, 399));
    const int record = first()->GetRecordNumber(1);
    // The table has 400 records, so 401 leads nowhere. Each damage except the last is undone
    // before the next, which leaves one cause for each failed check.
    first()->SetRecordNumber(1, 401);
    EXPECT_FALSE(VerifyIndex(Working(cursor), 1, 400));
    first()->SetRecordNumber(1, record);
    root()->IncLowerKeyCount(1);
    EXPECT_FALSE(VerifyIndex(Working(cursor), 1, 400));
    root()->DecLowerKeyCount(1);
    EXPECT_TRUE(VerifyIndex(Working(cursor), 1, 400));
    // Whoever follows this entry goes round in a circle. Checking, dumping and deleting the index
    // must come to an end all the same.
    root()->SetRecordNumber(2, root()->Number()); // points back to itself
    EXPECT_FALSE(VerifyIndex(Working(cursor), 1, 400));
    EXPECT_NE(DumpIndex(Working(cursor), 1), "");
    cursor.DeleteIndex("NrAb");
    CheckIndexes(cursor);
}

TEST_F(Indexes, DumpAndSizes) {
    TKarteiCursor& cursor = Open({});
    EXPECT_EQ(DumpIndex(Working(cursor), 1), "");
    EXPECT_EQ(GetIndexSpaceStats(cursor, 1).ExternalCount, 0);
    Add(cursor, 5);
    const std::string line = "\r\n", rule = "\r\n" + std::string(30, '=');
    EXPECT_EQ(DumpIndex(Working(cursor), 1), line + line + "Root/External Page # 2" + rule + line +
                                                 "Key Count: 1" + line + "Total Page Size: 0" +
                                                 rule + line + "\x01\x80" + line + line +
                                                 "Row/Page Pointer: 1" + line + line);
    for (int nr = 6; nr <= 300; nr++) Add(cursor, nr);
    const auto used = GetIndexSpaceStats(cursor, 1);
    const auto unused = GetIndexFreeSpaceStats(cursor, 1);
    EXPECT_EQ(used.KeyCount, 296);
    EXPECT_EQ(used.InternalCount, 1);
    // The loop adds 295 records to the first one. At 13 bytes each, 296 keys take 3848 bytes, more
    // than three pages can hold, so a single inner page has at least four leaves below it.
    EXPECT_EQ(used.ExternalSpace, 296 * 13);
    EXPECT_EQ(used.ExternalSpace + unused.ExternalSpace, used.ExternalCount * 1011);
    EXPECT_EQ(used.InternalSpace + unused.InternalSpace, 1011);
}

} // namespace
} // namespace kartei
