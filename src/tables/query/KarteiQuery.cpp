/*
 * Runs an SQL text of one or more statements and opens the cursor of the last one as a dataset.
 * current_ is the scanned statement whose turn it is, and statement_ is its prepared counterpart
 * in the engine. Both ExecSQL and OpenEngineCursor let a TRun walk through the text, and ExecSQL
 * hands a cursor it gets to OpenEngineCursor through result_. While isRunning_ is set, closing the
 * query and changing its text are refused. keepsStatement_ lets a prepared statement outlive the
 * closing of the dataset.
 */
#include "tables/query/KarteiQuery.h"

#include "base/Abort.h"
#include "engine/sql/StatementManager.h"
#include "engine/support/ScopeGuard.h"
#include "tables/dataset/DatasetGuards.h"

#include <QScopeGuard>

using namespace kartei;

TKarteiQuery::TKarteiQuery(const QString& databaseName, const QString& sql) {
    SetDatabaseName(databaseName);
    SetSQL(sql);
}

TKarteiQuery::~TKarteiQuery() {
    // Closed here, since virtual calls from a base class's destructor no longer reach this class.
    CloseForGood();
}

void TKarteiQuery::CheckNotRunning() const {
    if (isRunning_) throw EDatabaseError("Cannot perform this operation while the query runs");
}

void TKarteiQuery::CheckCanClose() const {
    TKarteiDataSet::CheckCanClose();
    CheckNotRunning();
}

// Calls a copy, since the handler may replace the event.
void TKarteiQuery::Fire(const TQueryEvent& event) {
    if (const TQueryEvent running = event) running(*this);
}

// --- Text and parameters ---

void TKarteiQuery::SetSQL(const QString& value) {
    // The same text keeps the prepared statement, the open result and the parameters.
    if (value == sql_) return;
    CheckNotRunning();
    Close();
    UnPrepare();
    sql_ = value;
    current_ = ScanStatement(sql_);
    statementType_ = stUnknown;
    // The old parameters are taken out first, since MakeParams clears params_ before it reads the
    // former values.
    if (ParamCheck) MakeParams(std::exchange(params_, {}));
    Fire(OnSQLChanged);
}

// Creates the parameters up to the last one with a name. Any others are created when the engine has
// reported their types.
void TKarteiQuery::MakeParams(const TKarteiParams& formerParams) {
    params_.Clear();
    for (int i = 0; const TSqlStatement::TParam& param : current_.Params) {
        if (!param.Name.isEmpty()) {
            // Fills the gap, so that a parameter's index equals its place in the statement: with
            // two unnamed ones before Name, Param_0 and Param_1 are created and Name gets index 2.
            while (params_.Count() < i) {
                params_.CreateParam(ftUnknown, "Param_" + QString::number(params_.Count()));
            }
            params_.CreateParam(param.DataType, param.Name);
        }
        ++i;
    }
    params_.AssignValues(formerParams);
}

void TKarteiQuery::SetParams(const TKarteiParams& params) {
    const auto isGiven = [&](const TSqlStatement::TParam& param) {
        return !param.Name.isEmpty() && params.FindParam(param.Name);
    };
    // If no name matches, the given parameters are taken as they are. Otherwise the statement's
    // own list is filled, and given parameters that it doesn't name are added at the end, for
    // later statements of the text.
    if (std::ranges::none_of(current_.Params, isGiven)) {
        params_ = params;
        return;
    }
    MakeParams(params);
    for (int i = 0; i < params.Count(); ++i) {
        if (!params_.FindParam(params[i].Name)) params_.CreateParam(ftUnknown, {}) = params[i];
    }
}

void TKarteiQuery::FillUnboundParamsFromMaster() {
    if (params_.Count() > 0) Fire(OnGetParams);
    for (int i = 0; DataSource() && i < params_.Count(); ++i) {
        TKarteiParam& param = params_[i];
        if (param.Bound) continue;
        const TField& field = DataSource()->FieldByName(param.Name);
        param.AssignFieldValue(field, DataSource()->Active() ? field.Value() : QVariant());
        // Stays unbound, so that the next run reads the master again. A value bound by the caller
        // or in OnGetParams is left alone.
        param.Bound = false;
    }
}

// --- The master ---

void TKarteiQuery::SetDataSource(TDataSet* master) {
    if (master == DataSource()) return;
    LinkMaster(master);
    if (master) HandleMasterChange(dcRecords);
}

// Runs the query again if the master has another record or new values. But new values don't
// interrupt an edit in the query.
void TKarteiQuery::HandleMasterChange(TDataChange change) {
    if (!Active() || change == dcField || (change == dcRecord && State() != dsBrowse)) return;
    if (!DataSource()->Active() || DataSource()->State() == dsSetKey) return;
    PostPendingEdit();
    const TControlsGuard quiet(*this);
    Close();
    Open();
}

