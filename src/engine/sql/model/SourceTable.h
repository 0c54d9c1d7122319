// One table that a SELECT, INSERT, UPDATE or DELETE names, with the statement's cursor on it.
#pragma once

#include "engine/expression/ExprSources.h"
#include "engine/sql/statement/StatementCursor.h"

#include <optional>
#include <string>
#include <string_view>

namespace kartei {

class TKarteiQueryManager;

inline constexpr int MaxSourceTableCount = 128; // of one query

class TKarteiSourceTable final : public TKarteiExprDataSource {
public:
    TKarteiSourceTable(TKarteiQueryManager& query, std::string_view reference);

    TKarteiQueryManager& QueryManager;
    const TKarteiTablePlace Place;
    const std::string& TableName() const { return Place.TableName; }
    std::string AliasName; // the correlation name; the table's own unless another is written
    bool Exclusive = false;
    int OutputOrder = 0; // among the tables of its query as they are written, from 1
    int Line = 0;        // of the reference
    int Column = 0;

    // In natural order, before the first record. Only a live one can be written.
    void Open(bool wantLive);
    bool IsOpen() const { return FCursor && (*FCursor)->IsOpen(); }
    TKarteiCursor& Cursor() const { return **FCursor; } // once it is open

    bool TextSearch(int fieldNumber, std::string_view fieldName, std::string_view words,
                    std::string_view text) override;
    int TextOccurs(int fieldNumber, std::string_view fieldName, std::string_view words,
                   std::string_view text) override;
    int GetLastAutoIncID() override;

private:
    std::optional<TKarteiStatementCursor> FCursor;
};

} // namespace kartei
