/*
 * Manages the tables, cursors, statements and transaction of one database of a session. If the
 * session has a server, table lists, existence checks and transactions are passed on to it, and
 * tables can't be opened here. Locally, users of the same table share one table manager, which is
 * deleted when CloseTable() finds it no longer open. A transaction takes its locks in
 * StartTransaction() and adds write locks for the commit. Commit and rollback both finish in
 * EndTransaction(), which releases the locks and then closes the tables that only the transaction
 * kept open.
 */
#include "engine/session/DatabaseManager.h"

#include "base/Text.h"
#include "engine/files/PathNames.h"
#include "engine/files/SysFiles.h"
#include "engine/session/EngineManager.h"
#include "engine/session/LostSwap.h"
#include "engine/session/SessionManager.h"
#include "engine/support/ScopeGuard.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

namespace {

// Calls `step` for all tables, from last to first. Then rethrows the first exception, if any.
template <class TStep>
void ForEachTableDespiteErrors(const std::vector<TKarteiTableManager*>& tables, TStep step) {
    // A step may close its table and so delete the table manager. Therefore `tables` must be a
    // list apart from FTableManagers, such as the copy that OpenTables() returns.
    std::exception_ptr failure;
    for (auto table = tables.rbegin(); table != tables.rend(); ++table) {
        try {
            step(**table);
        } catch (...) {
            // With tables a, b and c of which c and a fail, b is still handled, and the error of c
            // is the one rethrown.
            if (!failure) failure = std::current_exception();
        }
    }
    if (failure) std::rethrow_exception(failure);
}

} // namespace

// FLockManager is built from FName and FDirectory, partly through InMemory() and
// ProperDatabaseName(), so these members must be declared before it.
TKarteiDatabaseManager::TKarteiDatabaseManager(TKarteiSessionManager& session, std::string name,
                                               std::string directory)
    : FSession(session),
      FName(name.substr(0, MaxNameLength)),
      FDirectory(std::move(directory)),
      FLockManager(session.Engine(), FDirectory, InMemory(), ProperDatabaseName(),
                   session.Server() != nullptr),
      FJournal(session.Engine(), FLockManager, FDirectory, InMemory()) {}

TKarteiDatabaseManager::~TKarteiDatabaseManager() {
    CallbackObject.reset(); // it may own cursors of this database
    try {
        // Rolls back an open transaction while cursors and tables still exist. An exception must
        // not leave a destructor.
        Reset(true);
    } catch (...) {
        // Ignore errors. To get them, end the transaction before destroying this object.
    }
    // Delete the tables last: statements own cursors, and cursors use tables.
    for (TUsers* users : {&FStatementManagers, &FCursors}) {
        while (!users->empty()) Remove(*users, *users->back());
    }
    FTableManagers.clear();
}

TKarteiEngineManager& TKarteiDatabaseManager::Engine() const {
    return FSession.Engine();
}

bool TKarteiDatabaseManager::InMemory() const {
    return IsMemoryDatabase(FName);
}

std::string TKarteiDatabaseManager::ProperDatabaseName() const {
    if (FSession.OnGetPath) return FName; // clients must not see the folder
    // A folder "/data/shop/" gives "/data/shop".
    return Utf8ToAnsi(FDirectory.empty() ? FName : RemoveTrailingSlash(FDirectory));
}

// For a local database without OnGetPath, this is the folder with its trailing slash, unlike in
// ProperDatabaseName().
std::string TKarteiDatabaseManager::FieldDatabaseOrigin() const {
    return FSession.OnGetPath || FSession.Server() ? ProperDatabaseName() : Utf8ToAnsi(FDirectory);
}

// The tables of a remote database can only be used through cursors.
void TKarteiDatabaseManager::CheckLocal() const {
    if (FSession.Server()) FSession.Server()->Raise(KARTEI_REMOTEINVREQUEST);
}

void TKarteiDatabaseManager::CheckNotReadOnly(const std::string& tableName) const {
    if (ReadOnly()) Raise(KARTEI_OSEACCES, tableName);
}

