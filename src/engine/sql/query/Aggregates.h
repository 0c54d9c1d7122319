// Computes the aggregate columns in the row of each group. Ignores NULL. Without other values,
// COUNT is 0 and the other aggregates are NULL.
#pragma once

#include "engine/sql/query/ResultColumns.h"
#include "engine/sql/query/ResultTable.h"

namespace kartei {

class TKarteiAggregates {
public:
    using TRow = TKarteiResultTable::TRow;

    TKarteiAggregates(const TKarteiQuerySources& sources, const TKarteiResultColumns& columns,
                      TKarteiResultTable& table);

    bool HasAny() const { return !FAggregates.empty(); }
    void StartGroupRow(TRow& group);
    void AccumulateGroupRow(TRow& group); // with the current records of the source tables

    // If NeedsFinishing(), call FinishGroupRow() after all rows. It computes e.g. averages.
    bool NeedsFinishing() const;
    void FinishGroupRow(TRow& group);

    // If HasRunSums() returns true, call AddRunningSums() in the order of the groups. `totals` must
    // be an empty row at first.
    bool HasRunSums() const;
    void AddRunningSums(TRow& group, TRow& totals);

private:
    void AccumulateAggregate(const TKarteiResultColumn& column, TRow& group,
                             const TKarteiExprToken& value);
    void AddValue(TRow& row, int fieldNum, const TKarteiExprToken& value);
    void KeepExtreme(const TKarteiResultColumn& column, TRow& group, const TKarteiExprToken& value);
    void AppendToList(const TKarteiResultColumn& column, TRow& group, std::string_view text);
    void FinishAverage(const TKarteiResultColumn& column, TRow& group);
    void FinishDeviation(const TKarteiResultColumn& column, TRow& group);
    void CalculateAggregateExpressions(TRow& group);
    const TKarteiExprToken& ValueOf(const TKarteiResultColumn& column, const TRow& group);

    template <class T>
    T Get(const TRow& row, int fieldNum) const; // 0 for NULL
    template <class T>
    void Put(TRow& row, int fieldNum, const T& value);
    template <class T>
    void Add(TRow& row, int fieldNum, T value);

    const TKarteiQuerySources& FSources;
    TKarteiResultTable& FTable;
    TKarteiCursor& FCursor;
    std::vector<const TKarteiResultColumn*> FAggregates;
    std::vector<const TKarteiResultColumn*> FExpressions; // that contain aggregates
    TKarteiExprToken FStored;                             // returned by ValueOf()
    TKarteiExprToken FComparison;
};

} // namespace kartei
