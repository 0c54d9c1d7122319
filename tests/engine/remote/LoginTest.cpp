// The server's rules for connecting, logging in and reconnecting. TRawPeer sends any message, even
// one that a real client wouldn't.

#include "TestRequests.h"

#include <deque>
#include <set>
#include <thread>

using namespace kartei;
using testing::Contains;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class Logins : public testing::Test {
protected:
    // The server notices the end of a connection in its own threads, so the number has to be
    // awaited.
    bool Connected(int count) {
        return Eventually([&] { return S.Server().GetConnectedServerSessionCount() == count; });
    }
    // Expects the refusal, and then the end of the connection.
    void ExpectRefusal(TRawPeer& peer, int result, int expected, const std::string& text) {
        EXPECT_EQ(result, expected) << text;
        EXPECT_EQ(peer.Receive(), TRawPeer::Closed) << text;
        EXPECT_THAT(S.Log(), Contains(text));
        // Without this, a second refusal with the same text would be confirmed by the entry of the
        // first.
        S.ClearLog();
    }

    TTestServer S;
};

} // namespace

TEST_F(Logins, AConnectionIsRefusedForTheFirstReasonThatApplies) {
    TTestServer server([](TKarteiEngineManager& engine) { engine.ServerEncryptedOnly = true; });
    // Most rows break several rules at once, and Reason is the one checked first. The first row
    // has a wrong version, no encryption, no seat and a blocked address, and is refused for its
    // version. The order is thus version, encryption, seats, address. A reconnect doesn't fail for
    // the version: the first row then fails for the missing encryption (11277), and the second
    // passes all checks until no session is found (11280).
    const struct {
        int Version, Encrypted, Seats, Blocked, Connect, Reconnect;
        const char* Reason;
    } cases[] = {
        {39999, 0, 0, 1, 11286, 11277, "incorrect client version"},
        {50000, 1, 1, 0, 11286, 11280, "incorrect client version"},
        {45100, 0, 0, 1, 11277, 11277, "encrypted connection required"},
        {45100, 1, 0, 1, 11282, 11282, "max connections reached"},
        {45100, 1, 1, 1, 11283, 11283, "address is blocked"},
    };
    for (const auto& one : cases) {
        SCOPED_TRACE(one.Reason);
        server.Configure([&](TKarteiServerSettings& settings) {
            settings.MaxConnections = one.Seats;
            // Assigns the pattern as often as Blocked says, so 0 leaves an empty list and 1 blocks
            // the address from which the test connects.
            settings.BlockedAddresses.assign(one.Blocked, "127.*");
        });
        TRawPeer peer(server, MainPort, one.Version), again(server, MainPort, one.Version);
        peer.Identity.Encrypted = one.Encrypted;
        EXPECT_EQ(peer.Connect(), one.Connect);
        EXPECT_EQ(peer.Receive(), TRawPeer::Closed);
        EXPECT_EQ(server.Log().back(), std::string("Connection rejected, ") + one.Reason);
        EXPECT_EQ(again.Reconnect(peer), one.Reconnect);
        EXPECT_EQ(again.Receive(), TRawPeer::Closed);
        // In the first two rows a reconnect has another reason than a connect, so the text of the
        // row doesn't apply to it.
        if (one.Reconnect == one.Connect)
            EXPECT_EQ(server.Log().back(), std::string("Re-connection rejected, ") + one.Reason);
    }
    EXPECT_EQ(server.Server().GetServerSessionCount(), 0);
}

TEST_F(Logins, TheReplyToAConnectGoesByTheClientsVersion) {
    // Two pairs around the versions at which the reply grew. Get takes the values in their order,
    // so each check below depends on the ones before it.
    for (const TKarteiVersion version : {42200, 42300, 43700, 43800}) {
        TRawPeer peer(S, MainPort, version);
        ASSERT_EQ(peer.Connect(), 0);
        EXPECT_EQ((peer.Reply.Get<int, TKarteiVersion>()), std::tuple(peer.SessionID, 45100));
        if (version >= 42300) EXPECT_EQ(peer.Reply.Get<int>(), 1);
        EXPECT_EQ(peer.Reply.Get<std::string>(), "ZIDIRAVIVUVU");
        if (version >= 43800) EXPECT_EQ(peer.Reply.Get<std::string>().size(), 38u);
        // An older client must not receive the fields of newer versions.
        EXPECT_EQ(peer.Reply.RemainingSize(), 0u);
    }
}

