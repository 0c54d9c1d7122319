#include "engine/support/threads/LockWaitEnd.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace kartei {

namespace {

const std::chrono::milliseconds ShortWait(500), TimeBetweenLooks(100);

thread_local const TKarteiLockWaitEnd* innermost = nullptr;

} // namespace

TKarteiLockWaitEnd::TKarteiLockWaitEnd(std::function<bool()> giveUp)
    : FGiveUp(std::move(giveUp)), FOuter(std::exchange(innermost, this)) {}

TKarteiLockWaitEnd::~TKarteiLockWaitEnd() {
    innermost = FOuter;
}

bool TKarteiLockWaitEnd::Reached(TTime start) {
    return innermost && TTime::clock::now() - start >= ShortWait && innermost->FGiveUp();
}

bool TKarteiLockWaitEnd::Sleep(std::chrono::milliseconds pause, TTime start) {
    for (; !Reached(start); pause -= TimeBetweenLooks) {
        if (pause.count() <= 0) return true;
        std::this_thread::sleep_for(std::min(pause, TimeBetweenLooks));
    }
    return false;
}

} // namespace kartei