void TKarteiDatabaseManager::Raise(TKarteiErrorCode errorCode, const std::string& tableName) const {
    RaiseError(errorCode, {.TableName = tableName, .DatabaseName = ProperDatabaseName()});
}

// Cursors and statements

// Erases the entry before deleting its object, whose destructor may call Remove() again.
void TKarteiDatabaseManager::Remove(TUsers& users, const TKarteiDatabaseUser& user) {
    const auto found = std::find_if(users.begin(), users.end(),
                                    [&](const auto& entry) { return entry.get() == &user; });
    // Reached when a destructor calls Remove() for an entry that is already erased.
    if (found == users.end()) return;
    // Keeps the object alive until the end of the function, because OnRemoveUser still gets a
    // reference to it.
    const std::unique_ptr<TKarteiDatabaseUser> removed = std::move(*found);
    users.erase(found);
    if (FSession.OnRemoveUser) FSession.OnRemoveUser(user);
}

// Rolls back before it resets the users. This also clears the mark of a lost transaction, so that
// a new one can be started.
void TKarteiDatabaseManager::Reset(bool resetCursors) {
    RollbackTransaction();
    for (const auto& statement : FStatementManagers) statement->Reset();
    if (!resetCursors) return;
    for (const auto& cursor : FCursors) cursor->Reset();
}

// Tables

std::string TKarteiDatabaseManager::BaseName(const std::string& tableName, bool isTemporary) const {
    // Names are trimmed and shortened here before they are stored or looked up. A lookup with the
    // raw name could miss an open table whose name was shortened.
    const TKarteiEngineSettings& settings = Engine();
    const std::string name = ExtractFileBaseName(
        TrimText(tableName), isTemporary ? settings.DataTempExtension : settings.DataExtension);
    return name.substr(0, MaxNameLength);
}

std::vector<std::string> TKarteiDatabaseManager::ListTableNames() const {
    if (FSession.Server()) return FSession.Server()->ListTableNames(RemoteID);
    std::vector<std::string> names;
    // Runs while no other user writes, so that a table that is just being replaced isn't left out.
    FJournal.UndoUnfinishedWriteAndRun([&] {
        names = Engine().Files.GetFileNames(FDirectory + "*" + Engine().DataExtension, InMemory(),
                                            false, false);
    });
    std::erase_if(names, IsTemporaryTableName);
    std::transform(names.begin(), names.end(), names.begin(), Utf8ToAnsi);
    return names;
}

// Looks in the cheapest place first: the open tables, then the server or the file, and only then
// under the protection of the journal. With `openOnly`, the open tables alone decide.
bool TKarteiDatabaseManager::TableExists(const std::string& tableName, bool openOnly,
                                         bool isTemporary) const {
    const std::string name = BaseName(tableName, isTemporary);
    if (FindTable(name)) return true;
    if (openOnly) return false;
    if (FSession.Server()) return FSession.Server()->TableExists(RemoteID, name);
    const std::string& extension =
        isTemporary ? Engine().DataTempExtension : Engine().DataExtension;
    const std::string fileName = FDirectory + AnsiToUtf8(name) + extension;
    bool exists = Engine().Files.FileExists(fileName, InMemory());
    // Look again while no other user writes: another PC may just be replacing the table, or may
    // have crashed while doing so.
    if (!exists)
        FJournal.UndoUnfinishedWriteAndRun([&] {
            // A swap of table files that a crash has interrupted is completed or undone here,
            // which writes to the folder. Temporary tables and databases in memory or opened
            // read-only are therefore left out.
            exists = Engine().Files.FileExists(fileName, InMemory()) ||
                     (!isTemporary && !InMemory() && !ReadOnly() &&
                      FinishOrUndoCrashedSwap(Engine(), FDirectory, AnsiToUtf8(name)));
        });
    return exists;
}

std::string TKarteiDatabaseManager::GetTempTableName() const {
    return ExtractFileName(
        Engine().Files.GetTempFileName(FDirectory, Engine().DataTempExtension, InMemory()));
}

