/*
 * Runs remote client sessions against a server in the same process and checks what both ends see:
 * replies, error codes, the server's log and the client's events. The fixture's S supplies
 * settings, sessions and the log, and the request codes such as Echo, Insert or CallBack select
 * small jobs on the server. Where a connection has to break at a chosen point, a TTestLine sits
 * between the two ends, or ChaosDisconnect drops the connection from the client's side. Event
 * handlers often refer to locals of a test, while S lives on after the test body, so several tests
 * clear the events before they end.
 */
#include "TestRequests.h"

#include "base/Abort.h"

using namespace kartei;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

namespace {

class Client : public testing::Test {
protected:
    // The session is not connected yet, so a test can install handlers first or watch Open fail.
    TKarteiRemoteSession& Closed(const TKarteiRemoteSettings& settings) {
        return *S.ClosedClient(settings).Remote();
    }
    // Returns 0 on success and checks each time that Connected agrees with the outcome.
    static int ErrorOfOpening(TKarteiRemoteSession& remote) {
        const int error = EngineErrorOf([&] { remote.Open(); });
        EXPECT_EQ(remote.Connected(), error == 0);
        return error;
    }

    // Atomic because pings are traced while the test thread reads the counters. Declared before S
    // and so destroyed after it: a failed ASSERT leaves the ping test with its trace handler still
    // installed.
    std::atomic<int> FPings = 0, FReconnects = 0;
    TTestServer S;
};

} // namespace

