// Compares this engine with SQLite. Time is the engine's time per operation, in microseconds.
// SQLite is SQLite's time per operation, in seconds. Ratio is engine / SQLite: below 1 the engine
// is faster.
//
// Alone: each side has exclusive access to its file, and writes form one transaction. Shared:
// another process has the files open, and can read each record as soon as it is written. Then both
// sides write through a persistent journal and check for changes before each search. Neither side
// flushes.

#include "engine/cursor/Cursor.h"
#include "engine/maintenance/TableWork.h"
#include "engine/session/EngineManager.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <filesystem>
#include <memory>
#include <random>
#include <string>
#include <thread>

namespace {

using namespace kartei;

// Times six kinds of work on two tables with the same records, one in the engine and one in
// SQLite. Compare builds new tables for each iteration and hands both to the same callback, so the
// two table classes must offer the same public methods. For the shared runs, the program starts
// itself a second time. An environment variable tells that process to register only Peer, which
// keeps both tables open until its standard input ends.
const int CacheBytes = 64 << 20; // for each side
const char* const PeerFolder = "QV_BENCH_PEER";

struct TRow {
    int Nr;
    std::string Name;
    int Klub;
};
// Klub moves on by 31, which has no common factor with 500, so 500 numbers in a row fall into 500
// different clubs, and 100,000 records give 200 to each. Number 17 gets 527 % 500 = 27.
TRow RowOf(int nr) {
    return {nr, "Teilnehmer " + std::to_string(nr * 7919LL % 1000003), nr * 31 % 500};
}

class TEngineTable {
public:
    TEngineTable(const std::string& folder, bool alone, bool create) {
        // The engine has separate limits for data and indexes. Half for each, 32 MB, adds up to
        // the one cache that SQLite gets.
        FEngine.MaxDataBufferSize = FEngine.MaxIndexBufferSize = CacheBytes / 2;
        FEngine.MaxDataBufferCount = CacheBytes;
        FEngine.Initialize();
        TKarteiSessionManager& session = FEngine.StartSession();
        TKarteiDatabaseManager& database = session.OpenDatabase("WK", folder, false, false);
        FCursor = &database.AddCursor(std::make_unique<TKarteiCursor>(database));
        FCursor->SetTableName("Teiln");
        FCursor->Exclusive = true;
        if (create) CreateTable(*FCursor, Definition(), true, false);
        FCursor->Exclusive = alone;
        FCursor->OpenCursor();
        FRecord.resize(FCursor->RecordSize());
    }
    ~TEngineTable() { FEngine.Reset(); }

    // Does nothing, but Fill and Compare call Begin and End on both table classes.
    void Begin() {}
    void End() { FCursor->FlushBuffers(true, false, false, false, false); }
    void Insert(int nr) {
        FCursor->ClearRecord(Record());
        Put(RowOf(nr));
        FCursor->AppendRecord(Record());
    }
    std::int64_t ReadAll() { // in order of names
        std::int64_t sum = 0;
        FCursor->Refresh();
        FCursor->SetIndexPos(2);
        FCursor->SetToBegin();
        while (FCursor->GetNextRecord(Record()) == 0) sum += Klub();
        return sum;
    }
    std::int64_t ReadClub(int klub) {
        FCursor->Refresh();
        FCursor->SetIndexPos(3);
        FCursor->PutField(3, Record(), &klub);
        // The same record serves as lower and upper bound, so the walk below meets only the
        // records of this club.
        FCursor->SetRange(false, Record(), 1, Record(), 1);
        std::int64_t sum = 0;
        FCursor->SetToBegin();
        while (FCursor->GetNextRecord(Record()) == 0) sum += Klub();
        return sum;
    }
    std::int64_t Find(int nr) {
        FCursor->Refresh();
        GoTo(nr);
        return Klub();
    }
    void Change(int nr) { // changes name and club
        GoTo(nr);
        FCursor->GetCurrentRecord(Record(), true);
        // Klub() is evaluated before Put writes the field, so it still gives the old club. Number
        // 1 gets the name of number 2, Teilnehmer 15838, and its club goes from 31 to 32. Both
        // fields have an index, so two indexes change with the record.
        Put({nr, RowOf(nr + 1).Name, Klub() + 1});
        FCursor->ModifyRecord(Record());
    }
    void Delete(int nr) {
        GoTo(nr);
        FCursor->DeleteRecord(Record());
    }

private:
    static TKarteiTableDefinition Definition() {
        TKarteiTableDefinition table;
        table.LocaleID = 1031;
        for (const char* name : {"Nr", "Name", "Klub"}) {
            TKarteiFieldDefinition& field = table.Fields.emplace_back();
            field.FieldNum = static_cast<std::uint16_t>(table.Fields.size());
            field.FieldName = std::string_view(name);
            field.DataType = field.FieldNum == 2 ? dtString : dtInteger;
            field.Length = field.FieldNum == 2 ? 40 : 0;
            // Each field gets its index in the order of the fields, so index position and field
            // number agree: 1 is Nr, 2 is Name, 3 is Klub.
            TKarteiIndexDefinition& index = table.SecondaryIndexes.emplace_back();
            index.IndexName = std::string_view(name);
            index.KeyUnique = field.FieldNum == 1;
            index.KeyFields[0] = field.FieldNum;
        }
        return table;
    }
    std::uint8_t* Record() { return FRecord.data(); }
    void GoTo(int nr) { // only for reading: writes check for changes themselves
        FCursor->SetIndexPos(1);
        FCursor->PutField(1, Record(), &nr);
        FCursor->Find(false, Record(), 1, false, 0, Record());
    }
    void Put(const TRow& row) {
        FCursor->PutField(1, Record(), &row.Nr);
        FCursor->PutField(2, Record(), row.Name.c_str());
        FCursor->PutField(3, Record(), &row.Klub);
    }
    int Klub() {
        int klub = 0;
        FCursor->GetField(3, Record(), &klub);
        return klub;
    }

