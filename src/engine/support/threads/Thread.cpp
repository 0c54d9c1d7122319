#include "engine/support/threads/Thread.h"

#include "base/SystemCalls.h"

#include <cassert>
#include <thread>

namespace kartei {

TKarteiThread::~TKarteiThread() {
    assert(!FEnd.valid() || FFinished);
}

void TKarteiThread::Start() {
    std::promise<int> end;
    FEnd = end.get_future().share();
    // Detached, since a thread that deletes itself has nobody to join it.
    try {
        std::thread([this, end = std::move(end)]() mutable { end.set_value(Run()); }).detach();
    } catch (...) {
        FEnd = {}; // the system has no thread left, so there is none to wait for
        throw;
    }
}

int TKarteiThread::Run() {
    FThreadID = SystemThreadID();
    if (!FTerminated) {
        try {
            Execute();
        } catch (...) {
            // Ends this thread's work, not the program.
        }
    }
    const bool freeOnTerminate = FreeOnTerminate;
    const int returnValue = ReturnValue;
    if (OnTerminate) OnTerminate(*this);
    FFinished = true;
    if (freeOnTerminate) delete this;
    return returnValue;
}

int TKarteiThread::WaitFor() {
    // Its own destructor runs on the thread when it deletes itself.
    if (!FEnd.valid() || FThreadID == SystemThreadID()) return 0;
    return FEnd.get();
}

} // namespace kartei
