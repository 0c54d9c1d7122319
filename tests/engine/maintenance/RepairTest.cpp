// Verifying and repairing damaged tables.

#include "engine/maintenance/RepairOptions.h"
#include "support/engine/CursorTable.h"
#include "support/engine/Damage.h"
#include "support/engine/DiskLimit.h"

#include <gmock/gmock.h>

#include <filesystem>
#include <random>

namespace kartei {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;

using TLines = std::vector<std::string>;

// Five teams. Each memo has 100 characters in three blocks. The memo of team n begins with block 3n
// - 2.
class Repair : public testing::Test {
protected:
    // A block has 64 bytes, and its header takes 18 of them, since the last value in it, the total
    // length, is four bytes long at offset 14. That leaves 46 bytes for text, so a memo of 100
    // characters is stored as 46 + 46 + 8. The expected lengths below rest on this: a memo cut off
    // after its second block has 92 characters.
    Repair() {
        FDatabase.Engine.TempTablesInDatabase = true;
        TestTable table(1031, 1024);
        table.Definition.BlobBlockSize = 64;
        FDatabase.Create("Teiln", table.Field("Nr", dtInteger, 0, subAutoInc)
                                      .Field("Name", dtString, 20)
                                      .Field("StartNr", dtInteger)
                                      .Field("Notiz", dtBlob, 0, subMemo)
                                      .Index("Name", {"Name"})
                                      .Index("StartNr", {"StartNr"}, {.Unique = true}));
        for (const char* name : {"Altdorf", "Bern", "Chur", "Davos", "Emmen"}) Append(name);
    }
    // The record count is read before the new record is added, so StartNr runs from 100 for
    // Altdorf to 104 for Emmen, and a sixth record gets 105. The memo begins with the name, which
    // lets Content() notice a memo that hangs on the wrong record. A name must not be longer than
    // 100 characters, or the subtraction for the padding would wrap around.
    void Append(const std::string& name) {
        TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
        TestRecord record(cursor);
        record.Set("Name", name).Set("StartNr", 100 + cursor.TotalRecordCount());
        const std::string memo = name + std::string(100 - name.size(), '.');
        cursor.OpenBlob(4, record, bmReadWrite);
        cursor.PutBlob(4, record, 0, memo.data(), static_cast<int>(memo.size()));
        cursor.AppendRecord(record);
        cursor.ReleaseBlobHandles(record, fnCursor);
        // The table was opened exclusively, so this cursor has to go before another one can use
        // the table.
        FDatabase.Database().RemoveCursor(cursor);
    }
    // Returns the names in their order, each with the length of its memo.
    TLines Content() {
        TLines lines;
        TKarteiCursor& cursor = FDatabase.Open("Teiln");
        // Reading through this index makes the lines alphabetical and tests the index as well: if
        // it lacked a key, the number of lines would differ from TotalRecordCount() below.
        cursor.SetIndexName("Name");
        cursor.SetToBegin();
        TestRecord record(cursor);
        while (cursor.GetNextRecord(record) == 0) {
            const int size = cursor.OpenBlob(4, record, bmRead);
            std::string memo(size, ' ');
            cursor.GetBlob(4, record, 0, memo.data(), size);
            cursor.FreeBlob(4, record);
            // A record whose name was damaged to Chux still has the memo that starts with Chur,
            // which yields "Chux 100 of another". An emptied memo has no text to compare and gets
            // no such ending, as in "Chur 0".
            const bool isOwn = memo.substr(0, record.Text("Name").size()) == record.Text("Name");
            lines.push_back(record.Text("Name") + " " + std::to_string(size) +
                            (isOwn || memo.empty() ? "" : " of another"));
        }
        EXPECT_EQ(cursor.TotalRecordCount(), static_cast<int>(lines.size()));
        FDatabase.Database().RemoveCursor(cursor);
        return lines;
    }

