// Takes punch records from any number of senders over TCP, on the main thread. It never answers.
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

    // None of them may let events through.
    // Time and code are possible ones, and a day that isn't is -1.
    TEvent<const TOnlineStempelRec&> OnPunch;
    // What is no punch, or only a part of one. After a part, or several in a row, the connection is
    // closed: nobody knows where the next record begins.
    TEvent<> OnError;
    TEvent<const QString& /*address*/> OnSilentPeer; // gone without a byte: a test, or a port scan

private:
    class TConnection;
    void Accept();

    const bool isEnciphered_;
    QTcpServer server_;
    QObject connections_; // their parent
};
