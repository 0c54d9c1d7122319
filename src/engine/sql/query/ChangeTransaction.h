// The transaction in which one execution of INSERT … SELECT, UPDATE or DELETE changes its rows, and
// the count of those in the query's RowsAffected.
//
// Where the database has none, it starts its own, over the one table. That is committed at
// intervals, so that it fits into memory; without Commit the rows since the last one are undone and
// don't count. The caller's transaction is only committed at intervals that the statement names.
#pragma once

#include "engine/sql/model/QueryManager.h"

namespace kartei {

class TKarteiChangeTransaction {
public:
    explicit TKarteiChangeTransaction(TKarteiQueryManager& query);
    ~TKarteiChangeTransaction();
    TKarteiChangeTransaction(const TKarteiChangeTransaction&) = delete;
    TKarteiChangeTransaction& operator=(const TKarteiChangeTransaction&) = delete;

    void RowChanged();
    void Commit();
    void Rollback();

private:
    TKarteiQueryManager& FQuery;
    TKarteiCursor& FTarget;
    TKarteiDatabaseManager& FDatabase;
    bool FIsOwn;             // and still open
    int FCommitInterval = 0; // none
    int FCount = 0;
};

} // namespace kartei
