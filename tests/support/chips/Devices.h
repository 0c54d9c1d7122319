// Helpers for tests with simulated devices.
#pragma once

#include "chips/driver/ChipTreiber.h"
#include "support/chips/SimDaze.h"
#include "support/chips/SimStation.h"
#include "support/framework/Eventually.h"

// A window that owns a driver and counts the driver's messages.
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
