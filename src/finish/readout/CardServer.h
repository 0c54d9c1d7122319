// Takes cards from readers on other PCs over TCP, one in each line of text: docs/card-server.md.
//
// A sender's first line is the password. A card is acknowledged only when the owner says that it is
// on the disk.
#pragma once

#include "chips/card/ControlCard.h"
#include "framework/controls/forms/Event.h"

#include <QPointer>
#include <QTcpServer>

#include <deque>
#include <optional>

// "card 8123456 day=0 31=10:05:10 finish=10:30:01.25"; none when anything in it is wrong.
std::optional<TBaseControlCard> ParseCardLine(const QString& line, bool isDaze);

class TCardServer : public QObject {
public:
    static constexpr int UsualPort = 10100;

    TCardServer();

    bool IsDaze = false;
    std::vector<TBaseControlCard> Cards; // oldest first; the owner takes them from the front
    TEvent<> OnCard;
    TEvent<const QString& /*address*/, bool /*isAdmitted*/> OnLogin;

    // Port 0 is any free one. Raises an EError, also for an empty password.
    void Start(int port, const QString& password);
    void Stop();
    bool IsListening() const { return listener_.isListening(); }
    int Port() const { return listener_.serverPort(); }

    void Confirm(int count); // so many have been taken from Cards

private:
    class TSender;
    void Accept();
    void Read(TSender& sender);
    bool Admit(TSender& sender, const QByteArray& line);

    QTcpServer listener_;
    QByteArray passwordHash_;
    std::deque<std::pair<QPointer<QObject>, int>> unconfirmed_; // connection and chip number
};
