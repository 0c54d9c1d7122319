/*
 * Connects sessions to a server in the same process and checks login, logout, reconnect, setting
 * changes and event handlers. Two tests talk to a separate TTestServer; two others turn the
 * fixture's own Engine into the server through MakeServer, which must happen before
 * SetActive(true). Clients are configured while closed and log in on Open. Server handlers may run
 * on other threads, so counters are atomic and captured locals must outlive the calls.
 */
#include "EngineComponents.h"

#include "base/Abort.h"
#include "engine/remote/server/ServerSession.h"
#include "support/engine/TestServer.h"

#include <thread>

using kartei::TTestServer;
using testing::ElementsAre;
using testing::HasSubstr;

class KarteiRemote : public EngineComponents {
protected:
    // Supplies all that a login as Admin needs, but does not open the session. Tests can still
    // change single values afterwards, such as the password.
    static void MakeRemote(TKarteiSession& session, int port) {
        session.SetAutoSessionName(true);
        session.SetSessionType(stRemote);
        session.SetRemotePort(port);
        session.SetRemoteEncryptionPassword(TTestServer::EncryptPassword);
        session.SetRemoteUser("Admin");
        session.SetRemotePassword(TTestServer::Password);
    }
    // Works on a copy of the settings and hands it back at the end. The factory is installed
    // first, so that the engine has it when it becomes a server.
    void MakeServer() {
        kartei::TKarteiEngineSettings settings = Engine.Settings();
        TTestServer::MakeServer(settings, Folder / "");
        Engine.Handle().CreateServer = kartei::CreateServerManager;
        Engine.SetSettings(settings);
    }
    // Asks the server manager for its port; callers do so only after the engine has been
    // activated.
    int Port() { return ServerManagerOf(Engine.Handle()).PortNumber(kartei::MainPort); }
};

TEST_F(KarteiRemote, LogsInWhenItOpensAndOutWhenItCloses) {
    TTestServer server;
    TKarteiSession session;
    MakeRemote(session, server.Port());
    session.SetRemoteEncryption(true);
    // Set before Open, so the value has to travel with the login; the first check on the server
    // expects 3.
    session.SetLockRetryCount(3);
    std::vector<std::string> requests;
    session.OnRemoteTrace = [&](const TTraceRecord& record) {
        if (record.EventType == kartei::teRequest)
            requests.push_back(record.RemoteRequestName.Str());
    };
    session.Open();
    EXPECT_EQ(session.CurrentRemoteUser(), "Admin");
    EXPECT_TRUE(server.Server().GetServerSessionInfo(1)->IsEncrypted);
    // Looks up the server's side of this connection by port and session ID. The lock is a local of
    // the lambda and ends with it, so the server can go on using the session.
    const auto retriesOnServer = [&] {
        const auto locked = kartei::TKarteiLockedSession::Lock(
            server.Server().Sessions().Find(kartei::MainPort, session.CurrentRemoteID()));
        return dynamic_cast<kartei::TKarteiServerSession&>(*locked).SessionManager().LockRetries;
    };
    EXPECT_EQ(retriesOnServer(), 3);

    // Tracing starts only now, which keeps the login requests out of the list.
    session.SetRemoteTrace(true);
    // Setting the value already in force sends nothing; the change to 4 causes the single
    // REQUEST_SESSIONPARAMS expected below.
    session.SetLockRetryCount(3);
    session.SetLockRetryCount(4);
    EXPECT_EQ(retriesOnServer(), 4);
    // The same rule holds for connection settings: the current port is accepted on an open
    // session, whereas a new host is refused.
    session.SetRemotePort(server.Port());
    EXPECT_EQ(ErrorOf([&] { session.SetRemoteHost("ziel"); }),
              "Cannot perform this operation on an active session");

    int asked = 0;
    session.OnRemoteReconnect = [&](bool&, bool&) { ++asked; };
    // Cuts the connection without a logout. Close still has to tell the server, so it reconnects
    // first, asking the handler once, and then logs out. Otherwise the server would keep the
    // session.
    session.Handle().Remote()->ChaosDisconnect();
    session.Close();
    EXPECT_EQ(asked, 1);
    EXPECT_THAT(requests,
                ElementsAre("REQUEST_SESSIONPARAMS", "REQUEST_RECONNECT", "REQUEST_LOGOUT"));
    EXPECT_EQ(server.Server().GetServerSessionCount(), 0);
    EXPECT_EQ(session.CurrentRemoteID(), 0);
}

