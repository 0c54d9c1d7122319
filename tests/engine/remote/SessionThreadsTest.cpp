// The server needs sessions that can work on several threads at once. The preset "threads" finds
// data that they share without a lock.

#include "engine/filter/CursorConditions.h"
#include "support/engine/CursorTable.h"

#include <gtest/gtest.h>

#include <thread>

using namespace kartei;

namespace {

// Record numbers are built as thread * 1000 + round * 10 + i, so RecordsPerRound must stay at or
// below 10 and Rounds at or below 100, or two records would get the same primary key.
const int ThreadCount = 4, Rounds = 5, RecordsPerRound = 6;

// Appends one round of records for one thread, then counts that thread's records through a filter
// on the same cursor.
void WriteFilterAndCommit(TKarteiCursor& cursor, int thread, int round) {
    const std::string name = "Ort " + std::to_string(thread);
    // Rounds 1 and 3 write inside a transaction, and rounds 0, 2 and 4 without one.
    const bool inTransaction = round % 2;
    if (inTransaction) cursor.DatabaseManager().StartTransaction();
    for (int i = 0; i < RecordsPerRound; ++i) {
        TestRecord record(cursor);
        // Thread 2 in round 3 writes the numbers 2030 to 2035.
        record.Set("Nr", thread * 1000 + round * 10 + i).Set("Name", name);
        cursor.OpenBlob(3, record, bmReadWrite);
        cursor.PutBlob(3, record, 0, name.data(), static_cast<int>(name.size()));
        cursor.AppendRecord(record);
    }
    if (inTransaction) cursor.DatabaseManager().CommitTransaction(false);

    const int filter =
        AddFilter(cursor, "UPPER(Name) = 'ORT " + std::to_string(thread) + "' AND Nr >= 0");
    cursor.ActivateFilter(filter);
    // The filter admits the records of this thread alone, so what other threads add meanwhile
    // can't change the count. In round 2 it is 3 * 6 = 18.
    EXPECT_EQ(cursor.RecordCount(), (round + 1) * RecordsPerRound);
    cursor.DropFilter(filter);
}

} // namespace

TEST(SessionThreads, WriteFilterAndCommitOnOneTable) {
    for (const bool inMemory : {false, true}) {
        TestDatabase db(inMemory);
        db.Create("Teiln", TestTable()
                               .Field("Nr", dtInteger)
                               .Field("Name", dtString, 20)
                               .Field("Notiz", dtBlob, 0, subMemo)
                               .Primary({"Nr"})
                               .Index("Name", {"Name"}, {.CaseInsensitive = true}));
        db.Session(ThreadCount);
        std::vector<TKarteiCursor*> cursors(ThreadCount);
        // Each round uses new threads, since each connection moves a session to another thread.
        for (int round = 0; round < Rounds; ++round) {
            // The vector joins its threads at the end of the round, so a cursor is never used by
            // two threads at once.
            std::vector<std::jthread> threads;
            for (int i = 0; i < ThreadCount; ++i) {
                threads.emplace_back([&, i] {
                    EXPECT_NO_THROW({
                        if (!cursors[i]) cursors[i] = &db.Open("Teiln", i + 1);
                        WriteFilterAndCommit(*cursors[i], i, round);
                    });
                });
            }
        }
        for (TKarteiCursor* cursor : cursors) cursor->CloseCursor();
        // A newly opened cursor must see 4 * 5 * 6 = 120 records.
        EXPECT_EQ(db.Open("Teiln").RecordCount(), ThreadCount * Rounds * RecordsPerRound);
    }
}
