/*
 * Runs a real server with clients in the same process and checks what happens to sessions, rights,
 * locks and memory tables over their lifetime. Most tests use the fixture, whose Remote opens a
 * client session and whose Drop cuts its connection without a logout, so that the session stays on
 * the server and can be resumed. A client reconnects by itself at its next call, and many tests
 * rely on that to see what the server has kept. Cleanup is mostly started by hand, with the time
 * limit set to zero first, so that little depends on waiting. The tests of events build their own
 * server, because the handlers must be set before it starts.
 */
#include "TestRequests.h"

#include "engine/session/EngineInstance.h"

#include <latch>
#include <thread>

using namespace kartei;
using testing::ElementsAre;
using testing::StartsWith;

namespace {

class Server : public testing::Test {
protected:
    // Calling this twice gives two separate sessions, even for the same user. Tests write Remote()
    // where they need some other client.
    TKarteiRemoteSession& Remote(const std::string& user = "Admin", TKarteiPort port = MainPort) {
        return *S.Client(user, port).Remote();
    }
    // Returns once the server has noticed the loss and no thread holds the session any more.
    // Otherwise a cleanup right after it could find the session still connected or busy and skip
    // it. The lock taken for the check is released at once.
    void Drop(TKarteiRemoteSession& remote, TKarteiPort port = MainPort) {
        remote.Disconnect();
        const auto session = M.Sessions().Find(port, remote.RemoteID());
        ASSERT_TRUE(Eventually(
            [&] { return !session->Connected() && TKarteiLockedSession::TryLock(session); }));
    }
    std::vector<std::string> MemoryFiles() {
        return S.Engine.Files.GetFileNames("*.dat", true, true, true);
    }

    TTestServer S;
    // Must be declared after S, from which it is initialized.
    TKarteiServerManager& M = S.Server();
};

} // namespace

TEST_F(Server, StartsAndStopsItsListeners) {
    // The administration server starts first, and the list also shows that nothing else is logged.
    EXPECT_THAT(S.Log(),
                ElementsAre(StartsWith("Starting admin server on address 127.0.0.1 and port "),
                            StartsWith("Starting server on address 127.0.0.1 and port ")));
    // No client request caused this entry, and its field then shows this name.
    EXPECT_EQ(S.LogRecords()[0].ClientRequestName, "REQUEST_CONNECTPARAMS");
    TKarteiRemoteSession& admin = Remote("Admin", AdminPort);
    const std::string where = " server on address 127.0.0.1 and port " + std::to_string(S.Port());
    S.ClearLog();
    // The server is already running, so this does nothing and leaves no entry in the log. The same
    // goes for the second stop below.
    M.StartMainServer();
    EXPECT_GE(M.GetUpTime(), 0);
    M.StopMainServer();
    M.StopMainServer();
    EXPECT_EQ(M.GetUpTime(), -1);
    // Stopping the main server must leave the administration port and its sessions working, since
    // that is where it can be started again.
    EXPECT_EQ(admin.Ask<std::string>(Echo, "da"), "da");

    TKarteiSocketWrapper other;
    // Takes the port while the server is stopped, so that the next start fails.
    other.Listen({.Address = "127.0.0.1", .Port = S.Port()});
    EXPECT_THROW(M.StartMainServer(), EKarteiSocketException);
    // A failed start must leave the server in the stopped state, not half started.
    EXPECT_EQ(M.GetUpTime(), -1);
    EXPECT_THAT(S.Log(), ElementsAre("Stopping" + where, "Starting" + where,
                                     StartsWith("Internal error starting server [Socket error: ")));
    EXPECT_EQ(M.GetLogCount(), 3);
    // Records are counted from 1, so 3 is the last.
    EXPECT_EQ(M.GetLogRecord(3).Category, lcError);
}

TEST_F(Server, UsersAndRightsSurviveARestartAndSessionsDoNot) {
    S.AddUser("Eva", RightsOf(drRead));
    TKarteiRemoteSession& before = Remote("Eva");
    S.Restart();
    TKarteiRemoteSession& after = Remote("Eva");
    // The test depends on this: numbers start again after a restart, so the new session has the
    // number of the old one. The old client must be refused although a session with its number
    // exists.
    ASSERT_EQ(after.RemoteID(), before.RemoteID());
    // Works only if the user and her rights were read back from the file.
    after.Call(OpenTable, "WK");
    EXPECT_EQ(EngineErrorOf([&] { before.Call(Echo, ""); }), KARTEI_REMOTECONNECT);
}

