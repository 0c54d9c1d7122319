// One database of a session: a folder of table files, or the in-memory database "Memory".
//
// Tables name their folder, and the session creates the database for them. A database also has
// transactions:
//
//     TKarteiDatabase& wk = *teiln.Database();
//     wk.StartTransaction({"Teiln", "TeilnSt"});
//     … wk.Commit(), or after a failure wk.Rollback()
//
// A program can also create a TKarteiDatabase with a name. Tables can then use this name instead of
// the folder.
#pragma once

#include "tables/engine/KarteiSession.h"

#include <QDateTime>

class TKarteiDataSet;

// A table or query that has something open in a database.
class TKarteiDatabaseClient {
public:
    // Called before the database closes. The client must close everything that it has open there,
    // even if a handler throws. It may rethrow errors afterwards.
    virtual void Disconnect() = 0;
    // Throws if one of the client's event handlers is running. The database then closes nothing.
    virtual void CheckCanDisconnect() const {}
    virtual TKarteiDataSet* AsDataSet() { return nullptr; }

protected:
    ~TKarteiDatabaseClient() = default;
};

class TKarteiDatabase {
public:
    explicit TKarteiDatabase(TKarteiSession& session = GetDefaultSession());
    ~TKarteiDatabase(); // closes it
    TKarteiDatabase(const TKarteiDatabase&) = delete;

    bool Connected() const { return handle_ != nullptr; }
    void Open();  // opens the session too
    void Close(); // closes all tables in it first
    kartei::TKarteiDatabaseManager* Handle() const { return handle_; } // nullptr while closed

    TKarteiSession& Session() const { return *session_; }
    // Returns whether the session has created the database and will delete it.
    bool Temporary() const { return temporary_; }

    int DataSetCount() const { return static_cast<int>(AllDataSets().size()); }
    TKarteiDataSet& DataSets(int index) const { return *AllDataSets().at(index); }
    void CloseDataSets();

    // --- Settings: they change only while the database is closed ---

    // The name that tables use, unique in the session. It can't be a path.
    const QString& DatabaseName() const { return databaseName_; }
    void SetDatabaseName(const QString& value);
    // Empty means the folder that is current when the database opens.
    const QString& Directory() const { return directory_; }
    void SetDirectory(const QString& value);
    // The database's name on the server. A remote session uses it instead of the folder.
    const QString& RemoteDatabase() const { return remoteDatabase_; }
    void SetRemoteDatabase(const QString& value);
    const QString& SessionName() const { return session_->SessionName(); }
    void SetSessionName(const QString& value);
    // If true, shared tables stay open after their last user has closed them.
    bool KeepTablesOpen() const { return keepTablesOpen_; }
    void SetKeepTablesOpen(bool value);

    // If true, the database stays connected when its last table closes. Can be set at any time.
    bool KeepConnection() const { return keepConnection_; }
    void SetKeepConnection(bool value);

    // --- Transactions: over some tables, or over the whole database when none are named ---

    // Until the commit, nobody else can write to `tables` (by default all) or see the changes. If
    // Commit() throws, call it again or roll back.
    void StartTransaction(const QStringList& tables = {});
    void Commit(bool forceFlush = true);
    void Rollback();
    bool InTransaction() const;

    std::function<void()> OnStartTransaction; // before the transaction starts
    std::function<void()> OnCommit;           // after a successful commit
    std::function<void()> OnRollback;         // after a successful rollback
    std::function<void()> BeforeConnect, AfterConnect;
    std::function<void()> BeforeDisconnect, AfterDisconnect;

    // --- Backups: tables in one file ---

    // Errors are logged, and the result is false. A failed Backup keeps an older backup. After a
    // failed Restore, each table is either old or restored. `compression` is 0 (none) to 9.
    bool Backup(const QString& backupName, const QString& backupDescription, int compression,
                const QStringList& backupTables);
    bool BackupInfo(const QString& backupName, QString& backupDescription,
                    QDateTime& backupDateTime, QStringList& backupTables);
    // The tables must be closed.
    bool Restore(const QString& backupName, const QStringList& backupTables);

    std::function<void(const QString&step, int percentDone)> OnBackupProgress, OnRestoreProgress;
    std::function<void(const QString&logMessage)> OnBackupLog, OnRestoreLog;

    // Returns the object that event handlers get for the engine's `database`. Closing this object
    // doesn't close the engine's database.
    static TKarteiDatabase& EnsureProxyOf(kartei::TKarteiDatabaseManager& database);

    // --- For clients, between OpenDatabase and CloseDatabase of the session ---

    void AddClient(TKarteiDatabaseClient& client) { clients_.push_back(&client); }
    void RemoveClient(TKarteiDatabaseClient& client) { std::erase(clients_, &client); }
    // If all datasets that are still open have ClosesWithOthers set, closes them.
    void CloseDataSetsIfNoneNeeded();

private:
    friend class TKarteiSession;

    void BindHandle(kartei::TKarteiDatabaseManager& database);
    void CheckOpen() const;
    void CheckClosed() const;
    void CheckCanClose() const;
    void DisconnectDataSets();
    std::vector<TKarteiDataSet*> AllDataSets() const;
    void CheckInTransaction() const;
    void FreeNameOrThrow(const QString& name, TKarteiSession& session) const;
    void MoveTo(TKarteiSession& session);

    TKarteiSession* session_;
    // Owned by the engine's session; nullptr while closed.
    kartei::TKarteiDatabaseManager* handle_ = nullptr;
    QString databaseName_;
    QString directory_;
    QString remoteDatabase_;
    bool keepTablesOpen_ = false;
    bool keepConnection_ = true;
    bool temporary_ = false;
    bool isBound_ = false; // true for a proxy: the handle belongs to another owner
    bool closing_ = false;
    int useCount_ = 0; // number of OpenDatabase calls without CloseDatabase
    std::vector<TKarteiDatabaseClient*> clients_;
};