TKarteiTableManager* TKarteiDatabaseManager::FindTable(const std::string& tableName) const {
    const auto found =
        std::find_if(FTableManagers.begin(), FTableManagers.end(),
                     [&](const auto& table) { return SameName(table->TableName(), tableName); });
    return found == FTableManagers.end() ? nullptr : found->get();
}

TKarteiTableManager& TKarteiDatabaseManager::OpenTable(const std::string& tableName,
                                                       const TOpenMode& mode) {
    CheckLocal();
    const std::string name = BaseName(tableName, mode.Temporary);
    TKarteiTableManager* openTable = FindTable(name);
    // Without this step, a table that nobody uses any more would block an exclusive open. If
    // KeepTablesOpen is set, the table stays open, and the request fails below unless it is a
    // SystemOpen.
    if (openTable && mode.Exclusive && !openTable->Exclusive && !KeepTablesOpen &&
        IsIdle(*openTable)) {
        CloseTable(*openTable, true, true); // it was only kept open for its next user
        openTable = nullptr;
    }
    if (openTable) {
        // During a transaction, the engine keeps a table open after its user has closed it. A table
        // that was open exclusively may then be opened exclusively again.
        const bool isShared = !openTable->Exclusive && !mode.Exclusive;
        // Shared with shared is allowed, and exclusive after exclusive only without a current
        // user. A mixture of both raises KARTEI_OSEACCES. SystemOpen skips these rules, as the
        // transaction needs for tables that its own session has open exclusively.
        const bool isIdle = openTable->Exclusive && mode.Exclusive && !openTable->InUse();
        if (!isShared && !isIdle && !mode.SystemOpen) Raise(KARTEI_OSEACCES, name);
        openTable->OpenTable(mode.SystemOpen, mode.DoHeaderChecks);
        return *openTable;
    }

    // The manager enters FTableManagers only after it has been opened, so a failed open leaves no
    // entry behind.
    auto table = std::make_unique<TKarteiTableManager>(*this, name);
    table->ErrorTableName = mode.ErrorTableName;
    table->Exclusive = mode.Exclusive;
    table->Temporary = mode.Temporary;
    table->ResultSet = mode.ResultSet;
    table->ReadOnly = ReadOnly();
    table->OpenTable(mode.SystemOpen, mode.DoHeaderChecks);
    // A table opened during an unrestricted transaction joins it. A restricted one covers only the
    // tables named at its start.
    if (FInTransaction && !FRestrictedTransaction) table->StartTransaction();
    return *FTableManagers.emplace_back(std::move(table));
}

void TKarteiDatabaseManager::CloseTable(TKarteiTableManager& table, bool freeIfTemporary,
                                        bool systemOpen) {
    // Also runs if closing throws. The manager is kept while the table is still open, for instance
    // for another user. Otherwise it is deleted, so callers must not touch `table` afterwards.
    TKarteiScopeGuard free([&] {
        if (table.IsOpen()) return;
        std::erase_if(FTableManagers, [&](const auto& entry) { return entry.get() == &table; });
    });
    table.CloseTable(freeIfTemporary, systemOpen);
    free.Run();
}

// A table without users may still belong to a transaction, and closing it then would be too early.
bool TKarteiDatabaseManager::IsIdle(const TKarteiTableManager& table) {
    return !table.InUse() && !table.InTransaction();
}

void TKarteiDatabaseManager::CloseIdleTables() {
    if (KeepTablesOpen) return;
    // Works on a copy of the list, because CloseTable() erases entries from FTableManagers.
    ForEachTableDespiteErrors(OpenTables(), [&](TKarteiTableManager& table) {
        if (!table.Exclusive && IsIdle(table)) CloseTable(table, true, true);
    });
}

// Clears the way for creating, renaming or deleting a table, and so refuses remote and read-only
// databases too. The name must come from BaseName(), since FindTable() neither trims nor shortens
// it. A table that isn't open is no error.
void TKarteiDatabaseManager::CloseTableOrThrow(const std::string& tableName) {
    CheckLocal();
    CheckNotReadOnly(tableName);
    TKarteiTableManager* const table = FindTable(tableName);
    if (!table) return;
    if (!IsIdle(*table)) Raise(KARTEI_OSEACCES, tableName);
    CloseTable(*table, true, true); // even if the database keeps its tables open
}

