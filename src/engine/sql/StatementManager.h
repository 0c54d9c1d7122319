// One SQL statement of a database: prepared once, then executed any number of times.
//
//     TKarteiStatementManager& statement = CreateStatementManager(database);
//     statement.PrepareStatement("DELETE FROM Teiln WHERE Nr = ?");
//     statement.ExecuteStatement(parameters);
//     database.RemoveStatementManager(statement);
//
// The database owns it. Texts are 8-bit. One thread uses it at a time.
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
    // What the caller asks of a SELECT, before it is prepared. Locally the limit may change later.
    bool WantLiveResult = false;
    int MaxNumOfRows = -1; // none

    TKarteiAbortProgressEvent OnAbortProgress;     // of SELECT, INSERT, UPDATE and DELETE
    TKarteiProgressEvent OnProgress;               // of work on a whole table
    TKarteiSteppedProgressEvent OnSteppedProgress; // of VERIFY, REPAIR and UPGRADE, as the next
    TKarteiLogEvent OnLog;
    // Without it ALTER TABLE accepts all losses, and CREATE UNIQUE INDEX none.
    TKarteiDataLostEvent OnDataLost;

    // Takes the place of what was prepared before; after an error nothing is prepared. Mistakes in
    // the text raise KARTEI_SQLPARSE. The offsets say where the text begins in a longer one.
    virtual void PrepareStatement(std::string_view sqlText, int lineOffset = 1,
                                  int columnOffset = 1) = 0;
    // Each "?" in the order of the text, with the type of its place or the value it had last.
    TKarteiParamRecord GetStatementParameters() const;
    // The same as tokens. They get their values before each execution, and must live as long as the
    // statement is prepared.
    const std::vector<TKarteiExprToken*>& ConstantParameters() const { return FParameters; }
    // Parameters beyond those given keep their values. The result of a SELECT stays the
    // statement's; all other kinds, and a SELECT that was cancelled in an inner query, give null.
    virtual TKarteiCursor* ExecuteStatement(const TKarteiParamRecord& parameters = {},
                                            bool generatePlan = false) = 0;
    // Copies the result of a SELECT. An empty database name stands for the result's own.
    virtual void SaveResultToTable(std::string_view newDatabaseName,
                                   std::string_view newTableName) = 0;

    struct TPrepared {
        TKarteiStatementType StatementType = sqUnknown;
        int ParametersCount = 0;
        std::string TableName; // the one that is changed or worked on; none for a SELECT
        bool IsLiveResult = false;
        bool InplaceResult = false;
        bool SelectAllColumns = false;
    };
    const TPrepared& Prepared() const { return FPrepared; }
    virtual TKarteiCursor* ResultCursor() const = 0; // of a prepared SELECT, else null
    int ResultLocaleID() const;                      // else 0

    struct TExecuted {
        double ExecutionTime = 0; // seconds
        int RowsAffected = 0;
        std::string PlanText;
    };
    const TExecuted& Executed() const { return FExecuted; } // the last time

    TKarteiDatabaseManager& Database() const { return FDatabase; }
    [[noreturn]] void ExecuteError(const std::string& message) const; // KARTEI_SQLEXEC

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
