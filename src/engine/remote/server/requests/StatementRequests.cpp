// Requests for SQL statements. A statement checks the user's rights for each table that it opens.

#include "engine/expression/ExprPacking.h"
#include "engine/remote/protocol/Parameters.h"
#include "engine/remote/server/SqlPasswords.h"
#include "engine/remote/server/requests/CursorReplies.h"
#include "engine/sql/remote/SqlItems.h"
#include "engine/sql/statement/LocalStatement.h"

namespace kartei {

namespace {

using TStatement = TKarteiStatementManager;

// Highest line and column of a script at which a statement may begin. Higher numbers could
// overflow.
const int MaxOffset = 100'000'000;

void CreateStatement(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    auto& statement = dynamic_cast<TKarteiLocalStatement&>(CreateStatementManager(database));
    // Ends a SELECT if the client has disconnected. Statements that change a table are completed.
    statement.OnSelectRow = [&session = request.Session()] {
        if (session.ClientIsGone()) Abort();
    };
    TKarteiScopeGuard remove([&] { database.RemoveStatementManager(statement); });
    request.Reply(request.Session().AddStatementManager(statement));
    remove.Dismiss();
}

void FreeStatement(TKarteiRequest&, TStatement& statement) {
    statement.Database().RemoveStatementManager(statement);
}

// Masks the passwords in the log and in the error message, which may quote the statement.
template <class TWork>
void RunAndLogSqlOnFailure(TKarteiRequest& request, std::string_view sqlText, TWork work) {
    TKarteiScopeGuard failed([&] { request.LogData = MaskPasswords(sqlText); });
    try {
        work();
    } catch (const EKarteiEngineError& error) {
        TKarteiErrorNames names = error.Names;
        names.Message = MaskPasswordsInMessage(names.Message, sqlText);
        throw EKarteiEngineError(error.ErrorCode, std::move(names), error.OSErrorCode);
    }
    failed.Dismiss();
}

// Preparing

void ReplyResult(TKarteiRequest& request, const TStatement& statement) {
    TKarteiCursor& result = *statement.ResultCursor();
    const TKarteiDatabaseManager& database = result.DatabaseManager();
    const bool isLive = statement.Prepared().IsLiveResult;
    if (isLive) request.Reply(database.Name(), Since(ResultDatabaseVersion, database.Handle()));
    AddAndReplyResultCursor(request, result);
    if (isLive && !statement.Prepared().SelectAllColumns) ReplyResultFields(request, result);
}

void PrepareStatement(TKarteiRequest& request, TStatement& statement) {
    const auto options = request.Get<TKarteiPrepareItems>();
    statement.WantLiveResult = options.WantLiveResult;
    statement.MaxNumOfRows = options.MaxNumOfRows;
    RunAndLogSqlOnFailure(request, options.SQLText, [&] {
        statement.PrepareStatement(options.SQLText, std::clamp(options.LineOffset, 0, MaxOffset),
                                   std::clamp(options.ColumnOffset, 0, MaxOffset));
    });
    request.Reply(TKarteiPreparedItems{statement.Prepared()});
    for (const TKarteiExprToken* parameter : statement.ConstantParameters())
        request.Reply(Since(ParameterValuesVersion, SizedBlock(PackExprTokens(parameter))));
    if (statement.ResultCursor())
        ReplyResult(request, statement);
    else
        request.Reply(statement.Prepared().TableName);
}

// Executing

// Forwards the statement's events to the client while the returned guard exists. Cancels the
// statement if the client has disconnected.
[[nodiscard]] auto Report(TKarteiServerSession& session, TStatement& statement,
                          const TKarteiExecuteItems& options) {
    const TKarteiCallbacks& client = session.Callbacks();
    if (options.SendProgress) {
        statement.OnAbortProgress = client.OnAbortProgress;
        statement.OnProgress = UntilClientIsGone(session, client.OnProgress);
        statement.OnSteppedProgress = UntilClientIsGone(session, client.OnSteppedProgress);
    }
    if (options.SendDataLost) statement.OnDataLost = client.OnDataLost;
    if (options.SendLog) statement.OnLog = client.OnLog;
    return TKarteiScopeGuard([&statement] {
        statement.OnAbortProgress = nullptr;
        statement.OnProgress = nullptr;
        statement.OnSteppedProgress = nullptr;
        statement.OnDataLost = nullptr;
        statement.OnLog = nullptr;
    });
}

void LogAndReplyIfTransaction(TKarteiRequest& request, const TKarteiLocalStatement& statement) {
    const auto log = [&](const char* label) {
        request.Log(label + (" [" + statement.SQLText()) + "]");
    };
    const TKarteiStatementType type = statement.Prepared().StatementType;
    if (type == sqCommit) log("Transaction committed");
    if (type == sqRollback) log("Transaction rolled back");
    if (type != sqStartTransaction || request.ClientVersion() < RestrictedTransactionVersion)
        return;
    const std::vector<std::string>& tables = statement.Query().TransactionTables;
    request.Reply(tables);
    log(tables.empty() ? "Transaction started" : "Restricted transaction started");
}

void ExecuteStatement(TKarteiRequest& request, TStatement& statement) {
    const auto& local = dynamic_cast<const TKarteiLocalStatement&>(statement);
    const TKarteiParamRecord parameters = UnpackParameters(request.In);
    const auto options = request.Get<TKarteiExecuteItems>();
    const auto reports = Report(request.Session(), statement, options);
    bool hasResult = false;
    RunAndLogSqlOnFailure(request, local.SQLText(), [&] {
        hasResult = statement.ExecuteStatement(parameters, options.GeneratePlan);
    });

    const TStatement::TExecuted& executed = statement.Executed();
    request.Reply(executed.ExecutionTime, executed.RowsAffected);
    if (options.GeneratePlan) request.Reply(SizedBlock(executed.PlanText));
    if (!statement.ResultCursor()) return LogAndReplyIfTransaction(request, local);
    request.Reply(StateOf(*statement.ResultCursor()));
    // If an inner query was cancelled, there is no new result. `true` tells this to the client.
    if (!hasResult) request.Reply(true);
}

// If the client names no database, uses the result's database. If that is temporary, uses the
// statement's, since clients may not create tables in a temporary database.
void SaveResultToTable(TKarteiRequest& request, TStatement& statement) {
    auto databaseName = request.Get<std::string>();
    const std::string tableName = UnpackTableName(request);
    const auto reports =
        Report(request.Session(), statement, {.SendProgress = request.Get<bool>()});
    const TKarteiCursor* const result = statement.ResultCursor();
    if (databaseName.empty() && result && result->Temporary)
        databaseName = statement.Database().Name();
    statement.SaveResultToTable(databaseName, tableName);
}

void InTransaction(TKarteiRequest& request, TKarteiDatabaseManager& database) {
    request.Reply(database.InTransaction());
}

const TKarteiRequestRule Rules[] = {
    {REQUEST_CREATESTMT, NoRight, CreateStatement},
    {REQUEST_PREPARESTMT, NoRight, PrepareStatement},
    {REQUEST_EXECUTESTMT, NoRight, ExecuteStatement},
    {REQUEST_FREESTMT, NoRight, FreeStatement},
    {REQUEST_SAVERESULT, drCreate, SaveResultToTable},
    {REQUEST_INTRANSACTION, NoRight, InTransaction},
};

} // namespace

TKarteiRequestRules StatementRequests() {
    return Rules;
}

} // namespace kartei