TKarteiTableManager& TKarteiDatabaseManager::CreateTable(const std::string& tableName,
                                                         const TKarteiTableDefinition& definition,
                                                         const TCreateMode& mode) {
    const std::string name = BaseName(tableName, mode.Temporary);
    CloseTableOrThrow(name);
    // As in OpenTable(), the manager is entered only after the table has been created without an
    // error.
    auto table = std::make_unique<TKarteiTableManager>(*this, name);
    table->Temporary = mode.Temporary;
    table->ResultSet = mode.ResultSet;
    table->CreateTable(definition, mode.DeleteOnClose, mode.ResultSet);
    return *FTableManagers.emplace_back(std::move(table));
}

void TKarteiDatabaseManager::RenameTable(const std::string& tableName,
                                         TKarteiDatabaseManager& newDatabaseManager,
                                         const std::string& newTableName, bool backupExtensions) {
    const std::string name = BaseName(tableName, false);
    CloseTableOrThrow(name);
    newDatabaseManager.CheckNotReadOnly(newTableName);
    // CloseTableOrThrow() has removed the manager of an open table, so a short-lived one that
    // isn't entered in FTableManagers does the work.
    TKarteiTableManager(*this, name)
        .RenameTable(newDatabaseManager, newDatabaseManager.BaseName(newTableName, false),
                     backupExtensions);
}

void TKarteiDatabaseManager::DeleteTable(const std::string& tableName) {
    const std::string name = BaseName(tableName, false);
    CloseTableOrThrow(name);
    TKarteiTableManager(*this, name).DeleteTable();
}

// Transactions

namespace {

// Leaves out tables without a lock manager, so the result may be shorter than `tables`.
std::vector<TKarteiTableLockManager*> LocksOf(const std::vector<TKarteiTableManager*>& tables) {
    std::vector<TKarteiTableLockManager*> locks;
    for (const TKarteiTableManager* table : tables) {
        if (table->TableLockManager()) locks.push_back(table->TableLockManager());
    }
    return locks;
}

} // namespace

// Returns a copy of plain pointers. Each is valid only until its table is closed.
std::vector<TKarteiTableManager*> TKarteiDatabaseManager::OpenTables() const {
    std::vector<TKarteiTableManager*> tables;
    for (const auto& table : FTableManagers) tables.push_back(table.get());
    return tables;
}

// Without names, locks the whole database; with names, only these tables. A second start during a
// transaction and a start on a read-only database do nothing. If a step fails, the guard undoes
// what was done so far, so that no half-started transaction remains.
void TKarteiDatabaseManager::StartTransaction(const std::vector<std::string>& tableNames) {
    CheckTransactionNotLost();
    if (ReadOnly() || FInTransaction) return;
    if (auto* server = FSession.Server()) {
        server->StartTransaction(RemoteID, tableNames);
        return NoteRemoteTransaction(true, !tableNames.empty());
    }
    // Release this session's read locks: the commit would wait for them until the timeout.
    for (const auto& table : FTableManagers) table->ReadUnlockTable();
    FInTransaction = true;
    FRestrictedTransaction = !tableNames.empty();
    FTransactionNames = tableNames;
    TKarteiScopeGuard end([&] { EndTransaction(&TKarteiTableManager::RollbackTransaction); });
    if (FRestrictedTransaction) {
        OpenAndLockTransactionTables();
    } else {
        FLockManager.TransLockDatabase();
        for (const auto& table : FTableManagers) table->StartTransaction();
    }
    // Still covered by the guard: if the trigger throws, the transaction is rolled back.
    TransactionTrigger(ttStart);
    end.Dismiss();
}

// For a remote database, only these two flags are kept here. Locks and triggers of this object
// play no part.
void TKarteiDatabaseManager::NoteRemoteTransaction(bool isOpen, bool isRestricted) {
    FInTransaction = isOpen;
    FRestrictedTransaction = isRestricted;
    FSession.Server()->TablesChanged();
}