    TKarteiEngineManager FEngine;
    TKarteiCursor* FCursor = nullptr;
    std::vector<std::uint8_t> FRecord;
};

class TSQLiteTable {
public:
    TSQLiteTable(const std::string& folder, bool alone, bool create) : FAlone(alone) {
        sqlite3_open((folder + "teiln.sqlite").c_str(), &FDatabase);
        // If another connection holds a lock, SQLite retries for up to ten seconds instead of
        // returning SQLITE_BUSY at once, on which Read would abort.
        sqlite3_busy_timeout(FDatabase, 10000);
        Run(alone ? "PRAGMA journal_mode=OFF" : "PRAGMA journal_mode=PERSIST");
        Run("PRAGMA synchronous=OFF");
        // A negative cache_size counts in KiB: 67108864 / 1024 gives -65536, which is 64 MB.
        Run("PRAGMA cache_size=-" + std::to_string(CacheBytes / 1024));
        if (alone) Run("PRAGMA locking_mode=EXCLUSIVE");
        if (!create) return;
        Run("CREATE TABLE Teiln (Nr INTEGER, Name TEXT, Klub INTEGER)");
        Run("CREATE UNIQUE INDEX Nr ON Teiln (Nr)");
        Run("CREATE INDEX Name ON Teiln (Name)");
        Run("CREATE INDEX Klub ON Teiln (Klub)");
    }
    ~TSQLiteTable() {
        // Statements that were not used are still null, which sqlite3_finalize accepts. All must
        // be gone before sqlite3_close, which otherwise refuses.
        for (sqlite3_stmt* statement : {FInsert, FAll, FClub, FFind, FChange, FDelete})
            sqlite3_finalize(statement);
        sqlite3_close(FDatabase);
    }

    // When shared, there is no BEGIN, so each write commits by itself and the peer can see it at
    // once.
    void Begin() {
        if (FAlone) Run("BEGIN");
    }
    void End() {
        if (FAlone) Run("COMMIT");
    }
    void Insert(int nr) {
        const TRow row = RowOf(nr);
        Prepare(FInsert, "INSERT INTO Teiln (Nr, Name, Klub) VALUES (?, ?, ?)");
        sqlite3_bind_int(FInsert, 1, row.Nr);
        // SQLITE_STATIC makes SQLite keep the pointer instead of a copy. That works because row
        // lives until Read has finished, and the next Insert binds a new name before it steps.
        sqlite3_bind_text(FInsert, 2, row.Name.c_str(), -1, SQLITE_STATIC);
        sqlite3_bind_int(FInsert, 3, row.Klub);
        Read(FInsert);
    }
    std::int64_t ReadAll() {
        Prepare(FAll, "SELECT Nr, Name, Klub FROM Teiln INDEXED BY Name ORDER BY Name");
        return Read(FAll);
    }
    std::int64_t ReadClub(int klub) {
        Prepare(FClub, "SELECT Nr, Name, Klub FROM Teiln WHERE Klub = ?");
        sqlite3_bind_int(FClub, 1, klub);
        return Read(FClub);
    }
    std::int64_t Find(int nr) {
        Prepare(FFind, "SELECT Nr, Name, Klub FROM Teiln WHERE Nr = ?");
        sqlite3_bind_int(FFind, 1, nr);
        return Read(FFind);
    }
    void Change(int nr) {
        const std::string name = RowOf(nr + 1).Name;
        Prepare(FChange, "UPDATE Teiln SET Name = ?, Klub = Klub + 1 WHERE Nr = ?");
        sqlite3_bind_text(FChange, 1, name.c_str(), -1, SQLITE_STATIC);
        sqlite3_bind_int(FChange, 2, nr);
        Read(FChange);
    }
    void Delete(int nr) {
        Prepare(FDelete, "DELETE FROM Teiln WHERE Nr = ?");
        sqlite3_bind_int(FDelete, 1, nr);
        Read(FDelete);
    }

private:
    void Run(const std::string& sql) {
        sqlite3_exec(FDatabase, sql.c_str(), nullptr, nullptr, nullptr);
    }
    void Prepare(sqlite3_stmt*& statement, const char* sql) {
        if (!statement) sqlite3_prepare_v2(FDatabase, sql, -1, &statement, nullptr);
    }
    // Runs a bound statement to its end and resets it, so that it can be bound again. A write
    // yields no rows and returns 0. Any end other than SQLITE_DONE, such as a duplicate Nr or a
    // lock that stays too long, aborts the program.
    std::int64_t Read(sqlite3_stmt* statement) {
        std::int64_t sum = 0;
        int result;
        while ((result = sqlite3_step(statement)) == SQLITE_ROW) {
            benchmark::DoNotOptimize(sqlite3_column_text(statement, 1));
            sum += sqlite3_column_int(statement, 2);
        }
        if (result != SQLITE_DONE) std::abort();
        sqlite3_reset(statement);
        return sum;
    }

