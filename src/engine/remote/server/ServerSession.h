// A client's session on the main port, with the handles that the client uses and the user's rights.
#pragma once

#include "engine/remote/protocol/Callbacks.h"
#include "engine/remote/server/BaseSession.h"
#include "engine/session/SessionManager.h"
#include "engine/support/Rights.h"

#include <set>
#include <unordered_map>

namespace kartei {

class TKarteiStatementManager;

// The handles of a session's cursors or statements.
class TKarteiUserHandles {
public:
    explicit TKarteiUserHandles(int maximumSize) : FEntries(maximumSize) {}

    int Add(TKarteiDatabaseUser& user); // returns the existing handle or a new one
    void Remove(const TKarteiDatabaseUser& user);
    TKarteiDatabaseUser* Find(int handle) const;
    int HandleOf(const TKarteiDatabaseUser& user) const; // 0 if it has none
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

    // Handles of databases, cursors and statements. The Add functions throw if there are too many
    // handles. The Find functions throw KARTEI_REMOTEINVREQUEST if the handle doesn't exist.

    // If the client has opened the database before, returns the same object, with the user's
    // current rights.
    TKarteiDatabaseManager& OpenDatabase(const std::string& name, bool keepTablesOpen);
    void CloseDatabase(TKarteiDatabaseManager& database);
    TKarteiDatabaseManager& FindDatabase(int handle) const; // only if the client has opened it
    int AddCursor(TKarteiCursor& cursor);
    TKarteiCursor& FindCursor(int handle) const;
    int CursorHandle(const TKarteiCursor& cursor) const;
    int ClientUseCount(const TKarteiTableManager& table) const; // number of the client's cursors
    int AddStatementManager(TKarteiStatementManager& statement);
    TKarteiStatementManager& FindStatementManager(int handle) const;

    // Rights

    // Throws KARTEI_REMOTENODB if the database doesn't exist or the user may not read it.
    std::string GetDatabasePath(const std::string& databaseName) const;
    TKarteiRights GetDatabaseRights(const std::string& databaseName) const; // as configured now
    // Throws KARTEI_REMOTENOTAUTH if the user didn't have this right when the database was opened.
    void CheckRight(const TKarteiDatabaseManager& database, TDatabaseRight right) const;

    // Returns the folder for the in-memory tables of a process, without a slash at the end. It
    // begins with the client's address.
    std::string MemoryFolder(std::string_view process) const;

    // Event handlers that forward the engine's events to the client.
    const TKarteiCallbacks& Callbacks() const { return FCallbacks; }
    std::optional<TKarteiUnpacker> SendCallback(TKarteiCallbackType type,
                                                const std::function<void(TKarteiPacker&)>& pack);

    bool ClientIsGone() const;

    void Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat) override;
    std::shared_ptr<TKarteiSocketWrapper> Disconnect() override;
    void SetUserName(const std::string& userName) override;
    void Release() override; // an open transaction is rolled back
    void RollbackAndRevokeLocks() override {
        if (FSessionManager) FSessionManager->RollbackAndRevokeLocks();
    }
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
    std::shared_ptr<void> FUserData; // belongs to the host program
    TKarteiSessionManager* FSessionManager = nullptr;
};

} // namespace kartei
