/*
 * Keeps the cancellers of each thread as a chain from the newest outwards, which waiting loops ask
 * whether to give up. Destroy them on their own thread, newest first, or the chain breaks.
 */
#include "engine/support/threads/LockWaitEnd.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace kartei {

namespace {

const std::chrono::milliseconds ShortWait(500), TimeBetweenLooks(100);

thread_local const TKarteiLockWaitCanceller* innermost = nullptr;

} // namespace

TKarteiLockWaitCanceller::TKarteiLockWaitCanceller(std::function<bool()> giveUp)
    : FGiveUp(std::move(giveUp)), FOuter(std::exchange(innermost, this)) {}

TKarteiLockWaitCanceller::~TKarteiLockWaitCanceller() {
    innermost = FOuter;
}

bool TKarteiLockWaitCanceller::MustEndWait(TTime start) {
    return innermost && TTime::clock::now() - start >= ShortWait && innermost->FGiveUp();
}

bool TKarteiLockWaitCanceller::Sleep(std::chrono::milliseconds pause, TTime start) {
    // A pause of 250 ms sleeps 100, 100 and 50 ms, asking before each sleep.
    for (; !MustEndWait(start); pause -= TimeBetweenLooks) {
        if (pause.count() <= 0) return true;
        std::this_thread::sleep_for(std::min(pause, TimeBetweenLooks));
    }
    return false;
}

} // namespace kartei
