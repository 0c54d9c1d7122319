// A database server for one test, on free ports of this computer, and clients for it.
//
//     TTestServer server;
//     server.AddUser("Anna", RightsOf(drRead));
//     TKarteiSessionManager& session = server.Client("Anna");
//     session.Remote()->Call(…);
//
// It has the database "WK" in a folder of its own and the user "Admin", and lets 1000 clients in.
// All users have the same password. The clients have an engine of their own, as on another PC.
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

    // prepare changes settings and events before the start.
    explicit TTestServer(const std::function<void(TKarteiEngineManager&)>& prepare = {});
    ~TTestServer();
    // What makes an engine such a server, with its configuration in that folder.
    static void MakeServer(TKarteiEngineSettings& settings, const std::string& folder);

    void Restart(); // as after the end of its program, on the same ports
    TKarteiServerManager& Server() const { return ServerManagerOf(Engine); }
    TKarteiServerConfiguration& Configuration() const { return Server().Configuration(); }
    int Port(TKarteiPort port = MainPort) const { return Server().PortNumber(port); }
    std::string DatabaseFolder() const { return Folder / "WK/"; }
    void AddUser(const std::string& name, TKarteiRights rightsOnWK, int maxConnections = 1000);
    void Configure(const std::function<void(TKarteiServerSettings&)>& change);

    // Enciphered for the administration port, else plain.
    TKarteiRemoteSettings Settings(const std::string& user = "Admin",
                                   TKarteiPort port = MainPort) const;
    TKarteiSessionManager& ClosedClient(const TKarteiRemoteSettings& settings);
    TKarteiSessionManager& Client(const TKarteiRemoteSettings& settings); // logged in
    TKarteiSessionManager& Client(const std::string& user = "Admin", TKarteiPort port = MainPort) {
        return Client(Settings(user, port));
    }

    // Since the start, or since ClearLog.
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

// Whether it comes true; it gets half a minute.
bool Eventually(const std::function<bool()>& condition);

} // namespace kartei
