// The table engine beside SQLite without its journal: the same records, the same indexes, both for
// one user alone.

#include "engine/cursor/Cursor.h"
#include "engine/session/EngineManager.h"
#include "engine/support/FieldValues.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstring>
#include <filesystem>
#include <memory>
#include <random>
#include <string>

namespace {

using namespace kartei;

// Times appending, scanning, finding, going to a position and modifying, through a cursor of the
// engine and through prepared SQLite statements. The append benchmarks build a table of their own;
// the others share two tables that are filled on first use and live until the program ends. Both
// sides take their values from the same formulas and their random numbers from the same seed. The
// engine's cursor and record buffer are shared as well, so a benchmark selects its index first and
// expects nothing of what the buffer holds.
const int RecordCount = 100000;

// Scatters the numbers so that names don't sort like Nr: 1 gives 7919, and 127 gives 1005713 %
// 1000003 = 5710. As 1000003 is prime, no two numbers up to RecordCount share a name, so a search
// by name has one match.
std::string NameOf(int nr) {
    return "Teilnehmer " + std::to_string(nr * 7919LL % 1000003);
}

// Each call in this process gets another number, so tables that live at the same time have
// separate folders. Files of an earlier run are removed first, as the tables are created anew. The
// result ends in a slash because SQLiteTable appends its file name directly.
std::string FolderForBench() {
    static int count = 0;
    const auto path =
        std::filesystem::temp_directory_path() / ("qv-bench" + std::to_string(++count));
    std::filesystem::remove_all(path);
    std::filesystem::create_directory(path);
    return path.generic_string() + "/";
}

// Nr, Name, Klub and Zeit, with an index on each of the first three.
class EngineTable {
public:
    explicit EngineTable(bool exclusive) : FFolder(FolderForBench()) {
        FEngine.MaxIndexBufferSize = FEngine.MaxDataBufferSize = 2 << 20; // SQLite's default
        FEngine.Initialize();
        TKarteiDatabaseManager& database =
            FEngine.StartSession().OpenDatabase("WK", FFolder, false, false);
        Cursor = &database.AddCursor(std::make_unique<TKarteiCursor>(database));
        Cursor->SetTableName("Teiln");
        // Creation runs with Exclusive set in either case. The caller's choice is applied
        // afterwards and counts from OpenCursor on.
        Cursor->Exclusive = true;
        Cursor->CreateTable(Definition(), true, false);
        Cursor->Exclusive = exclusive;
        Cursor->OpenCursor();
        FRecord.resize(Cursor->RecordSize());
    }
    ~EngineTable() {
        FEngine.Reset();
        std::filesystem::remove_all(FFolder);
    }

    void Append(int nr) { Cursor->AppendRecord(Fill(nr)); }
    // Builds the record for a number in the shared buffer and returns that buffer, so the next
    // Fill or read overwrites it. Number 1234 gets Klub 234 and Zeit 1234. With 100,000 records,
    // each Klub has 200.
    std::uint8_t* Fill(int nr) {
        Cursor->ClearRecord(FRecord.data());
        const int klub = nr % 500;
        Cursor->PutField(1, FRecord.data(), &nr);
        Cursor->PutField(2, FRecord.data(), NameOf(nr).c_str());
        Cursor->PutField(3, FRecord.data(), &klub);
        Cursor->PutField(4, FRecord.data(), &nr);
        return FRecord.data();
    }
    std::uint8_t* Record() { return FRecord.data(); }

    TKarteiCursor* Cursor;

private:
    static TKarteiTableDefinition Definition() {
        TKarteiTableDefinition table;
        table.LocaleID = 1031;
        for (const char* name : {"Nr", "Name", "Klub", "Zeit"}) {
            TKarteiFieldDefinition& field = table.Fields.emplace_back();
            field.FieldNum = static_cast<std::uint16_t>(table.Fields.size());
            field.FieldName = std::string_view(name);
            field.DataType = std::string_view(name) == "Name" ? dtString : dtInteger;
            field.Length = field.DataType == dtString ? 40 : 0;
        }
        // I1 to I3 belong to fields 1 to 3, so the positions given to SetIndexPos are field
        // numbers too. Only Nr is unique.
        for (int field = 1; field <= 3; field++) {
            TKarteiIndexDefinition& index = table.SecondaryIndexes.emplace_back();
            index.IndexName = "I" + std::to_string(field);
            index.KeyUnique = field == 1;
            index.KeyFields[0] = static_cast<std::uint16_t>(field);
        }
        return table;
    }

