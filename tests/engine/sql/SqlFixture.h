// A data folder for SQL statements. Its tables are filled and read without SELECT or INSERT.
#pragma once

#include "support/engine/CursorTable.h"
#include "support/engine/Sql.h"

#include <gmock/gmock.h>

namespace kartei {

// Statements run in the database of FDatabase, while FOther is a second folder for whatever must
// not show up among the table files. Fill writes through IMPORT TABLE, and Read looks at the
// result through a cursor, so neither depends on the query part of the engine.
class SqlFixture : public testing::Test {
protected:
    TKarteiDatabaseManager& Database() { return FDatabase.Database(); }
    // Returns the number of affected rows.
    int Run(const std::string& sql) { return RunSql(Database(), sql); }
    int ErrorOf(const std::string& sql) {
        return EngineErrorOf([&] { Run(sql); });
    }
    // Returns an empty text if the statement succeeds. Exceptions of other types pass through and
    // fail the test.
    std::string MessageOf(const std::string& sql) {
        try {
            Run(sql);
            return "";
        } catch (const EKarteiEngineError& e) {
            return e.what();
        }
    }

    // Returns the path in quotes, as statements need it.
    std::string Quoted(const std::string& fileName) { return '"' + FDatabase.File(fileName) + '"'; }
    // The lines have the form "1,Anna|2,Bert".
    void Fill(const std::string& table, std::string_view lines) {
        // Binary mode keeps "\r\n" as it is; in text mode Windows would write "\r\r\n".
        std::ofstream file(FOther / "fill.txt", std::ios::binary);
        for (const char c : lines) c == '|' ? file << "\r\n" : file << c;
        // The content must be on disk before IMPORT reads the file.
        file.close();
        Run("IMPORT TABLE " + table + " FROM \"" + FOther / "fill.txt" + '"');
    }
    void CreateRunners() {
        Run("CREATE TABLE t (Nr INTEGER, Name VARCHAR(10), Club WORD)");
        // The numbers are deliberately out of order, so a test can tell stored order from sorted
        // order. Runners must stay equal to this text.
        Fill("t", "3,Carl,7|1,Anna,7|2,Bert,9");
    }
    static constexpr const char* Runners = "3,Carl,7|1,Anna,7|2,Bert,9";

    template <class TRead>
    auto Read(const std::string& table, TRead read, int session = 0) {
        TKarteiCursor& cursor = FDatabase.Open(table, session);
        // Removes the cursor even if reading throws. The result is made before that, so it must
        // not point into the cursor.
        const TKarteiScopeGuard remove([&] { cursor.DatabaseManager().RemoveCursor(cursor); });
        return read(cursor);
    }
    std::string Rows(const std::string& table = "t", int session = 0) {
        return Read(table, RowsOf, session);
    }
    // Returns for example "Nr INTEGER, Name VARCHAR(10) / (Nr) / ByName!(Name-)". "!" means unique,
    // "-" descending.
    std::string Structure(const std::string& table = "t") { return Read(table, StructureOf); }
    // Returns the files of the tables, without the lock file.
    auto Files() {
        // The list is a copy, so a test can keep it and compare it with a later one.
        auto files = FilesOfFolder(FDatabase.File(""));
        std::erase_if(files, [](const auto& file) { return file.first.ends_with(".lck"); });
        return files;
    }

    // Stands before FDatabase and is therefore destroyed after it: tests open databases in this
    // folder, and the engine has to go first.
    TTempFolder FOther;
    TestDatabase FDatabase;

private:
    static std::string StructureOf(TKarteiCursor& cursor) {
        std::string text;
        for (int i = 1; i <= cursor.FieldCount(); i++) {
            const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(i);
            text += (i > 1 ? ", " : "") + field.FieldName.Str() + " " +
                    FieldTypeText(field.DataType, field.SubType, field.DataSize, field.Decimals);
        }
        // Starts at the primary index if the table has one. That index has no "!" in the text,
        // even if its keys are unique.
        for (int i = cursor.AutoPrimaryIndex(); i <= cursor.IndexCount(); i++) {
            const TKarteiIndexDefinition& index = cursor.GetIndexDefinition(i);
            text += " / " + index.IndexName.Str() + (i > 0 && index.KeyUnique ? "!(" : "(");
            for (int k = 0; k < index.KeyFieldCount; k++) {
                // The record ID is not among the field definitions, so its name comes from a
                // constant.
                const int number = index.KeyFields[k];
                text += number == RecordIDFieldNum
                            ? RecordIDFieldName
                            : cursor.GetFieldDefinition(number).FieldName.Str();
                text += index.KeyDescendingFields[k] ? "-," : ",";
            }
            // Replaces the comma after the last field: "ByName!(Name-," becomes "ByName!(Name-)".
            // This needs an index with at least one field.
            text.back() = ')';
        }
        return text;
    }
};

} // namespace kartei
