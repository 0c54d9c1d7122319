// Collects the errors that a check of a file's header finds. A repair logs each of them. When a
// table is opened, it only matters whether there are any.
#pragma once

#include "engine/storage/TableContext.h"

#include <string>

namespace kartei {

class THeaderFindings {
public:
    THeaderFindings() = default; // for opening a table
    THeaderFindings(const TKarteiLogEvent& log, bool verifyOnly)
        : FLog(&log), FVerifyOnly(verifyOnly) {}

    // Returns whether a table is being opened, not repaired. If so, ignore harmless errors.
    bool IsForOpening() const { return !FLog; }
    bool HasProblems() const { return FAny; }

    // Reports an error. Returns true if the caller must correct it.
    bool ReportAndMayRepair(const std::string& problem, const char* repaired = ", error fixed") {
        FAny = true;
        if (FLog && *FLog) (*FLog)(FVerifyOnly ? problem : problem + repaired);
        return !FVerifyOnly;
    }
    void ReportUnfixable(const std::string& problem) {
        ReportAndMayRepair(problem, ", error cannot be fixed");
    }

private:
    const TKarteiLogEvent* FLog = nullptr;
    bool FVerifyOnly = true;
    bool FAny = false;
};

} // namespace kartei
