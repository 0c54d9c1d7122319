#include "engine/remote/server/BaseSession.h"

#include "engine/remote/server/ServerManager.h"
#include "engine/remote/server/ServerThread.h"
#include "engine/support/text/TextRoutines.h"

namespace kartei {

TKarteiLogRecord TKarteiClient::BuildLogRecord() const {
    return {.ClientVersion = Version,
            .ClientAddress = Address,
            .ClientEncrypted = Encrypted,
            .ClientThread = static_cast<std::int32_t>(ServerThread)};
}

TKarteiBaseSession::TKarteiBaseSession(TKarteiServerManager& server, TKarteiPort port,
                                       const TKarteiClient& client)
    : FServerManager(server), FPort(port), FUniqueID(NewGUIDText()), FFirstClient(client) {
    FInfo.CreatedOn = FInfo.LastConnectedOn = Now();
}

TKarteiSessionInfo TKarteiBaseSession::Info() const {
    const std::lock_guard lock(FInfoSection);
    return FInfo;
}

bool TKarteiBaseSession::Connected() const {
    const std::lock_guard lock(FInfoSection);
    return FSocket != nullptr;
}

bool TKarteiBaseSession::BelongsTo(const TKarteiClient& client) const {
    if (FFirstClient.Version >= UniqueIDVersion)
        return CompareTextNoCase(client.UniqueID, FUniqueID) == 0;
    return !client.Process.empty() && client.Thread == FFirstClient.Thread &&
           CompareTextNoCase(client.Process, FFirstClient.Process) == 0;
}

void TKarteiBaseSession::CancelProgress() {
    const std::lock_guard lock(FInfoSection);
    if (FSocket) FSocket->Shutdown();
}

std::chrono::steady_clock::duration TKarteiBaseSession::TimeWithoutConnection() const {
    return std::chrono::steady_clock::now() - FDisconnected;
}

// Reads the client's data without a lock: they don't change while the thread has a session.
TKarteiLogRecord TKarteiBaseSession::BuildLogRecord() const {
    TKarteiLogRecord record = FThread ? FThread->Client().BuildLogRecord() : TKarteiLogRecord();
    record.ClientUser = UserName();
    record.ClientSession = Handle();
    return record;
}

void TKarteiBaseSession::Connect(TKarteiBaseServerThread& thread, TKarteiSeat seat) {
    FThread = &thread;
    FSeat = std::move(seat);
    const std::lock_guard lock(FInfoSection);
    FSocket = thread.Socket();
    FInfo.UserAddress = FInfo.LastAddress = thread.Client().Address;
    FInfo.IsEncrypted = thread.Client().Encrypted;
    FInfo.LastConnectedOn = Now();
}

std::shared_ptr<TKarteiSocketWrapper> TKarteiBaseSession::Disconnect() {
    if (!FThread) return nullptr;
    FThread = nullptr;
    FSeat.reset();
    ReleaseUserConnection();
    FDisconnected = std::chrono::steady_clock::now();
    const std::lock_guard lock(FInfoSection);
    FInfo.UserAddress.clear();
    FInfo.IsEncrypted = false;
    FInfo.LastConnectedOn = Now();
    return std::exchange(FSocket, nullptr);
}

void TKarteiBaseSession::SetUserName(const std::string& userName) {
    const std::lock_guard lock(FInfoSection);
    FInfo.UserName = userName;
}

bool TKarteiBaseSession::ReserveUserConnection(const std::string& userName) {
    if (userName.empty()) return false;
    if (CompareTextNoCase(userName, FCountedUser) == 0) return true;
    if (!FServerManager.Configuration().CheckUserMaxConnections(userName)) return false;
    ReleaseUserConnection();
    FCountedUser = userName;
    return true;
}

void TKarteiBaseSession::ReleaseUserConnection() {
    if (FCountedUser.empty()) return;
    FServerManager.Configuration().DisconnectUser(std::exchange(FCountedUser, {}));
}

} // namespace kartei
