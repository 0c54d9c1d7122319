// Many readers or one writer. A stream of readers can keep a writer waiting.
//
// It belongs to no thread: another one may leave what this one entered, and nobody may enter twice
// for writing. Timeouts are milliseconds.
#pragma once

#include "engine/support/threads/Semaphore.h"

#include <atomic>

namespace kartei {

class TKarteiReadWriteLock {
public:
    bool EnterRead(std::uint32_t waitTimeout = WaitForever);
    void LeaveRead();
    bool EnterWrite(std::uint32_t waitTimeout = WaitForever);
    void LeaveWrite();

private:
    TKarteiSemaphore FReadSemaphore{1, 1};  // guards the count
    TKarteiSemaphore FWriteSemaphore{1, 1}; // held by the writer or for all readers together
    int FReaderCount = 0;
};

// The same for holds of a few instructions: it polls instead of sleeping.
class TKarteiReadWriteSpinLock {
public:
    // A timeout of 0 doesn't try at all.
    bool BeginRead(std::uint32_t timeout = WaitForever);
    void EndRead();
    bool BeginWrite(std::uint32_t timeout = WaitForever);
    bool EndWrite(); // false when nobody was writing

private:
    std::atomic<int> FValue = 0; // number of readers, -1 for a writer
};

} // namespace kartei
