/*
 * Checks that tables in old formats become current ones without loss. TOldTable writes the files,
 * UpgradeTable converts them through a cursor that is not open, and then the table is opened and
 * read; opening it earlier is refused. Other tests damage the files or let a renaming fail, and
 * check what is left in the folder.
 */
#include "OldTable.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/cursor/TextIndex.h"
#include "support/engine/FileCalls.h"

#include <gmock/gmock.h>

namespace kartei {
namespace {

using testing::Contains;
using testing::HasSubstr;

// The parameter is the version of the old table. It exists in TEST_P only, so the TEST_F tests
// give the version themselves.
class Upgrade : public testing::TestWithParam<int> {
protected:
    // Returns a new cursor on each call, exclusive and not opened. The log lines of these cursors
    // gather in FLog.
    TKarteiCursor& Closed(const std::string& name = "Alt") {
        TKarteiCursor& cursor = FDatabase.NewCursor(name);
        cursor.Exclusive = true;
        cursor.OnLog = [&](const std::string& line) { FLog.push_back(line); };
        return cursor;
    }
    static std::string Blob(TKarteiCursor& cursor, int field, const std::uint8_t* record) {
        const TKarteiBytes bytes =
            ReadBlobContent(cursor, cursor.GetFieldDefinition(field), record);
        return {bytes.begin(), bytes.end()};
    }
    auto Files() { return FilesOfFolder(FDatabase.File("")); }

