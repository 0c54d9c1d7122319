#include "support/finish/SendingTest.h"

using RecordSender = SendingTest;

TEST_F(RecordSender, KeepsOrderAndConnection) {
    EXPECT_EQ(NewsOf("abc"), "a+b+c+");
    EXPECT_EQ(NewsOf("d"), "d+");
    EXPECT_TRUE(Receives("abcd"));
    EXPECT_EQ(Receiver.Connections, 1);
}

TEST_F(RecordSender, ARecordCountsAsSentOnceItsConnectionHasHeld) {
    TRecordSender::HoldTime = std::chrono::milliseconds(300);
    NewsOf("a");
    EXPECT_TRUE(Eventually([&] { return News == "a+a!"; }));
    Receiver.HangUp();
    EXPECT_EQ(NewsOf("b"), "b+");
    EXPECT_TRUE(Receives("ab"));
}

// A finish (F) and its deletion (D) are sent before and after an outage. The receiver must end with
// the right state without manual resending.
TEST_F(RecordSender, RecordsThatMayBeLostAreSentAgainBeforeNewerOnes) {
    Sender.KeepsTrying = true;
    NewsOf("aF");
    EXPECT_TRUE(Receives("aF"));
    Receiver.Vanish();
    EXPECT_TRUE(Eventually([&] { return News == "a+F+a-F-"; }));
    Send("Db");
    EXPECT_TRUE(Eventually([&] { return Sender.WaitingCount() == 4; }));
    Receiver.Bytes.clear();
    Receiver.Listen();
    EXPECT_TRUE(Receives("aFDb"));
}

TEST_F(RecordSender, AReceiverThatDisconnectsAfterEachRecordGetsItTwiceAtMost) {
    Receiver.HangsUpAfter = 1;
    Send("abc");
    EXPECT_TRUE(Eventually([&] { return News.count('!') == 3; }));
    Settle();
    for (const char letter : {'a', 'b', 'c'}) {
        EXPECT_GE(Receiver.Bytes.count(letter), 1) << letter;
        EXPECT_LE(Receiver.Bytes.count(letter), 2) << letter;
    }
    EXPECT_LT(Receiver.Bytes.lastIndexOf('a'), Receiver.Bytes.indexOf('c'));
}

// A program that forwards records disconnects at once if its own server is unavailable.
TEST_F(RecordSender, ARecordIsNotSentIfTheReceiverDisconnectsBeforeReading) {
    Sender.KeepsTrying = true;
    Receiver.HangsUpAfter = 0;
    Send("ab");
    EXPECT_TRUE(Eventually([&] { return Receiver.Connections >= 3; }));
    EXPECT_FALSE(News.contains('!'));
    Receiver.HangsUpAfter = -1;
    EXPECT_TRUE(Eventually([&] { return Receiver.Bytes.endsWith("ab"); }));
}

TEST_F(RecordSender, FailsWithoutAReceiver) {
    Sender.SetReceiver({}, 10000);
    EXPECT_EQ(NewsOf("a"), "a-");
}

TEST_F(RecordSender, TheNextRecordOpensTheConnectionAgain) {
    Sender.KeepsTrying = true;
    NewsOf("a");
    Sender.Disconnect();
    EXPECT_EQ(News, "a+a-");
    EXPECT_FALSE(Sender.IsConnected());
    EXPECT_TRUE(Receives("a"));
    Send("b");
    EXPECT_TRUE(Receives("aab"));
}

TEST_F(RecordSender, TestingLeavesNoNewConnectionOpenAndKeepsAnExistingOne) {
    for (const bool isThere : {true, false}) {
        std::optional<bool> result;
        Sender.TestAndResumeSending([&](bool ok) { result = ok; });
        EXPECT_TRUE(Eventually([&] { return result.has_value(); }));
        EXPECT_EQ(result, isThere);
        EXPECT_FALSE(Sender.IsConnected());
        Receiver.Vanish();
    }
    Receiver.Listen();
    NewsOf("a");
    Sender.TestAndResumeSending([&](bool ok) { News += ok ? "ok" : "not"; });
    EXPECT_TRUE(Eventually([&] { return News == "a+ok"; }));
    EXPECT_TRUE(Sender.IsConnected());
}
