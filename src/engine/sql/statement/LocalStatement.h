// An SQL statement that is parsed and executed in this process
#pragma once

#include "engine/expression/ExprParser.h"
#include "engine/expression/ExprVerifier.h"
#include "engine/sql/StatementManager.h"
#include "engine/sql/model/QueryManager.h"
#include "engine/sql/statement/Plan.h"

#include <memory>

namespace kartei {

class TKarteiLocalStatement final : public TKarteiStatementManager {
public:
    explicit TKarteiLocalStatement(TKarteiDatabaseManager& database);

    void PrepareStatement(std::string_view sqlText, int lineOffset = 1,
                          int columnOffset = 1) override;
    TKarteiCursor* ExecuteStatement(const TKarteiParamRecord& parameters = {},
                                    bool generatePlan = false) override;
    void SaveResultToTable(std::string_view newDatabaseName,
                           std::string_view newTableName) override;
    TKarteiCursor* ResultCursor() const override;
    void Reset() override; // nothing is prepared afterwards

    // Does the first part of PrepareStatement(), which needs no table.
    TKarteiQueryManager& ParseStatement(std::string_view sqlText, int lineOffset = 1,
                                        int columnOffset = 1);

    const TKarteiQueryManager& Query() const { return *FQueryManager; } // only after parsing

    // Called for each row that a SELECT reads from any table. May throw to end the statement. In a
    // large join, hours may pass until OnAbortProgress can do so.
    std::function<void()> OnSelectRow;

    // Used by queries

    TKarteiExprVerifier Verifier; // see TKarteiQueryManager::PrepareVerifier
    TKarteiPlan Plan;
    const std::string& SQLText() const { return FParser.GetExpression(); }
    bool DoProgress(int percentDone) const; // returns whether the user cancels

private:
    TKarteiExprParser FParser;
    std::unique_ptr<TKarteiQueryManager> FQueryManager;
};

} // namespace kartei
