/*
 * Exercises the locks, the event, the thread class and the thread timer. Tests with threads are
 * steered by events instead of delays wherever possible: a worker reports that it runs, then
 * sleeps until it is woken or terminated. Waits with a limit of 10 seconds turn a hanging thread
 * into a failed test.
 */
#include "engine/support/threads/ReadWriteLock.h"
#include "engine/support/threads/Thread.h"
#include "engine/support/threads/ThreadTimer.h"

#include <gtest/gtest.h>

#include <atomic>
#include <thread>

using namespace kartei;

namespace {

// Waits in its thread until Wake is signalled, and leaves 1 in ReturnValue if it was asked to end,
// or 2 if it was merely woken.
class TWorker final : public TKarteiThread {
public:
    explicit TWorker(TKarteiEvent* ended = nullptr) : FEnded(ended) {}
    ~TWorker() override {
        // Stop has to run here, while both events exist and the override of Terminate still
        // applies. In the base destructor it would be too late for either.
        Stop();
        if (FEnded) FEnded->Signal();
    }
    void Terminate() override {
        // The request comes before the signal. The other way round, the thread could wake, find no
        // request and return 2.
        TKarteiThread::Terminate();
        Wake.Signal();
    }

    TKarteiEvent Running;
    TKarteiEvent Wake;

protected:
    void Execute() override {
        Running.Signal();
        Wake.WaitFor(WaitForever);
        ReturnValue = Terminated() ? 1 : 2;
        // The result is set before the throw, so WaitFor still gives 2. The exception ends the
        // work of this thread and not the process.
        if (!Terminated()) throw std::runtime_error("of the work alone");
    }

private:
    TKarteiEvent* const FEnded;
};

} // namespace

TEST(ReadWriteLock, ReadersTogetherWritersAlone) {
    TKarteiReadWriteLock lock;
    EXPECT_TRUE(lock.EnterRead(0));
    EXPECT_TRUE(lock.EnterRead(0));
    const std::uint32_t start = SysTickCount();
    EXPECT_FALSE(lock.EnterWrite(50));
    // One millisecond less than the timeout is accepted, since the start may fall anywhere within
    // a tick.
    EXPECT_GE(TickDifference(start, SysTickCount()), 49u);
    lock.LeaveRead();
    EXPECT_FALSE(lock.EnterWrite(0));
    lock.LeaveRead();
    EXPECT_TRUE(lock.EnterWrite(0));
    EXPECT_FALSE(lock.EnterRead(1));
    std::thread([&] { lock.LeaveWrite(); }).join(); // any thread can release the lock
    EXPECT_TRUE(lock.EnterRead(0));
}

TEST(ReadWriteLock, SpinLock) {
    TKarteiReadWriteSpinLock lock;
    // With 0 attempts even a free lock is refused, unlike EnterRead(0) above.
    EXPECT_FALSE(lock.BeginRead(0));
    EXPECT_TRUE(lock.BeginRead());
    EXPECT_TRUE(lock.BeginRead());
    EXPECT_FALSE(lock.BeginWrite(2));
    lock.EndRead();
    lock.EndRead();
    lock.EndRead(); // one call too many has no effect
    EXPECT_TRUE(lock.BeginWrite());
    EXPECT_FALSE(lock.BeginRead(2));
    EXPECT_TRUE(lock.EndWrite());
    EXPECT_FALSE(lock.EndWrite());
}

TEST(Event, WakesOneWaiter) {
    TKarteiEvent event;
    EXPECT_FALSE(event.WaitFor(0));
    event.Signal();
    // The second signal is not counted: one wait succeeds and the next finds the event reset.
    event.Signal();
    EXPECT_TRUE(event.WaitFor(0));
    EXPECT_FALSE(event.WaitFor(0));
}

TEST(Thread, EndsByItselfOrWhenAsked) {
    TWorker asked;
    EXPECT_EQ(asked.WaitFor(), 0); // the thread wasn't started
    asked.Start();
    // Makes sure that Execute has begun, so the request reaches a thread at work and the result is
    // 1.
    asked.Running.WaitFor(WaitForever);
    asked.Terminate();
    EXPECT_EQ(asked.WaitFor(), 1);

    TWorker failing;
    int calls = 0;
    failing.OnTerminate = [&](TKarteiThread&) { ++calls; };
    failing.Start();
    failing.Wake.Signal();
    EXPECT_EQ(failing.WaitFor(), 2);
    EXPECT_EQ(calls, 1);

    TWorker running; // the destructor ends the thread
    running.Start();
}

TEST(Thread, DeletesItself) {
    TKarteiEvent ended;
    auto* const worker = new TWorker(&ended);
    worker->FreeOnTerminate = true;
    worker->Start();
    // This is the last use of the worker. Once woken, it may delete itself at any moment, so the
    // test watches its own event instead.
    worker->Wake.Signal();
    EXPECT_TRUE(ended.WaitFor(10'000));
}

TEST(ThreadTimer, RunsOnlyWhileEnabledAndNeverTwiceAtOnce) {
    std::atomic<int> calls = 0, together = 0;
    std::atomic<bool> overlapped = false;
    TKarteiEvent called;
    TKarteiThreadTimer timer;
    timer.SetInterval(1);
    timer.SetEnabled(true);
    timer.SetOnTimer([&] {
        // A second call during the 2 milliseconds of sleep would raise the counter to 2.
        if (++together > 1) overlapped = true;
        ++calls;
        std::this_thread::sleep_for(std::chrono::milliseconds(2));
        --together;
        called.Signal();
    });
    for (int i = 0; i < 5; ++i) {
        EXPECT_TRUE(called.WaitFor(10'000));
        // Changes the interval between 1 and 2 milliseconds while the timer runs, which must
        // neither stop it nor start a parallel call.
        timer.SetInterval(i % 2 + 1);
    }
    EXPECT_FALSE(overlapped);
    timer.SetEnabled(false);
    const int before = calls;
    std::this_thread::sleep_for(std::chrono::milliseconds(10));
    EXPECT_EQ(calls, before);
}
