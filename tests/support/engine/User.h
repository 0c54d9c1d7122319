// A PC with its own engine that works in a folder. Its tables have memos and few keys on an index
// page; "Zeiten" is encrypted.
#pragma once

#include "support/engine/CursorTable.h"

#include <map>

namespace kartei {

class TUser {
public:
    explicit TUser(const std::string& folder) {
        Engine.ReadLockTimeout = Engine.WriteLockTimeout = Engine.TransLockTimeout = 20;
        Engine.Initialize();
        TKarteiSessionManager& session = Engine.StartSession();
        session.AddPassword(Password);
        session.LockWait = 1;
        session.LockRetries = 1000;
        FDatabase = &session.OpenDatabase("WK", folder, false, false);
    }

    TKarteiDatabaseManager& Database() { return *FDatabase; }
    TKarteiCursor& Closed(const std::string& name) {
        TKarteiCursor*& cursor = FCursors[name];
        if (!cursor) cursor = &FDatabase->AddCursor(std::make_unique<TKarteiCursor>(*FDatabase));
        cursor->CloseCursor();
        cursor->SetTableName(name);
        cursor->Exclusive = true;
        return *cursor;
    }
    TKarteiCursor& Open(const std::string& name, bool exclusive = false) {
        if (FCursors.contains(name) && FCursors[name]->IsOpen()) return *FCursors[name];
        TKarteiCursor& cursor = Closed(name);
        cursor.Exclusive = exclusive;
        cursor.OpenCursor();
        cursor.SetIndexName("Nr");
        return cursor;
    }
    void Create(const std::string& name, int records) {
        TestTable table(1031, 1024);
        table.Field("Nr", dtInteger)
            .Field("Name", dtString, 200)
            .Field("Notiz", dtBlob, 0, subMemo)
            .Index("Nr", {"Nr"}, {.Unique = true})
            .Index("Name", {"Name"});
        table.Definition.Encrypted = name == "Zeiten";
        table.Definition.Password = Password;
        table.Definition.BlobBlockSize = BlobBlockSize;
        CreateTable(Closed(name), table.Definition, false, false);
        for (int nr = 1; nr <= records; nr++) Put(name, nr, "Altdorf", 600);
    }

    // Adds or overwrites the record with this number.
    void Put(const std::string& table, int nr, const std::string& name, int memoLength) {
        TKarteiCursor& cursor = Open(table);
        TestRecord record(cursor);
        const bool isThere = Find(cursor, nr, record);
        if (isThere) cursor.GetCurrentRecord(record, true);
        const TKarteiScopeGuard end([&] {
            cursor.ReleaseBlobHandles(record, fnCursor);
            cursor.CancelRecord();
        });
        const std::string memo(memoLength, name[0]);
        cursor.OpenBlob(3, record.Set("Name", name), bmReadWrite);
        cursor.TruncateBlob(3, record, 0);
        cursor.PutBlob(3, record, 0, memo.data(), memoLength);
        isThere ? cursor.ModifyRecord(record) : cursor.AppendRecord(record);
    }
    void Delete(const std::string& table, int nr) {
        TestRecord record(Open(table));
        if (Find(Open(table), nr, record)) Open(table).DeleteRecord(record);
    }
    std::string NameOf(const std::string& table, int nr) { // empty if there is no record
        TestRecord record(Open(table));
        Find(Open(table), nr, record);
        return record.Text("Name");
    }
    // Returns all records with their memos, sorted by name.
    std::string Read(const std::string& table) {
        TKarteiCursor& cursor = Open(table);
        cursor.ReadLockTable();
        const TKarteiScopeGuard end([&] {
            cursor.SetIndexName("Nr");
            cursor.ReadUnlockTable();
        });
        cursor.SetIndexName("Name");
        cursor.SetToBegin();
        std::string text;
        for (TestRecord record(cursor); cursor.GetNextRecord(record) == 0;) {
            std::string memo(cursor.OpenBlob(3, record, bmRead), 0);
            cursor.GetBlob(3, record, 0, memo.data(), static_cast<int>(memo.size()));
            cursor.FreeBlob(3, record);
            text += std::to_string(int(record.Number("Nr"))) + record.Text("Name") + memo + " ";
        }
        return text;
    }
    std::string ReadBoth() { return Read("Teiln") + "\n" + Read("Zeiten"); }
    bool IsSound(const std::string& table) {
        return RepairTable(Closed(table), true, false, false, false);
    }

    TKarteiEngineManager Engine;
    int BlobBlockSize = 512; // for new tables

private:
    static constexpr const char* Password = "geheim";

    static bool Find(TKarteiCursor& cursor, int nr, TestRecord& record) {
        cursor.Refresh();
        TestRecord key(cursor);
        if (cursor.Find(false, key.Set("Nr", nr), 1, false, 0, record)) return true;
        record.Clear();
        record.Set("Nr", nr);
        return false;
    }

    TKarteiDatabaseManager* FDatabase = nullptr;
    std::map<std::string, TKarteiCursor*> FCursors;
};

} // namespace kartei
