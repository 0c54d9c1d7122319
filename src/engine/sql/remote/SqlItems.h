// The values that client and server exchange about SQL statements.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/sql/StatementManager.h"

namespace kartei {

// The first versions of the engine that support these features.
inline constexpr TKarteiVersion StatementTableVersion = Version(4, 1);
inline constexpr TKarteiVersion ParameterCountVersion = Version(4, 4);
inline constexpr TKarteiVersion PlanVersion = Version(4, 11);
inline constexpr TKarteiVersion ResultDatabaseVersion = Version(4, 24);
inline constexpr TKarteiVersion ParameterValuesVersion = Version(4, 47);

struct TKarteiPrepareItems {
    std::string SQLText = {};
    bool WantLiveResult = false;
    int MaxNumOfRows = -1;
    int LineOffset = 1;
    int ColumnOffset = 1;

    static auto Items(auto& self) {
        return ItemsOf(SizedBlock(self.SQLText), self.WantLiveResult, self.MaxNumOfRows,
                       Since(ErrorPositionVersion, self.LineOffset),
                       Since(ErrorPositionVersion, self.ColumnOffset));
    }
};

// The first values in the reply to TKarteiPrepareItems.
struct TKarteiPreparedItems : TKarteiStatementManager::TPrepared {
    static auto Items(auto& self) {
        return ItemsOf(self.StatementType, self.IsLiveResult, self.InplaceResult,
                       self.SelectAllColumns, Since(ParameterCountVersion, self.ParametersCount));
    }
};

// Sent after the parameters when a statement is executed.
struct TKarteiExecuteItems {
    bool GeneratePlan = false;
    bool SendProgress = false;
    bool SendDataLost = false;
    bool SendLog = false;

    static auto Items(auto& self) {
        return ItemsOf(Since(PlanVersion, self.GeneratePlan), self.SendProgress, self.SendDataLost,
                       self.SendLog);
    }
};

} // namespace kartei
