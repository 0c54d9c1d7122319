// Communication with a database server.

#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/client/ServerProcedures.h"
#include "engine/session/SessionManager.h"
#include "tables/dataset/AnsiText.h"
#include "tables/engine/KarteiSession.h"

// --- Opening and closing ---

void TKarteiSession::StartRemote() {
    // Has to come first: Remote() can return null, as StopRemote() allows for, and the code below
    // dereferences it.
    SwitchRemote(*handle_, true);
    // Looks up OnRemoteProcedureProgress at each call, so a handler assigned after the start is
    // used too.
    handle_->OnProcedureProgress = [this](const std::string& status, int percentDone, bool& abort) {
        if (OnRemoteProcedureProgress)
            OnRemoteProcedureProgress(FromAnsi(status), percentDone, abort);
    };
    kartei::TKarteiRemoteSession& remote = *handle_->Remote();
    remote.SetChangeableSettings(remote_);
    remote.Connect();
    // The events must be in place before Login(), which may need OnLogin to ask for a name and
    // password.
    remote.SetEvents(RemoteEvents());
    remote.Login();
    remote.SetSessionParams();
}

void TKarteiSession::StopRemote() {
    if (kartei::TKarteiRemoteSession* remote = handle_->Remote()) {
        remote->Logout();
        // The events hold `this` and references to its handlers, so they are removed, but only
        // after Logout(), during which they can still be called.
        remote->SetEvents({});
    }
}

kartei::TKarteiRemoteEvents TKarteiSession::RemoteEvents() {
    // Captures a reference to the session's own handler, not a copy. A handler that is assigned or
    // cleared later therefore takes effect at once, and an empty one is skipped.
    const auto forward = [](const auto& handler) {
        return [&handler](auto&&... values) {
            if (handler) handler(values...);
        };
    };
    kartei::TKarteiRemoteEvents events = {
        .OnTimeout = [this] { return OnRemoteTimeout && OnRemoteTimeout(); },
        .OnReconnect = forward(OnRemoteReconnect),
        .OnSend = forward(OnRemoteSendProgress),
        .OnReceive = forward(OnRemoteReceiveProgress),
        .OnTrace = forward(OnRemoteTrace)};
    // Unlike the other handlers, this one is tested when the events are built. Assigning it later
    // has no effect until RemoteEvents() is called again.
    if (!OnRemoteLogin) return events; // then a wrong password throws, instead of ending silently
    events.OnLogin = [this](std::string& userName, std::string& password) {
        QString newName = FromAnsi(userName), newPassword = FromAnsi(password);
        const bool proceed = OnRemoteLogin(newName, newPassword);
        // Both strings go in and out: the handler's changes are handed back even if it returns
        // false.
        userName = ToAnsi(newName);
        password = ToAnsi(newPassword);
        return proceed;
    };
    return events;
}

QString TKarteiSession::CurrentRemoteUser() const {
    return handle_ && handle_->Remote() ? FromAnsi(handle_->Remote()->Settings().UserName)
                                        : QString();
}

int TKarteiSession::CurrentRemoteID() const {
    return handle_ && handle_->Remote() ? handle_->Remote()->RemoteID() : 0;
}

// --- Procedures ---

void TKarteiSession::CallRemoteProcedure(const QString& procedureName) {
    CheckActive();
    // RemoteParams serves both directions: it is packed before the call and then receives the
    // results. If the call throws, Unpack() isn't reached and the input stays.
    RemoteParams.Unpack(
        kartei::CallRemoteProcedure(*handle_, ToAnsi(procedureName), RemoteParams.Pack()));
}

QString TKarteiSession::CurrentServerUser() const {
    return handle_ && handle_->InsideEngine() ? FromAnsi(handle_->UserName) : QString();
}

QString TKarteiSession::CurrentServerUserAddress() const {
    return handle_ && handle_->InsideEngine() ? FromAnsi(handle_->UserAddress) : QString();
}

void TKarteiSession::SendProcedureProgress(const QString& status, int percentDone, bool& abort) {
    // Only a session without a remote connection reports progress. If nobody listens, `abort`
    // keeps the caller's value.
    if (isBound_ && !handle_->Remote() && handle_->OnProcedureProgress)
        handle_->OnProcedureProgress(ToAnsi(status), percentDone, abort);
}

// --- Settings ---

void TKarteiSession::ApplyRemoteSettings() {
    // Without a remote session there is nothing to update, since StartRemote() passes remote_ on
    // anyway.
    if (kartei::TKarteiRemoteSession* remote = handle_->Remote()) {
        remote->SetChangeableSettings(remote_);
        remote->SetSessionParams();
    }
}

QString TKarteiSession::RemoteEncryptionPassword() const {
    const std::string& own = remote_.EncryptPassword;
    return FromAnsi(own.empty() ? engine_.Settings().RemoteEncryptPassword : own);
}

void TKarteiSession::SetRemoteEncryptionPassword(const QString& value) {
    // Compares with the password in effect, which may be the engine's. Setting that same value
    // stores nothing, so the session goes on following the engine's setting.
    if (value != RemoteEncryptionPassword()) SetWhileClosed(remote_.EncryptPassword, ToAnsi(value));
}

QString TKarteiSession::RemoteHost() const {
    return FromAnsi(remote_.Host);
}

void TKarteiSession::SetRemoteHost(const QString& value) {
    SetWhileClosed(remote_.Host, ToAnsi(value));
}

QString TKarteiSession::RemoteAddress() const {
    return FromAnsi(remote_.Address);
}

void TKarteiSession::SetRemoteAddress(const QString& value) {
    SetWhileClosed(remote_.Address, ToAnsi(value));
}

QString TKarteiSession::RemoteService() const {
    return FromAnsi(remote_.Service);
}

void TKarteiSession::SetRemoteService(const QString& value) {
    SetWhileClosed(remote_.Service, ToAnsi(value));
}

QString TKarteiSession::RemoteUser() const {
    return FromAnsi(remote_.UserName);
}

void TKarteiSession::SetRemoteUser(const QString& value) {
    SetWhileClosed(remote_.UserName, ToAnsi(value));
}

QString TKarteiSession::RemotePassword() const {
    return FromAnsi(remote_.Password);
}

void TKarteiSession::SetRemotePassword(const QString& value) {
    SetWhileClosed(remote_.Password, ToAnsi(value));
}
