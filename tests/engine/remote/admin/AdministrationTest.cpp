/*
 * Tests the administration of a server: its users, databases, procedures, events, sessions and
 * listener. Requests are made directly on the engine, through the admin port or through the main
 * port, and the tests compare which of them are served and which error they give. Results are
 * often checked against the server's configuration, not just against the reply. The last test runs
 * a server procedure from a client, including its rights, progress and abort.
 */
#include "engine/remote/client/Administration.h"

#include "engine/remote/client/ServerProcedures.h"
#include "support/engine/CursorTable.h"
#include "support/engine/RawPeer.h"
#include "support/engine/Sql.h"

#include <gmock/gmock.h>

#include <fstream>

namespace kartei {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using TNames = std::vector<std::string>;

// Here works on the server's engine directly and Far connects through the admin port. Both are
// initialized from S, so S must stay declared first.
class Administration : public testing::Test {
protected:
    TTestServer S;
    const TKarteiAdministration Here{S.Engine};
    const TKarteiAdministration Far{S.Client("Admin", AdminPort)};
};

// The first four calls create the entries that the later ones collide with. None of the refused
// calls changes anything, so both ways can run the same list and expect the same errors.
TEST_F(Administration, RefusesMissingDoubleAndInvalidNames) {
    Here.Call(REQUEST_ADDPROC, "Rang", "");
    Here.Call(REQUEST_ADDEVENT, "Nachts", TKarteiEventSettings());
    Here.Call(REQUEST_ADDDBUSER, "WK", "*", 1);
    Here.Call(REQUEST_ADDPROCUSER, "Rang", "*", 1);
    // A plain file stands where the path needs a folder, so "file/WK" can't be created.
    std::ofstream(S.Folder / "file") << "no folder";
    const TKarteiConfigDatabase inFile = {"", S.Folder / "file/WK"};
    const TKarteiConfigDatabase database;
    const TKarteiConfigUser user;
    const TKarteiEventSettings event;

    for (const TKarteiAdministration* admin : {&Here, &Far}) {
        // Passes the values on unchanged and prints the request code on a mismatch, since many
        // calls share this line.
        const auto expect = [&](int error, TKarteiRequestCode code, const auto&... values) {
            EXPECT_EQ(EngineErrorOf([&] { admin->Call(code, values...); }), error) << code;
        };
        expect(11290, REQUEST_ADDUSER, "", user);
        // Differs from the existing "Admin" in case alone, so this also checks that names are
        // compared without regard to case, as "wk" does below.
        expect(11292, REQUEST_ADDUSER, "ADMIN", user);
        expect(11293, REQUEST_ADDDB, "Neu", inFile);
        expect(11293, REQUEST_MODIFYDB, "WK", inFile);
        // An empty name and these two names are refused with the same error as an unusable folder,
        // even though the settings are defaults.
        for (const char* name : {"", "memory", "Remote_Query"})
            expect(11293, REQUEST_ADDDB, name, database);
        expect(11295, REQUEST_ADDDB, "wk", database);
        expect(11296, REQUEST_ADDDBUSER, "WK", "", 1);
        expect(11298, REQUEST_ADDDBUSER, "WK", "*", 1);
        expect(11299, REQUEST_ADDPROC, "", "");
        expect(11301, REQUEST_ADDPROC, "Rang", "");
        expect(11302, REQUEST_ADDPROCUSER, "Rang", "", 1);
        expect(11304, REQUEST_ADDPROCUSER, "Rang", "*", 1);
        expect(11305, REQUEST_ADDEVENT, "", event);
        expect(11307, REQUEST_ADDEVENT, "Nachts", event);
        for (const auto code : {REQUEST_GETUSER, REQUEST_MODIFYUSER, REQUEST_DELETEUSER})
            expect(11291, code, "Fehlt", user);
        for (const auto code : {REQUEST_GETEVENT, REQUEST_MODIFYEVENT, REQUEST_DELETEEVENT})
            expect(11306, code, "Fehlt", event);
        for (const auto code :
             {REQUEST_GETDB, REQUEST_MODIFYDB, REQUEST_DELETEDB, REQUEST_GETDBUSERNAMES})
            expect(11294, code, "Fehlt", database);
        for (const auto code : {REQUEST_GETPROC, REQUEST_MODIFYPROC, REQUEST_DELETEPROC,
                                REQUEST_GETPROCUSERNAMES, REQUEST_ADDPROCUSER})
            expect(11300, code, "Fehlt", "*", 1);
        // The database is looked up before its user: a missing database gives 11294, and a missing
        // user of the existing "WK" gives 11297.
        for (const auto code : {REQUEST_GETDBUSER, REQUEST_MODIFYDBUSER, REQUEST_DELETEDBUSER}) {
            expect(11294, code, "Fehlt", "*", 1);
            expect(11297, code, "WK", "Eva", 1);
        }
        for (const auto code :
             {REQUEST_GETPROCUSER, REQUEST_MODIFYPROCUSER, REQUEST_DELETEPROCUSER})
            expect(11303, code, "Rang", "Eva", 1);
        expect(11308, REQUEST_GETMAINTHREADCACHESIZE);
        expect(11308, REQUEST_GETADMINTHREADCACHESIZE);
    }
    // The error codes above don't show whether the message is filled in, so one text is checked
    // for the user, database and server names.
    EXPECT_THAT([&] { Here.Call(REQUEST_GETDBUSER, "WK", "Eva"); },
                testing::ThrowsMessage<EKarteiEngineError>(HasSubstr(
                    "'Eva' does not exist for the database 'WK' on the database server at "
                    "'KARTEISRV'")));
}

TEST_F(Administration, TheMainPortServesOnlyWhatConcernsTheUser) {
    S.AddUser("Eva", RightsOf(drRead, drBackup));
    // Eva gets no rights for this database or for the procedure below, so neither may appear in
    // her lists.
    Here.Call(REQUEST_ADDDB, "Archiv", TKarteiConfigDatabase{"", S.Folder / "Archiv"});
    Here.Call(REQUEST_ADDPROC, "Rang", "");
    const TKarteiAdministration eva(S.Client("Eva")), admin(S.Client("Admin"));

    EXPECT_THAT(eva.Ask<TNames>(REQUEST_GETDBNAMES), ElementsAre("WK"));
    EXPECT_THAT(admin.Ask<TNames>(REQUEST_GETDBNAMES), ElementsAre("Archiv", "WK"));
    EXPECT_THAT(eva.Ask<TNames>(REQUEST_GETPROCNAMES), ElementsAre());
    // The name is found despite its case, and asking about oneself is allowed.
    EXPECT_EQ(eva.Ask<int>(REQUEST_GETDBUSER, "WK", "EVA"), RightsOf(drRead, drBackup));
    EXPECT_EQ(eva.Ask<std::string>(REQUEST_GETSERVERNAME), "KARTEISRV");
    EXPECT_EQ(eva.GetEngineVersion(), "4.51 Build 1");
    // On the main port, entries of other users look as if they didn't exist, even to Admin, though
    // Eva does have rights for "WK".
    EXPECT_EQ(EngineErrorOf([&] { admin.Call(REQUEST_GETDBUSER, "WK", "Eva"); }), 11297);
    EXPECT_EQ(EngineErrorOf([&] { eva.Call(REQUEST_MODIFYUSERPASSWORD, "Admin", "x"); }), 11291);
    // Changing a password this way belongs to the main port, so the admin port refuses it.
    EXPECT_EQ(EngineErrorOf([&] { Far.Call(REQUEST_MODIFYUSERPASSWORD, "Eva", "x"); }), 11308);
    for (const auto code : {REQUEST_GETUSERNAMES, REQUEST_GETUSER, REQUEST_STOPSERVER})
        EXPECT_EQ(EngineErrorOf([&] { admin.Call(code, "Eva"); }), 11308);

    // Eva may change her own password. The second login below shows that her earlier attempt on
    // Admin had no effect.
    eva.Call(REQUEST_MODIFYUSERPASSWORD, "eva", "neu");
    EXPECT_TRUE(S.Configuration().LoginUser("Eva", "neu"));
    EXPECT_TRUE(S.Configuration().LoginUser("Admin", TTestServer::Password));
}

// A client of version 4.8 sends no connection limit, so the server fills in 100. The reply to such
// a client must leave the limit out as well, or it would find bytes it doesn't expect.
TEST_F(Administration, UsersAddedByOldClientsGetTheDefaultConnectionLimit) {
    TRawPeer peer(S, AdminPort, Version(4, 8));
    ASSERT_EQ(peer.Open(), 0);
    ASSERT_EQ(peer.Call(REQUEST_ADDUSER, "Eva", "pw", "Start", true), 0);
    EXPECT_EQ(S.Configuration().GetUser("Eva"), (TKarteiConfigUser{"pw", "Start", true, 100}));
    ASSERT_EQ(peer.Call(REQUEST_GETUSER, "Eva"), 0);
    EXPECT_EQ((peer.Reply.Get<std::string, std::string, bool>()), std::tuple("pw", "Start", true));
    EXPECT_EQ(peer.Reply.RemainingSize(), 0u);
}

TEST_F(Administration, ManagesSessionsAndTheMainListener) {
    using TInfo = std::optional<TKarteiSessionInfo>;
    const int id = S.Client().Remote()->RemoteID();
    // Session info is asked for by position, counted from 1, while disconnecting and removing take
    // the session's ID.
    EXPECT_FALSE(Far.Ask<TInfo>(REQUEST_GETSESSIONINFO, 0));
    EXPECT_EQ(Far.Ask<TInfo>(REQUEST_GETSESSIONINFO, 1).value().SessionID, id);
    EXPECT_TRUE(Far.Ask<bool>(REQUEST_DISCONNECTSESSION, id));
    // A disconnected session is no longer counted as connected but still exists until it is
    // removed. Removing it again returns false.
    EXPECT_EQ(Far.Ask<int>(REQUEST_GETCONNECTEDSESSIONS), 0);
    EXPECT_EQ(Far.Ask<int>(REQUEST_GETSESSIONS), 1);
    EXPECT_TRUE(Far.Ask<bool>(REQUEST_REMOVESESSION, id));
    EXPECT_FALSE(Far.Ask<bool>(REQUEST_REMOVESESSION, id));

    // This stops the main listener while the admin port goes on answering, which the rest of the
    // test relies on. An uptime of -1 means stopped.
    Far.Call(REQUEST_STOPSERVER);
    EXPECT_EQ(Far.Ask<std::int64_t>(REQUEST_GETUPTIME), -1);
    // Log records are counted from 1, so the count is also the number of the newest record, here
    // the stop itself.
    const int last = Far.Ask<int>(REQUEST_GETLOGCOUNT);
    EXPECT_EQ(Far.Ask<TKarteiLogRecord>(REQUEST_GETLOGRECORD, last).EventType, leServerStop);
    Far.Call(REQUEST_STARTSERVER);
    EXPECT_GE(Far.Ask<std::int64_t>(REQUEST_GETUPTIME), 0);
    // The restarted listener must use its former port, or clients could not find it again.
    EXPECT_EQ(Far.Ask<int>(REQUEST_GETMAINPORT), S.Port());
}

TEST(ServerProcedures, RunForThoseWhoMayAndCanBeStopped) {
    // The procedure reports its progress to the caller and then returns its parameters unchanged,
    // so the results can be compared with what was sent. It throws if the caller asked to abort or
    // if the session isn't marked as inside the engine.
    TTestServer server([](TKarteiEngineManager& engine) {
        engine.Events.OnServerProcedure = [](TKarteiSessionManager& session, const auto& name,
                                             const TKarteiParamRecord& params) {
            bool abort = false;
            session.OnProcedureProgress(name + " " + session.UserName, 50, abort);
            if (abort || !session.InsideEngine()) throw EDatabaseError("Abgebrochen");
            return params;
        };
    });
    server.AddUser("Eva", 0);
    server.Configuration().AddProcedure("Rang", "");
    TKarteiSessionManager& session = server.Client("Eva");
    // The zero byte within the blob would expose a transfer that stops at the first zero.
    const TKarteiParamRecord params = TestParams({7, "Altdorf", TKarteiBytes{1, 0, 2}});
    const auto call = [&] { return CallRemoteProcedure(session, "Rang", params); };
    // Eva has no entry for the procedure yet, and the error is the one for a missing procedure.
    EXPECT_EQ(EngineErrorOf(call), KARTEI_REMOTENOPROC);

    // The pattern "E*" covers Eva, so the same call now succeeds.
    server.Configuration().AddProcedureUser("Rang", "E*", RightsOf(prExecute));
    const TKarteiParamRecord results = call();
    EXPECT_EQ(results.Data, params.Data);
    EXPECT_EQ(results.Blobs, params.Blobs);

    // Aborts only if both the status text and the percentage arrived intact, so the exception
    // below proves the whole way from server to client and back.
    session.OnProcedureProgress = [](const std::string& status, int percent, bool& abort) {
        abort = status == "Rang Eva" && percent == 50;
    };
    // The server throws another exception type, but the client receives an engine error that
    // contains its text.
    EXPECT_THAT(call, testing::ThrowsMessage<EKarteiEngineError>(HasSubstr("Abgebrochen")));
}

} // namespace
} // namespace kartei
