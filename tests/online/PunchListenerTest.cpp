#include "online/network/PunchListener.h"
#include "support/chips/Devices.h"
#include "support/online/Peer.h"

#include <QRandomGenerator>
#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

class Listener : public testing::Test {
protected:
    Listener() {
        Port.OnPunch = [this](const TOnlineStempelRec& punch) {
            Chips.push_back(punch.ChipNr);
            Last = punch;
        };
        Port.OnError = [this](const QString&) { ++Errors; };
        Port.OnSilentPeer = [this](const QString& address) { Silent += address; };
        EXPECT_EQ(Port.Start(0), TPunchListener::Started);
    }
    static QByteArray Record(int chipNr) {
        return TOnlineStempelRec{"PC", 0, 31, chipNr, 0, 5}.ToBytes();
    }
    bool Has(std::size_t count) {
        return Eventually([&] { return Chips.size() >= count; });
    }

    TPunchListener Port{false};
    std::vector<int> Chips;
    TOnlineStempelRec Last;
    int Errors = 0;
    QStringList Silent;
};

TEST_F(Listener, RecordsMayArriveInPieces) {
    TTestPeer peer(Port.Port());
    // When the listener has read the second record, the test sends the rest of the third one while
    // the program is busy.
    Port.OnPunch = [&](const TOnlineStempelRec& punch) {
        Chips.push_back(punch.ChipNr);
        if (punch.ChipNr != 2) return;
        PostCall(&Port, [&] {
            peer.Write(Record(3).mid(20));
            QThread::msleep(150);
        });
    };
    peer.Write(Record(1) + Record(2) + Record(3).left(20));
    EXPECT_TRUE(Has(3));
    EXPECT_THAT(Chips, ElementsAre(1, 2, 3));
    EXPECT_EQ(Errors, 0);
}

TEST_F(Listener, InvalidDataDisturbNoOtherConnection) {
    TTestPeer good(Port.Port()), part(Port.Port()), browser(Port.Port());
    part.Write(Record(1).left(20));
    browser.Write(QByteArray("GET / HTTP/1.1\r\nUser-Agent: somebody who looks\r\n").repeated(9));
    TTestPeer(Port.Port()).Socket.close();
    EXPECT_TRUE(Eventually(
        [&] { return !part.IsConnected() && !browser.IsConnected() && !Silent.isEmpty(); }));
    EXPECT_EQ(Errors, 2);
    EXPECT_EQ(Silent, QStringList{"127.0.0.1"});

    good.Write(TOnlineStempelRec{"PC", 0, 40000, 1, 0, 5}.ToBytes() + Record(2));
    EXPECT_TRUE(Has(1));
    EXPECT_THAT(Chips, ElementsAre(2));
    EXPECT_EQ(Errors, 3);

    QByteArray noise(100000, 0);
    QRandomGenerator(1).fillRange(reinterpret_cast<quint32*>(noise.data()), noise.size() / 4);
    TTestPeer random(Port.Port());
    random.Socket.write(noise);
    EXPECT_TRUE(Eventually([&] { return !random.IsConnected(); }));
    EXPECT_LT(Chips.size(), 4u);
    EXPECT_TRUE(good.IsConnected());
}

// If the listener read all punches at once, they would fill the memory. So it stops reading until
// the earlier ones are stored.
TEST_F(Listener, ASenderWaitsUntilHisPunchesAreStored) {
    bool isStoring = false;
    Port.UnstoredCount = [&] { return isStoring ? 0 : Chips.size(); };
    TTestPeer many(Port.Port()), other(Port.Port());
    constexpr std::size_t count = 20'000;
    many.Socket.write(Record(1).repeated(count));
    many.Socket.disconnectFromHost();
    EXPECT_TRUE(Has(5000));
    other.Write(Record(2));
    EXPECT_TRUE(Eventually([&] { return Last.ChipNr == 2; }));
    EXPECT_EQ(Chips.size(), 5001);
    isStoring = true;
    EXPECT_TRUE(Has(count + 1));
    EXPECT_EQ(Errors, 0);
}

TEST_F(Listener, InvalidNameLengthsAndDaysAreReplaced) {
    QByteArray forwarded = TOnlineStempelRecExt{QString(20, 'x'), 0, 31, 7, 12, 1, 5}.ToBytes();
    forwarded[0] = char(255);
    TTestPeer peer(Port.Port());
    peer.Write(forwarded);
    EXPECT_TRUE(Has(1));
    EXPECT_EQ(Last, (TOnlineStempelRec{QString(20, 'x'), 0, 31, 7, -1, 5}));
}

TEST_F(Listener, StoppingDeliversReceivedPunches) {
    TTestPeer known(Port.Port());
    known.Write(Record(1));
    EXPECT_TRUE(Has(1));
    known.Write(Record(2));
    TTestPeer unseen(Port.Port()), other(Port.Port());
    unseen.Write(Record(3));
    other.Write(Record(4));
    Port.Stop();
    EXPECT_THAT(Chips, ElementsAre(1, 2, 3, 4));
}

TEST_F(Listener, APortInUseIsReported) {
    TPunchListener second(false);
    EXPECT_EQ(second.Start(Port.Port()), TPunchListener::PortInUse);
    EXPECT_EQ(second.Start(70000), TPunchListener::Failed);
}

} // namespace
