// Lost connections, wrong replies, and a server that stops.

#include "RemoteTable.h"
#include "base/Abort.h"
#include "engine/filter/CursorConditions.h"

#include <future>

namespace kartei {
namespace {

const int Lost = KARTEI_REMOTECOMMLOST;

// CutAfter lets the request through and loses the reply. The record has been appended, so the
// client must report the error and not send the request again, or it would be stored twice.
TEST_F(RemoteTable, LostReplyIsReportedAndNothingHappensTwice) {
    TKarteiCursor& cursor = Open(Database());
    Line.CutAfter(REQUEST_APPENDRECORD);
    EXPECT_EQ(EngineErrorOf([&] { Append(cursor, 31); }), Lost);
    EXPECT_EQ(Line.Count(REQUEST_APPENDRECORD), 1);
    EXPECT_EQ(StoredCount(), 31);

    Goto(cursor, 5);
    Line.CutAfter(REQUEST_GETNEXTRECORD);
    EXPECT_EQ(EngineErrorOf([&] { Next(cursor); }), Lost);
    // The lost step doesn't count: the client is still at record 5, so the next one is 6 and not
    // 7.
    EXPECT_EQ(Next(cursor), 6);

    Line.CutAfter(REQUEST_GETCURRECORD); // changes nothing, so it is sent again
    TestRecord record(cursor);
    EXPECT_EQ(cursor.GetCurrentRecord(record), 0);
    EXPECT_EQ(record.Number("Nr"), 6);
}

// After each lost reply the server may have made the change, but the client hasn't. The next
// request must restore the client's view: all 30 records, starting with 1. An active filter would
// leave 10 records, the range only one.
TEST_F(RemoteTable, ALostReplyLeavesIndexRangeAndFiltersUnchanged) {
    TKarteiCursor& cursor = Open(Database());
    const int filter = AddFilter(cursor, "Nr > 20");
    TestRecord key(cursor);
    key.Set("Nr", 25);
    const std::pair<TKarteiRequestCode, std::function<void()>> changes[] = {
        {REQUEST_SETINDEXNAME, [&] { cursor.SetIndexName("Name"); }},
        {REQUEST_SETRANGE, [&] { cursor.SetRange(false, key, 1, key, 1); }},
        {REQUEST_ACTIVATEFILTER, [&] { cursor.ActivateFilter(filter); }},
        {REQUEST_DROPFILTER, [&] { cursor.DropFilter(filter); }}};
    for (const auto& [code, change] : changes) {
        Line.CutAfter(code);
        EXPECT_EQ(EngineErrorOf(change), Lost) << code;
        cursor.SetToBegin();
        EXPECT_EQ(Next(cursor), 1) << code;
        EXPECT_EQ(cursor.RecordCount(), 30) << code;
    }
}

TEST_F(RemoteTable, LocksWhoseRepliesAreLostAreReleased) {
    TKarteiDatabaseManager& database = Database();
    TKarteiCursor& cursor = Open(database);
    TKarteiCursor& other = Open(Database(S.Settings()));
    TestRecord record = Goto(cursor, 1);
    // The request through cursor reconnects the client, and only then can the server release what
    // the client doesn't know it holds. The other client connects without the line, so the cuts
    // don't affect it.
    const auto othersCanWrite = [&] {
        cursor.TableSize(); // any request
        return EngineErrorOf([&] { other.ModifyRecord(Goto(other, 1)); }) == 0;
    };
    Line.CutAfter(REQUEST_GETCURRECORD);
    EXPECT_EQ(EngineErrorOf([&] { cursor.GetCurrentRecord(record, true); }), Lost);
    EXPECT_TRUE(othersCanWrite());
    Line.CutAfter(REQUEST_LOCKTABLE);
    EXPECT_EQ(EngineErrorOf([&] { cursor.LockTable(); }), Lost);
    EXPECT_TRUE(othersCanWrite());

    Line.CutAfter(REQUEST_STARTTRANS);
    EXPECT_EQ(EngineErrorOf([&] { database.StartTransaction(); }), Lost);
    Append(cursor, 31);
    // The record is visible to others at once, so no transaction has been left open by the lost
    // reply.
    EXPECT_EQ(StoredCount(), 31);

    database.StartTransaction();
    Append(cursor, 32);
    // The server doesn't get the request and still holds record 32 in a transaction. It must roll
    // this back before it stores 33, which makes 30 + 31 and 33 = 32 records.
    Line.CutBefore(REQUEST_ROLLBACKTRANS);
    database.RollbackTransaction();
    Append(cursor, 33);
    EXPECT_EQ(StoredCount(), 32);

    // Closed first, so that only the cursor whose close request is lost could stand in the way of
    // the last Open.
    other.CloseCursor();
    Line.CutBefore(REQUEST_CLOSECURSOR);
    cursor.CloseCursor();
    EXPECT_EQ(Open(database, true).RecordCount(), 32);
}

TEST_F(RemoteTable, AFilterIsAskedAgainAfterALostConnection) {
    TKarteiCursor& cursor = Open(Database());
    bool cuts = false;
    const auto isEven = [&](TKarteiCursor&, const std::uint8_t*, int number) {
        // The exchange clears the flag, so the connection is cut only once, in the middle of the
        // questions.
        if (number == 10 && std::exchange(cuts, false))
            cursor.Session().Remote()->ChaosDisconnect();
        return number % 2 == 0;
    };
    cursor.ActivateFilter(cursor.AddFilter(TKarteiFilterEvent(isEven), false));
    cuts = true;
    EXPECT_EQ(EngineErrorOf([&] { cursor.Refresh(); }), Lost);
    cursor.SetToEnd();
    EXPECT_EQ(Prior(cursor), 30);
    // An interrupted round of questions must not leave half an answer: 15 of the 30 numbers are
    // even.
    EXPECT_EQ(cursor.RecordCount(), 15);
}

TEST_F(RemoteTable, AlteringATableStopsIfADataLossIsNotAccepted) {
    TKarteiCursor& cursor = NewCursor(Database());
    cursor.Exclusive = true;
    TKarteiTableDefinition narrow = Structure();
    // One character is too short for names such as 98, so data would be lost. Abort in the handler
    // must leave the table as it was.
    narrow.Fields[1].Length = 1;
    narrow.SecondaryIndexes[0].KeyUnique = true;
    cursor.OnDataLost = [](auto, auto&, bool&, bool&) { Abort(); };
    EXPECT_EQ(EngineErrorOf([&] { AlterTable(cursor, narrow, true); }), Lost);
    cursor.OpenCursor();
    EXPECT_EQ(cursor.RecordCount(), 30);
    EXPECT_EQ(Goto(cursor, 1).Text("Name"), "98");
}

TEST_F(RemoteTable, WrongLengthsInAReplyAreAnError) {
    TKarteiDatabaseManager& database = Database();
    TKarteiCursor& cursor = Open(database);
    TestRecord record = Goto(cursor, 1);
    std::vector<std::uint8_t> records(2 * cursor.RecordSize());
    int count = 0;
    const std::pair<TKarteiRequestCode, std::function<void()>> calls[] = {
        {REQUEST_OPENCURSOR, [&] { Open(Database()); }},
        {REQUEST_GETNEXTRECORD, [&] { Next(cursor); }},
        {REQUEST_SETTOEND, [&] { cursor.SetToEnd(); }},
        {REQUEST_SETINDEXNAME, [&] { cursor.SetIndexName("Name"); }},
        {REQUEST_FIND, [&] { Goto(cursor, 3); }},
        {REQUEST_OPENBLOB, [&] { cursor.OpenBlob(3, record, bmRead); }},
        {REQUEST_READFIRSTRECORDBLOCK,
         [&] { cursor.ReadFirstRecordBlock(count = 2, records.data(), nullptr); }}};
    // The faults remove the last byte or overwrite the first four with -1 or the largest int, so a
    // length that the client trusts is negative or far beyond the reply.
    const std::function<void(TKarteiBytes&)> faults[] = {
        [](TKarteiBytes& body) { body.pop_back(); },
        [](TKarteiBytes& body) { StoreValue(body.data(), -1); },
        [](TKarteiBytes& body) { StoreValue(body.data(), INT32_MAX); }};
    for (const auto& [code, call] : calls) {
        for (const auto& fault : faults) {
            cursor.TableSize(); // restores the client's state on the server first
            Line.ChangeReply(code, fault);
            EXPECT_EQ(EngineErrorOf(call), KARTEI_UNCOMPRESS) << code;
        }
    }
    EXPECT_EQ(Goto(cursor, 8).Number("Nr"), 8);
}

TEST_F(RemoteTable, SessionThatEndsRollsBack) {
    TKarteiDatabaseManager& database = Database();
    database.StartTransaction({"Teiln"});
    Append(Open(database), 31);
    // Ending the session must roll back record 31 and free the table, or the local cursor couldn't
    // append. With 32 there are 31 records.
    EXPECT_TRUE(S.Server().RemoveServerSession(database.Session().Remote()->RemoteID()));
    TKarteiCursor& cursor = Open(Local);
    Append(cursor, 32);
    EXPECT_EQ(cursor.RecordCount(), 31);
}

// Both clients would wait for their locks longer than the test may take.
TEST_F(RemoteTable, ServerStopsWhileClientsWaitForLocks) {
    TKarteiCursor& editor = Open(Database());
    TKarteiDatabaseManager& starter = Database();
    editor.Session().LockRetries = 255;
    editor.Session().LockWait = 60000;
    S.Engine.TransLockTimeout = 3600;
    TestRecord record = Goto(editor, 1);
    TKarteiCursor& holder = Open(Local);
    Local.StartTransaction();
    // This lock and the open transaction make both clients wait: one for the record, the other for
    // its own transaction.
    holder.GetCurrentRecord(Goto(holder, 1), true);

    auto edit = std::async(std::launch::async, [&] {
        return EngineErrorOf([&] { editor.GetCurrentRecord(record, true); });
    });
    auto start = std::async(std::launch::async,
                            [&] { return EngineErrorOf([&] { starter.StartTransaction(); }); });
    // Both requests must have passed the line before the server is stopped, or the test wouldn't
    // reach the waits.
    ASSERT_TRUE(Eventually([&] {
        return Line.Count(REQUEST_GETCURRECORD) > 0 && Line.Count(REQUEST_STARTTRANS) > 0;
    }));
    EXPECT_EQ(edit.wait_for(std::chrono::milliseconds(200)), std::future_status::timeout);
    // The stop must interrupt the waits. Both clients then get a lost connection instead of a lock
    // error.
    S.Server().StopMainServer();
    EXPECT_EQ(edit.get(), Lost);
    EXPECT_EQ(start.get(), Lost);
}

} // namespace
} // namespace kartei
