// Tables whose records have a number and a memo, read and written without cursors.
#pragma once

#include "engine/session/DatabaseManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "engine/support/FieldValues.h"
#include "engine/support/ScopeGuard.h"
#include "support/engine/EngineErrorOf.h"

#include <string>

namespace kartei {

// Builds and checks small tables by working directly on their data, index and BLOB files.
// AddNumber stores a number twice, in a record and in a BLOB block, and adds an index key for the
// record. ReadNumbers follows the index to the records and blocks and checks that they agree.
// WriteNumber puts a table lock and a flush around AddNumber, which does neither itself.
// ReadNumbers reads just page 1 of the index, and AddNumber doesn't split pages, so the keys of a
// table must fit in one page.
inline constexpr int NumberOffset = RecordHeaderSize + 1; // behind the null flags
// Skips the 4 bytes of the integer and the null flag of the memo, which is the step that
// NumbersDefinition takes between its two fields.
inline constexpr int MemoOffset = NumberOffset + 5;

inline TKarteiTableDefinition NumbersDefinition() {
    TKarteiTableDefinition table;
    int offset = RecordHeaderSize;
    for (const int type : {dtInteger, dtBlob}) {
        TKarteiFieldDefinition& field = table.Fields.emplace_back();
        field.FieldNum = static_cast<std::uint16_t>(table.Fields.size());
        field.FieldName = std::string_view(type == dtBlob ? "Memo" : "Zahl");
        field.DataType = static_cast<std::uint8_t>(type);
        ComputeDataSize(field);
        // The offset is that of the null flag, and the value comes one byte later.
        field.Offset = static_cast<std::uint16_t>(offset);
        offset += field.DataSize + 1;
    }
    return table;
}

inline void CreateNumbers(TKarteiDatabaseManager& database, const std::string& tableName,
                          const TKarteiTableDefinition& definition = NumbersDefinition()) {
    // CreateTable leaves the table open, so it is closed here and the caller can open it as
    // needed.
    database.CloseTable(database.CreateTable(tableName, definition, {}));
}

// Adds a record with its key and its BLOB, without flushing the files.
inline void AddNumber(TKarteiTableManager& table, int number) {
    TKarteiDataFile& data = table.DataFile();
    TKarteiIndexFile& index = table.IndexFile();
    TKarteiHeld<TKarteiBlock> block(
        table.BlobFile().GetBlock(nullptr, table.BlobFile().GetNextFreeBlockNumber()));
    block->PutBlockData(0, sizeof number, &number);

    const int recordNum = data.GetNextFreeRecordNumber();
    TKarteiHeld<TKarteiRecord> record(data.GetRecord(nullptr, recordNum));
    record->SetOriginalNumber(recordNum);
    record->SetID(data.GetNextRecordID());
    StoreValue(record->Buffer() + NumberOffset, number);
    StoreValue(record->Buffer() + MemoOffset, block->Number());
    data.IncRecordCount();

    // A root number below 1 means that there is no root yet, and page 1 takes that role.
    const int root = std::max(index.GetRootPageNumber(PrimaryIndexPos), 1);
    TKarteiHeld<TKarteiPage> page(index.GetPage(nullptr, PrimaryIndexPos, root));
    if (page->NumberOfKeys() == 0) page->SetPageType(ptRootLeaf);
    // The key is a leading 1, followed by the 4 encoded bytes of the record ID.
    std::uint8_t key[5] = {1};
    EncodeInt32Key(record->ID(), key + 1);
    // Starts behind the existing keys without a search, which keeps them sorted as long as new IDs
    // are higher than old ones.
    int position = page->NumberOfKeys();
    page->InsertKey(key, position);
    page->SetRecordNumber(position, recordNum);
    index.SetRootPageNumber(PrimaryIndexPos, root);
}

// Adds a number in the way that a user's operation does.
inline void WriteNumber(TKarteiTableManager& table, int number) {
    const bool inTransaction = table.InTransaction();
    // Within a transaction, the lock is neither taken nor released here, since it must last until
    // the transaction ends.
    if (!inTransaction) table.WriteLockTable();
    TKarteiScopeGuard unlock([&] {
        if (!inTransaction) table.WriteUnlockTable();
    });
    AddNumber(table, number);
    // Must come before the unlocking, or the next user could read files that lack the record.
    table.FlushBuffers(false, true, true, true);
    unlock.Run();
}

// Returns the numbers of all records, such as "1 2 3". If the index or the BLOB of a record doesn't
// match, a "?" follows its number.
inline std::string ReadNumbers(TKarteiTableManager& table) {
    // Has to be asked before ReadLockTable, so that a lock which the caller already held is kept
    // at the end.
    const bool isLocked = table.TableLockManager() && table.TableLockManager()->IsLocked();
    table.ReadLockTable();
    TKarteiScopeGuard unlock([&] {
        if (!isLocked) table.ReadUnlockTable();
    });
    std::string numbers;
    const int count = table.DataFile().RecordCount();
    for (int i = 1; i <= count; i++) {
        TKarteiHeld<TKarteiPage> page(table.IndexFile().GetPage(nullptr, PrimaryIndexPos, 1));
        const int recordNum = page->GetRecordNumber(i);
        TKarteiHeld<TKarteiRecord> record(table.DataFile().GetRecord(nullptr, recordNum));
        const int number = LoadValue<int>(record->Buffer() + NumberOffset);
        TKarteiHeld<TKarteiBlock> block(
            table.BlobFile().GetBlock(nullptr, LoadValue<int>(record->Buffer() + MemoOffset)));
        int copy = 0;
        block->GetBlockData(0, sizeof copy, &copy);
        numbers += (i > 1 ? " " : "") + std::to_string(number);
        // With 3 records but 4 keys in the page, the result is "1? 2? 3?".
        if (copy != number || page->NumberOfKeys() != count) numbers += "?";
    }
    return numbers;
}

} // namespace kartei
