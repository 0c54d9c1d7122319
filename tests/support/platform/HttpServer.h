// A web server that records requests and sends the test's replies.
#pragma once

#include "support/platform/TestServer.h"

#include <QMap>
#include <QPointer>

#include <memory>

class THttpServer : public TTestServer {
public:
    struct TRequest {
        QByteArray Head; // with the last line's end
        QByteArray Body;
    };

    bool UseTLS = false;
    // Complete replies by path. Each closes the connection. An empty reply sends nothing, a missing
    // one "not found".
    QMap<QByteArray, QByteArray> Replies;
    std::vector<TRequest> Requests;
    std::function<void()> OnRequest; // before the reply
    bool HoldsReplies = false;       // until SendHeldReplies(), like a slow server

    void SendHeldReplies() {
        for (const auto& [socket, reply] : std::exchange(held_, {})) {
            if (socket) Send(*socket, reply);
        }
    }

    static QByteArray Reply(int status, const QByteArray& body, const QByteArray& headers = {}) {
        return "HTTP/1.1 " + QByteArray::number(status) + " X\r\n" + headers +
               "Content-Length: " + QByteArray::number(body.size()) + "\r\n\r\n" + body;
    }

    THttpServer() {
        OnConnection = [this](QSslSocket* socket) {
            if (UseTLS) StartTLS(socket);
            connect(socket, &QIODevice::readyRead, socket,
                    [this, socket, got = std::make_shared<QByteArray>()] {
                        *got += socket->readAll();
                        Answer(*socket, *got);
                    });
        };
    }

private:
    void Answer(QSslSocket& socket, const QByteArray& got) {
        const qsizetype end = got.indexOf("\r\n\r\n");
        if (end < 0) return;
        const TRequest request{got.left(end + 2), got.mid(end + 4)};
        const QString length = QString(request.Head).section("Content-Length: ", 1);
        if (request.Body.size() < length.section('\r', 0, 0).toInt()) return;
        Requests.push_back(request);
        if (OnRequest) OnRequest();
        const QByteArray reply = Replies.value(got.split(' ').value(1), Reply(404, "none"));
        if (reply.isEmpty()) return;
        if (!HoldsReplies) return Send(socket, reply);
        held_.emplace_back(&socket, reply);
    }
    static void Send(QSslSocket& socket, const QByteArray& reply) {
        socket.write(reply);
        socket.disconnectFromHost();
    }

    std::vector<std::pair<QPointer<QSslSocket>, QByteArray>> held_;
};
