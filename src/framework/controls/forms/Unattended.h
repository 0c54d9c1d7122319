// Runs work without a user at the screen: timers, card intake, servers, uploads and automatic
// lists.
//
//     const TOutcome outcome = RunUnattended(LockWait, [&] {
//         AktWK()->ReadWKCfg();
//         OpenTable(ChipDB);
//         StoreCard(card);
//     });
//     if (!outcome) WriteHint(outcome.Error); // keep the card, and try again at the next tick
//
// For everything that the work calls:
// - No message box is shown. An error is stored in the outcome. A question is answered with No or
//   Cancel, and counts as an error. A mere message is written to the log.
// - The work waits for a single lock no longer than `lockWait`, and a lock conflict closes no
//   tables.
// - ProcessMessages() and the wait cursor process no events.
//
// Report windows do all this in RefreshUnattended().
#pragma once

#include "engine/support/threads/LockWaitLimit.h"

#include <QString>

#include <exception>
#include <functional>

struct TOutcome {
    bool Ok = true;
    QString Error;         // the first error, translated, in one line; empty for an abort
    bool IsLocked = false; // another user's lock was the reason; a retry may succeed

    explicit operator bool() const { return Ok; }
};

// The usual time to wait for a lock: enough for a short write of another PC, and too short for
// users to notice.
constexpr std::chrono::milliseconds LockWait{200};

// Never throws. The outcome includes errors that the work has reported and handled itself.
[[nodiscard]] TOutcome RunUnattended(std::chrono::milliseconds lockWait,
                                     const std::function<void()>& work) noexcept;

// --- For code that would show a message or ask the user ---

const TOutcome* UnattendedOutcome(); // the outcome so far; null if a user is present
inline bool IsUnattended() {
    return UnattendedOutcome() != nullptr;
}
void FailOutcome(const QString& error, bool isLocked = false);
void FailOutcome(std::exception_ptr error);

// While this object exists, IsUnattended() returns false. Use it for an event loop, such as that of
// a dialog: its events come from a user, even if unattended work has started the loop.
class TAttendedScope {
public:
    TAttendedScope();
    ~TAttendedScope();
    TAttendedScope(const TAttendedScope&) = delete;

private:
    TOutcome* const outer_;
    const kartei::TKarteiLockWaitLimit noLimit_{kartei::TKarteiLockWaitLimit::None};
};
