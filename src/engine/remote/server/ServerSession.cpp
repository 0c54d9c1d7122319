/*
 * Ties a client on the main port to an engine session: it maps handles to databases, cursors and
 * statements, resolves database names and rights for the user, and forwards the engine's
 * callbacks. The constructor starts the engine session and installs hooks that point back at this
 * object, so Release has to close that session while the members still exist. Requests look up
 * their objects through the Find functions, which raise an error instead of returning null.
 * Opening a database stores the rights in it and CheckRight tests that copy, so a changed
 * configuration counts from the next OpenDatabase.
 */
#include "engine/remote/server/ServerSession.h"

#include "engine/cursor/Cursor.h"
#include "engine/remote/server/ServerFiles.h"
#include "engine/remote/server/ServerManager.h"
#include "engine/remote/server/ServerThread.h"
#include "engine/session/EngineManager.h"
#include "engine/sql/StatementManager.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

namespace {

// The downcast isn't checked, so a handle table must hold a single kind of object: FCursors is
// filled by AddCursor alone, FStatementManagers by AddStatementManager.
template <class T>
T& ObjectOrRaise(auto* found) {
    if (!found) RaiseError(KARTEI_REMOTEINVREQUEST);
    return static_cast<T&>(*found);
}

} // namespace

// A user keeps one handle however often it is added. The test relies on real handles not being 0,
// which HandleOf returns for an unknown user.
int TKarteiUserHandles::Add(TKarteiDatabaseUser& user) {
    if (const int handle = HandleOf(user)) return handle;
    TEntry& entry = FEntries.AddObject(std::make_unique<TEntry>());
    entry.User = &user;
    return FHandles[&user] = entry.Handle();
}

// An unknown user is a normal case, because the session calls this on both of its tables: HandleOf
// then gives 0 and erase finds nothing. The handle must be read before its map entry is erased.
void TKarteiUserHandles::Remove(const TKarteiDatabaseUser& user) {
    FEntries.RemoveObject(HandleOf(user));
    FHandles.erase(&user);
}

TKarteiDatabaseUser* TKarteiUserHandles::Find(int handle) const {
    const TEntry* entry = FEntries.FindObject(handle);
    return entry ? entry->User : nullptr;
}

int TKarteiUserHandles::HandleOf(const TKarteiDatabaseUser& user) const {
    const auto found = FHandles.find(&user);
    return found == FHandles.end() ? 0 : found->second;
}

TKarteiServerSession::TKarteiServerSession(TKarteiServerManager& server,
                                           const TKarteiClient& client)
    : TKarteiBaseSession(server, MainPort, client),
      FFirstAddress(client.Address),
      FUserProcess(client.Process),
      FCallbacks(
          BuildCallbacksToClient(std::bind_front(&TKarteiServerSession::SendCallback, this))),
      FSessionManager(&server.Engine().StartSession()) {
    FSessionManager->SetPrivateDirectory(
        FullDirectoryPath(server.Configuration().GetServer().TemporaryDirectory));
    InstallSessionHooks();
}

TKarteiServerSession::~TKarteiServerSession() {
    Release();
}

void TKarteiServerSession::Release() {
    // Clears the pointer before closing, so the destructor closes nothing after an earlier
    // Release, and HoldsLocks and RollbackAndRevokeLocks see that there is no engine session.
    if (FSessionManager) Server().Engine().CloseSession(*std::exchange(FSessionManager, nullptr));
    FUserData.reset();
}

