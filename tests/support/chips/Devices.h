// What tests with simulated devices share.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "support/chips/SimDaze.h"
#include "support/chips/SimStation.h"
#include "support/framework/Windows.h"

// Lets events through until it is so; false when that takes longer than any machine needs.
inline bool Eventually(const std::function<bool()>& isSo) {
    const QDeadlineTimer deadline(60000);
    QTimer tick;
    tick.start(10);
    while (!isSo() && !deadline.hasExpired()) {
        QCoreApplication::processEvents(QEventLoop::WaitForMoreEvents);
    }
    return isSo();
}

// A window that owns a driver, and counts what that tells it.
class TDriverOwner : public TGuarded<QWidget> {
public:
    TDriverOwner() { setObjectName("Owner"); }

    int Reads = 0, TimerReads = 0, Errors = 0, Steps = 0;

protected:
    void HandleMessage(TZNMessage& message) override {
        if (auto* read = message.As<TChipReadMsg>()) ++(read->IsZeitnahme ? TimerReads : Reads);
        if (message.As<TChipErrorMsg>()) ++Errors;
        if (message.As<TChipProgressMsg>()) ++Steps;
    }
};

inline void PrintTo(const TStempelRec& punch, std::ostream* out) {
    *out << punch.CodeNr << " on day " << punch.CodeTag << " at " << punch.CodeZeit;
}
