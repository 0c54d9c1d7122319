// A request as its handler on the server sees it.
//
//     void TableExists(TKarteiRequest& request, TKarteiDatabaseManager& database) {
//         request.Reply(database.TableExists(request.Get<std::string>()));
//     }
//
// Before a handler runs, the user is logged in, the session is locked, and the user has the right
// that the request's rule (RequestTable.h) demands. If a handler throws, the error is logged and
// sent to the client instead of the reply.
#pragma once

#include "engine/remote/server/ServerManager.h"
#include "engine/remote/server/ServerSession.h"
#include "engine/remote/server/requests/RequestTable.h"

namespace kartei {

class TKarteiRequest {
public:
    TKarteiRequest(TKarteiBaseSession& session, TKarteiUnpacker& in, TKarteiPacker& out)
        : In(in), Out(out), FSession(session) {}

    TKarteiUnpacker& In;
    TKarteiPacker& Out;
    std::string LogData; // is added to the log's entry if the request fails

    template <class... T>
    auto Get() {
        return In.Get<T...>();
    }
    template <class... T>
    void Reply(const T&... values) { // adds to the reply
        Out.Pack(values...);
    }
    TKarteiVersion ClientVersion() const { return In.PeerVersion(); }

    TKarteiServerManager& Server() const { return FSession.Server(); }
    TKarteiServerConfiguration& Configuration() const { return Server().Configuration(); }
    std::string UserName() const { return FSession.UserName(); }
    TKarteiServerSession& Session() const; // only on the main port
    void Log(const std::string& text) const;

    void Run(const TKarteiRequestRule& rule); // called by the connection's thread

private:
    TKarteiBaseSession& FSession;
};

} // namespace kartei
