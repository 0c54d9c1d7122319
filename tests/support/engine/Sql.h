// Runs SQL statements with parameters written as plain values.
//
//     RunSql(db.Database(), "CREATE TABLE Teiln (Nr INTEGER, Name VARCHAR(20))");
//     TestStatement insert(db.Database(), "INSERT INTO Teiln VALUES (?, ?)");
//     insert.Execute({5, "Altdorf"});
//     EXPECT_EQ(RowsOf(db.Open("Teiln")), "5,Altdorf");
#pragma once

#include "engine/cursor/Cursor.h"
#include "engine/cursor/FieldExpressions.h"
#include "engine/sql/StatementManager.h"
#include "engine/transfer/FieldTexts.h"

#include <string>
#include <variant>
#include <vector>

namespace kartei {

// A nullptr is NULL, bytes are a BLOB.
using TestParam = std::variant<std::nullptr_t, int, double, std::string, TKarteiBytes>;

inline TKarteiParamRecord TestParams(const std::vector<TestParam>& values) {
    TKarteiParamRecord record;
    for (const TestParam& value : values) {
        TKarteiExprToken token;
        if (const auto* number = std::get_if<int>(&value)) {
            token.SetType(dtInteger, subNone, sizeof *number);
            token.Value.Put<std::int32_t>(*number);
        } else if (const auto* real = std::get_if<double>(&value)) {
            token.SetType(dtFloat, subNone, sizeof *real);
            token.Value.Put<double>(*real);
        } else if (const auto* text = std::get_if<std::string>(&value)) {
            token.SetType(dtString, subNone, 0);
            token.SetText(*text);
        } else if (const auto* bytes = std::get_if<TKarteiBytes>(&value)) {
            token.SetType(dtBlob, subNone, std::ssize(*bytes));
            std::copy(bytes->begin(), bytes->end(), token.Value.Data());
        } else {
            token.IsNull = true;
        }
        record.Add("", token);
    }
    return record;
}

// Prepares the statement at once and frees it at the end of the scope.
class TestStatement {
public:
    TestStatement(TKarteiDatabaseManager& database, std::string_view sql, bool wantLive = false)
        : FStatement(CreateStatementManager(database)) {
        TKarteiScopeGuard remove([&] { database.RemoveStatementManager(FStatement); });
        FStatement.WantLiveResult = wantLive;
        FStatement.PrepareStatement(sql);
        remove.Dismiss();
    }
    ~TestStatement() { FStatement.Database().RemoveStatementManager(FStatement); }
    TestStatement(const TestStatement&) = delete;
    TestStatement& operator=(const TestStatement&) = delete;

    TKarteiStatementManager* operator->() const { return &FStatement; }
    TKarteiCursor* Execute(const std::vector<TestParam>& parameters = {}) {
        return FStatement.ExecuteStatement(TestParams(parameters));
    }

private:
    TKarteiStatementManager& FStatement;
};

// Returns the number of affected rows.
inline int RunSql(TKarteiDatabaseManager& database, std::string_view sql,
                  const std::vector<TestParam>& parameters = {}) {
    TestStatement statement(database, sql);
    statement.Execute(parameters);
    return statement->Executed().RowsAffected;
}

// Returns all records in the cursor's order, without hidden fields: "1,Anna|2,-". "-" is NULL.
inline std::string RowsOf(TKarteiCursor& cursor) {
    std::string text;
    TKarteiBytes record(cursor.RecordSize());
    cursor.SetToBegin();
    while (cursor.GetNextRecord(record.data()) == 0) {
        char separator = '|';
        for (int i = 1; i <= cursor.FieldCount(); i++) {
            const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(i);
            if (field.Hidden) continue;
            text += std::exchange(separator, ',');
            std::uint8_t value[ValueBufferSize];
            if (!cursor.GetField(i, record.data(), value)) {
                text += '-';
            } else if (field.DataType == dtBlob) {
                const TKarteiBytes content = ReadBlobContent(cursor, field, record.data());
                text.append(content.begin(), content.end());
            } else {
                text += FieldValueToText(value, field, {}).value_or("?");
            }
        }
    }
    return text.erase(0, 1);
}

} // namespace kartei
