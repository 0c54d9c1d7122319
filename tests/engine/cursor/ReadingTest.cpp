/*
 * Checks how a cursor reads single records and blocks, and how blocks are refreshed, deleted,
 * added and changed. A table with a counter field is filled anew for each test; the reads go into
 * buffers owned by the test, with one bookmark per record, and are compared as a string of digits
 * such as "345". Most reads start where the previous one left the cursor, so the order of the
 * steps within a test matters. The last test moves one cursor to the record of another.
 */
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

// A table with the numbers 1 to 5.
class Reading : public testing::Test {
protected:
    void SetUp() override {
        FDatabase.Create("T", TestTable()
                                  .Field("Nr", dtInteger, 0, subAutoInc)
                                  .Field("Notiz", dtBlob, 0, subMemo)
                                  .Index("Nr", {"Nr"}, {.Unique = true}));
        FCursor = &FDatabase.Open("T");
        FCursor->SetIndexName("Nr");
        // No number is set here, so the counter field supplies 1 to 5.
        TestRecord record(*FCursor);
        for (int i = 1; i <= 5; i++) FCursor->AppendRecord(record);
    }

    // A buffer for records and their bookmarks.
    struct TBlock {
        // Fills both buffers with 0xee, so that bytes which a read leaves untouched don't pass for
        // zeros.
        explicit TBlock(TKarteiCursor& cursor, int count)
            : Cursor(cursor),
              Count(count),
              Records(count * cursor.RecordSize(), 0xee),
              Bookmarks(count * cursor.BookmarkSize(), 0xee) {}
        std::uint8_t* Record(int i) { return &Records[i * Cursor.RecordSize()]; }
        std::uint8_t* Bookmark(int i) { return &Bookmarks[i * Cursor.BookmarkSize()]; }
        TKarteiRecordHeader Header(int i) { return TKarteiCursor::RecordHeader(Record(i)); }
        std::string Numbers() { // each number with its bookmark
            std::string numbers;
            TKarteiKey key;
            for (int i = 0; i < Count; i++) {
                // The value lies behind the record header and one more byte that precedes each
                // value.
                numbers +=
                    std::to_string(LoadValue<std::int32_t>(Record(i) + RecordHeaderSize + 1));
                // The key is worked out from the record itself and compared with the bookmark in
                // the same slot, so a shift between the two buffers would show.
                Cursor.GetKeyValues(Record(i), key);
                EXPECT_EQ(Cursor.CompareBookmarks(key, Bookmark(i)), 0);
            }
            return numbers;
        }

        TKarteiCursor& Cursor;
        // Holds the room in the block before a read and the number of records delivered after it.
        // With room for 2 and only record 5 left, it becomes 1, and Numbers() stops there.
        int Count;
        std::vector<std::uint8_t> Records, Bookmarks;
    };
    // Returns 0 if there is no current record; the numbers in the table start at 1.
    int Nr() {
        TestRecord record(*FCursor);
        return FCursor->GetCurrentRecord(record) == 0 ? static_cast<int>(record.Number("Nr")) : 0;
    }

    TestDatabase FDatabase;
    TKarteiCursor* FCursor = nullptr;
};

TEST_F(Reading, StepsEndOnBothSides) {
    TestRecord record(*FCursor);
    FCursor->SetToBegin();
    EXPECT_EQ(FCursor->GetNextRecord(record), 0);
    EXPECT_EQ(record.Number("Nr"), 1);
    // The failed step clears the buffer and leaves the cursor in front of the first record, so the
    // next step gives 1 again and not 2.
    EXPECT_EQ(FCursor->GetPriorRecord(record), KARTEI_BOF);
    EXPECT_TRUE(record.IsNull("Nr"));
    EXPECT_EQ(FCursor->GetNextRecord(record), 0);
    EXPECT_EQ(record.Number("Nr"), 1);
    FCursor->SetToEnd();
    EXPECT_EQ(FCursor->GetNextRecord(nullptr), KARTEI_EOF);
    // The failed step at the end doesn't move the cursor any further: one step back gives 5.
    EXPECT_EQ(FCursor->GetPriorRecord(record), 0);
    EXPECT_EQ(record.Number("Nr"), 5);
}