TEST_F(Server, RightsAreFixedWhenADatabaseOpens) {
    S.AddUser("Eva", RightsOf(drRead));
    // With all rights but reading, the database can't even be opened.
    S.AddUser("Udo", AdminRights & ~RightsOf(drRead));
    EXPECT_EQ(EngineErrorOf([&] { Remote("Udo").Call(OpenTable, "WK"); }), KARTEI_REMOTENODB);
    // A database has to be named as it is configured. A folder isn't accepted, not even from an
    // administrator.
    EXPECT_EQ(EngineErrorOf([&] { Remote().Call(OpenTable, S.DatabaseFolder()); }),
              KARTEI_REMOTENODB);

    TKarteiRemoteSession& remote = Remote("Eva");
    const auto table = remote.Ask<TRemoteTable>(OpenTable, "WK");
    // The rights are extended while the table is open. What was opened before keeps the old ones,
    // so the insert fails, and opening the same database again in the same session brings the new
    // ones.
    S.Configuration().ModifyDatabaseUser("WK", "Eva", RightsOf(drRead, drInsert));
    EXPECT_THAT([&] { remote.Call(Insert, table.Cursor, 1); },
                testing::ThrowsMessage<EKarteiEngineError>(testing::HasSubstr(
                    "The user 'Eva' is not authorized to perform this operation with the database "
                    "'WK' on the database server at '127.0.0.1'")));
    EXPECT_EQ(remote.Ask<int>(CountRecords, table.Cursor), 0);
    remote.Call(Insert, remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor, 1);
    // The second opening hasn't changed the rights of the first handle.
    EXPECT_EQ(EngineErrorOf([&] { remote.Call(StartTransaction, table.Database); }),
              KARTEI_REMOTENOTAUTH);
}

TEST_F(Server, AHandleIsValidOnlyInItsSessionAndUntilItIsFreed) {
    TKarteiRemoteSession& remote = Remote();
    const auto table = remote.Ask<TRemoteTable>(OpenTable, "WK");
    // True only for this one error code, so a request that fails for another reason doesn't count
    // as refused.
    const auto refused = [](TKarteiRemoteSession& who, TKarteiRequestCode code, int handle) {
        return EngineErrorOf([&] { who.Call(code, handle); }) == KARTEI_REMOTEINVREQUEST;
    };
    // The numbers are valid in the session that opened the table, but mean nothing in another one.
    EXPECT_TRUE(refused(Remote(), CountRecords, table.Cursor));
    EXPECT_TRUE(refused(Remote(), Commit, table.Database));
    for (const int handle : {0, -1, 2, INT32_MAX})
        EXPECT_TRUE(refused(remote, CountRecords, handle));
    remote.Call(FreeCursor, table.Cursor);
    EXPECT_TRUE(refused(remote, CountRecords, table.Cursor));
    // The freed number is given out again. A client that keeps an old handle may therefore reach a
    // newer cursor with it.
    EXPECT_EQ(remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor, table.Cursor);
}

TEST_F(Server, RefusesMostRequestsWhileACallbackIsUnanswered) {
    TRawPeer peer(S);
    ASSERT_EQ(peer.Open(), 0);
    for (const TKarteiCallbackType type : {cbPassword, cbFilter}) {
        // The server's request is now suspended in the middle and waits for the client's response.
        ASSERT_EQ(peer.Call(CallBack, type), KARTEI_REMOTECALLBACK);
        // A ping gets no reply. If it did, the results of the calls below would all be shifted by
        // one.
        peer.Send(REQUEST_PING);
        EXPECT_EQ(peer.Call(Echo, ""), 0);
        // This request is allowed while a filter asks the client, but not during a question for a
        // password.
        EXPECT_EQ(peer.Call(EchoInFilter, ""), type == cbFilter ? 0 : KARTEI_REMOTEINVREQUEST);
        for (const auto code :
             {GetParams, REQUEST_CONNECTPARAMS, REQUEST_RECONNECT, REQUEST_LOGIN, REQUEST_LOGOUT})
            EXPECT_EQ(peer.Call(code), KARTEI_REMOTEINVREQUEST) << code;
        ASSERT_EQ(peer.Call(REQUEST_CALLBACKRESPONSE, true), 0);
        // The response lets the suspended request finish, so what is read here is the reply of
        // CallBack. The refused requests in between haven't disturbed it.
        EXPECT_EQ((peer.Reply.Get<std::string, std::string>()), std::tuple("before", "10"));
    }
}

