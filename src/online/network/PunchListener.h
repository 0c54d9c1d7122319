// Receives punch records over TCP on the main thread. It never answers.
//
// It keeps at most 64 connections, so that nobody can exhaust the program's file handles. A further
// connection replaces the one that has been silent for longest, first among those that never sent a
// punch. A sender connects again with its next punch.
//
// Senders count a record as delivered once they have written it. So all received data is processed,
// also when the listener stops. An error in one connection doesn't affect the others.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "framework/web/ServerPort.h"

class TPunchListener : public TServerPort {
public:
    // isEnciphered: accepts encrypted records as well as plain ones.
    explicit TPunchListener(bool isEnciphered);
    ~TPunchListener() override;

    void Stop() override;

    // Event handlers must not process events.
    // Time and code are valid. An invalid day is replaced by -1.
    TEvent<const TOnlineStempelRec&> OnPunch;
    // Returns how many punches the window hasn't stored yet. If a sender has thousands of them, the
    // listener reads no more from this sender until they are stored.
    std::function<std::size_t()> UnstoredCount = [] { return 0; };
    // Reports invalid or incomplete records. After an incomplete record or several invalid ones in
    // a row, the connection is closed, since the beginning of the next record is unknown.
    TEvent<const QString& /*text for people*/> OnError;
    // Called if a connection is closed without sending a byte, for example by a test or port scan.
    TEvent<const QString& /*address*/> OnSilentPeer;

private:
    class TConnection;
    void HandleConnection(QTcpSocket& socket) override;
    void CloseConnectionIfFull();

    const bool isEnciphered_;
    QObject connections_; // parent of all connections
};
