// One SQL statement of a database: prepared once, then executed any number of times.
//
//     TKarteiStatementManager& statement = CreateStatementManager(database);
//     statement.PrepareStatement("DELETE FROM Teiln WHERE Nr = ?");
//     statement.ExecuteStatement(parameters);
//     database.RemoveStatementManager(statement);
//
// The database owns the statement. Only one thread at a time may use it. Texts are 8-bit.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/expression/ParamRecord.h"
#include "engine/session/DatabaseManager.h"
#include "engine/support/StatementType.h"

#include <functional>
#include <string>
#include <string_view>

namespace kartei {

using TKarteiAbortProgressEvent = std::function<void(int percentDone, bool& abort)>;

class TKarteiStatementManager : public TKarteiDatabaseUser {
public:
    // Options for a SELECT. Set them before preparing it.
    bool WantLiveResult = false;
    int MaxNumOfRows = -1; // -1: no limit

    TKarteiAbortProgressEvent OnAbortProgress;     // for SELECT, INSERT, UPDATE and DELETE
    TKarteiProgressEvent OnProgress;               // for statements on a whole table
    TKarteiSteppedProgressEvent OnSteppedProgress; // for VERIFY, REPAIR and UPGRADE, as is OnLog
    TKarteiLogEvent OnLog;
    // Decides whether a statement may lose data. If OnDataLost isn't set, ALTER TABLE may lose
    // values but no records, and CREATE UNIQUE INDEX fails instead of deleting records.
    TKarteiDataLostEvent OnDataLost;

    // Replaces the former statement. If the text has errors, throws KARTEI_SQLPARSE and prepares
    // nothing. If sqlText is part of a longer text, the offsets are the line and column where it
    // begins.
    virtual void PrepareStatement(std::string_view sqlText, int lineOffset = 1,
                                  int columnOffset = 1) = 0;
    // Returns a parameter for each "?". Before the first execution, parameters have a type but no
    // value.
    TKarteiParamRecord GetStatementParameters() const;
    // Returns the parameters as tokens, which are valid while the statement is prepared.
    const std::vector<TKarteiExprToken*>& ConstantParameters() const { return FParameters; }
    // Returns the result of a SELECT, which the statement owns. Returns nullptr for other
    // statements, or if an inner query was cancelled. Missing parameters keep their values.
    virtual TKarteiCursor* ExecuteStatement(const TKarteiParamRecord& parameters = {},
                                            bool generatePlan = false) = 0;
    // Copies the result of a SELECT. An empty newDatabaseName means the result's own database.
    virtual void SaveResultToTable(std::string_view newDatabaseName,
                                   std::string_view newTableName) = 0;

    struct TPrepared {
        TKarteiStatementType StatementType = sqUnknown;
        int ParametersCount = 0;
        std::string TableName; // the table that is changed; empty for a SELECT
        bool IsLiveResult = false;
        bool InplaceResult = false;
        bool SelectAllColumns = false;
    };
    const TPrepared& Prepared() const { return FPrepared; }
    virtual TKarteiCursor* ResultCursor() const = 0; // of a prepared SELECT; otherwise nullptr
    int ResultLocaleID() const;                      // 0 if there is no result

    struct TExecuted {
        double ExecutionTime = 0; // seconds
        int RowsAffected = 0;
        std::string PlanText;
    };
    const TExecuted& Executed() const { return FExecuted; }

    TKarteiDatabaseManager& Database() const { return FDatabase; }
    [[noreturn]] void ExecuteError(const std::string& message) const; // throws KARTEI_SQLEXEC

protected:
    explicit TKarteiStatementManager(TKarteiDatabaseManager& database) : FDatabase(database) {}

    void SetStatementParameters(const TKarteiParamRecord& parameters);

    std::vector<TKarteiExprToken*> FParameters;
    TPrepared FPrepared;
    TExecuted FExecuted;

private:
    TKarteiDatabaseManager& FDatabase;
};

TKarteiStatementManager& CreateStatementManager(TKarteiDatabaseManager& database);

} // namespace kartei
