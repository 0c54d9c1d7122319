// A statement that this process parses and executes itself. It holds what all its queries share.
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

    // The first half of preparing, which looks at no table.
    TKarteiQueryManager& ParseStatement(std::string_view sqlText, int lineOffset = 1,
                                        int columnOffset = 1);

    const TKarteiQueryManager& Query() const { return *FQueryManager; } // once it is parsed

    // For each row that a SELECT looks at, also an inner one; it ends the statement by raising.
    // Progress won't do for that: in a large join hours can lie between two of its steps.
    std::function<void()> OnSelectRow;

    // For the queries, to whose trees the parameters belong

    TKarteiExprVerifier Verifier; // see TKarteiQueryManager::Verifier
    TKarteiPlan Plan;
    const std::string& SQLText() const { return FParser.GetExpression(); }
    bool DoProgress(int percentDone) const; // true: the user cancels

private:
    TKarteiExprParser FParser;
    std::unique_ptr<TKarteiQueryManager> FQueryManager;
};

} // namespace kartei
