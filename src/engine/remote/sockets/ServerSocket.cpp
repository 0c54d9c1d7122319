/*
 * Accepts connections and serves each on a thread of its own, reusing threads. The accept thread
 * passes a socket to AssignClientThread, which takes an idle thread or starts a new one and wakes
 * it through its event. After the connection, the thread calls KeepForReuse to move itself from
 * FThreads to the idle FThreadStack or to FEndedThreads. FThreadsSection guards these lists, and
 * each thread's FSection guards its socket.
 */
#include "engine/remote/sockets/ServerSocket.h"

#include <thread>

namespace kartei {

namespace {

// The pause after a connection couldn't be accepted, for example because no file handle is free.
constexpr std::chrono::milliseconds PauseAfterFailure(50);

// Set by each client thread for itself. It stays null in other threads, including the accept
// thread, so IsCalledByOwnThread returns false there.
thread_local const TKarteiServerSocket* servedListener = nullptr;

} // namespace

class TKarteiServerAcceptThread final : public TKarteiThread {
public:
    explicit TKarteiServerAcceptThread(TKarteiServerSocket& server) : FServer(server) {}
    ~TKarteiServerAcceptThread() override { Stop(); }

    void Terminate() override {
        // The flag is set before the shutdown, so when AcceptClient fails because of it, the loop
        // ends without a pause.
        TKarteiThread::Terminate();
        FServer.FSocket.Shutdown();
    }

private:
    void Execute() override {
        while (!Terminated()) {
            if (!AcceptClient() && !Terminated()) std::this_thread::sleep_for(PauseAfterFailure);
        }
    }

    bool AcceptClient() {
        try {
            std::shared_ptr<TKarteiSocketWrapper> socket = FServer.FSocket.AcceptClient();
            if (!socket) return false;
            FServer.AssignClientThread(std::move(socket));
            return true;
        } catch (const std::exception&) {
            return false; // no thread could be started: closes only this connection
        }
    }

    TKarteiServerSocket& FServer;
};

void TKarteiServerClientThread::Terminate() {
    TKarteiThread::Terminate();
    const std::lock_guard lock(FSection);
    // Ends a blocked read or write of a busy thread. An idle thread is woken by the signal below
    // instead.
    if (FClientSocketWrapper) FClientSocketWrapper->Shutdown();
    FEvent.Signal();
}

void TKarteiServerClientThread::Assign(std::shared_ptr<TKarteiSocketWrapper> socket) {
    const std::lock_guard lock(FSection);
    FClientSocketWrapper = std::move(socket);
    FEvent.Signal();
}

void TKarteiServerClientThread::Execute() {
    servedListener = FServerSocket;
    do {
        FEvent.WaitFor(WaitForever);
        // Terminate signals the same event, possibly before any socket was assigned, so this check
        // must precede the use of the socket.
        if (Terminated()) return;
        std::unique_lock lock(FSection);
        const auto socket = FClientSocketWrapper;
        // Terminate needs this lock to shut the socket down while the connection is being served.
        lock.unlock();
        try {
            ServeConnection(socket);
        } catch (...) {
            // An exception ends only this connection. The thread stays available for others.
        }
        // Must come before KeepForReuse, after which the thread may already be given its next
        // socket.
        socket->Close();
    } while (FServerSocket->KeepForReuse(*this) && !Terminated());
}

TKarteiServerSocket::TKarteiServerSocket() = default;

TKarteiServerSocket::~TKarteiServerSocket() {
    Close();
}

void TKarteiServerSocket::Open(const TKarteiEndpoint& local) {
    FSocket.Listen(local);
    FPort = FSocket.LocalPort();
    auto thread = std::make_unique<TKarteiServerAcceptThread>(*this);
    thread->Start();
    FAcceptThread = std::move(thread);
}

void TKarteiServerSocket::Close() {
    // Stops the accept thread first, since it could otherwise add threads to lists that are
    // already emptied.
    FAcceptThread.reset();
    FSocket.Close();
    // Terminates the busy threads first, because they may still move to the other lists.
    for (TThreads* threads : {&FThreads, &FThreadStack, &FEndedThreads}) TerminateThreads(*threads);
}

// Terminates all threads before waiting for the first one, because threads may wait for each
// other's locks.
void TKarteiServerSocket::TerminateThreads(TThreads& threads) {
    std::unique_lock lock(FThreadsSection);
    const TThreads ending = std::exchange(threads, {});
    // Busy threads need this lock in KeepForReuse before they can end, so waiting for them with
    // the lock held would deadlock.
    lock.unlock();
    for (const auto& thread : ending) thread->Terminate();
    for (const auto& thread : ending) thread->WaitFor();
}

void TKarteiServerSocket::AssignClientThread(std::shared_ptr<TKarteiSocketWrapper> socket) {
    // A thread can't wait for its own end, so ended threads are collected here. This must precede
    // the lock, which TerminateThreads takes itself.
    TerminateThreads(FEndedThreads);
    const std::lock_guard lock(FThreadsSection);
    // Only busy threads count towards the limit. At the limit, the socket is released without
    // being served.
    if (std::ssize(FThreads) >= MaxNumThreads) return;
    FThreads.reserve(FThreads.size() + 1); // push_back mustn't throw when the thread is running
    if (FThreadStack.empty()) {
        std::unique_ptr<TKarteiServerClientThread> thread = OnGetThread();
        thread->FServerSocket = this;
        thread->Start();
        FThreads.push_back(std::move(thread));
    } else {
        FThreads.push_back(std::move(FThreadStack.back()));
        FThreadStack.pop_back();
    }
    FThreads.back()->Assign(std::move(socket));
}

bool TKarteiServerSocket::KeepForReuse(TKarteiServerClientThread& thread) {
    const std::lock_guard lock(FThreadsSection);
    const auto found = std::find_if(FThreads.begin(), FThreads.end(),
                                    [&](const auto& entry) { return entry.get() == &thread; });
    if (found == FThreads.end()) return false; // Close() has already removed the thread
    const bool stays = std::ssize(FThreadStack) < ThreadCacheSize;
    (stays ? FThreadStack : FEndedThreads).push_back(std::move(*found));
    // Removes the entry that the move has left empty, so the list never holds a null pointer once
    // the lock is released.
    FThreads.erase(found);
    return stays;
}

int TKarteiServerSocket::NumThreads() const {
    const std::lock_guard lock(FThreadsSection);
    return static_cast<int>(FThreads.size());
}

int TKarteiServerSocket::NumIdleThreads() const {
    const std::lock_guard lock(FThreadsSection);
    return static_cast<int>(FThreadStack.size());
}

bool TKarteiServerSocket::IsCalledByOwnThread() const {
    return servedListener == this;
}

} // namespace kartei
