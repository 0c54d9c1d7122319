// A session of the table engine, with passwords, lock settings and databases.
//
// The program uses only the default session, which tables open automatically. It has one database
// for each folder, however the folder's path is written, and one for "Memory".
#pragma once

#include "engine/remote/client/RemoteSettings.h"
#include "engine/session/LockProtocol.h"
#include "engine/support/threads/CriticalSection.h"
#include "tables/engine/KarteiEngine.h"
#include "tables/engine/KarteiParams.h"

#include <functional>

class TKarteiDatabase;
namespace kartei {
class TKarteiDatabaseManager;
class TKarteiSessionManager;
} // namespace kartei

using TLockProtocol = kartei::TKarteiLockProtocol;
using enum kartei::TKarteiLockProtocol; // lpPessimistic, lpOptimistic

enum TSessionType { stLocal, stRemote };
using TTraceRecord = kartei::TKarteiTraceRecord;

class TKarteiSession : public TKarteiRemoteCalls {
public:
    explicit TKarteiSession(TKarteiEngine& engine = GetDefaultEngine());
    // Closes the session. Databases that it hasn't created itself move to the default session.
    ~TKarteiSession();
    TKarteiSession(const TKarteiSession&) = delete;

    TKarteiEngine& Engine() const { return engine_; }

    // Opening also starts the engine and the default session. Closing closes all tables, even if a
    // handler throws, and then rethrows the error.
    bool Active() const { return handle_ != nullptr; }
    void SetActive(bool value);
    void Open() { SetActive(true); }
    void Close() { SetActive(false); }
    kartei::TKarteiSessionManager& Handle(); // opens the session

    // Returns the object that event handlers get for the engine's `session`. Closing this object
    // doesn't close the engine's session.
    static TKarteiSession& EnsureProxyOf(kartei::TKarteiSessionManager& session);

    // --- Names: they change only while the session is closed ---

    const QString& SessionName() const { return sessionName_; }
    void SetSessionName(const QString& value);
    // If true, the session is named after Name and the lowest free number, such as "Main_1".
    bool AutoSessionName() const { return sessionNumber_ >= 0; }
    void SetAutoSessionName(bool value);
    const QString& Name() const { return name_; }
    void SetName(const QString& value);

    // --- Passwords of encrypted tables, for an open session ---

    void AddPassword(const QString& password);
    void RemovePassword(const QString& password);
    void RemoveAllPasswords();
    // Called if no password fits a table. The handler adds passwords and returns true to try them.
    std::function<bool(TKarteiSession& session)> OnPassword;

    std::function<void()> OnStartup;  // before the session opens; the engine is running
    std::function<void()> OnShutdown; // after the session has closed

    // --- Databases ---

    // Connects a database: a named TKarteiDatabase, a folder, or "Memory". Any other name means the
    // current folder. Each call needs a CloseDatabase.
    TKarteiDatabase& OpenDatabase(const QString& databaseName);
    // Disconnects the database if it has no other users and KeepConnection() is false.
    void CloseDatabase(TKarteiDatabase& database);
    TKarteiDatabase* FindDatabase(const QString& databaseName) const;
    int DatabaseCount() const;
    TKarteiDatabase& Databases(int index) const;
    QStringList GetDatabaseNames() const; // without those that the session has created
    QStringList GetTableNames(const QString& databaseName);
    // Closes the connections to databases that have no open tables. Call it before deleting or
    // moving a folder.
    void DropConnections();

    // While such an object exists, tables stay open after their last use, since opening one on a
    // share takes some fifty round trips. Keep it only briefly: open tables prevent exclusive work
    // by others.
    class TKeptTables {
    public:
        explicit TKeptTables(TKarteiSession& session);
        ~TKeptTables();
        TKeptTables(const TKeptTables&) = delete;

    private:
        TKarteiSession& session_;
    };

    // Databases that the session creates stay connected after their last use.
    bool KeepConnections = true;

    // --- Settings: they may change at any time. Numbers out of range are ignored ---

    // The folder for temporary tables, with "/" at its end. Setting "" selects the system's folder.
    const QString& PrivateDir() const { return privateDir_; }
    void SetPrivateDir(const QString& value);
    // If true, every write is flushed to the disk at once.
    bool ForceBufferFlush() const { return forceBufferFlush_; }
    void SetForceBufferFlush(bool value) { Set(forceBufferFlush_, value); }
    // If true, every read looks for changes by other users.
    bool StrictChangeDetection() const { return strictChangeDetection_; }
    void SetStrictChangeDetection(bool value) { Set(strictChangeDetection_, value); }
    // How often a failed lock is retried, at most 255 times, and the milliseconds between two
    // attempts.
    int LockRetryCount() const { return lockRetryCount_; }
    void SetLockRetryCount(int value) { SetNumber(lockRetryCount_, value, 255); }
    int LockWaitTime() const { return lockWaitTime_; }
    void SetLockWaitTime(int value) { SetNumber(lockWaitTime_, value, 65535); }
    TLockProtocol LockProtocol() const { return lockProtocol_; }
    void SetLockProtocol(TLockProtocol value) { Set(lockProtocol_, value); }
    // The number of progress reports in a long operation, at most 100.
    int ProgressSteps() const { return progressSteps_; }
    void SetProgressSteps(int value) { SetNumber(progressSteps_, value, 100); }

    // --- Remote sessions log in to a server when they open (KarteiSessionRemote.cpp) ---

