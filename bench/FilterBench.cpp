// Measures how long the engine's filter and SQLite take to find the same records among 100,000.
// Both have indexes on Nr, Name and Klub.

#include "Comparison.h"
#include "engine/cursor/Cursor.h"
#include "engine/filter/CursorConditions.h"
#include "engine/maintenance/TableWork.h"
#include "engine/session/EngineManager.h"

#include <cstdlib>
#include <filesystem>
#include <string>
#include <vector>

namespace {

using namespace kartei;

// Fills an engine table and an SQLite table with the same rows, then lets each side count the
// records that meet a condition. A case has its own SQL only where the two languages differ. All
// cases share one pair of tables, built by the first case that runs. Before a case is timed, both
// counts are compared, and a difference skips it with an error.
const int Records = 100000;

struct TRow {
    int Nr, Klub, Zeit;
    std::string Name;
};
// Zeit is also the number in the name: number 2 gets Klub 62, Zeit 15838 and the name Teilnehmer
// 15838.
TRow RowOf(int nr) {
    return {nr, nr * 31 % 500, static_cast<int>(nr * 7919LL % 1000003),
            "Teilnehmer " + std::to_string(nr * 7919LL % 1000003)};
}

TKarteiTableDefinition Definition() {
    TKarteiTableDefinition table;
    table.LocaleID = 1031;
    for (const char* name : {"Nr", "Name", "Klub", "Zeit"}) {
        TKarteiFieldDefinition& field = table.Fields.emplace_back();
        field.FieldNum = static_cast<std::uint16_t>(table.Fields.size());
        field.FieldName = std::string_view(name);
        field.DataType = field.FieldNum == 2 ? dtString : dtInteger;
        field.Length = field.FieldNum == 2 ? 40 : 0;
        // Leaves the loop before an index is added, so conditions on Zeit have none to use.
        if (field.FieldNum == 4) break;
        TKarteiIndexDefinition& index = table.SecondaryIndexes.emplace_back();
        index.IndexName = std::string_view(name);
        index.KeyFields[0] = field.FieldNum;
    }
    return table;
}

class TTables {
public:
    TTables() : FFolder(std::filesystem::temp_directory_path() / "qv-filter-bench") {
        std::filesystem::remove_all(FFolder);
        std::filesystem::create_directory(FFolder);
        UseCacheOfTheProgram(FEngine);
        FEngine.Initialize();
        TKarteiDatabaseManager& database =
            FEngine.StartSession().OpenDatabase("WK", FFolder.string() + "/", false, false);
        Cursor = &database.AddCursor(std::make_unique<TKarteiCursor>(database));
        Cursor->SetTableName("Teiln");
        Cursor->Exclusive = true;
        CreateTable(*Cursor, Definition(), true, true);

        sqlite3_open((FFolder / "teiln.sqlite").c_str(), &SQLite);
        Run("PRAGMA journal_mode=OFF");
        Run("PRAGMA locking_mode=EXCLUSIVE");
        Run("CREATE TABLE Teiln (Nr INTEGER, Name TEXT, Klub INTEGER, Zeit INTEGER)");
        // One transaction spans the rows and the indexes. SQLite builds its indexes after the
        // rows, unlike the engine, but filling isn't part of the measured time.
        Run("BEGIN");
        for (int nr = 1; nr <= Records; nr++) Append(RowOf(nr));
        for (const std::string column : {"Nr", "Name", "Klub"})
            Run("CREATE INDEX " + column + " ON Teiln (" + column + ")");
        Run("COMMIT");
    }
    ~TTables() {
        sqlite3_close(SQLite);
        FEngine.Reset();
        std::filesystem::remove_all(FFolder);
    }

    TKarteiCursor* Cursor = nullptr;
    sqlite3* SQLite = nullptr;

private:
    void Run(const std::string& sql) {
        // Stops the program, since a failed statement could leave the two tables with different
        // contents.
        if (sqlite3_exec(SQLite, sql.c_str(), nullptr, nullptr, nullptr) != SQLITE_OK) std::abort();
    }
    void Append(const TRow& row) {
        // A new vector is all zeros, so no value of an earlier row can stay in the record.
        std::vector<std::uint8_t> record(Cursor->RecordSize());
        Cursor->PutField(1, record.data(), &row.Nr);
        Cursor->PutField(2, record.data(), row.Name.c_str());
        Cursor->PutField(3, record.data(), &row.Klub);
        Cursor->PutField(4, record.data(), &row.Zeit);
        Cursor->AppendRecord(record.data());
        Run("INSERT INTO Teiln VALUES (" + std::to_string(row.Nr) + ", '" + row.Name + "', " +
            std::to_string(row.Klub) + ", " + std::to_string(row.Zeit) + ")");
    }

    const std::filesystem::path FFolder;
    TKarteiEngineManager FEngine;
};

int CountWithEngine(TTables& tables, const char* condition) {
    const int filter = AddFilter(*tables.Cursor, condition);
    tables.Cursor->ActivateFilter(filter);
    const int count = tables.Cursor->RecordCount();
    // Dropped after each count, so that the next call pays for setting up the filter again and
    // filters don't pile up on the shared cursor.
    tables.Cursor->DropFilter(filter);
    return count;
}

void Filter(benchmark::State& state, const char* condition, const char* sql) {
    // Built when the first case runs and kept for the others. This happens before
    // CompareWithSQLite starts its clock.
    static TTables tables;
    const std::string select = std::string("SELECT rowid FROM Teiln WHERE ") + sql;
    CompareWithSQLite(
        state, [&] { return CountWithEngine(tables, condition); },
        [&] { return CountRows(tables.SQLite, select); });
}

const bool isRegistered = [] {
    // Few finds the 200 records of Klub 7, Many finds 50,000 and Not finds 99,800. Both finds
    // 2,000: Nr 90001 to 100000 goes 20 times through the 500 clubs, and each time 100 of them are
    // below 100.
    static const struct {
        const char *Name, *Condition, *SQL; // null: the same
    } cases[] = {
        // nullptr: same as Condition
        {"Indexed/Few", "Klub = 7", nullptr},
        {"Indexed/Many", "Klub < 250", nullptr},
        {"Indexed/Start", "Name = 'Teilnehmer 12*'", "Name GLOB 'Teilnehmer 12*'"},
        {"Indexed/Both", "Klub < 100 AND Nr > 90000", nullptr},
        {"Indexed/Not", "NOT Klub = 7", nullptr},
        {"Unindexed/Number", "Zeit < 500000", nullptr},
        {"Unindexed/Text", "Name LIKE '%99%'", nullptr},
        {"Unindexed/Sum", "Zeit + Nr < 500000 OR Zeit = Nr", nullptr},
        {"Mixed/And", "Zeit < 500000 AND Klub = 7", nullptr},
        {"Mixed/Or", "Zeit < 500000 OR Klub = 7", nullptr},
    };
    for (const auto& [name, condition, sql] : cases)
        benchmark::RegisterBenchmark((std::string("Filter/") + name).c_str(), Filter, condition,
                                     sql ? sql : condition)
            ->UseManualTime()
            ->Iterations(std::getenv("QV_BENCH_ONCE") ? 1 : 20)
            ->Unit(benchmark::kMicrosecond);
    return true;
}();

} // namespace
