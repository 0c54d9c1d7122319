// "./windows test" provides a port that returns all bytes sent to it.

#include "platform/devices/SerialPort.h"

#include <QCoreApplication>
#include <QDeadlineTimer>

#include <gtest/gtest.h>

namespace {

QByteArray Receive(TComPort& port, qsizetype count) {
    QByteArray received;
    port.OnData = [&] { received += port.Read(); };
    for (const QDeadlineTimer limit(10'000); received.size() < count && !limit.hasExpired();) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents | QEventLoop::AllEvents, 100);
    }
    port.OnData = nullptr;
    return received;
}

} // namespace

TEST(SerialPort, EveryByteGoesOutAndComesIn) {
    const QString echo = qEnvironmentVariable("QV_ECHO_PORT");
    if (echo.isEmpty()) GTEST_SKIP() << "no port";
    TComPort port;
    ASSERT_TRUE(port.Open(echo));
    EXPECT_FALSE(TComPort().Open("COM99"));

    QByteArray bytes;
    for (int i = 0; i < 10'000; ++i) bytes += static_cast<char>(i % 251 + i / 251);
    for (const int rate : {4800, 38400}) {
        port.SetBaudRate(rate);
        port.Write(bytes.left(3));
        port.Write(bytes.mid(3));
        EXPECT_EQ(Receive(port, bytes.size()), bytes);
    }

    port.Close();
    ASSERT_TRUE(port.Open(echo));
    port.Write("again");
    EXPECT_EQ(Receive(port, 5), "again");
}