    // These settings change only while the session is closed.
    TSessionType SessionType() const { return sessionType_; }
    void SetSessionType(TSessionType value) { SetWhileClosed(sessionType_, value); }
    QString RemoteHost() const; // used instead of the address if set
    void SetRemoteHost(const QString& value);
    QString RemoteAddress() const;
    void SetRemoteAddress(const QString& value);
    int RemotePort() const { return remote_.Port; }
    void SetRemotePort(int value) { SetWhileClosed(remote_.Port, value); }
    QString RemoteService() const; // used instead of the port if set
    void SetRemoteService(const QString& value);
    bool RemoteEncryption() const { return remote_.Encrypted; }
    void SetRemoteEncryption(bool value) { SetWhileClosed(remote_.Encrypted, value); }
    QString RemoteEncryptionPassword() const; // the engine's password unless the session has one
    void SetRemoteEncryptionPassword(const QString& value);
    QString RemoteUser() const;
    void SetRemoteUser(const QString& value);
    QString RemotePassword() const;
    void SetRemotePassword(const QString& value);

    // These settings can change at any time. Times are in seconds.
    int RemoteCompression() const { return remote_.Compression; } // up to 9
    void SetRemoteCompression(int value) { SetNumber(remote_.Compression, value, 9); }
    bool RemoteTrace() const { return remote_.Tracing; }
    void SetRemoteTrace(bool value) { Set(remote_.Tracing, value); }
    int RemoteTimeout() const { return remote_.TimeOut; }
    void SetRemoteTimeout(int value) { SetNumber(remote_.TimeOut, std::max(value, 60), 65535); }
    bool RemotePing() const { return remote_.Ping; }
    void SetRemotePing(bool value) { Set(remote_.Ping, value); }
    int RemotePingInterval() const { return remote_.PingInterval; }
    void SetRemotePingInterval(int value) {
        SetNumber(remote_.PingInterval, std::max(value, 30), 65535);
    }

    // Empty while the session is closed.
    QString CurrentRemoteUser() const;
    int CurrentRemoteID() const; // 0 while the session is closed

    // The parameters and results of a procedure on the server.
    TKarteiParams RemoteParams;
    TKarteiParam& RemoteParamByName(const QString& name) { return RemoteParams.ParamByName(name); }
    void CallRemoteProcedure(const QString& procedureName);

    // Only for event handlers on a server, with the session that the handler gets. `abort` becomes
    // true if the client has cancelled or disconnected.
    QString CurrentServerUser() const;
    QString CurrentServerUserAddress() const;
    void SendProcedureProgress(const QString& status, int percentDone, bool& abort);

    // See engine/remote/client/RemoteSettings.h. Another thread, which pings the server, also calls
    // OnRemoteTrace, so set it before the session opens.
    std::function<bool(QString& userName, QString& password)> OnRemoteLogin;
    std::function<bool()> OnRemoteTimeout;
    std::function<void(bool& proceed, bool& stopAsking)> OnRemoteReconnect;
    std::function<void(int numBytes, int percentDone)> OnRemoteSendProgress;
    std::function<void(int numBytes, int percentDone)> OnRemoteReceiveProgress;
    std::function<void(const TTraceRecord& record)> OnRemoteTrace;
    std::function<void(const QString& status, int percentDone, bool& abort)>
        OnRemoteProcedureProgress;

private:
    friend class TKarteiDatabase;
    friend class TKarteiEngine;
    void AddDatabase(TKarteiDatabase& database);
    void RemoveDatabase(TKarteiDatabase& database);

    void BindHandle(kartei::TKarteiSessionManager& session);
    void CheckActive() const;
    void CheckInactive() const;
    kartei::TKarteiSessionManager& ActiveSession() override {
        CheckActive();
        return *handle_;
    }
    bool Start(); // returns false if a handler has already opened the session
    void Stop();
    void StartRemote();
    void StopRemote();
    void ApplyRemoteSettings();
    kartei::TKarteiRemoteEvents RemoteEvents();
    template <class TValue>
    void SetWhileClosed(TValue& setting, const TValue& value) {
        if (value == setting) return;
        CheckInactive();
        setting = value;
    }
    template <class TValue>
    void Set(TValue& setting, const TValue& value) {
        setting = value;
        ApplySettings();
    }
    void SetNumber(int& setting, int value, int maximum) {
        if (value >= 0 && value <= maximum) Set(setting, value);
    }
    void ApplySettings(); // passes them to the engine if the session is open
    void Rename(const QString& sessionName);
    static QString AutomaticName(const QString& name, int index);
    TKarteiDatabase& AddTemporary(const QString& name);
    void FreeTemporary(TKarteiDatabase& database);

    TKarteiEngine& engine_;
    kartei::TKarteiSessionManager* handle_ = nullptr; // owned by the engine; nullptr while closed
    int keptTables_ = 0;                              // number of TKeptTables objects
    bool isBound_ = false; // true for a proxy: the handle belongs to another owner
    bool closing_ = false;
    QString name_;
    QString sessionName_;
    int sessionNumber_ = -1; // of an automatic name; -1 for other names

    QString privateDir_;
    bool forceBufferFlush_ = false;
    bool strictChangeDetection_ = false;
    int lockRetryCount_ = 15;
    int lockWaitTime_ = 100;
    TLockProtocol lockProtocol_ = lpPessimistic;
    int progressSteps_ = 20;

    TSessionType sessionType_ = stLocal;
    kartei::TKarteiRemoteSettings remote_ = {.Ping = true};

    mutable kartei::TKarteiCriticalSection databasesSection_; // protects both lists
    std::vector<TKarteiDatabase*> databases_;
    std::vector<std::unique_ptr<TKarteiDatabase>> temporaryDatabases_; // created for tables
};
