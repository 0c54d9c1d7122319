#include "engine/remote/client/RemoteCursor.h"
#include "engine/remote/server/ServerSession.h"
#include "support/engine/CursorTable.h"
#include "support/engine/TestServer.h"

namespace kartei {

static std::map<const TKarteiEngineManager*, TKarteiServerManager*> servers; // by client engine

TestClients::TestClients(TKarteiEngineManager& server, const std::string& folder,
                         const std::string& privateFolder)
    : FServer(server) {
    TTestServer::MakeServer(server, FConfigFolder / "");
    server.CreateServer = CreateServerManager;
    server.Initialize();
    TKarteiServerManager& manager = ServerManagerOf(server);
    TKarteiServerConfiguration& configuration = manager.Configuration();
    configuration.AddDatabase("WK", "", folder);
    TKarteiServerSettings settings = configuration.GetServer();
    settings.TemporaryDirectory = privateFolder;
    settings.MaxConnections = 1000;
    configuration.ModifyServer(settings);
    configuration.ModifyUser("Admin", {TTestServer::Password, "", true, 1000});
    manager.StartMainServer();
    servers[&FEngine] = &manager;
}

TestClients::~TestClients() {
    servers.erase(&FEngine);
    FEngine.Reset();
    FServer.Reset();
}

TKarteiSessionManager& TestClients::StartSession() {
    TKarteiSessionManager& session = FEngine.StartSession();
    SwitchRemote(session, true);
    session.Remote()->SetChangeableSettings({.Port = ServerManagerOf(FServer).PortNumber(MainPort),
                                             .EncryptPassword = TTestServer::EncryptPassword,
                                             .UserName = "Admin",
                                             .Password = TTestServer::Password});
    session.Remote()->Open();
    return session;
}

TKarteiCursor& Working(TKarteiCursor& cursor) {
    if (!cursor.Remote()) return cursor;
    const TKarteiSessionPtr session = servers.at(&cursor.Engine())
                                          ->Sessions()
                                          .Find(MainPort, cursor.Session().Remote()->RemoteID());
    return static_cast<TKarteiServerSession&>(*session).FindCursor(cursor.Remote()->RemoteID());
}

} // namespace kartei
