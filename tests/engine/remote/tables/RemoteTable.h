// A server with the table "Teiln": Nr from 1 to 30 as primary key, Name with an index, and a memo.
#pragma once

#include "engine/remote/client/RemoteCursor.h"
#include "support/engine/CursorTable.h"
#include "support/engine/RawPeer.h"

#include <gmock/gmock.h>

namespace kartei {

// Gives each test the filled table and two ways to it: Local opens the folder directly, while
// Database() logs in as a client through Line, where requests can be counted and replies changed.
class RemoteTable : public testing::Test {
protected:
    RemoteTable() {
        TKarteiCursor& cursor = NewCursor(Local);
        cursor.Exclusive = true;
        CreateTable(cursor, Structure(), false, true);
        for (int nr = 1; nr <= 30; nr++) Append(cursor, nr);
        // The exclusive cursor must be gone before a test opens the table.
        Local.RemoveCursor(cursor);
    }

    static TKarteiTableDefinition Structure() {
        return TestTable()
            .Field("Nr", dtInteger)
            .Field("Name", dtString, 10)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Primary({"Nr"})
            .Index("Name", {"Name"})
            .Definition;
    }
    TKarteiDatabaseManager& Database(const TKarteiRemoteSettings& settings) {
        TKarteiSessionManager& session = S.Client(settings);
        // Without retries a lock conflict is reported at once instead of after a wait.
        session.LockRetries = 0;
        return session.OpenDatabase("WK", "", false, false);
    }
    TKarteiDatabaseManager& Database(const std::string& user = "Admin") {
        return Database(Line.Settings(user));
    }
    static TKarteiCursor& NewCursor(TKarteiDatabaseManager& database, const char* name = "Teiln") {
        TKarteiCursor& cursor = kartei::NewCursor(database);
        cursor.SetTableName(name);
        return cursor;
    }
    static TKarteiCursor& Open(TKarteiDatabaseManager& database, bool exclusive = false) {
        TKarteiCursor& cursor = NewCursor(database);
        cursor.Exclusive = exclusive;
        cursor.OpenCursor();
        return cursor;
    }

    // The names fall from "98" for 1 to "69" for 30, so the index on Name gives the reverse order
    // of the primary key.
    static void Append(TKarteiCursor& cursor, int nr) {
        cursor.AppendRecord(TestRecord(cursor).Set("Nr", nr).Set("Name", std::to_string(99 - nr)));
    }
    // Moves the cursor as well, so the result can be passed straight to DeleteRecord or
    // ModifyRecord. A missing number fails the test but doesn't end it.
    static TestRecord Goto(TKarteiCursor& cursor, int nr) {
        TestRecord record(cursor);
        EXPECT_TRUE(cursor.Find(false, TestRecord(cursor).Set("Nr", nr), 1, false, 0, record));
        return record;
    }
    static int Next(TKarteiCursor& cursor) { // 0 at the end; the next function does the same
        TestRecord record(cursor);
        cursor.GetNextRecord(record);
        return static_cast<int>(record.Number("Nr"));
    }
    static int Prior(TKarteiCursor& cursor) {
        TestRecord record(cursor);
        cursor.GetPriorRecord(record);
        return static_cast<int>(record.Number("Nr"));
    }
    // Returns the record count that a user with direct access to the folder sees.
    int StoredCount() {
        TKarteiCursor& cursor = Open(Local);
        // Removes the cursor even if counting throws, so that no use of the table remains.
        const TKarteiScopeGuard close([&] { Local.RemoveCursor(cursor); });
        return cursor.RecordCount();
    }

    // The order of these members matters: Line and Local are initialized from S, and the
    // constructor's body already needs Local.
    TTestServer S;
    TTestLine Line{S};
    TKarteiDatabaseManager& Local =
        S.Engine.StartSession().OpenDatabase("", S.DatabaseFolder(), false, false);
};

} // namespace kartei
