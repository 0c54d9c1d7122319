#include "finish/transfer/RecordSender.h"

#include "support/finish/Receiver.h"
#include "support/framework/Print.h"

#include <gtest/gtest.h>

namespace {

class RecordSender : public testing::Test {
protected:
    RecordSender() { Sender.SetReceiver(TTestReceiver::Host, Receiver.Port); }

    // Each letter is a record. Returns their results: "a+b-".
    QString Send(const QByteArray& letters) {
        QString results;
        for (const char letter : letters) {
            Sender.Send(QByteArray(1, letter),
                        [&, letter](bool ok) { results += QString(letter) + (ok ? '+' : '-'); });
        }
        EXPECT_EQ(results, "");
        EXPECT_TRUE(Eventually([this] { return Sender.WaitingCount() == 0; }));
        return results;
    }
    bool Receives(const QByteArray& bytes) {
        return Eventually([&] { return Receiver.Bytes == bytes; });
    }

    TTestReceiver Receiver;
    TRecordSender Sender;
};

} // namespace

TEST_F(RecordSender, KeepsOrderAndConnection) {
    EXPECT_EQ(Send("abc"), "a+b+c+");
    EXPECT_EQ(Send("d"), "d+");
    EXPECT_TRUE(Receives("abcd"));
    EXPECT_EQ(Receiver.Connections, 1);
}

TEST_F(RecordSender, NothingGoesIntoAConnectionThatTheReceiverHasClosed) {
    Send("a");
    EXPECT_TRUE(Receives("a"));
    Receiver.HangUp();
    EXPECT_EQ(Send("b"), "b+");
    EXPECT_TRUE(Receives("ab"));

    Receiver.Vanish();
    EXPECT_EQ(Send("cd"), "c-d-");
    Receiver.Listen();
    EXPECT_EQ(Send("e"), "e+");
    EXPECT_TRUE(Receives("abe"));
}

TEST_F(RecordSender, FailsWithoutAReceiver) {
    Sender.SetReceiver({}, 10000);
    EXPECT_EQ(Send("a"), "a-");
}

TEST_F(RecordSender, TestLeavesNoConnection) {
    for (const bool isThere : {true, false}) {
        std::optional<bool> result;
        Sender.Test([&](bool ok) { result = ok; });
        EXPECT_TRUE(Eventually([&] { return result.has_value(); }));
        EXPECT_EQ(result, isThere);
        EXPECT_FALSE(Sender.IsConnected());
        Receiver.Vanish();
    }
}
