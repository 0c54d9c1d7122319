// One parsed SQL statement, or a SELECT inside of one.
//
// The parser fills the public members; the runner of the statement's kind prepares and executes it
// and keeps whatever else that takes. The statement owns the outermost query, and each query those
// whose text it contains.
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

// How a SELECT is combined with those before it.
enum TKarteiMergeType : std::uint8_t {
    mtNone = 0,
    mtUnion = 1,
    mtUnionAll = 2,
    mtIntersect = 3,
    mtIntersectAll = 4,
    mtExcept = 5,
    mtExceptAll = 6
};
const char* MergeTypeToStr(TKarteiMergeType type); // "UNION ALL"

class TKarteiQueryManager final : public TKarteiSubSelectSource {
public:
    explicit TKarteiQueryManager(TKarteiLocalStatement& statement,
                                 TKarteiQueryManager* parentQuery = nullptr);
    ~TKarteiQueryManager() override;

    TKarteiLocalStatement& Statement;
    TKarteiQueryManager* const ParentQuery; // whose text contains this one
    TKarteiItems<TKarteiQueryManager> SubQueries;
    TKarteiItems<TKarteiQueryManager> MergeQueries; // behind UNION, INTERSECT and EXCEPT

    TKarteiStatementType QueryType = sqUnknown;
    TKarteiSubSelectType SubSelectType = stNone;
    TKarteiMergeType MergeType = mtNone;
    std::string StatementText;
    std::string ErrorContext; // "SELECT SQL statement"

    // SELECT, INSERT, UPDATE and DELETE

    TKarteiItems<TKarteiSourceTable> SourceTables; // the first one is read first, or changed
    TKarteiItems<TKarteiSourceTable> ExtraTables;  // of LASTAUTOINC(); the verifier adds them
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
    int TopRows = -1;      // -1: no limit, as the next
    int MaxNumOfRows = -1; // the caller's

    TKarteiItems<TKarteiUpdateField> UpdateFields;
    TKarteiItems<TKarteiUpdateValue> UpdateValues;
    std::optional<int> CommitInterval;
    bool CommitFlush = false; // also of COMMIT

    // Statements on whole tables, SELECT … INTO, and transactions

    std::string ResultTableName; // as written, perhaps with its database
    std::string NewResultTableName;
    std::string ResultIndexName;
    bool OnlyIfExists = false;
    bool OnlyIfNotExists = false;
    TKarteiItems<TKarteiCreateField> CreateFields;
    TKarteiItems<TKarteiCreateIndex> CreateIndexes;
    TKarteiTableOptions TableOptions;
    bool NoBackups = false;
    bool ForceIndexRebuild = false;

    bool ResultExclusive = false; // of EXPORT and IMPORT, as the next three
    std::string ResultFile;
    std::vector<std::string> Fields; // none: all
    TKarteiTextFormat TextFormat{.TimeFormat = "hh:mm:ss.zzz ampm"};

    std::vector<std::string> TransactionTables; // none: all

    // Set by the runner

    TKarteiCursor* ResultCursor = nullptr; // CreateResultCursor's, or that of a source table
    bool LiveResult = false;
    bool InPlaceResult = false;
    int RowsAffected = 0;

    // Both take the inner queries first. False when the user has cancelled.
    void PrepareQuery();
    bool ExecuteQuery();
    bool WasExecuted() const { return FWasExecuted; }       // not when an inner query was cancelled
    double ExecutionTime() const { return FExecutionTime; } // seconds
    TKarteiStatementRunner& Runner() const { return *FRunner; } // once it is being prepared

    // For the runners

    TKarteiDatabaseManager& Database() const; // the statement's
    // Its errors name this query, and the tables of LASTAUTOINC() become its ExtraTables.
    TKarteiExprVerifier& Verifier();
    TKarteiSourceTable& MasterSourceTable() const { return *SourceTables.front(); }
    // A closed cursor on ResultTableName, or without one on a new temporary table's name.
    TKarteiCursor& CreateResultCursor();
    [[noreturn]] void ExecuteError(const std::string& message) const; // KARTEI_SQLEXEC

    TKarteiQueryManager& AddSubQuery(TKarteiSubSelectType type);
    TKarteiSubSelectSource& AddSubSelect() override { return AddSubQuery(stSubSelect); }
    void ParseSubSelect(TKarteiExprParser& parser) override;
    bool BuildSubSelectFilter(TKarteiExprToken& condition) override;

private:
    bool ReadsLittle() const;
    TKarteiSourceTable& AddExtraTable(std::string_view reference);
    void AddPlanHeader() const;
    void AddPlanFooter() const;

    std::optional<TKarteiStatementCursor> FResult;
    std::unique_ptr<TKarteiStatementRunner> FRunner;
    bool FWasExecuted = false;
    double FExecutionTime = 0;
};

} // namespace kartei
