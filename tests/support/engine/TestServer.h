// A database server for one test, on free ports of this PC, and its clients.
//
//     TTestServer server;
//     server.AddUser("Anna", RightsOf(drRead));
//     TKarteiSessionManager& session = server.Client("Anna");
//     session.Remote()->Call(…);
//
// The server has the database "WK" in a temporary folder, the user "Admin", and room for 1000
// clients. All users have the same password. The clients have their own engine, as on another PC.
#pragma once

#include "engine/remote/client/RemoteSession.h"
#include "engine/remote/server/ServerManager.h"
#include "engine/session/EngineManager.h"
#include "engine/session/SessionManager.h"
#include "support/engine/TempFolder.h"

namespace kartei {

class TTestServer {
public:
    static constexpr const char* Password = "geheim";
    static constexpr const char* EncryptPassword = "leitung";

    // prepare() may change settings and events before the start.
    explicit TTestServer(const std::function<void(TKarteiEngineManager&)>& prepare = {});
    ~TTestServer();
    // Changes the settings of an engine so that it becomes a test server. Its configuration is
    // stored in `folder`.
    static void MakeServer(TKarteiEngineSettings& settings, const std::string& folder);

    void Restart(); // keeps the ports
    TKarteiServerManager& Server() const { return ServerManagerOf(Engine); }
    TKarteiServerConfiguration& Configuration() const { return Server().Configuration(); }
    int Port(TKarteiPort port = MainPort) const { return Server().PortNumber(port); }
    std::string DatabaseFolder() const { return Folder / "WK/"; }
    void AddUser(const std::string& name, TKarteiRights rightsOnWK, int maxConnections = 1000);
    void Configure(const std::function<void(TKarteiServerSettings&)>& change);

    // Encrypts only connections to the administration port.
    TKarteiRemoteSettings Settings(const std::string& user = "Admin",
                                   TKarteiPort port = MainPort) const;
    TKarteiSessionManager& ClosedClient(const TKarteiRemoteSettings& settings);
    TKarteiSessionManager& Client(const TKarteiRemoteSettings& settings); // logged in
    TKarteiSessionManager& Client(const std::string& user = "Admin", TKarteiPort port = MainPort) {
        return Client(Settings(user, port));
    }

    // Returns the records since the start or the last ClearLog().
    std::vector<TKarteiLogRecord> LogRecords() const;
    std::vector<std::string> Log() const; // their texts
    void ClearLog();

    TTempFolder Folder;
    TKarteiEngineManager Engine;
    TKarteiEngineManager ClientEngine;

private:
    void Start();

    mutable std::mutex FLogSection;
    std::vector<TKarteiLogRecord> FLog;
};

// Returns whether the condition becomes true within half a minute.
bool Eventually(const std::function<bool()>& condition);

} // namespace kartei