    const std::string FFolder;
    TKarteiEngineManager FEngine;
    std::vector<std::uint8_t> FRecord;
};

class SQLiteTable {
public:
    SQLiteTable() : FFolder(FolderForBench()) {
        sqlite3_open((FFolder + "teiln.sqlite").c_str(), &FDatabase);
        // Without a journal and without flushes, a write costs little more than changing the
        // database file. The exclusive mode keeps the lock between statements instead of taking it
        // for each one.
        Run("PRAGMA journal_mode=OFF");
        Run("PRAGMA synchronous=OFF");
        Run("PRAGMA locking_mode=EXCLUSIVE");
        Run("CREATE TABLE Teiln (Nr INTEGER, Name TEXT, Klub INTEGER, Zeit INTEGER)");
        Run("CREATE UNIQUE INDEX I1 ON Teiln (Nr)");
        Run("CREATE INDEX I2 ON Teiln (Name)");
        Run("CREATE INDEX I3 ON Teiln (Klub)");
    }
    ~SQLiteTable() {
        // sqlite3_close refuses to close a connection that still has statements, so they are
        // finalized first. Callers of Prepare only reset theirs.
        for (sqlite3_stmt* statement : FStatements) sqlite3_finalize(statement);
        sqlite3_close(FDatabase);
        std::filesystem::remove_all(FFolder);
    }
    void Run(const char* sql) { sqlite3_exec(FDatabase, sql, nullptr, nullptr, nullptr); }
    sqlite3_stmt* Prepare(const char* sql) {
        sqlite3_stmt* statement = nullptr;
        sqlite3_prepare_v2(FDatabase, sql, -1, &statement, nullptr);
        FStatements.push_back(statement);
        return statement;
    }
    void Append(int nr) {
        if (!FInsert) FInsert = Prepare("INSERT INTO Teiln VALUES (?, ?, ?, ?)");
        const std::string name = NameOf(nr);
        sqlite3_bind_int(FInsert, 1, nr);
        sqlite3_bind_text(FInsert, 2, name.c_str(), -1, SQLITE_TRANSIENT);
        sqlite3_bind_int(FInsert, 3, nr % 500);
        sqlite3_bind_int(FInsert, 4, nr);
        sqlite3_step(FInsert);
        sqlite3_reset(FInsert);
    }

private:
    const std::string FFolder;
    sqlite3* FDatabase = nullptr;
    sqlite3_stmt* FInsert = nullptr;
    std::vector<sqlite3_stmt*> FStatements;
};

// Filled by the first caller, before its timed loop, and then shared. Modify_Engine changes Klub
// in this table, which no scan or search here uses as its key.
EngineTable& FilledEngineTable() {
    static const auto table = [] {
        auto filled = std::make_unique<EngineTable>(true);
        for (int nr = 1; nr <= RecordCount; nr++) filled->Append(nr);
        return filled;
    }();
    return *table;
}

SQLiteTable& FilledSQLiteTable() {
    static const auto table = [] {
        auto filled = std::make_unique<SQLiteTable>();
        filled->Run("BEGIN");
        for (int nr = 1; nr <= RecordCount; nr++) filled->Append(nr);
        filled->Run("COMMIT");
        return filled;
    }();
    return *table;
}

// New records, each a transaction of its own

void Append_Exclusive(benchmark::State& state) {
    EngineTable table(true);
    int nr = 0;
    for (auto _ : state) table.Append(++nr);
}
// The fixed count lets the table grow to the same size here as in Append_SQLite, as the cost of an
// append can depend on the size.
BENCHMARK(Append_Exclusive)->Iterations(20000)->Unit(benchmark::kMicrosecond);

void Append_Shared(benchmark::State& state) {
    EngineTable table(false);
    int nr = 0;
    for (auto _ : state) table.Append(++nr);
}
BENCHMARK(Append_Shared)->Iterations(10000)->Unit(benchmark::kMicrosecond);

void Append_SQLite(benchmark::State& state) {
    SQLiteTable table;
    int nr = 0;
    for (auto _ : state) table.Append(++nr);
}
BENCHMARK(Append_SQLite)->Iterations(20000)->Unit(benchmark::kMicrosecond);

// All records in the order of an index

void Scan_Engine(benchmark::State& state) {
    EngineTable& table = FilledEngineTable();
    table.Cursor->SetIndexPos(static_cast<int>(state.range(0)));
    for (auto _ : state) {
        // The sum of 1 to 100,000 is 5,000,050,000, too large for an int.
        std::int64_t sum = 0;
        table.Cursor->SetToBegin();
        while (table.Cursor->GetNextRecord(table.Record()) == 0) {
            int zeit;
            table.Cursor->GetField(4, table.Record(), &zeit);
            sum += zeit;
        }
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(Scan_Engine)->Arg(0)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

void Scan_SQLite(benchmark::State& state) {
    // The entries follow the engine's index positions, with 0 paired with the order of rowid.
    // INDEXED BY makes preparing fail rather than let SQLite choose another index.
    const char* const sql[] = {
        "SELECT Nr, Name, Klub, Zeit FROM Teiln ORDER BY rowid",
        "SELECT Nr, Name, Klub, Zeit FROM Teiln INDEXED BY I1 ORDER BY Nr",
        "SELECT Nr, Name, Klub, Zeit FROM Teiln INDEXED BY I2 ORDER BY Name"};
    sqlite3_stmt* scan = FilledSQLiteTable().Prepare(sql[state.range(0)]);
    for (auto _ : state) {
        std::int64_t sum = 0;
        while (sqlite3_step(scan) == SQLITE_ROW) {
            // The name is fetched although the sum doesn't need it, since the engine's side reads
            // whole records.
            benchmark::DoNotOptimize(sqlite3_column_text(scan, 1));
            sum += sqlite3_column_int(scan, 3);
        }
        sqlite3_reset(scan);
        benchmark::DoNotOptimize(sum);
    }
}
BENCHMARK(Scan_SQLite)->Arg(0)->Arg(1)->Arg(2)->Unit(benchmark::kMillisecond);

// One record by its key

void Find_Engine(benchmark::State& state) {
    EngineTable& table = FilledEngineTable();
    table.Cursor->SetIndexPos(static_cast<int>(state.range(0)));
    std::mt19937 random(1);
    for (auto _ : state) {
        // Fill sets the key for either index, and Find gets the same buffer for its result.
        table.Fill(static_cast<int>(random() % RecordCount) + 1);
        if (!table.Cursor->Find(false, table.Record(), 0, false, 0, table.Record()))
            state.SkipWithError("not found");
    }
}
BENCHMARK(Find_Engine)->Arg(1)->Arg(2);

void Find_SQLite(benchmark::State& state) {
    const bool byName = state.range(0) == 2;
    sqlite3_stmt* find = FilledSQLiteTable().Prepare(
        byName ? "SELECT Nr, Name, Klub, Zeit FROM Teiln WHERE Name = ? ORDER BY Nr LIMIT 1"
               : "SELECT Nr, Name, Klub, Zeit FROM Teiln WHERE Nr = ?");
    std::mt19937 random(1);
    for (auto _ : state) {
        const int nr = static_cast<int>(random() % RecordCount) + 1;
        // Built for a search by Nr too, because Fill does the same work on the engine's side.
        const std::string name = NameOf(nr);
        if (byName)
            sqlite3_bind_text(find, 1, name.c_str(), -1, SQLITE_TRANSIENT);
        else
            sqlite3_bind_int(find, 1, nr);
        if (sqlite3_step(find) != SQLITE_ROW) state.SkipWithError("not found");
        benchmark::DoNotOptimize(sqlite3_column_text(find, 1));
        sqlite3_reset(find);
    }
}
BENCHMARK(Find_SQLite)->Arg(1)->Arg(2);

// A record by its number, as a scroll bar asks for it

void GotoNumber_Engine(benchmark::State& state) {
    EngineTable& table = FilledEngineTable();
    table.Cursor->SetIndexPos(2);
    std::mt19937 random(1);
    for (auto _ : state)
        table.Cursor->SetToRecordNumber(static_cast<int>(random() % RecordCount) + 1);
}
BENCHMARK(GotoNumber_Engine);

void GotoNumber_SQLite(benchmark::State& state) {
    sqlite3_stmt* find = FilledSQLiteTable().Prepare(
        "SELECT Nr, Name, Klub, Zeit FROM Teiln INDEXED BY I2 ORDER BY Name LIMIT 1 OFFSET ?");
    std::mt19937 random(1);
    for (auto _ : state) {
        // OFFSET is the number of rows to skip, while record numbers start at 1: a draw of 41
        // means record 42 for the engine and OFFSET 41 here. SQLite steps over all the skipped
        // rows.
        sqlite3_bind_int(find, 1, static_cast<int>(random() % RecordCount));
        sqlite3_step(find);
        sqlite3_reset(find);
    }
}
BENCHMARK(GotoNumber_SQLite);

// Changing a field that an index has, and deleting

void Modify_Engine(benchmark::State& state) {
    EngineTable& table = FilledEngineTable();
    table.Cursor->SetIndexPos(1);
    std::mt19937 random(1);
    for (auto _ : state) {
        const int nr = static_cast<int>(random() % RecordCount) + 1;
        const int klub = static_cast<int>(random() % 500);
        table.Fill(nr);
        // Find makes the record current and GetCurrentRecord reads it. Only then is Klub replaced,
        // so the other fields keep their stored values.
        table.Cursor->Find(false, table.Record(), 0, false, 0, table.Record());
        table.Cursor->GetCurrentRecord(table.Record(), true);
        table.Cursor->PutField(3, table.Record(), &klub);
        table.Cursor->ModifyRecord(table.Record());
    }
}
BENCHMARK(Modify_Engine);

void Modify_SQLite(benchmark::State& state) {
    sqlite3_stmt* update = FilledSQLiteTable().Prepare("UPDATE Teiln SET Klub = ? WHERE Nr = ?");
    std::mt19937 random(1);
    for (auto _ : state) {
        // Parameter 2 is bound first so that the number is drawn before the club, as in
        // Modify_Engine. With the lines swapped, the two sides would change different records.
        sqlite3_bind_int(update, 2, static_cast<int>(random() % RecordCount) + 1);
        sqlite3_bind_int(update, 1, static_cast<int>(random() % 500));
        sqlite3_step(update);
        sqlite3_reset(update);
    }
}
BENCHMARK(Modify_SQLite);

} // namespace