TEST_F(Client, ConnectsLogsInWorksAndLogsOut) {
    // Pseudo-random bytes from the default seed are the same in each run and hardly compress, in
    // contrast to the 500 equal bytes sent below.
    TKarteiBytes large(300'000);
    std::generate(large.begin(), large.end(), std::minstd_rand());
    for (const bool encrypted : {false, true}) {
        for (const int compression : {0, 6}) {
            // The exact comparison of the log below needs a log that holds this round alone.
            S.ClearLog();
            TKarteiRemoteSettings settings = S.Settings();
            settings.Encrypted = encrypted;
            settings.Compression = compression;
            TKarteiRemoteSession& remote = *S.Client(settings).Remote();
            EXPECT_EQ(remote.RemoteEngineVersion(), 45100);
            EXPECT_EQ(remote.RemoteEngineBuildNumber(), 1);
            for (const TKarteiBytes& bytes : {TKarteiBytes(), TKarteiBytes(500, 'x'), large})
                EXPECT_EQ(remote.Ask<TKarteiBytes>(Echo, bytes), bytes);
            remote.Logout();
            EXPECT_FALSE(remote.Connected() || remote.LoggedIn());
            // Logout removes the session on the server; it does not stay behind waiting for a
            // reconnect.
            EXPECT_EQ(S.Server().GetServerSessionCount(), 0);
            // ASSERT rather than EXPECT, because the entry at index 1 is read next and has to be
            // the login.
            ASSERT_THAT(S.Log(),
                        ElementsAre("Connection accepted", "Login", "Connection closed", "Logout"));

            const TKarteiLogRecord login = S.LogRecords()[1];
            EXPECT_TRUE(login.Category == lcInformation && login.EventType == leLogin);
            EXPECT_TRUE(login.ServerVersion == 45100 && login.ClientVersion == 45100);
            EXPECT_TRUE(login.ClientAddress == "127.0.0.1" && login.ClientUser == "Admin");
            EXPECT_TRUE(login.ClientRequest == 20 && login.ClientRequestName == "REQUEST_LOGIN");
            EXPECT_TRUE(login.ClientSession == remote.RemoteID() && login.ClientThread != 0);
            EXPECT_EQ(login.ClientEncrypted, encrypted);
        }
    }
}

TEST_F(Client, TracesAndReportsProgress) {
    TKarteiRemoteSettings settings = S.Settings();
    settings.Tracing = true;
    settings.Compression = 6;
    TKarteiSessionManager& session = S.ClosedClient(settings);
    session.Progress = 2;
    TKarteiRemoteSession& remote = *session.Remote();
    std::vector<TKarteiTraceRecord> trace;
    std::vector<int> sent, received;
    // The handlers are in place before Open so that the connection itself is traced. The trace
    // handler stores the record first and then aborts, and Open must succeed all the same.
    remote.SetEvents({.OnSend = [&](int, int percent) { sent.push_back(percent); },
                      .OnReceive = [&](int, int percent) { received.push_back(percent); },
                      .OnTrace = [&](const auto& record) { trace.push_back(record), Abort(); }});
    remote.Open();
    std::string steps;
    for (const auto& record : trace)
        steps += std::to_string(record.EventType) + record.RemoteRequestName.Str() + " ";
    // One record of type 0 comes first; after it, each request leaves a record of type 3 with its
    // name and one of type 4 without a name.
    EXPECT_EQ(steps, "0 3REQUEST_CONNECTPARAMS 4 3REQUEST_LOGIN 4 3REQUEST_SESSIONPARAMS 4 ");

    remote.Call(Echo, TKarteiBytes(1'000'000));
    // The last two records belong to the Echo call, request before reply. A million zero bytes
    // compress to less than 2000, whereas the reply's size counts the uncompressed body: 27 bytes
    // of frame and header, 4 for the length of the item, then the data.
    EXPECT_LT(+trace.end()[-2].RemoteRequestSize, 2000);
    EXPECT_EQ(+trace.back().RemoteReplySize, 27 + 4 + 1'000'000);
    // Without compression the million bytes really cross the line, so there is an intermediate
    // step to report. With Progress at 2, each direction reports exactly three times: 0, a value
    // from 50 to 59, and 100.
    settings.Compression = 0;
    remote.SetChangeableSettings(settings);
    sent.clear(), received.clear();
    remote.Call(Echo, TKarteiBytes(1'000'000));
    for (const auto& percents : {sent, received})
        EXPECT_THAT(percents,
                    ElementsAre(0, testing::AllOf(testing::Ge(50), testing::Lt(60)), 100));
    // The handlers refer to vectors that end with this function, but the session does not.
    remote.SetEvents({});
}

TEST_F(Client, FailuresOfConnectAndLogin) {
    // A wrong EncryptPassword shows up differently depending on Encrypted. The credentials are
    // enciphered even on a plain connection, so there the login fails; with encryption on, the
    // messages themselves cannot be read and the connection counts as lost. In the last case a
    // usable Host makes up for the malformed Address.
    const struct {
        void (*Change)(TKarteiRemoteSettings&);
        int Error;
    } cases[] = {
        {[](auto& s) { s.Address = ""; }, KARTEI_REMOTECONNECT},
        {[](auto& s) { s.Port = 0; }, KARTEI_REMOTECONNECT},
        {[](auto& s) { s.Password = "falsch"; }, KARTEI_REMOTEINVLOGIN},
        {[](auto& s) { s.EncryptPassword = "falsch"; }, KARTEI_REMOTEINVLOGIN},
        {[](auto& s) { s.EncryptPassword = "falsch", s.Encrypted = true; }, KARTEI_REMOTECOMMLOST},
        {[](auto& s) { s.Address = "1.2.x", s.Host = "localhost"; }, 0},
    };
    // Each case changes a fresh copy of the settings and opens its own session, so no failure
    // affects the next; the message gives the index of the case.
    for (const auto& one : cases) {
        TKarteiRemoteSettings settings = S.Settings();
        one.Change(settings);
        EXPECT_EQ(ErrorOfOpening(Closed(settings)), one.Error) << &one - cases;
    }
    S.Configure([](auto& settings) { settings.DenyLogins = true; });
    EXPECT_EQ(ErrorOfOpening(Closed(S.Settings())), KARTEI_REMOTENOLOGIN);
    S.Configure([](auto& settings) { settings.MaxConnections = 0; });
    EXPECT_EQ(ErrorOfOpening(Closed(S.Settings())), KARTEI_REMOTEMAXCONNECT);
}

TEST_F(Client, AsksForTheLoginThreeTimes) {
    // With no OnLogin handler to ask, Open ends in EAbort.
    EXPECT_THROW(Closed(S.Settings("")).Open(), EAbort);
    const auto answering = [&](std::vector<std::string> passwords) -> TKarteiRemoteSession& {
        TKarteiRemoteSession& remote = Closed(S.Settings(""));
        // The handler owns copies of the passwords and of its position, since it runs after this
        // lambda has returned. It gives one password per question and returns false when they are
        // used up.
        remote.SetEvents({.OnLogin = [=, i = 0u](std::string& user, std::string& password) mutable {
            if (i == passwords.size()) return false;
            user = "Admin";
            password = passwords[i++];
            return true;
        }});
        return remote;
    };
    // The third answer is still accepted. In the next line the right password would be the fourth,
    // so it is not asked for, and after a single wrong answer the handler gives up, which aborts
    // instead of reporting a bad login.
    EXPECT_EQ(ErrorOfOpening(answering({"a", "b", "geheim"})), 0);
    EXPECT_EQ(ErrorOfOpening(answering({"a", "b", "c", "geheim"})), KARTEI_REMOTEINVLOGIN);
    EXPECT_THROW(answering({"a"}).Open(), EAbort);
}

TEST_F(Client, SendsItsSettingsToTheServer) {
    TTestLine line(S);
    TKarteiSessionManager& session = S.Client(line.Settings());
    session.ForceBufferFlush = true;
    session.LockRetries = 200;
    session.LockWait = 60000;
    session.LockProtocol = lpOptimistic;
    session.Progress = 5;
    for (int i = 0; i < 2; ++i) {
        EXPECT_EQ(
            (session.Remote()
                 ->Ask<std::string, std::string, bool, bool, int, int, TKarteiLockProtocol, int>(
                     GetParams)),
            std::tuple("Admin_1", "127.0.0.1", true, false, 200, 60000, lpOptimistic, 5));
    }
    // One request belongs to opening the session and one carries all the changes above together;
    // the second round finds nothing new to send.
    EXPECT_EQ(line.Count(REQUEST_SESSIONPARAMS), 2);
}

TEST_F(Client, ErrorsOfTheServerAreRaisedWithTheirNames) {
    TKarteiRemoteSession& remote = *S.Client().Remote();
    // Returns the caught error by value so that its names can be inspected; a call that
    // unexpectedly succeeds throws EError and fails the test.
    const auto failure = [&](int code) {
        try {
            remote.Call(Fail, code);
        } catch (const EKarteiEngineError& error) {
            return error;
        }
        throw EError("no error");
    };
    S.ClearLog();
    const TKarteiErrorNames n = failure(KARTEI_KEYVIOL).Names;
    EXPECT_EQ(std::tie(n.TableName, n.DatabaseName, n.FieldName, n.IndexName, n.Message, n.Line,
                       n.Column, n.RemoteName, n.UserName, n.ProcedureName, n.EventName),
              std::tuple("Teiln", "WK", "Nr", "Name", "text", 3, 4, "127.0.0.1", "Anna", "P", "E"));
    EXPECT_EQ(EngineErrorOf([&] { remote.Call(TestCode(99)); }), KARTEI_REMOTEINVREQUEST);
    // Neither the key violation nor the unknown request is logged, in contrast to the unknown
    // error that follows.
    EXPECT_THAT(S.Log(), IsEmpty());
    EXPECT_THAT(failure(0).what(), HasSubstr("# 11279 An unknown error ('Größe')"));
    // The client gets the message in UTF-8, the log holds it with one byte per character. The
    // literal is split because the e would otherwise be read as another digit of the escape \xDF.
    EXPECT_THAT(S.Log(), ElementsAre("Engine error [Gr\xF6\xDF"
                                     "e] Additional info [SELECT]"));
    EXPECT_EQ(failure(1).ErrorCode, KARTEI_REMOTEUNKNOWN);

    TRawPeer old(S, MainPort, 40800); // a client version whose errors have no line and column
    ASSERT_EQ(old.Open(), 0);
    EXPECT_EQ(old.Call(REQUEST_CALLBACKRESPONSE), KARTEI_REMOTEINVREQUEST);
    EXPECT_EQ(old.Reply.RemainingSize(), 8u * 4);
}

TEST_F(Client, ContinuesItsTransactionAfterALostConnection) {
    TKarteiRemoteSettings settings = S.Settings();
    settings.Encrypted = true;
    settings.Compression = 3;
    TKarteiRemoteSession& remote = *S.Client(settings).Remote();
    const auto table = remote.Ask<TRemoteTable>(OpenTable, "WK");
    remote.Call(StartTransaction, table.Database);
    remote.Call(Insert, table.Cursor, 1);
    // The session on the server outlives its connection: the next Insert reconnects and still
    // finds its cursor and the open transaction.
    remote.ChaosDisconnect();
    remote.Call(Insert, table.Cursor, 2);
    S.Server().StopMainServer();
    // Waits until connecting fails, so that the client has really met the stopped server before it
    // starts again.
    ASSERT_TRUE(Eventually([&] {
        return EngineErrorOf([&] { remote.CheckForConnection(false); }) == KARTEI_REMOTECONNECT;
    }));
    S.Server().StartMainServer();
    remote.Call(Commit, table.Database);

    // A second session counts the records, which shows that both inserts were committed and not
    // just visible to their own session.
    TKarteiRemoteSession& other = *S.Client().Remote();
    EXPECT_EQ(other.Ask<int>(CountRecords, other.Ask<TRemoteTable>(OpenTable, "WK").Cursor), 2);
}

TEST_F(Client, RepeatsOnlyRequestsThatChangeNothing) {
    TTestLine line(S);
    TKarteiRemoteSession& remote = *S.Client(line.Settings()).Remote();
    const int cursor = remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor;
    const auto insert = [&] { return EngineErrorOf([&] { remote.Call(Insert, cursor, 1); }); };

    // The client cannot tell whether a lost Insert was carried out, so it reports the loss instead
    // of repeating it. The count of 0 that follows, itself repeated after a cut, shows that this
    // one did not arrive.
    line.CutBefore(Insert);
    EXPECT_EQ(insert(), KARTEI_REMOTECOMMLOST);
    line.CutBefore(CountRecords);
    EXPECT_EQ(remote.Ask<int>(CountRecords, cursor), 0);
    // Here the server has done the work and just the reply is lost: the same error, but now the
    // count is 1.
    line.CutAfter(Insert);
    EXPECT_EQ(insert(), KARTEI_REMOTECOMMLOST);
    line.CutAfter(CountRecords);
    EXPECT_EQ(remote.Ask<int>(CountRecords, cursor), 1);
    EXPECT_EQ(line.Count(Insert), 2);

    line.CutAfter(Echo);
    // The third member of the request forbids the repetition that Echo would otherwise get.
    EXPECT_EQ(EngineErrorOf([&] { remote.Call({Echo, {}, true}, ""); }), KARTEI_REMOTECOMMLOST);
    // Two cuts also hit the repetition, and there is no second one. Together with the call above
    // that makes 1 + 2 = 3 Echo requests.
    line.CutAfter(Echo), line.CutAfter(Echo);
    EXPECT_EQ(EngineErrorOf([&] { remote.Call(Echo, ""); }), KARTEI_REMOTECOMMLOST);
    EXPECT_EQ(line.Count(Echo), 3);
    // A reply one byte short is refused when it is unpacked.
    line.ChangeReply(CountRecords, [](TKarteiBytes& body) { body.pop_back(); });
    EXPECT_EQ(EngineErrorOf([&] { remote.Ask<int>(CountRecords, cursor); }), KARTEI_UNCOMPRESS);
}

TEST_F(Client, RepeatsRequestsThatWereNotSentCompletely) {
    TKarteiRemoteSession& remote = *S.Client().Remote();
    const int cursor = remote.Ask<TRemoteTable>(OpenTable, "WK").Cursor;
    // Cuts the connection once, at the first progress report with bytes already sent. The server
    // cannot have carried out a request it has in part, so even an Insert is repeated, and the
    // count of 1 shows that it ran once.
    remote.SetEvents({.OnSend = [&, isCut = false](int bytes, int) mutable {
        if (bytes > 0 && !std::exchange(isCut, true)) remote.ChaosDisconnect();
    }});
    remote.Call(Insert, cursor, 1, TKarteiBytes(200'000));
    EXPECT_EQ(remote.Ask<int>(CountRecords, cursor), 1);
    EXPECT_EQ(S.Log().back(), "Re-connection accepted");
}

TEST_F(Client, AReconnectCanBeDeclined) {
    TKarteiRemoteSession& remote = *S.Client().Remote();
    int asked = 0;
    remote.SetEvents({.OnReconnect = [&](bool& proceed, bool& stopAsking) {
        // The first question is declined, the second accepted, later ones declined; from the
        // second on, the handler also requests no further questions.
        proceed = ++asked == 2;
        stopAsking = asked > 1;
    }});
    const auto works = [&] {
        remote.ChaosDisconnect();
        try {
            return remote.Call(Echo, ""), true;
        } catch (const EAbort&) {
            return false;
        }
    };
    // The braces evaluate the calls from left to right. The third call still asks, although the
    // accepted second answer had set stopAsking; its refusal then holds for the fourth without a
    // question, so asked stays at 3.
    EXPECT_THAT((std::vector{works(), works(), works(), works()}), ElementsAre(0, 1, 0, 0));
    EXPECT_EQ(asked, 3);
    // Opening explicitly lifts the remembered refusal, and the next loss asks again.
    remote.Open();
    EXPECT_FALSE(works());
    EXPECT_EQ(asked, 4);
}

TEST_F(Client, WaitsForASilentServerAsLongAsItIsTold) {
    TKarteiRemoteSession& remote = *S.Client().Remote();
    TKarteiRemoteSettings settings = remote.Settings();
    settings.TimeOut = 1;
    // An open session takes over the new TimeOut but keeps its port.
    settings.Port = 1;
    remote.SetChangeableSettings(settings);
    EXPECT_EQ(remote.Settings().Port, S.Port());
    // Returning true means to go on waiting. The handler also opens the gate at which the server
    // holds the request, so the call finishes after a timeout.
    remote.SetEvents({.OnTimeout = [] { return Gate.Signal(), true; }});
    remote.Call(WaitAtGate);
    ASSERT_TRUE(AtGate.WaitFor(60000));
    // Takes away a signal that a further timeout may have left, which would let the next request
    // straight through.
    Gate.WaitFor(0);

    remote.SetEvents({});
    EXPECT_EQ(EngineErrorOf([&] { remote.Call(WaitAtGate); }), KARTEI_REMOTECOMMLOST);
    EXPECT_FALSE(remote.Connected());
    // The server is still holding the abandoned request; it is released so that nothing stays
    // blocked after the test.
    ASSERT_TRUE(AtGate.WaitFor(60000));
    Gate.Signal();
}

TEST_F(Client, ThePingReconnectsWithoutAsking) {
    TKarteiRemoteSettings settings = S.Settings();
    settings.Tracing = settings.Ping = true;
    TKarteiRemoteSession& remote = *S.Client(settings).Remote();
    // This handler would decline, so a successful reconnect shows that the ping does not depend on
    // it.
    remote.SetEvents({.OnReconnect = [](bool& proceed, bool&) { proceed = false; },
                      .OnSend = [](int, int) { ADD_FAILURE() << "progress of a ping"; },
                      .OnTrace =
                          [this](const TKarteiTraceRecord& record) {
                              FPings += record.RemoteRequestID == REQUEST_PING;
                              FReconnects += record.EventType == teReconnect;
                          }});
    settings.PingInterval = 1;
    remote.SetChangeableSettings(settings);
    ASSERT_TRUE(Eventually([&] { return FPings > 0; }));
    remote.ChaosDisconnect();
    // Taken after the cut, so the wait below needs a ping from the new connection as well as
    // exactly one reconnect.
    const int before = FPings;
    ASSERT_TRUE(Eventually([&] { return FReconnects == 1 && FPings > before; }));
    // Echo reports progress, which the OnSend handler would count as a failure.
    remote.SetEvents({});
    EXPECT_EQ(remote.Ask<std::string>(Echo, "da"), "da");
}

TEST_F(Client, CallbacksAreAnsweredByTheirHandlers) {
    TKarteiSessionManager& session = S.Client();
    TKarteiRemoteSession& remote = *session.Remote();
    std::string seen;
    const auto note = [&](const std::string& text, int number) {
        seen = text + std::to_string(number);
    };
    const TKarteiCallbacks all = {
        .OnProgress = [&](int percent) { note("", percent); },
        .OnAbortProgress = [&](int percent, bool& abort) { note("", percent), abort = true; },
        .OnSteppedProgress = note,
        .OnLog = [&](const std::string& line) { note(line, 0); },
        .OnDataLost = [&](TDataLossCause cause, const std::string& context, bool& proceed,
                          bool& stop) { note(context, cause), proceed = false, stop = true; }};
    // An answer is two flags. For cbDataLost they are proceed and stop: the handler gives 01, a
    // missing handler 10, meaning carry on, and a vanished client 00, meaning do not proceed. For
    // cbAbortProgress the first flag is abort, so a missing handler lets the work go on and a
    // vanished client ends it.
    const struct {
        TKarteiCallbackType Type;
        const char *Seen, *Answered, *WithoutHandler, *WithoutAnswer;
    } cases[] = {{cbPassword, "nested0", "10", "00", "00"},
                 {cbProgress, "20", "00", "00", "00"},
                 {cbAbortProgress, "30", "10", "00", "10"},
                 {cbSteppedProgress, "step40", "00", "00", "00"},
                 {cbLog, "line0", "00", "00", "00"},
                 {cbDataLost, "Nr3", "01", "10", "00"},
                 {cbProcedureProgress, "status70", "10", "00", "10"}};
    for (const auto& one : cases) {
        SCOPED_TRACE(one.Type);
        // Sends a request of its own while the server is waiting for the answer to the callback;
        // the outer call must still get its own reply.
        session.OnPassword = [&] { return note(remote.Ask<std::string>(Echo, "nested"), 0), true; };
        session.OnProcedureProgress = [&](const std::string& status, int percent, bool& abort) {
            note(status, percent), abort = true;
        };
        remote.ChaosDisconnect(); // after reconnecting, the callbacks still work
        EXPECT_EQ((remote.Call({CallBack, all}, one.Type).Get<std::string, std::string>()),
                  std::tuple("before", one.Answered));
        EXPECT_EQ(seen, one.Seen);
        // Both kinds of handler are gone now: those of the session here, and those of the request
        // because the next call passes none.
        session.OnPassword = nullptr, session.OnProcedureProgress = nullptr;
        remote.Call(CallBack, one.Type);
        EXPECT_EQ(LastAnswer(), one.WithoutHandler);

        // A bare peer receives the callback in place of its reply and closes the socket without
        // answering.
        TRawPeer gone(S);
        ASSERT_EQ(gone.Open(), 0);
        EXPECT_EQ(gone.Call(CallBack, one.Type), KARTEI_REMOTECALLBACK);
        gone.Socket.Close();
        std::string answer;
        // The server notices the closed socket some time later, so its answer has to be polled
        // for.
        ASSERT_TRUE(Eventually([&] { return !(answer = LastAnswer()).empty(); }));
        EXPECT_EQ(answer, one.WithoutAnswer);
    }
}

TEST_F(Client, HandlersCannotMixUpReplies) {
    TKarteiRemoteSession& remote = *S.Client().Remote();
    const TKarteiCallbacks failing = {.OnProgress = [&](int) { remote.Call(Echo, "unasked"); },
                                      .OnAbortProgress = [](int, bool&) { throw EError("nein"); }};
    // Unlike the password handler, a progress handler may not send requests; the error of the
    // inner call comes out of the outer one.
    EXPECT_EQ(EngineErrorOf([&] {
                  remote.Call({CallBack, failing}, cbProgress);
              }),
              KARTEI_REMOTEINVREQUEST);
    EXPECT_THROW(remote.Call({CallBack, failing}, cbAbortProgress), EError);
    // After both failures the next reply still belongs to its own request.
    EXPECT_EQ(remote.Ask<std::string>(Echo, "da"), "da");
    EXPECT_EQ(LastAnswer(), "10"); // the answer that stopped the work
}