    // Afterwards, FLog has the lines of the repair's log, except the first and the last.
    bool Run(const TKarteiRepairOptions& options) {
        // FLog holds the lines of one run, so a test must compare them before it calls Verify() or
        // Mend() again. If RepairTable throws, the checks and the trimming below are skipped.
        FLog.clear();
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        // Without this, RepairTable refuses the cursor with KARTEI_NEEDEXCLACCESS.
        cursor.Exclusive = true;
        cursor.OnLog = [&](const std::string& line) { FLog.push_back(line); };
        const bool isSound = RepairTable(cursor, options.VerifyOnly, options.FixBlobSignatures,
                                         options.ForceIndexRebuild, options.RecoverDeletedRecords);
        // The repair opens the table by itself and must hand the cursor back closed and in its
        // normal state.
        EXPECT_FALSE(cursor.IsOpen() || cursor.Repairing);
        FDatabase.Database().RemoveCursor(cursor);
        const std::string work = options.VerifyOnly ? "Verification" : "Repair";
        EXPECT_THAT(FLog.front(), testing::StartsWith(work + " of table Teiln started at "));
        EXPECT_THAT(FLog.back(), testing::StartsWith(work + " of table Teiln completed at "));
        FLog.erase(FLog.begin());
        FLog.pop_back();
        return isSound;
    }
    // The result is true if nothing wrong was found. Mend() answers the same question, so it
    // returns false even when it has repaired the damage completely.
    bool Verify() { return Run({.VerifyOnly = true}); }
    bool Mend(const TKarteiRepairOptions& options = {}) { return Run(options); }

