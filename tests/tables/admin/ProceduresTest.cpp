/*
 * Calls a server procedure from a client session and follows its parameters, progress messages and
 * errors both ways. The engine's handler is the procedure's body: it reports progress, runs a
 * query with the caller's parameters and writes the results back into them. The client calls it
 * twice, first aborting and then letting it finish.
 */
#include "ServerComponents.h"

#include "tables/query/KarteiQuery.h"

using ServerProcedures = ServerComponents;

TEST_F(ServerProcedures, WorkForTheirCallerWithTheServersOwnRights) {
    Engine.OnServerProcedure = [&](TKarteiSession& session, const QString& name) {
        bool abort = false;
        // The client's progress handler decides the value of abort, so the call must come before
        // the check.
        session.SendProcedureProgress(name + " läuft", 50, abort);
        if (abort) throw EDatabaseError("Abgebrochen");
        TKarteiQuery query(Path(), QString("CREATE TABLE \"%1/Rang\" (Nr INTEGER);"
                                           "INSERT INTO Rang VALUES (:Nr); SELECT Nr + 1 FROM Rang")
                                       .arg(Path()));
        query.SetSessionName(session.SessionName());
        query.SetParams(session.RemoteParams);
        query.Open();
        // The script stores the 41 that the client sent and selects 42, which replaces it under
        // the same name.
        session.RemoteParamByName("Nr").SetValue(query.Fields(0).AsInteger());
        session.RemoteParams.CreateParam(ftString, "Wer")
            .SetValue(session.CurrentServerUser() + "@" + session.CurrentServerUserAddress());
    };
    Engine.SetActive(true);
    Engine.AddServerUser("Jürgen", {kartei::TTestServer::Password});
    Engine.AddServerProcedure("Zählen", "");
    // The test grants Jürgen nothing but this execute right, which he gets through the entry for
    // all users. Creating the table must work all the same.
    Engine.AddServerProcedureUser("Zählen", "*", {kartei::prExecute});
    const auto client = Connect(kartei::MainPort, "Jürgen");
    client->RemoteParams.CreateParam(ftInteger, "Nr").SetValue(41);

    bool aborts = true;
    client->OnRemoteProcedureProgress = [&](const QString& status, int percentDone, bool& abort) {
        abort = aborts && status == "Zählen läuft" && percentDone == 50;
    };
    EXPECT_THAT(ErrorOf([&] { client->CallRemoteProcedure("Zählen"); }),
                testing::HasSubstr("Abgebrochen"));
    // The aborted call threw before its query ran, so Rang does not exist yet and CREATE TABLE can
    // succeed now.
    aborts = false;
    client->CallRemoteProcedure("Zählen");
    EXPECT_EQ(client->RemoteParams.GetParamValue("Nr;Wer"), (QVariantList{42, "Jürgen@127.0.0.1"}));
}
