// A parsed SQL statement, or a SELECT inside one.
//
// The parser fills the public members. A TKarteiStatementRunner for the kind of statement (SELECT,
// INSERT …) prepares and executes the query. Each query owns the queries inside it.
#pragma once

#include "engine/cursor/CursorTypes.h"
#include "engine/sql/model/SourceTable.h"
#include "engine/sql/model/StatementItems.h"
#include "engine/sql/statement/StatementRunner.h"
#include "engine/support/StatementType.h"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace kartei {

class TKarteiExprVerifier;
class TKarteiLocalStatement;

enum TKarteiSubSelectType : std::uint8_t {
    stNone = 0,
    stInsertSelect = 1, // of INSERT … SELECT
    stSubSelect = 2     // inside an expression
};

// How a SELECT is combined with the SELECTs before it.
enum TKarteiMergeType : std::uint8_t {
    mtNone = 0,
    mtUnion = 1,
    mtUnionAll = 2,
    mtIntersect = 3,
    mtIntersectAll = 4,
    mtExcept = 5,
    mtExceptAll = 6
};
const char* MergeTypeToStr(TKarteiMergeType type);

class TKarteiQueryManager final : public TKarteiSubSelectSource {
public:
    explicit TKarteiQueryManager(TKarteiLocalStatement& statement,
                                 TKarteiQueryManager* parentQuery = nullptr);
    ~TKarteiQueryManager() override;

    TKarteiLocalStatement& Statement;
    TKarteiQueryManager* const ParentQuery; // contains this one; nullptr for the outermost
    TKarteiItems<TKarteiQueryManager> SubQueries;
    TKarteiItems<TKarteiQueryManager> MergeQueries; // the SELECTs after UNION, INTERSECT and EXCEPT

    TKarteiStatementType QueryType = sqUnknown;
    TKarteiSubSelectType SubSelectType = stNone;
    TKarteiMergeType MergeType = mtNone;
    std::string StatementText;
    std::string ErrorContext; // like "SELECT SQL statement"

    // SELECT, INSERT, UPDATE and DELETE

    TKarteiItems<TKarteiSourceTable> SourceTables; // INSERT, UPDATE and DELETE change the first one
    TKarteiItems<TKarteiSourceTable> ExtraTables;  // in LASTAUTOINC(); added by the verifier
    TKarteiItems<TKarteiJoinExpression> JoinExpressions;
    bool JoinedResult = false;
    TKarteiExprTokenPtr WhereExpressionTokens;
    bool NoJoinOptimizations = false;
    bool JoinOptimizeCosts = false;
    bool NoWhereJoins = false;
    bool WantLiveResult = false; // the source tables are opened for writing

    bool IdentityOnly = false; // SELECT @@IDENTITY, which has no fields and no tables
    bool DistinctResult = false;
    bool SelectAllColumns = false; // the select list is just "*"
    TKarteiItems<TKarteiResultField> ResultFields;
    TKarteiItems<TKarteiResultField> HiddenResultFields;
    TKarteiItems<TKarteiGroupByField> GroupByFields;
    TKarteiExprTokenPtr HavingExpressionTokens;
    TKarteiItems<TKarteiOrderByField> OrderByFields;
    bool AutoOrderedResult = false; // a sub-select without ORDER BY is ordered by its column
    bool OrderByCaseInsensitive = false;
    int TopRows = -1;      // -1: no limit
    int MaxNumOfRows = -1; // the caller's limit; -1: none

    TKarteiItems<TKarteiUpdateField> UpdateFields;
    TKarteiItems<TKarteiUpdateValue> UpdateValues;
    std::optional<int> CommitInterval;
    bool CommitFlush = false; // COMMIT … FLUSH, also as a statement of its own

    // Statements on whole tables, SELECT … INTO, and transactions

    std::string ResultTableName; // as written, maybe with its database
    std::string NewResultTableName;
    std::string ResultIndexName;
    bool OnlyIfExists = false;
    bool OnlyIfNotExists = false;
    TKarteiItems<TKarteiCreateField> CreateFields;
    TKarteiItems<TKarteiCreateIndex> CreateIndexes;
    TKarteiTableOptions TableOptions;
    bool NoBackups = false;
    bool ForceIndexRebuild = false;

    bool ResultExclusive = false; // this and the next three are for EXPORT and IMPORT
    std::string ResultFile;
    std::vector<std::string> Fields; // empty: all
    TKarteiTextFormat TextFormat{.TimeFormat = "hh:mm:ss.zzz ampm"};

    std::vector<std::string> TransactionTables; // empty: all

    // Set by the statement runner

    TKarteiCursor* ResultCursor = nullptr; // for a live result, the source table's cursor
    bool LiveResult = false;
    bool InPlaceResult = false;
    int RowsAffected = 0;

    // These functions begin with the inner queries. ExecuteQuery() returns false if it was
    // cancelled.
    void PrepareQuery();
    bool ExecuteQuery();
    bool WasExecuted() const { return FWasExecuted; }       // false if an inner query was cancelled
    double ExecutionTime() const { return FExecutionTime; } // seconds
    TKarteiStatementRunner& Runner() const { return *FRunner; } // only after PrepareQuery()

    // For the classes that run the statements (TKarteiStatementRunner)

    TKarteiDatabaseManager& Database() const;
    // Sets the statement's verifier up for this query: errors name the query, and tables in
    // LASTAUTOINC() are added to ExtraTables.
    TKarteiExprVerifier& PrepareVerifier();
    TKarteiSourceTable& MasterSourceTable() const { return *SourceTables.front(); }
    // Creates a closed cursor for ResultTableName or, if that is empty, for a new temporary table.
    TKarteiCursor& CreateResultCursor();
    [[noreturn]] void ExecuteError(const std::string& message) const; // KARTEI_SQLEXEC

    TKarteiQueryManager& AddSubQuery(TKarteiSubSelectType type);
    TKarteiSubSelectSource& AddSubSelect() override { return AddSubQuery(stSubSelect); }
    void ParseSubSelect(TKarteiExprParser& parser) override;
    bool BuildSubSelectFilter(TKarteiExprToken& condition) override;

private:
    bool HasSmallSources() const;
    TKarteiSourceTable& EnsureExtraTable(std::string_view reference);
    void AddPlanHeader() const;
    void AddPlanFooter() const;

    std::optional<TKarteiStatementCursor> FResult;
    std::unique_ptr<TKarteiStatementRunner> FRunner;
    bool FWasExecuted = false;
    double FExecutionTime = 0;
};

} // namespace kartei
