/*
 * Checks the administration calls, which exist both on the engine and on a connected session. One
 * side writes and the other reads, so that both are seen to work on the same users, databases,
 * procedures, events and settings. Further tests cover server information, scheduled events, and
 * what the calls give with an inactive engine or without server data.
 */
#include "ServerComponents.h"

using enum kartei::TDatabaseRight;
using testing::HasSubstr;

using ServerCalls = ServerComponents;

TEST_F(ServerCalls, EngineAndSessionReadEachOthersChangesAlsoAfterARestart) {
    const TServerUser user = {"Grüße", "Zielleitung", false, 7};
    // The values differ from the defaults in as many places as possible, so that a setting lost or
    // swapped on the way shows in the comparison after the restart.
    const TServerEvent event = {.Description = "Sichern",
                                .RunType = rtMonthly,
                                .StartDate = {2025, 3, 1},
                                .EndDate = {2026, 2, 28},
                                .StartTime = {2, 30},
                                .EndTime = {23, 59, 59, 999},
                                .Interval = 3,
                                .Days = {false, true},
                                .DayOfMonth = mdLastDayOfWeek,
                                .DayOfWeek = wdFriday,
                                .Months = {true, false, true}};
    TServerConfig config = {
        false,       20, 10, 31, 32, 33, QString::fromStdString(Folder / "temp"), {"127.*", "10.*"},
        {"10.0.0.9"}};
    auto admin = Connect(kartei::AdminPort);
    admin->AddRemoteUser("Jürgen", {});
    admin->ModifyRemoteUser("Jürgen", user);
    Engine.AddServerDatabase("WK", {"Staffel", QString::fromStdString(Folder / "WK")});
    admin->AddRemoteDatabaseUser("WK", "J*", {drRead});
    // The new set replaces the old one, so drRead is named again to keep it.
    Engine.ModifyServerDatabaseUser("WK", "J*", {drRead, drBackup});
    Engine.AddServerProcedure("Rang", "");
    admin->ModifyRemoteProcedure("Rang", "Plätze");
    admin->AddRemoteProcedureUser("Rang", "*", {kartei::prExecute});
    Engine.AddServerEvent("Nachts", {});
    admin->ModifyRemoteEvent("Nachts", event);
    admin->ModifyRemoteConfig(config);
    // The server is expected to report 60 instead of the value sent. The expected copy is
    // therefore changed after sending.
    config.ConnectTimeout = 60;
    // Looks at the stored numbers themselves. Reading the event back through the API could hide a
    // wrong number if both conversions had the same mistake.
    const auto stored =
        ServerManagerOf(Engine.Handle()).Configuration().GetEvent("Nachts")->Settings;
    EXPECT_EQ(stored.DayOfMonth, 36);
    EXPECT_EQ(stored.DayOfWeek, 6);

    Engine.SetActive(false);
    // Connecting makes the engine active again, so the following reads show what outlived the
    // restart.
    admin = Connect(kartei::AdminPort);
    EXPECT_EQ(Engine.GetServerUserNames(), (QStringList{"Admin", "Jürgen"}));
    // The name is found although its case differs from the one it was added with.
    EXPECT_EQ(Engine.GetServerUser("jürgen"), user);
    EXPECT_EQ(admin->GetRemoteDatabase("WK").Description, "Staffel");
    EXPECT_EQ(admin->GetRemoteDatabaseUserNames("WK"), QStringList{"J*"});
    EXPECT_EQ(admin->GetRemoteDatabaseUser("WK", "J*"), (TDatabaseRights{drRead, drBackup}));
    EXPECT_EQ(Engine.GetServerProcedure("Rang"), "Plätze");
    EXPECT_EQ(Engine.GetServerProcedureUser("Rang", "*"), TProcedureRights{kartei::prExecute});
    EXPECT_EQ(Engine.GetServerEvent("Nachts"), event);
    EXPECT_EQ(Engine.GetServerConfig(), config);

    Engine.ModifyServerUserPassword("Jürgen", "neu");
    EXPECT_EQ(admin->GetRemoteUser("Jürgen").Password, "neu");
    admin->DeleteRemoteDatabaseUser("WK", "J*");
    admin->DeleteRemoteProcedureUser("Rang", "*");
    EXPECT_TRUE(
        (Engine.GetServerDatabaseUserNames("WK") + Engine.GetServerProcedureUserNames("Rang"))
            .isEmpty());
    Engine.DeleteServerUser("Jürgen");
    Engine.DeleteServerDatabase("WK");
    Engine.DeleteServerProcedure("Rang");
    Engine.DeleteServerEvent("Nachts");
    // The four lists are joined, so a single Admin means that the databases, procedures and events
    // are all gone and one user is left.
    EXPECT_EQ(admin->GetRemoteUserNames() + admin->GetRemoteDatabaseNames() +
                  admin->GetRemoteProcedureNames() + admin->GetRemoteEventNames(),
              QStringList{"Admin"});
}

