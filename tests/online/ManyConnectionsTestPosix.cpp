#include "online/network/PunchListener.h"
#include "support/chips/Devices.h"
#include "support/online/Peer.h"

#include <arpa/inet.h>
#include <fcntl.h>
#include <signal.h>
#include <sys/resource.h>
#include <sys/socket.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <set>

static bool HasNoFileFree = false;

// Replaces the system's function that Qt calls.
extern "C" int accept4(int listener, sockaddr* address, socklen_t* length, int flags) {
    if (!HasNoFileFree) return int(syscall(SYS_accept4, listener, address, length, flags));
    errno = EMFILE;
    return -1;
}

namespace {

// Sets the process's limit of open files.
class TFileLimit {
public:
    explicit TFileLimit(rlim_t count) {
        getrlimit(RLIMIT_NOFILE, &old_);
        const rlimit limit{count, old_.rlim_max};
        setrlimit(RLIMIT_NOFILE, &limit);
    }
    ~TFileLimit() { setrlimit(RLIMIT_NOFILE, &old_); }

private:
    rlimit old_{};
};

bool ConnectTo(int port, int client) {
    sockaddr_in address{};
    address.sin_family = AF_INET;
    address.sin_port = htons(static_cast<uint16_t>(port));
    address.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    return connect(client, reinterpret_cast<sockaddr*>(&address), sizeof address) == 0;
}

// Another process that connects repeatedly without sending data.
class TStrangers {
public:
    TStrangers(int port, int count) : process_(fork()) {
        if (process_ != 0) return;
        rlimit limit{};
        getrlimit(RLIMIT_NOFILE, &limit);
        limit.rlim_cur = limit.rlim_max;
        setrlimit(RLIMIT_NOFILE, &limit);
        bool ok = true;
        for (int i = 0; i < count && ok; ++i) {
            ok = ConnectTo(port, socket(AF_INET, SOCK_STREAM, 0));
            usleep(2000); // faster connections would wait for a second
        }
        raise(ok ? SIGSTOP : SIGKILL);
        _exit(0);
    }
    ~TStrangers() {
        kill(process_, SIGKILL);
        waitpid(process_, nullptr, 0);
    }
    bool AreAllThere() {
        int status = 0;
        const pid_t changed = waitpid(process_, &status, WNOHANG | WUNTRACED);
        return areAllThere_ |= changed == process_ && WIFSTOPPED(status);
    }

private:
    const pid_t process_;
    bool areAllThere_ = false;
};

class ManyConnections : public testing::Test {
protected:
    ManyConnections() {
        Port.OnPunch = [this](const TOnlineStempelRec& punch) { Chips.insert(punch.ChipNr); };
        EXPECT_EQ(Port.Start(0), TPunchListener::Started);
    }
    bool Takes(TTestPeer& peer, int chipNr) {
        peer.Write(TOnlineStempelRec{"PC", 0, 31, chipNr, 0, 5}.ToBytes());
        return Eventually([&] { return Chips.contains(chipNr); });
    }

    const TFileLimit Limit{1024};
    TPunchListener Port{false};
    std::set<int> Chips;
};

TEST_F(ManyConnections, LeaveFileHandlesFreeAndActiveSendersConnected) {
    TTestPeer sender(Port.Port());
    EXPECT_TRUE(Takes(sender, 1));
    TStrangers strangers(Port.Port(), 1100);
    EXPECT_TRUE(Eventually([&] { return strangers.AreAllThere(); }));

    EXPECT_TRUE(sender.IsConnected());
    EXPECT_TRUE(Takes(sender, 2));
    TTestPeer later(Port.Port());
    EXPECT_TRUE(Takes(later, 3));
    const int file = open("/dev/null", O_RDONLY);
    EXPECT_GT(file, 0);
    EXPECT_LT(file, 200);
    close(file);
}

TEST_F(ManyConnections, ReplaceTheConnectionSilentForTheLongestTime) {
    std::vector<std::unique_ptr<TTestPeer>> senders;
    for (int i = 0; i < 64; ++i) {
        senders.push_back(std::make_unique<TTestPeer>(Port.Port()));
        ASSERT_TRUE(Takes(*senders.back(), 100 + i));
    }
    EXPECT_TRUE(Takes(*senders[0], 1));
    senders[1]->Write(TOnlineStempelRec{"PC", 0, 31, 2, 0, 5}.ToBytes()); // not read yet
    TTestPeer other(Port.Port());
    EXPECT_TRUE(Takes(other, 3));
    EXPECT_TRUE(Chips.contains(2));
    EXPECT_TRUE(Eventually([&] { return !senders[2]->IsConnected(); }));
    EXPECT_EQ(std::ranges::count_if(senders, [](const auto& each) { return each->IsConnected(); }),
              63);
}

TEST_F(ManyConnections, AreAcceptedLaterIfNoFileIsAvailable) {
    TTestPeer sender(Port.Port());
    EXPECT_TRUE(Takes(sender, 6));
    HasNoFileFree = true;
    TTestPeer peer(Port.Port());
    EXPECT_TRUE(Eventually([&] { return Port.IsOutOfFileHandles(); }));
    HasNoFileFree = false;
    EXPECT_TRUE(Takes(peer, 7));
    EXPECT_FALSE(Port.IsOutOfFileHandles());
}

TEST_F(ManyConnections, WaitWhileOnlyTheLastFileHandlesAreFree) {
    TTestPeer sender(Port.Port());
    EXPECT_TRUE(Takes(sender, 1));
    std::vector<int> files;
    while (files.empty() || files.back() < 200) files.push_back(open("/dev/null", O_RDONLY));
    std::optional<TFileLimit> few(300);
    TTestPeer last(Port.Port()), waiting(Port.Port());
    EXPECT_TRUE(Takes(last, 2));
    EXPECT_TRUE(Port.IsOutOfFileHandles());
    waiting.Write(TOnlineStempelRec{"PC", 0, 31, 3, 0, 5}.ToBytes());
    EXPECT_TRUE(Takes(sender, 4));
    EXPECT_FALSE(Chips.contains(3));
    few.reset();
    std::ranges::for_each(files, close);
    EXPECT_TRUE(Eventually([&] { return Chips.contains(3); }));
    EXPECT_FALSE(Port.IsOutOfFileHandles());
}

} // namespace
