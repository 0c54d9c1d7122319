// Runs SQL in a database of the engine, and shows the result of a SELECT like a table.
//
//     TKarteiQuery query(folder, "SELECT * FROM Teiln WHERE KatNr = :Kat");
//     query.ParamByName("Kat").SetValue(3);
//     query.Open();
//
// Statements separated by ";" are a script (SqlScript.h). They run one after the other, and the
// last one gives the result. When a script fails, a transaction that it has started is rolled back.
#pragma once

#include "tables/engine/KarteiMaintenanceEvents.h"
#include "tables/engine/KarteiParams.h"
#include "tables/engine/SQLStatementType.h"
#include "tables/query/SqlScript.h"

namespace kartei {
class TKarteiStatementManager;
}

// After a statement has failed: on with the next one, the same again, or a silent end.
enum TAbortAction : quint8 { aaContinue, aaRetry, aaAbort };

class TKarteiQuery : public TKarteiMaintenanceEvents<TKarteiQuery> {
public:
    explicit TKarteiQuery(const QString& databaseName = {}, const QString& sql = {});
    ~TKarteiQuery() override;

    // --- What it runs ---

    const QString& SQL() const { return sql_; }
    void SetSQL(const QString& value); // another text closes and unprepares it
    // Of the statement that is running, else of the first one.
    const QString& Text() const { return current_.Text; }
    TKarteiParams& Params() { return params_; }
    int ParamCount() const { return params_.Count(); }
    TKarteiParam& ParamByName(const QString& name) { return params_.ParamByName(name); }
    // By their names, also those of later statements. By their order where no name fits.
    void TakeParams(const TKarteiParams& params);
    // Params are made from the text. Those of a name that was there before keep their values.
    bool ParamCheck = true;

    // Parameters that aren't bound take the values of the master's fields of their names, and the
    // open query runs again whenever the master has another record.
    TDataSet* DataSource() const { return MasterSource(); }
    void SetDataSource(TDataSet* master);
    void GetDetailLinkFields(std::vector<TField*>& masterFields,
                             std::vector<TField*>& detailFields) override;

    // Where it can be, the result is the table itself, and changes go there. Else it is a copy.
    bool RequestLive = false;
    int MaxRowCount() const { return maxRowCount_; } // -1: all
    void SetMaxRowCount(int value);
    bool GeneratePlan = false;

    // --- Running it: these need a closed query. Open needs a SELECT at the end ---

    void ExecSQL(); // opens it when there is one
    // A statement that runs often is read once and keeps its tables open. Unprepared, it is
    // prepared for each run.
    void Prepare();
    void UnPrepare();
    bool Prepared() const { return statement_ != nullptr; }
    void SetPrepared(bool value) { value ? Prepare() : UnPrepare(); }

    // Of the last run, all statements together; seconds.
    int RowsAffected() const { return rowsAffected_; }
    double ExecutionTime() const { return executionTime_; }
    // Of the last statement.
    const QStringList& Plan() const { return plan_; }
    TSQLStatementType SQLStatementType() const { return statementType_; }
    // While it is prepared or open.
    kartei::TKarteiStatementManager* StmtHandle() const { return statement_; }
    QString TableName() const override; // that the statement changes or works on
    bool ResultIsLive() const;
    int LocaleID() const;

    // --- The result ---

    void SaveToTable(const QString& newDatabaseName, const QString& newTableName);
    void EmptyTable() override; // deletes the records that it shows

    // --- Events. Their handlers can't change the text, or close the database ---

    using TQueryEvent = std::function<void(TKarteiQuery& query)>;
    TQueryEvent OnSQLChanged;
    TQueryEvent OnGetParams;                 // before each statement that has some
    TQueryEvent BeforeExecute, AfterExecute; // of each statement
    // Of SELECT, INSERT, UPDATE and DELETE. The others report to the events of their kind.
    std::function<void(TKarteiQuery& query, int percentDone, bool& abort)> OnQueryProgress;
    TProgressEvent OnSaveProgress;
    // The action is aaContinue at first. Without a handler the error goes to the caller.
    std::function<void(TKarteiQuery& query, const std::exception& error, TAbortAction& action)>
        OnQueryError;

private:
    class TRun;

    kartei::TKarteiCursor& OpenEngineCursor() override;
    void DropEngineCursor(kartei::TKarteiCursor& cursor) noexcept override;
    void LeaveDatabase() noexcept override;
    void CheckCanClose() const override;
    QString IndexNameForFields(const QString& fields) override;
    void MasterChanged(TDataChange change) override;

    void CheckNotRunning() const;
    void Fire(const TQueryEvent& event);
    void MakeParams(const TKarteiParams& former);
    void PrepareStatement();
    void FreeStatement() noexcept;
    void FreeUnlessPrepared() noexcept;
    void BindParams();
    void ConnectEvents();
    void DisconnectEvents();
    kartei::TKarteiCursor* ExecuteStatement();

    QString sql_;
    TSqlStatement current_;
    TKarteiParams params_;
    int maxRowCount_ = -1;

    kartei::TKarteiStatementManager* statement_ = nullptr; // its database owns it
    bool keepsStatement_ = false;                          // since Prepare was called
    bool isRunning_ = false;
    kartei::TKarteiCursor* result_ = nullptr; // of ExecSQL, for the opening that follows

    TSQLStatementType statementType_ = stUnknown;
    int rowsAffected_ = 0;
    double executionTime_ = 0;
    QStringList plan_;
};

// Opens the database, and gives the rows affected. Parameters go by their names, or by their order
// where the text has none of these. A query that is given stays open on the result of a SELECT.
int Execute(TKarteiDatabase& database, const QString& sql, const TKarteiParams* params = nullptr,
            TKarteiQuery* query = nullptr);