void TKarteiServerSession::InstallSessionHooks() {
    using TSelf = TKarteiServerSession;
    FSessionManager->OnGetPath = std::bind_front(&TSelf::GetDatabasePath, this);
    FSessionManager->OnGetRights = std::bind_front(&TSelf::GetDatabaseRights, this);
    FSessionManager->OnCheckRights = std::bind_front(&TSelf::CheckRight, this);
    FSessionManager->OnGetTextFile = [this](const TKarteiCursor& cursor, const std::string& name) {
        return CheckedTextFile(*this, ClientDatabaseOf(cursor), name);
    };
    // The handle tables store plain pointers, so they must forget a cursor or statement when the
    // engine removes it. The hook isn't told which of the two it gets and tries both tables.
    FSessionManager->OnRemoveUser = [this](const TKarteiDatabaseUser& user) {
        FCursors.Remove(user);
        FStatementManagers.Remove(user);
    };
    FSessionManager->OnPassword = FCallbacks.OnPassword;
    FSessionManager->OnProcedureProgress = FCallbacks.OnProcedureProgress;
}

// Handles

TKarteiDatabaseManager& TKarteiServerSession::OpenDatabase(const std::string& name,
                                                           bool keepTablesOpen) {
    TKarteiDatabaseManager& database = FSessionManager->OpenServerDatabase(name, keepTablesOpen);
    // If the handle was already in the set, undoes this second opening at once, so that a handle
    // in FDatabases stands for one opening. The first one keeps the object usable below.
    if (!FDatabases.insert(database.Handle()).second) FSessionManager->CloseDatabase(database);
    database.ServerRights = GetDatabaseRights(name);
    return database;
}

// Rolls back the transaction first: closing wouldn't end it if another database's statement uses
// this database.
void TKarteiServerSession::CloseDatabase(TKarteiDatabaseManager& database) {
    // Erased first, so that FindDatabase rejects the handle even if the rollback throws. The guard
    // closes the database after the rollback, in that case too.
    FDatabases.erase(database.Handle());
    const TKarteiScopeGuard close([&] { FSessionManager->CloseDatabase(database); });
    database.RollbackTransaction();
}

TKarteiDatabaseManager& TKarteiServerSession::FindDatabase(int handle) const {
    return ObjectOrRaise<TKarteiDatabaseManager>(
        FDatabases.contains(handle) ? FSessionManager->FindDatabase(handle) : nullptr);
}

int TKarteiServerSession::AddCursor(TKarteiCursor& cursor) {
    return FCursors.Add(cursor);
}

TKarteiCursor& TKarteiServerSession::FindCursor(int handle) const {
    return ObjectOrRaise<TKarteiCursor>(FCursors.Find(handle));
}

int TKarteiServerSession::CursorHandle(const TKarteiCursor& cursor) const {
    return FCursors.HandleOf(cursor);
}

int TKarteiServerSession::ClientUseCount(const TKarteiTableManager& table) const {
    return static_cast<int>(std::ranges::count_if(FCursors.All(), [&](const auto& entry) {
        return static_cast<const TKarteiCursor*>(entry.first)->TableManager() == &table;
    }));
}

int TKarteiServerSession::AddStatementManager(TKarteiStatementManager& statement) {
    return FStatementManagers.Add(statement);
}

TKarteiStatementManager& TKarteiServerSession::FindStatementManager(int handle) const {
    return ObjectOrRaise<TKarteiStatementManager>(FStatementManagers.Find(handle));
}

// Returns the cursor's database or, for the temporary result of an SQL statement, the statement's.
const TKarteiDatabaseManager&
TKarteiServerSession::ClientDatabaseOf(const TKarteiCursor& cursor) const {
    for (const auto& entry : FStatementManagers.All()) {
        const auto& statement = static_cast<const TKarteiStatementManager&>(*entry.first);
        if (cursor.Temporary && statement.ResultCursor() == &cursor) return statement.Database();
    }
    return cursor.DatabaseManager();
}

// Rights

std::string TKarteiServerSession::GetDatabasePath(const std::string& databaseName) const {
    // An in-memory database isn't looked up in the configuration: its folder depends on the
    // client's address and process, and GetDatabaseRights grants full rights to it.
    if (IsMemoryDatabase(databaseName)) return MemoryFolder(FUserProcess) + "/";
    const auto path = Server().Configuration().CheckForDatabase(UserName(), databaseName);
    if (!path) RaiseError(KARTEI_REMOTENODB, {.DatabaseName = databaseName});
    return *path;
}

