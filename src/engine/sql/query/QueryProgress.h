// Reports how many rows have been read, and notices if the user cancels.
#pragma once

#include "engine/session/Progress.h"
#include "engine/sql/statement/LocalStatement.h"

#include <algorithm>

namespace kartei {

class TKarteiQueryProgress {
public:
    explicit TKarteiQueryProgress(const TKarteiLocalStatement& statement)
        : FProgress(statement.Database().Session(), [this, &statement](int percent) {
              FCancelled = statement.DoProgress(percent);
          }) {}
    TKarteiQueryProgress(const TKarteiQueryProgress&) = delete;
    TKarteiQueryProgress& operator=(const TKarteiQueryProgress&) = delete;

    // Returns false if the user has cancelled.
    bool RowRead(int rowCount) {
        FRowsRead++;
        FProgress.Reached(FRowsRead, std::max(rowCount, FRowsRead));
        return !FCancelled;
    }
    bool Cancelled() const { return FCancelled; }
    void Finish() { FProgress.Finish(); } // at the end, when it is too late to cancel

private:
    TKarteiProgress FProgress;
    int FRowsRead = 0;
    bool FCancelled = false;
};

} // namespace kartei
