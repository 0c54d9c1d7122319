// One database that a session has open: a folder of table files, or the in-memory database.
//
// It keeps one table manager for each open table, whichever cursor asks for it, and runs the
// transactions over several tables. The session opens it, and several users of the session share
// it; all on one thread.
//
// That of a remote session has no folder and no table managers: it stands for one on the server.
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
    virtual void Reset() = 0; // closes all that it has open in the database
};

// What a backup file says about itself.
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
    ~TKarteiDatabaseManager() override; // drops an open transaction

    TKarteiSessionManager& Session() const { return FSession; }
    TKarteiEngineManager& Engine() const;
    const std::string& Name() const { return FName; } // at most 60 characters
    const std::string& Directory() const { return FDirectory; }
    bool InMemory() const;
    std::string ProperDatabaseName() const; // for messages, 8-bit text
    std::string Origin() const; // of its fields: the folder; on a server and its clients the name
    // Nobody here may write to the folder, and so its tables are opened for reading.
    bool ReadOnly() const { return RemoteID != 0 ? RemoteReadOnly : FLockManager.ReadOnly(); }
    void CheckNotReadOnly(const std::string& tableName) const; // raises KARTEI_OSEACCES
    bool HasOpenTables() const { return !FTableManagers.empty(); }
    void CloseIdleTables(); // of which none stays open for good
    TKarteiDatabaseLockManager& LockManager() { return FLockManager; }
    TKarteiJournal& Journal() { return FJournal; }

    bool KeepTablesOpen = false;          // shared tables stay open after their last user
    bool SuppressTriggers = false;        // transactions aren't reported to the application
    int UseCount = 0;                     // openers in the session, which counts them
    TKarteiRights ServerRights = 0;       // on a server: what the user of the session may do here
    std::shared_ptr<void> CallbackObject; // what the application keeps for this database
    int RemoteID = 0;                     // on a client: the server's handle, and what it has said
    bool RemoteReadOnly = false;

    // The database owns its cursors and statements: they go with it at the latest. Removing frees.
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
    // Drops an open transaction and resets the statements, and the cursors if asked to.
    void Reset(bool resetCursors);

    // Names of tables are 8-bit text without folder and extension; blanks around them and letter
    // case don't count.

    // Not those that are being built to take another one's place, or were left so by a crash.
    std::vector<std::string> ListTableNames() const;
    bool TableExists(const std::string& tableName, bool openOnly = false,
                     bool isTemporary = false) const;
    std::string GetTempTableName() const; // with its extension; nobody else gets it

    struct TOpenMode {
        std::string ErrorTableName; // for messages, instead of the table's name
        bool Exclusive = false;
        bool Temporary = false;
        bool ResultSet = false;  // of a query: takes no part in transactions
        bool SystemOpen = false; // by the engine itself, not for a user
        bool DoHeaderChecks = true;
    };
    // KARTEI_OSEACCES when somebody has the table open and either wants it exclusively.
    TKarteiTableManager& OpenTable(const std::string& tableName, const TOpenMode& mode);
    // Once for each opening. The table manager may be gone afterwards.
    void CloseTable(TKarteiTableManager& table, bool freeIfTemporary = false,
                    bool systemOpen = false);

    // These three raise KARTEI_OSEACCES for a table that is open, and in a read-only database.

    struct TCreateMode {
        bool Temporary = false;
        bool DeleteOnClose = false; // a temporary table goes with its first user
        bool ResultSet = false;
    };
    // The new table is open exclusively for its first user, who closes it. It replaces one of the
    // same name.
    TKarteiTableManager& CreateTable(const std::string& tableName,
                                     const TKarteiTableDefinition& definition,
                                     const TCreateMode& mode);
    void RenameTable(const std::string& tableName, TKarteiDatabaseManager& newDatabaseManager,
                     const std::string& newTableName, bool backupExtensions = false);
    void DeleteTable(const std::string& tableName);

    // A transaction over some tables, or over the whole database when none are named. Nobody else
    // writes its tables, or sees what it changes, before it is committed. A commit that fails
    // has written nothing, and leaves it open with all its locks: commit again, or roll back.
    void StartTransaction(const std::vector<std::string>& tableNames = {});
    void CommitTransaction(bool forceFlush, bool releaseLocks = true);
    // Whether a power cut would leave what the last commit has flushed. When not, the next commit
    // tries again, even one without changes. A server doesn't tell.
    bool IsCommitSafe() const { return RemoteID != 0 || FJournal.IsEndFlushed(); }
    void RollbackTransaction();
    void CheckTransaction(); // commits an open one, for what can't be part of it
    // Also one that was given up: whoever began it ends it too.
    bool InTransaction() const { return FInTransaction || FTransactionIsLost; }
    bool RestrictedTransaction() const { return FRestrictedTransaction; }
    // For a client that can't be reached: its transaction is rolled back, and others get what it
    // has locked. Until it rolls back as well, commits and all changes raise KARTEI_REMOTECOMMLOST,
    // so that nothing of the transaction is stored without the rest.
    bool HoldsLocks() const;
    void GiveUpLocks();
    void CheckTransactionHolds() const;
    // On a client: the server has begun or ended it, by a request or for a statement.
    void NoteRemoteTransaction(bool isOpen, bool isRestricted = false);

    // Tables in one file, and back (maintenance/Backup.cpp). A failure is a line of the log and
    // gives false. It leaves an older backup and all tables as they were.

    // Others go on reading meanwhile. Compression: 0 none, up to 9.
    bool Backup(const std::string& backupName, const std::string& description, int compression,
                const std::vector<std::string>& tableNames, const TKarteiBackupEvents& events = {});
    std::optional<TKarteiBackupInfo> BackupInfo(const std::string& backupName) const;
    // Nobody may have these tables open. Those that the backup lacks are passed over.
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
    void CloseIdleTable(const std::string& tableName);
    static bool IsIdle(const TKarteiTableManager& table);
    void CloseUnusedTables();

    void CheckLocal() const;
    void OpenTransactionTables();
    void FlushLastCommit(const std::vector<TKarteiTableManager*>& tables);
    void WriteUnlockTransaction();
    void EndTransaction(void (TKarteiTableManager::*endTable)());
    void TransactionTrigger(int type);
    [[noreturn]] void Raise(TKarteiErrorCode errorCode, const std::string& tableName) const;

    TKarteiSessionManager& FSession;
    const std::string FName;
    const std::string FDirectory;
    TKarteiDatabaseLockManager FLockManager;
    mutable TKarteiJournal FJournal; // who looks for a table first settles a swap

    std::vector<std::unique_ptr<TKarteiTableManager>> FTableManagers; // the open ones
    TUsers FCursors;
    TUsers FStatementManagers;

    bool FInTransaction = false;
    bool FRestrictedTransaction = false;
    bool FTransactionIsLost = false;
    std::vector<TKarteiTableManager*> FTransactionTables; // in the order of their locks
    std::vector<std::string> FTransactionNames;
};

} // namespace kartei
