// Prepares and executes a SELECT.
//
// If the caller asks for a live result and the query is a simple one on one table, the result is
// the table's own cursor, which filters the rows and shows the result's columns. Otherwise the
// result is canned: a table that each execution fills anew.
#pragma once

#include "engine/sql/query/QueryProgress.h"
#include "engine/sql/query/ResultStructure.h"
#include "engine/sql/query/ResultTable.h"
#include "engine/sql/query/SubSelectFilter.h"

#include <optional>

namespace kartei {

class TKarteiSelect final : public TKarteiStatementRunner {
public:
    explicit TKarteiSelect(TKarteiQueryManager& query) : FQuery(query), FSources(query) {}

    void Prepare() override;
    bool Execute() override;
    bool BuildSubSelectFilter(TKarteiExprToken& condition) override;
    void SaveResultToTable(std::string_view newDatabaseName,
                           std::string_view newTableName) override;

private:
    TKarteiResultRowKind ResultRowKind() const;
    bool CanUseLiveResult() const;
    std::optional<int> FindMinMaxOrCountIndex() const;
    void PrepareLiveResult();
    void PrepareCannedResult();
    void CreateResultTable();

    void SortAndFilterLiveResult();
    bool FillResultTable();
    void GenerateRows(TKarteiQueryProgress& progress);
    void ApplyWhereAsFilter(bool planSaysOptimizedOnly) const;

    void AddLiveResultPlan() const;
    void AddCannedResultPlan() const;
    void AddRowKindPlan() const;
    void AddOrderPlan() const;
    void AddDriverOrderPlan() const;

    TKarteiQueryManager& FQuery;
    TKarteiQuerySources FSources;
    TKarteiResultColumns FColumns;
    TKarteiResultRowKind FRowKind = rkPlainRows;
    // The table that is read first, unless the joins are reordered; nullptr for SELECT @@IDENTITY.
    TKarteiSourceTable* FDriver = nullptr;
    // The index in whose order FDriver is read. Always set for a live result.
    std::optional<int> FOrderByIndexPos;
    // The index that gives COUNT(*), MIN or MAX without reading all records.
    std::optional<int> FSimpleFunctionIndexPos;
    std::optional<TKarteiResultTable> FTable; // of a canned result
    std::optional<TKarteiSubSelectFilter> FSubSelectFilter;
};

} // namespace kartei
