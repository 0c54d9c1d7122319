// Handles connecting, reconnecting and logging in, on the main and the administration port.

#include "engine/remote/protocol/ErrorBlock.h"
#include "engine/remote/server/ServerManager.h"
#include "engine/remote/server/ServerThread.h"
#include "engine/session/EngineManager.h"
#include "engine/support/RequestCodes.h"
#include "engine/support/ScopeGuard.h"

namespace kartei {

// Describes why a client is turned away: the code goes to the client, the event type and reason go
// to the log. Functions that look for a refusal return a pointer to one of the constants below, or
// nullptr if there is none.
struct TKarteiRefusal {
    TKarteiErrorCode ResultCode;
    TLogEventType EventType;
    const char* Reason;
};

namespace {

const TKarteiRefusal WrongVersion = {KARTEI_REMOTEVERSION, leVersionMismatch,
                                     "incorrect client version"};
const TKarteiRefusal Unencrypted = {KARTEI_REMOTEENCRYPTREQ, leEncryptionMismatch,
                                    "encrypted connection required"};
const TKarteiRefusal ServerFull = {KARTEI_REMOTEMAXCONNECT, leMaxConnect,
                                   "max connections reached"};
const TKarteiRefusal Blocked = {KARTEI_REMOTEADDRESSBLOCK, leAddressBlock, "address is blocked"};
const TKarteiRefusal NoSession = {KARTEI_REMOTECONNECT, leNoSession, "session not found"};
const TKarteiRefusal UserFull = {KARTEI_REMOTEMAXCONNECT, leMaxConnect,
                                 "max user connections reached"};

const char* const EditionName = "ZIDIRAVIVUVU";

} // namespace

// Only logs and builds the reply. Whether the connection then ends is up to the caller:
// HandleHandshake() closes it, HandleLogin() leaves it open for another try.
auto TKarteiBaseServerThread::RejectRequest(const TKarteiRefusal& refusal, const char* operation,
                                            const TKarteiLogRecord& details) -> TReply {
    Server().LogEvent(lcWarning, refusal.EventType,
                      std::string(operation) + " rejected, " + refusal.Reason, details);
    return BuildReply(refusal.ResultCode);
}

// Serves both connecting and reconnecting, once per connection: if there is a session already, the
// request is invalid. An exception becomes an error reply, and any result other than KARTEI_NONE
// closes the connection once the reply is sent.
auto TKarteiBaseServerThread::HandleHandshake(TKarteiMessage& request) -> TReply {
    if (FSession) return InvalidRequestReply();
    TReply reply = BuildReply();
    CatchFailure(
        [&] {
            TKarteiUnpacker& in = request.Body;
            // The version comes first in the body. The codec and the unpacker must know it before
            // the other fields are read, because some of them depend on it.
            FCodec->PeerVersion = FClient.Version = in.Get<TKarteiVersion>();
            in.SetPeerVersion(FClient.Version);
            reply = request.Code == REQUEST_RECONNECT ? HandleReconnect(in) : HandleConnect(in);
        },
        [&](const std::exception& error) { reply = LogErrorAndReply(error); });
    FCloseAfterSend = reply.ResultCode != KARTEI_NONE;
    return reply;
}

// The administration port demands encryption whatever the setting says; the main port does so only
// with ServerEncryptedOnly.
bool TKarteiBaseServerThread::LacksEncryption() const {
    return !FClient.Encrypted && (FPort == AdminPort || Server().Engine().ServerEncryptedOnly);
}

// Returns nullptr if the client may connect. Administrators may do so even if the server is full.
auto TKarteiBaseServerThread::FindRefusal() const -> const TKarteiRefusal* {
    // The first match decides what the client is told, so an unencrypted client learns nothing
    // about free places or blocked addresses.
    if (LacksEncryption()) return &Unencrypted;
    if (FPort == MainPort && !Server().CheckMaxConnections()) return &ServerFull;
    if (!Server().Configuration().CheckIPAddress(FClient.Address)) return &Blocked;
    return nullptr;
}

// Counts the user towards MaxConnections, unless he is an administrator. Refuses him if the server
// has become full since FindRefusal().
auto TKarteiBaseServerThread::AcquireSeatOrFindRefusal(TKarteiSeat& seat) const
    -> const TKarteiRefusal* {
    // The seat stays empty here although nobody is refused. So callers must judge by the returned
    // pointer, not by the seat.
    if (FPort == AdminPort) return nullptr;
    seat = Server().TryAcquireSeat();
    return seat ? nullptr : &ServerFull;
}

// Creates a session without a user. It takes no seat yet, as HandleLogin() does that, so
// FindRefusal() only gives an early answer when the server is full.
auto TKarteiBaseServerThread::HandleConnect(TKarteiUnpacker& in) -> TReply {
    const char* const operation = PortTexts[FPort].Connection;
    in.Unpack(FClient);
    // Only the major version must match, so clients with another minor version are accepted.
    if (MajorVersion(FClient.Version) != MajorVersion(TKarteiEngineManager::EngineVersion()))
        return RejectRequest(WrongVersion, operation, BuildLogRecord());
    if (const TKarteiRefusal* refusal = FindRefusal())
        return RejectRequest(*refusal, operation, BuildLogRecord());

    // If anything fails from here on, the session is freed when the connection ends.
    const auto session = Server().Sessions().Add(CreateSession());
    FSession = session.Pointer();
    session->Connect(*this, nullptr);
    session->DisplayConnect();

    TReply reply = BuildReply();
    reply.Body.Pack(session->Handle(), TKarteiEngineManager::EngineVersion(),
                    Since(BuildNumberVersion, EngineBuildNumber), EditionName,
                    Since(UniqueIDVersion, session->UniqueID()));
    Server().LogEvent(lcInformation, leConnect, std::string(operation) + " accepted",
                      BuildLogRecord());
    return reply;
}

// Attaches this connection to a session that an earlier one left behind, without asking for the
// password again. The session must belong to the same client and have a user logged in.
auto TKarteiBaseServerThread::HandleReconnect(TKarteiUnpacker& in) -> TReply {
    const char* const operation = PortTexts[FPort].Reconnection;
    std::int32_t handle = 0;
    in.Unpack(handle, FClient, Since(UniqueIDVersion, FClient.UniqueID));
    TKarteiLogRecord details = BuildLogRecord();
    // Set by hand because this connection has no session yet, so that a rejection in the log still
    // shows which one was wanted.
    details.ClientSession = handle;

    // Ends the session's old connection first. If its loss wasn't noticed, it would still count
    // towards MaxConnections.
    TKarteiLockedSession session;
    const TKarteiSessionPtr oldSession = Server().Sessions().Find(FPort, handle);
    // These checks come before the old connection is touched. Otherwise a client that is about to
    // be refused could end another client's connection just by sending its handle.
    if (oldSession && oldSession->BelongsTo(FClient) && !LacksEncryption() &&
        Server().Configuration().CheckIPAddress(FClient.Address)) {
        session = TKarteiLockedSession::CancelAndLock(oldSession);
        if (session) Server().DisconnectOrRemoveSession(*session);
    }
    TKarteiSeat seat;
    // Must follow the disconnection above. With MaxConnections at 5 and all seats taken, one of
    // them by this session's lost connection, ending that leaves 4, and the client gets in.
    const TKarteiRefusal* refusal = FindRefusal();
    if (!refusal) refusal = AcquireSeatOrFindRefusal(seat);
    if (refusal) return RejectRequest(*refusal, operation, details);
    // DisconnectOrRemoveSession() frees a session without a user, so such a session can't be
    // resumed even if it was found.
    if (!session || session->UserName().empty())
        return RejectRequest(NoSession, operation, details);

    FSession = session.Pointer();
    session->Connect(*this, std::move(seat));
    session->DisplayReconnect();
    if (!session->ReserveUserConnection(session->UserName()))
        return RejectRequest(UserFull, operation, details);
    // The user is known again, so the connection no longer falls under the time limit for logins.
    // After HandleConnect() it stays listed until HandleLogin() succeeds.
    Server().Strangers(FPort).Remove(FSocket);
    details.ClientUser = session->UserName();
    Server().LogEvent(lcInformation, leReconnect, std::string(operation) + " accepted", details);
    return BuildReply();
}

// Checks in this order: logins allowed, password, administrator rights, a free seat, the user's
// own limit. Nothing is stored in the session until the seat and password checks have passed. The
// session must exist, so a handshake comes first.
auto TKarteiBaseServerThread::HandleLogin(TKarteiUnpacker& in) -> TReply {
    TKarteiBytes block;
    in.Unpack(SizedBlock(block));
    const auto [user, password] = FCodec->DecodeCredentials(std::move(block));
    TKarteiLogRecord details = BuildLogRecord();
    details.ClientUser = user;
    const auto refuse = [&](TKarteiErrorCode code, TLogEventType eventType, const char* text) {
        Server().LogEvent(lcWarning, eventType, text, details);
        return BuildReply(code);
    };

    const TKarteiPortTexts& texts = PortTexts[FPort];
    const TKarteiServerConfiguration& configuration = Server().Configuration();
    // Applies to the main port only, so administrators can still log in on the other port and
    // change the setting.
    if (FPort == MainPort && configuration.GetServer().DenyLogins)
        return refuse(KARTEI_REMOTENOLOGIN, leLoginDenied, "Login denied");
    if (!configuration.LoginUser(user, password))
        return refuse(KARTEI_REMOTEINVLOGIN, leInvalidLogin, texts.InvalidLogin);
    if (FPort == AdminPort && !configuration.CheckForAdministrator(user))
        return refuse(KARTEI_REMOTENOTADMIN, leInvalidLogin, texts.InvalidLogin);
    TKarteiSeat seat;
    // A session that has a seat keeps it, so that logging in again doesn't count the user twice.
    const TKarteiRefusal* const refusal =
        FSession->HasSeat() ? nullptr : AcquireSeatOrFindRefusal(seat);
    if (refusal) return RejectRequest(*refusal, texts.Connection, details);
    if (!FSession->ReserveUserConnection(user))
        return RejectRequest(UserFull, texts.Connection, details);

    // If a handler throws, the client gets an error, so the login must be undone.
    TKarteiScopeGuard undo([this] {
        FSession->SetUserName("");
        FSession->ReleaseUserConnection();
    });
    // Set before the handler runs, so that the handler can see who logs in.
    FSession->SetUserName(user);
    FSession->DisplayLogin();
    undo.Dismiss();
    // Handed over only now: if the handler throws, the seat never reaches the session. It is empty
    // on the administration port or if the session had one.
    if (seat) FSession->SetSeat(std::move(seat));
    Server().Strangers(FPort).Remove(FSocket);
    Server().LogEvent(lcInformation, leLogin, texts.Login, details);
    return BuildReply();
}

} // namespace kartei
