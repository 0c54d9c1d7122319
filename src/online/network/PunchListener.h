// Receives punch records over TCP on the main thread. It never answers.
//
// It keeps at most 64 connections, so that nobody can exhaust the file handles. A further
// connection replaces one that never sent a punch or, if there is none, the one that has been
// silent for longest.
//
// Senders count a written record as delivered. So all received data is processed, even when the
// listener stops.
#pragma once

#include "chips/punches/OnlineStempelRec.h"
#include "framework/web/ServerPort.h"

class TPunchListener : public TServerPort {
public:
    // isEnciphered: accepts encrypted records besides plain ones.
    explicit TPunchListener(bool isEnciphered);
    ~TPunchListener() override;

    void Stop() override;

    // The handler must not process events. Time and code of the punch are valid. An invalid day
    // becomes -1.
    TEvent<const TOnlineStempelRec&> OnPunch;
    // Returns how many punches the window hasn't stored yet. If thousands of them are from one
    // sender, the listener stops reading from it.
    std::function<std::size_t()> UnstoredCount = [] { return 0; };
    // Called after an invalid or incomplete record. The listener closes the connection after one
    // incomplete or three invalid records, since it can't tell where the next one begins.
    TEvent<const QString& /*text for people*/> OnError;
    // Called if a connection is closed without sending a byte, for example after a test or port
    // scan.
    TEvent<const QString& /*address*/> OnSilentPeer;

private:
    class TConnection;
    void HandleConnection(QTcpSocket& socket) override;
    void CloseExcessConnection();

    const bool isEnciphered_;
    QObject connections_; // parent of all connections
};
