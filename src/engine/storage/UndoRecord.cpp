/*
 * Finds the bytes that a write changes, turns a record of the replaced bytes into a byte string
 * and back, and puts those bytes back into the files. AppendTo() and From() walk the same fields
 * in the same order through TWriter and TReader, so a change to one needs the same change to the
 * other. Restore() first judges all tables by the headers of their data files and changes files
 * only after that. It goes backwards through files and patches, so that the stamp at the start of
 * a data file returns last.
 */
#include "engine/storage/UndoRecord.h"

#include <algorithm>
#include <cstring>
#include <ranges>

namespace kartei {

using TByteSpan = std::span<const std::uint8_t>;

// Skips equal blocks of 64 bytes from the front, then single bytes, and does the same from the
// back. With bytes 1 2 3 4 and existing 1 9 3 4, begin is 1 and end is 2. If nothing differs, the
// result is empty but still points into `bytes`.
TByteSpan ChangedPart(TByteSpan bytes, TByteSpan existing) {
    // memcmp is many times as fast as a loop over bytes.
    const auto isSame = [&](std::size_t position, std::size_t count) {
        return std::memcmp(bytes.data() + position, existing.data() + position, count) == 0;
    };
    const std::size_t step = 64;
    const std::size_t common = std::min(bytes.size(), existing.size());
    std::size_t begin = 0;
    while (begin + step <= common && isSame(begin, step)) begin += step;
    while (begin < common && bytes[begin] == existing[begin]) begin++;
    // Equal bytes at the back are skipped only if `existing` reaches as far as `bytes`. Otherwise
    // the last bytes lie beyond its end and count as different.
    std::size_t end = bytes.size();
    if (end == common) {
        while (end >= begin + step && isSame(end - step, step)) end -= step;
        while (end > begin && bytes[end - 1] == existing[end - 1]) end--;
    }
    return bytes.subspan(begin, end - begin);
}

// Conversion to and from bytes. Each list and text is stored behind its length.

namespace {

class TWriter {
public:
    explicit TWriter(TKarteiBytes& bytes) : FBytes(bytes) {}

    template <class T>
    void Value(const T& value) {
        // Copies the value as it lies in memory, so the byte order is that of the machine.
        Append(&value, sizeof value);
    }
    void Count(std::size_t count) { Value(static_cast<std::uint32_t>(count)); }
    template <class TBytes>
    void Bytes(const TBytes& bytes) {
        Count(bytes.size());
        Append(bytes.data(), bytes.size());
    }

private:
    void Append(const void* bytes, std::size_t count) {
        const auto* const first = static_cast<const std::uint8_t*>(bytes);
        FBytes.insert(FBytes.end(), first, first + count);
    }

    TKarteiBytes& FBytes;
};

// Thrown by TReader and From() at the first thing that can't belong to a record. It carries no
// details, since From() answers each case with an empty record.
struct TNoRecord {};

class TReader {
public:
    explicit TReader(TByteSpan bytes) : FRest(bytes) {}

    template <class T>
    T Value() {
        // Take() checks the length first, so LoadValue() gets a pointer to enough bytes.
        return LoadValue<T>(Take(sizeof(T)).data());
    }
    std::uint32_t Count() { return Value<std::uint32_t>(); }
    template <class TBytes>
    TBytes Bytes() {
        // Count() moves FRest behind the length before Take() cuts off the content.
        const TByteSpan bytes = Take(Count());
        return TBytes(bytes.begin(), bytes.end());
    }
    std::int64_t Position() {
        const auto position = Value<std::int64_t>();
        if (position < 0) throw TNoRecord();
        return position;
    }

    std::string FileName() {
        std::string name = Bytes<std::string>();
        if (IsPathName(name)) throw TNoRecord();
        return name;
    }
    bool AtEnd() const { return FRest.empty(); }

private:
    // All reading goes through here, so a damaged length can't lead beyond the end of the bytes.
    TByteSpan Take(std::size_t count) {
        if (count > FRest.size()) throw TNoRecord();
        const TByteSpan taken = FRest.first(count);
        FRest = FRest.subspan(count);
        return taken;
    }

