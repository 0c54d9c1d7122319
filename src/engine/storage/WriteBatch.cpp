/*
 * Splits each write into the new bytes, kept in FWrites, and the bytes they replace, kept in
 * FUndoRecord. Add() reads the files but doesn't change them, and it copies what it needs from the
 * buffer. The order of calls is BeginTable(), the Add() calls of that table, and after all tables
 * ApplyStamps() and Apply(), with the undo record stored before these two.
 */
#include "engine/storage/WriteBatch.h"

#include <algorithm>
#include <cassert>

namespace kartei {

// Adds only the bytes that differ from the file: often just a counter of an index page.
void TKarteiWriteBatch::Add(TKarteiEngineFile& file, std::int64_t position, const void* buffer,
                            int count) {
    const std::span bytes(static_cast<const std::uint8_t*>(buffer), count);
    if (FExistingBytes.size() < bytes.size()) FExistingBytes.resize(bytes.size());
    file.Seek(position);
    // Shorter than `bytes` if the file ends within the range.
    const std::span existing(FExistingBytes.data(), file.Read(FExistingBytes.data(), count, true));

    TKarteiUndoRecord::TTable& table = FUndoRecord.Tables.back();
    const bool isDataFile = table.Files.empty();
    if (isDataFile) {
        assert(position == 0 && count == FileHeaderSize);
        std::ranges::copy(existing, table.OldHeader.begin());
        std::ranges::copy(bytes, table.NewHeader.begin());
    }
    // Compares with the last file only, so returning to an earlier file would add a second entry
    // for it.
    if (FWrites.empty() || FWrites.back().File != &file) {
        FWrites.push_back({&file, isDataFile, {}});
        table.Files.push_back({.Name = ExtractFileName(file.FileName)});
    }
    TKarteiUndoRecord::TFile& old = table.Files.back();
    // The first write beyond the end sets the size. It's still the old one, since nothing has been
    // written yet.
    if (existing.size() < bytes.size() && old.Size == INT64_MAX) old.Size = file.GetSize();

    const auto part = ChangedPart(bytes, existing);
    if (part.empty()) return;
    const std::size_t begin = part.data() - bytes.data();
    // If 8 new bytes at position 96 meet a file of 100 bytes and all differ, the patch to write
    // has 8 bytes, the one to undo has 4, and truncating to 100 removes the rest. `begin` never
    // exceeds the size of `existing`, so the subtraction can't wrap around.
    const auto overwritten =
        existing.subspan(begin, std::min(part.size(), existing.size() - begin));
    position += static_cast<std::int64_t>(begin);
    FWrites.back().Patches.push_back({position, {part.begin(), part.end()}});
    if (!overwritten.empty())
        old.Patches.push_back({position, {overwritten.begin(), overwritten.end()}});
}

void TKarteiWriteBatch::ApplyStamps() const {
    // The data files match the tables by index because the first Add() after each BeginTable()
    // marks its file. A table without any Add() would shift the pairs.
    const std::vector<TKarteiEngineFile*> files = DataFiles();
    for (std::size_t i = 0; i < files.size(); i++) {
        files[i]->Seek(0);
        files[i]->Write(FUndoRecord.Tables[i].NewHeader.data(),
                        sizeof(TKarteiDataHeader::UpdateStamp));
    }
}

void TKarteiWriteBatch::Apply() const {
    for (const TFileWrites& writes : FWrites) {
        for (const TKarteiPatch& patch : writes.Patches) {
            writes.File->Seek(patch.Position);
            writes.File->Write(patch.Bytes.data(), static_cast<int>(patch.Bytes.size()));
        }
    }
}

std::vector<TKarteiEngineFile*> TKarteiWriteBatch::DataFiles() const {
    std::vector<TKarteiEngineFile*> files;
    for (const TFileWrites& writes : FWrites)
        if (writes.IsDataFile) files.push_back(writes.File);
    return files;
}

std::vector<TKarteiEngineFile*> TKarteiWriteBatch::Files() const {
    std::vector<TKarteiEngineFile*> files;
    for (const TFileWrites& writes : FWrites) files.push_back(writes.File);
    return files;
}

} // namespace kartei