// All sessions lock tables in the order of their numbers, so that two sessions never wait for each
// other.
void TKarteiDatabaseManager::OpenAndLockTransactionTables() {
    for (const std::string& name : FTransactionNames) {
        TKarteiTableManager& table = OpenTable(name, {.SystemOpen = true});
        // For the names a, b, a, the third OpenTable() returns the manager of the first. The extra
        // open is taken back at once, because CloseUnusedTables() closes each table of the list
        // once.
        const bool isNamedTwice =
            std::count(FTransactionTables.begin(), FTransactionTables.end(), &table);
        if (isNamedTwice)
            CloseTable(table, false, true);
        else
            FTransactionTables.push_back(&table);
    }
    // Tables without a lock manager count as 0. Their place in the order doesn't matter, since
    // nothing is locked for them.
    const auto number = [](const TKarteiTableManager* table) {
        return table->TableLockManager() ? table->TableLockManager()->TableID() : 0;
    };
    std::sort(FTransactionTables.begin(), FTransactionTables.end(),
              [&](const auto* a, const auto* b) { return number(a) < number(b); });
    // Tables with the numbers 7, 3 and 5 are locked as 3, 5, 7, in whatever order the caller named
    // them.
    for (TKarteiTableManager* table : FTransactionTables) {
        if (table->TableLockManager()) table->TableLockManager()->TransLock();
        table->StartTransaction();
    }
}

// Locks all tables first, so that other users see the whole transaction or nothing.
void TKarteiDatabaseManager::CommitTransaction(bool forceFlush, bool releaseLocks) {
    CheckTransactionNotLost();
    if (!FInTransaction) return;
    if (auto* server = FSession.Server()) {
        server->CommitTransaction(RemoteID, forceFlush);
        return NoteRemoteTransaction(false);
    }
    // If the locks can't be had, the exception leaves the transaction open, and the caller can
    // commit again or roll back.
    if (FRestrictedTransaction) {
        FLockManager.AcquireWriteLocks(LocksOf(FTransactionTables));
    } else {
        FLockManager.TransWriteLockDatabase();
    }
    TKarteiScopeGuard unlock([&] { ReleaseTransactionWriteLocks(); });
    const auto tables = FRestrictedTransaction ? FTransactionTables : OpenTables();
    const bool hasWritten = TKarteiTableManager::CommitTransaction(tables, forceFlush);
    // This commit had nothing to write, but an earlier one without `forceFlush` may not be on disk
    // yet.
    if (!hasWritten && forceFlush) TryFlushLastCommit(tables);
    // Without `releaseLocks`, the transaction goes on with its transaction locks: FInTransaction
    // stays set, only the write locks are released, and no commit trigger runs.
    if (releaseLocks) EndTransaction(&TKarteiTableManager::EndCommittedTransaction);
    unlock.Run();
    if (releaseLocks) TransactionTrigger(ttCommit);
}

// Only errors of the engine are swallowed, because the data is already committed at this point.
// The check given to the journal fails if the last write of one of the tables was undone.
void TKarteiDatabaseManager::TryFlushLastCommit(const std::vector<TKarteiTableManager*>& tables) {
    if (IsLastCommitOnDisk()) return;
    try {
        FJournal.UndoUnfinishedAndFlush(
            [&] { return std::ranges::none_of(tables, &TKarteiTableManager::IsLastWriteUndone); });
    } catch (const EKarteiEngineError&) {
        // The flush has failed. Callers learn this from IsLastCommitOnDisk().
    }
}

void TKarteiDatabaseManager::RollbackTransaction() {
    // Cleared even if no transaction is open: after RollbackAndRevokeLocks(), this call is how the
    // user accepts the loss.
    FTransactionIsLost = false;
    if (!FInTransaction) return;
    if (auto* server = FSession.Server()) {
        // Noted before the call, so that the transaction counts as ended here even if the server
        // can't be reached. A commit does it the other way round: if it fails, the transaction
        // stays open.
        NoteRemoteTransaction(false);
        return server->RollbackTransaction(RemoteID);
    }
    EndTransaction(&TKarteiTableManager::RollbackTransaction);
    TransactionTrigger(ttRollback);
}