    TestDatabase FDatabase;
    std::vector<std::string> FLog;
};

TEST_P(Upgrade, KeepsEverything) {
    const TOldTable old(GetParam());
    old.Save(FDatabase);
    EXPECT_EQ(EngineErrorOf([&] { FDatabase.Open("Alt"); }), KARTEI_OLDVERSION);
    UpgradeTable(Closed());
    EXPECT_THAT(FLog, Contains("Field name 'RecordID' is a reserved field name and has been "
                               "changed to '_RecordID'"));
    // The count includes the deleted record.
    EXPECT_THAT(FLog, Contains("4 records of Alt upgraded to latest table version 4.00"));
    EXPECT_THAT(FLog, Not(Contains(HasSubstr("fixed"))));
    EXPECT_TRUE(RepairTable(Closed(), true));
    // The old files stay unchanged under other extensions.
    EXPECT_TRUE(Files()["Alt.dup"] == old.Data && Files()["Alt.iup"] == old.Index &&
                Files()["Alt.bup"] == old.Blobs);

    TKarteiCursor& cursor = FDatabase.Open("Alt");
    EXPECT_EQ(cursor.Description(), "Startliste");
    EXPECT_EQ(cursor.LocaleID(), 1031);
    EXPECT_EQ(cursor.BlobBlockSize(), 504);
    // This holds for each version, although those before 5 have "2,5" and "now" in the file.
    EXPECT_EQ(cursor.GetFieldDefinition(3).Default.Str(), "2.5");
    EXPECT_EQ(cursor.GetFieldDefinition(4).Default.Str(), "CURRENT_TIMESTAMP");
    EXPECT_EQ(cursor.GetFieldDefinition(4).Minimum.Str(), "1999-07-03 09:05");
    EXPECT_EQ(+cursor.GetFieldDefinition(6).SubType, subNone);
    cursor.SetIndexName("Name");
    cursor.SetToBegin();
    TestRecord record(cursor);
    // The index "Name" is descending, and record 2 is deleted.
    for (const int n : {4, 3, 1}) {
        ASSERT_EQ(cursor.GetNextRecord(record), 0);
        EXPECT_FALSE(record.IsNull("Nr"));
        EXPECT_EQ(record.Text("_RecordID"), "Name " + std::to_string(n));
        TKarteiBcd money;
        EXPECT_TRUE(cursor.GetField(3, record, &money));
        EXPECT_EQ(BcdToCurrency(money), n * 12500);
        EXPECT_EQ(Blob(cursor, 5, record), TOldTable::Memo(n));
        EXPECT_EQ(Blob(cursor, 6, record), TOldTable::Picture(n));
        // A record takes two signatures, first the memo's and then the picture's, and the deleted
        // record counts too, so the picture of record 3 has 6. Files before version 4 contain 0
        // instead, and the upgrade has to assign the numbers.
        EXPECT_EQ(cursor.GetBlobSignature(6, record, fnStored), 2 * n);
    }
    EXPECT_EQ(cursor.GetNextRecord(record), KARTEI_EOF);

    if (GetParam() == 5) {
        EXPECT_THAT(cursor.TextIndex().Settings().StopWords, testing::ElementsAre("POSTEN"));
        // The memo of record 3 begins with "Wort3", so the search must ignore case.
        EXPECT_TRUE(Working(cursor).TextIndex().FindRecords(5, "wort3").BitSet(3));
    }

    // A new record reuses the position and the blocks of the deleted one.
    const int blocks = cursor.PhysicalBlocksUsed();
    cursor.InitRecord(record);
    cursor.OpenBlob(5, record, bmReadWrite);
    // These 900 bytes need no more blocks than the memo of the deleted record, which had over
    // 1000.
    cursor.PutBlob(5, record, 0, TOldTable::Memo(5).data(), 900);
    cursor.AppendRecord(record);
    EXPECT_EQ(TestRecord(cursor, cursor.CurrentRecordBuffer()).Number("Nr"), 5);
    EXPECT_EQ(cursor.PhysicalRecordsUsed(), 4);
    EXPECT_EQ(cursor.PhysicalBlocksUsed(), blocks);
}

// Range leaves out its end, so the versions are 0 to 5.
INSTANTIATE_TEST_SUITE_P(Versions, Upgrade, testing::Range(0, 6));

TEST_F(Upgrade, OldTableTellsItsVersionAndIsRenamedAndDeleted) {
    TOldTable(3).Save(FDatabase);
    EXPECT_EQ(Closed().VersionNum(), "1.08");
    EXPECT_EQ(Closed().UserMajorVersion(), 7);
    Closed().RenameTable("Neu");
    EXPECT_THAT(FileNamesOfFolder(FDatabase.File("")),
                testing::ElementsAre("Neu.blb", "Neu.dat", "Neu.idx", "kartei.lck"));
    Closed("Neu").DeleteTable();
    EXPECT_EQ(Files().size(), 1u);
}

TEST_F(Upgrade, NeedsNoIndexFileAndHappensOnce) {
    TOldTable old(1);
    old.Index.clear();
    old.Save(FDatabase);
    UpgradeTable(Closed());
    UpgradeTable(Closed());
    EXPECT_EQ(FLog.back(), "Alt is already at the highest table version of 4.00, upgrade aborted");
    EXPECT_EQ(FDatabase.Open("Alt").RecordCount(), 3);
}

TEST_F(Upgrade, EncryptedTableIsRefusedWithTheReason) {
    TOldTable old(4);
    old.Data[86] = 1;
    old.Save(FDatabase);
    EXPECT_THAT([&] { UpgradeTable(Closed()); },
                testing::ThrowsMessage<EKarteiEngineError>(
                    AllOf(HasSubstr("12035"), HasSubstr("version - encrypted tables"))));
    EXPECT_EQ(EngineErrorOf([&] { Closed().VersionNum(); }), KARTEI_OLDVERSION);
}

TEST_F(Upgrade, CurrentTableWithADamagedVersionIsLeftAlone) {
    FDatabase.Create("Alt", TestTable().Field("Nr", dtInteger));
    // in together with out keeps the content of the file, which out alone would empty. The byte at
    // 8 is the version.
    std::fstream(FDatabase.File("Alt.dat"), std::ios::in | std::ios::out).seekp(8).put(2);
    const auto before = Files();
    EXPECT_NE(EngineErrorOf([&] { UpgradeTable(Closed()); }), 0);
    EXPECT_TRUE(Files() == before);
}

TEST_F(Upgrade, BlobInACircleKeepsItsStart) {
    TOldTable old(5);
    // This is the low byte of the first block's link to the next one. Instead of 2 it now names
    // block 1 itself, so just the 482 bytes of this block can be kept.
    old.Blobs[512 + 4] = 1;
    old.Save(FDatabase);
    UpgradeTable(Closed());
    EXPECT_THAT(FLog, Contains(HasSubstr("BLOB size mismatch")));
    TKarteiCursor& cursor = FDatabase.Open("Alt");
    TestRecord record(cursor);
    cursor.GetNextRecord(record);
    EXPECT_EQ(Blob(cursor, 5, record), TOldTable::Memo(1).substr(0, 482));
}

TEST_F(Upgrade, FailedRenamingLeavesTheOldTable) {
    const TOldTable old(4);
    old.Save(FDatabase);
    FDatabase.Database();
    int failing = 0;
    for (;; failing++) {
        int seen = 0;
        const TFileCalls calls([&](const TFileCall& call) {
            const bool isNewFile = call.FileName.find(".~") != std::string::npos;
            // seen counts the renames of files without ".~" in their name, because && stops before
            // it for the others. One rename fails per round, so those that restore the old table
            // go through.
            const bool fails = call.Kind == TFileCall::Rename && !isNewFile && seen++ == failing;
            return fails ? TFileCalls::Fail : TFileCalls::Pass;
        });
        if (EngineErrorOf([&] { UpgradeTable(Closed()); }) == 0) break;
        auto files = Files();
        ASSERT_THAT(FileNamesOfFolder(FDatabase.File("")),
                    testing::ElementsAre("Alt.blb", "Alt.dat", "Alt.idx", "kartei.lck"));
        ASSERT_TRUE(files["Alt.dat"] == old.Data && files["Alt.idx"] == old.Index &&
                    files["Alt.blb"] == old.Blobs);
    }
    // The loop ends with the first upgrade in which no rename fails, so there are six places where
    // one can.
    EXPECT_EQ(failing, 6);
}

} // namespace
} // namespace kartei