TEST_F(Logins, ARefusedLoginKeepsTheConnectionOpen) {
    S.AddUser("Eva", 0, 0);
    S.Configure([](auto& settings) { settings.DenyLogins = true; });
    TRawPeer peer(S);
    // A login before the connect is refused, but the same connection can still be used properly
    // afterwards.
    EXPECT_EQ(peer.Login(), KARTEI_REMOTEINVREQUEST);
    ASSERT_EQ(peer.Connect(), 0);
    S.ClearLog();
    // The password is wrong as well, but denied logins are checked first. Once they are allowed
    // again, the same attempt fails for the password.
    EXPECT_EQ(peer.Login("Eva", "falsch"), KARTEI_REMOTENOLOGIN);
    S.Configure([](auto& settings) { settings.DenyLogins = false; });
    EXPECT_EQ(peer.Login("Eva", "falsch"), KARTEI_REMOTEINVLOGIN);
    // The password is right now, but Eva was added with a limit of 0 connections.
    EXPECT_EQ(peer.Login("Eva"), KARTEI_REMOTEMAXCONNECT);
    EXPECT_EQ(peer.Call(Echo, ""), KARTEI_REMOTEINVREQUEST);
    const std::string longest(255, 'x');
    S.Configuration().AddUser(longest, {longest});
    // Four refused logins haven't spoiled the connection. The name and the password have 255
    // characters each.
    EXPECT_EQ(peer.Login(longest, longest), 0);
    EXPECT_EQ(peer.Call(Echo, ""), 0);
    EXPECT_THAT(S.Log(), ElementsAre("Login denied", "Invalid login",
                                     "Connection rejected, max user connections reached", "Login"));
    // The name is recorded even though the login failed.
    EXPECT_EQ(S.LogRecords()[1].ClientUser, "Eva");
}

TEST_F(Logins, TheAdministrationPortWantsCipherAndAdministratorButNoSeat) {
    S.AddUser("Eva", AdminRights);
    // Both settings would keep everybody out of the main port, yet the administrator gets in
    // below.
    S.Configure([](auto& settings) { settings.DenyLogins = true, settings.MaxConnections = 0; });
    TRawPeer plain(S, AdminPort), peer(S, AdminPort), again(S, AdminPort);
    plain.Identity.Encrypted = false;
    ExpectRefusal(plain, plain.Connect(), 11277,
                  "Admin connection rejected, encrypted connection required");
    // Eva has all rights in the database but isn't an administrator. The connection stays open, so
    // the next line can log in as one.
    EXPECT_EQ(peer.Open("Eva"), KARTEI_REMOTENOTADMIN);
    EXPECT_EQ(peer.Login(), 0);
    // Requests for data aren't served on this port, even after a login.
    EXPECT_EQ(peer.Call(GetParams), KARTEI_REMOTEINVREQUEST);
    // The session isn't counted among those of the main port and can't be removed like one of
    // them.
    EXPECT_EQ(S.Server().GetServerSessionCount(), 0);
    EXPECT_FALSE(S.Server().RemoveServerSession(peer.SessionID));
    EXPECT_EQ(again.Reconnect(peer), 0);
    // A logout has no reply; the client just sees the connection end.
    EXPECT_EQ(again.Call(REQUEST_LOGOUT), TRawPeer::Closed);
    // The list starts after the refusal of the plain client, since ExpectRefusal clears the log.
    // The first closing is that of the old connection, which ends before the reconnect is
    // accepted.
    EXPECT_THAT(S.Log(),
                ElementsAre("Admin connection accepted", "Invalid admin login", "Admin login",
                            "Admin connection closed", "Admin re-connection accepted",
                            "Admin connection closed", "Admin logout"));
}

