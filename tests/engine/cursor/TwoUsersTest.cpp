// Two users of the same table: two sessions of this program, or two processes.

#include "engine/maintenance/IndexCheck.h"
#include "support/engine/CursorTable.h"
#include "support/engine/SecondProcess.h"

#include <gtest/gtest.h>

#include <random>

namespace kartei {
namespace {

// A and B are cursors of two sessions on one table. In most tests both read a record, A changes or
// deletes it, and B then works with its outdated buffer. The parameter is the lock protocol, which
// decides whether a conflict shows when the edit begins or when it is posted.
class TwoUsers : public testing::TestWithParam<TKarteiLockProtocol> {
protected:
    TwoUsers() {
        for (const int nr : {1, 2, 2, 3}) Append(A, nr, "Alt");
        for (TKarteiCursor* cursor : {&A, &B}) cursor->SetIndexName("Nr");
    }
    // Session 0 creates the table, so it must be opened before session 1. The member A is
    // therefore declared before B. Few retries keep a refused lock from taking long.
    TKarteiCursor& OpenTable(int session) {
        if (session == 0)
            FDatabase.Create("T", TestTable()
                                      .Field("Nr", dtInteger)
                                      .Field("Name", dtString, 20)
                                      .Field("Notiz", dtBlob, 0, subMemo)
                                      .Index("Nr", {"Nr"})
                                      .Index("Name", {"Name"}));
        FDatabase.Session(session).LockProtocol = GetParam();
        FDatabase.Session(session).LockRetries = 2;
        return FDatabase.Open("T", session);
    }
    static bool IsPessimistic() { return GetParam() == lpPessimistic; }

    static void Append(TKarteiCursor& cursor, int nr, std::string_view name) {
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", name));
    }
    // Refreshes first, so that the changes of the other user are seen. The record supplies the
    // number to search for and then receives the record found.
    static TestRecord Read(TKarteiCursor& cursor, int nr) {
        cursor.Refresh();
        TestRecord record(cursor);
        EXPECT_TRUE(cursor.Find(false, record.Set("Nr", nr), 1, false, 0, record));
        return record;
    }
    // The buffer must hold the record as it was last read. If the stored record has changed since
    // then, the edit is refused with KARTEI_KEYORRECDELETED.
    static int BeginEdit(TKarteiCursor& cursor, TestRecord& record) {
        return EngineErrorOf([&] { cursor.GetCurrentRecord(record, true); });
    }
    static int Post(TKarteiCursor& cursor, TestRecord& record) {
        return EngineErrorOf([&] { cursor.ModifyRecord(record); });
    }
    static int Delete(TKarteiCursor& cursor, TestRecord& record) {
        return EngineErrorOf([&] { cursor.DeleteRecord(record); });
    }
    static void PutMemo(TKarteiCursor& cursor, TestRecord& record, std::string_view text) {
        cursor.OpenBlob(3, record, bmReadWrite);
        cursor.PutBlob(3, record, 0, text.data(), static_cast<int>(text.size()));
    }
    // Reads through B in the order of its active index, "Nr", and leaves B behind the last record.
    std::string Names() {
        std::string names;
        TestRecord record(B);
        B.Refresh();
        B.SetToBegin();
        while (B.GetNextRecord(record) == 0) names += record.Text("Name") + " ";
        return names;
    }