TEST_F(Server, EachProcessHasItsOwnMemoryTables) {
    // Opens a session under the given process name, adds one record to the table in memory and
    // returns how many records that process sees. The logout at the end shows whether the table
    // outlives its session.
    const auto insert = [&](const std::string& process) {
        TRawPeer peer(S);
        peer.Identity.Process = process;
        EXPECT_EQ(peer.Open(), 0);
        EXPECT_EQ(peer.Call(OpenTable, "MEMORY"), 0);
        const int cursor = peer.Reply.Get<TRemoteTable>().Cursor;
        peer.Call(Insert, cursor, 1);
        peer.Call(CountRecords, cursor);
        const int count = peer.Reply.Get<int>();
        peer.Call(REQUEST_LOGOUT);
        return count;
    };
    // Keeps one session open, so that the tables of the others aren't removed yet.
    TRawPeer stays(S);
    ASSERT_EQ(stays.Open(), 0);
    // The calls in braces run from left to right. The third finds the record of the first and
    // returns 2, while the other names start with empty tables. A name with path characters works
    // like the others.
    EXPECT_THAT((std::vector{insert("Ziel-1"), insert("Ziel-2"), insert("Ziel-1"), insert("../x")}),
                ElementsAre(1, 1, 2, 1));
    // This table belongs to the program that runs the server, not to a client, and must survive
    // all that follows.
    TKarteiDatabaseManager& host = S.Engine.StartSession().OpenDatabase("Memory", "", false, false);
    host.CloseTable(host.CreateTable("Eigene", TestTable().Field("Nr", dtInteger).Definition, {}));

    M.RemoveDeadSessions();
    // The star isn't a pattern here, so nothing is deleted: three tables of clients and one of the
    // host remain.
    EXPECT_EQ(stays.Call(REQUEST_DELALLMEMTABLES, "*"), 0);
    EXPECT_EQ(MemoryFiles().size(), 4u);
    // A beginning of the process name is enough, so this removes the tables of Ziel-1 and Ziel-2.
    EXPECT_EQ(stays.Call(REQUEST_DELALLMEMTABLES, "Ziel-"), 0);
    EXPECT_EQ(MemoryFiles().size(), 2u);
    stays.Call(REQUEST_LOGOUT);
    // With the last session gone, the remaining client's table is removed as well.
    M.RemoveDeadSessions();
    EXPECT_THAT(MemoryFiles(), ElementsAre("Eigene.dat"));

    TKarteiRemoteSession& remote = Remote();
    // The cursor is freed first, so the table isn't in use when it is to be removed.
    remote.Call(FreeCursor, remote.Ask<TRemoteTable>(OpenTable, "Memory").Cursor);
    remote.RemoveAllRemoteMemoryTables();
    EXPECT_THAT(MemoryFiles(), ElementsAre("Eigene.dat"));
}