    const bool FAlone;
    sqlite3* FDatabase = nullptr;
    sqlite3_stmt* FInsert = nullptr;
    sqlite3_stmt* FAll = nullptr;
    sqlite3_stmt* FClub = nullptr;
    sqlite3_stmt* FFind = nullptr;
    sqlite3_stmt* FChange = nullptr;
    sqlite3_stmt* FDelete = nullptr;
};

// Another process that has both tables open while this object lives.
class TPeer {
public:
    explicit TPeer(const std::string& folder) {
        // Resolved here because in the shell that popen starts, /proc/self/exe would be the shell.
        const std::string self = std::filesystem::read_symlink("/proc/self/exe").string();
        FProcess = popen((std::string(PeerFolder) + "='" + folder + "' '" + self +
                          "' --benchmark_filter=^Peer >/dev/null 2>&1")
                             .c_str(),
                         "w");
        // The peer creates this file once it has both tables open. 10,000 waits of 1 ms give it
        // about ten seconds.
        for (int i = 0; !std::filesystem::exists(folder + "ready"); i++) {
            if (i == 10000) std::abort();
            std::this_thread::sleep_for(std::chrono::milliseconds(1));
        }
    }
    // pclose closes the pipe, which ends the peer's getchar loop, and then waits until that
    // process has exited.
    ~TPeer() { pclose(FProcess); }

private:
    FILE* FProcess;
};

void Peer(benchmark::State& state) {
    const std::string folder = getenv(PeerFolder);
    TEngineTable engine(folder, false, false);
    TSQLiteTable sqlite(folder, false, false);
    // The searches make both sides access their tables before the peer reports that it is ready.
    // Their results don't matter: before the Insert benchmark the tables are still empty.
    engine.Find(1);
    sqlite.Find(1);
    fclose(fopen((folder + "ready").c_str(), "w"));
    while (getchar() != EOF) {
    }
    for (auto _ : state) {
    }
}

// The same table in our engine and in SQLite, with the given number of records.
class TTables {
public:
    TTables(bool alone, int records)
        : FFolder(std::filesystem::temp_directory_path() / "qv-engine-bench") {
        std::filesystem::remove_all(FFolder);
        std::filesystem::create_directory(FFolder);
        const std::string folder = FFolder.string() + "/";
        // Fill takes exclusive access in either mode and closes the table when it returns. Only
        // after that can the peer open SQLite's file.
        Fill<TEngineTable>(folder, records);
        Fill<TSQLiteTable>(folder, records);
        if (!alone) FPeer = std::make_unique<TPeer>(folder);
        Engine = std::make_unique<TEngineTable>(folder, alone, false);
        SQLite = std::make_unique<TSQLiteTable>(folder, alone, false);
    }
    ~TTables() {
        Engine.reset();
        SQLite.reset();
        // Ends the peer before the folder goes, so that neither process has the files open when
        // they are deleted.
        FPeer.reset();
        std::filesystem::remove_all(FFolder);
    }

    std::unique_ptr<TEngineTable> Engine;
    std::unique_ptr<TSQLiteTable> SQLite;

private:
    template <class TTable>
    static void Fill(const std::string& folder, int records) {
        TTable table(folder, true, true);
        table.Begin();
        for (int nr = 1; nr <= records; nr++) table.Insert(nr);
        table.End();
    }

