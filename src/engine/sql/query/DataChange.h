// Prepares and executes an INSERT, UPDATE or DELETE, which change the first table of the query.
//
// The changed table is read in natural order, so that no change makes the statement read a record
// twice or skip one.
#pragma once

#include "engine/sql/query/ChangeTransaction.h"
#include "engine/sql/query/QueryProgress.h"
#include "engine/sql/query/QuerySources.h"

#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiDataChange final : public TKarteiStatementRunner {
public:
    explicit TKarteiDataChange(TKarteiQueryManager& query) : FQuery(query), FSources(query) {}

    void Prepare() override;
    bool Execute() override; // also returns true after a cancel

private:
    TKarteiCursor& Target() const { return FQuery.MasterSourceTable().Cursor(); }
    void Verify(bool setupParameters);

    void ExecuteInsertSelect(TKarteiChangeTransaction& transaction, TKarteiQueryProgress& progress);
    void ExecuteUpdate(TKarteiChangeTransaction& transaction, TKarteiQueryProgress& progress);
    void ExecuteDelete(TKarteiChangeTransaction& transaction, TKarteiQueryProgress& progress);
    void InsertRow(const TKarteiEvaluateFieldEvent& onField);
    void UpdateRow(int recordNumber);

    TKarteiQueryManager& FQuery;
    TKarteiQuerySources FSources;
    std::vector<std::uint8_t> FRecord; // the record to write
};

} // namespace kartei
