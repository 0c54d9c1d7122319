// Runs SQL in an engine database, and shows the result of a SELECT like a table.
//
//     TKarteiQuery query(folder, "SELECT * FROM Teiln WHERE KatNr = :Kat");
//     query.ParamByName("Kat").SetValue(3);
//     query.Open();
//
// Statements separated by ";" form a script (SqlScript.h), whose last statement gives the result.
// If a script fails, a transaction that it has started is rolled back.
#pragma once

#include "tables/engine/KarteiMaintenanceEvents.h"
#include "tables/engine/KarteiParams.h"
#include "tables/engine/SQLStatementType.h"
#include "tables/query/SqlScript.h"

namespace kartei {
class TKarteiStatementManager;
}

// The action after a failed statement: continue with the next one, retry, or end without a message.
enum TAbortAction : quint8 { aaContinue, aaRetry, aaAbort };

class TKarteiQuery : public TKarteiMaintenanceEvents<TKarteiQuery> {
public:
    explicit TKarteiQuery(const QString& databaseName = {}, const QString& sql = {});
    ~TKarteiQuery() override;

    // --- The SQL text and its parameters ---

    const QString& SQL() const { return sql_; }
    void SetSQL(const QString& value); // a new text closes and unprepares the query
    // The text of the running statement or, if none runs, of the first statement.
    const QString& Text() const { return current_.Text; }
    TKarteiParams& Params() { return params_; }
    int ParamCount() const { return params_.Count(); }
    TKarteiParam& ParamByName(const QString& name) { return params_.ParamByName(name); }
    // Sets the parameters of all statements by name. If the first statement contains none of the
    // names, sets them by position.
    void SetParams(const TKarteiParams& params);
    // If true, a new SQL text creates Params anew. Parameters whose names existed before keep their
    // values.
    bool ParamCheck = true;

    // Parameters without a value get it from the master's fields of the same names. An open query
    // runs again whenever the master's active record changes.
    TDataSet* DataSource() const { return MasterSource(); }
    void SetDataSource(TDataSet* master);
    void GetDetailLinkFields(std::vector<TField*>& masterFields,
                             std::vector<TField*>& detailFields) override;

    // If possible, the result is the table itself, and changes are stored there. Otherwise it is a
    // copy.
    bool RequestLive = false;
    int MaxRowCount() const { return maxRowCount_; } // -1: all
    void SetMaxRowCount(int value);
    bool GeneratePlan = false;

    // --- Running: the query must be closed. Open needs a SELECT as the last statement ---

    void ExecSQL(); // opens the result if there is one
    // Parses the statement and opens its tables once, instead of for each run.
    void Prepare();
    void UnPrepare();
    bool Prepared() const { return statement_ != nullptr; }
    void SetPrepared(bool value) { value ? Prepare() : UnPrepare(); }

    // Totals of all statements of the last run; the time is in seconds.
    int RowsAffected() const { return rowsAffected_; }
    double ExecutionTime() const { return executionTime_; }
    const QStringList& Plan() const { return plan_; }
    TSQLStatementType SQLStatementType() const { return statementType_; }
    // Returns nullptr unless the query is prepared or open.
    kartei::TKarteiStatementManager* StmtHandle() const { return statement_; }
    QString TableName() const override; // the table that the statement changes or reads
    bool ResultIsLive() const;
    int LocaleID() const;

    // --- The result ---

    void SaveToTable(const QString& newDatabaseName, const QString& newTableName);
    void EmptyTable() override; // deletes the shown records

    // --- Events. Their handlers can't change the text, or close the database ---

    using TQueryEvent = std::function<void(TKarteiQuery& query)>;
    TQueryEvent OnSQLChanged;
    TQueryEvent OnGetParams;                 // before each statement with parameters
    TQueryEvent BeforeExecute, AfterExecute; // for each statement
    // For SELECT, INSERT, UPDATE and DELETE. Other statements have their own events.
    std::function<void(TKarteiQuery& query, int percentDone, bool& abort)> OnQueryProgress;
    TProgressEvent OnSaveProgress;
    // Called if a statement fails. `action` is aaContinue unless the handler changes it. Without a
    // handler, the caller gets the error.
    std::function<void(TKarteiQuery& query, const std::exception& error, TAbortAction& action)>
        OnQueryError;

private:
    class TRun;

    kartei::TKarteiCursor& OpenEngineCursor() override;
    void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept override;
    void ReleaseDatabaseObjects() noexcept override;
    void CheckCanClose() const override;
    QString IndexNameForFields(const QString& fields) override;
    void HandleMasterChange(TDataChange change) override;

    void CheckNotRunning() const;
    void Fire(const TQueryEvent& event);
    void MakeParams(const TKarteiParams& formerParams);
    void PrepareStatement();
    void FreeStatement() noexcept;
    void FreeUnlessPrepared() noexcept;
    void FillUnboundParamsFromMaster();
    void ConnectEvents();
    void DisconnectEvents();
    kartei::TKarteiCursor* ExecuteStatement();

    QString sql_;
    TSqlStatement current_;
    TKarteiParams params_;
    int maxRowCount_ = -1;

    kartei::TKarteiStatementManager* statement_ = nullptr; // owned by its database
    bool keepsStatement_ = false;                          // true after Prepare()
    bool isRunning_ = false;
    kartei::TKarteiCursor* result_ = nullptr; // passed from ExecSQL to Open

    TSQLStatementType statementType_ = stUnknown;
    int rowsAffected_ = 0;
    double executionTime_ = 0;
    QStringList plan_;
};

// Runs the SQL text and returns the number of affected rows. If `query` is given, it stays open
// with the result of a SELECT.
int Execute(TKarteiDatabase& database, const QString& sql, const TKarteiParams* params = nullptr,
            TKarteiQuery* query = nullptr);
