#include "framework/controls/forms/Unattended.h"

#include "base/Abort.h"
#include "framework/controls/forms/Guard.h"
#include "framework/tabledb/DBErrors.h"

#include <QScopedValueRollback>

static thread_local TOutcome* running = nullptr;

TOutcome RunUnattended(std::chrono::milliseconds lockWait,
                       const std::function<void()>& work) noexcept {
    TOutcome outcome;
    {
        const QScopedValueRollback unattended(running, &outcome);
        const kartei::TKarteiLockWaitLimit limit(lockWait);
        Guarded(work);
    }
    return outcome;
}

const TOutcome* UnattendedOutcome() {
    return running;
}

void FailOutcome(const QString& error, bool isLocked) {
    if (!running) return;
    running->Ok = false;
    if (!running->Error.isEmpty()) return;
    running->Error = error.simplified();
    running->IsLocked |= isLocked;
}

void FailOutcome(std::exception_ptr error) {
    try {
        std::rethrow_exception(error);
    } catch (const EAbort&) {
        FailOutcome(QString());
    } catch (const EDatabaseError& databaseError) {
        // Shows no box while nobody is at the PC, but reports the error with its usual text.
        ShowDatabaseError(nullptr, databaseError, {});
    } catch (...) {
        FailOutcome(ErrorText(error));
    }
}

TAttendedScope::TAttendedScope() : outer_(std::exchange(running, nullptr)) {}

TAttendedScope::~TAttendedScope() {
    running = outer_;
}
