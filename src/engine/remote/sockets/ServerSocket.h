// A listener that serves each connection on a thread of its own. Keeps up to ThreadCacheSize idle
// threads for further connections.
#pragma once

#include "engine/remote/sockets/SocketWrapper.h"
#include "engine/support/threads/Semaphore.h"
#include "engine/support/threads/Thread.h"

#include <functional>
#include <memory>
#include <mutex>
#include <vector>

namespace kartei {

class TKarteiServerSocket;
class TKarteiServerAcceptThread;

// The thread of a connection, owned by the listener
class TKarteiServerClientThread : public TKarteiThread {
public:
    void Terminate() override; // also shuts down its connection

protected:
    // Must return when the connection has ended.
    virtual void ServeConnection(const std::shared_ptr<TKarteiSocketWrapper>& socket) = 0;

private:
    friend class TKarteiServerSocket;
    void Assign(std::shared_ptr<TKarteiSocketWrapper> socket);
    void Execute() final;

    TKarteiServerSocket* FServerSocket = nullptr;
    std::mutex FSection;
    std::shared_ptr<TKarteiSocketWrapper> FClientSocketWrapper;
    TKarteiEvent FEvent;
};

class TKarteiServerSocket {
public:
    TKarteiServerSocket();
    ~TKarteiServerSocket();

    // Change these three only while the listener is closed.
    std::function<std::unique_ptr<TKarteiServerClientThread>()> OnGetThread;
    int ThreadCacheSize = 10;
    int MaxNumThreads = 4096; // further connections are closed at once

    // Open() and Close() must not run at the same time, nor on a thread that serves a connection of
    // this listener.
    void Open(const TKarteiEndpoint& local);
    void Close(); // ends all connections and waits for their threads
    bool Opened() const { return FAcceptThread != nullptr; }
    int Port() const { return FPort; } // stays the same after Close()

    int NumThreads() const; // threads that serve a connection
    int NumIdleThreads() const;
    bool IsCalledByOwnThread() const; // whether the calling thread serves one of its connections

private:
    friend class TKarteiServerAcceptThread;
    friend class TKarteiServerClientThread;
    using TThreads = std::vector<std::unique_ptr<TKarteiServerClientThread>>;

    void AssignClientThread(std::shared_ptr<TKarteiSocketWrapper> socket);
    bool KeepForReuse(TKarteiServerClientThread& thread); // false: the thread must end
    void TerminateThreads(TThreads& threads);

    TKarteiSocketWrapper FSocket;
    std::atomic<int> FPort = 0;
    std::unique_ptr<TKarteiServerAcceptThread> FAcceptThread;

    mutable std::mutex FThreadsSection;
    TThreads FThreads;
    TThreads FThreadStack; // idle threads; the last one is used first
    TThreads FEndedThreads;
};

} // namespace kartei
