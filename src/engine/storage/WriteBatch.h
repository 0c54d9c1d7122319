// Collects writes to the files of one or more tables, until the journal knows how to undo them.
//
// The writes must not overlap, and nothing else may change the files between the first Add() and
// Apply().
#pragma once

#include "engine/storage/UndoRecord.h"

#include <vector>

namespace kartei {

class TKarteiWriteBatch {
public:
    // Call this before the writes to each table. The first write must be the data file's header
    // with a new stamp. By the stamp, other users notice even an unfinished write.
    void BeginTable() { FUndoRecord.Tables.emplace_back(); }
    // Add all writes to a file before those to the next file. The file must stay open while the
    // batch exists.
    void Add(TKarteiEngineFile& file, std::int64_t position, const void* buffer, int count);

    const TKarteiUndoRecord& UndoRecord() const { return FUndoRecord; }
    // Writes only the new stamps, which make other users reread the tables. If the writes are to be
    // flushed, flush the stamps before Apply(). Otherwise a power cut could leave half of the
    // writes on the disk with the old stamps.
    void ApplyStamps() const;
    void Apply() const; // in the order of Add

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
    TKarteiBytes FExistingBytes; // the file's bytes at the position of the last write
};

} // namespace kartei