TKarteiRights TKarteiServerSession::GetDatabaseRights(const std::string& databaseName) const {
    if (IsMemoryDatabase(databaseName)) return AdminRights;
    return Server().Configuration().GetDatabaseRights(UserName(), databaseName);
}

void TKarteiServerSession::CheckRight(const TKarteiDatabaseManager& database,
                                      TDatabaseRight right) const {
    if (HasRight(database.ServerRights, right)) return;
    RaiseError(KARTEI_REMOTENOTAUTH, {.DatabaseName = database.Name(), .UserName = UserName()});
}

// Encodes special characters, which could have a meaning in a path or mask.
std::string TKarteiServerSession::MemoryFolder(std::string_view process) const {
    std::string folder = FFirstAddress + "-";
    // Writes a special character as its decimal byte value between two percent signs: a space
    // becomes "%32%". The closing sign is needed because the number of digits varies. Where char
    // is signed, bytes from 128 up are negative and fail the test c > 0; the cast turns them back,
    // so -28 gives "%228%".
    for (const char c : process) {
        if (IsIdentChar(c) && c > 0)
            folder += c;
        else
            folder += "%" + std::to_string(static_cast<std::uint8_t>(c)) + "%";
    }
    return folder;
}

// The connection

std::optional<TKarteiUnpacker>
TKarteiServerSession::SendCallback(TKarteiCallbackType type,
                                   const std::function<void(TKarteiPacker&)>& pack) {
    // Without a connection the engine gets the same empty result as for a callback that has no
    // answer.
    return Thread() ? Thread()->SendCallback(type, pack) : std::nullopt;
}

bool TKarteiServerSession::ClientIsGone() const {
    return !Thread() || !Thread()->Socket()->Connected();
}

// UserAddress follows the current connection, while FFirstAddress stays as it was. So a client
// that reconnects from another address keeps its folder for in-memory tables.
void TKarteiServerSession::Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat) {
    TKarteiBaseSession::Connect(thread, std::move(seat));
    FSessionManager->UserAddress = thread.Client().Address;
}

std::shared_ptr<TKarteiSocketWrapper> TKarteiServerSession::Disconnect() {
    FSessionManager->UserAddress.clear();
    return TKarteiBaseSession::Disconnect();
}

void TKarteiServerSession::SetUserName(const std::string& userName) {
    TKarteiBaseSession::SetUserName(userName);
    // The handle tells sessions of the same user apart: user "guest" with handle 7 gets the name
    // "guest_7".
    FSessionManager->Name = userName + "_" + std::to_string(Handle());
    FSessionManager->UserName = userName;
}

// This class doesn't look into FUserData. It passes it to the host's event handlers and drops it
// in Release.
void TKarteiServerSession::DisplayConnect() {
    const TKarteiSessionInfo info = Info();
    if (const auto& handler = Server().Engine().Events.OnServerConnect)
        handler(info.IsEncrypted, info.UserAddress, FUserData);
}

void TKarteiServerSession::DisplayReconnect() {
    const TKarteiSessionInfo info = Info();
    if (const auto& handler = Server().Engine().Events.OnServerReconnect)
        handler(info.IsEncrypted, info.UserAddress, FUserData);
}

void TKarteiServerSession::DisplayLogin() {
    if (const auto& handler = Server().Engine().Events.OnServerLogin)
        handler(UserName(), FUserData);
}

void TKarteiServerSession::DisplayLogout() {
    if (const auto& handler = Server().Engine().Events.OnServerLogout) handler(FUserData);
}

void TKarteiServerSession::DisplayDisconnect() {
    if (const auto& handler = Server().Engine().Events.OnServerDisconnect)
        handler(FUserData, Info().LastAddress);
}

} // namespace kartei