TEST_F(ServerCalls, DescribeTheServerAndItsSessions) {
    const auto admin = Connect(kartei::AdminPort), client = Connect(kartei::MainPort);
    EXPECT_EQ(client->GetRemoteServerDescription(), "Kartei Database Server");
    EXPECT_EQ(client->GetRemoteEngineVersion(), TKarteiEngine::EngineVersion);
    // Ten minutes leave room for a slow run but still reveal a time that is wrong by a whole time
    // zone.
    EXPECT_LT(std::abs(client->GetRemoteDateTime().secsTo(QDateTime::currentDateTime())), 600);
    EXPECT_EQ(admin->GetRemoteMainAddress(), "127.0.0.1");
    EXPECT_EQ(admin->GetRemoteAdminPort(), admin->RemotePort());
    EXPECT_EQ(admin->GetRemoteMemoryUsage(), 0);
    // Sessions count from 0 in the order of connecting: admin is 0, client is 1, and 2 gives no
    // result.
    EXPECT_FALSE(admin->GetRemoteSessionInfo(2));
    const TServerSessionInfo info = Engine.GetServerSessionInfo(1).value();
    EXPECT_EQ(info.SessionID, client->CurrentRemoteID());
    EXPECT_EQ(info.UserName + " " + info.UserAddress, "Admin 127.0.0.1");
    EXPECT_TRUE(info.Encrypted);
    Engine.StopMainServer();
    // Stopping the main server leaves the admin connection working. It reports -1 while the main
    // server is stopped and can start it again.
    EXPECT_EQ(admin->GetRemoteUpTime(), -1);
    admin->StartRemoteServer();
    EXPECT_GE(Engine.GetServerUpTime(), 0);
}

TEST_F(ServerCalls, ScheduledEventsReachTheProgram) {
    QString name;
    Engine.OnServerScheduledEvent = [&](const QString& eventName) {
        name = eventName;
        return true;
    };
    Engine.SetActive(true);
    // The end date and time lie far ahead, so the event has not expired whenever the test runs.
    Engine.AddServerEvent("Früh", {.EndDate = {9999, 1, 1}, .EndTime = {23, 59, 59, 999}});
    // Starts the check directly, so the test need not wait for the scheduler's own turn.
    ServerManagerOf(Engine.Handle()).Scheduler().CheckScheduledEvents();
    // The event may finish after the check returns. Waiting for LastRun, and stopping if it never
    // comes, keeps name from being read before the handler has set it.
    ASSERT_TRUE(
        kartei::Eventually([&] { return Engine.GetServerEvent("Früh").LastRun.isValid(); }));
    EXPECT_EQ(name, "Früh");
}

using ClientCalls = EngineComponents;

TEST_F(ClientCalls, NeedAnActiveEngineAndGiveEmptyResults) {
    TKarteiSession& session = Engine.DefaultSession();
    EXPECT_THAT(ErrorOf([&] { Engine.GetServerUserNames(); }), HasSubstr("engine is not active"));
    EXPECT_THAT(ErrorOf([&] { session.GetRemoteUserNames(); }), HasSubstr("inactive session"));
    // Opening the session also makes the engine active. From here on the calls no longer throw but
    // return empty lists, default values or zero.
    session.Open();
    // A user without a name is accepted without an error but does not appear in the list below.
    Engine.AddServerUser("", {});
    Engine.StartAdminServer();
    EXPECT_TRUE(Engine.GetServerUserNames().isEmpty());
    EXPECT_EQ(Engine.GetServerUpTime(), 0);
    EXPECT_EQ(session.GetRemoteEvent("Nachts"), TServerEvent());
    EXPECT_FALSE(session.GetRemoteSessionInfo(1));
    EXPECT_EQ(session.GetRemoteEngineVersion(), "");
}
