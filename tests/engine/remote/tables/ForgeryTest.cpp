// Valid requests that would damage a table or the server if they were executed.

#include "RemoteTable.h"
#include "engine/cursor/BlobSlot.h"

namespace kartei {
namespace {

const int Memo = 3;

// The record is a copy, so the caller's stays as it was. ModifyRecord must come before FreeBlob,
// as it stores the record with the blob that was just written.
void WriteMemo(TKarteiCursor& cursor, TestRecord record, const std::string& text) {
    cursor.OpenBlob(Memo, record, bmReadWrite);
    cursor.PutBlob(Memo, record, 0, text.data(), static_cast<int>(text.size()));
    cursor.ModifyRecord(record);
    cursor.FreeBlob(Memo, record);
}

// Record 2 is sent with the slot that refers to the blob of record 1. Storing it would leave two
// records sharing one blob, so both a plain change and a write through the slot must fail.
TEST_F(RemoteTable, ARecordCannotUseTheBlobOfAnotherRecord) {
    TKarteiCursor& cursor = Open(Database());
    WriteMemo(cursor, Goto(cursor, 1), "eins");
    WriteMemo(cursor, Goto(cursor, 2), "zwei");
    const TKarteiFieldDefinition& field = cursor.GetFieldDefinition(Memo);
    const TBlobSlot foreign = LoadSlot(field, Goto(cursor, 1));

    TestRecord record = Goto(cursor, 2);
    TBlobSlot own = LoadSlot(field, record);
    StoreSlot(field, record, foreign);
    EXPECT_EQ(EngineErrorOf([&] { cursor.ModifyRecord(record); }), KARTEI_KEYORRECDELETED);
    EXPECT_EQ(EngineErrorOf([&] { WriteMemo(cursor, record, "drei"); }), KARTEI_KEYORRECDELETED);
    // A wrong signature in the record's own slot does no harm: the change is accepted, and the
    // repair at the end must still succeed.
    own.Signature = 4711;
    StoreSlot(field, record, own);
    cursor.ModifyRecord(record);

    cursor.CloseCursor();
    cursor.Exclusive = true;
    EXPECT_TRUE(RepairTable(cursor, true));
}

// Each cursor has a filter that asks the client about new records. Instead of answering, the client
// reads from the next cursor, whose filter then asks too.
TEST_F(RemoteTable, TooManyNestedCallbacksCloseTheConnection) {
    TRawPeer peer(S);
    peer.Open();
    peer.Call(REQUEST_OPENDATADIR, "WK", false);
    const int database = peer.Reply.Get<int>();
    // Activating a filter makes the server ask about records already in the table. Each is
    // accepted until the request itself is finished.
    const auto answerAll = [&](int result) {
        while (result == KARTEI_REMOTECALLBACK) result = peer.Call(REQUEST_CALLBACKRESPONSE, true);
        ASSERT_EQ(result, 0);
    };
    const TKarteiPosition begin = {TKarteiBytes(5), true, false};
    std::vector<int> cursors(12);
    for (int& id : cursors) {
        peer.Call(REQUEST_CREATECURSOR, database);
        id = peer.Reply.Get<int>();
        peer.Call(REQUEST_OPENCURSOR, id, "Teiln", false, false);
        peer.Call(REQUEST_ADDCALLBACKFILTER, id, false, true);
        answerAll(peer.Call(REQUEST_ACTIVATEFILTER, id, begin, peer.Reply.Get<int>()));
    }
    TKarteiCursor& local = Open(Local);
    // None of the filters has seen this record, so the next access through each cursor has to ask
    // about it.
    Append(local, 31);

    int result = peer.Call(REQUEST_REFRESH, cursors[0], begin);
    std::size_t depth = 1;
    // Each round leaves one more question unanswered. The server must close the connection before
    // the 12 cursors are used up.
    for (; result == KARTEI_REMOTECALLBACK && depth < cursors.size(); depth++) {
        result = peer.Call(REQUEST_OPENBLOB, cursors[depth], std::uint16_t(Memo),
                           TKarteiBytes(local.RecordSize()), bmRead, true);
    }
    EXPECT_EQ(result, TRawPeer::Closed) << depth;
    // The server still serves other clients, and the table is unharmed.
    EXPECT_EQ(Open(Database()).RecordCount(), 31);
}

} // namespace
} // namespace kartei
