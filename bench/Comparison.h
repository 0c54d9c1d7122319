// Measures the same work with the engine and SQLite, and prints the ratio.
#pragma once

#include "engine/support/EngineSettings.h"

#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <chrono>
#include <cstdlib>
#include <string>

// The program's cache size (framework/tabledb/DBEngine.cpp), for data and for indexes.
inline constexpr int CacheBytes = 16 << 20;
inline void UseCacheOfTheProgram(kartei::TKarteiEngineSettings& settings) {
    settings.MaxDataBufferSize = settings.MaxIndexBufferSize = CacheBytes;
}

// Steps through all rows of a statement.
inline int CountRows(sqlite3* database, const std::string& sql) {
    sqlite3_stmt* statement = nullptr;
    if (sqlite3_prepare_v2(database, sql.c_str(), -1, &statement, nullptr) != SQLITE_OK)
        std::abort();
    int count = 0;
    for (; sqlite3_step(statement) == SQLITE_ROW; count++)
        benchmark::DoNotOptimize(sqlite3_column_int(statement, 0));
    sqlite3_finalize(statement);
    return count;
}

template <class TWork>
double SecondsFor(TWork work) {
    const auto start = std::chrono::steady_clock::now();
    work();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// Both functions return the number of records found. The benchmark must use manual time.
template <class TEngine, class TSQLite>
void CompareWithSQLite(benchmark::State& state, TEngine withEngine, TSQLite withSQLite) {
    if (withEngine() != withSQLite()) return state.SkipWithError("they find different records");
    double engine = 0, sqlite = 0;
    for (auto _ : state) {
        const double seconds = SecondsFor(withEngine);
        engine += seconds;
        sqlite += SecondsFor(withSQLite);
        state.SetIterationTime(seconds);
    }
    state.counters["SQLite"] = benchmark::Counter(sqlite, benchmark::Counter::kAvgIterations);
    state.counters["Ratio"] = engine / sqlite;
}
