// A local server for tests of any protocol, with or without TLS.
//
// It runs on the main thread, so it answers while the test waits for the client's thread.
#pragma once

#include <QSslSocket>
#include <QTcpServer>

#include <functional>

class TTestServer : public QTcpServer {
public:
    TTestServer(); // listens on a free port

    // The server owns the socket. Use the socket as context of connected handlers.
    std::function<void(QSslSocket* socket)> OnConnection;

    QString Address() const; // "127.0.0.1:40123"

    // Returns the certificate. It is valid only for 127.0.0.1, and clients must have it in their
    // file of authorities.
    static QByteArray CertificatePem();
    // Encrypts the connection. Text written before is still sent in the clear.
    void StartTLS(QSslSocket* socket) const;
    QSsl::SslProtocol Protocol = QSsl::TlsV1_2OrLater;

    // Calls the handler for each received line, without the line's end.
    static void ReadLines(QSslSocket* socket, std::function<void(const QByteArray& line)> handler);

private:
    void incomingConnection(qintptr descriptor) override;
};