TEST_F(Server, AnAdministratorSeesAndEndsSessions) {
    TKarteiRemoteSession& remote = Remote();
    const auto table = remote.Ask<TRemoteTable>(OpenTable, "WK");
    // The transaction stays open on purpose. The last check of this test shows what became of it.
    remote.Call(StartTransaction, table.Database);
    remote.Call(Insert, table.Cursor, 1);
    // Sessions are counted from 1, and there is just one.
    EXPECT_FALSE(M.GetServerSessionInfo(0) || M.GetServerSessionInfo(2));
    EXPECT_EQ(M.GetServerSessionInfo(1)->UserAddress, "127.0.0.1");

    S.ClearLog();
    // The second call also succeeds, because the session still exists, but it adds nothing to the
    // log.
    for (int i = 0; i < 2; ++i) EXPECT_TRUE(M.DisconnectServerSession(remote.RemoteID()));
    const TKarteiSessionInfo info = *M.GetServerSessionInfo(1);
    // A session without a connection has no current address. The last one is still known.
    EXPECT_EQ(std::tie(info.SessionID, info.UserName, info.UserAddress, info.LastAddress),
              std::tuple(remote.RemoteID(), "Admin", "", "127.0.0.1"));
    EXPECT_EQ(M.GetConnectedServerSessionCount(), 0);
    // Unlike disconnecting, this ends the session itself, so it works just once.
    EXPECT_TRUE(M.RemoveServerSession(remote.RemoteID()));
    EXPECT_FALSE(M.RemoveServerSession(remote.RemoteID()));
    EXPECT_THAT(S.Log(), ElementsAre("Connection closed", "Logout"));

    TKarteiRemoteSession& other = Remote();
    const int cursor = other.Ask<TRemoteTable>(OpenTable, "WK").Cursor;
    other.Call(Insert, cursor, 2);
    // Only the record of this client is there. Removing the other session rolled its transaction
    // back and released its locks.
    EXPECT_EQ(other.Ask<int>(CountRecords, cursor), 1);
}

TEST_F(Server, RemovesDeadSessionsOfEachPortSeparately) {
    S.Configure(
        [](auto& settings) { settings.MaxDeadSessions = 1, settings.DeadSessionExpires = 0; });
    std::vector<TKarteiRemoteSession*> dead;
    // Stays connected and must survive each cleanup. It is the one session left at the end.
    Remote();
    for (const TKarteiPort port : {AdminPort, AdminPort, MainPort, MainPort}) {
        dead.push_back(&Remote("Admin", port));
        // Dropping them one by one gives the sessions of a port a known order of death.
        Drop(*dead.back(), port);
    }
    S.ClearLog();
    M.RemoveDeadSessions();
    // One dead session is allowed per port, so of two on each port one goes. A common limit for
    // both ports would have removed three.
    EXPECT_THAT(S.Log(), ElementsAre("Dead session removed", "Dead session removed"));
    std::vector<int> results;
    // The call reconnects if the session still exists. On both ports the session that was dropped
    // first is kept and the later one is gone.
    for (auto* remote : dead) results.push_back(EngineErrorOf([&] { remote->Call(Echo, ""); }));
    EXPECT_THAT(results, ElementsAre(0, 11280, 0, 11280));

    Drop(*dead[2]);
    // From here on the server cleans up by itself. The session allowed by the maximum before is
    // now removed because it expires.
    S.Configure(
        [](auto& settings) { settings.DeadSessionInterval = settings.DeadSessionExpires = 1; });
    EXPECT_TRUE(Eventually([&] { return M.GetServerSessionCount() == 1; }));
}

TEST_F(Server, GivesUpTheTransactionOfALostClient) {
    TKarteiRemoteSession &remote = Remote(), &other = Remote();
    const auto table = remote.Ask<TRemoteTable>(OpenTable, "WK");
    const int cursor = other.Ask<TRemoteTable>(OpenTable, "WK").Cursor;
    const auto errorOf = [&](TKarteiRequestCode code, auto... values) {
        return EngineErrorOf([&] { remote.Call(code, values...); });
    };
    remote.Call(StartTransaction, table.Database);
    remote.Call(Insert, table.Cursor, 1);
    // Makes the locks of a lost client overdue at once.
    M.LockTime = std::chrono::seconds(0);
    M.CleanUpConnections(); // does nothing while the client is connected
    remote.Call(Insert, table.Cursor, 2);
    Drop(remote);
    S.ClearLog();
    M.CleanUpConnections();
    // The second run finds nothing more to release, so there is one entry in the log.
    M.CleanUpConnections();
    EXPECT_THAT(S.Log(), ElementsAre("Locks of dead session removed"));
    // Succeeds only if the locks of the interrupted transaction are gone.
    other.Call(Insert, cursor, 3);

    // No part of the interrupted transaction may be stored.
    EXPECT_EQ(remote.Ask<int>(CountRecords, table.Cursor), 1);
    // The refusal must last. If an error cleared the state, a client that simply goes on would
    // store the rest of its transaction without the beginning. Not even a new transaction may
    // start.
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(errorOf(Insert, table.Cursor, 4), KARTEI_REMOTECOMMLOST);
        EXPECT_EQ(errorOf(Commit, table.Database), KARTEI_REMOTECOMMLOST);
        EXPECT_EQ(errorOf(StartTransaction, table.Database), KARTEI_REMOTECOMMLOST);
    }
    EXPECT_THAT([&] { remote.Call(Commit, table.Database); },
                testing::ThrowsMessage<EKarteiEngineError>(
                    testing::HasSubstr("has been lost - the transaction was rolled back")));
    // With the rollback the client acknowledges the loss and can work normally again.
    remote.Call(REQUEST_ROLLBACKTRANS, table.Database);
    remote.Call(Insert, table.Cursor, 5);
    // The records 3 and 5; the inserts of 1, 2 and 4 left nothing.
    EXPECT_EQ(other.Ask<int>(CountRecords, cursor), 2);
}