    TestDatabase FDatabase;
    TLines FLog;
};

// A forced rebuild of sound indexes must not count as a fault or add to the log. Nor may any of
// these runs leave a backup of the data file behind.
TEST_F(Repair, SoundTableStaysAsItIs) {
    EXPECT_TRUE(Verify());
    EXPECT_THAT(FLog, ElementsAre());
    EXPECT_TRUE(Mend());
    EXPECT_THAT(FLog, ElementsAre());
    EXPECT_TRUE(Mend({.ForceIndexRebuild = true}));
    EXPECT_THAT(FLog, ElementsAre());
    EXPECT_TRUE(Verify());
    EXPECT_THAT(Content(),
                ElementsAre("Altdorf 100", "Bern 100", "Chur 100", "Davos 100", "Emmen 100"));
    EXPECT_FALSE(std::filesystem::exists(FDatabase.File("Teiln.dbk")));
}

// Offsets in a record
const std::size_t IDPlace = 5, HashPlace = 9, NamePlace = 31, StartNrPlace = 53, BlobPlace = 58,
                  SignaturePlace = 62;
// Offsets in the header of a block
const std::size_t NextPlace = 4, LengthPlace = 8, TotalPlace = 14;

// A verification logs this text as it is. A repair adds ", starting to fix indexes" and reports
// the end of the rebuild in a line of its own, whereas the other faults in the table of cases get
// ", error fixed" at once.
const char* const IndexLine = "Indexes do not match record data and are invalid";

// One kind of damage with its expected outcome. If Lines is empty, the damage must go unnoticed
// and the table must pass as sound. If Changed is null, Chur must have its name and its complete
// memo after the repair.
struct TCase {
    const char* Name;
    std::function<void(const TDamage& damage)> Do;
    TLines Lines;                  // expected from a verification
    const char* Changed = nullptr; // the record that is different after the repair, if any
};

TEST_F(Repair, FindsAndRepairsDamage) {
    // Chur is record 3 and owns the blocks 7 to 9, so damage to these blocks is reported with this
    // text, too.
    const std::string ofChur = " for physical record # 3 (logical record ID of 3)";
    // Five records with three blocks each make 15 blocks, so 16 lies behind the last one, and 10
    // and 11 are the first two blocks of Davos. A wrong first block or signature in the record
    // costs the whole memo. A wrong pointer in block 8 cuts the chain there and leaves 46 + 46 =
    // 92 characters. Wrong lengths are corrected without loss, and a wrong pointer to the previous
    // block is expected to go unreported. The type of the value decides how many bytes Put()
    // writes, hence the casts.
    const TCase cases[] = {
        {"the ID of another record",
         [](const TDamage& damage) { damage.Record(4).Put(IDPlace, 2); },
         {"Record ID 2 for physical record # 4 is invalid", IndexLine}},
        {"no ID",
         [](const TDamage& damage) { damage.Record(4).Put(IDPlace, 0); },
         {"Record ID 0 for physical record # 4 is invalid", IndexLine}},
        {"hash",
         [](const TDamage& damage) { damage.Record(3).Put(HashPlace, 1); },
         {"Checksum" + ofChur + " is invalid and the data is most likely corrupted"}},
        {"status",
         [](const TDamage& damage) { damage.Record(3).Put(0, char(7)); },
         {"Checksum" + ofChur + " is invalid and the data is most likely corrupted"}},
        {"a letter of the name",
         [](const TDamage& damage) { damage.Record(3).Put(NamePlace + 3, 'x'); },
         {"Checksum" + ofChur + " is invalid and the data is most likely corrupted", IndexLine},
         "Chux 100 of another"},

        {"block behind the last",
         [](const TDamage& damage) { damage.Record(3).Put(BlobPlace, 16); },
         {"Invalid BLOB offset into BLOB file" + ofChur},
         "Chur 0"},
        {"no block",
         [](const TDamage& damage) { damage.Record(3).Put(BlobPlace, 0); },
         {"Invalid BLOB offset into BLOB file" + ofChur},
         "Chur 0"},
        {"block of another record",
         [](const TDamage& damage) { damage.Record(3).Put(BlobPlace, 10); },
         {"Invalid BLOB offset in BLOB file" + ofChur},
         "Chur 0"},
        {"signature",
         [](const TDamage& damage) { damage.Record(3).Put(SignaturePlace, 77); },
         {"Invalid BLOB offset in BLOB file" + ofChur},
         "Chur 0"},
        {"loop",
         [](const TDamage& damage) { damage.Block(8).Put(NextPlace, 7); },
         {"Recursive intra-block pointer in BLOB file" + ofChur,
          "BLOB size mismatch in BLOB file" + ofChur},
         "Chur 92"},
        {"next block doesn't exist",
         [](const TDamage& damage) { damage.Block(8).Put(NextPlace, -1); },
         {"Invalid intra-block pointer in BLOB file" + ofChur,
          "BLOB size mismatch in BLOB file" + ofChur},
         "Chur 92"},
        {"next block is another record's first",
         [](const TDamage& damage) { damage.Block(8).Put(NextPlace, 10); },
         {"Invalid intra-block pointer in BLOB file" + ofChur,
          "BLOB size mismatch in BLOB file" + ofChur},
         "Chur 92"},
        {"next block is another record's second",
         [](const TDamage& damage) { damage.Block(8).Put(NextPlace, 11); },
         {"Invalid intra-block pointer in BLOB file" + ofChur,
          "BLOB size mismatch in BLOB file" + ofChur},
         "Chur 92"},
        {"previous block", [](const TDamage& damage) { damage.Block(8).Put(0, 11); }, {}},
        {"length of a block",
         [](const TDamage& damage) { damage.Block(8).Put(LengthPlace, std::uint16_t(5)); },
         {"Invalid block size in BLOB file" + ofChur}},
        {"total length",
         [](const TDamage& damage) { damage.Block(7).Put(TotalPlace, 5000); },
         {"Invalid block size in BLOB file" + ofChur, "BLOB size mismatch in BLOB file" + ofChur}},
        {"negative total length",
         [](const TDamage& damage) { damage.Block(7).Put(TotalPlace, -1); },
         {"Invalid block size in BLOB file" + ofChur, "BLOB size mismatch in BLOB file" + ofChur}},

        {"lost key",
         [](const TDamage& damage) { damage.Page(2).Put(1, std::uint16_t(4)); },
         {IndexLine}},
        {"neighbour of a page",
         [](const TDamage& damage) { damage.Page(2).Put(7, 3); },
         {IndexLine}},
        {"used page passes for free",
         [](const TDamage& damage) { damage.IndexHeader().Put(25, 2); },
         {IndexLine}},
        {"number of pages",
         [](const TDamage& damage) { damage.IndexHeader().Put(29, INT32_MAX); },
         {IndexLine}},
        {"settings of the full-text index",
         [](const TDamage& damage) { damage.IndexHeader().Put(286, 2); },
         {"Invalid or corrupt text indexing parameters in index", IndexLine}},

        {"last record ID",
         [](const TDamage& damage) { damage.DataHeader().Put(33, 4); },
         {"Invalid next available record ID of 4"}},
        {"highest record ID",
         [](const TDamage& damage) { damage.DataHeader().Put(33, INT32_MAX); },
         {"Invalid next available record ID of 2147483647"}},
        {"last automatic number",
         [](const TDamage& damage) { damage.DataHeader().Put(37, 4); },
         {"Invalid next available auto-increment value of 4"}},
        {"record count",
         [](const TDamage& damage) { damage.DataHeader().Put(41, 7); },
         {"Invalid total record count of 7"}},
        {"number of records in the file",
         [](const TDamage& damage) { damage.DataHeader().Put(29, INT32_MAX); },
         {"Physical record count not correct"}},
        {"used record passes for free",
         [](const TDamage& damage) { damage.DataHeader().Put(25, 2); },
         {"Invalid next free record pointer"}},
        {"number of blocks in the file",
         [](const TDamage& damage) { damage.BlobHeader().Put(29, INT32_MAX); },
         {"Physical BLOB block count not correct"}},
        {"used block passes for free",
         [](const TDamage& damage) { damage.BlobHeader().Put(25, 8); },
         {"Invalid free BLOB block pointer in header"}},
    };
    // This must be created while the table is sound, because damage.Mend() goes back to the files
    // of this moment.
    const TDamage damage(FDatabase, "Teiln");
    for (const TCase& c : cases) {
        SCOPED_TRACE(c.Name);
        // This also takes back the repair and the additional record of the case before, so the
        // cases don't depend on their order.
        damage.Mend();
        c.Do(damage);
        // The files are loaded after the damage was done, since a verification must leave even
        // damaged files as they are, byte for byte.
        const std::string data = damage.Load(".dat"), index = damage.Load(".idx"),
                          blobs = damage.Load(".blb");
        EXPECT_EQ(Verify(), c.Lines.empty());
        EXPECT_EQ(FLog, c.Lines);
        EXPECT_TRUE(damage.Load(".dat") == data && damage.Load(".idx") == index &&
                    damage.Load(".blb") == blobs);

        EXPECT_EQ(Mend(), c.Lines.empty());
        TLines expected;
        // For the wrong ID in record 4, the repair must log "Record ID 2 for physical record # 4
        // is invalid, error fixed", then the index line with its own ending, and then "Invalid
        // indexes fixed".
        for (const std::string& line : c.Lines)
            expected.push_back(line +
                               (line == IndexLine ? ", starting to fix indexes" : ", error fixed"));
        // Where a case expects the index line, it is the last one, so a look at the last line is
        // enough.
        if (!c.Lines.empty() && c.Lines.back() == IndexLine)
            expected.push_back("Invalid indexes fixed");
        EXPECT_EQ(FLog, expected);

        EXPECT_TRUE(Verify());
        EXPECT_THAT(FLog, ElementsAre());
        // A new record needs an ID, an automatic number, blocks and index keys. Adding one shows
        // that the repaired counters and pointers can be used again, and are not merely accepted
        // by the verification.
        Append("Flims");
        EXPECT_THAT(Content(),
                    ElementsAre("Altdorf 100", "Bern 100", c.Changed ? c.Changed : "Chur 100",
                                "Davos 100", "Emmen 100", "Flims 100"));
        EXPECT_TRUE(Verify());
    }
}

TEST_F(Repair, BlobsSurviveAWrongFieldCountInTheHeader) {
    // Offset 49 of the data header holds the number of BLOB fields. If the repair took the zero at
    // its word, it could treat the table as one without memos, so a memo is read afterwards.
    TDamage(FDatabase, "Teiln").DataHeader().Put(49, std::uint16_t(0));
    EXPECT_FALSE(Verify());
    EXPECT_FALSE(Mend());
    EXPECT_THAT(FLog, ElementsAre("Invalid BLOB field count in table header, error fixed"));
    EXPECT_THAT(Content(), Contains("Chur 100"));
    EXPECT_TRUE(Verify());
}

// The header repair would accept these fields, and all records would become nonsense.
TEST_F(Repair, RefusesFieldsThatDoNotFitTheRecords) {
    // This skips the file header and the definition of Nr, so the offsets added to it count from
    // the start of the definition of Name.
    const std::size_t name = FileHeaderSize + DefinitionSize;
    const TDamage damage(FDatabase, "Teiln");
    // The length and type of a field, and the number of fields.
    const std::pair<std::size_t, char> changes[] = {
        {name + 166, 22}, {name + 164, dtFloat}, {47, 3}};
    // With 22 instead of 20 characters, another type, or three fields instead of four, the fields
    // no longer add up to the record length in the header. That length is left alone, which is how
    // the contradiction can be noticed.
    for (const auto& [place, value] : changes) {
        damage.Mend();
        damage.DataHeader().Put(place, value);
        const std::string damaged = damage.Load(".dat");
        // The refusal is an engine error and not a line in the log, and it must come before
        // anything is written to the data file.
        EXPECT_EQ(EngineErrorOf([&] { Mend(); }), KARTEI_HEADERCORRUPT) << place;
        EXPECT_TRUE(damage.Load(".dat") == damaged);
    }
}

// Record 4 also gets a wrong checksum, because its hash isn't adapted to the new number. The log
// shows the order of the work: the checksum is fixed first, then the rebuild of the indexes meets
// the second 102 and deletes the record. The record count is compared last, when the header still
// says 5 but four records are left.
TEST_F(Repair, ASecondRecordWithTheSameUniqueKeyIsDeleted) {
    const TDamage damage(FDatabase, "Teiln");
    damage.Record(4).Put(StartNrPlace, 102); // the same as in record 3
    EXPECT_FALSE(Mend());
    const std::string place = " for physical record # 4 (logical record ID of 4)";
    EXPECT_THAT(FLog, ElementsAre("Checksum" + place + " is invalid and the data is most likely " +
                                      "corrupted, error fixed",
                                  std::string(IndexLine) + ", starting to fix indexes",
                                  "Error rebuilding index keys" + place +
                                      ", error fixed but physical record deleted",
                                  "Invalid indexes fixed",
                                  "Invalid total record count of 5, error fixed"));
    EXPECT_TRUE(Verify());
    EXPECT_THAT(Content(), ElementsAre("Altdorf 100", "Bern 100", "Chur 100", "Emmen 100"));
    // The deleted record is still in the backup.
    EXPECT_EQ(damage.Load(".dbk").size(), damage.SoundFiles().at(".dat").size());
}

// Record 3 comes first in the file, yet it is the one to go. Its checksum is wrong while that of
// record 4 is right, so when two records claim the key 103, the checksum must outweigh the order
// in the file.
TEST_F(Repair, OfTwoRecordsWithTheSameUniqueKeyTheUndamagedOneStays) {
    const TDamage damage(FDatabase, "Teiln"); // the same as in record 4
    damage.Record(3).Put(StartNrPlace, 103);  // as record 4
    EXPECT_FALSE(Mend());
    EXPECT_THAT(FLog, Contains("Error rebuilding index keys for physical record # 3 (logical "
                               "record ID of 3), error fixed but physical record deleted"));
    EXPECT_TRUE(Verify());
    EXPECT_THAT(Content(), ElementsAre("Altdorf 100", "Bern 100", "Davos 100", "Emmen 100"));
}

TEST_F(Repair, RecordsOfZerosAreDeleted) {
    const TDamage damage(FDatabase, "Teiln");
    // Offset 45 of the data header holds the length of a record.
    const auto length = damage.DataHeader().Get<std::uint16_t>(45);
    std::string bytes = damage.Load(".dat");
    // The file ends with its last record, so three lengths before the end is the start of record
    // 3. Two lengths of zeros then cover Chur and Davos and stop before Emmen.
    std::fill_n(bytes.end() - 3 * length, 2 * length, '\0');
    damage.Store(".dat", bytes);
    EXPECT_FALSE(Mend());
    EXPECT_THAT(FLog, Contains("Physical record # 3 is blank, error fixed and physical record "
                               "deleted"));
    EXPECT_TRUE(Verify());
    EXPECT_THAT(Content(), ElementsAre("Altdorf 100", "Bern 100", "Emmen 100"));
}

TEST_F(Repair, BringsDeletedRecordsBack) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    // Right after opening, the record buffer holds the first record, Altdorf.
    cursor.DeleteRecord(cursor.CurrentRecordBuffer());
    cursor.CloseCursor();
    // The table had no damage, but bringing a record back counts as a change, so the result is
    // false.
    EXPECT_FALSE(Mend({.RecoverDeletedRecords = true}));
    EXPECT_THAT(FLog, ElementsAre("Record count adjusted to reflect undeleted records"));
    EXPECT_THAT(Content(), Contains("Altdorf 0")); // its memo was deleted
    EXPECT_TRUE(Verify());
}

