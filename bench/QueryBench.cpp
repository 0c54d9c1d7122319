// Runs queries on 100,000 records with the engine and SQLite, from parsing to the last row. Both
// have the same indexes and open their files for shared access.

#include "Comparison.h"
#include "engine/cursor/Cursor.h"
#include "engine/session/EngineManager.h"
#include "engine/sql/StatementManager.h"

#include <filesystem>
#include <string>
#include <vector>

namespace {

using namespace kartei;

const int Records = 100000;
const int Clubs = 1000;

class TTables {
public:
    TTables() : FFolder(std::filesystem::temp_directory_path() / "qv-query-bench") {
        std::filesystem::remove_all(FFolder);
        std::filesystem::create_directories(FFolder / "private");
        UseCacheOfTheProgram(FEngine);
        FEngine.Initialize();
        TKarteiSessionManager& session = FEngine.StartSession();
        session.SetPrivateDirectory((FFolder / "private").string());
        // Like SQLite, the engine keeps the tables and their cache open between queries.
        FDatabase = &session.OpenDatabase("WK", FFolder.string() + "/", true, false);
        sqlite3_open((FFolder / "wk.sqlite").c_str(), &FSQLite);
        CountRows(FSQLite, "PRAGMA synchronous=OFF");
        CountRows(FSQLite, "PRAGMA cache_size=-" + std::to_string(2 * CacheBytes / 1024));
        Fill();
    }
    ~TTables() {
        sqlite3_close(FSQLite);
        FEngine.Reset();
        std::filesystem::remove_all(FFolder);
    }

    // Returns the number of rows in the result, or of changed rows.
    int RunEngine(const std::string& sql) {
        TKarteiStatementManager& statement = CreateStatementManager(*FDatabase);
        statement.PrepareStatement(sql);
        if (TKarteiCursor* const result = statement.ExecuteStatement()) {
            std::vector<std::uint8_t> record(result->RecordSize());
            while (result->GetNextRecord(record.data()) == 0) benchmark::DoNotOptimize(record[0]);
        }
        const int count = statement.Executed().RowsAffected;
        FDatabase->RemoveStatementManager(statement);
        return count;
    }
    int RunSQLite(const std::string& sql) {
        const int count = CountRows(FSQLite, sql);
        return sql.starts_with("SELECT") ? count : sqlite3_changes(FSQLite);
    }

private:
    void RunBoth(const std::string& sql, const std::string& engineEnd = "",
                 const std::string& end = "") {
        RunEngine(sql + engineEnd + end);
        RunSQLite(sql + end);
    }
    void Fill() {
        const std::string locale = " LOCALE CODE 1031";
        RunBoth("CREATE TABLE Teiln (Nr INTEGER, Name VARCHAR(40), Klub INTEGER, Zeit INTEGER",
                locale, ")");
        RunBoth("CREATE TABLE Klubs (Nr INTEGER, Ort VARCHAR(40)", locale, ")");
        RunSQLite("BEGIN");
        for (int nr = 0; nr < Clubs; nr++)
            RunBoth("INSERT INTO Klubs VALUES (" + std::to_string(nr) + ", 'Ort " +
                    std::to_string(nr * 7919 % 1009) + "')");
        const std::string nr = "(a.Nr * " + std::to_string(Clubs) + " + b.Nr)";
        const std::string values =
            "INSERT INTO Teiln SELECT " + nr + ", b.Ort || a.Ort, " + nr + " * 31 ";
        const std::string from =
            " FROM Klubs a, Klubs b WHERE a.Nr < " + std::to_string(Records / Clubs);
        const auto insert = [&](const std::string& mod) {
            return values + mod + std::to_string(Clubs) + ", " + nr + " * 7919 " + mod + "1000003" +
                   from;
        };
        RunEngine(insert("MOD "));
        RunSQLite(insert("% "));
        RunSQLite("COMMIT");
        RunBoth("CREATE INDEX TeilnNr ON Teiln (Nr)");
        RunBoth("CREATE INDEX TeilnKlub ON Teiln (Klub)");
        RunBoth("CREATE INDEX KlubsNr ON Klubs (Nr)");
    }

    const std::filesystem::path FFolder;
    TKarteiEngineManager FEngine;
    TKarteiDatabaseManager* FDatabase = nullptr;
    sqlite3* FSQLite = nullptr;
};

void Query(benchmark::State& state, const char* sql, const char* switches) {
    static TTables tables;
    CompareWithSQLite(
        state, [&] { return tables.RunEngine(std::string(sql) + switches); },
        [&] { return tables.RunSQLite(sql); });
}

const bool isRegistered = [] {
    const char* const join = "SELECT t.Name, k.Ort FROM Teiln t JOIN Klubs k ON t.Klub = k.Nr";
    const struct {
        const char *Name, *SQL, *Switches = "";
    } cases[] = {
        {"Condition", "SELECT * FROM Teiln WHERE Klub = 7"},
        {"Grouping", "SELECT Klub, COUNT(*), SUM(Zeit), MIN(Zeit) FROM Teiln GROUP BY Klub"},
        {"Join", join},
        {"Join/Declared", join, " NOJOINOPTIMIZE"},
        {"SubSelect",
         "SELECT Nr FROM Teiln WHERE Klub IN (SELECT Nr FROM Klubs WHERE Ort < 'Ort 2')"},
        {"Order", "SELECT Name, Zeit FROM Teiln ORDER BY Name"},
        {"Distinct", "SELECT DISTINCT Klub FROM Teiln"},
        {"Union", "SELECT Nr FROM Teiln UNION SELECT Zeit FROM Teiln"},
        {"Update/All", "UPDATE Teiln SET Zeit = Zeit + 1"},
        {"Update/Scattered", "UPDATE Teiln SET Zeit = Zeit + 1 WHERE MOD(Nr, 2) = 0"},
    };
    for (const auto& [name, sql, switches] : cases)
        benchmark::RegisterBenchmark((std::string("Query/") + name).c_str(), Query, sql, switches)
            ->UseManualTime()
            ->Iterations(std::getenv("QV_BENCH_ONCE") ? 1 : 3)
            ->Unit(benchmark::kMillisecond);
    return true;
}();

} // namespace
