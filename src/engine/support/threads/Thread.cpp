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
    // Detaches the system's thread, since a TKarteiThread may delete itself, and then nobody could
    // join the thread.
    try {
        std::thread([this, end = std::move(end)]() mutable { end.set_value(Run()); }).detach();
    } catch (...) {
        FEnd = {}; // no thread was created, so WaitFor() mustn't wait
        throw;
    }
}

int TKarteiThread::Run() {
    FThreadID = SystemThreadID();
    if (!FTerminated) {
        try {
            Execute();
        } catch (...) {
            // An exception ends this thread's work, but not the program.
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
    // A thread that deletes itself calls this in its destructor, and must not wait for itself.
    if (!FEnd.valid() || FThreadID == SystemThreadID()) return 0;
    return FEnd.get();
}

} // namespace kartei