void TKarteiQuery::GetDetailLinkFields(std::vector<TField*>& masterFields,
                                       std::vector<TField*>& detailFields) {
    masterFields.clear();
    detailFields.clear();
    // The parameter name is the link: a parameter ID stands for the field ID of the master and the
    // field ID of this query. Parameters without a field in the master are left out.
    for (int i = 0; DataSource() && i < params_.Count(); ++i) {
        TField* const master = DataSource()->FindField(params_[i].Name);
        if (!master) continue;
        masterFields.push_back(master);
        if (TField* const own = FindField(params_[i].Name)) detailFields.push_back(own);
    }
}

// --- The statement ---

void TKarteiQuery::Prepare() {
    CheckInactive();
    CheckNotRunning();
    PrepareStatement();
    // Set only after success, so a failed preparation leaves nothing to keep.
    keepsStatement_ = true;
}

void TKarteiQuery::UnPrepare() {
    CheckInactive();
    CheckNotRunning();
    ReleaseDatabaseObjects();
}

void TKarteiQuery::ReleaseDatabaseObjects() noexcept {
    keepsStatement_ = false;
    FreeUnlessPrepared();
}

void TKarteiQuery::PrepareStatement() {
    if (statement_) return;
    statementType_ = stUnknown;
    if (current_.Text.isEmpty()) throw EDatabaseError("No SQL statement available");
    AcquireDatabase();
    // The two guards take turns. Up to here only the database has to be released, but once the
    // manager exists, FreeStatement removes it and releases the database itself. With both active,
    // a failure would release it twice.
    auto release = qScopeGuard([this] { ReleaseDatabase(); });
    statement_ = &CreateStatementManager(*Database()->Handle());
    release.dismiss();
    auto free = qScopeGuard([this] { FreeStatement(); });
    // RequestLive is read only here, so a change takes effect with the next preparation.
    statement_->WantLiveResult = RequestLive;
    statement_->MaxNumOfRows = maxRowCount_;
    statement_->PrepareStatement(ToAnsi(current_.Text), current_.Start.Line, current_.Start.Column);
    if (statement_->Prepared().ParametersCount >
        TKarteiParams::MaxCount) { // the rest would be Null
        Raise(QString("Maximum number of parameters (%1) exceeded").arg(TKarteiParams::MaxCount));
    }
    params_.AdoptTypesAndAddMissing(statement_->GetStatementParameters());
    statementType_ = ToSQLStatementType(statement_->Prepared().StatementType);
    free.dismiss();
}

void TKarteiQuery::FreeStatement() noexcept {
    result_ = nullptr;
    if (!statement_) return;
    // statement_ is cleared before the manager is removed, and the database is released last, as
    // the manager is removed through it.
    TKarteiStatementManager& statement = *std::exchange(statement_, nullptr);
    statement.Database().RemoveStatementManager(statement);
    ReleaseDatabase();
}

void TKarteiQuery::FreeUnlessPrepared() noexcept {
    if (!keepsStatement_ && !isRunning_) FreeStatement();
}

void TKarteiQuery::SetMaxRowCount(int value) {
    maxRowCount_ = value;
    if (statement_) statement_->MaxNumOfRows = value;
}

QString TKarteiQuery::TableName() const {
    return statement_ ? FromAnsi(statement_->Prepared().TableName) : QString();
}

bool TKarteiQuery::ResultIsLive() const {
    return statement_ && statement_->Prepared().IsLiveResult;
}

int TKarteiQuery::LocaleID() const {
    return statement_ ? statement_->ResultLocaleID() : 0;
}

void TKarteiQuery::ConnectEvents() {
    static const struct {
        TSQLStatementType Type;
        TProgressEvent TKarteiQuery::*OnProgress = nullptr;
        TSteppedProgressEvent TKarteiQuery::*OnSteppedProgress = nullptr;
        TLogEvent TKarteiQuery::*OnLog = nullptr;
    } kinds[] = {
        {stAlterTable, &TKarteiQuery::OnAlterProgress},
        {stCreateIndex, &TKarteiQuery::OnIndexProgress},
        {stOptimizeTable, &TKarteiQuery::OnOptimizeProgress},
        {stExportTable, &TKarteiQuery::OnExportProgress},
        {stImportTable, &TKarteiQuery::OnImportProgress},
        {stVerifyTable, nullptr, &TKarteiQuery::OnVerifyProgress, &TKarteiQuery::OnVerifyLog},
        {stRepairTable, nullptr, &TKarteiQuery::OnRepairProgress, &TKarteiQuery::OnRepairLog},
        {stUpgradeTable, nullptr, &TKarteiQuery::OnUpgradeProgress, &TKarteiQuery::OnUpgradeLog},
    };
    // An entry has either a plain progress event or a stepped one with a log. Statement types
    // without an entry get only OnAbortProgress.
    for (const auto& kind : kinds) {
        if (kind.Type != statementType_) continue;
        if (kind.OnProgress) {
            statement_->OnProgress = Forward(this->*kind.OnProgress);
        } else {
            statement_->OnSteppedProgress = Forward(this->*kind.OnSteppedProgress);
            statement_->OnLog = Forward(this->*kind.OnLog);
        }
    }
    if (statementType_ == stAlterTable || statementType_ == stCreateIndex) {
        statement_->OnDataLost = Forward(OnDataLost);
    }
    statement_->OnAbortProgress = Forward(OnQueryProgress);
}

