// The engine's own threads.
//
// Call Start() after the constructor, and Stop() in the destructor of the most derived class: the
// thread may use all parts of the object.
#pragma once

#include "engine/support/HandleObjects.h"

#include <atomic>
#include <functional>
#include <future>

namespace kartei {

class TKarteiThread : public TKarteiHandleObject {
public:
    ~TKarteiThread() override;

    // If true, the thread deletes itself when its work ends, and no other code may refer to it
    // then. Set this before the work ends.
    std::atomic<bool> FreeOnTerminate = false;
    // Called on the thread itself after its work.
    std::function<void(TKarteiThread&)> OnTerminate;

    void Start();
    // Asks the work to end: Execute() must check Terminated(). Override this to wake a waiting
    // thread.
    virtual void Terminate() { FTerminated = true; }
    // Waits for the end and returns the work's ReturnValue, or 0 if the thread was never started.
    int WaitFor();
    void Stop() {
        Terminate();
        WaitFor();
    }

    bool Terminated() const { return FTerminated; }
    bool Finished() const { return FFinished; }
    std::uint32_t ThreadID() const { return FThreadID; } // the system's number

protected:
    virtual void Execute() = 0;

    int ReturnValue = 0;

private:
    int Run();

    std::atomic<bool> FTerminated = false;
    std::atomic<bool> FFinished = false;
    std::atomic<std::uint32_t> FThreadID = 0;
    std::shared_future<int> FEnd;
};

} // namespace kartei