TEST_F(Reading, Blocks) {
    using TRead = std::function<int(TBlock&)>;
    // Wraps a method of the cursor so that the cases can hold it; it works for the block reads
    // that share this parameter list.
    const auto with = [&](auto read) {
        return [this, read](TBlock& b) {
            return (FCursor->*read)(b.Count, b.Records.data(), b.Bookmarks.data());
        };
    };
    const auto absolute = [&](int offset) {
        return [this, offset](TBlock& b) {
            return FCursor->ReadAbsoluteRecordBlock(offset, b.Count, b.Records.data(),
                                                    b.Bookmarks.data());
        };
    };
    // The cases build on each other. After "12" and "34" only 5 is left, and going back from
    // behind the end gives "45". After "345" the cursor is on 3, so three more to the front yield
    // just "12". Blocks read backwards still hold their records in ascending order.
    const struct {
        const char* What;
        TRead Read;
        int Count;
        int Result;
        const char* Numbers;
    } cases[] = {
        {"first", with(&TKarteiCursor::ReadFirstRecordBlock), 2, 0, "12"},
        {"next", with(&TKarteiCursor::ReadNextRecordBlock), 2, 0, "34"},
        {"last part", with(&TKarteiCursor::ReadNextRecordBlock), 2, KARTEI_EOF, "5"},
        {"prior", with(&TKarteiCursor::ReadPriorRecordBlock), 2, 0, "45"},
        {"last", with(&TKarteiCursor::ReadLastRecordBlock), 3, 0, "345"},
        {"first part", with(&TKarteiCursor::ReadPriorRecordBlock), 3, KARTEI_BOF, "12"},
        {"all from the end", with(&TKarteiCursor::ReadLastRecordBlock), 9, KARTEI_BOF, "12345"},
        {"from number 1", absolute(1), 2, 0, "12"},
        {"from number 4", absolute(4), 3, KARTEI_EOF, "45"},
        {"behind the last", absolute(6), 3, KARTEI_EOF, ""},
    };
    for (const auto& c : cases) {
        // A new block is needed for each case, because the read changes Count.
        TBlock block(*FCursor, c.Count);
        EXPECT_EQ(c.Read(block), c.Result) << c.What;
        EXPECT_EQ(block.Numbers(), c.Numbers) << c.What;
    }
    FCursor->SetIndexPos(NaturalOrderPos);
    int count = 2;
    TBlock block(*FCursor, 2);
    // A forward read ends on its last record, here 4 of 3 and 4. The last block, 4 and 5, ends on
    // its first record, which is 4 again. With nullptr for the buffers only the cursor is
    // positioned.
    EXPECT_EQ(absolute(3)(block), 0);
    EXPECT_EQ(Nr(), 4);
    EXPECT_EQ(FCursor->ReadLastRecordBlock(count, nullptr, nullptr), 0);
    EXPECT_EQ(Nr(), 4);
}

TEST_F(Reading, BlocksAtABookmark) {
    // Slot i holds the record with the number i + 1 and its bookmark; the bookmarks are used for
    // the rest of the test.
    TBlock all(*FCursor, 5);
    FCursor->ReadFirstRecordBlock(all.Count, all.Records.data(), all.Bookmarks.data());
    const auto read = [&](int offset, int bookmark, bool reset) {
        TBlock block(*FCursor, 2);
        FCursor->ReadBookmarkRecordBlock(offset, all.Bookmark(bookmark), reset, block.Count,
                                         block.Records.data(), block.Bookmarks.data());
        return block.Numbers();
    };
    // Bookmark 1 belongs to record 2, so offset 1 starts at 3. With reset the cursor then returns
    // to the bookmarked record.
    EXPECT_EQ(read(1, 1, true), "34");
    EXPECT_EQ(Nr(), 2);
    EXPECT_EQ(read(0, 1, false), "23");
    // Three before record 2 would lie in front of the table, so the block starts at the first
    // record.
    EXPECT_EQ(read(-3, 1, false), "12");
    EXPECT_EQ(read(1, 4, false), "");

    FCursor->SetToBookmark(all.Bookmark(2), false);
    FCursor->DeleteRecord(all.Record(2));
    // The bookmark of a deleted record gives an empty block, although 4 and 5 still exist.
    EXPECT_EQ(read(1, 2, false), "");
    EXPECT_FALSE(FCursor->SetToBookmark(all.Bookmark(2), false));
    // With true the nearest record will do, here the one that follows the deleted 3.
    EXPECT_TRUE(FCursor->SetToBookmark(all.Bookmark(2), true));
    EXPECT_EQ(Nr(), 4);
    FCursor->RefreshRecordBlock(5, all.Records.data(), all.Bookmarks.data());
    EXPECT_EQ(all.Header(1).Status, rsActive);
    EXPECT_EQ(all.Header(2).Status, rsDeleted);
    EXPECT_EQ(all.Header(2).Number, KARTEI_KEYORRECDELETED);
    EXPECT_EQ(all.Header(3).Status, rsActive);
}