TEST_F(Logins, OneConnectionHasOneSession) {
    TRawPeer peer(S);
    peer.Send(REQUEST_PING);
    ASSERT_EQ(peer.Connect(), 0);
    // The second attempt is refused without ending the connection, and it leaves no second session
    // behind.
    EXPECT_EQ(peer.Connect(), KARTEI_REMOTEINVREQUEST);
    EXPECT_EQ(peer.Reconnect(peer), KARTEI_REMOTEINVREQUEST);
    EXPECT_EQ(S.Server().GetServerSessionCount(), 1);
    peer.Socket.Close();
    // Nobody has logged in, so the session ends with its connection. After a login it would be
    // kept for a reconnect.
    EXPECT_TRUE(Eventually([&] { return S.Server().GetServerSessionCount() == 0; }));
}

TEST_F(Logins, ASessionIsGivenOnlyToItsClient) {
    using TChange = void (*)(TRawPeer&);
    // Change alters what the first client knows about itself after its session was opened, and the
    // second client then reconnects with that. Clients of 45100 are recognized by the session's
    // number and unique ID. Those of 43700 have no such ID and are recognized by process,
    // regardless of case, and thread.
    const struct {
        TKarteiVersion First, Second;
        TChange Change;
        bool IsGiven;
    } cases[] = {
        {45100, 45100,
         [](TRawPeer& p) {
             // The whole identity is different, but the ID still matches, and that is what counts
             // for this version.
             p.Identity = {false, "other", 1};
         },
         true},
        {45100, 45100, [](TRawPeer& p) { p.UniqueID[1] ^= 1; }, false},
        {45100, 45100, [](TRawPeer& p) { p.UniqueID = ""; }, false},
        {45100, 45100, [](TRawPeer& p) { p.SessionID = 0; }, false},
        {45100, 43700, [](TRawPeer&) {}, false},
        {43700, 43700, [](TRawPeer& p) { p.Identity.Process = "pc1234"; }, true},
        {43700, 43700, [](TRawPeer& p) { p.Identity.Process = ""; }, false},
        {43700, 43700, [](TRawPeer& p) { p.Identity.Process = "PC1235"; }, false},
        {43700, 43700, [](TRawPeer& p) { ++p.Identity.Thread; }, false},
    };
    for (const auto& one : cases) {
        // The loop variable is a reference into the array, so the difference is the index of the
        // row.
        SCOPED_TRACE(&one - cases);
        TRawPeer first(S, MainPort, one.First), second(S, MainPort, one.Second);
        ASSERT_EQ(first.Open(), 0);
        one.Change(first);
        if (one.IsGiven)
            EXPECT_EQ(second.Reconnect(first), 0);
        else
            ExpectRefusal(second, second.Reconnect(first), KARTEI_REMOTECONNECT,
                          "Re-connection rejected, session not found");
        // When the session moves, the old connection is closed. After a refusal its owner must be
        // able to continue undisturbed.
        EXPECT_EQ(first.Call(Echo, ""), one.IsGiven ? TRawPeer::Closed : 0);
    }
    TRawPeer user(S), viaAdminPort(S, AdminPort);
    // The administration port refuses plain connections, so without encryption the reconnect would
    // fail for that reason and not because the session belongs to the other port.
    user.Identity.Encrypted = true;
    ASSERT_EQ(user.Open(), 0);
    EXPECT_EQ(viaAdminPort.Reconnect(user), KARTEI_REMOTECONNECT);
}

