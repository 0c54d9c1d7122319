// One independent user of the engine in this process: its databases, its table passwords, its way
// of waiting for locks and its folder for temporary tables.
//
// The engine manager starts and closes sessions. A session belongs to one thread at a time;
// sessions share nothing but the engine manager and the files.
#pragma once

#include "engine/files/PathNames.h"
#include "engine/session/DatabaseManager.h"
#include "engine/session/LockProtocol.h"
#include "engine/session/Password.h"
#include "engine/session/ServerLink.h"

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiCursor;
class TKarteiEngineManager;
class TKarteiRemoteSession;

// On a server: the database of a session's temporary results. No configured one has this name.
inline constexpr std::string_view RemoteQueryDatabase = "Remote_Query";

class TKarteiSessionManager {
public:
    explicit TKarteiSessionManager(TKarteiEngineManager& engine);
    ~TKarteiSessionManager(); // closes its databases
    TKarteiSessionManager(const TKarteiSessionManager&) = delete;
    TKarteiSessionManager& operator=(const TKarteiSessionManager&) = delete;

    TKarteiEngineManager& Engine() const { return FEngine; }

    // A remote session has its databases on a server. Null for a local one, as it is at first;
    // SwitchRemote (remote/client/RemoteSession.h) changes that.
    TKarteiRemoteSession* Remote() const { return FRemote; }
    TKarteiServerLink* Server() const { return FServer.get(); } // the same, as databases need it
    template <class TRemote>
    void SetServer(std::unique_ptr<TRemote> server) {
        FRemote = server.get();
        FServer = std::move(server);
    }

    std::string Name;
    bool ForceBufferFlush = false;      // every write goes on to the disk itself
    bool StrictChangeDetection = false; // look for other users' changes at every read
    int LockRetries = 15;               // of record and table locks
    int LockWait = 100;                 // milliseconds between them
    TKarteiLockProtocol LockProtocol = lpPessimistic;
    // Shared tables wait for their next user after the last one, and give way to who wants them
    // exclusively here. Switched off again, CloseIdleTables closes them.
    bool KeepIdleTables = false;
    void CloseIdleTables();
    bool GiveUpLocks(); // and transactions, of all its databases; true when there were any
    bool HoldsLocks() const;
    int Progress = 20; // steps that long operations report
    int ProgressPercent() const { return Progress ? 100 / Progress : 100; }
    std::int32_t SessionLastAutoInc = 0; // the last number that a new record drew

    // Ends with "/". The system's folder for temporary files at first; an empty one stands for the
    // current folder.
    std::string PrivateDirectory() const;
    void SetPrivateDirectory(std::string_view path);

    // Without a path it is the current folder, or the in-memory database for its name. A folder
    // that is open already (with compareNames, under the same name) gets one user more. A remote
    // session goes by the name alone.
    TKarteiDatabaseManager& OpenDatabase(std::string_view name, std::string_view path,
                                         bool keepSharedTablesOpen, bool compareNames);
    // On a server, by the hooks below. The name is 8-bit text. One that wasn't open gets its
    // rights.
    TKarteiDatabaseManager& OpenServerDatabase(const std::string& name, bool keepSharedTablesOpen);
    void CloseDatabase(TKarteiDatabaseManager& database); // the last user's frees it
    bool HasOpenDirectories() const;
    TKarteiDatabaseManager* FindDatabase(int handle) const { return FDatabases.FindObject(handle); }
    TKarteiDatabaseManager* NextDatabase(int& handle) const {
        return FDatabases.NextObject(handle);
    }

    // Those of a remote session are kept by the server.
    void AddPassword(std::string_view text); // an empty or known one changes nothing
    void DeletePassword(std::string_view text);
    void DeleteAllPasswords();
    bool CheckForPassword(std::string_view text) const { return GetDataPassword(text) != nullptr; }
    TKarteiPasswordPtr GetDataPassword(std::string_view text) const; // null when it is unknown
    // The one that fits the check value in a table's header, or null.
    TKarteiPasswordPtr GetPasswordForDigest(const TMD5Digest& checkValue) const;

    // Called when no password fits. It adds some and answers true to have them tried.
    std::function<bool()> OnPassword;
    bool AskForPassword() const { return OnPassword && OnPassword(); }

    // Of a server procedure: on the server it leads to the client, and there to the application.
    std::function<void(const std::string& status, int percentDone, bool& abort)>
        OnProcedureProgress;

    // A server sets these in the session that it keeps for a client. There a database is known by
    // its name alone, and the hooks raise where the user lacks the right.
    std::string UserName;
    std::string UserAddress; // empty while the client has no connection
    std::function<std::string(const std::string& databaseName)> OnGetPath;
    std::function<TKarteiRights(const std::string& databaseName)> OnGetRights;
    std::function<void(const TKarteiDatabaseManager& database, TDatabaseRight right)> OnCheckRights;
    std::function<std::string(const TKarteiCursor& cursor, const std::string& name)> OnGetTextFile;
    std::function<void(const TKarteiDatabaseUser& user)> OnRemoveUser; // before it is freed
    // The hooks hold for what the client asks, not for what the server's own handlers do meanwhile.
    bool ServesClient() const { return OnGetPath && !FInsideEngine; }
    bool KnowsByName(std::string_view database) const { // they share the client's in-memory one
        return ServesClient() || (OnGetPath && IsMemoryDatabase(database));
    }

    // Set while a handler of the application runs; OnPassword then changes for that time only.
    bool InsideEngine() const { return FInsideEngine; }
    void SetInsideEngine(bool value);

    // What the application keeps for this session; freed with it.
    std::shared_ptr<void> CallbackObject;

private:
    TKarteiDatabaseManager& AddDatabase(std::string_view name, std::string directory,
                                        bool keepSharedTablesOpen);
    TKarteiDatabaseManager& OpenRemoteDatabase(std::string_view name, bool keepSharedTablesOpen);

    TKarteiEngineManager& FEngine;
    std::string FPrivateDirectory;
    TKarteiRemoteSession* FRemote = nullptr;
    std::unique_ptr<TKarteiServerLink> FServer; // outlasts the databases
    TKarteiHandleObjects<TKarteiDatabaseManager> FDatabases;
    std::vector<TKarteiPasswordPtr> FPasswords;
    bool FInsideEngine = false;
    std::function<bool()> FSavedOnPassword;
};

} // namespace kartei
