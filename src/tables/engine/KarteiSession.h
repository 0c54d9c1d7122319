// One user of the table engine: its passwords, its way of waiting for locks, its databases.
//
// The program works with the default session alone. Tables open it by themselves and get their
// database from it: one for each folder, however it is spelled, and one for "Memory".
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
    ~TKarteiSession(); // closes it; databases that others own go on in the default session
    TKarteiSession(const TKarteiSession&) = delete;

    TKarteiEngine& Engine() const { return engine_; }

    // Opening starts the engine and the default session before. Closing closes every table of the
    // session, also one whose handler refuses; what went wrong is raised when all are closed.
    bool Active() const { return handle_ != nullptr; }
    void SetActive(bool value);
    void Open() { SetActive(true); }
    void Close() { SetActive(false); }
    kartei::TKarteiSessionManager& Handle(); // opens it

    // For the handlers of the engine's events: stands for a session that somebody else has opened,
    // with its settings and a name of its own. Closing it leaves that one open.
    static TKarteiSession& ProxyOf(kartei::TKarteiSessionManager& session);

    // --- Names: they change only while the session is closed ---

    const QString& SessionName() const { return sessionName_; }
    void SetSessionName(const QString& value);
    // The session is then called by its Name and the lowest free number: "Main_1".
    bool AutoSessionName() const { return sessionNumber_ >= 0; }
    void SetAutoSessionName(bool value);
    const QString& Name() const { return name_; }
    void SetName(const QString& value);

    // --- Passwords of encrypted tables, for an open session ---

    void AddPassword(const QString& password);
    void RemovePassword(const QString& password);
    void RemoveAllPasswords();
    // No password fits a table. The handler adds some and answers true to have them tried; without
    // it the table isn't opened.
    std::function<bool(TKarteiSession& session)> OnPassword;

    std::function<void()> OnStartup;  // before it opens, when the engine runs
    std::function<void()> OnShutdown; // after it has closed

    // --- Databases ---

    // Connects it. A name is that of a TKarteiDatabase, a folder, or "Memory"; any other one means
    // the current folder. Each call counts as one use until CloseDatabase.
    TKarteiDatabase& OpenDatabase(const QString& databaseName);
    // After the last use the database stays connected only if it keeps its connection.
    void CloseDatabase(TKarteiDatabase& database);
    TKarteiDatabase* FindDatabase(const QString& databaseName) const; // nullptr when there is none
    int DatabaseCount() const;
    TKarteiDatabase& Databases(int index) const;
    QStringList GetDatabaseNames() const; // of those that somebody has named
    QStringList GetTableNames(const QString& databaseName);
    // Frees the databases that nobody uses. Call it before a folder is deleted or moved.
    void DropConnections();

    // As long as one lives, tables wait for their next user after the last one: opening a table
    // on a share takes some fifty round trips. For moments only, since an open table keeps others
    // from exclusive work.
    class TKeptTables {
    public:
        explicit TKeptTables(TKarteiSession& session);
        ~TKeptTables();
        TKeptTables(const TKeptTables&) = delete;

    private:
        TKarteiSession& session_;
    };

    // Whether databases of tables stay connected after their last use.
    bool KeepConnections = true;

    // --- Settings: they may change at any time. Numbers out of range are ignored ---

    // For temporary tables, with "/" at its end. Empty: the system's own folder for such files.
    const QString& PrivateDir() const { return privateDir_; }
    void SetPrivateDir(const QString& value);
    // Everything written goes on to the disk itself at once.
    bool ForceBufferFlush() const { return forceBufferFlush_; }
    void SetForceBufferFlush(bool value) { Set(forceBufferFlush_, value); }
    // Every single read looks for other users' changes.
    bool StrictChangeDetection() const { return strictChangeDetection_; }
    void SetStrictChangeDetection(bool value) { Set(strictChangeDetection_, value); }
    // How often a lock is tried again, up to 255 times, and how many milliseconds lie between.
    int LockRetryCount() const { return lockRetryCount_; }
    void SetLockRetryCount(int value) { SetNumber(lockRetryCount_, value, 255); }
    int LockWaitTime() const { return lockWaitTime_; }
    void SetLockWaitTime(int value) { SetNumber(lockWaitTime_, value, 65535); }
    TLockProtocol LockProtocol() const { return lockProtocol_; }
    void SetLockProtocol(TLockProtocol value) { Set(lockProtocol_, value); }
    // How many steps long operations report, up to 100.
    int ProgressSteps() const { return progressSteps_; }
    void SetProgressSteps(int value) { SetNumber(progressSteps_, value, 100); }

    // --- A remote session connects to a server and logs in when it opens (KarteiSessionRemote.cpp)
    // ---

    // These change only while it is closed.
    TSessionType SessionType() const { return sessionType_; }
    void SetSessionType(TSessionType value) { SetWhileClosed(sessionType_, value); }
    QString RemoteHost() const; // goes before the address
    void SetRemoteHost(const QString& value);
    QString RemoteAddress() const;
    void SetRemoteAddress(const QString& value);
    int RemotePort() const { return remote_.Port; }
    void SetRemotePort(int value) { SetWhileClosed(remote_.Port, value); }
    QString RemoteService() const; // goes before the port
    void SetRemoteService(const QString& value);
    bool RemoteEncryption() const { return remote_.Encrypted; }
    void SetRemoteEncryption(bool value) { SetWhileClosed(remote_.Encrypted, value); }
    QString RemoteEncryptionPassword() const; // the engine's, until it has one of its own
    void SetRemoteEncryptionPassword(const QString& value);
    QString RemoteUser() const;
    void SetRemoteUser(const QString& value);
    QString RemotePassword() const;
    void SetRemotePassword(const QString& value);

    // These at any time. Times are seconds.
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

    QString CurrentRemoteUser() const; // who has logged in; empty and 0 while it is closed
    int CurrentRemoteID() const;

    // What goes to a procedure of the server, and comes back from it.
    TKarteiParams RemoteParams;
    TKarteiParam& RemoteParamByName(const QString& name) { return RemoteParams.ParamByName(name); }
    void CallRemoteProcedure(const QString& procedureName);

    // For the handlers of a server, on the proxy that they get: the client, and word to it while a
    // procedure runs. abort comes back true when it wants no more, or is gone.
    QString CurrentServerUser() const;
    QString CurrentServerUserAddress() const;
    void SendProcedureProgress(const QString& status, int percentDone, bool& abort);

    // As in engine/remote/client/RemoteSettings.h. OnRemoteTrace is also called on the thread that
    // pings: set it before the session opens.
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
    bool Start(); // false when a handler has done it meanwhile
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
    void SetNumber(int& setting, int value, int most) {
        if (value >= 0 && value <= most) Set(setting, value);
    }
    void ApplySettings(); // to the open session
    void Rename(const QString& sessionName);
    static QString AutomaticName(const QString& name, int number);
    TKarteiDatabase& AddTemporary(const QString& name);
    void FreeTemporary(TKarteiDatabase& database);

    TKarteiEngine& engine_;
    kartei::TKarteiSessionManager* handle_ = nullptr; // the engine's, while open
    int keptTables_ = 0;                              // how many of them live
    bool isBound_ = false;                            // the handle is somebody else's
    bool closing_ = false;
    QString name_;
    QString sessionName_;
    int sessionNumber_ = -1; // of an automatic name

    QString privateDir_;
    bool forceBufferFlush_ = false;
    bool strictChangeDetection_ = false;
    int lockRetryCount_ = 15;
    int lockWaitTime_ = 100;
    TLockProtocol lockProtocol_ = lpPessimistic;
    int progressSteps_ = 20;

    TSessionType sessionType_ = stLocal;
    kartei::TKarteiRemoteSettings remote_ = {.Ping = true};

    mutable kartei::TKarteiCriticalSection databasesSection_; // of the two lists
    std::vector<TKarteiDatabase*> databases_;
    std::vector<std::unique_ptr<TKarteiDatabase>> temporaryDatabases_; // made for tables
};
