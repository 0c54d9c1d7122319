#include "support/finish/SendingTest.h"

#include <linux/filter.h>
#include <sys/socket.h>

// Makes the system drop all data for the socket without answering, as if the PC had lost its WLAN.
// Some systems allow that only for root.
static bool FallSilent(const QTcpSocket& socket) {
    sock_filter drop{BPF_RET | BPF_K, 0, 0, 0};
    const sock_fprog program{1, &drop};
    return setsockopt(static_cast<int>(socket.socketDescriptor()), SOL_SOCKET, SO_ATTACH_FILTER,
                      &program, sizeof program) == 0;
}

TEST_F(SendingTest, RecordsSentToASilentReceiverAreSentAgain) {
    TRecordSender::DeadTime = std::chrono::seconds(5);
    NewsOf("F");
    EXPECT_TRUE(Receives("F"));
    for (QTcpSocket* peer : Receiver.Peers())
        if (!FallSilent(*peer)) GTEST_SKIP() << "not permitted here";
    EXPECT_EQ(NewsOf("Da"), "D+a+"); // "sent" as far as the system knows
    EXPECT_TRUE(Eventually([&] { return Receiver.Connections == 2; }));
    EXPECT_TRUE(Receives("FFDa"));
    ASSERT_TRUE(FallSilent(*Receiver.Peers().last())); // the WLAN fails and recovers
    EXPECT_TRUE(Eventually([&] { return Receiver.Connections == 3; }));
    EXPECT_TRUE(Receives("FFDaFDa"));
}

TEST_F(SendingTest, AnIdleDeadConnectionIsDetected) {
    TRecordSender::DeadTime = std::chrono::seconds(5);
    TRecordSender::HoldTime = std::chrono::milliseconds(0);
    NewsOf("a");
    EXPECT_TRUE(Receives("a"));
    for (QTcpSocket* peer : Receiver.Peers())
        if (!FallSilent(*peer)) GTEST_SKIP() << "not permitted here";
    bool isBroken = false;
    Sender.OnBroken = [&] { isBroken = true; };
    EXPECT_TRUE(Eventually([&] { return isBroken; }));
    EXPECT_FALSE(Sender.IsConnected());
}
