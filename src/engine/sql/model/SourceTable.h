// A table in a SELECT, INSERT, UPDATE or DELETE, with the statement's cursor for it.
#pragma once

#include "engine/expression/ExprSources.h"
#include "engine/sql/statement/StatementCursor.h"

#include <optional>
#include <string>
#include <string_view>

namespace kartei {

class TKarteiQueryManager;

inline constexpr int MaxSourceTableCount = 128; // in one query

class TKarteiSourceTable final : public TKarteiExprDataSource {
public:
    TKarteiSourceTable(TKarteiQueryManager& query, std::string_view reference);

    TKarteiQueryManager& QueryManager;
    const TKarteiTableLocation Location;
    const std::string& TableName() const { return Location.TableName; }
    std::string AliasName; // the correlation name, or else the table's name
    bool Exclusive = false;
    int OutputOrder = 0; // position among the tables in the query's text, from 1
    int Line = 0;        // of the table's name in the text
    int Column = 0;

    // Opens the table in natural order, before the first record. Without wantLive it is read-only.
    void Open(bool wantLive);
    bool IsOpen() const { return FCursor && (*FCursor)->IsOpen(); }
    TKarteiCursor& Cursor() const { return **FCursor; } // only after Open()

    bool TextSearch(int fieldNumber, std::string_view fieldName, std::string_view words,
                    std::string_view text) override;
    int TextOccurs(int fieldNumber, std::string_view fieldName, std::string_view words,
                   std::string_view text) override;
    int GetLastAutoIncID() override;

private:
    std::optional<TKarteiStatementCursor> FCursor;
};

} // namespace kartei
