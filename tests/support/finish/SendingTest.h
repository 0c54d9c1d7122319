// Sends records of one letter each to a receiver.
#pragma once

#include "finish/transfer/RecordSender.h"
#include "support/finish/Receiver.h"
#include "support/framework/Print.h"

#include <gtest/gtest.h>

class SendingTest : public testing::Test {
protected:
    SendingTest() { Sender.SetReceiver(TTestReceiver::Host, Receiver.Port); }
    ~SendingTest() override {
        TRecordSender::HoldTime = std::chrono::minutes(2);
        TRecordSender::DeadTime = std::chrono::seconds(25);
    }

    // Sends the letters. News gets each letter with its state: "a+" written, "a!" arrived, "a-"
    // failed.
    void Send(const QByteArray& letters) {
        for (const char letter : letters) {
            Sender.Send(QByteArray(1, letter), [this, letter](TRecordSender::TState state) {
                News += QString(letter) + "+!-"[state];
            });
        }
    }
    QString NewsOf(const QByteArray& letters) {
        News.clear();
        Send(letters);
        EXPECT_EQ(News, "");
        EXPECT_TRUE(Eventually([&] { return News.size() >= 2 * letters.size(); }));
        return News;
    }
    bool Receives(const QByteArray& bytes) {
        const bool has = Eventually([&] { return Receiver.Bytes == bytes; });
        EXPECT_EQ(Receiver.Bytes, bytes);
        return has;
    }

    QString News;
    TTestReceiver Receiver;
    TRecordSender Sender;
};