void TKarteiQuery::DisconnectEvents() {
    statement_->OnAbortProgress = nullptr;
    statement_->OnProgress = nullptr;
    statement_->OnSteppedProgress = nullptr;
    statement_->OnLog = nullptr;
    statement_->OnDataLost = nullptr;
}

TKarteiCursor* TKarteiQuery::ExecuteStatement() {
    PrepareStatement();
    // Created after PrepareStatement, since DisconnectEvents needs statement_. isRunning_ keeps
    // FreeUnlessPrepared from freeing the statement before this guard runs.
    const auto disconnect = qScopeGuard([this] { DisconnectEvents(); });
    ConnectEvents();
    // Relies on the order of the statement types: only those from stSelect to stDelete get values
    // from the master.
    if (statementType_ >= stSelect && statementType_ <= stDelete) FillUnboundParamsFromMaster();
    // Fired before the parameters are packed, so the handler can still change their values.
    Fire(BeforeExecute);
    plan_.clear();
    TKarteiCursor* const cursor = statement_->ExecuteStatement(
        params_.Pack(statement_->Prepared().ParametersCount), GeneratePlan);
    const TKarteiStatementManager::TExecuted& executed = statement_->Executed();
    rowsAffected_ += executed.RowsAffected;
    executionTime_ += executed.ExecutionTime;
    plan_ = FromAnsi(executed.PlanText).remove('\r').split('\n');
    // A final line break leaves an empty last line. Splitting an empty text also gives one empty
    // string, so last() is valid here and a missing plan ends as an empty list.
    if (plan_.last().isEmpty()) plan_.removeLast();
    return cursor;
}

// --- The whole text ---

// Runs all statements. Then restores the text and parameters of the first one.
class TKarteiQuery::TRun {
public:
    // Everything that can throw comes before isRunning_ is set, since the destructor doesn't run
    // if the constructor fails.
    explicit TRun(TKarteiQuery& query) : query_(query) {
        query.CheckNotRunning();
        if (query.current_.Text.isEmpty()) throw EDatabaseError("No SQL statement available");
        // Holds the database for the whole text, since FreeStatement gives up the statement's own
        // hold between two statements.
        query.AcquireDatabase();
        // With several statements, statement_ may be left over from the last one of an earlier
        // run, while current_ is the first again.
        if (!query.current_.IsLast) query.FreeStatement();
        query.isRunning_ = true;
        query.rowsAffected_ = 0;
        query.executionTime_ = 0;
    }
    TRun(const TRun&) = delete;
    ~TRun() {
        if (query_.current_.Start.Index > 0) query_.current_ = ScanStatement(query_.sql_);
        if (firstParams_) {
            firstParams_->AssignValues(query_.params_);
            query_.params_ = std::move(*firstParams_);
        }
        query_.isRunning_ = false;
        query_.ReleaseDatabase();
    }

    // Returns false if an event handler has aborted the execution.
    bool Execute() {
        TKarteiScopeGuard rollBack([this] {
            if (hasTransaction_ && query_.Database()->InTransaction())
                query_.Database()->Rollback();
        });
        for (;;) {
            // aaContinue is also the result without an error. If a handler leaves it unchanged
            // after a failure, the loop goes on with the next statement, while aaRetry runs the
            // same one again. AfterExecute is fired in both cases.
            const TAbortAction action = TryStatement();
            if (action == aaAbort) {
                rollBack.Run();
                return false;
            }
            query_.Fire(query_.AfterExecute);
            if (action == aaRetry) continue;
            if (query_.current_.IsLast) break;
            NextStatement();
        }
        rollBack.Dismiss();
        return true;
    }

