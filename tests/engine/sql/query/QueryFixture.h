// A database for a single test, and functions that run statements in it.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/Sql.h"

#include <gmock/gmock.h>

namespace kartei {

class QueryFixture : public testing::Test {
protected:
    TestDatabase DB;
    TKarteiDatabaseManager& Database = DB.Database();

    int Run(std::string_view sql, const std::vector<TestParam>& parameters = {}) {
        return RunSql(Database, sql, parameters);
    }
    // Table("t", "a INTEGER, s VARCHAR(5)", {"1, 'x'", "2, NULL"})
    void Table(const std::string& name, const std::string& columns,
               const std::vector<std::string>& rows = {}) {
        Run("CREATE TABLE " + name + " (" + columns + ")");
        for (const std::string& row : rows) Run("INSERT INTO " + name + " VALUES (" + row + ")");
    }
    // Creates a table with the numbers from 1 in column n.
    void Numbers(const std::string& name, int count) {
        Table(name, "n INTEGER");
        TestStatement insert(Database, "INSERT INTO " + name + " EXCLUSIVE VALUES (?)");
        for (int n = 1; n <= count; n++) insert.Execute({n});
    }

    std::string Rows(std::string_view sql, const std::vector<TestParam>& parameters = {}) {
        return RowsOf(*TestStatement(Database, sql).Execute(parameters));
    }
    // Returns the rows that another PC sees.
    std::string RowsOfOtherUser(std::string_view sql) {
        return RowsOf(*TestStatement(DB.Database(1), sql).Execute());
    }
    std::string ErrorOf(std::string_view sql) {
        try {
            Run(sql);
            return "";
        } catch (const EKarteiEngineError& e) {
            return e.what();
        }
    }

    struct TCase {
        std::string SQL, Expected;
    };
    void ExpectRows(const std::vector<TCase>& cases) {
        for (const auto& [sql, rows] : cases) EXPECT_EQ(Rows(sql), rows) << sql;
    }
    void ExpectErrors(const std::vector<TCase>& cases) {
        for (const auto& [sql, message] : cases)
            EXPECT_THAT(ErrorOf(sql), testing::HasSubstr(message)) << sql.substr(0, 200);
    }
};

// Returns the names of all fields, with hidden ones in brackets.
inline std::string FieldNamesOf(const TKarteiCursor& cursor) {
    std::string names;
    for (int i = 1; i <= cursor.FieldCount(); i++) {
        const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(i);
        const std::string name = field.FieldName.Str();
        names += (i > 1 ? "," : "") + (field.Hidden ? "[" + name + "]" : name);
    }
    return names;
}

} // namespace kartei
