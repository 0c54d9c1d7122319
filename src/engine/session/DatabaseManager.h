// A database that a session has open: a folder of table files, or the in-memory database.
//
// It keeps one table manager for each open table, which all cursors share, and runs transactions
// over several tables. If a session opens a folder twice, both callers share the database.
//
// In a remote session, it represents a database on the server, and has neither folder nor table
// managers.
#pragma once

#include "engine/session/Journal.h"
#include "engine/session/LockManager.h"
#include "engine/session/TableManager.h"
#include "engine/support/HandleObjects.h"
#include "engine/support/Rights.h"

#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace kartei {

class TKarteiEngineManager;
class TKarteiSessionManager;

// A cursor or an SQL statement.
class TKarteiDatabaseUser {
public:
    virtual ~TKarteiDatabaseUser() = default;
    virtual void Reset() = 0; // closes everything that it has open in the database
};

struct TKarteiBackupInfo {
    std::string Description;
    double DateTime = 0; // days since 30 December 1899, local time
    std::vector<std::string> Tables;
};

struct TKarteiBackupEvents {
    std::function<void(const std::string& step, int percentDone)> OnSteppedProgress = {};
    TKarteiLogEvent OnLog = {};
};

class TKarteiDatabaseManager : public TKarteiHandleObject {
public:
    // The directory ends with "/"; the in-memory database has none.
    TKarteiDatabaseManager(TKarteiSessionManager& session, std::string name, std::string directory);
    ~TKarteiDatabaseManager() override; // rolls back an open transaction

    TKarteiSessionManager& Session() const { return FSession; }
    TKarteiEngineManager& Engine() const;
    const std::string& Name() const { return FName; } // at most 60 characters
    const std::string& Directory() const { return FDirectory; }
    bool InMemory() const;
    std::string ProperDatabaseName() const;  // for messages, 8-bit text
    std::string FieldDatabaseOrigin() const; // the folder; on a server and its clients, the name
    bool ReadOnly() const { return RemoteID != 0 ? RemoteReadOnly : FLockManager.ReadOnly(); }
    void CheckNotReadOnly(const std::string& tableName) const; // throws KARTEI_OSEACCES
    bool HasOpenTables() const { return !FTableManagers.empty(); }
    void CloseIdleTables(); // does nothing if KeepTablesOpen is true
    TKarteiDatabaseLockManager& LockManager() { return FLockManager; }
    TKarteiJournal& Journal() { return FJournal; }

    bool KeepTablesOpen = false;          // shared tables stay open after their last user
    bool SuppressTriggers = false;        // transactions aren't reported to the application
    int UseCount = 0;                     // number of users in the session
    TKarteiRights ServerRights = 0;       // on a server: the rights of the session's user
    std::shared_ptr<void> CallbackObject; // data that the application keeps for this database
    int RemoteID = 0;                     // on a client: the server's handle of the database
    bool RemoteReadOnly = false;          // on a client: whether this user may only read it

    // Removing a cursor or statement deletes it.
    template <class TCursor>
    TCursor& AddCursor(std::unique_ptr<TCursor> cursor) {
        return Add(FCursors, std::move(cursor));
    }
    template <class TStatement>
    TStatement& AddStatementManager(std::unique_ptr<TStatement> statement) {
        return Add(FStatementManagers, std::move(statement));
    }
    void RemoveCursor(TKarteiDatabaseUser& cursor) { Remove(FCursors, cursor); }
    void RemoveStatementManager(TKarteiDatabaseUser& statement) {
        Remove(FStatementManagers, statement);
    }
    // Rolls back an open transaction, and resets the statements and, with resetCursors, the
    // cursors.
    void Reset(bool resetCursors);

    // Names of tables are 8-bit text without folder and extension. Surrounding blanks and letter
    // case don't count.

    // Leaves out tables that are still being built.
    std::vector<std::string> ListTableNames() const;
    bool TableExists(const std::string& tableName, bool openOnly = false,
                     bool isTemporary = false) const;
    std::string GetTempTableName() const; // with its extension; no other caller gets this name

    struct TOpenMode {
        std::string ErrorTableName; // for messages, instead of the table's name
        bool Exclusive = false;
        bool Temporary = false;
        bool ResultSet = false;  // the table is a query's result and never part of a transaction
        bool SystemOpen = false; // the engine opens the table for its own work, not for a user
        bool DoHeaderChecks = true;
    };
    // Throws KARTEI_OSEACCES if the table is already open, and its present user or the new one
    // wants it exclusively.
    TKarteiTableManager& OpenTable(const std::string& tableName, const TOpenMode& mode);
    // Call this once for each OpenTable(). It may delete the table manager.
    void CloseTable(TKarteiTableManager& table, bool freeIfTemporary = false,
                    bool systemOpen = false);