    TKarteiCursor* Result = nullptr; // of the last statement

private:
    // Executes the statement, and notes whether the script has started a transaction. A transaction
    // that was open before belongs to the caller.
    TAbortAction TryStatement() {
        TAbortAction action = aaContinue;
        Result = nullptr;
        try {
            // Has to be read before the statement runs. For START TRANSACTION, INSERT and COMMIT,
            // hasTransaction_ becomes true, stays true and becomes false again. If a transaction
            // was already open at START TRANSACTION, it stays false, and nothing is rolled back
            // here.
            const bool hadTransaction = query_.Database()->InTransaction();
            // Runs even after an error, since a trigger may throw after the statement was executed.
            const auto note = qScopeGuard([&] {
                const bool starts = query_.statementType_ == stStartTransaction && !hadTransaction;
                hasTransaction_ = (hasTransaction_ || starts) && query_.Database()->InTransaction();
            });
            Result = query_.ExecuteStatement();
        } catch (const std::exception& error) {
            // hasTransaction_ is already up to date when the handler is called. Without a handler
            // the error leaves Execute, whose guard rolls back.
            const auto handler = query_.OnQueryError;
            if (!handler) throw;
            handler(query_, error, action);
        }
        return action;
    }

    // Parameters keep their values for later statements, even if one in between doesn't use them.
    void NextStatement() {
        // Freed before the next execution, since PrepareStatement does nothing while statement_ is
        // set.
        query_.FreeStatement();
        query_.current_ = ScanStatement(query_.sql_, query_.current_.Next);
        if (!query_.ParamCheck) return;
        const TKarteiParams formerParams = query_.params_;
        if (!firstParams_) firstParams_ = std::move(query_.params_);
        // Also collects the values of later statements. If the first statement uses ID, the second
        // Name and the third ID again, the third gets its value from here, as the second's
        // parameters lack it.
        firstParams_->AssignValues(formerParams);
        query_.MakeParams(formerParams);
        query_.params_.AssignValues(*firstParams_);
    }

    TKarteiQuery& query_;
    bool hasTransaction_ = false;
    // Keeps the first statement's parameters while others run. They are moved, not copied, since
    // the caller may have references to them.
    std::optional<TKarteiParams> firstParams_;
};

void TKarteiQuery::ExecSQL() {
    CheckInactive();
    const auto done = qScopeGuard([this] {
        result_ = nullptr;
        if (!Active()) FreeUnlessPrepared();
    });
    {
        // The block ends the run before Open, so that text, parameters and isRunning_ are restored
        // by then. The run doesn't free the last statement, whose cursor is still needed.
        TRun run(*this);
        if (run.Execute()) result_ = run.Result;
    }
    if (result_) Open();
}

TKarteiCursor& TKarteiQuery::OpenEngineCursor() {
    // Comes from ExecSQL, which has already run the text. It is used once, so opening again later
    // runs the text anew.
    if (result_) return *std::exchange(result_, nullptr);
    // Declared before the run and so destroyed after it, since FreeUnlessPrepared does nothing
    // while isRunning_ is set.
    auto free = qScopeGuard([this] { FreeUnlessPrepared(); });
    TRun run(*this);
    if (!run.Execute()) Abort();
    if (!run.Result) throw EDatabaseError("Error creating table handle");
    free.dismiss();
    return *run.Result;
}

void TKarteiQuery::DropEngineCursor(TKarteiCursor&) noexcept {
    FreeUnlessPrepared();
}

// --- The result ---

QString TKarteiQuery::IndexNameForFields(const QString& fields) {
    Raise(QString("Kein Index für die Felder '%1' vorhanden").arg(fields));
}

void TKarteiQuery::SaveToTable(const QString& newDatabaseName, const QString& newTableName) {
    PostPendingEdit();
    CheckNotRunning();
    // Keeps a handler of OnSaveProgress from closing the query or changing its text while the
    // engine works on statement_.
    isRunning_ = true;
    const auto done = qScopeGuard([this] {
        isRunning_ = false;
        DisconnectEvents();
    });
    statement_->OnProgress = Forward(OnSaveProgress);
    statement_->SaveResultToTable(newDatabaseName.toStdString(), ToAnsi(newTableName));
}

void TKarteiQuery::EmptyTable() {
    const TControlsGuard quiet(*this);
    // The loop has no step, since it relies on Delete to leave another record current.
    for (First(); !IsEmpty();) Delete();
}

int Execute(TKarteiDatabase& database, const QString& sql, const TKarteiParams* params,
            TKarteiQuery* query) {
    database.Open();
    TKarteiQuery ownQuery;
    if (!query) query = &ownQuery;
    // A copy, since SetSQL changes `params` if they belong to `query`.
    const TKarteiParams given = params ? *params : TKarteiParams();
    query->Close();
    query->SetSessionName(database.SessionName());
    query->SetDatabaseName(database.DatabaseName());
    query->SetSQL(sql);
    if (params) query->SetParams(given);
    query->ExecSQL();
    // The sum over all statements of the text, since TRun resets the count only at the start.
    return query->RowsAffected();
}
