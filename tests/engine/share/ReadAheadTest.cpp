// On a share, every file call is a round trip, so these tests count the calls.

#include "support/engine/FileCalls.h"
#include "support/engine/User.h"

#include <gtest/gtest.h>

namespace kartei {
namespace {

// Counts the file calls that a reader needs for a table of 2000 records, with and without another
// user who writes to it. The fixture fills the table through Writer and gives Reader large
// buffers. The tests then walk through the table, prefetch it or refresh it while a TFileCalls
// handler counts, and compare the count with a limit. The last test checks that both users still
// see the same rows when their writes alternate with cached reads.
const int Runners = 2000;

class ReadAhead : public testing::Test {
protected:
    ReadAhead() {
        Writer.Create("Teiln", 0);
        Writer.Closed("Teiln");
        // Fills the table while it is opened exclusively. It must be closed again afterwards, or
        // the reader couldn't open it.
        Writer.Open("Teiln", true);
        for (int nr = 1; nr <= Runners; nr++)
            Writer.Put("Teiln", nr, std::to_string(nr * 7919 % 10007), 0);
        Writer.Closed("Teiln");
        Reader.Engine.MaxDataBufferSize = Reader.Engine.MaxIndexBufferSize = 16 << 20;
    }

    // Returns the number of the reader's file calls. The other PC posts after every postEvery
    // records.
    int Walk(int postEvery) {
        TKarteiCursor& cursor = Reader.Open("Teiln");
        // Goes by name, which scatters the records: numbers 1 and 2 have the names 7919 and 5831.
        cursor.SetIndexName("Name");
        int calls = 0;
        bool isReading = true;
        const TFileCalls count(
            [&](const TFileCall&) {
                // The handler also gets the writer's calls, and adds 0 for them while isReading is
                // false.
                calls += isReading;
                return TFileCalls::Pass;
            },
            TFileCalls::WithReadsAndLocks);
        cursor.Refresh();
        cursor.SetToBegin();
        int records = 0;
        for (TestRecord record(cursor); cursor.GetNextRecord(record) == 0;) {
            if (++records % postEvery != 0) continue;
            isReading = false;
            // 7919 is the name that record 1 has from the start, so its key stays in place and the
            // walk still meets 2000 records. The changing last argument, such as 5 and then 3 for
            // records 5 and 10, makes successive posts differ.
            Writer.Put("Teiln", 1, "7919",
                       records % 7); // the writer would wait in vain for a reader's lock
            isReading = true;
        }
        EXPECT_EQ(records, Runners);
        cursor.SetIndexName("Nr");
        return calls;
    }

    TTempFolder Folder;
    TUser Writer{Folder / ""};
    TUser Reader{Folder / ""};
};

TEST_F(ReadAhead, ReadingAllRecordsTakesFewCallsEvenWithAWriter) {
    // The single post comes after the last record, so this is nearly a walk without a writer.
    EXPECT_LT(Walk(Runners), 250);
    // Here 400 posts interrupt the walk, so the limit means less than one call for each post.
    EXPECT_LT(Walk(5), 400);
}

TEST_F(ReadAhead, FetchingAllRecordsAtOnceTakesFewCalls) {
    TKarteiCursor& cursor = Reader.Open("Teiln");
    // Gives Refresh a change to find, so that the reader can't rely on what it had before.
    Writer.Put("Teiln", 1, "other", 0);
    int calls = 0;
    const TFileCalls count(
        [&](const TFileCall&) {
            ++calls;
            return TFileCalls::Pass;
        },
        TFileCalls::WithReadsAndLocks);
    cursor.Refresh();
    cursor.PrefetchAll();
    cursor.SetToBegin();
    int records = 0;
    for (TestRecord record(cursor); cursor.GetNextRecord(record) == 0;) ++records;
    EXPECT_EQ(records, Runners);
    EXPECT_LT(calls, 20);
}

TEST_F(ReadAhead, RefreshingAnUnchangedTableTakesOneCall) {
    TKarteiCursor& cursor = Reader.Open("Teiln");
    // Brings the reader up to date first, so that the counted Refresh finds nothing new.
    cursor.Refresh();
    int calls = 0;
    const TFileCalls count(
        [&](const TFileCall&) {
            ++calls;
            return TFileCalls::Pass;
        },
        TFileCalls::WithReadsAndLocks);
    cursor.Refresh();
    EXPECT_EQ(calls, 1);
    Writer.Put("Teiln", 3, "other", 0);
    // The short way must not hide a change: the reader has to see the new name.
    cursor.Refresh();
    EXPECT_EQ(Reader.NameOf("Teiln", 3), "other");
}

TEST_F(ReadAhead, ChangesOfBothPCsAreSeenAfterwards) {
    // The walk ends at 2000 records and doesn't reach the first post, so it just fills the
    // reader's buffers.
    Walk(Runners + 1);
    // Keeps no block in the cache.
    Reader.Engine.MaxDataBufferSize = Reader.Engine.MaxIndexBufferSize = 0;
    // Changes 20 records, from 1 to 1901.
    for (int nr = 1; nr <= Runners; nr += 100) Reader.Put("Teiln", nr, "own", 0);
    Reader.Open("Teiln").FlushBuffers(true, true, false, false, false);
    EXPECT_EQ(Reader.Read("Teiln"), Writer.Read("Teiln"));
    Writer.Put("Teiln", 2, "other", 0);
    EXPECT_EQ(Reader.NameOf("Teiln", 2), "other");
}

} // namespace
} // namespace kartei
