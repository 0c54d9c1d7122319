// The bytes that a write to some tables has replaced, to undo the write even if it was interrupted.
//
// They are stored as they are in the files, so undoing needs no password for encrypted tables.
#pragma once

#include "engine/files/EngineFile.h"
#include "engine/storage/Renames.h"
#include "engine/storage/TableFormats.h"

#include <array>
#include <cstdint>
#include <functional>
#include <memory>
#include <span>
#include <string>
#include <vector>

namespace kartei {

struct TKarteiPatch {
    std::int64_t Position = 0;
    TKarteiBytes Bytes;
};

// Returns the part of `bytes` from the first to the last byte that differs from `existing`. Bytes
// beyond the end of `existing` count as different.
std::span<const std::uint8_t> ChangedPart(std::span<const std::uint8_t> bytes,
                                          std::span<const std::uint8_t> existing);

struct TKarteiUndoRecord {
    struct TFile {
        std::string Name;              // without the folder
        std::int64_t Size = INT64_MAX; // old size, set only if the write makes the file longer
        std::vector<TKarteiPatch> Patches;
    };
    struct TTable {
        // The data file's header before and after the write. If the file's header is neither of
        // them, somebody has replaced the file, and Restore() skips the table.
        std::array<std::uint8_t, FileHeaderSize> OldHeader = {};
        std::array<std::uint8_t, FileHeaderSize> NewHeader = {};
        std::vector<TFile> Files; // in the order of writing: the data file first
    };
    std::vector<TTable> Tables;
    // An undo record is either for a write or for renamings, which TKarteiRenames undoes. The names
    // have no folder.
    std::vector<TKarteiRenames::TStep> Renames;

    void AppendTo(TKarteiBytes& bytes) const;
    // Returns an empty object if the bytes are no undo record, or if a file name in them has a
    // path.
    static TKarteiUndoRecord From(std::span<const std::uint8_t> bytes);

    // Must return nullptr if the file doesn't exist.
    using TOpenFile = std::function<std::unique_ptr<TKarteiEngineFile>(const std::string& name)>;
    // Undoes the write. Does nothing if a later write to one of the tables has begun, since this
    // write is complete then. If Restore() is interrupted, call it again.
    void Restore(const TOpenFile& openFile) const;
};

} // namespace kartei
