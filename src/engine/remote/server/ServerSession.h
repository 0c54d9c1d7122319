// The session of a client on the main port: an engine session of its own, the numbers by which the
// client names its cursors and statements there, and what its user may do.
//
// Like its base it is used under its lock.
#pragma once

#include "engine/remote/protocol/Callbacks.h"
#include "engine/remote/server/BaseSession.h"
#include "engine/session/SessionManager.h"
#include "engine/support/Rights.h"

#include <set>
#include <unordered_map>

namespace kartei {

class TKarteiStatementManager;

// Numbers for what a database owns.
class TKarteiUserHandles {
public:
    explicit TKarteiUserHandles(int maximumSize) : FEntries(maximumSize) {}

    int Add(TKarteiDatabaseUser& user); // the number that it has, or a new one
    void Remove(const TKarteiDatabaseUser& user);
    TKarteiDatabaseUser* Find(int handle) const;
    int HandleOf(const TKarteiDatabaseUser& user) const; // 0 when it has none
    const auto& All() const { return FHandles; }

private:
    struct TEntry : TKarteiHandleObject {
        TKarteiDatabaseUser* User = nullptr;
    };
    TKarteiHandleObjects<TEntry> FEntries;
    std::unordered_map<const TKarteiDatabaseUser*, int> FHandles;
};

class TKarteiServerSession final : public TKarteiBaseSession {
public:
    TKarteiServerSession(TKarteiServerManager& server, const TKarteiClient& client);
    ~TKarteiServerSession() override;

    TKarteiSessionManager& SessionManager() const { return *FSessionManager; }

    // Handles. The databases own cursors and statements, and a number is free again when its object
    // is. Adding raises when there are too many; finding raises KARTEI_REMOTEINVREQUEST.

    // The client knows only the databases that it has opened itself; one closing is for all its
    // openings. Each opening gives the database the rights as they are configured now.
    TKarteiDatabaseManager& OpenDatabase(const std::string& name, bool keepTablesOpen);
    void CloseDatabase(TKarteiDatabaseManager& database);
    TKarteiDatabaseManager& FindDatabase(int handle) const;
    int AddCursor(TKarteiCursor& cursor);
    TKarteiCursor& FindCursor(int handle) const;
    int CursorHandle(const TKarteiCursor& cursor) const;
    int ClientUseCount(const TKarteiTableManager& table) const; // cursors with handles
    int AddStatementManager(TKarteiStatementManager& statement);
    TKarteiStatementManager& FindStatementManager(int handle) const;

    // Rights

    // KARTEI_REMOTENODB for one that the user may not read, as for one that isn't there.
    std::string GetDatabasePath(const std::string& databaseName) const;
    TKarteiRights GetDatabaseRights(const std::string& databaseName) const; // as configured now
    // KARTEI_REMOTENOTAUTH, by the rights that the database got when it was opened.
    void CheckRight(const TKarteiDatabaseManager& database, TDatabaseRight right) const;

    // The folder of the in-memory tables of a process on the computer from which the session began,
    // without a slash at its end. No name leads to the folders of another computer.
    std::string MemoryFolder(std::string_view process) const;

    // Handlers for the engine's events that pass them on to the client, over whichever connection
    // the session has at that moment.
    const TKarteiCallbacks& Callbacks() const { return FCallbacks; }
    std::optional<TKarteiUnpacker> SendCallback(TKarteiCallbackType type,
                                                const std::function<void(TKarteiPacker&)>& pack);

    // Nobody waits for the reply any more: the connection was lost, or ended from this side.
    bool ClientIsGone() const;

    void Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat) override;
    std::shared_ptr<TKarteiSocketWrapper> Disconnect() override;
    void SetUserName(const std::string& userName) override;
    void Release() override; // an open transaction is rolled back
    bool GiveUpLocks() override { return FSessionManager && FSessionManager->GiveUpLocks(); }
    bool HoldsLocks() const override { return FSessionManager && FSessionManager->HoldsLocks(); }

    void DisplayConnect() override;
    void DisplayReconnect() override;
    void DisplayLogin() override;
    void DisplayLogout() override;
    void DisplayDisconnect() override;

private:
    void InstallSessionHooks();
    const TKarteiDatabaseManager& ClientDatabaseOf(const TKarteiCursor& cursor) const;

    const std::string FFirstAddress;
    const std::string FUserProcess;
    const TKarteiCallbacks FCallbacks;
    std::set<int> FDatabases;
    TKarteiUserHandles FCursors{4096};
    TKarteiUserHandles FStatementManagers{2048};
    std::shared_ptr<void> FUserData; // the host program's
    TKarteiSessionManager* FSessionManager = nullptr;
};

} // namespace kartei
