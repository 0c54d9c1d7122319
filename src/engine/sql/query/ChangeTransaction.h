// The transaction in which INSERT … SELECT, UPDATE or DELETE changes its rows. Sets the query's
// RowsAffected to their number.
//
// If no transaction is open, starts one for the changed table, and commits it at intervals, so that
// it fits into memory. Without Commit(), the rows since the last commit are undone. An already open
// transaction is only committed if the statement names an interval.
#pragma once

#include "engine/sql/model/QueryManager.h"

namespace kartei {

class TKarteiChangeTransaction {
public:
    explicit TKarteiChangeTransaction(TKarteiQueryManager& query);
    ~TKarteiChangeTransaction();
    TKarteiChangeTransaction(const TKarteiChangeTransaction&) = delete;
    TKarteiChangeTransaction& operator=(const TKarteiChangeTransaction&) = delete;

    void CountRowAndCommitIfDue();
    void Commit();
    void Rollback();

private:
    TKarteiQueryManager& FQuery;
    TKarteiCursor& FTarget;
    TKarteiDatabaseManager& FDatabase;
    bool FIsOwn;             // started here and still open
    int FCommitInterval = 0; // in rows; 0: none
    int FCount = 0;
};

} // namespace kartei
