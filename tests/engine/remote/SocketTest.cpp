/*
 * Checks how sockets connect, fail and close, using a real listener on this computer. The listener
 * asks the fixture for a thread object when it has no idle one to reuse, and that thread greets
 * its client with one byte. A client that receives the byte therefore knows that its connection is
 * being served, not merely accepted. The fixture counts the objects made, which reveals how many
 * threads were reused.
 */
#include "support/engine/TestServer.h"

#include <gmock/gmock.h>

using namespace kartei;
using testing::HasSubstr;

namespace {

// Sends a greeting, and waits for the end of the connection.
class TGreeter final : public TKarteiServerClientThread {
    void ServeConnection(const std::shared_ptr<TKarteiSocketWrapper>& socket) override {
        char byte = 'x';
        socket->SendBuffer(&byte, 1);
        socket->ReceiveBuffer(&byte, 1);
    }
};

class Sockets : public testing::Test {
protected:
    Sockets() {
        // The comma operator counts first and then returns the new thread object.
        FListener.OnGetThread = [this] { return ++FMade, std::make_unique<TGreeter>(); };
    }
    bool IsGreeted(TKarteiSocketWrapper& socket) {
        socket.Open({.Host = "localhost", .Port = FListener.Port()});
        char byte = 0;
        return socket.ReceiveBuffer(&byte, 1) == 1;
    }

    // Declared before the listener and so destroyed after it, which keeps the counter valid for as
    // long as the listener can call the lambda.
    std::atomic<int> FMade = 0;
    TKarteiServerSocket FListener;
};

// Returns an empty text if the call succeeds. Exceptions of other types pass through and fail the
// test.
std::string ErrorOf(const std::function<void()>& call) {
    try {
        call();
        return "";
    } catch (const EKarteiSocketException& error) {
        return error.what();
    }
}

} // namespace

TEST_F(Sockets, FailedConnectionsReportTheirCause) {
    FListener.Open({.Address = "127.0.0.1"});
    const int port = FListener.Port();
    TKarteiSocketWrapper socket;
    const auto open = [&](const TKarteiEndpoint& to) { return ErrorOf([&] { socket.Open(to); }); };
    EXPECT_EQ(open({.Port = port}), "No socket address specified");
    // None of these connections may reach the listener on this computer.
    EXPECT_THAT(open({.Host = "no such..host", .Port = port}),
                HasSubstr("(11001), on API 'connect'"));
    EXPECT_THAT(open({.Address = "1.2.x", .Port = port}), HasSubstr("(10049)"));
    // This number has the same low 16 bits as the real port, so cutting it to 16 bits would
    // connect by mistake.
    EXPECT_THAT(open({.Address = "127.0.0.1", .Port = port + 65536}), HasSubstr("(10022)"));
    // The port is right here, yet the unknown service name must not fall back to it.
    EXPECT_THAT(open({"", "127.0.0.1", "no-such-service", port}), HasSubstr("(10061)"));
    EXPECT_THAT(ErrorOf([&] { socket.Listen({.Address = "127.0.0.1", .Port = port}); }),
                HasSubstr("(10048), on API 'bind'"));
    EXPECT_FALSE(socket.Connected());
    // The service text holds the real port and the port field holds 1, so success shows that the
    // service takes precedence. It also shows that the failed attempts left the socket usable.
    EXPECT_EQ(open({"", "127.0.0.1", std::to_string(port), 1}), "");
    EXPECT_EQ(open({.Address = "127.0.0.1", .Port = port}), "Socket already open");
}

// The first 12 clients are connected together and need 12 threads, of which 10 are kept. The next
// 12 take those 10 and need 2 new ones, which makes 14.
TEST_F(Sockets, ThreadsAreKeptUpToTheCacheSize) {
    FListener.Open({.Address = "127.0.0.1"});
    TKarteiSocketWrapper clients[12];
    for (auto& client : clients) ASSERT_TRUE(IsGreeted(client));
    for (auto& client : clients) client.Close();
    // The server notices the closed clients with a delay, so the idle threads can be counted only
    // after the busy ones are gone.
    ASSERT_TRUE(Eventually([&] { return FListener.NumThreads() == 0; }));
    EXPECT_EQ(FListener.NumIdleThreads(), 10);

    for (auto& client : clients) ASSERT_TRUE(IsGreeted(client));
    EXPECT_EQ(FMade, 14);
    FListener.Close();
    EXPECT_EQ(FListener.NumThreads() + FListener.NumIdleThreads(), 0);
    char byte;
    for (auto& client : clients) EXPECT_EQ(client.ReceiveBuffer(&byte, 1), 0);
}

TEST_F(Sockets, ConnectionsBeyondTheLimitAreClosed) {
    FListener.MaxNumThreads = 1;
    FListener.Open({.Address = "127.0.0.1"});
    TKarteiSocketWrapper first, second, third;
    EXPECT_TRUE(IsGreeted(first));
    EXPECT_FALSE(IsGreeted(second));
    first.Close();
    // Without this wait the third client could arrive while the first one still takes up the
    // single place.
    ASSERT_TRUE(Eventually([&] { return FListener.NumThreads() == 0; }));
    EXPECT_TRUE(IsGreeted(third));
}
