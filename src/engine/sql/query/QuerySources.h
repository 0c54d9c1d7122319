// The tables of a query. Finds the columns in its expressions, and evaluates the expressions for
// the current records of the tables.
#pragma once

#include "engine/expression/Evaluation.h"
#include "engine/sql/model/QueryManager.h"
#include "engine/sql/query/RecordReader.h"

#include <string_view>
#include <vector>

namespace kartei {

class TKarteiQuerySources {
public:
    explicit TKarteiQuerySources(TKarteiQueryManager& query);
    TKarteiQuerySources(const TKarteiQuerySources&) = delete;
    TKarteiQuerySources& operator=(const TKarteiQuerySources&) = delete;

    TKarteiQueryManager& Query;

    // Preparing

    void OpenSourceTables();
    void OpenExtraTables();                    // after verifying all expressions
    int LocaleID() const { return FLocaleID; } // the query's locale, else that of the first table

    // Returns the first table that has the column, or nullptr. With aliasName, only the table of
    // this name counts. Every table has "*".
    TKarteiSourceTable* FindSourceField(std::string_view aliasName,
                                        std::string_view fieldName) const;
    bool ResolveQueryField(TKarteiExprToken& column) const;
    TKarteiExprVerifier& PrepareVerifier() const; // which finds columns in these tables
    // Verifies the conditions after ON and WHERE. If setupParameters is true, also sets the types
    // of the parameters. Call this again with false when the parameters have values, which can
    // change the types of expressions.
    void VerifyConditions(bool setupParameters) const;

    // Executing

    // Makes the tables show all records in natural order, with other users' changes.
    void ResetSourceTables();
    void RefreshExtraTables() const;

    TKarteiRecordReader& Reader(const TKarteiSourceTable& table) {
        return FReaders[table.OutputOrder - 1];
    }
    const TKarteiEvaluateFieldEvent& OnField() const { return FOnField; }
    // masterRecord, if any, is used instead of the first table's current record.
    void EvaluateSourceExpression(TKarteiExprToken& token,
                                  const std::uint8_t* masterRecord = nullptr) const {
        EvaluateExprTokens(token, masterRecord, FLocaleID, FOnField);
    }

private:
    void GetSourceFieldValue(const std::uint8_t* masterRecord, TKarteiExprToken& column);
    void AddTablesInvolvedPlan() const;

    std::vector<TKarteiRecordReader> FReaders; // in the order of the tables
    const TKarteiEvaluateFieldEvent FOnField;
    int FLocaleID = 0;
};

// Returns the columns that "*" stands for, without hidden ones.
std::vector<TKarteiExprTokenPtr> AllColumnsOf(const TKarteiSourceTable& table,
                                              const TKarteiExprToken& star);

// The column must be verified. Returns nullptr for a sub-select and for "*".
inline TKarteiSourceTable* SourceTableOf(const TKarteiExprToken& column) {
    return static_cast<TKarteiSourceTable*>(column.DataSource);
}

} // namespace kartei
