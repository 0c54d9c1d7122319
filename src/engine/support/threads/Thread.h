// The engine's own threads.
//
// A thread starts with Start, not with its construction: until then the derived part doesn't exist.
// For the same reason it must have ended before it is deleted, so the last derived class calls Stop
// in its destructor.
#pragma once

#include "engine/support/HandleObjects.h"

#include <atomic>
#include <functional>
#include <future>

namespace kartei {

class TKarteiThread : public TKarteiHandleObject {
public:
    ~TKarteiThread() override;

    // Deletes itself when its work ends; nobody else may then refer to it. Set before Start, or
    // while the work still runs.
    std::atomic<bool> FreeOnTerminate = false;
    // Called on the thread itself as the last thing it does.
    std::function<void(TKarteiThread&)> OnTerminate;

    void Start();
    // Asks the work to end; it has to look at Terminated. Overrides also wake it.
    virtual void Terminate() { FTerminated = true; }
    // Waits for the end and returns the work's ReturnValue; 0 when it never started.
    int WaitFor();
    void Stop() {
        Terminate();
        WaitFor();
    }

    bool Terminated() const { return FTerminated; }
    bool Finished() const { return FFinished; }
    std::uint32_t ThreadID() const { return FThreadID; } // the system's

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
