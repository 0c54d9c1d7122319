/*
 * Collects entries of a key and its record number in one block of memory and hands them out in key
 * order. While they fit, only small places that point at them are sorted, not the entries
 * themselves. When the memory is full, Add writes the entries out as a sorted run, and Sort later
 * merges the runs, in several rounds if there are too many. WriteRun takes its entries through a
 * callback, so the same code writes entries from memory and the output of a merge.
 */
#include "engine/cursor/KeySorter.h"

#include "engine/session/EngineManager.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>
#include <cstring>

namespace kartei {

// The minimum memory for sorting: room for several of the longest keys.
static const std::size_t MinBytes = 32 << 10;
static const std::size_t LongestPiece = 64 << 10;
static const int CipherBlockSize = 8; // bytes; the cipher encrypts only whole blocks

namespace {

// An entry and its first sort bytes, which decide most comparisons.
struct TPlace {
    const std::uint8_t* Entry;
    int Length = 0;
    std::uint8_t Bytes[20] = {};
};

} // namespace

// The keys of an in-memory table must not be written to a file.
static std::size_t MemoryLimit(const TKarteiDatabaseManager& database) {
    if (database.InMemory()) return INT32_MAX;
    return std::max<std::int64_t>(database.Engine().MaxIndexBufferSize, MinBytes);
}

// FMaxEntries and FPieceSize are computed from the members before them, so the order of
// declaration in the class matters. An entry costs its own bytes and a TPlace: with keys of 12
// bytes and a limit of 32768, that is 16 + 32 bytes on a 64-bit platform, so 682 entries fit. The
// piece size is then 2048, a sixteenth of the limit.
TKarteiKeySorter::TKarteiKeySorter(TKarteiTableManager& table, const TKarteiIndexKeys& keys)
    : FTable(table),
      FKeys(keys),
      FEntrySize(keys.KeySize() + sizeof(std::int32_t)),
      FMaxBytes(MemoryLimit(table.DatabaseManager())),
      FMaxEntries(FMaxBytes / (FEntrySize + sizeof(TPlace))),
      FPieceSize(RoundUp(std::clamp(FMaxBytes / 16, FEntrySize, LongestPiece), CipherBlockSize)),
      FFile(table.DatabaseManager().Engine().Files) {
    FEntries.reserve(std::min<std::size_t>(table.DataFile().IOBlocksUsed(), FMaxEntries) *
                     FEntrySize);
}

int TKarteiKeySorter::RecordNumber(const std::uint8_t* entry) const {
    return LoadValue<std::int32_t>(entry + FKeys.KeySize());
}

// The record number breaks ties, so the result doesn't depend on which run an entry is in.
bool TKarteiKeySorter::IsBefore(const std::uint8_t* a, const std::uint8_t* b) const {
    const int order = FKeys.CompareKeys(a, b);
    return order != 0 ? order < 0 : RecordNumber(a) < RecordNumber(b);
}

void TKarteiKeySorter::Add(const std::uint8_t* record, int recordNumber) {
    // Tested before the new entry is added, so Add leaves at least one entry in memory when it
    // returns. Sort relies on this: its last run is never empty, and TRunReader can't handle an
    // empty run.
    if (FEntries.size() == FMaxEntries * FEntrySize)
        WriteRun([&](const TVisit& add) { DrainSortedEntries(add); });
    FEntries.resize(FEntries.size() + FEntrySize);
    std::uint8_t* const entry = FEntries.data() + FEntries.size() - FEntrySize;
    FKeys.GetKeyValues(record, entry);
    StoreValue<std::int32_t>(entry + FKeys.KeySize(), recordNumber);
    FCount++;
}

void TKarteiKeySorter::Sort(
    const std::function<void(const std::uint8_t* key, int recordNumber)>& visit) {
    const TVisit visitEntry = [&](const std::uint8_t* entry) { visit(entry, RecordNumber(entry)); };
    if (FRuns.empty()) return DrainSortedEntries(visitEntry);

    WriteRun([&](const TVisit& add) { DrainSortedEntries(add); });
    FEntries = TKarteiBytes();
    // Merging needs a piece of memory for each sorted run, and one for its output.
    const std::size_t maxRuns = FMaxBytes / FPieceSize - 1;
    // Merges only as many runs as it takes to get down to maxRuns. With a maximum of 15 and 20
    // runs, 6 become 1 and 15 are left; with 40 runs, it merges 15 and then 12. Each new run goes
    // to the end of FRuns.
    while (FRuns.size() > maxRuns) {
        const std::size_t count = std::min(maxRuns, FRuns.size() - maxRuns + 1);
        WriteRun([&](const TVisit& add) { Merge(count, add); });
    }
    Merge(FRuns.size(), visitEntry);
}

void TKarteiKeySorter::DrainSortedEntries(const TVisit& visit) {
    std::vector<TPlace> order;
    order.reserve(FEntries.size() / FEntrySize);
    // The places point into FEntries, which must not grow or be cleared until the last one has
    // been visited.
    for (std::size_t i = 0; i < FEntries.size(); i += FEntrySize) {
        TPlace& place = order.emplace_back(FEntries.data() + i);
        place.Length = FKeys.GetSortBytes(place.Entry, place.Bytes);
    }
    // Equal sort bytes decide nothing, so the whole keys are compared then.
    const auto isBefore = [&](const TPlace& a, const TPlace& b) {
        const int order = std::memcmp(a.Bytes, b.Bytes, std::min(a.Length, b.Length));
        return order != 0 ? order < 0 : IsBefore(a.Entry, b.Entry);
    };
    // The entries are often in order already. If not, a stable sort needs the fewest comparisons,
    // which are slow for texts.
    if (!std::is_sorted(order.begin(), order.end(), isBefore))
        std::stable_sort(order.begin(), order.end(), isBefore);
    for (const TPlace& place : order) visit(place.Entry);
    FEntries.clear();
}

// Sorted runs in the file

void TKarteiKeySorter::CreateFile() {
    // FTempDatabase is declared before FFile, so it is destroyed after the file object.
    const TKarteiDatabaseManager& database = FTempDatabase.emplace(FTable.DatabaseManager());
    FFile.InMemory = database.InMemory();
    FFile.FileName =
        database.Engine().Files.GetTempFileName(database.Directory(), ".srt", FFile.InMemory);
    FFile.Temporary = true;
    FFile.CreateFile();
}

void TKarteiKeySorter::WriteRun(const std::function<void(const TVisit& add)>& fill) {
    if (!FFile.IsOpen()) CreateFile();
    TRun run = {.Position = FFile.GetSize()};
    std::int64_t end = run.Position;
    TKarteiBytes piece(FPieceSize);
    std::size_t filled = 0;
    const auto writePiece = [&] {
        if (FTable.Encrypted()) FTable.Encrypt(piece.data(), FPieceSize);
        // Merge reads from the same file between two writes, so the position must be set each
        // time.
        FFile.Seek(end);
        FFile.Write(piece.data(), static_cast<int>(FPieceSize));
        end = FFile.GetPos();
        filled = 0;
    };
    fill([&](const std::uint8_t* entry) {
        // An entry is never split between pieces. With entries of 100 bytes and pieces of 2048, 20
        // entries fill 2000 bytes and the next one starts a new piece. TRunReader::Next makes the
        // same test and must stay in step.
        if (filled + FEntrySize > FPieceSize) writePiece();
        std::copy_n(entry, FEntrySize, piece.data() + filled);
        filled += FEntrySize;
        run.Count++;
    });
    // The last piece is written in full too, whatever follows its entries; run.Count tells the
    // reader where to stop.
    writePiece();
    FRuns.push_back(run);
}

class TKarteiKeySorter::TRunReader {
public:
    TRunReader(TKarteiKeySorter& sorter, const TRun& run)
        : FSorter(sorter), FRest(run), FPiece(sorter.FPieceSize) {
        ReadPiece();
    }

