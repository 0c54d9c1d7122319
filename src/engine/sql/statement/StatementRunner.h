// Prepares and executes one query of a certain kind. The query owns it, and frees it before its
// tables, its trees and its result.
#pragma once

#include <memory>
#include <string_view>

namespace kartei {

class TKarteiExprToken;
class TKarteiQueryManager;

class TKarteiStatementRunner {
public:
    virtual ~TKarteiStatementRunner() = default;

    // The inner queries have had their turn before each of these.
    virtual void Prepare() = 0; // once
    virtual bool Execute() = 0; // any number of times; false when the user has cancelled

    // Only a SELECT is asked for these.
    virtual bool BuildSubSelectFilter(TKarteiExprToken& condition) { return false; }
    virtual void SaveResultToTable(std::string_view newDatabaseName,
                                   std::string_view newTableName) {}
};

std::unique_ptr<TKarteiStatementRunner> MakeStatementRunner(TKarteiQueryManager& query);

} // namespace kartei
