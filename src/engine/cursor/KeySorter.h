// Sorts the keys of an index in limited memory (MaxIndexBufferSize). Keys that don't fit go to a
// temporary file in sorted runs, encrypted like the table.
#pragma once

#include "engine/cursor/IndexKeys.h"
#include "engine/session/TempDatabase.h"

#include <cstdint>
#include <deque>
#include <functional>
#include <optional>
#include <vector>

namespace kartei {

class TKarteiKeySorter {
public:
    TKarteiKeySorter(TKarteiTableManager& table, const TKarteiIndexKeys& keys);

    void Add(const std::uint8_t* record, int recordNumber); // adds the record's key
    int Count() const { return FCount; }
    const TKarteiIndexKeys& Keys() const { return FKeys; }

    // Call it once, after the last Add. Visits equal keys in the order of their record numbers.
    void Sort(const std::function<void(const std::uint8_t* key, int recordNumber)>& visit);

private:
    // An entry is a key followed by its record number. A run is a sorted part of the entries in the
    // file. It is read and written in pieces of FPieceSize bytes.
    struct TRun {
        std::int64_t Position = 0;
        int Count = 0;
    };
    class TRunReader;
    using TVisit = std::function<void(const std::uint8_t* entry)>;

    int RecordNumber(const std::uint8_t* entry) const;
    bool IsBefore(const std::uint8_t* a, const std::uint8_t* b) const;
    void DrainSortedEntries(const TVisit& visit);
    void Merge(std::size_t count, const TVisit& visit); // visits and removes the first runs
    void WriteRun(const std::function<void(const TVisit& add)>& fill);
    void CreateFile();

    TKarteiTableManager& FTable;
    const TKarteiIndexKeys& FKeys;
    const std::size_t FEntrySize;
    const std::size_t FMaxBytes;
    const std::size_t FMaxEntries;
    const std::size_t FPieceSize;
    int FCount = 0;

    TKarteiBytes FEntries;
    std::deque<TRun> FRuns;
    std::optional<TKarteiTempDatabase> FTempDatabase;
    TKarteiEngineFile FFile;
};

} // namespace kartei
