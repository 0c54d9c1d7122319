#include "imports/ImportTables.h"

#include "data/competition/WKDatenAllg.h"
#include "data/rules/AfterCommit.h"
#include "data/rules/TableChanges.h"
#include "engine/support/threads/LockWaitLimit.h"
#include "framework/controls/forms/AllgemeinForms.h"
#include "framework/controls/forms/Unattended.h"
#include "framework/tabledb/DBErrors.h"
#include "framework/tabledb/DBTables.h"

#include <QDeadlineTimer>
#include <QThread>

TKarteiTable& TImportTables::Add(const QString& tableName, TTableUse use,
                                 const QString& indexName) {
    TEntry& entry = entries_.emplace_back();
    entry.Use = use;
    entry.IndexName = indexName;
    entry.Table.SetTableName(tableName);
    entry.Table.OnEditError = entry.Table.OnPostError = HandlePostError;
    return entry.Table;
}

void TImportTables::Link(const TUrWKDaten& daten) {
    folder_ = daten.aktWKVerz;
    for (TEntry& entry : entries_) daten.LinkDB(entry.Table);
}

// --- Opening and closing ---

void TImportTables::Open(TEntry& entry) {
    if (entry.Table.Active()) return;
    entry.Table.SetFiltered(false);
    entry.Table.SetFilter({});
    entry.Table.SetIndexName(entry.IndexName);
    OpenTable(entry.Table);
}

void TImportTables::Close(TEntry& entry) {
    TKarteiTable& table = entry.Table;
    if (!table.Active()) return;
    TryChanges(table, [&] {
        table.Cancel();
        if (entry.Use == tuLocked && table.TableIsLocked()) table.UnlockTable();
    });
    CloseTable(table);
}

void TImportTables::Open() {
    const TWaitCursor wait;
    for (TEntry& entry : entries_) Open(entry);
    Lock();
}

// Locks all tables at once. After a failed attempt, TryLock() releases them, so that others can
// save records.
void TImportTables::Lock() {
    const QDeadlineTimer end(IsUnattended() ? 0 : MaxLockWait);
    while (!TryLock(end.hasExpired())) QThread::msleep(20);
}

bool TImportTables::TryLock(bool isLastTime) {
    std::optional<kartei::TKarteiLockWaitLimit> once;
    if (!isLastTime) once.emplace(std::chrono::milliseconds(0));
    try {
        for (TEntry& entry : entries_) {
            if (entry.Use == tuLocked && !entry.Table.TableIsLocked()) entry.Table.LockTable();
        }
        return true;
    } catch (const EKarteiEngineError& error) {
        if (isLastTime || !IsLockConflictOrOutage(error)) throw;
    }
    for (TEntry& entry : entries_) {
        if (entry.Use == tuLocked && entry.Table.TableIsLocked()) entry.Table.UnlockTable();
    }
    return false;
}

void TImportTables::Close() {
    for (TEntry& entry : entries_) Close(entry);
}

TImportTables::TChangeMarks TImportTables::ReadChangeMarks() const {
    TChangeMarks marks;
    for (const TEntry& entry : entries_) marks.push_back(ChangeMark(entry.Table));
    return marks;
}

void TImportTables::Cancel() {
    for (TEntry& entry : entries_) {
        if (entry.Table.Active()) entry.Table.Cancel();
    }
}

// --- Emptying ---

// Opens all tables exclusively before emptying the first one.
static void EmptyAll(const QString& folder, const QStringList& tableNames) {
    std::list<TKarteiTable> tables;
    for (const QString& name : tableNames) {
        TKarteiTable& table = tables.emplace_back(folder, name);
        table.SetExclusive(true);
        try {
            table.Open();
        } catch (const EKarteiEngineError&) {
            throw EError(NeedsExclusiveText);
        }
    }
    for (TKarteiTable& table : tables) table.EmptyTable();
}

void TImportTables::EmptyTables(const QStringList& tableNames) {
    for (TEntry& entry : entries_) {
        if (tableNames.contains(entry.Table.TableName())) Close(entry);
    }
    try {
        EmptyAll(folder_, tableNames);
    } catch (...) {
        Open();
        throw;
    }
    Open();
}

// --- Writing ---

void TImportTables::RunCommittingOnError(const std::function<void()>& work, bool isTrial) {
    QStringList names;
    TKarteiDatabase* database = nullptr;
    for (const TEntry& entry : entries_) {
        if (entry.Use == tuRead) continue;
        names += entry.Table.TableName();
        database = entry.Table.Database();
    }
    if (!database || database->InTransaction()) return work();

    database->StartTransaction(names);
    BeginDeferringWork(*database);
    std::exception_ptr error;
    try {
        work();
    } catch (...) {
        error = std::current_exception();
    }
    const auto afterwards = EndDeferringWork(*database);
    try {
        Cancel();
        isTrial ? database->Rollback() : database->Commit();
    } catch (...) {
        database->Rollback();
        throw;
    }
    for (const auto& each : afterwards) {
        if (!isTrial) each();
    }
    if (error) std::rethrow_exception(error);
}
