// A mail server that accepts the login "club" with "secret" and keeps all mails.
#pragma once

#include "support/platform/TestServer.h"

#include <memory>

class TSmtpServer : public TTestServer {
public:
    struct TMail {
        QByteArray To, Data;

        QByteArray Attachment() const {
            const QByteArray last = Data.mid(Data.lastIndexOf("base64\r\n\r\n") + 6);
            return QByteArray::fromBase64(last.left(last.indexOf("--")));
        }
    };

    bool OffersTLS = false, TLSAtOnce = false;
    QByteArray Unknown;                     // recipient to refuse
    std::function<bool()> AnswersRecipient; // false stops the dialogue

    std::vector<TMail> Mails;
    QByteArray Greeting;
    int Connections = 0;
    int Logins = 0, OpenLogins = 0; // attempts; OpenLogins without TLS

    TSmtpServer() {
        OnConnection = [this](QSslSocket* socket) {
            ++Connections;
            if (TLSAtOnce) StartTLS(socket);
            socket->write("220 test\r\n");
            ReadLines(socket, [this, socket, session = std::make_shared<TSession>()](auto& line) {
                const QByteArray answer = Answer(*socket, *session, line);
                if (!answer.isEmpty()) socket->write(answer + "\r\n");
                if (line == "STARTTLS" && OffersTLS) StartTLS(socket);
            });
        };
    }

private:
    struct TSession {
        bool InLogin = false, InData = false;
        TMail Mail;
    };

    QByteArray Answer(const QSslSocket& socket, TSession& session, const QByteArray& line) {
        if (session.InData && line != ".") {
            session.Mail.Data += line + "\r\n";
            return {};
        }
        if (std::exchange(session.InData, false)) {
            Mails.push_back(std::exchange(session.Mail, {}));
            return "250 taken";
        }
        if (std::exchange(session.InLogin, false)) {
            const QByteArrayList login = QByteArray::fromBase64(line).split('\0').mid(1);
            return login == QByteArrayList{"club", "secret"} ? "235 welcome" : "535 no";
        }
        if (line.startsWith("EHLO")) {
            Greeting = line;
            return QByteArray("250-test\r\n") + (OffersTLS ? "250-STARTTLS\r\n" : "") +
                   "250 AUTH PLAIN";
        }
        if (line == "STARTTLS") return OffersTLS ? "220 go on" : "502 no";
        if (line.startsWith("AUTH")) {
            ++Logins;
            OpenLogins += !socket.isEncrypted();
            session.InLogin = true;
            return "334 ";
        }
        if (line.startsWith("RCPT")) {
            if (AnswersRecipient && !AnswersRecipient()) return {};
            session.Mail.To = line.mid(line.indexOf('<') + 1).chopped(1);
            return session.Mail.To == Unknown ? "550 who" : "250 ok";
        }
        session.InData = line == "DATA";
        return session.InData ? "354 go on" : line == "QUIT" ? "221 bye" : "250 ok";
    }
};
