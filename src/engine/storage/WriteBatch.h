// Writes to the files of one or more tables, held back until the journal knows how to undo them.
//
// They must not overlap, and nobody may change the files between the first one and Apply.
#pragma once

#include "engine/storage/UndoRecord.h"

#include <vector>

namespace kartei {

class TKarteiWriteBatch {
public:
    // The next write is the header of its data file, with a new stamp. So whoever finds the old
    // stamp there knows that the table is untouched.
    void BeginTable() { FUndoRecord.Tables.emplace_back(); }
    // All writes of one file come one after the other. The file stays open as long as the batch
    // lives.
    void Add(TKarteiEngineFile& file, std::int64_t position, const void* buffer, int count);

    const TKarteiUndoRecord& UndoRecord() const { return FUndoRecord; }
    // The new stamps alone, which change nothing but what others think of their copies. Where the
    // writes are flushed, these are on the disk before: a PC that outlives a power cut of the
    // server's then finds no half of them under the old stamp.
    void ApplyStamps() const;
    void Apply() const; // in their order

    std::vector<TKarteiEngineFile*> DataFiles() const;
    std::vector<TKarteiEngineFile*> Files() const;

private:
    struct TFileWrites {
        TKarteiEngineFile* File;
        bool IsDataFile;
        std::vector<TKarteiPatch> Patches;
    };

    std::vector<TFileWrites> FWrites;
    TKarteiUndoRecord FUndoRecord;
    TKarteiBytes FThere; // what the file holds where the last write goes
};

} // namespace kartei
