// What client and server tell each other about SQL statements.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/sql/StatementManager.h"

namespace kartei {

// From which on a peer knows these.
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

// How the reply to them begins.
struct TKarteiPreparedItems : TKarteiStatementManager::TPrepared {
    static auto Items(auto& self) {
        return ItemsOf(self.StatementType, self.IsLiveResult, self.InplaceResult,
                       self.SelectAllColumns, Since(ParameterCountVersion, self.ParametersCount));
    }
};

// Behind the parameters of an execution.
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
