// What the files of some tables held before a write: enough to take it back, however far it got.
//
// It holds bytes as the files have them, so nothing of an enciphered table is readable in it, and
// taking back needs no password.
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

// Where the bytes differ from those that are there, from the first such place to the last. What
// reaches beyond those differs.
std::span<const std::uint8_t> ChangedPart(std::span<const std::uint8_t> bytes,
                                          std::span<const std::uint8_t> there);

struct TKarteiUndoRecord {
    struct TFile {
        std::string Name;              // without the folder
        std::int64_t Size = INT64_MAX; // known only where the write makes the file longer
        std::vector<TKarteiPatch> Patches;
    };
    struct TTable {
        // Of the data file. With their stamps and times they tell that a table is still the one
        // that was written, and not one that somebody has copied into its place.
        std::array<std::uint8_t, FileHeaderSize> OldHeader = {};
        std::array<std::uint8_t, FileHeaderSize> NewHeader = {};
        std::vector<TFile> Files; // in the order of writing: the data file first
    };
    std::vector<TTable> Tables;
    // In place of a write; without the folder. Restore leaves them to TKarteiRenames.
    std::vector<TKarteiRenames::TStep> Renames;

    void AppendTo(TKarteiBytes& bytes) const;
    // Empty when the bytes are no such record, or name a file outside of the folder.
    static TKarteiUndoRecord From(std::span<const std::uint8_t> bytes);

    // Null when there is no file of that name.
    using TOpenFile = std::function<std::unique_ptr<TKarteiEngineFile>(const std::string& name)>;
    // May be cut off and run again. The stamp of a table's data header comes last: until then
    // others see that something has happened to it. Nothing is taken back once somebody has written
    // one of the tables again: then the write had ended.
    void Restore(const TOpenFile& openFile) const;
};

} // namespace kartei
