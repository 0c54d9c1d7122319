/*
 * Two locks for many readers or one writer. In the first, the first reader takes the write
 * semaphore for all readers, and the last one returns it. The second keeps its state in one atomic
 * number, which callers poll until their change succeeds or the time is up.
 */
#include "engine/support/threads/ReadWriteLock.h"

namespace kartei {

bool TKarteiReadWriteLock::EnterRead(std::uint32_t waitTimeout) {
    if (!FReadSemaphore.WaitFor(waitTimeout)) return false;
    // The first reader waits for a writer while it holds FReadSemaphore, so later readers queue
    // there. Both waits get the full timeout: with 100 ms, a call can last nearly 200 ms.
    const bool entered = FReaderCount > 0 || FWriteSemaphore.WaitFor(waitTimeout);
    if (entered) ++FReaderCount;
    FReadSemaphore.Release();
    return entered;
}

void TKarteiReadWriteLock::LeaveRead() {
    FReadSemaphore.WaitFor(WaitForever);
    if (--FReaderCount == 0) FWriteSemaphore.Release();
    FReadSemaphore.Release();
}

bool TKarteiReadWriteLock::EnterWrite(std::uint32_t waitTimeout) {
    return FWriteSemaphore.WaitFor(waitTimeout);
}

void TKarteiReadWriteLock::LeaveWrite() {
    FWriteSemaphore.Release();
}

namespace {

// Repeats `attempt` until it returns true or the time is up.
template <class TAttempt>
bool Spin(std::uint32_t timeout, TAttempt attempt) {
    const std::uint32_t start = SysTickCount();
    // The unsigned difference survives the restart at 0: from 4294967290 to 4 are 10 ms.
    while (TickDifference(start, SysTickCount()) < timeout) {
        if (attempt()) return true;
        SysYield();
    }
    return false;
}

} // namespace

bool TKarteiReadWriteSpinLock::BeginRead(std::uint32_t timeout) {
    return Spin(timeout, [this] {
        int readers = FValue;
        while (readers >= 0) {
            // A failed exchange reloads `readers`, so the loop ends when a writer appears.
            if (FValue.compare_exchange_weak(readers, readers + 1)) return true;
        }
        return false;
    });
}

void TKarteiReadWriteSpinLock::EndRead() {
    int readers = FValue;
    while (readers > 0 && !FValue.compare_exchange_weak(readers, readers - 1)) {
    }
}

bool TKarteiReadWriteSpinLock::BeginWrite(std::uint32_t timeout) {
    return Spin(timeout, [this] {
        int nobody = 0;
        return FValue.compare_exchange_strong(nobody, -1);
    });
}

bool TKarteiReadWriteSpinLock::EndWrite() {
    int writer = -1;
    return FValue.compare_exchange_strong(writer, 0);
}

} // namespace kartei
