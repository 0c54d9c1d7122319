// The calls that manage a server, either in its own process or over a session's connection.
//
//     const TKarteiAdministration admin(engine); // or (session)
//     admin.Call(REQUEST_ADDUSER, name, TKarteiConfigUser{.Password = password});
//     const auto user = admin.Ask<TKarteiConfigUser>(REQUEST_GETUSER, name);
//
// Each request calls a function in server/requests/AdminCalls.cpp, with the same parameters and
// result. The server's main port allows only a few of them, for the user's own data.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/support/RequestCodes.h"

#include <functional>

namespace kartei {

class TKarteiEngineManager;
class TKarteiEngineServer;
class TKarteiRemoteSession;
class TKarteiSessionManager;

class TKarteiAdministration {
public:
    explicit TKarteiAdministration(const TKarteiEngineManager& engine);
    explicit TKarteiAdministration(const TKarteiSessionManager& session);

    // If this returns false, calls do nothing and return empty results.
    bool HasServer() const { return FServer || FRemote; }

    template <class... T>
    void Call(TKarteiRequestCode code, const T&... values) const {
        if (HasServer()) Exchange(code, Packing(values...));
    }
    template <class TResult, class... T>
    TResult Ask(TKarteiRequestCode code, const T&... values) const {
        if (!HasServer()) return TResult();
        return Exchange(code, Packing(values...)).template Get<TResult>();
    }

    std::string GetEngineVersion() const; // like "4.51 Build 1"; empty without a remote session

private:
    using TPacking = std::function<void(TKarteiPacker&)>;
    static TPacking Packing(const auto&... values) {
        return [&](TKarteiPacker& out) { out.Pack(values...); };
    }
    TKarteiUnpacker Exchange(TKarteiRequestCode code, const TPacking& pack) const;

    TKarteiEngineServer* const FServer = nullptr;
    TKarteiRemoteSession* const FRemote = nullptr;
};

} // namespace kartei
