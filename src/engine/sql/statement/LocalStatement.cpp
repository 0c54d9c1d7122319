#include "engine/sql/statement/LocalStatement.h"

#include "engine/session/EngineManager.h"
#include "engine/sql/parser/StatementParser.h"

namespace kartei {

TKarteiLocalStatement::TKarteiLocalStatement(TKarteiDatabaseManager& database)
    : TKarteiStatementManager(database) {
    FParser.ErrorCode = Verifier.ErrorCode = KARTEI_SQLPARSE;
    FParser.ErrorDBName = Verifier.ErrorDBName = database.ProperDatabaseName();
    FParser.TableExtension = database.Engine().DataExtension;
    FParser.ConstantParameters = &FParameters;
}

void TKarteiLocalStatement::Reset() {
    FPrepared = {};
    FExecuted = {};
    FParameters.clear();
    FQueryManager.reset();
}

TKarteiQueryManager& TKarteiLocalStatement::ParseStatement(std::string_view sqlText, int lineOffset,
                                                           int columnOffset) {
    Reset();
    TKarteiScopeGuard reset([&] { Reset(); });
    FQueryManager = std::make_unique<TKarteiQueryManager>(*this);
    FParser.ErrorContext = "SQL statement";
    FParser.SetExpression(sqlText, lineOffset, columnOffset);
    FParser.NextToken();
    TKarteiStatementParser(FParser, *FQueryManager).ParseQuery();
    reset.Dismiss();
    return *FQueryManager;
}

void TKarteiLocalStatement::PrepareStatement(std::string_view sqlText, int lineOffset,
                                             int columnOffset) {
    TKarteiQueryManager& query = ParseStatement(sqlText, lineOffset, columnOffset);
    TKarteiScopeGuard reset([&] { Reset(); });
    const TKarteiStatementType type = query.QueryType;
    query.WantLiveResult = type != sqSelect || (WantLiveResult && query.ResultTableName.empty());
    if (type == sqSelect) query.MaxNumOfRows = MaxNumOfRows;
    query.PrepareQuery();
    FPrepared = {.StatementType = type,
                 .ParametersCount = static_cast<int>(FParameters.size()),
                 .TableName = IsDataChange(type)       ? query.MasterSourceTable().TableName()
                              : IsTableStatement(type) ? query.ResultCursor->TableName()
                                                       : "",
                 .IsLiveResult = query.LiveResult,
                 .InplaceResult = query.InPlaceResult,
                 .SelectAllColumns = query.SelectAllColumns};
    reset.Dismiss();
}

TKarteiCursor* TKarteiLocalStatement::ExecuteStatement(const TKarteiParamRecord& parameters,
                                                       bool generatePlan) {
    const TKarteiStatementType type = FPrepared.StatementType;
    if (type == sqUnknown) ExecuteError("The statement is not prepared");
    TKarteiQueryManager& query = *FQueryManager;
    FExecuted = {};
    Plan.Start(generatePlan);
    SetStatementParameters(parameters);
    if (type == sqSelect) query.MaxNumOfRows = MaxNumOfRows;

    query.ExecuteQuery();
    FExecuted = {query.ExecutionTime(), query.RowsAffected, Plan.Text()};
    Database().Engine().SQLTrigger(Database(), type, SQLText(), FExecuted.ExecutionTime,
                                   FExecuted.RowsAffected);
    return query.WasExecuted() ? ResultCursor() : nullptr;
}

TKarteiCursor* TKarteiLocalStatement::ResultCursor() const {
    return FPrepared.StatementType == sqSelect ? FQueryManager->ResultCursor : nullptr;
}

void TKarteiLocalStatement::SaveResultToTable(std::string_view newDatabaseName,
                                              std::string_view newTableName) {
    if (!ResultCursor()) ExecuteError("The statement has no result set");
    FQueryManager->Runner().SaveResultToTable(newDatabaseName, newTableName);
}

bool TKarteiLocalStatement::DoProgress(int percentDone) const {
    bool abort = false;
    if (OnAbortProgress) OnAbortProgress(percentDone, abort);
    return abort;
}

} // namespace kartei
