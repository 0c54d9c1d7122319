// A server of a test's own on the loopback address, for any protocol, with or without TLS.
//
// It runs on the main thread, so it answers while the client's worker is awaited.
#pragma once

#include <QSslSocket>
#include <QTcpServer>

#include <functional>

class TTestServer : public QTcpServer {
public:
    TTestServer(); // listens, on a port that is free

    // The socket is the server's. Handlers that are connected to it take it as their context.
    std::function<void(QSslSocket* socket)> OnConnection;

    QString Address() const; // "127.0.0.1:40123"

    // The certificate is made out to 127.0.0.1 and no other name. Nobody trusts it who hasn't been
    // given this text, as the file of his own authorities.
    static QByteArray CertificatePem();
    // What was written before still goes out in the clear.
    void StartTLS(QSslSocket* socket) const;
    QSsl::SslProtocol Protocol = QSsl::TlsV1_2OrLater;

    // Calls the handler for each line that arrives, without its end.
    static void ReadLines(QSslSocket* socket, std::function<void(const QByteArray& line)> handler);

private:
    void incomingConnection(qintptr descriptor) override;
};