TEST_F(Server, GivesUpTheLocksOfALostClient) {
    Remote().Call(OpenTable, "WK"); // creates the table
    // Each call opens the table in a session of its own, so the two cursors compete for locks like
    // two programs.
    const auto open = [&]() -> TKarteiCursor& {
        auto& database = S.Client().OpenDatabase("WK", "", false, false);
        auto& cursor = NewCursor(database);
        cursor.SetTableName("Teiln");
        cursor.OpenCursor();
        return cursor;
    };
    TKarteiCursor &lost = open(), &other = open();
    TestRecord record(lost), otherRecord(other);
    lost.AppendRecord(record);
    M.LockTime = std::chrono::seconds(0);
    // Breaks the connection and lets the server release the locks. The client learns of it at its
    // next change.
    const auto lose = [&] {
        Drop(*lost.Session().Remote());
        M.CleanUpConnections();
    };

    lost.GetCurrentRecord(record);
    // The second argument asks for a lock on the record.
    lost.GetCurrentRecord(record, true);
    lose();
    other.Refresh();
    other.SetToBegin();
    ASSERT_EQ(other.GetNextRecord(otherRecord), 0);
    other.GetCurrentRecord(otherRecord, true); // now the other client has the lock
    // The client still believes it holds the record. Its change must fail, or it would write over
    // a record that the other client has locked by now.
    EXPECT_EQ(EngineErrorOf([&] { lost.ModifyRecord(record); }), KARTEI_REMOTECOMMLOST);
    // Cancelling ends the client's claim to the lost lock, after which the same steps succeed with
    // a new one.
    lost.CancelRecord();
    other.ModifyRecord(otherRecord);
    lost.GetCurrentRecord(record);
    lost.GetCurrentRecord(record, true);
    lost.ModifyRecord(record);

    lost.LockTable();
    lose();
    // Gets the lock only if the server has given up the one of the lost client.
    other.LockTable();
    other.UnlockTable();
    EXPECT_EQ(EngineErrorOf([&] { lost.AppendRecord(record); }), KARTEI_REMOTECOMMLOST);
    // There is no lock left to release, but the client has to do this before it may change data
    // again.
    lost.UnlockTable();
    lost.AppendRecord(record);

    EXPECT_TRUE(lost.LockSemaphore(3));
    lose();
    EXPECT_TRUE(other.LockSemaphore(3));
    EXPECT_EQ(EngineErrorOf([&] { lost.AppendRecord(record); }), KARTEI_REMOTECOMMLOST);
    // Returns false because the semaphore belongs to the other client now. It still clears the
    // state, so the following insert works.
    EXPECT_FALSE(lost.UnlockSemaphore(3));
    lost.AppendRecord(record);
    other.Refresh();
    // One insert at the start, one after the table lock and one after the semaphore. The two
    // refused ones stored nothing.
    EXPECT_EQ(other.TotalRecordCount(), 3);
}

