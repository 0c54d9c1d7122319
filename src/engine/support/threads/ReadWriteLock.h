// A lock for many readers or one writer. A constant stream of readers can keep a writer waiting.
//
// Any thread may release the lock. A writing thread must not enter it again. Timeouts are
// milliseconds.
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
    TKarteiSemaphore FReadSemaphore{1, 1};  // guards FReaderCount
    TKarteiSemaphore FWriteSemaphore{1, 1}; // held by the writer or for all readers together
    int FReaderCount = 0;
};

// A read-write lock that is held for a few instructions only: it polls instead of sleeping.
class TKarteiReadWriteSpinLock {
public:
    // With a timeout of 0, BeginRead() and BeginWrite() fail without trying.
    bool BeginRead(std::uint32_t timeout = WaitForever);
    void EndRead();
    bool BeginWrite(std::uint32_t timeout = WaitForever);
    bool EndWrite(); // false if there was no writer

private:
    std::atomic<int> FValue = 0; // number of readers, -1 for a writer
};

} // namespace kartei
