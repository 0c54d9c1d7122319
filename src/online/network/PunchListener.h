// Takes punch records from senders over TCP, on the main thread. It never answers.
//
// It keeps 64 connections, so that nobody can use up the program's files. Another one takes the
// place of the longest silent of those that never sent a punch, or else of the longest silent of
// all: a sender connects again with its next punch.
//
// Senders count a record as delivered once they have written it, so all that has arrived is handed
// on, also when it stops. Whatever one connection sends, the others go on.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "framework/web/ServerPort.h"

class TPunchListener : public TServerPort {
public:
    // Where it takes enciphered records, it takes plain ones too.
    explicit TPunchListener(bool isEnciphered);
    ~TPunchListener() override;

    void Stop() override;

    // None of them may let events through.
    // Time and code are possible ones, and a day that isn't is -1.
    TEvent<const TOnlineStempelRec&> OnPunch;
    // How many of them the window hasn't stored yet. Thousands of one sender are enough: he is read
    // on when they have gone, and waits meanwhile.
    std::function<std::size_t()> UnstoredCount = [] { return 0; };
    // What is no punch, or only a part of one. After a part, or several in a row, the connection is
    // closed: nobody knows where the next record begins.
    TEvent<const QString& /*text for people*/> OnError;
    TEvent<const QString& /*address*/> OnSilentPeer; // gone without a byte: a test, or a port scan

private:
    class TConnection;
    void HandleConnection(QTcpSocket& socket) override;
    void CloseConnectionIfFull();

    const bool isEnciphered_;
    QObject connections_; // their parent
};
