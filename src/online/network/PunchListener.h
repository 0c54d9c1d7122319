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
#include "framework/controls/forms/Event.h"

#include <QTcpServer>

class TPunchListener : public QObject {
public:
    explicit TPunchListener(bool isEnciphered);
    ~TPunchListener() override;

    enum TStartResult { Started, PortInUse, Failed };
    TStartResult Start(int port); // anew
    void Stop();
    bool IsRunning() const { return server_.isListening(); }
    int Port() const { return server_.serverPort(); }
    // Nobody can connect, since the program has too many files open. It goes on trying.
    bool IsLackingFiles() const { return isLackingFiles_; }

    // None of them may let events through.
    // Time and code are possible ones, and a day that isn't is -1.
    TEvent<const TOnlineStempelRec&> OnPunch;
    // What is no punch, or only a part of one. After a part, or several in a row, the connection is
    // closed: nobody knows where the next record begins.
    TEvent<> OnError;
    TEvent<const QString& /*address*/> OnSilentPeer; // gone without a byte: a test, or a port scan
    TEvent<> OnLackingFiles;                         // begins, or has ended

private:
    class TConnection;
    void Accept();
    void MakeRoom();

    const bool isEnciphered_;
    bool isLackingFiles_ = false;
    bool hasAccepted_ = false; // since the last failure
    QTcpServer server_;
    QObject connections_; // their parent
};
