#include "engine/storage/IndexPage.h"

#include "engine/storage/IndexFile.h"
#include "engine/support/text/TextRoutines.h"

#include <algorithm>

namespace kartei {

// Keys of a non-unique index end with the record ID, which is never packed.
static const int SuffixSize = 4;

static const TKarteiIndexFile& FileOf(const TKarteiPage& page) {
    return static_cast<const TKarteiIndexFile&>(page.BufferedFile());
}

TKarteiPage::TKarteiPage(TKarteiIndexFile& file) : TKarteiBuffer(file, 0) {}

void TKarteiPage::Initialize(std::uint8_t definitionPos) {
    FHeader = {};
    SetSize(0);
    SetIsDirty(UseCount() > 0); // see TKarteiBuffer::Initialize
    FKey = KeyParameters(definitionPos);
    UpdateEntrySize();
}

void TKarteiPage::Copy(const TKarteiBuffer& bufferToCopy) {
    const auto& page = static_cast<const TKarteiPage&>(bufferToCopy);
    SetSize(page.Size());
    TKarteiBuffer::Copy(page);
    FHeader = page.FHeader;
    FKey = page.FKey;
    FEntrySize = page.FEntrySize;
}

TKarteiPage::TKeyParameters TKarteiPage::KeyParameters(int definitionPos) const {
    if (definitionPos >= IndexDefinitionCount) return {};
    const TKarteiIndexDefinition& index = FileOf(*this).GetIndexDefinition(definitionPos);
    const auto compression = static_cast<std::uint8_t>(index.KeyCompressionType & icFull);
    return {index.KeySize, index.KeyUnique, compression, index.NoKeyStatistics};
}

// The header

void TKarteiPage::Set(TKarteiInt32& field, int value) {
    if (field == value) return;
    field = value;
    SetIsDirty(true);
}

void TKarteiPage::SetPageType(TKarteiPageType value) {
    if (FHeader.PageType == value) return;
    FHeader.PageType = value;
    UpdateEntrySize(); // only an empty page changes between leaf and inner page
    SetIsDirty(true);
}

void TKarteiPage::UpdateEntrySize() {
    const bool withCounts = !IsLeaf() && !FKey.NoStatistics;
    FEntrySize = KeySize() + 4 + (withCounts ? 4 : IsPacked() ? 2 : 0);
}

void TKarteiPage::SetLeftNumber(int value) {
    Set(FHeader.LeftNumber, value);
}

void TKarteiPage::SetRightNumber(int value) {
    Set(FHeader.RightNumber, value);
}

void TKarteiPage::SetNumberOfKeys(int value) {
    SetSize(value * EntrySize());
    FHeader.NumberOfKeys = static_cast<std::uint16_t>(value);
    SetIsDirty(true);
}

void TKarteiPage::AllocateBuffer() {
    SetSize(FileOf(*this).BufferSize());
}

int TKarteiPage::MaximumKeys() const {
    const bool withCounts = !IsLeaf() && !FKey.NoStatistics;
    return FileOf(*this).BufferSize() / (KeySize() + (withCounts ? 8 : 4));
}

// Entries

int TKarteiPage::GetRecordNumber(int entryNumber) const {
    return NumberOfKeys() == 0 ? 0 : LoadValue<std::int32_t>(Entry(entryNumber) + KeySize());
}

void TKarteiPage::SetRecordNumber(int entryNumber, int value) {
    if (NumberOfKeys() == 0) return;
    StoreValue<std::int32_t>(Entry(entryNumber) + KeySize(), value);
    SetIsDirty(true);
}

std::uint8_t* TKarteiPage::MakeGap(int entryBefore, int count) {
    const int followingCount = NumberOfKeys() - entryBefore;
    SetNumberOfKeys(NumberOfKeys() + count);
    std::uint8_t* gap = Entry(entryBefore + 1);
    std::memmove(Entry(entryBefore + 1 + count), gap, std::size_t(followingCount) * EntrySize());
    return gap;
}

void TKarteiPage::InsertKey(const void* newBuffer, int& entryNumber) {
    std::uint8_t* entry = MakeGap(entryNumber, 1);
    std::memcpy(entry, newBuffer, KeySize());
    std::memset(entry + KeySize(), 0, EntrySize() - KeySize());
    entryNumber++;
}

void TKarteiPage::UpdateKey(const void* newBuffer, int entryNumber) {
    std::memcpy(Entry(entryNumber), newBuffer, KeySize());
    SetIsDirty(true);
}

void TKarteiPage::DeleteKey(int& entryNumber) {
    CloseGap(entryNumber, 1);
    entryNumber = std::min(entryNumber, NumberOfKeys());
}

void TKarteiPage::CloseGap(int first, int count) {
    const int followingCount = NumberOfKeys() - (first - 1) - count;
    std::memmove(Entry(first), Entry(first + count), std::size_t(followingCount) * EntrySize());
    SetNumberOfKeys(NumberOfKeys() - count);
}

void TKarteiPage::InsertEntries(const TKarteiPage& source, int first, int count, int entryBefore) {
    std::memcpy(MakeGap(entryBefore, count), source.Entry(first), std::size_t(count) * EntrySize());
    UpdateCompressionCounts(entryBefore + 1, entryBefore);
    UpdateCompressionCounts(entryBefore + count + 1, entryBefore + count);
    CalcCompressedSize();
}

void TKarteiPage::DeleteEntries(int first, int count) {
    CloseGap(first, count);
    UpdateCompressionCounts(first, first - 1);
    CalcCompressedSize();
}

// Lower key counts

int TKarteiPage::GetLowerKeyCount(int entryNumber) const {
    if (IsLeaf()) return 1;
    return NumberOfKeys() == 0 || FKey.NoStatistics
               ? 0
               : LoadValue<std::int32_t>(Entry(entryNumber) + KeySize() + 4);
}

void TKarteiPage::SetLowerKeyCount(int entryNumber, int value) {
    if (IsLeaf() || FKey.NoStatistics || NumberOfKeys() == 0) return;
    StoreValue<std::int32_t>(Entry(entryNumber) + KeySize() + 4, value);
    SetIsDirty(true);
}

void TKarteiPage::AddToLowerKeyCount(int entryNumber, int difference) {
    TKarteiInt32 count;
    count = GetLowerKeyCount(entryNumber);
    count.Add(difference);
    SetLowerKeyCount(entryNumber, count);
}

int TKarteiPage::GetPageKeyCount(int entryNumber) const {
    if (IsLeaf()) return entryNumber - 1;
    if (FKey.NoStatistics) return 0;
    std::int64_t count = 0;
    const std::uint8_t* lowerKeyCount = Entry(1) + KeySize() + 4;
    for (int n = 1; n < entryNumber; n++, lowerKeyCount += EntrySize())
        count += LoadValue<std::int32_t>(lowerKeyCount);
    return static_cast<int>(count);
}

// Key compression

// Counts the entry's first bytes that equal those of the previous entry, and its last bytes that
// are zero. The file omits both.
void TKarteiPage::UpdateCompressionCounts(int n, int previous) {
    if (!IsPacked() || n > NumberOfKeys()) return;
    std::uint8_t* entry = Entry(n);
    int duplicate = 0;
    int trailing = 0;
    if ((FKey.Compression & icDuplicateByte) && previous > 0)
        duplicate = CommonPrefixLength(entry, Entry(previous), KeySize());
    if (FKey.Compression & icTrailingByte) {
        const int suffix = FKey.Unique ? 0 : SuffixSize;
        if (FKey.Unique || KeySize() - duplicate > SuffixSize)
            trailing =
                TrailingZeroCount(entry + KeySize() - suffix - 1, KeySize() - duplicate - suffix);
    }
    entry[KeySize() + 4] = static_cast<std::uint8_t>(duplicate);
    entry[KeySize() + 5] = static_cast<std::uint8_t>(trailing);
}

int TKarteiPage::PackedEntrySize(int n) const {
    const std::uint8_t* counts = Entry(n) + KeySize() + 4;
    return KeySize() - counts[0] - counts[1] + (FKey.Compression == icFull ? 6 : 5);
}

void TKarteiPage::AdjustCompression(int entryNumber, bool inserting, bool countsOnly) {
    if (!IsPacked()) return;
    int size = FHeader.CompressedSize;
    if (inserting) {
        UpdateCompressionCounts(entryNumber, entryNumber - 1);
        size += PackedEntrySize(entryNumber);
    } else {
        size -= PackedEntrySize(entryNumber);
    }
    if (entryNumber < NumberOfKeys()) {
        size -= PackedEntrySize(entryNumber + 1);
        UpdateCompressionCounts(entryNumber + 1, inserting ? entryNumber : entryNumber - 1);
        size += PackedEntrySize(entryNumber + 1);
    }
    if (!countsOnly) FHeader.CompressedSize = static_cast<std::uint16_t>(size);
}

void TKarteiPage::CalcCompressedSize() {
    int size = 0;
    if (IsPacked())
        for (int n = 1; n <= NumberOfKeys(); n++) size += PackedEntrySize(n);
    FHeader.CompressedSize = static_cast<std::uint16_t>(size);
}

bool TKarteiPage::PageDataOverflowed() const {
    return IsPacked() ? CompressedSize() > FileOf(*this).BufferSize()
                      : NumberOfKeys() > MaximumKeys();
}

// Conversion to and from the file's format

// Copying short keys 16 bytes at a time is several times as fast as memcpy. The next copy
// overwrites the surplus bytes.
static const int Step = 16;

static void CopyAtLeast(std::uint8_t* to, const std::uint8_t* from, int byteCount) {
    for (int i = 0; i < byteCount; i += Step) {
        std::uint8_t bytes[Step]; // both areas may overlap behind byteCount
        std::memcpy(bytes, from + i, Step);
        std::memcpy(to + i, bytes, Step);
    }
}

static void ZeroAtLeast(std::uint8_t* to, int byteCount) {
    for (int i = 0; i < byteCount; i += Step) std::memset(to + i, 0, Step);
}

void TKarteiPage::Read(std::uint8_t* readBuffer) {
    const TKarteiIndexFile& file = FileOf(*this);
    if (file.Enciphered()) file.Table().Decrypt(readBuffer, file.IOBlockSize());
    std::memcpy(&FHeader, readBuffer, PageHeaderSize);
    UpdateEntrySize();
    const std::uint8_t* packed = readBuffer + PageHeaderSize;
    const std::uint8_t* end = readBuffer + file.IOBlockSize();
    if (FHeader.PageType == ptTextSettings) {
        FHeader.NumberOfKeys = 0;
        SetSize(file.BufferSize());
        std::memcpy(Buffer(), packed, Size());
        return;
    }
    // The shortest packed entry has 5 bytes.
    if (FHeader.PageType > ptTextSettings || NumberOfKeys() > file.BufferSize() / 5 ||
        KeySize() > KeyBufferSize)
        file.RaiseCorruptError();
    if (IsPacked()) {
        // Reserve room, since Unpack() may write up to `Step` bytes behind the last entry.
        SetSize(NumberOfKeys() * EntrySize() + Step);
        SetSize(NumberOfKeys() * EntrySize());
        Unpack(packed, end);
    } else {
        if (NumberOfKeys() * EntrySize() > end - packed) file.RaiseCorruptError();
        SetSize(NumberOfKeys() * EntrySize());
        std::copy_n(packed, Size(), Buffer());
    }
}

void TKarteiPage::Unpack(const std::uint8_t* packed, const std::uint8_t* end) {
    const std::uint8_t* const begin = packed;
    const int countBytes = FKey.Compression == icFull ? 2 : 1;
    std::uint8_t* entry = Buffer();
    for (int n = 1; n <= NumberOfKeys(); n++, entry += EntrySize()) {
        if (end - packed < countBytes) FileOf(*this).RaiseCorruptError();
        int duplicate = 0;
        int trailing = 0;
        if (FKey.Compression & icDuplicateByte) duplicate = *packed++;
        if (FKey.Compression & icTrailingByte) trailing = *packed++;
        if (n == 1) duplicate = 0;
        const int stored = KeySize() - duplicate - trailing;
        const int suffix = StoredRecordIDSize(duplicate);
        if (stored < suffix || end - packed < stored + 4) FileOf(*this).RaiseCorruptError();

        const int head = stored - suffix;
        CopyAtLeast(entry, entry - EntrySize(), duplicate);
        if (end - packed >= stored + Step)
            CopyAtLeast(entry + duplicate, packed, head);
        else
            std::memcpy(entry + duplicate, packed, head);
        ZeroAtLeast(entry + duplicate + head, trailing);
        std::memcpy(entry + KeySize() - suffix, packed + head, suffix + 4); // 4: the pointer
        entry[KeySize() + 4] = static_cast<std::uint8_t>(duplicate);
        entry[KeySize() + 5] = static_cast<std::uint8_t>(trailing);
        packed += stored + 4;
    }
    // Replace the header's size: if it is damaged, the page could get too many keys.
    FHeader.CompressedSize = static_cast<std::uint16_t>(packed - begin);
}

// If a key ends with a record ID, packing omits the zeros before the ID, not at the key's end.
// Returns the ID's size in this case, otherwise 0.
int TKarteiPage::StoredRecordIDSize(int duplicate) const {
    return !FKey.Unique && KeySize() - duplicate > SuffixSize ? SuffixSize : 0;
}

void TKarteiPage::Write(std::uint8_t* writeBuffer) const {
    const TKarteiIndexFile& file = FileOf(*this);
    std::memcpy(writeBuffer, &FHeader, PageHeaderSize);
    std::uint8_t* packed = writeBuffer + PageHeaderSize;
    std::uint8_t* const end = writeBuffer + file.IOBlockSize();
    if (IsPacked()) {
        packed = Pack(packed, end);
    } else {
        if (Size() > end - packed) file.RaiseCorruptError();
        packed = std::copy_n(Buffer(), Size(), packed);
    }
    std::memset(packed, 0, end - packed);
    if (file.Enciphered()) file.Table().Encrypt(writeBuffer, file.IOBlockSize());
}

std::uint8_t* TKarteiPage::Pack(std::uint8_t* packed, const std::uint8_t* end) const {
    const std::uint8_t* entry = Buffer();
    for (int n = 1; n <= NumberOfKeys(); n++, entry += EntrySize()) {
        if (end - packed < PackedEntrySize(n)) FileOf(*this).RaiseCorruptError();
        const int duplicate = entry[KeySize() + 4];
        const int trailing = entry[KeySize() + 5];
        if (FKey.Compression & icDuplicateByte) *packed++ = entry[KeySize() + 4];
        if (FKey.Compression & icTrailingByte) *packed++ = entry[KeySize() + 5];
        const int suffix = StoredRecordIDSize(duplicate);
        const int head = KeySize() - duplicate - trailing - suffix;
        std::memcpy(packed, entry + duplicate, head);
        std::memcpy(packed + head, entry + KeySize() - suffix, suffix + 4); // 4: the pointer
        packed += head + suffix + 4;
    }
    return packed;
}

} // namespace kartei