TEST_F(Logins, AReconnectTakesOverTheOnlySeat) {
    S.AddUser("Eva", AdminRights, 1);
    // The server and Eva are both limited to one connection, so the reconnect can succeed only if
    // it takes the place of the old one.
    S.Configure([](auto& settings) { settings.MaxConnections = 1; });
    TRawPeer old(S), back(S);
    ASSERT_EQ(old.Open("Eva"), 0);
    // The old client never answers the callback.
    EXPECT_EQ(old.Call(CallBack, cbPassword), KARTEI_REMOTECALLBACK);
    // The session is still waiting for the answer to the callback. The reconnect must end that
    // wait.
    EXPECT_EQ(back.Reconnect(old), 0);
    EXPECT_EQ(old.Receive(), TRawPeer::Closed);
    old.Socket.Close();
    // Waits until the thread of the old connection has finished. Its cleanup must not take the
    // session or the seat from the new connection, which the next lines check.
    ASSERT_TRUE(Eventually([&] { return S.Server().Listener(MainPort).NumThreads() == 1; }));
    EXPECT_EQ(back.Call(Echo, ""), 0);
    EXPECT_TRUE(Connected(1));
}

TEST_F(Logins, AReconnectFailsWhileTheSessionIsBusy) {
    TRawPeer old(S), early(S), late(S);
    ASSERT_EQ(old.Open(), 0);
    old.Send(WaitAtGate);
    // Without waiting for the request to arrive, the reconnect could come first and find the
    // session idle.
    ASSERT_TRUE(AtGate.WaitFor(60000));
    EXPECT_EQ(early.Reconnect(old), KARTEI_SESSIONLOCK);
    Gate.Signal();
    EXPECT_EQ(late.Reconnect(old), 0);
}

TEST_F(Logins, ARefusedReconnectFreesNoSeat) {
    S.AddUser("Eva", 0, 1);
    TRawPeer first(S), second(S), refused(S), third(S), back(S);
    ASSERT_EQ(first.Open("Eva"), 0);
    EXPECT_EQ(first.Login("EVA"), 0); // the second login doesn't take another seat
    EXPECT_EQ(second.Open("Eva"), KARTEI_REMOTEMAXCONNECT);
    // Closing frees the seat but keeps the session. The one connection still counted is that of
    // second, which isn't logged in yet.
    first.Socket.Close();
    ASSERT_TRUE(Connected(1));
    EXPECT_EQ(second.Login("Eva"), 0);
    // Eva's seat now belongs to second, so her first session can't be resumed. If this refusal
    // gave back a seat it never had, third would get in below.
    ExpectRefusal(refused, refused.Reconnect(first), KARTEI_REMOTEMAXCONNECT,
                  "Re-connection rejected, max user connections reached");
    ASSERT_TRUE(Connected(1));
    EXPECT_EQ(third.Open("Eva"), KARTEI_REMOTEMAXCONNECT);
    // Logging in as another user on the same connection gives Eva's seat back, and the same
    // reconnect then succeeds.
    EXPECT_EQ(second.Login("Admin"), 0);
    EXPECT_EQ(back.Reconnect(first), 0);
}

TEST_F(Logins, NoMoreThanTheLimitGetInAtOnce) {
    S.Configure([](auto& settings) { settings.MaxConnections = 5; });
    // A deque leaves its elements where they are when it grows.
    std::deque<TRawPeer> peers;
    // A connection takes no seat until its login, so all 20 are accepted with a limit of 5.
    for (int i = 0; i < 20; ++i) ASSERT_EQ(peers.emplace_back(S).Connect(), 0);
    // All logins are sent before the first reply is read, so the server handles them at the same
    // time. Checking and taking a seat must be one step, or more than five could get in.
    for (TRawPeer& peer : peers)
        peer.Send(REQUEST_LOGIN,
                  SizedBlock(peer.Codec.EncodeCredentials({"Admin", TTestServer::Password})));
    std::multiset<int> results;
    for (TRawPeer& peer : peers) results.insert(peer.Receive());
    EXPECT_EQ(results.count(0), 5u);
    EXPECT_EQ(results.count(KARTEI_REMOTEMAXCONNECT), 15u);
    // With all seats taken, the refusal comes at the connect already.
    EXPECT_EQ(TRawPeer(S).Connect(), KARTEI_REMOTEMAXCONNECT);
}

