#include "support/finish/SendingTest.h"

#include <linux/filter.h>
#include <sys/socket.h>

// From now on the system drops all that comes for the socket, and answers nothing: so a PC looks
// from outside when its WLAN is gone. Some systems let only root do it.
static bool FallSilent(const QTcpSocket& socket) {
    sock_filter drop{BPF_RET | BPF_K, 0, 0, 0};
    const sock_fprog program{1, &drop};
    return setsockopt(static_cast<int>(socket.socketDescriptor()), SOL_SOCKET, SO_ATTACH_FILTER,
                      &program, sizeof program) == 0;
}

TEST_F(SendingTest, WhatWasWrittenToASilentReceiverGoesAgain) {
    TRecordSender::DeadTime = std::chrono::seconds(5);
    NewsOf("F");
    EXPECT_TRUE(Receives("F"));
    for (QTcpSocket* peer : Receiver.Peers())
        if (!FallSilent(*peer)) GTEST_SKIP() << "not permitted here";
    EXPECT_EQ(NewsOf("Da"), "D+a+"); // as far as the system knows
    EXPECT_TRUE(Eventually([&] { return Receiver.Connections == 2; }));
    EXPECT_TRUE(Receives("FFDa"));
    ASSERT_TRUE(FallSilent(*Receiver.Peers().last())); // the WLAN comes and goes
    EXPECT_TRUE(Eventually([&] { return Receiver.Connections == 3; }));
    EXPECT_TRUE(Receives("FFDaFDa"));
}

TEST_F(SendingTest, AnIdleConnectionThatIsDeadIsNoticed) {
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
