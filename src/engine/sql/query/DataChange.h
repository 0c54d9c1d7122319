// Prepares and executes an INSERT, UPDATE or DELETE. They change the first of the query's tables.
//
// That table is read in natural order, and conditions see each of its records as it was read: no
// change makes the statement meet a record again, or miss one.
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
    bool Execute() override; // true also after a cancel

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
    std::vector<std::uint8_t> FRecord; // that is written
};

} // namespace kartei