    TestDatabase FDatabase;
    TKarteiCursor& A = OpenTable(0);
    TKarteiCursor& B = OpenTable(1);
};

TEST_P(TwoUsers, SecondEditorLosesAndChangesNothing) {
    TestRecord a = Read(A, 1);
    TestRecord b = Read(B, 1);
    ASSERT_EQ(BeginEdit(A, a), 0);
    // The pessimistic protocol locks the record when the edit begins. With the optimistic one both
    // edits begin, and the first to post wins. After A has posted, its lock is gone, but B is
    // still refused because its buffer is old.
    EXPECT_EQ(BeginEdit(B, b), IsPessimistic() ? KARTEI_RECLOCKFAILED : 0);
    ASSERT_EQ(Post(A, a.Set("Name", "Neu")), 0);
    if (IsPessimistic())
        EXPECT_EQ(BeginEdit(B, b), KARTEI_KEYORRECDELETED);
    else
        EXPECT_EQ(Post(B, b.Set("Name", "Verloren")), KARTEI_KEYORRECDELETED);
    B.CancelRecord();
    EXPECT_EQ(Names(), "Neu Alt Alt Alt ");

    TestRecord seen = Read(B, 1); // now B has read the current record
    ASSERT_EQ(BeginEdit(B, seen), 0);
    EXPECT_EQ(Post(B, seen.Set("Name", "Zwei")), 0);
    EXPECT_EQ(Names(), "Zwei Alt Alt Alt ");
}

// The search notices that the table has changed, but not which record.
TEST_P(TwoUsers, SearchBeforeTheEditHidesNoChange) {
    TestRecord a = Read(A, 1);
    TestRecord b = Read(B, 1);
    ASSERT_EQ(BeginEdit(A, a), 0);
    ASSERT_EQ(Post(A, a.Set("Name", "Neu")), 0);

    const std::uint16_t name[] = {2};
    // There is no Refresh before this search, so the search itself is the first to meet A's
    // change. The buffer b is still the old one, and the edit must be refused.
    EXPECT_FALSE(B.Locate(name, TestRecord(B).Set("Name", "Niemand"), false, 0, nullptr));
    EXPECT_EQ(BeginEdit(B, b), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(Names(), "Neu Alt Alt Alt ");
}

TEST_P(TwoUsers, EditedRecordCanBeDeletedOnlyInOptimisticMode) {
    TestRecord a = Read(A, 1);
    TestRecord b = Read(B, 1);
    ASSERT_EQ(BeginEdit(A, a), 0);
    // A's lock prevents the deletion. Without a lock it succeeds, and A finds out when it posts.
    EXPECT_EQ(Delete(B, b), IsPessimistic() ? KARTEI_RECLOCKFAILED : 0);
    EXPECT_EQ(Post(A, a.Set("Name", "Neu")), IsPessimistic() ? 0 : KARTEI_KEYORRECDELETED);
    A.CancelRecord();
    EXPECT_EQ(Names(), IsPessimistic() ? "Neu Alt Alt Alt " : "Alt Alt Alt ");
}

// After the deletion, the cursor is on the next record, which has the same values. It must not be
// deleted instead.
TEST_P(TwoUsers, TwinOfADeletedRecordIsLeftAlone) {
    TestRecord a = Read(A, 2);
    // Both searches must stop at the same one of the two records with the number 2.
    TestRecord b = Read(B, 2);
    ASSERT_EQ(Delete(A, a), 0);
    EXPECT_EQ(Delete(B, b), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(BeginEdit(B, b), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(Names(), "Alt Alt Alt ");
    Append(A, 2, "Alt"); // reuses the free position
    // The new record has the values and the position of the deleted one, so neither is enough to
    // recognise a record.
    EXPECT_EQ(Delete(B, b), KARTEI_KEYORRECDELETED);
}

TEST_P(TwoUsers, MemoChangedDuringAnEditIsNoticed) {
    TestRecord a = Read(A, 1);
    TestRecord b = Read(B, 1);
    if (IsPessimistic()) return; // in this mode, the second editor is refused earlier
    ASSERT_EQ(BeginEdit(B, b), 0);
    ASSERT_EQ(BeginEdit(A, a), 0);
    PutMemo(A, a, "Neue Notiz");
    // Only the memo has changed, no other field. This must still count as a change of the record.
    ASSERT_EQ(Post(A, a), 0);
    EXPECT_EQ(Post(B, b.Set("Name", "Verloren")), KARTEI_KEYORRECDELETED);
    B.CancelRecord();
    EXPECT_EQ(Names(), "Alt Alt Alt Alt ");
}

TEST_P(TwoUsers, RecordWithANewMemoIsNotDeletedUnseen) {
    TestRecord a = Read(A, 1);
    TestRecord b = Read(B, 1);
    ASSERT_EQ(BeginEdit(A, a), 0);
    PutMemo(A, a, "Neue Notiz");
    ASSERT_EQ(Post(A, a), 0);
    // A's edit is over, so no lock is involved and both protocols give the same code. The deletion
    // is refused because b is older than the memo.
    EXPECT_EQ(Delete(B, b), KARTEI_KEYORRECDELETED);
    TestRecord seen = Read(B, 1);
    EXPECT_EQ(Delete(B, seen), 0);
    EXPECT_EQ(Names(), "Alt Alt Alt ");
}

// While a record is being edited, other records are added and deleted, and a filter changes its
// result.
TEST_P(TwoUsers, EditStaysWithItsRecord) {
    bool hidden = false;
    A.ActivateFilter(A.AddFilter(
        [&](TKarteiCursor&, const std::uint8_t* record, int) {
            // "Nr" is the first field; the 1 skips its null flag. Once hidden is true, the filter
            // drops the records with the number 2, among them the one being edited.
            return !hidden || LoadValue<std::int32_t>(record + RecordHeaderSize + 1) != 2;
        },
        false));
    TestRecord a = Read(A, 2);
    ASSERT_EQ(BeginEdit(A, a), 0);
    hidden = true;
    // Number 0 sorts before all others and moves the edited record one place on. Neither this nor
    // the filter may lead the post to another record. B has no filter, so Names still shows all
    // five.
    Append(B, 0, "Davor");
    A.Refresh();
    EXPECT_EQ(Post(A, a.Set("Name", "Neu")), 0);
    EXPECT_EQ(Names(), "Davor Alt Neu Alt Alt ");
}

INSTANTIATE_TEST_SUITE_P(, TwoUsers, testing::Values(lpPessimistic, lpOptimistic),
                         [](const auto& info) {
                             return info.param == lpPessimistic ? "Pessimistic" : "Optimistic";
                         });

// Two processes

// Adds 1 to the number in the record several times. Repeats an addition if the other process was
// faster.
void CountUp(TKarteiCursor& cursor, int times) {
    TestRecord record(cursor);
    while (times > 0) {
        cursor.SetToBegin();
        cursor.GetNextRecord(record);
        const int error = EngineErrorOf([&] {
            cursor.GetCurrentRecord(record, true);
            cursor.ModifyRecord(record.Set("Nr", record.Number("Nr") + 1));
        });
        // Ends an edit that failed halfway, so that the next round starts afresh.
        cursor.CancelRecord();
        // Counts successful additions only, so the total is exact however often the two processes
        // collide. An unexpected error ends the loop.
        if (error == 0)
            times--;
        else
            ASSERT_TRUE(error == KARTEI_KEYORRECDELETED || error == KARTEI_RECLOCKFAILED) << error;
    }
}

// Adds, changes and deletes records of this owner. Returns how many of them remain.
int WorkOn(TKarteiCursor& cursor, int steps, const std::string& owner) {
    std::mt19937 random(steps);
    int count = 0;
    TestRecord record(cursor);
    for (int i = 0; i < steps; i++) {
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", int(random() % 1000)).Set("Name", owner));
        count++;
        cursor.SetIndexName("Name");
        // The two owners have different names, so neither process touches the records of the other
        // and no conflict is expected. At least the record just added must be found; -1 makes the
        // check in TableStaysSound fail.
        if (!cursor.Find(false, record.Set("Name", owner), 1, false, 0, record)) return -1;
        if (random() % 3 == 0) {
            cursor.DeleteRecord(record);
            count--;
        } else {
            cursor.GetCurrentRecord(record, true);
            cursor.ModifyRecord(record.Set("Nr", int(random() % 1000)));
        }
    }
    return count;
}

TKarteiCursor& PeerCursor(const TPeerArguments& arguments) {
    // Static, so that the engine, the cursor and an edit in progress outlive the action that began
    // them. Later calls return the same cursor and ignore their arguments.
    static TKarteiEngineManager engine;
    static TKarteiCursor* cursor = nullptr;
    if (cursor) return *cursor;
    engine.Initialize();
    TKarteiSessionManager& session = engine.StartSession();
    session.LockWait = 1;
    session.LockRetries = 250;
    session.LockProtocol = static_cast<TKarteiLockProtocol>(std::stoi(arguments[1]));
    TKarteiDatabaseManager& database = session.OpenDatabase("WK", arguments[0], false, false);
    cursor = &database.AddCursor(std::make_unique<TKarteiCursor>(database));
    cursor->SetTableName("T");
    cursor->OpenCursor();
    return *cursor;
}
const TPeerAction countUp("count up", [](const TPeerArguments& arguments) {
    CountUp(PeerCursor(arguments), std::stoi(arguments[2]));
    return "done";
});
const TPeerAction workOn("work on", [](const TPeerArguments& arguments) {
    return std::to_string(WorkOn(PeerCursor(arguments), std::stoi(arguments[2]), "Zweiter"));
});
// Leaves the edit open on purpose. The cursor stays alive after the answer, and with it the lock
// of the pessimistic protocol.
const TPeerAction edit("edit", [](const TPeerArguments& arguments) {
    TKarteiCursor& cursor = PeerCursor(arguments);
    TestRecord record(cursor);
    cursor.GetNextRecord(record);
    cursor.GetCurrentRecord(record, true);
    return "editing";
});

class TwoProcesses : public TwoUsers {
protected:
    // Raises the 2 retries of the base class, as both processes now compete for locks all the time
    // and should wait instead of failing.
    TwoProcesses() { FDatabase.Session().LockRetries = 250; }
    TPeerArguments Arguments(int count) {
        return {FDatabase.File(""), std::to_string(GetParam()), std::to_string(count)};
    }
    TSecondProcess FPeer;
};

TEST_P(TwoProcesses, NoChangeIsLost) {
    const int times = 200;
    // By record ID, the first record stays the first while its number grows. In the order of "Nr"
    // it would soon fall behind 2 and 3, and the additions would be spread over several records.
    A.SetIndexName("");
    TestRecord record(A);
    FPeer.Start("count up", Arguments(times));
    CountUp(A, times);
    EXPECT_EQ(FPeer.Result(), "done");
    A.Refresh();
    A.SetToBegin();
    A.GetNextRecord(record);
    EXPECT_EQ(record.Number("Nr"), 1 + 2 * times);
}

TEST_P(TwoProcesses, TableStaysSound) {
    FPeer.Start("work on", Arguments(300));
    const int own = WorkOn(A, 300, "Erster");
    const int others = std::stoi(FPeer.Result());
    ASSERT_TRUE(own > 0 && others > 0);
    A.Refresh();
    // The constructor of TwoUsers has added 4 records.
    EXPECT_EQ(A.RecordCount(), 4 + own + others);
    for (int pos = 0; pos <= A.IndexCount(); pos++)
        EXPECT_TRUE(VerifyIndex(Working(A), pos, A.RecordCount())) << pos;
}

TEST_P(TwoProcesses, LocksEndWhenTheirProcessIsKilled) {
    EXPECT_EQ(FPeer.Call("edit", Arguments(0)), "editing");
    FDatabase.Session().LockRetries = 1;
    TestRecord record = Read(A, 1);
    EXPECT_EQ(BeginEdit(A, record), IsPessimistic() ? KARTEI_RECLOCKFAILED : 0);
    A.CancelRecord();
    // The process gets no chance to cancel its edit, so the lock must vanish with it. It has
    // changed nothing, which is why the record read before is still good for an edit.
    FPeer.Kill();
    EXPECT_EQ(BeginEdit(A, record), 0);
    EXPECT_EQ(Post(A, record.Set("Name", "Neu")), 0);
}

INSTANTIATE_TEST_SUITE_P(, TwoProcesses, testing::Values(lpPessimistic, lpOptimistic),
                         [](const auto& info) {
                             return info.param == lpPessimistic ? "Pessimistic" : "Optimistic";
                         });

} // namespace
} // namespace kartei
