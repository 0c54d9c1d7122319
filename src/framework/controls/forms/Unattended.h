// Work without a person at the screen: ticks, card intake, servers, uploads, automatic lists.
//
//     const TOutcome outcome = RunUnattended(LockWait, [&] {
//         AktWK()->ReadWKCfg();
//         OpenTable(ChipDB);
//         StoreCard(card);
//     });
//     if (!outcome) WriteHint(outcome.Error); // keep the card, and try again at the next tick
//
// Whatever the work calls then:
//   - shows no message box. An error goes into the outcome; a question is answered with No or
//     Cancel, and counts as an error; a mere message goes to the log.
//   - waits for no single lock longer than was said, and a conflict of locks closes no tables.
//   - lets no events through with ProcessMessages or a wait cursor.
// Report windows have it as RefreshUnattended.
#pragma once

#include "engine/support/threads/LockWaitLimit.h"

#include <QString>

#include <exception>
#include <functional>

struct TOutcome {
    bool Ok = true;
    QString Error;         // the first one, translated and in one line; none of a silent abort
    bool IsLocked = false; // it was somebody's lock: a later try may well succeed

    explicit operator bool() const { return Ok; }
};

// What another PC stores at once is done by then, and nobody notices the pause. Another time needs
// a reason and a name of its own.
constexpr std::chrono::milliseconds LockWait{200};

// Never raises. Errors that the work itself has told and then dealt with are in the outcome too.
[[nodiscard]] TOutcome RunUnattended(std::chrono::milliseconds lockWait,
                                     const std::function<void()>& work) noexcept;

// --- For code that would tell or ask the user ---

const TOutcome* UnattendedOutcome(); // so far; null when a person is there
inline bool IsUnattended() {
    return UnattendedOutcome() != nullptr;
}
void ReportUnattendedError(const QString& error, bool isLocked = false);
void ReportUnattendedError(std::exception_ptr error);

// Around an event loop: what it lets through is no part of the unattended work that it may be in.
class TAttendedScope {
public:
    TAttendedScope();
    ~TAttendedScope();
    TAttendedScope(const TAttendedScope&) = delete;

private:
    TOutcome* const outer_;
    const kartei::TKarteiLockWaitLimit noLimit_{kartei::TKarteiLockWaitLimit::None};
};
