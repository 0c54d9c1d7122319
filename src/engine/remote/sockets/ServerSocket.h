// A listener that serves each connection on a thread of its own. Threads that have finished wait
// for the next connection, as many as the cache may hold.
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

// The listener owns it, and has it end before it is freed.
class TKarteiServerClientThread : public TKarteiThread {
public:
    void Terminate() override; // also shuts its connection down

protected:
    // Returns when the connection has ended; the socket is closed afterwards.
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

    // Set while it is closed.
    std::function<std::unique_ptr<TKarteiServerClientThread>()> OnGetThread;
    int ThreadCacheSize = 10;
    int MaxNumThreads = 4096; // further connections are closed at once

    // One thread at a time opens and closes, and none of the listener's own.
    void Open(const TKarteiEndpoint& local);
    void Close(); // ends all connections and waits for their threads
    bool Opened() const { return FAcceptThread != nullptr; }
    int Port() const { return FPort; } // on which it listens, or did last

    int NumThreads() const; // that serve a connection
    int NumIdleThreads() const;
    bool IsOwnThread() const; // the calling one serves a connection of this listener

private:
    friend class TKarteiServerAcceptThread;
    friend class TKarteiServerClientThread;
    using TThreads = std::vector<std::unique_ptr<TKarteiServerClientThread>>;

    void AssignClientThread(std::shared_ptr<TKarteiSocketWrapper> socket);
    bool Unregister(TKarteiServerClientThread& thread); // false when it is to end
    void FreeThreads(TThreads& threads);

    TKarteiSocketWrapper FSocket;
    std::atomic<int> FPort = 0;
    std::unique_ptr<TKarteiServerAcceptThread> FAcceptThread;

    mutable std::mutex FThreadsSection;
    TThreads FThreads;
    TThreads FThreadStack; // idle; the last one comes first
    TThreads FEndedThreads;
};

} // namespace kartei
