// A TCP port that accepts connections on the main thread.
//
// If the program runs short of file handles, the port stops accepting connections, because the
// windows need the handles (OpenFiles.h).
#pragma once

#include "framework/controls/forms/Event.h"

#include <QTcpServer>
#include <QTimer>

class TServerPort : public QObject {
public:
    enum TStartResult { Started, PortInUse, Failed };
    TStartResult Start(int port); // restarts a running port; 0 is any free port
    virtual void Stop();
    bool IsRunning() const { return server_.isListening(); }
    int Port() const { return server_.serverPort(); }

    // If true, the port accepts no connections.
    bool IsOutOfFileHandles() const { return isOutOfFileHandles_; }
    TEvent<> OnOutOfFileHandlesChanged;

protected:
    TServerPort();

    virtual void HandleConnection(QTcpSocket& socket) = 0; // must give the socket a parent

private:
    void Accept();
    void HandleAcceptError();
    void PauseAccepting();
    void RetryAccepting();
    void ResumeAccepting();
    void SetOutOfFileHandles(bool isLacking);

    bool isOutOfFileHandles_ = false;
    bool hasAccepted_ = false; // since the last error
    QTcpServer server_;
    QTimer retryTimer_;
};
