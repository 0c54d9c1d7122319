#include "engine/sql/statement/StatementRunner.h"

#include "engine/sql/definition/TableStatementRunner.h"
#include "engine/sql/model/QueryManager.h"
#include "engine/sql/query/DataChange.h"
#include "engine/sql/query/Select.h"

namespace kartei {

namespace {

class TTransactionRunner final : public TKarteiStatementRunner {
public:
    explicit TTransactionRunner(TKarteiQueryManager& query) : FQuery(query) {}

    void Prepare() override {}
    bool Execute() override {
        TKarteiDatabaseManager& database = FQuery.Database();
        const bool starts = FQuery.QueryType == sqStartTransaction;
        if (starts == database.InTransaction())
            FQuery.ExecuteError((starts ? "Transaction already in progress for "
                                        : "No transaction in progress for ") +
                                database.ProperDatabaseName() + " database");
        if (starts)
            database.StartTransaction(FQuery.TransactionTables);
        else if (FQuery.QueryType == sqCommit)
            database.CommitTransaction(FQuery.CommitFlush);
        else
            database.RollbackTransaction();
        return true;
    }

private:
    TKarteiQueryManager& FQuery;
};

} // namespace

std::unique_ptr<TKarteiStatementRunner> MakeStatementRunner(TKarteiQueryManager& query) {
    if (query.QueryType == sqSelect) return std::make_unique<TKarteiSelect>(query);
    if (IsDataChange(query.QueryType)) return std::make_unique<TKarteiDataChange>(query);
    if (IsTableStatement(query.QueryType))
        return std::make_unique<TKarteiTableStatementRunner>(query);
    return std::make_unique<TTransactionRunner>(query);
}

} // namespace kartei
