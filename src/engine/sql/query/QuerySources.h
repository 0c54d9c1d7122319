// The tables of one query: finds the columns that its expressions name, and evaluates those for the
// records that the tables have reached.
//
// A column of a verified expression has its source table as its DataSource; a sub-select has none.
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
    void OpenExtraTables();                    // when all expressions are verified
    int LocaleID() const { return FLocaleID; } // the written one, or the first table's

    // The first table that has the column, among those of this name if one is given. Null when
    // there is none. Every table has "*".
    TKarteiSourceTable* FindSourceField(std::string_view aliasName,
                                        std::string_view fieldName) const;
    bool ResolveQueryField(TKarteiExprToken& column) const;
    TKarteiExprVerifier& Verifier() const; // which finds columns in these tables
    // All behind ON and WHERE. Parameters get their types the first time; when they have values,
    // those decide the types of what is computed from them.
    void VerifyConditions(bool setupParameters) const;

    // Executing

    // Without filters, in natural order, and with what others have written.
    void RefreshSourceTables();
    void RefreshExtraTables() const;

    TKarteiRecordReader& Reader(const TKarteiSourceTable& table) {
        return FReaders[table.OutputOrder - 1];
    }
    const TKarteiEvaluateFieldEvent& OnField() const { return FOnField; }
    // The first table's columns can come from another record than the one that was read.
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

// What "*" stands for: the columns that aren't hidden, as if they were written in its place.
std::vector<TKarteiExprTokenPtr> AllColumnsOf(const TKarteiSourceTable& table,
                                              const TKarteiExprToken& star);

// Of a verified column; null for a sub-select and for "*".
inline TKarteiSourceTable* SourceTableOf(const TKarteiExprToken& column) {
    return static_cast<TKarteiSourceTable*>(column.DataSource);
}

} // namespace kartei