TEST_F(KarteiRemote, ARefusedLoginLeavesTheSessionClosed) {
    TTestServer server;
    // The server takes the name in single-byte form, F6 for ö; the handler below gives the same
    // name as a QString.
    server.AddUser("J\xF6rg", 0);
    TKarteiSession session;
    MakeRemote(session, server.Port());
    session.SetRemotePassword("falsch");
    EXPECT_THAT(ErrorOf([&] { session.Open(); }), HasSubstr("# 11287 "));
    EXPECT_FALSE(session.Active());

    // Captured by reference, so the same handler first cancels the login, which surfaces as
    // EAbort, and later lets it pass.
    bool proceed = false;
    session.OnRemoteLogin = [&](QString& userName, QString& password) {
        userName = "Jörg";
        password = TTestServer::Password;
        return proceed;
    };
    EXPECT_THROW(session.Open(), EAbort);
    EXPECT_FALSE(session.Active());
    proceed = true;
    session.Open();
    // Compression, unlike the host, may be changed while the session is open.
    session.SetRemoteCompression(6);
    EXPECT_EQ(session.CurrentRemoteUser(), "Jörg");
    // The handler's name counts for this login only; the property keeps the configured one.
    EXPECT_EQ(session.RemoteUser(), "Admin");
}

TEST_F(KarteiRemote, TimeoutAndPingIntervalHaveAMinimum) {
    Session.SetRemoteTimeout(10);
    Session.SetRemotePingInterval(5);
    EXPECT_EQ(Session.RemoteTimeout(), 60);
    EXPECT_EQ(Session.RemotePingInterval(), 30);
}

TEST_F(KarteiRemote, TheEngineAsAServerReportsToItsHandlers) {
    MakeServer();
    QStringList seen; // each step waits for the previous one
    std::atomic<int> logged = 0;
    Engine.OnServerStart = [&] { seen << "start"; };
    Engine.OnServerStop = [&] { seen << "stop"; };
    Engine.OnServerLogEvent = [&](const TLogRecord&) { ++logged; };
    Engine.OnServerLogCount = [&] { return logged.load(); };
    // Attaches the address to the connection as its data. The logout handler reads it back, which
    // shows that the data survives the drop and the reconnect.
    Engine.OnServerConnect = [&](bool, const QString& address, auto& data) {
        data = std::make_shared<QString>(address);
    };
    Engine.OnServerLogin = [&](const QString& userName, auto&) { seen << userName; };
    Engine.OnServerDisconnect = [&](auto&, const QString& address) { seen << "gone " + address; };
    Engine.OnServerReconnect = [&](bool, const QString& address, auto&) {
        seen << "back " + address;
    };
    Engine.OnServerLogout = [&](auto& data) { seen << *static_cast<QString*>(data.get()); };
    Engine.SetActive(true);
    // Two log events have been counted by the time the server is active. The handlers set here
    // count records but do not supply any, so the text of record 1 is empty.
    EXPECT_EQ(ServerManagerOf(Engine.Handle()).GetLogCount(), 2);
    EXPECT_TRUE(ServerManagerOf(Engine.Handle()).GetLogRecord(1).Text.Empty());

    TKarteiSession session;
    MakeRemote(session, Port());
    session.Open();
    session.Handle().Remote()->ChaosDisconnect();
    session.Close();
    Engine.SetActive(false);
    // The address without a word before it comes from the logout handler, by way of the stored
    // data.
    EXPECT_EQ(seen.join(", "), "start, Admin, gone 127.0.0.1, back 127.0.0.1, 127.0.0.1, stop");
    // The handler refers to a local counter, while the engine outlives this test body.
    Engine.OnServerLogEvent = nullptr;
}

TEST_F(KarteiRemote, HandlersOnServerThreadsHaveSessionsOfTheirOwn) {
    MakeServer();
    std::atomic<int> opened = 0;
    // Takes any arguments, so it fits both events. The count rises by one only if the engine finds
    // this very session under its automatic name, so a mix-up between threads would leave the
    // total short.
    const auto work = [&](auto&&...) {
        TKarteiSession session;
        session.SetAutoSessionName(true);
        session.GetTableNames(Path());
        opened += Engine.FindSession(session.SessionName()) == &session;
    };
    Engine.OnServerLogin = work;
    Engine.OnServerDisconnect = work; // is called while the engine stops
    Engine.SetActive(true);

    const int count = 5;
    // Declared before the threads, so it is destroyed after they have been joined. The client
    // sessions belong to it and stay connected when their threads end.
    kartei::TKarteiEngineManager clients;
    std::vector<std::jthread> threads;
    for (int i = 0; i < count; ++i) {
        threads.emplace_back([&] {
            kartei::TKarteiSessionManager& session = clients.StartSession();
            SwitchRemote(session, true);
            session.Remote()->SetChangeableSettings(
                {.Port = Port(),
                 .EncryptPassword = TTestServer::EncryptPassword,
                 .UserName = "Admin",
                 .Password = TTestServer::Password});
            EXPECT_NO_THROW(session.Remote()->Open());
        });
    }
    // The comma discards the name list and waits for the count. Fetching the names in each round
    // reads the session list while server threads are adding to it and removing from it.
    EXPECT_TRUE(kartei::Eventually([&] { return Engine.GetSessionNames(), opened == count; }));
    threads.clear();
    // The five clients are still connected, so stopping runs the disconnect handler once for each:
    // 5 logins + 5 disconnects = 10. Afterwards only the fixture's session is left.
    Engine.SetActive(false);
    EXPECT_EQ(opened, 2 * count);
    EXPECT_EQ(Engine.SessionCount(), 1);
}
