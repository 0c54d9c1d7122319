#include "engine/sql/remote/RemoteStatement.h"

#include "base/Text.h"
#include "engine/expression/ExprPacking.h"
#include "engine/remote/protocol/Parameters.h"
#include "engine/sql/remote/SqlItems.h"

namespace kartei {

TKarteiRemoteStatement::TKarteiRemoteStatement(TKarteiDatabaseManager& database)
    : TKarteiStatementManager(database), FSession(*database.Session().Remote()) {}

void TKarteiRemoteStatement::Reset() {
    const TKarteiScopeGuard forget([this] { ClearClientState(); });
    const TKarteiScopeGuard free([this] {
        if (FRemoteID != 0) FSession.ReleaseOnServer(REQUEST_FREESTMT, std::exchange(FRemoteID, 0));
    });
}

void TKarteiRemoteStatement::ClearClientState() {
    FPrepared = {};
    FExecuted = {};
    FParameters.clear();
    FOwnParameters.clear();
    if (auto* result = std::exchange(FResult, nullptr))
        result->DatabaseManager().RemoveCursor(*result);
    if (TKarteiDatabaseManager* other = std::exchange(FOtherDatabase, nullptr))
        other->Session().CloseDatabase(*other);
}

TKarteiCall TKarteiRemoteStatement::WithEvents(TKarteiRequestCode code) const {
    return {code,
            {.OnProgress = OnProgress,
             .OnAbortProgress = OnAbortProgress,
             .OnSteppedProgress = OnSteppedProgress,
             .OnLog = OnLog,
             .OnDataLost = OnDataLost}};
}

// Preparing

void TKarteiRemoteStatement::PrepareStatement(std::string_view sqlText, int lineOffset,
                                              int columnOffset) {
    ClearClientState();
    if (FRemoteID == 0) FRemoteID = FSession.Ask<int>(REQUEST_CREATESTMT, Database().RemoteID);
    // If only the reply is lost, the server still has the statement. So it is freed there before
    // the next request.
    TKarteiScopeGuard failed([this] {
        FSession.QueueRelease(REQUEST_FREESTMT, std::exchange(FRemoteID, 0));
        ClearClientState();
    });
    TKarteiUnpacker reply =
        FSession.Call(REQUEST_PREPARESTMT, FRemoteID,
                      TKarteiPrepareItems{std::string(sqlText), WantLiveResult, MaxNumOfRows,
                                          lineOffset, columnOffset});
    auto prepared = reply.Get<TKarteiPreparedItems>();
    if (reply.PeerVersion() >= ParameterValuesVersion)
        UnpackParameterTokens(reply, prepared.ParametersCount);
    if (prepared.StatementType == sqSelect)
        OpenResult(reply, prepared);
    else
        reply.Unpack(Since(StatementTableVersion, prepared.TableName));
    FPrepared = prepared;
    failed.Dismiss();
}

void TKarteiRemoteStatement::UnpackParameterTokens(TKarteiUnpacker& reply, int count) {
    reply.CheckCount(count);
    for (int i = 0; i < count; i++) {
        TKarteiBytes packed;
        reply.Unpack(SizedBlock(packed));
        const auto& token = FOwnParameters.emplace_back(UnpackExprTokens(packed));
        if (!token) FSession.Raise(KARTEI_UNCOMPRESS);
        FParameters.push_back(token.get());
    }
}

// Opens the statement's result. Clients can't open the database of temporary results. So the cursor
// of such a result is added to the statement's own database.
void TKarteiRemoteStatement::OpenResult(TKarteiUnpacker& reply, const TPrepared& prepared) {
    if (prepared.IsLiveResult) {
        std::string name;
        int remoteID = 0;
        reply.Unpack(name, Since(ResultDatabaseVersion, remoteID));
        TKarteiDatabaseManager& ownDatabase = Database();
        if (remoteID != ownDatabase.RemoteID) {
            auto& other = ownDatabase.Session().OpenDatabase(AnsiToUtf8(name), "",
                                                             ownDatabase.KeepTablesOpen, true);
            // A database deletes its statements when its last user closes it. So a statement
            // doesn't count as a user of its own database.
            if (&other == &ownDatabase)
                ownDatabase.Session().CloseDatabase(other);
            else
                FOtherDatabase = &other;
        }
    }
    TKarteiDatabaseManager& database = FOtherDatabase ? *FOtherDatabase : Database();
    FResult = &database.AddCursor(std::make_unique<TKarteiRemoteCursor>(database));
    FResult->OpenResult(reply, database.RemoteID);
    if (prepared.IsLiveResult && !prepared.SelectAllColumns) FResult->UnpackResultFields(reply);
    FResultIndexPos = FResult->IndexPos();
}

// Executing

TKarteiCursor* TKarteiRemoteStatement::ExecuteStatement(const TKarteiParamRecord& parameters,
                                                        bool generatePlan) {
    const TKarteiStatementType type = FPrepared.StatementType;
    if (type == sqUnknown) ExecuteError("The statement is not prepared");
    FExecuted = {};
    SetStatementParameters(parameters);
    TKarteiUnpacker reply = ExecuteOnServer(parameters, generatePlan);
    reply.Unpack(FExecuted.ExecutionTime, FExecuted.RowsAffected);
    if (generatePlan) reply.Unpack(Since(PlanVersion, SizedBlock(FExecuted.PlanText)));

    if (type == sqCommit || type == sqRollback) Database().NoteRemoteTransaction(false);
    if (type == sqStartTransaction && !Database().ReadOnly()) {
        std::vector<std::string> tables;
        Database().NoteRemoteTransaction(true); // even if the rest of the reply is invalid
        reply.Unpack(Since(RestrictedTransactionVersion, tables));
        Database().NoteRemoteTransaction(true, !tables.empty());
    }
    if (!FResult) return nullptr;
    FResult->SelectIndexPos(FResultIndexPos);
    FResult->ResetForNewResult(reply);
    const bool wasCancelled = reply.RemainingSize() > 0 && reply.Get<bool>();
    return wasCancelled ? nullptr : FResult;
}

TKarteiUnpacker TKarteiRemoteStatement::ExecuteOnServer(const TKarteiParamRecord& parameters,
                                                        bool generatePlan) {
    const TKarteiStatementType type = FPrepared.StatementType;
    const TKarteiScopeGuard follow([&] {
        if (IsTableStatement(type)) UpdateTransactionStates();
        // If the reply is lost, rolls back the transaction that may be open on the server.
        if (type == sqStartTransaction && !FSession.Connected() && !Database().InTransaction())
            FSession.QueueRelease(REQUEST_ROLLBACKTRANS, Database().RemoteID);
    });
    FSession.TablesChanged();
    const bool wantsProgress =
        IsTableStatement(type) ? OnProgress || OnSteppedProgress : bool(OnAbortProgress);
    return FSession.Call(
        WithEvents(REQUEST_EXECUTESTMT), FRemoteID,
        [&](TKarteiPacker& out) { PackParameters(out, parameters); },
        TKarteiExecuteItems{generatePlan, wantsProgress, bool(OnDataLost), bool(OnLog)});
}

void TKarteiRemoteStatement::SaveResultToTable(std::string_view newDatabaseName,
                                               std::string_view newTableName) {
    if (!FResult) ExecuteError("The statement has no result set");
    const TKarteiScopeGuard follow([this] { UpdateTransactionStates(); });
    FSession.Call(WithEvents(REQUEST_SAVERESULT), FRemoteID, Utf8ToAnsi(newDatabaseName),
                  newTableName, bool(OnProgress));
}

// Asks the server which transactions are still open. A statement such as ALTER TABLE commits the
// open transaction, even if it fails.
void TKarteiRemoteStatement::UpdateTransactionStates() const {
    const TKarteiSessionManager& session = Database().Session();
    for (int handle = 0; TKarteiDatabaseManager* database = session.NextDatabase(handle);) {
        if (database->InTransaction() &&
            !FSession.Ask<bool>(REQUEST_INTRANSACTION, database->RemoteID))
            database->NoteRemoteTransaction(false);
    }
}

} // namespace kartei
