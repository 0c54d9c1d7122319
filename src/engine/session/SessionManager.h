// An independent user of the engine, with its own databases, passwords and settings.
//
// A session belongs to one thread at a time.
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

// A server's database for temporary results of a session. No other database can have this name.
inline constexpr std::string_view RemoteQueryDatabase = "Remote_Query";

class TKarteiSessionManager {
public:
    explicit TKarteiSessionManager(TKarteiEngineManager& engine);
    ~TKarteiSessionManager(); // closes its databases
    TKarteiSessionManager(const TKarteiSessionManager&) = delete;
    TKarteiSessionManager& operator=(const TKarteiSessionManager&) = delete;

    TKarteiEngineManager& Engine() const { return FEngine; }

    // Returns the connection to the database server, or nullptr if the session is local.
    // SwitchRemote() (remote/client/RemoteSession.h) changes this.
    TKarteiRemoteSession* Remote() const { return FRemote; }
    TKarteiServerLink* Server() const { return FServer.get(); } // the same object, for databases
    template <class TRemote>
    void SetServer(std::unique_ptr<TRemote> server) {
        FRemote = server.get();
        FServer = std::move(server);
    }

    std::string Name;
    bool ForceBufferFlush = false;      // flushes every write to the disk
    bool StrictChangeDetection = false; // checks for other users' changes at every read
    int LockRetries = 15;               // how often a record or table lock is tried again
    int LockWait = 100;                 // milliseconds between two attempts
    TKarteiLockProtocol LockProtocol = lpPessimistic;
    // If true, a shared table stays open after its last cursor is closed, until this session opens
    // it exclusively. After setting this to false, call CloseIdleTables().
    bool KeepIdleTables = false;
    void CloseIdleTables();
    void RollbackAndRevokeLocks();
    bool HoldsLocks() const;
    int Progress = 20; // number of progress reports of a long operation
    int ProgressPercent() const { return Progress ? 100 / Progress : 100; }
    std::int32_t SessionLastAutoInc = 0; // last automatic number that a new record got

    // The folder for temporary tables, which ends with "/". The default is the system's. An empty
    // path means the current folder.
    std::string PrivateDirectory() const;
    void SetPrivateDirectory(std::string_view path);

    // Opens the folder `path`. An empty path means the in-memory database if `name` names it,
    // otherwise the current folder. If the session already has the folder open, returns the same
    // database and counts one more user. But if compareNames is true, and that database has another
    // name, opens the folder once more. A remote session uses only the name.
    TKarteiDatabaseManager& OpenDatabase(std::string_view name, std::string_view path,
                                         bool keepSharedTablesOpen, bool compareNames);
    // On a server: opens a database for the client, with the path and rights that the handlers
    // below return. `name` is 8-bit text.
    TKarteiDatabaseManager& OpenServerDatabase(const std::string& name, bool keepSharedTablesOpen);
    void CloseDatabase(TKarteiDatabaseManager& database); // the last user's call frees it
    bool HasOpenDirectories() const;
    TKarteiDatabaseManager* FindDatabase(int handle) const { return FDatabases.FindObject(handle); }
    TKarteiDatabaseManager* NextDatabase(int& handle) const {
        return FDatabases.NextObject(handle);
    }

    // The passwords of encrypted tables. In a remote session, the server keeps them.
    void AddPassword(std::string_view text); // ignores an empty or known password
    void DeletePassword(std::string_view text);
    void DeleteAllPasswords();
    bool CheckForPassword(std::string_view text) const { return GetDataPassword(text) != nullptr; }
    TKarteiPasswordPtr GetDataPassword(std::string_view text) const; // nullptr if it is unknown
    // Returns the password that fits the check value in a table's header, or nullptr.
    TKarteiPasswordPtr GetPasswordForDigest(const TMD5Digest& checkValue) const;

    // Called if no password fits. Can add passwords, and returns true to try them.
    std::function<bool()> OnPassword;
    bool AskForPassword() const { return OnPassword && OnPassword(); }

    // Reports a server procedure's progress: on the server to the client, on the client to the
    // application.
    std::function<void(const std::string& status, int percentDone, bool& abort)>
        OnProcedureProgress;

    // A server sets these members for a client, which knows databases only by their names. The
    // handlers throw if the user lacks the right.
    std::string UserName;
    std::string UserAddress; // empty while the client has no connection
    std::function<std::string(const std::string& databaseName)> OnGetPath;
    std::function<TKarteiRights(const std::string& databaseName)> OnGetRights;
    std::function<void(const TKarteiDatabaseManager& database, TDatabaseRight right)> OnCheckRights;
    std::function<std::string(const TKarteiCursor& cursor, const std::string& name)> OnGetTextFile;
    std::function<void(const TKarteiDatabaseUser& user)> OnRemoveUser; // before it is freed
    // Returns whether the engine works for a client, whose rights must be checked. Returns false
    // while a handler of the server program runs, since the handler has all rights.
    bool ServesClient() const { return OnGetPath && !FInsideEngine; }
    // Returns whether `database` is a name for OpenServerDatabase(), not a folder. Clients use only
    // names. Handlers of the server program use folders, except for the in-memory database.
    bool IsKnownByNameOnly(std::string_view database) const {
        return ServesClient() || (OnGetPath && IsMemoryDatabase(database));
    }

    // True while a handler of the application runs.
    bool InsideEngine() const { return FInsideEngine; }
    void SetInsideEngine(bool value); // true also saves OnPassword, false restores it

    // The application's own data for this session.
    std::shared_ptr<void> CallbackObject;

private:
    TKarteiDatabaseManager& AddDatabase(std::string_view name, std::string directory,
                                        bool keepSharedTablesOpen);
    TKarteiDatabaseManager& OpenRemoteDatabase(std::string_view name, bool keepSharedTablesOpen);

    TKarteiEngineManager& FEngine;
    std::string FPrivateDirectory;
    TKarteiRemoteSession* FRemote = nullptr;
    std::unique_ptr<TKarteiServerLink> FServer; // must outlive the databases
    TKarteiHandleObjects<TKarteiDatabaseManager> FDatabases;
    std::vector<TKarteiPasswordPtr> FPasswords;
    bool FInsideEngine = false;
    std::function<bool()> FSavedOnPassword;
};

} // namespace kartei