TEST(ServerEvents, ReportEachStepOfASession) {
    // The server calls the events from its own threads, so the list needs a lock.
    std::mutex section;
    std::vector<std::string> seen;
    // The data is the object that the connect event attached. Its "!" behind a later entry shows
    // that the same object came back, even after the reconnect.
    const auto note = [&](const std::string& what, const std::shared_ptr<void>& data = {}) {
        const std::lock_guard lock(section);
        seen.push_back(what + (data ? *static_cast<std::string*>(data.get()) : ""));
    };
    {
        TTestServer server([&](TKarteiEngineManager& engine) {
            TKarteiEngineEvents& on = engine.Events;
            on.OnServerStart = [&] { note("start"); };
            on.OnServerStop = [&] { note("stop"); };
            on.OnServerConnect = [&](bool, const std::string& address, auto& data) {
                note("connect " + address);
                data = std::make_shared<std::string>("!");
            };
            on.OnServerLogin = [&](const std::string& user, auto& data) {
                note("login " + user, data);
            };
            on.OnServerDisconnect = [&](auto& data, const std::string& at) {
                note("gone " + at, data);
            };
            on.OnServerReconnect = [&](bool, const std::string&, auto& data) {
                note("back", data);
            };
            on.OnServerLogout = [&](auto& data) { note("logout", data); };
        });
        // Sessions of administrators cause no events, so the list below contains just one connect.
        server.Client("Admin", AdminPort);
        TKarteiRemoteSession& remote = *server.Client().Remote();
        // Breaks the connection without telling the server. The logout needs one, so the client
        // reconnects first, which gives the entries "gone" and "back" before "logout".
        remote.ChaosDisconnect();
        remote.Logout();
    }
    // Checked after the block, because the server reports "stop" while it is destroyed.
    EXPECT_THAT(seen, ElementsAre("start", "connect 127.0.0.1", "login Admin!", "gone 127.0.0.1!",
                                  "back!", "logout!", "stop"));
}

TEST(ServerEvents, ThatFailLeaveNothingHalfDone) {
    // Takes whatever arguments an event passes, so one function serves for all of them.
    const auto fail = [](auto&&...) { throw EError("nein"); };
    TTestServer server([&](TKarteiEngineManager& engine) {
        TKarteiEngineEvents& on = engine.Events;
        on.OnServerLogEvent = fail;
        on.OnServerLogout = fail;
        on.OnServerDisconnect = fail;
        on.OnServerStop = fail;
        on.OnServerConnect = [&](bool isEncrypted, auto&&...) {
            // This must fail: a connection can't stop the server, since the server would wait for
            // this connection to end.
            if (isEncrypted) ServerManagerOf(engine).StopMainServer();
        };
        on.OnServerLogin = [&](const std::string& user, auto&) {
            // The comparison is exact while the server ignores case, so the same user can fail as
            // "EVA" and succeed as "Eva".
            if (user == "EVA") fail();
        };
    });
    server.AddUser("Eva", 0, 1);
    TRawPeer refused(server), peer(server), other(server), back(server);
    // Makes the connect event fail for this client alone, as the others connect without
    // encryption.
    refused.Identity.Encrypted = true;
    EXPECT_EQ(refused.Connect(), KARTEI_REMOTEUNKNOWN);
    EXPECT_EQ(peer.Open("EVA"), KARTEI_REMOTEUNKNOWN);
    EXPECT_EQ(peer.Call(Echo, ""), KARTEI_REMOTEINVREQUEST);
    // Eva may have one connection. This works only if the login that failed in the event has
    // returned its seat.
    EXPECT_EQ(other.Open("Eva"), 0);
    EXPECT_EQ(back.Reconnect(other), 0);
    back.Call(REQUEST_LOGOUT);
    // The session left is that of peer, which is connected without a login. The refused connect
    // left none, and the logout ended the other one despite its failing event.
    EXPECT_TRUE(Eventually([&] { return server.Server().GetServerSessionCount() == 1; }));
}

