#include "support/platform/FtpServer.h"

#include <QDir>
#include <QFileInfo>
#include <QTimer>

class TFtpServer::TSession : public QObject {
public:
    TSession(TFtpServer& server, QSslSocket* socket)
        : QObject(socket), server_(server), socket_(socket) {
        ReadLines(socket, [this](const QByteArray& line) { Handle(QString::fromUtf8(line)); });
        dataServer_.OnConnection = [this](QSslSocket* data) {
            data_ = data;
            connect(data, &QSslSocket::encrypted, this, [this] { BeginTransfer(); });
            if (isProtected_) server_.StartTLS(data);
            BeginTransfer();
        };
        Reply("220 Ready");
    }
    ~TSession() override {
        for (QObject* data : dataServer_.children()) data->disconnect(this);
    }

private:
    void Reply(const QByteArray& text) { socket_->write(text + "\r\n"); }

    void Handle(const QString& command) {
        server_.Commands += (socket_->isEncrypted() ? "TLS " : "") + command;
        QByteArray answer = server_.OnCommand ? server_.OnCommand(command) : QByteArray();
        if (answer == NoAnswer) return;
        if (answer.isEmpty()) answer = Answer(command.section(' ', 0, 0), command.section(' ', 1));
        Reply(answer);
        if (answer.startsWith("234")) server_.StartTLS(socket_);
        BeginTransfer();
    }

    QByteArray Answer(const QString& verb, const QString& argument) {
        if (verb == "AUTH") return "234 Go on";
        if (verb == "QUIT") return "221 Bye";
        if (verb == "USER") {
            user_ = argument;
            return "331 Password";
        }
        if (verb == "PASS") {
            loggedIn_ = user_ == server_.Username && argument == server_.Password;
            return loggedIn_ ? "230 Welcome" : "530 Wrong";
        }
        if (!loggedIn_) return "530 Log in first";
        if (verb == "PROT") isProtected_ = argument == "P";
        if (verb == "PROT" || verb == "PBSZ" || verb == "TYPE") return "200 Done";
        if (verb == "PWD") return "257 \"" + folder_.toUtf8() + '"';
        if (verb == "EPSV") {
            data_ = nullptr; // from a refused transfer
            return "229 (|||" + QByteArray::number(dataServer_.serverPort()) + "|)";
        }
        return AnswerForPath(verb, QDir::cleanPath(QDir(folder_).filePath(argument)));
    }

    QByteArray AnswerForPath(const QString& verb, const QString& path) {
        if (verb == "CWD") {
            if (!server_.Folders.contains(path)) return "550 No such folder";
            folder_ = path;
            return "250 Done";
        }
        if (verb == "MKD") {
            if (!server_.Folders.contains(QFileInfo(path).path())) return "550 No such folder";
            server_.Folders += path;
            return "257 Made";
        }
        if (verb == "RNFR" && server_.Files.contains(path)) {
            renamed_ = path;
            return "350 Go on";
        }
        if (verb == "RNTO") {
            server_.Files[path] = server_.Files.take(renamed_);
            return "250 Done";
        }
        if (verb == "DELE") return server_.Files.remove(path) > 0 ? "250 Done" : "550 No such file";
        if (verb != "STOR" && verb != "RETR") return "502 Unknown";
        if (verb == "RETR" && !server_.Files.contains(path)) return "550 No such file";
        isUpload_ = verb == "STOR";
        file_ = path;
        return "150 Go on";
    }

    // Begins the transfer once both the command and the data connection have arrived.
    void BeginTransfer() {
        if (!data_ || file_.isEmpty() || data_->isEncrypted() != isProtected_) return;
        QSslSocket* const data = std::exchange(data_, nullptr);
        const QString file = std::exchange(file_, {});
        if (isUpload_ && server_.OnStall) {
            data->setReadBufferSize(1);
            connect(data, &QIODevice::readyRead, this, server_.OnStall,
                    Qt::ConnectionType(Qt::QueuedConnection | Qt::SingleShotConnection));
            return;
        }
        if (isUpload_ && server_.BreaksAfter >= 0) {
            connect(data, &QIODevice::readyRead, this, [this, data, file] {
                if (data->bytesAvailable() < server_.BreaksAfter) return;
                server_.Files[file] = data->read(server_.BreaksAfter);
                data->abort();
                socket_->abort();
            });
            return;
        }
        connect(data, &QAbstractSocket::disconnected, this, [this, data, file] {
            if (isUpload_) server_.Files[file] = data->readAll();
            QTimer::singleShot(server_.ConfirmsAfter, this, [this] { Reply("226 Done"); });
        });
        if (isUpload_) return;
        data->write(server_.Files[file]);
        data->disconnectFromHost();
    }

    TFtpServer& server_;
    QSslSocket* const socket_;
    QString user_, folder_ = "/";
    bool loggedIn_ = false, isProtected_ = false;
    QString renamed_;
    QString file_; // to transfer
    bool isUpload_ = false;
    QSslSocket* data_ = nullptr;
    TTestServer dataServer_;
};

TFtpServer::TFtpServer() {
    OnConnection = [this](QSslSocket* socket) { new TSession(*this, socket); };
}
