// What a check of a file's header finds. For a repair each thing is one line of its log; opening a
// table only wants to know whether there is any.
#pragma once

#include "engine/storage/TableContext.h"

#include <string>

namespace kartei {

class THeaderFindings {
public:
    THeaderFindings() = default; // for opening
    THeaderFindings(const TKarteiLogEvent& log, bool verifyOnly)
        : FLog(&log), FVerifyOnly(verifyOnly) {}

    // Opening lets pass what does no harm and only a repair minds.
    bool WhenOpening() const { return !FLog; }
    bool Any() const { return FAny; }

    // True when the caller has to mend it.
    bool Found(const std::string& problem, const char* repaired = ", error fixed") {
        FAny = true;
        if (FLog && *FLog) (*FLog)(FVerifyOnly ? problem : problem + repaired);
        return !FVerifyOnly;
    }
    void FoundForGood(const std::string& problem) { Found(problem, ", error cannot be fixed"); }

private:
    const TKarteiLogEvent* FLog = nullptr;
    bool FVerifyOnly = true;
    bool FAny = false;
};

} // namespace kartei