    // CreateTable(), RenameTable() and DeleteTable() throw KARTEI_OSEACCES if the table is open or
    // the database is read-only.

    struct TCreateMode {
        bool Temporary = false;
        bool DeleteOnClose = false; // deletes a temporary table when its first user closes it
        bool ResultSet = false;
    };
    // Creates or replaces a table. It is open exclusively for its first user, who must close it.
    TKarteiTableManager& CreateTable(const std::string& tableName,
                                     const TKarteiTableDefinition& definition,
                                     const TCreateMode& mode);
    void RenameTable(const std::string& tableName, TKarteiDatabaseManager& newDatabaseManager,
                     const std::string& newTableName, bool backupExtensions = false);
    void DeleteTable(const std::string& tableName);

    // Starts a transaction over some tables, or over the whole database if none are named. Until it
    // is committed, other users can't write to these tables and don't see its changes. If a commit
    // fails, nothing is written, and the transaction stays open: commit again or roll back.
    void StartTransaction(const std::vector<std::string>& tableNames = {});
    void CommitTransaction(bool forceFlush, bool releaseLocks = true);
    // Returns whether the last commit that had to be flushed is on the disk. If not, the next one
    // flushes it again. Always true for a remote database.
    bool IsLastCommitOnDisk() const { return RemoteID != 0 || FJournal.IsLastWriteFlushed(); }
    void RollbackTransaction();
    void CheckTransaction(); // commits an open transaction, before work that can't be part of it
    // Also true if the server has rolled back the transaction because it couldn't reach the client.
    bool InTransaction() const { return FInTransaction || FTransactionIsLost; }
    bool RestrictedTransaction() const { return FRestrictedTransaction; }
    // If a client can't be reached, RollbackAndRevokeLocks() rolls back its transaction, so that
    // others can lock the same records. Until the client rolls back too, CheckTransactionNotLost()
    // throws KARTEI_REMOTECOMMLOST: otherwise only a part of the transaction would be stored.
    bool HoldsLocks() const;
    void RollbackAndRevokeLocks();
    void CheckTransactionNotLost() const;
    // On a client: call this when the server has begun or ended a transaction.
    void NoteRemoteTransaction(bool isOpen, bool isRestricted = false);

    // Backups of tables in one file (maintenance/Backup.cpp). If one of these functions fails, it
    // logs the reason, returns false and leaves older backups and all tables unchanged.

    // Other users can read the tables during the backup. `compression` is 0 for none, up to 9.
    bool Backup(const std::string& backupName, const std::string& description, int compression,
                const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events = {});
    std::optional<TKarteiBackupInfo> BackupInfo(const std::string& backupName) const;
    // The tables must not be open anywhere. Those that the backup doesn't contain are ignored.
    bool Restore(const std::string& backupName, const std::vector<std::string>& tableNames,
                 const TKarteiBackupEvents& events = {});

private:
    using TUsers = std::vector<std::unique_ptr<TKarteiDatabaseUser>>;

    template <class TUser>
    static TUser& Add(TUsers& users, std::unique_ptr<TUser> user) {
        TUser& added = *user;
        users.push_back(std::move(user));
        return added;
    }
    void Remove(TUsers& users, const TKarteiDatabaseUser& user);

    std::string BaseName(const std::string& tableName, bool isTemporary) const;
    TKarteiTableManager* FindTable(const std::string& tableName) const;
    std::vector<TKarteiTableManager*> OpenTables() const;
    void CloseTableOrThrow(const std::string& tableName);
    static bool IsIdle(const TKarteiTableManager& table);
    void CloseUnusedTables();

    void CheckLocal() const;
    void OpenAndLockTransactionTables();
    void TryFlushLastCommit(const std::vector<TKarteiTableManager*>& tables);
    void ReleaseTransactionWriteLocks();
    void EndTransaction(void (TKarteiTableManager::*endTable)());
    void TransactionTrigger(int type);
    [[noreturn]] void Raise(TKarteiErrorCode errorCode, const std::string& tableName) const;

    TKarteiSessionManager& FSession;
    const std::string FName;
    const std::string FDirectory;
    TKarteiDatabaseLockManager FLockManager;
    mutable TKarteiJournal FJournal; // looking for a table may undo an interrupted change

    std::vector<std::unique_ptr<TKarteiTableManager>> FTableManagers;
    TUsers FCursors;
    TUsers FStatementManagers;

    bool FInTransaction = false;
    bool FRestrictedTransaction = false;
    bool FTransactionIsLost = false;
    std::vector<TKarteiTableManager*> FTransactionTables; // in the order in which they are locked
    std::vector<std::string> FTransactionNames;
};

} // namespace kartei