TEST_F(Repair, VerifyingIgnoresTheOptionsOfARepair) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln");
    cursor.DeleteRecord(cursor.CurrentRecordBuffer());
    cursor.CloseCursor();
    // VerifyOnly wins over the other two options. The deleted record stays deleted and isn't
    // reported, so four of the five records remain.
    EXPECT_TRUE(
        Run({.VerifyOnly = true, .ForceIndexRebuild = true, .RecoverDeletedRecords = true}));
    EXPECT_THAT(FLog, ElementsAre());
    EXPECT_EQ(Content().size(), 4u);
}

TEST_F(Repair, GivesBlobsOfOldTablesTheirSignature) {
    // Offset 10 in the header of a block holds its signature, which the record stores as well. In
    // the signature case above, a mismatch costs the memo. With FixBlobSignatures it is settled
    // without loss and doesn't count as a fault, so the repair returns true.
    TDamage(FDatabase, "Teiln").Block(7).Put(10, 0);
    EXPECT_TRUE(Mend({.FixBlobSignatures = true}));
    EXPECT_TRUE(Verify());
    EXPECT_THAT(Content(), Contains("Chur 100"));
}

// The settings take two pages, and a word is cut where the first page ends.
TEST_F(Repair, KeepsTheSettingsOfTheFullTextIndex) {
    TKarteiCursor& cursor = FDatabase.Open("Teiln", 0, true);
    // The new pages go behind the last used one, so their numbers are known in advance. With 7
    // pages in use, root would be 8 and its right neighbour 9.
    const int root = cursor.PhysicalPagesUsed() + 1;
    // The first pass makes the page root, which points to the next one. The second makes the last
    // page, whose 0 ends the chain. Each pass asks for PhysicalPagesUsed() + 1 anew and relies on
    // the count having grown by the page made before.
    for (const int next : {root + 1, 0}) {
        const TKarteiHeld<TKarteiPage> page(
            cursor.Index().GetPage(nullptr, TextIndexPos, cursor.PhysicalPagesUsed() + 1));
        page->SetPageType(ptTextSettings);
        page->AllocateBuffer();
        page->SetRightNumber(next);
        std::uint8_t* item = page->Buffer();
        // Writes a number of four bytes and then as many letters as length says, and moves item
        // behind them. With a length of 0, the number stands alone.
        const auto put = [&](int number, int length) {
            StoreValue(item, number);
            std::memset(item + 4, 'w', length);
            item += 4 + length;
        };
        // A page has room for 1011 bytes of data. The first page uses 4 + 4 + 1000 = 1008 of them,
        // and the three left can't hold another number. The second page uses 2 * 36 = 72 bytes.
        if (next != 0) {
            put(1, 0);       // word
            put(1000, 1000); // leaves no room for the first character set
        } else {
            put(32, 32);
            put(32, 32);
        }
    }
    cursor.Index().SetDataRootPageNumber(TextIndexPos, root);
    FDatabase.Database().RemoveCursor(cursor);
    EXPECT_TRUE(Verify());

    // Collects the data of the chain straight from the files, starting with the page number at
    // offset 286 of the index header. Page 1 follows that header, and a page has 1024 bytes: 13
    // for its own header, with the right neighbour at offset 7, and 1011 for data. Just the data
    // is compared, so the rebuild is free to give the pages other numbers.
    const auto settings = [&] {
        const TDamage files(FDatabase, "Teiln");
        const int first = files.IndexHeader().Get<std::int32_t>(286);
        std::string bytes;
        for (int number = first; number != 0; number = files.Page(number).Get<std::int32_t>(7))
            bytes += files.Load(".idx").substr(IndexHeaderSize + (number - 1) * 1024 + 13, 1011);
        return bytes;
    };
    const std::string before = settings();
    // Two empty results would be equal as well, so this makes sure that the chain was found with
    // both of its pages.
    EXPECT_EQ(before.size(), 2 * 1011u);
    EXPECT_TRUE(Mend({.ForceIndexRebuild = true}));
    EXPECT_TRUE(settings() == before);
    EXPECT_TRUE(Verify());
}

