/*
 * Keeps one copy in memory for each pair of folder and table name. It is made on the first request
 * and shared by later links. Links must be destroyed before the state, which deletes the tables
 * they read.
 */
#include "reports/window/ListState.h"

#include "framework/tabledb/DBMemTables.h"
#include "framework/tabledb/DBTables.h"
#include "tables/engine/DatabaseNames.h"

TListState::~TListState() {
    for (const auto& [original, copy] : copies_) {
        // Caught for each copy, so that one failure neither leaves the destructor nor keeps the
        // other copies.
        try {
            TKarteiTable(MemoryDatabaseName, copy).DeleteTable();
        } catch (const EDatabaseError& error) {
            qWarning() << copy << error.what();
        }
    }
}

QString TListState::EnsureMemoryCopy(const QString& folder, const QString& name) {
    const auto known = copies_.find({folder, name});
    if (known != copies_.end()) return known->second;
    TKarteiTable original(folder, name);
    OpenTable(original);
    const QString copy = UnusedMemTableName("List%1_" + name);
    original.CopyToMemory(copy);
    // Stored only after copying succeeded, so a failed copy is tried again.
    return copies_[{folder, name}] = copy;
}

TListState::TLink::TLink(TListState& state, TKarteiTable& table)
    : table_(table), folder_(table.DatabaseName()), name_(table.TableName()) {
    // This may throw, so it comes before the table is changed.
    const QString copy = state.EnsureMemoryCopy(folder_, name_);
    table_.SetDatabaseName(MemoryDatabaseName);
    table_.SetTableName(copy);
}

TListState::TLink::~TLink() {
    CloseTable(table_);
    table_.SetDatabaseName(folder_);
    table_.SetTableName(name_);
}
