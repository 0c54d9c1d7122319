// One database of a session: a folder of table files, or the in-memory database "Memory".
//
// Tables name their folder, and the session makes the database for them. It is what transactions
// go through:
//
//     TKarteiDatabase& wk = *teiln.Database();
//     wk.StartTransaction({"Teiln", "TeilnSt"});
//     … wk.Commit(), or after a failure wk.Rollback()
//
// A program can also make one of its own and give a folder a name that tables use.
#pragma once

#include "tables/engine/KarteiSession.h"

#include <QDateTime>

class TKarteiDataSet;

// Has something open in a database: a table, a query.
class TKarteiDatabaseClient {
public:
    // The database is about to close. Afterwards nothing may be open in it, whatever a handler of
    // the client says; what went wrong may be raised then.
    virtual void Disconnect() = 0;
    // Raises while the engine waits for one of the client's handlers: nothing is closed then.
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
    // Made by the session for a folder, a server's database or "Memory", and freed by it.
    bool Temporary() const { return temporary_; }

    // The tables and queries that use it at present.
    int DataSetCount() const { return static_cast<int>(AllDataSets().size()); }
    TKarteiDataSet& DataSets(int index) const { return *AllDataSets().at(index); }
    void CloseDataSets();

    // --- Settings: they change only while it is closed ---

    // What tables call it. No other database of the session has the name, and it is no folder.
    const QString& DatabaseName() const { return databaseName_; }
    void SetDatabaseName(const QString& value);
    // Both slashes are read. Empty: the folder that is the current one when it opens.
    const QString& Directory() const { return directory_; }
    void SetDirectory(const QString& value);
    // In a remote session, in place of the folder: the name that the server has for it.
    const QString& RemoteDatabase() const { return remoteDatabase_; }
    void SetRemoteDatabase(const QString& value);
    const QString& SessionName() const { return session_->SessionName(); }
    void SetSessionName(const QString& value);
    bool KeepTablesOpen() const { return keepTablesOpen_; } // shared ones, after their last user
    void SetKeepTablesOpen(bool value);

    // Stays connected when the last table in it closes. May change at any time.
    bool KeepConnection() const { return keepConnection_; }
    void SetKeepConnection(bool value);

    // --- Transactions: over some tables, or over the whole database when none are named ---

    // Nobody else writes to these tables, or sees what is changed in them, until the commit. One
    // that fails leaves the transaction open: commit again, or roll back.
    void StartTransaction(const QStringList& tables = {});
    void Commit(bool forceFlush = true);
    void Rollback();
    bool InTransaction() const;

    std::function<void()> OnStartTransaction; // before it starts
    std::function<void()> OnCommit;           // after it has worked, as the next
    std::function<void()> OnRollback;
    std::function<void()> BeforeConnect, AfterConnect;
    std::function<void()> BeforeDisconnect, AfterDisconnect;

    // --- Backups: tables in one file ---

    // A failure is a line of the log and gives false. It leaves an older backup as it was, and each
    // table either old or restored. Compression: 0 none, up to 9.
    bool Backup(const QString& backupName, const QString& backupDescription, int compression,
                const QStringList& backupTables);
    bool BackupInfo(const QString& backupName, QString& backupDescription,
                    QDateTime& backupDateTime, QStringList& backupTables);
    bool Restore(const QString& backupName, const QStringList& backupTables); // none may be open

    std::function<void(const QString&step, int percentDone)> OnBackupProgress, OnRestoreProgress;
    std::function<void(const QString&logMessage)> OnBackupLog, OnRestoreLog;

    // For the handlers of the engine's events: stands for a database that somebody else has opened,
    // in the proxy of its session. Closing it leaves that one open.
    static TKarteiDatabase& ProxyOf(kartei::TKarteiDatabaseManager& database);

    // --- For clients: between the session's OpenDatabase and CloseDatabase ---

    void AddClient(TKarteiDatabaseClient& client) { clients_.push_back(&client); }
    void RemoveClient(TKarteiDatabaseClient& client) { std::erase(clients_, &client); }
    // Those that close with the others, when no other one is left.
    void CloseRemaining();

private:
    friend class TKarteiSession;

    void BindHandle(kartei::TKarteiDatabaseManager& database);
    void CheckOpen() const;
    void CheckClosed() const;
    void CheckCanClose() const;
    void DisconnectClients();
    std::vector<TKarteiDataSet*> AllDataSets() const;
    void CheckInTransaction() const;
    void MakeNameFree(const QString& name, TKarteiSession& session) const;
    void MoveTo(TKarteiSession& session);

    TKarteiSession* session_;
    kartei::TKarteiDatabaseManager* handle_ = nullptr; // the engine session's, while connected
    QString databaseName_;
    QString directory_;
    QString remoteDatabase_;
    bool keepTablesOpen_ = false;
    bool keepConnection_ = true;
    bool temporary_ = false;
    bool isBound_ = false; // the handle is somebody else's
    bool closing_ = false;
    int useCount_ = 0; // calls of the session's OpenDatabase
    std::vector<TKarteiDatabaseClient*> clients_;
};
