// Prepares and executes a query. There is a class for each kind of statement.
#pragma once

#include <memory>
#include <string_view>

namespace kartei {

class TKarteiExprToken;
class TKarteiQueryManager;

class TKarteiStatementRunner {
public:
    virtual ~TKarteiStatementRunner() = default;

    // The inner queries are prepared before Prepare(), and executed before Execute().
    virtual void Prepare() = 0; // called once
    virtual bool Execute() = 0; // may be called again; false if the user has cancelled

    // These are only called for a SELECT.
    virtual bool BuildSubSelectFilter(TKarteiExprToken& condition) { return false; }
    virtual void SaveResultToTable(std::string_view newDatabaseName,
                                   std::string_view newTableName) {}
};

std::unique_ptr<TKarteiStatementRunner> MakeStatementRunner(TKarteiQueryManager& query);

} // namespace kartei