TEST_F(Repair, ReportsItsSteps) {
    TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
    cursor.Exclusive = true;
    TLines steps;
    const auto run = [&](bool verifyOnly, bool forceIndexRebuild) {
        cursor.OnSteppedProgress = [&](const std::string& step, int percent) {
            steps.push_back(step + " " + std::to_string(percent));
        };
        RepairTable(cursor, verifyOnly, false, forceIndexRebuild);
        // Hands over the steps and leaves an empty vector for the next run.
        return std::exchange(steps, {});
    };
    const std::string records = "ing record, index, and BLOB data ";
    // Five records make steps of 20 percent, and two indexes make steps of 50.
    EXPECT_THAT(run(true, false), ElementsAre("Verifying headers 0", "Verifying headers 100",
                                              "Verify" + records + "20", "Verify" + records + "40",
                                              "Verify" + records + "60", "Verify" + records + "80",
                                              "Verify" + records + "100", "Verifying index data 50",
                                              "Verifying index data 100"));
    steps = run(false, true);
    EXPECT_EQ(steps[0], "Repairing headers 0");
    EXPECT_EQ(steps[2], "Repair" + records + "20");
    EXPECT_EQ(steps.back(), "Rebuilding indexes 100");
}

// The second record has the same card as the first, and the third has the same number as the
// second. Once the second record is deleted, the third one can stay.
TEST_F(Repair, DeletesNoMoreRecordsThanItMust) {
    FDatabase.Create("Chips", TestTable()
                                  .Field("Nr", dtInteger)
                                  .Field("Chip", dtInteger)
                                  .Index("Nr", {"Nr"}, {.Unique = true})
                                  .Index("Chip", {"Chip"}, {.Unique = true}));
    TKarteiCursor& cursor = FDatabase.Open("Chips", 0, true);
    for (int i = 1; i <= 3; i++)
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", i).Set("Chip", i));
    cursor.CloseCursor();
    const TDamage damage(FDatabase, "Chips");
    // An integer takes four bytes, and one more byte precedes the next value, so Nr at 26 is
    // followed by Chip at 31. Both changed records now have a wrong checksum, so neither is
    // preferred to the other for that reason.
    damage.Record(2).Put(31, 1); // field Chip
    damage.Record(3).Put(26, 2); // field Nr
    // Record 2 fails because of its Chip, though its Nr is free. Its key 2 must not stay in the
    // index Nr, or record 3 with the same number would be refused and deleted, too.
    RepairTable(cursor, false);
    cursor.OpenCursor();
    EXPECT_EQ(cursor.TotalRecordCount(), 2);
    cursor.SetToEnd();
    TestRecord record(cursor);
    EXPECT_EQ(cursor.GetPriorRecord(record), 0);
    // Chip tells which record is left. Nr couldn't, since records 2 and 3 both had the number 2.
    EXPECT_EQ(record.Number("Chip"), 3);
}