TEST_F(Reading, DeletingABlockReportsTheResultForEachRecord) {
    TBlock block(*FCursor, 3);
    FCursor->ReadFirstRecordBlock(block.Count, block.Records.data(), block.Bookmarks.data());
    // A second session stands for another user who replaces record 2 after the block has been
    // read.
    TKarteiCursor& other = FDatabase.Open("T", 1);
    other.SetIndexName("Nr");
    ASSERT_TRUE(other.SetToBookmark(block.Bookmark(1), false));
    TestRecord record(other);
    other.GetCurrentRecord(record);
    other.DeleteRecord(record);
    other.AppendRecord(record.Set("Nr", 2)); // the same number, but another record

    // The result counts the deleted records. The failure at slot 1 doesn't stop the block: slot 2
    // is still deleted.
    EXPECT_EQ(FCursor->DeleteRecordBlock(3, block.Records.data(), block.Bookmarks.data()), 2);
    EXPECT_EQ(block.Header(0).Status, rsDeleted);
    EXPECT_EQ(block.Header(1).Status, rsFailed);
    EXPECT_EQ(block.Header(1).Number, KARTEI_KEYORRECDELETED);
    EXPECT_EQ(block.Header(2).Status, rsDeleted);
    // The new record with the number 2 is left, together with 4 and 5.
    EXPECT_EQ(FCursor->RecordCount(), 3);
}

TEST_F(Reading, RecordsAreAddedAndChangedFromParameters) {
    const std::string text = "Notiz";
    const auto params = [&](int nr) {
        // For each of the two fields there is one byte, set to 1 here, and then the value: the
        // number at 1, the length of the memo at 6 and the address of its text at 10.
        std::vector<std::uint8_t> p(1 + 4 + 1 + 4 + sizeof(void*), 1);
        StoreValue(&p[1], nr);
        StoreValue(&p[6], static_cast<std::int32_t>(text.size()));
        // Only the address is stored, so the text has to outlive the call; that is why it is
        // declared outside of the lambda.
        StoreValue(&p[10], text.data());
        return p;
    };
    TestRecord record(*FCursor);
    TKarteiKey bookmark;
    EXPECT_TRUE(FCursor->AddRecordBlock(params(9).data(), record, bookmark));
    EXPECT_EQ(Nr(), 9);
    EXPECT_FALSE(FCursor->AddRecordBlock(params(1).data(), record, bookmark));
    EXPECT_EQ(TKarteiCursor::RecordHeader(record).Status, rsFailed);
    EXPECT_EQ(TKarteiCursor::RecordHeader(record).Number, KARTEI_KEYVIOL);

    EXPECT_EQ(FCursor->GetCurrentRecord(record), 0);
    EXPECT_TRUE(FCursor->UpdateRecordBlock(params(8).data(), record, bookmark));
    // OpenBlob returns the length of the memo, 5 for "Notiz".
    EXPECT_EQ(FCursor->OpenBlob(2, record, bmRead), 5);
    FCursor->FreeBlob(2, record);
    // The number 1 is taken. The refused change must give back its lock and leave the record with
    // the number 8.
    EXPECT_FALSE(FCursor->UpdateRecordBlock(params(1).data(), record, bookmark));
    EXPECT_FALSE(FCursor->RecordIsLocked());
    EXPECT_EQ(Nr(), 8);
    // Without a bookmark the record can't be found, which is reported like a deleted one.
    FCursor->ClearBookmark(bookmark);
    EXPECT_FALSE(FCursor->UpdateRecordBlock(params(7).data(), record, bookmark));
    EXPECT_EQ(TKarteiCursor::RecordHeader(record).Status, rsDeleted);

    EXPECT_EQ(FCursor->CloneCurrentRecord(record), 0);
    EXPECT_TRUE(record.IsNull("Nr")); // the counter gives the new record its own number
}

TEST_F(Reading, CursorFollowsAnother) {
    TKarteiCursor& other = FDatabase.Open("T");
    FCursor->SetToRecordNumber(3);
    other.SetToCursor(*FCursor);
    TestRecord record(other);
    other.GetCurrentRecord(record);
    EXPECT_EQ(record.Number("Nr"), 3);

    FCursor->SetToRecordNumber(4);
    // The filter hides record 4 from this cursor alone. It can't follow to that record, raises an
    // error and stays on 3.
    other.ActivateFilter(
        other.AddFilter([](TKarteiCursor&, const std::uint8_t* r,
                           int) { return LoadValue<std::int32_t>(r + RecordHeaderSize + 1) != 4; },
                        false));
    EXPECT_EQ(EngineErrorOf([&] { other.SetToCursor(*FCursor); }), KARTEI_RECNOTFOUND);
    other.GetCurrentRecord(record);
    EXPECT_EQ(record.Number("Nr"), 3);
}

} // namespace
} // namespace kartei