    TByteSpan FRest;
};

TKarteiUndoRecord::TFile ReadFile(TReader& reader) {
    TKarteiUndoRecord::TFile file;
    file.Name = reader.FileName();
    file.Size = reader.Position();
    // The braces evaluate from left to right, so the position is read before the bytes. No memory
    // is reserved by the count: if it's damaged, reading fails as soon as the bytes run out.
    for (std::uint32_t count = reader.Count(); count > 0; count--)
        file.Patches.push_back({reader.Position(), reader.Bytes<TKarteiBytes>()});
    return file;
}

} // namespace

void TKarteiUndoRecord::AppendTo(TKarteiBytes& bytes) const {
    TWriter writer(bytes);
    writer.Count(Tables.size());
    for (const TTable& table : Tables) {
        writer.Value(table.OldHeader);
        writer.Value(table.NewHeader);
        writer.Count(table.Files.size());
        for (const TFile& file : table.Files) {
            writer.Bytes(file.Name);
            writer.Value(file.Size);
            writer.Count(file.Patches.size());
            for (const TKarteiPatch& patch : file.Patches) {
                writer.Value(patch.Position);
                writer.Bytes(patch.Bytes);
            }
        }
    }
    // The number of renamings isn't stored, since they fill the rest of the record.
    for (const auto& [from, to] : Renames) {
        writer.Bytes(from);
        writer.Bytes(to);
    }
}

// The try block spans the whole function, so a record that was read halfway is dropped. What
// follows the tables is read as pairs of names up to the end, and therefore `bytes` must end with
// the record.
TKarteiUndoRecord TKarteiUndoRecord::From(TByteSpan bytes) try {
    TReader reader(bytes);
    TKarteiUndoRecord record;
    for (std::uint32_t tables = reader.Count(); tables > 0; tables--) {
        TTable& table = record.Tables.emplace_back();
        table.OldHeader = reader.Value<decltype(table.OldHeader)>();
        table.NewHeader = reader.Value<decltype(table.NewHeader)>();
        for (std::uint32_t files = reader.Count(); files > 0; files--)
            table.Files.push_back(ReadFile(reader));
        // Restore() takes the first file of each table without checking that there is one.
        if (table.Files.empty()) throw TNoRecord();
    }
    while (!reader.AtEnd()) record.Renames.push_back({reader.FileName(), reader.FileName()});
    return record;
} catch (const TNoRecord&) {
    return {};
}

// Undoing a write

using THeader = std::array<std::uint8_t, FileHeaderSize>;
static const std::ptrdiff_t StampSize = sizeof(TKarteiDataHeader::UpdateStamp);

// An interrupted write can leave a mix of the old and the new header.
static bool IsOldNewOrMixedHeader(const TKarteiUndoRecord::TTable& table, const THeader& header) {
    // Each byte may come from either header. With old 1 2 and new 3 4, a file with 3 2 passes, but
    // one with 3 5 doesn't.
    for (int i = 0; i < FileHeaderSize; i++)
        if (header[i] != table.OldHeader[i] && header[i] != table.NewHeader[i]) return false;
    return true;
}

// Returns whether the header, apart from its stamp, is as the recorded write left it. If only the
// stamp differs, a later write has begun but changed nothing else yet.
static bool IsNewHeaderExceptStamp(const TKarteiUndoRecord::TTable& table, const THeader& header) {
    return std::equal(header.begin() + StampSize, header.end(),
                      table.NewHeader.begin() + StampSize);
}

// Writes even unchanged bytes: after a failed flush, only bytes that are written again reach the
// disk.
static void PutBack(TKarteiEngineFile& file, std::int64_t position, TByteSpan bytes) {
    file.Seek(position);
    file.Write(bytes.data(), static_cast<int>(bytes.size()));
}

static void RestoreFile(const TKarteiUndoRecord::TFile& old, TKarteiEngineFile& file) {
    // The size before truncating. It also limits the patches below.
    const std::int64_t size = file.GetSize();
    if (size > old.Size) {
        file.Seek(old.Size);
        file.Truncate();
    }
    // Going backwards, the patch at the start of a data file comes last, as its header was the
    // first write.
    for (const auto& [position, bytes] : old.Patches | std::views::reverse) {
        if (position >= size) continue; // never makes the file longer
        const auto part = TByteSpan(bytes).first(std::min(std::ssize(bytes), size - position));
        // The stamp comes last: until then, other users see that the table is changing.
        const auto ofStamp = std::clamp<std::int64_t>(StampSize - position, 0, std::ssize(part));
        PutBack(file, position + ofStamp, part.subspan(ofStamp));
        PutBack(file, position, part.first(ofStamp));
    }
    // Restore() opens the next file after this, so a table's other files are flushed before its
    // data file gets the old stamp back.
    file.Flush();
}

void TKarteiUndoRecord::Restore(const TOpenFile& openFile) const {
    // Collected before any file is changed, because a later write to the last table must still
    // prevent undoing the first.
    std::vector<const TTable*> written;
    for (const TTable& table : Tables) {
        const auto dataFile = openFile(table.Files.front().Name);
        THeader header;
        if (!dataFile || dataFile->Read(header.data(), FileHeaderSize, true) != FileHeaderSize)
            continue;
        // A file that has the old header again is restored too. This repeats the same bytes and
        // lets an interrupted Restore() start over.
        if (IsOldNewOrMixedHeader(table, header)) {
            written.push_back(&table);
        } else if (IsNewHeaderExceptStamp(table, header)) {
            // Also drops the tables collected so far, which are still untouched.
            return;
        }
    }
    for (const TTable* table : written) {
        for (const TFile& old : table->Files | std::views::reverse)
            if (const auto file = openFile(old.Name)) RestoreFile(old, *file);
    }
}

} // namespace kartei