TEST_F(Repair, NeedsTheTableForItself) {
    TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
    EXPECT_EQ(EngineErrorOf([&] { RepairTable(cursor, true); }), KARTEI_NEEDEXCLACCESS);
    cursor.Exclusive = true;
    // Another cursor with the table open gets in the way of a verification just as of a repair.
    TKarteiCursor& user = FDatabase.Open("Teiln", 1);
    EXPECT_EQ(EngineErrorOf([&] { RepairTable(cursor, true); }), KARTEI_OSEACCES);
    EXPECT_EQ(EngineErrorOf([&] { RepairTable(cursor, false); }), KARTEI_OSEACCES);
    user.CloseCursor();
    // This works only after the other cursor was closed, since it opens the table exclusively. The
    // repair then refuses its own cursor because it is already open.
    cursor.OpenCursor();
    EXPECT_EQ(EngineErrorOf([&] { RepairTable(cursor, true); }), KARTEI_TABLEOPEN);
}

TEST_F(Repair, FullDiskLeavesTheOldTable) {
    const TDamage damage(FDatabase, "Teiln");
    damage.Record(2).Put(NamePlace, 'X');
    // The names of the files are compared along with their contents, so a temporary file or a
    // backup left behind by a failed repair would be noticed, too.
    const auto files = [&] {
        std::map<std::string, std::string> contents;
        for (const auto& entry : std::filesystem::directory_iterator(FDatabase.File(""))) {
            const std::string extension = entry.path().extension().string();
            contents[entry.path().filename().string()] = damage.Load(extension);
        }
        return contents;
    };
    const auto before = files();
    int failures = 0;
    // The limit starts at 500 and rises by 2000, so the disk is full at a later point each time,
    // until a repair gets through.
    for (std::uint64_t limit = 500;; limit += 2000, failures++) {
        int error = 0;
        {
            // The limit lasts until the end of this block, so the comparison below works without
            // it.
            const TDiskLimit diskLimit(limit);
            error = EngineErrorOf([&] { Mend(); });
        }
        if (error == 0) break;
        ASSERT_EQ(error, KARTEI_WRITEERR);
        ASSERT_TRUE(files() == before) << limit;
    }
    // Without several failures, the limit would not have interrupted the repair at different
    // points, and the test would prove little.
    EXPECT_GT(failures, 5);
    EXPECT_TRUE(Verify());
}

