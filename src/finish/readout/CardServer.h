// Receives cards from readers on other PCs over TCP. Each line of text contains one card: see
// docs/card-server.md.
//
// A sender's first line is the password. A card is acknowledged only when it is on the disk.
//
// The server keeps 64 connections. If another one comes, the server closes a connection that hasn't
// logged in. If all have logged in, it closes the one that has been silent for longest.
#pragma once

#include "chips/card/ControlCard.h"
#include "framework/web/ServerPort.h"

#include <QPointer>

#include <deque>
#include <optional>

// Parses e.g. "card 8123456 day=0 31=10:05:10 finish=10:30:01.25". Returns std::nullopt if anything
// is wrong.
std::optional<TBaseControlCard> ParseCardLine(const QString& line, bool isDaze);

class TCardServer : public TServerPort {
public:
    static constexpr int DefaultPort = 10100;

    bool IsDaze = false;
    std::vector<TBaseControlCard> Cards; // oldest first; the owner takes them from the front
    TEvent<> OnCard;
    TEvent<const QString& /*address*/, bool /*isAdmitted*/> OnLogin;
    TEvent<const QString& /*address*/> OnRejected; // a line that isn't a card

    // Throws an EError if the port can't be opened or the password is empty.
    void Start(int port, const QString& password);
    void Stop() override;

    void AcknowledgeCards(int count); // call it when `count` cards are on the disk

private:
    class TSender;
    void HandleConnection(QTcpSocket& socket) override;
    void CloseExcessConnection();
    void Read(TSender& sender);
    bool AcceptOrRejectSender(TSender& sender, const QByteArray& line);

    QByteArray passwordHash_;
    std::deque<std::pair<QPointer<QObject>, int>> unacknowledged_; // connection and chip number
};