    const std::uint8_t* Entry() const { return FPiece.data() + FPlace; }
    bool Next() {
        if (--FRest.Count == 0) return false;
        FPlace += FSorter.FEntrySize;
        if (FPlace + FSorter.FEntrySize > FPiece.size()) ReadPiece();
        return true;
    }

private:
    void ReadPiece() {
        FSorter.FFile.Seek(FRest.Position);
        FRest.Position += FSorter.FFile.Read(FPiece.data(), static_cast<int>(FPiece.size()));
        if (FSorter.FTable.Encrypted()) FSorter.FTable.Decrypt(FPiece.data(), FPiece.size());
        FPlace = 0;
    }

    TKarteiKeySorter& FSorter;
    TRun FRest; // the entries from the current one on; Position is the next piece
    TKarteiBytes FPiece;
    std::size_t FPlace = 0;
};

void TKarteiKeySorter::Merge(std::size_t count, const TVisit& visit) {
    // A deque, because the heap keeps pointers to the readers and emplace_back must not move them.
    std::deque<TRunReader> readers;
    std::vector<TRunReader*> heap; // the one with the lowest entry on top
    for (; readers.size() < count; FRuns.pop_front())
        heap.push_back(&readers.emplace_back(*this, FRuns.front()));
    // Standard heaps have the greatest element on top, so the comparison is reversed.
    const auto isBehind = [&](const TRunReader* a, const TRunReader* b) {
        return IsBefore(b->Entry(), a->Entry());
    };
    std::make_heap(heap.begin(), heap.end(), isBehind);
    while (!heap.empty()) {
        std::pop_heap(heap.begin(), heap.end(), isBehind);
        // Visited before the call of Next, which can overwrite the piece that holds the entry.
        visit(heap.back()->Entry());
        if (heap.back()->Next())
            std::push_heap(heap.begin(), heap.end(), isBehind);
        else
            heap.pop_back();
    }
}

} // namespace kartei