TEST_F(Logins, ConnectionsWithoutALoginKeepNoUserOut) {
    S.Configure([](auto& settings) { settings.MaxConnections = 1; });
    std::deque<TRawPeer> strangers;
    for (int i = 0; i < 100; ++i) ASSERT_EQ(strangers.emplace_back(S).Connect(), 0);
    // The oldest connection without a login had to make room for newer ones.
    EXPECT_EQ(strangers.front().Receive(), TRawPeer::Closed);
    TRawPeer user(S);
    EXPECT_EQ(user.Open(), 0);
    // This must not end the waiting connections yet, because their time isn't over. The next line
    // shows that the last one still gets an answer.
    S.Server().CleanUpConnections();
    EXPECT_EQ(strangers.back().Login("Admin", "falsch"), KARTEI_REMOTEINVLOGIN);

    // Now each connection without a login is overdue. The user, who has logged in, must not be
    // affected.
    S.Server().Strangers(MainPort).Time = std::chrono::seconds(0);
    S.Server().CleanUpConnections();
    EXPECT_EQ(strangers.back().Receive(), TRawPeer::Closed);
    EXPECT_EQ(user.Call(Echo, ""), 0);
}

TEST_F(Logins, BadMessagesEndOnlyTheirOwnConnection) {
    TRawPeer user(S);
    ASSERT_EQ(user.Open(), 0);
    // Built before compression is turned on for this client further down. The offsets below count
    // from the start of this message.
    const TKarteiBytes good =
        user.Message(REQUEST_CONNECTPARAMS, user.ClientVersion, user.Identity);
    // Returns a copy with one value overwritten, so the damage of one case doesn't carry over to
    // the next.
    const auto with = [&](std::size_t offset, auto value) {
        TKarteiBytes bytes = good;
        StoreValue(&bytes[offset], value);
        return bytes;
    };
    // Each message goes over a new connection, which ends when the function returns.
    const auto send = [&](const TKarteiBytes& bytes) {
        TRawPeer stranger(S);
        stranger.SendBytes(bytes);
        return stranger.Receive();
    };
    S.ClearLog();
    EXPECT_EQ(send(with(0, 0)), TRawPeer::Closed);
    // The message's size is at offset 16. The four bytes at offset 23 are the size of the body, so
    // 26 bytes are too few to hold it, and 65537 is one more than 64 KiB.
    for (const int size : {0, 26, -1, 65537, INT32_MAX, INT32_MIN})
        EXPECT_EQ(send(with(16, size)), TRawPeer::Closed) << size;
    // Sends each possible beginning of the message and then breaks off.
    for (std::size_t size = 0; size < good.size(); ++size)
        TRawPeer(S).SendBytes(std::span(good).first(size));
    // The server accepts connections in their order. When it closes this one, it has accepted all
    // earlier ones.
    EXPECT_EQ(send(with(0, 0)), TRawPeer::Closed);
    // The one thread left is that of the user, so the broken connections have left none behind.
    ASSERT_TRUE(Eventually([&] { return S.Server().Listener(MainPort).NumThreads() == 1; }));
    EXPECT_THAT(S.Log(), IsEmpty());

    for (const int bodySize : {-1, 1000, INT32_MAX})
        EXPECT_EQ(send(with(23, bodySize)), TRawPeer::Closed) << bodySize;
    EXPECT_EQ(send(with(20, std::uint8_t{6})), TRawPeer::Closed); // the message isn't compressed
    // The frame of the message is intact here and just its content is wrong, so the client gets an
    // error code.
    for (const int itemSize : {-1, 7, 9, INT32_MAX})
        EXPECT_EQ(send(with(27, itemSize)), KARTEI_UNCOMPRESS) << itemSize;
    // Applies to the messages this client builds from here on. Zeros shrink so much that the size
    // on the wire is within the limit.
    user.Codec.Compression = 9;
    // The message is too large only after unpacking.
    const TKarteiBytes small = user.Message(Echo, TKarteiBytes(65536));
    EXPECT_EQ(send(small), TRawPeer::Closed);

    // The same bytes are accepted from a client that has logged in, so the limit holds for
    // strangers only.
    user.SendBytes(small);
    EXPECT_EQ(user.Receive(), 0);
    EXPECT_EQ(S.Server().GetServerSessionCount(), 1);
    EXPECT_EQ(TRawPeer(S).Open(), 0);
}

