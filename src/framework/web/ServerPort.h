// A TCP port that others connect to, on the main thread.
//
// As soon as files get scarce it takes nobody any more, for the windows need them: see
// OpenFiles.h. Who connects then waits, and what he sends meanwhile is read later.
#pragma once

#include "framework/controls/forms/Event.h"

#include <QTcpServer>
#include <QTimer>

class TServerPort : public QObject {
public:
    enum TStartResult { Started, PortInUse, Failed };
    TStartResult Start(int port); // anew; 0 is any free one
    virtual void Stop();
    bool IsRunning() const { return server_.isListening(); }
    int Port() const { return server_.serverPort(); }

    // Nobody can connect, since the program has too many files open. It goes on trying.
    bool IsOutOfFileHandles() const { return isOutOfFileHandles_; }
    TEvent<> OnOutOfFileHandlesChanged; // begins, or has ended

protected:
    TServerPort();

    virtual void HandleConnection(QTcpSocket& socket) = 0; // and gives it a parent

private:
    void Accept();
    void HandleAcceptError();
    void PauseAccepting();
    void RetryAccepting();
    void ResumeAccepting();
    void SetOutOfFileHandles(bool isLacking);

    bool isOutOfFileHandles_ = false;
    bool hasAccepted_ = false; // since the last failure
    QTcpServer server_;
    QTimer retryTimer_;
};