    const std::filesystem::path FFolder;
    std::unique_ptr<TPeer> FPeer;
};

// Returns CPU time, so that other programs don't disturb the comparison. Nothing here waits for the
// disk.
template <class TWork>
double SecondsFor(TWork work) {
    // std::clock counts the CPU time of this process alone, so the peer's work and time spent
    // sleeping on a lock are left out.
    const std::clock_t start = std::clock();
    work();
    return double(std::clock() - start) / CLOCKS_PER_SEC;
}

// Runs the work alternately with our engine and with SQLite. `work` gets the table and the number
// of the step.
template <class TWork>
void Compare(benchmark::State& state, int records, int steps, TWork work) {
    double engine = 0;
    double sqlite = 0;
    for (auto _ : state) {
        TTables tables(state.range(0) != 0, records);
        const double before = engine;
        engine += SecondsFor([&] { tables.Engine->Begin(); });
        sqlite += SecondsFor([&] { tables.SQLite->Begin(); });
        for (int begin = 0; begin < steps;) {
            // Small slices in turn let both sides feel the same changes in the machine's speed.
            // 100,000 steps give 19 slices of 5001 and one of 4981. With 5 steps, 5 / 20 is 0, and
            // the + 1 keeps the loop moving.
            const int end = std::min(steps, begin + steps / 20 + 1);
            const auto run = [&](auto& table) {
                return SecondsFor([&] {
                    for (int i = begin; i < end; i++) work(table, i);
                });
            };
            engine += run(*tables.Engine);
            sqlite += run(*tables.SQLite);
            begin = end;
        }
        engine += SecondsFor([&] { tables.Engine->End(); });
        sqlite += SecondsFor([&] { tables.SQLite->End(); });
        state.SetIterationTime((engine - before) / steps);
    }
    state.counters["SQLite"] =
        benchmark::Counter(sqlite / steps, benchmark::Counter::kAvgIterations);
    state.counters["Ratio"] = engine / sqlite;
}

const int Records = 100000;

// Visits the records in scattered order without a repeat: 7727 and 100,000 have no common factor,
// so steps 0 to 99,999 give each number once. Step 1 gives 7728, and step 13 gives 100451 % 100000
// + 1 = 452. Insert needs this for the unique index, and Delete so that each record is still
// there.
int AnyRecord(int step) {
    return static_cast<int>(step * 7727LL % Records) + 1;
}

void Insert(benchmark::State& state) {
    Compare(state, 0, state.range(0) ? Records : Records / 10,
            [](auto& table, int step) { table.Insert(AnyRecord(step)); });
}
void ReadInOrder(benchmark::State& state) {
    Compare(state, Records, 5, [](auto& table, int) { benchmark::DoNotOptimize(table.ReadAll()); });
}
void FindByKey(benchmark::State& state) {
    Compare(state, Records, Records,
            [](auto& table, int step) { benchmark::DoNotOptimize(table.Find(AnyRecord(step))); });
}
void WalkRange(benchmark::State& state) {
    // The steps 0 to 499 are the club numbers themselves, so each club is read once, with 200
    // records.
    Compare(state, Records, 500,
            [](auto& table, int step) { benchmark::DoNotOptimize(table.ReadClub(step)); });
}
void Change(benchmark::State& state) {
    Compare(state, Records, Records / 10,
            [](auto& table, int step) { table.Change(AnyRecord(step)); });
}
void Delete(benchmark::State& state) {
    Compare(state, Records, Records / 10,
            [](auto& table, int step) { table.Delete(AnyRecord(step)); });
}

// The initializer registers the benchmarks before main runs. The peer must register nothing but
// Peer, because the other benchmarks build a TTables, which deletes the folder that the first
// process is using.
const bool isRegistered = [] {
    if (getenv(PeerFolder)) {
        benchmark::RegisterBenchmark("Peer", Peer)->Iterations(1);
        return true;
    }
    const std::pair<const char*, void (*)(benchmark::State&)> kinds[] = {
        {"Insert", Insert},       {"ReadInOrder", ReadInOrder}, {"FindByKey", FindByKey},
        {"WalkRange", WalkRange}, {"Change", Change},           {"Delete", Delete}};
    for (const auto& [name, run] : kinds)
        for (const int alone : {1, 0})
            benchmark::RegisterBenchmark(
                (std::string(name) + (alone ? "/Alone" : "/Shared")).c_str(), run)
                ->Args({alone})
                ->UseManualTime()
                ->Iterations(std::getenv("QV_BENCH_ONCE") ? 1 : 3)
                ->Unit(benchmark::kMicrosecond);
    return true;
}();

} // namespace