TEST_F(Logins, MemoryIsAllocatedOnlyForReceivedBytes) {
    const auto mappedPages = [] {
        long pages = 0;
        // The first number in this file is the size of the process's address space in pages.
        std::ifstream("/proc/self/statm") >> pages;
        return pages;
    };
    TRawPeer user(S);
    ASSERT_EQ(user.Open(), 0);
    const long before = mappedPages();
    // This is more than the socket's buffers can hold.
    TKarteiBytes bytes = user.Message(Echo, TKarteiBytes(16 << 20));
    // Announces 2,000,000,000 bytes while about 16 MiB are sent.
    StoreValue(&bytes[16], 2'000'000'000);
    user.SendBytes(bytes);
    // The server must still be waiting for the rest. Had it refused the message, the measurement
    // below would prove nothing.
    EXPECT_TRUE(user.Socket.Connected());
    // The bound is 500 MiB, or 128,000 pages of 4096 bytes. Allocating the announced size at once
    // would take about 488,000.
    EXPECT_LT(mappedPages() - before, (500 << 20) / 4096);
}

TEST_F(Logins, AMessageMayComeByteByByte) {
    TRawPeer peer(S);
    for (const std::uint8_t byte :
         peer.Message(REQUEST_CONNECTPARAMS, peer.ClientVersion, peer.Identity)) {
        peer.SendBytes({&byte, 1});
        // The pause makes it likely that the server has to read the message in many small pieces.
        std::this_thread::sleep_for(std::chrono::microseconds(200));
    }
    EXPECT_EQ(peer.Receive(), 0);
}

TEST_F(Logins, SilenceEndsAConnectionButNotAUsersLongRequest) {
    TRawPeer user(S);
    ASSERT_EQ(user.Open(), 0);
    const TKarteiBytes request = user.Message(Echo, "Altdorf");
    S.Configure([](auto& settings) { settings.Timeout = 1; });
    TKarteiBytes start = user.Message(REQUEST_PING); // makes the server's next wait a short one
    // The beginning of the request goes out together with the ping, so the server is in the middle
    // of a message when the silence starts.
    start.insert(start.end(), request.begin(), request.begin() + 30);
    user.SendBytes(start);
    // One stranger sends nothing and the other part of a message, and both are cut off. Waiting
    // for that also makes the user's pause longer than the timeout.
    for (const int sent : {0, 30}) {
        TRawPeer stranger(S);
        stranger.SendBytes(std::span(request).first(sent));
        EXPECT_EQ(stranger.Receive(), TRawPeer::Closed);
    }
    user.SendBytes(std::span(request).subspan(30));
    EXPECT_EQ(user.Receive(), 0);
    // While a client holds locks, a timeout doesn't end its connection.
    ASSERT_EQ(user.Call(OpenTable, "WK"), 0);
    const int database = user.Reply.Get<TRemoteTable>().Database;
    ASSERT_EQ(user.Call(StartTransaction, database), 0);
    // Well over the timeout of one second. The commit must still find the transaction, and after
    // it nothing protects the connection any more.
    std::this_thread::sleep_for(std::chrono::milliseconds(2500));
    EXPECT_EQ(user.Call(Commit, database), 0);
    EXPECT_EQ(user.Receive(), TRawPeer::Closed);
}

TEST_F(Logins, AServerWithItsOwnSignatureAlsoAcceptsTheDefaultOne) {
    TTestServer server([](TKarteiEngineManager& engine) { engine.Signature = "eigene"; });
    // Created while the client engine still has the default signature, so it sends that one.
    TRawPeer peer(server);
    server.ClientEngine.Signature = "eigene"; // needed to read the reply
    EXPECT_EQ(peer.Connect(), 0);
    EXPECT_EQ(TRawPeer(server).Connect(), 0);
    // With a signature that is neither the server's own nor the default, the connection ends
    // without a reply.
    server.ClientEngine.Signature = "fremde";
    EXPECT_EQ(TRawPeer(server).Connect(), TRawPeer::Closed);
}
