/*
 * Writes BLOBs through a cursor, reads them back, often in another session, and compares contents,
 * error codes and numbers of used blocks. A BLOB is opened in a record buffer, changed in memory
 * and put into the table's blocks when the record is appended or modified; after that, its user
 * still has to free it. The helpers follow this path: Put opens and fills, Add and Change also
 * post and free, and Stored checks what has reached the table. Some tests damage the chain of
 * blocks by hand to see which error is reported and what can still be done.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <set>
#include <thread>

namespace kartei {
namespace {

struct TContent {
    std::string Bytes;

    bool operator==(const TContent&) const = default;
    friend void PrintTo(const TContent& content, std::ostream* out) {
        *out << content.Bytes.size()
             << " bytes: " << testing::PrintToString(content.Bytes.substr(0, 20));
    }
};

// Returns a text whose pattern doesn't repeat from block to block.
TContent Content(int size, int seed = 0) {
    TContent content{std::string(size, 0)};
    // The values run from 1 to 255, so a zero byte in a result can't come from here. The seed
    // shifts the pattern: byte 0 is 1 for seed 0 and 6 for seed 5.
    for (int i = 0; i < size; i++)
        content.Bytes[i] = static_cast<char>((i * 31 + i / 251 + seed) % 255 + 1);
    return content;
}

class Blobs : public testing::Test {
protected:
    void Create(int compression = 0) {
        TestTable table;
        table.Field("Nr", dtInteger).Field("Notiz", dtBlob, 0, subMemo);
        // Last() is still Notiz here, so the setting doesn't reach Bild.
        table.Last().Compression = static_cast<std::uint8_t>(compression);
        table.Field("Bild", dtBlob, 0, subGraphic).Index("Nr", {"Nr"}, {.Unique = true});
        FDatabase.Create("T", table);
    }
    static void Put(TKarteiCursor& cursor, std::uint8_t* record, const TContent& content,
                    int field = Notiz) {
        cursor.OpenBlob(field, record, bmReadWrite);
        // Without this, content shorter than the old one would keep the old end. The BLOB stays
        // open on return: the caller posts the record and then frees it.
        cursor.TruncateBlob(field, record, 0);
        cursor.PutBlob(field, record, 0, content.Bytes.data(),
                       static_cast<int>(content.Bytes.size()));
    }
    static TContent Get(TKarteiCursor& cursor, std::uint8_t* record, int field = Notiz) {
        // OpenBlob returns the length. If the BLOB is already open in this record, the content
        // comes from memory, with changes that aren't posted yet; FreeBlob gives back just the use
        // taken here.
        std::string text(cursor.OpenBlob(field, record, bmRead), 0);
        EXPECT_EQ(cursor.GetBlob(field, record, 0, text.data(), static_cast<int>(text.size())),
                  static_cast<int>(text.size()));
        cursor.FreeBlob(field, record);
        return {text};
    }
    static void Add(TKarteiCursor& cursor, int nr, const TContent& content) {
        TestRecord record(cursor);
        record.Set("Nr", nr);
        // Empty content leaves the field null, as Stored expects.
        if (!content.Bytes.empty()) Put(cursor, record, content);
        cursor.AppendRecord(record);
        EXPECT_EQ(Get(cursor, record), content); // an open BLOB doesn't change
        cursor.FreeAllBlobs(true);
    }
    static void Goto(TKarteiCursor& cursor, int nr) {
        TestRecord key(cursor);
        cursor.SetIndexPos(1);
        ASSERT_TRUE(cursor.Find(false, key.Set("Nr", nr), 1, false, 0, nullptr));
    }
    // Returns the content as another session reads it, which has nothing of it in memory.
    TContent Stored(int nr, int field = Notiz) {
        TKarteiCursor& cursor = FDatabase.Open("T", 7);
        Goto(cursor, nr);
        TestRecord record(cursor);
        cursor.GetCurrentRecord(record);
        const TContent content = Get(cursor, record, field);
        EXPECT_EQ(record.IsNull(field == Notiz ? "Notiz" : "Bild"), content.Bytes.empty());
        cursor.CloseCursor();
        return content;
    }
    static void Edit(TKarteiCursor& cursor, std::uint8_t* record, int nr) {
        Goto(cursor, nr);
        cursor.GetCurrentRecord(record);
        // The call with true starts the edit that ModifyRecord or CancelRecord ends.
        EXPECT_EQ(cursor.GetCurrentRecord(record, true), 0);
    }
    static void Change(TKarteiCursor& cursor, int nr, const TContent& content) {
        TestRecord record(cursor);
        Edit(cursor, record, nr);
        Put(cursor, record, content);
        cursor.ModifyRecord(record);
        cursor.FreeAllBlobs(true);
    }

    static const int Notiz = 2;
    static const int Bild = 3;
    TestDatabase FDatabase;
};

// A block of 512 bytes holds 494 bytes of the content.
TEST_F(Blobs, AreReadBackWholeAroundTheBlockLimits) {
    for (const int compression : {0, 6}) {
        if (compression) FDatabase.NewCursor("T").DeleteTable();
        Create(compression);
        TKarteiCursor& cursor = FDatabase.Open("T");
        const int sizes[] = {0, 1, 493, 494, 495, 988, 989, 20000, 3};
        for (const int size : sizes) Add(cursor, size, Content(size));
        for (const int size : sizes) EXPECT_EQ(Stored(size), Content(size)) << size;
        if (!compression) {
            // Sizes 1, 493, 494 and 3 take one block each, 495 and 988 two, 989 three and 20000
            // forty-one, as 40 * 494 is just 19760. The sum holds for uncompressed contents only.
            EXPECT_EQ(Working(cursor).PhysicalBlocksUsed(), 4 + 2 * 2 + 3 + 41);
        }
        // The record grows, shrinks, becomes empty and grows again, so its chain is both
        // lengthened and cut. The neighbours checked below must not lose their blocks by that.
        for (const int size : {20000, 495, 0, 989, 494, 20000}) {
            Change(cursor, 494, Content(size, 5));
            EXPECT_EQ(Stored(494), Content(size, 5)) << size;
        }
        EXPECT_EQ(Stored(495), Content(495));
        EXPECT_EQ(Stored(493), Content(493));
        cursor.CloseCursor();
    }
}

TEST_F(Blobs, NewRecordTakesOverTheBlocksOfTheDeletedOne) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    Add(cursor, 1, Content(2000));
    Add(cursor, 2, Content(700, 1));
    const int used = Working(cursor).PhysicalBlocksUsed();
    const auto replace = [&](int oldNr, int newNr, const TContent& content) {
        Goto(cursor, oldNr);
        TestRecord record(cursor);
        cursor.GetCurrentRecord(record);
        cursor.DeleteRecord(record);
        Add(cursor, newNr, content);
        EXPECT_EQ(Stored(newNr), content);
    };
    // The 2000 bytes of record 1 took 5 blocks. Record 3 has no BLOB and must not make them
    // unusable: the 1900 bytes of record 4 then need 4 of them.
    replace(1, 3, {});
    replace(3, 4, Content(1900, 2));
    EXPECT_EQ(Working(cursor).PhysicalBlocksUsed(), used);
    // 2500 bytes need 6 blocks: the 5 from before and one new.
    replace(4, 5, Content(2500, 3));
    EXPECT_EQ(Working(cursor).PhysicalBlocksUsed(), used + 1);
    EXPECT_EQ(Stored(2), Content(700, 1));
}

TEST_F(Blobs, AnotherUsersNewContentIsRead) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    TKarteiCursor& other = FDatabase.Open("T", 1);
    Add(cursor, 1, Content(600));
    Add(cursor, 2, Content(600));
    other.Refresh();
    Goto(other, 1);
    TestRecord first(other), second(other);
    other.GetCurrentRecord(first);
    Goto(other, 2);
    other.GetCurrentRecord(second);

    // The buffers first and second are now out of date. Reading through them must give the new
    // content or an error, not what was there when the records were read.
    Change(cursor, 1, Content(3000, 4));
    Goto(cursor, 2);
    TestRecord record(cursor);
    cursor.GetCurrentRecord(record);
    cursor.DeleteRecord(record);
    EXPECT_EQ(Get(other, first), Content(3000, 4));
    EXPECT_EQ(EngineErrorOf([&] { Get(other, second); }), KARTEI_KEYORRECDELETED);
}

TEST_F(Blobs, AreReadWholeWhileAnotherUserRewritesThem) {
    Create();
    std::vector<TContent> versions;
    // The lengths lie between 100 and 5099 and are all different, since 137 and 5000 have no
    // common divisor. This tells even versions 0 and 255 apart, whose patterns are the same.
    for (int n = 0; n <= 300; n++) versions.push_back(Content(100 + n * 137 % 5000, n));
    TKarteiCursor& cursor = FDatabase.Open("T");
    TKarteiCursor& other = FDatabase.Open("T", 1);
    Add(cursor, 1, versions[0]);
    other.Refresh();
    // Declared after the versions and cursors, so that its destructor stops and joins the writer
    // before these are destroyed.
    const std::jthread writer([&](const std::stop_token& stop) {
        for (std::size_t n = 0; !stop.stop_requested(); n++)
            Change(other, 1, versions[n % versions.size()]);
    });
    std::set<std::ptrdiff_t> seen;
    TestRecord record(cursor);
    for (int round = 0; seen.size() < 20; round++) {
        if (round % 2) cursor.Refresh(); // otherwise the record can be older than the BLOB
        Goto(cursor, 1);
        cursor.GetCurrentRecord(record);
        // Content that matches none of the versions gives the index versions.size(), which the
        // last check looks for. Going on until 20 indexes are seen makes sure that the writer was
        // at work between the reads.
        seen.insert(std::find(versions.begin(), versions.end(), Get(cursor, record)) -
                    versions.begin());
    }
    EXPECT_FALSE(seen.contains(static_cast<std::ptrdiff_t>(versions.size())));
}

TEST_F(Blobs, OpenBlobIsSharedByItsUsers) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    Add(cursor, 1, {"Start 10:00"});
    Goto(cursor, 1);
    TestRecord record(cursor);
    cursor.GetCurrentRecord(record);
    int block = 0, handle = 0;
    // The field of a closed BLOB holds a block number. While the BLOB is open, a negative handle
    // stands there instead, and the last FreeBlob puts the number back.
    cursor.GetField(Notiz, record, &block);
    cursor.OpenBlob(Notiz, record, bmRead);
    cursor.GetField(Notiz, record, &handle);
    EXPECT_LT(handle, 0);

    char buffer[20] = {};
    EXPECT_EQ(cursor.GetBlob(Notiz, record, 6, buffer, 20), 5);
    EXPECT_STREQ(buffer, "10:00");
    for (const int nowhere : {-1, 11, 500})
        EXPECT_EQ(cursor.GetBlob(Notiz, record, nowhere, buffer, 20), 0);
    cursor.PutBlob(Notiz, record, 0, "Ziel", 4); // no effect: open for reading only
    EXPECT_EQ(cursor.GetBlobSize(Notiz, record), 11);

    // The second open adds the right to write to the BLOB that is already open and counts as a
    // second user, so two calls of FreeBlob are needed below.
    EXPECT_EQ(cursor.OpenBlob(Notiz, record, bmReadWrite), 11);
    // Writing 2 bytes past the end fills positions 11 and 12 with zeros and makes the length 14.
    cursor.PutBlob(Notiz, record, 13, "!", 1);
    EXPECT_EQ(cursor.GetBlob(Notiz, record, 0, buffer, 20), 14);
    EXPECT_EQ(std::string(buffer, 14), std::string("Start 10:00\0\0!", 14));

    cursor.FreeBlob(Notiz, record);
    EXPECT_TRUE(cursor.ValidBlobHandle(Notiz, record));
    cursor.FreeBlob(Notiz, record);
    EXPECT_FALSE(cursor.ValidBlobHandle(Notiz, record));
    int after = 0;
    cursor.GetField(Notiz, record, &after);
    EXPECT_EQ(after, block);
    EXPECT_EQ(EngineErrorOf([&] { cursor.FreeBlob(Notiz, record); }), KARTEI_INVALIDBLOBHANDLE);
    EXPECT_EQ(EngineErrorOf([&] { cursor.OpenBlob(1, record, bmRead); }), KARTEI_NOTABLOB);
    const int stale = -200;
    cursor.PutField(Notiz, record, &stale);
    EXPECT_EQ(EngineErrorOf([&] { cursor.OpenBlob(Notiz, record, bmRead); }),
              KARTEI_INVALIDBLOBOFFSET);
}

// Several records are being edited through one cursor. Each must be written with its own BLOBs.
TEST_F(Blobs, StayWithTheirRecords) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    TestRecord first(cursor), second(cursor);
    first.Set("Nr", 1);
    second.Set("Nr", 2);
    Put(cursor, first, {"eins"});
    Put(cursor, second, {"zwei"});
    Put(cursor, second, Content(1200), Bild);
    // Both records have open BLOBs and are posted in the reverse order of editing, so the cursor
    // must find the BLOBs by record buffer and not by field or last use.
    cursor.AppendRecord(second);
    cursor.AppendRecord(first);
    EXPECT_EQ(Stored(1), TContent{"eins"});
    EXPECT_EQ(Stored(1, Bild), TContent{""});
    EXPECT_EQ(Stored(2), TContent{"zwei"});
    EXPECT_EQ(Stored(2, Bild), Content(1200));

    cursor.FreeAllBlobs(true);
    Edit(cursor, first, 1);
    // No BLOB is open here. The field still holds its block number, and the content must stay with
    // the record under its new key.
    cursor.ModifyRecord(first.Set("Nr", 3));
    EXPECT_EQ(Stored(3), TContent{"eins"});
}

TEST_F(Blobs, FieldSetToNullIsEmpty) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    Add(cursor, 1, {"alt"});
    TestRecord record(cursor);
    Edit(cursor, record, 1);
    cursor.PutField(Notiz, record, nullptr);
    cursor.ModifyRecord(record);
    EXPECT_EQ(Stored(1), TContent{""});
}

TEST_F(Blobs, CancelledChangesAreForgotten) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T");
    Add(cursor, 1, {"alt"});
    TestRecord record(cursor);
    Edit(cursor, record, 1);
    Put(cursor, record, {"neu"});
    cursor.OpenBlob(Bild, record, bmRead);
    cursor.CancelRecord();
    cursor.CancelAllBlobs(record);
    EXPECT_FALSE(cursor.ValidBlobHandle(Bild, record));
    EXPECT_TRUE(cursor.ValidBlobHandle(Notiz, record)); // it was changed, so its user closes it
    cursor.FreeBlob(Notiz, record);
    // If the cancelled text were still waiting for the next posted record, it would end up in this
    // one.
    Add(cursor, 2, {""});
    EXPECT_EQ(Stored(1), TContent{"alt"});
    EXPECT_EQ(Stored(2), TContent{""});
}

// The second of two BLOBs can't be written. The first one must not be left as a part of the new
// record.
TEST_F(Blobs, FailedWriteChangesNoBlob) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T", 0, true);
    TestRecord record(cursor);
    record.Set("Nr", 1);
    Put(cursor, record, Content(900));
    Put(cursor, record, Content(900, 1), Bild);
    cursor.AppendRecord(record);
    cursor.FreeAllBlobs(true);
    const int used = Working(cursor).PhysicalBlocksUsed();

    Edit(cursor, record, 1);
    int first = 0;
    // Has to be read before Put, which replaces the block number in the field with a handle.
    cursor.GetField(Bild, record, &first);
    Put(cursor, record, Content(3000, 2));
    Put(cursor, record, Content(2000, 3), Bild);
    const int next = cursor.GetTableBlock(first)->NextNumber();
    cursor.GetTableBlock(first)->SetNextNumber(first); // a chain that leads back to its start
    EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(record); }), KARTEI_MEMOCORRUPT);

    // After the repair, the same record can be posted again: none of the input is lost.
    cursor.GetTableBlock(first)->SetNextNumber(next);
    // Needs a buffer of its own: reading through record would give the open BLOBs with the new
    // content instead of the stored one.
    TestRecord stored(cursor);
    EXPECT_EQ(cursor.GetCurrentRecord(stored), 0);
    EXPECT_EQ(Get(cursor, stored), Content(900));
    EXPECT_EQ(Get(cursor, stored, Bild), Content(900, 1));
    cursor.ModifyRecord(record);
    EXPECT_EQ(cursor.GetCurrentRecord(stored), 0);
    EXPECT_EQ(Get(cursor, stored), Content(3000, 2));
    EXPECT_EQ(Get(cursor, stored, Bild), Content(2000, 3));
    // Notiz grows from 2 to 7 blocks and Bild from 2 to 5. The failed attempt must not have used
    // up more.
    EXPECT_EQ(Working(cursor).PhysicalBlocksUsed(), used + 5 + 3);
}

TEST_F(Blobs, DamagedChainsAreReported) {
    Create();
    TKarteiCursor& cursor = FDatabase.Open("T", 0, true);
    Add(cursor, 1, Content(2000));
    Goto(cursor, 1);
    TestRecord record(cursor);
    cursor.GetCurrentRecord(record);
    int first = 0;
    cursor.GetField(Notiz, record, &first);
    // Gives a block another successor and returns the error of reading, 0 if there is none. The
    // change stays in place, so a later case starts from it.
    const auto errorWithNext = [&](int number, int next) {
        cursor.GetTableBlock(number)->SetNextNumber(next);
        return EngineErrorOf([&] { Get(cursor, record); });
    };
    EXPECT_EQ(errorWithNext(first, first), KARTEI_MEMOCORRUPT);
    EXPECT_EQ(errorWithNext(first, 999), KARTEI_MEMOCORRUPT);
    // The chain ends after 494 of the 2000 bytes.
    EXPECT_EQ(errorWithNext(first, 0), KARTEI_ENDOFBLOB);
    // Restores the chain, whose blocks follow one another because the table has no other BLOB.
    EXPECT_EQ(errorWithNext(first, first + 1), 0);
    // A ring of two blocks, which comparing a block with its direct successor wouldn't find.
    EXPECT_EQ(errorWithNext(first + 1, first), KARTEI_MEMOCORRUPT);
    cursor.GetTableBlock(first)->SetTotalLength(1 << 30);
    EXPECT_EQ(EngineErrorOf([&] { Get(cursor, record); }), KARTEI_MEMOCORRUPT);
    cursor.GetTableBlock(first)->SetSignature(99);
    EXPECT_EQ(EngineErrorOf([&] { Get(cursor, record); }), KARTEI_MEMOCORRUPT);
    // A record with a damaged BLOB can still be deleted.
    cursor.DeleteRecord(record);
    EXPECT_EQ(cursor.RecordCount(), 0);
}

} // namespace
} // namespace kartei
