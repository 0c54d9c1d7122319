#include "engine/storage/WriteBatch.h"

#include <algorithm>
#include <cassert>

namespace kartei {

// Both sides keep only what changes. Of most index pages that is one counter.
void TKarteiWriteBatch::Add(TKarteiEngineFile& file, std::int64_t position, const void* buffer,
                            int count) {
    const std::span bytes(static_cast<const std::uint8_t*>(buffer), count);
    if (FThere.size() < bytes.size()) FThere.resize(bytes.size());
    file.Seek(position);
    const std::span there(FThere.data(), file.Read(FThere.data(), count, true));

    TKarteiUndoRecord::TTable& table = FUndoRecord.Tables.back();
    if (table.Files.empty()) {
        assert(position == 0 && count == FileHeaderSize);
        std::ranges::copy(there, table.OldHeader.begin());
        std::ranges::copy(bytes, table.NewHeader.begin());
    }
    if (FWrites.empty() || FWrites.back().File != &file) {
        FWrites.push_back({&file, {}});
        table.Files.push_back({.Name = ExtractFileName(file.FileName)});
    }
    TKarteiUndoRecord::TFile& old = table.Files.back();
    if (there.size() < bytes.size() && old.Size == INT64_MAX) old.Size = file.GetSize();

    const auto part = ChangedPart(bytes, there);
    if (part.empty()) return;
    const std::size_t begin = part.data() - bytes.data();
    const auto overwritten = there.subspan(begin, std::min(part.size(), there.size() - begin));
    position += static_cast<std::int64_t>(begin);
    FWrites.back().Patches.push_back({position, {part.begin(), part.end()}});
    if (!overwritten.empty())
        old.Patches.push_back({position, {overwritten.begin(), overwritten.end()}});
}

void TKarteiWriteBatch::Apply(bool flush) const {
    for (const auto& [file, patches] : FWrites) {
        for (const TKarteiPatch& patch : patches) {
            file->Seek(patch.Position);
            file->Write(patch.Bytes.data(), static_cast<int>(patch.Bytes.size()));
        }
        if (flush) file->Flush();
    }
}

} // namespace kartei