TEST_F(Repair, WorksInMemoryAndOnEncipheredTables) {
    // The table in memory is not enciphered, and the one on disk is.
    for (const bool inMemory : {true, false}) {
        TestDatabase database(inMemory);
        database.Engine.TempTablesInDatabase = inMemory;
        TestTable table;
        table.Definition.Encrypted = !inMemory;
        table.Definition.Password = "geheim";
        database.Create("T", table.Field("Name", dtString, 20).Index("Name", {"Name"}));
        TKarteiCursor& cursor = database.Open("T", 0, true);
        // The names are added against the order of the index, so "a" comes first only if the
        // rebuilt index sorts them.
        for (const char* name : {"b", "a"})
            cursor.AppendRecord(TestRecord(cursor).Set("Name", name));
        cursor.CloseCursor();
        EXPECT_TRUE(RepairTable(cursor, false, false, true));
        EXPECT_TRUE(RepairTable(cursor, true));
        cursor.OpenCursor();
        cursor.SetIndexName("Name");
        cursor.SetToBegin();
        TestRecord record(cursor);
        EXPECT_EQ(cursor.GetNextRecord(record), 0);
        EXPECT_EQ(record.Text("Name"), "a");
    }
}

// Reads the table with each of its indexes, including all BLOBs.
static void ReadAll(TKarteiCursor& cursor) {
    cursor.OpenCursor();
    for (int indexPos = 0; indexPos <= cursor.IndexCount(); indexPos++) {
        cursor.SetIndexPos(indexPos);
        cursor.SetToBegin();
        TestRecord record(cursor);
        // The count goes up on the way forward and down on the way back. A record that an index
        // shows in just one direction leaves a remainder.
        int count = 0;
        for (; cursor.GetNextRecord(record) == 0; count++) {
            for (int i = 1; i <= cursor.FieldCount(); i++) {
                if (cursor.GetFieldDefinitionByPos(i).DataType != dtBlob) continue;
                cursor.OpenBlob(i, record, bmRead);
                cursor.FreeBlob(i, record);
            }
        }
        EXPECT_EQ(count, cursor.TotalRecordCount());
        cursor.SetToEnd();
        while (cursor.GetPriorRecord(record) == 0) count--;
        EXPECT_EQ(count, 0);
    }
}