// Commits an open transaction with a forced flush. Without one, it does nothing, but still throws
// if the transaction was lost.
void TKarteiDatabaseManager::CheckTransaction() {
    CommitTransaction(true);
}

// An open transaction counts as holding locks, whatever its tables report.
bool TKarteiDatabaseManager::HoldsLocks() const {
    return FInTransaction || std::ranges::any_of(FTableManagers, [](const auto& table) {
               return table->HoldsLocks();
           });
}

void TKarteiDatabaseManager::RollbackAndRevokeLocks() {
    // The capture reads the state before the rollback ends the transaction. The mark is set
    // afterwards, because RollbackTransaction() clears it. From then on, starting and committing
    // throw until the user rolls back.
    TKarteiScopeGuard lose([this, wasOpen = InTransaction()] { FTransactionIsLost = wasOpen; });
    RollbackTransaction();
    lose.Run();
    ForEachTableDespiteErrors(OpenTables(),
                              [](TKarteiTableManager& table) { table.RevokeLocks(); });
}

void TKarteiDatabaseManager::CheckTransactionNotLost() const {
    if (!FTransactionIsLost) return;
    RaiseError(KARTEI_REMOTECOMMLOST, {.DatabaseName = ProperDatabaseName(),
                                       .Message = "the transaction was rolled back"});
}

// Doesn't ask which locks were taken. In an unrestricted transaction, FTransactionTables is empty.
// This also runs on a rollback, and a second time at the end of a commit that has released its
// locks.
void TKarteiDatabaseManager::ReleaseTransactionWriteLocks() {
    FLockManager.ReleaseWriteLocks(LocksOf(FTransactionTables));
    FLockManager.TransWriteUnlockDatabase();
}

// Calls endTable for all tables, then releases the write locks, and the transaction locks last.
void TKarteiDatabaseManager::EndTransaction(void (TKarteiTableManager::*endTable)()) {
    FInTransaction = false;
    // A copy, because CloseUnusedTables() empties FTransactionTables.
    const std::vector<TKarteiTableManager*> tables =
        FRestrictedTransaction ? FTransactionTables : OpenTables();
    // Guards run in reverse order of their declaration, so the order stays the same if a step
    // throws: write locks, transaction locks, then closing. Closing must come last, since it may
    // delete table managers whose locks are released before.
    TKarteiScopeGuard closeTables([&] { CloseUnusedTables(); });
    TKarteiScopeGuard unlock([&] {
        FLockManager.TransUnlockDatabase();
        ForEachTableDespiteErrors(tables, [](TKarteiTableManager& table) {
            if (table.TableLockManager()) table.TableLockManager()->TransUnlock();
        });
    });
    TKarteiScopeGuard writeUnlock([&] { ReleaseTransactionWriteLocks(); });
    ForEachTableDespiteErrors(tables, [&](TKarteiTableManager& table) { (table.*endTable)(); });
    writeUnlock.Run();
    unlock.Run();
    closeTables.Run();
}

void TKarteiDatabaseManager::CloseUnusedTables() {
    // Takes back the opens of OpenAndLockTransactionTables(). The list is emptied first, so that
    // no pointer to a deleted manager stays in it.
    ForEachTableDespiteErrors(std::exchange(FTransactionTables, {}),
                              [&](TKarteiTableManager& table) { CloseTable(table, true, true); });
    // Closes tables whose users have left during the transaction. The list is read anew, because
    // the first loop may have deleted managers.
    ForEachTableDespiteErrors(OpenTables(), [&](TKarteiTableManager& table) {
        if (!table.InUse()) CloseTable(table, true);
    });
}

// EndTransaction() leaves FTransactionNames as it is, so the triggers for commit and rollback get
// the same names as the one for the start. An empty list means the whole database.
void TKarteiDatabaseManager::TransactionTrigger(int type) {
    if (SuppressTriggers) return;
    Engine().TransactionTrigger(static_cast<TKarteiTransactionType>(type), *this,
                                FTransactionNames);
}

} // namespace kartei