TEST(ServerEvents, MayAskTheEngineWhileItStops) {
    TTempFolder folder;
    TKarteiEngineInstance instance;
    TKarteiEngineSettings settings;
    TTestServer::MakeServer(settings, folder / "");
    instance.SetSettings(settings);
    bool wasActive = false;
    instance.Handle().CreateServer = CreateServerManager;
    instance.Handle().Events.OnServerDisconnect = [&](auto&&...) {
        // Runs while the engine is being stopped. The call must neither wait for the stop, which
        // itself waits for this event, nor start the engine again.
        instance.SetActive(true);
        wasActive = instance.Active();
    };
    instance.SetActive(true);
    TKarteiEngineManager clients;
    // One client on each port, since both listeners are closed during the stop.
    for (const TKarteiPort port : {MainPort, AdminPort}) {
        TKarteiSessionManager& session = clients.StartSession();
        SwitchRemote(session, true);
        session.Remote()->SetChangeableSettings(
            {.Port = ServerManagerOf(instance.Handle()).PortNumber(port),
             .Encrypted = true,
             .EncryptPassword = TTestServer::EncryptPassword,
             .UserName = "Admin",
             .Password = TTestServer::Password});
        session.Remote()->Open();
    }
    instance.SetActive(false);
    EXPECT_TRUE(wasActive);
    // The stop was completed in spite of the request to activate in the event.
    EXPECT_EQ(instance.Handle().Server(), nullptr);
}

TEST_F(Server, StopsWithClientsThatDoNotReadOrAnswer) {
    // Four states in which a connection could hold up the stop: a reply that isn't read, an
    // unanswered callback, a message received in part, and no message at all.
    TRawPeer deaf(S), asked(S), half(S), stranger(S);
    for (TRawPeer* peer : {&deaf, &asked, &half}) ASSERT_EQ(peer->Open(), 0);
    // The echo of 24 MiB isn't read by the client, so the server gets stuck while sending it.
    deaf.Send(Echo, TKarteiBytes(24 << 20));
    // The reply has begun to arrive, so the server really is in the middle of sending.
    ASSERT_TRUE(deaf.Socket.WaitForData(60000));
    ASSERT_EQ(asked.Call(CallBack, cbAbortProgress), KARTEI_REMOTECALLBACK);
    const TKarteiBytes request = half.Message(Echo, "Altdorf");
    half.SendBytes(std::span(request).first(30));

    S.Engine.Reset(); // without a limit, it would wait for minutes or forever
    EXPECT_EQ(LastAnswer(), "10");
    // The reply to deaf has arrived in part at most, which also counts as closed.
    for (TRawPeer* peer : {&deaf, &asked, &half, &stranger})
        EXPECT_EQ(peer->Receive(), TRawPeer::Closed);
}

TEST_F(Server, ServesTwoHundredClientsAtOnce) {
    const int count = 200;
    // Holds all clients after opening, so that 200 sessions exist at the same time before the
    // first one works or logs out.
    std::latch allIn(count);
    std::vector<std::jthread> clients;
    for (int i = 0; i < count; ++i) {
        // The number is copied, because the loop goes on while the thread runs.
        clients.emplace_back([&, i] {
            TKarteiRemoteSettings settings = S.Settings();
            // Mixes the kinds of connection: every second client is encrypted, and the compression
            // goes through 0, 1 and 2.
            settings.Encrypted = i % 2;
            settings.Compression = i % 3;
            TKarteiRemoteSession& remote = *S.ClosedClient(settings).Remote();
            // An exception must not leave the thread, since that would end the program. The thread
            // must also go on to the latch, or the others would wait there forever.
            EXPECT_NO_THROW(remote.Open());
            allIn.arrive_and_wait();
            // Every fifth client loses its connection between opening the table and inserting, and
            // must find its cursor again after the reconnect. The texts grow with the number, from
            // 0 to 1990 bytes.
            EXPECT_NO_THROW({
                const int cursor = remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor;
                if (i % 5 == 0) remote.ChaosDisconnect();
                remote.Call(Insert, cursor, i);
                const std::string text(i * 10, static_cast<char>(i));
                EXPECT_EQ(remote.Ask<std::string>(Echo, text), text);
            });
            remote.Logout();
        });
    }
    // Destroying the threads joins them, so all clients have finished here.
    clients.clear();
    EXPECT_TRUE(Eventually([&] { return M.GetServerSessionCount() == 0; }));
    TKarteiRemoteSession& remote = Remote();
    // One record for each client: no insert was lost, and none was carried out twice by a
    // reconnect.
    EXPECT_EQ(remote.Ask<int>(CountRecords, remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor),
              count);
}