// After any damage, the repair must either throw an engine error or leave a sound table.
TEST_F(Repair, EndsForAnyDamage) {
    // This makes 45 records with 135 blocks. The blocks alone take 135 * 64 = 8640 bytes, so there
    // is plenty to hit beyond the first 2000 bytes.
    for (int i = 0; i < 40; i++) Append("Team " + std::to_string(i));
    const TDamage damage(FDatabase, "Teiln");
    // The fixed seed repeats the same rounds in each run, so a failing round can be examined
    // again. The C++ standard lays down the numbers of mt19937, and remainders are used because
    // the results of the standard distributions may differ between libraries.
    std::mt19937 random(5);
    int errors = 0;
    for (int round = 0; round < 250; round++) {
        SCOPED_TRACE(round);
        damage.Mend();
        for (auto count = random() % 3 + 1; count > 0; count--) {
            const char* const extension = std::array{".dat", ".idx", ".blb"}[random() % 3];
            std::string bytes = damage.Load(extension);
            // Half of the damage is in the header and the first field definitions.
            const std::size_t end =
                random() % 2 ? std::min<std::size_t>(bytes.size(), 2000) : bytes.size();
            // The right side of an assignment is evaluated first, so the new byte is drawn before
            // its place. A change in the number or order of the draws changes all rounds that
            // follow. The new byte can equal the old one, so a round may do no damage at all.
            bytes[random() % end] = static_cast<char>(random());
            damage.Store(extension, bytes);
        }
        const auto isSound = [&] {
            const bool sound = Verify();
            EXPECT_EQ(sound, FLog.empty());
            return sound;
        };
        const int verifyError = EngineErrorOf(isSound);
        const int error = EngineErrorOf([&] { Mend(); });
        // The repair may fail where the verification got through, but not the other way round:
        // what makes the verification throw must stop the repair, too.
        EXPECT_TRUE(verifyError == 0 || error != 0) << verifyError;
        if (error != 0) {
            errors++;
            continue;
        }
        EXPECT_TRUE(isSound()) << testing::PrintToString(FLog);
        TKarteiCursor& cursor = FDatabase.NewCursor("Teiln");
        EXPECT_EQ(EngineErrorOf([&] { ReadAll(cursor); }), 0);
        FDatabase.Database().RemoveCursor(cursor);
    }
    // A repair that gave up every time would pass the loop, so fewer than 100 of the 250 rounds
    // may end with an error.
    EXPECT_LT(errors, 100);
}

} // namespace
} // namespace kartei
