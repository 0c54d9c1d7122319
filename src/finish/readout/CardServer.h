// Takes cards from readers on other PCs over TCP, one in each line of text: docs/card-server.md.
//
// A sender's first line is the password. A card is acknowledged only when the owner says that it is
// on the disk.
//
// It keeps 64 connections. Another one takes the place of the longest silent of those that haven't
// logged in, or else of the longest silent of all: a reader connects again with its next card.
#pragma once

#include "chips/card/ControlCard.h"
#include "framework/web/ServerPort.h"

#include <QPointer>

#include <deque>
#include <optional>

// "card 8123456 day=0 31=10:05:10 finish=10:30:01.25"; none when anything in it is wrong.
std::optional<TBaseControlCard> ParseCardLine(const QString& line, bool isDaze);

class TCardServer : public TServerPort {
public:
    static constexpr int DefaultPort = 10100;

    bool IsDaze = false;
    std::vector<TBaseControlCard> Cards; // oldest first; the owner takes them from the front
    TEvent<> OnCard;
    TEvent<const QString& /*address*/, bool /*isAdmitted*/> OnLogin;
    TEvent<const QString& /*address*/> OnRejected; // a line that is no card

    // Raises an EError, also for an empty password.
    void Start(int port, const QString& password);
    void Stop() override;

    void AcknowledgeCards(int count); // so many have been taken from Cards

private:
    class TSender;
    void HandleConnection(QTcpSocket& socket) override;
    void CloseConnectionIfFull();
    void Read(TSender& sender);
    bool CheckPassword(TSender& sender, const QByteArray& line);

    QByteArray passwordHash_;
    std::deque<std::pair<QPointer<QObject>, int>> unacknowledged_; // connection and chip number
};
