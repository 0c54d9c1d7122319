// One page of an index in memory.
//
// Every entry has the same size, so that a cursor finds the middle one without unpacking: the key,
// the pointer, and behind it the lower key count, or in leaves of a compressed index the two counts
// by which they are packed in the file. Entries count from 1.
#pragma once

#include "engine/storage/BufferCache.h"
#include "engine/storage/TableFormats.h"

namespace kartei {

class TKarteiIndexFile;

class TKarteiPage final : public TKarteiBuffer {
public:
    explicit TKarteiPage(TKarteiIndexFile& file);

    int PageType() const { return FHeader.PageType; }
    void SetPageType(TKarteiPageType value);
    bool IsLeaf() const { return FHeader.PageType == ptLeaf || FHeader.PageType == ptRootLeaf; }
    int NumberOfKeys() const { return FHeader.NumberOfKeys; }
    void SetNumberOfKeys(int value); // new entries are zero
    int LeftNumber() const { return FHeader.LeftNumber; }
    void SetLeftNumber(int value);
    int RightNumber() const { return FHeader.RightNumber; }
    void SetRightNumber(int value);
    int CompressedSize() const { return FHeader.CompressedSize; } // 0 in a page that isn't packed

    int KeySize() const { return FKey.Size; }
    bool KeyUnique() const { return FKey.Unique; }
    int KeyCompressionType() const { return FKey.Compression; }
    bool NoKeyStatistics() const { return FKey.NoStatistics; }
    int EntrySize() const { return FEntrySize; }
    int MaximumKeys() const; // of a page that isn't packed

    const std::uint8_t* GetKey(int keyCounter) const { return Entry(keyCounter); }
    // In a leaf the record number, else the page below.
    int GetRecordNumber(int keyCounter) const;
    void SetRecordNumber(int keyCounter, int value);

    // Puts the key behind the entry (0: in front of all) and counts keyCounter on to it. Pointer
    // and counts are the caller's to set.
    void InsertKey(const void* newBuffer, int& keyCounter);
    void UpdateKey(const void* newBuffer, int keyCounter);
    void DeleteKey(int& keyCounter); // keyCounter stays within the page
    // Several entries at once, with all that belongs to them, from another page of the index.
    void InsertEntries(const TKarteiPage& from, int first, int count, int after);
    void DeleteEntries(int first, int count);

    // Leaf keys below an entry. Kept in root and inner pages of an index with key statistics.
    int GetLowerKeyCount(int keyCounter) const;
    void SetLowerKeyCount(int keyCounter, int value);
    void IncLowerKeyCount(int keyCounter) { AddToLowerKeyCount(keyCounter, 1); }
    void DecLowerKeyCount(int keyCounter) { AddToLowerKeyCount(keyCounter, -1); }
    int GetPageKeyCount(int keyCounter) const; // leaf keys before the entry
    int TotalLowerKeyCount() const { return GetPageKeyCount(NumberOfKeys() + 1); }

    // Keeps the packed size of a leaf right. After an insertion with the pointer in place, before a
    // deletion. countsOnly leaves CompressedSize to CalcCompressedSize.
    void AdjustCompression(int keyCounter, bool inserting, bool countsOnly = false);
    void CalcCompressedSize();
    bool PageDataOverflowed() const; // the page must be split

    void AllocateBuffer(); // all of the page for the settings of the full-text index

    void Initialize(std::uint8_t definitionPos) override;
    void Copy(const TKarteiBuffer& bufferToCopy) override;
    void Read(std::uint8_t* readBuffer) override;
    void Write(std::uint8_t* writeBuffer) const override;

private:
    friend class TKarteiIndexFile;

    // What the definition of the page's index says of its keys.
    struct TKeyParameters {
        int Size = 0;
        bool Unique = false;
        std::uint8_t Compression = icNone;
        bool NoStatistics = false;

        bool operator==(const TKeyParameters&) const = default;
    };
    TKeyParameters KeyParameters(int definitionPos) const;

    std::uint8_t* Entry(int n) { return Buffer() + std::ptrdiff_t(n - 1) * EntrySize(); }
    const std::uint8_t* Entry(int n) const {
        return Buffer() + std::ptrdiff_t(n - 1) * EntrySize();
    }
    void Set(TKarteiInt32& field, int value);
    std::uint8_t* MakeGap(int after, int count);
    void CloseGap(int first, int count);
    void AddToLowerKeyCount(int keyCounter, int difference);

    bool IsPacked() const { return FKey.Compression != icNone && IsLeaf(); }
    void CountBytes(int n, int previous); // previous is 0 for the first entry
    int PackedSize(int n) const;
    int StoredSuffix(int duplicate) const;
    void CalcEntrySize();
    void Unpack(const std::uint8_t* packed, const std::uint8_t* end);
    std::uint8_t* Pack(std::uint8_t* packed, const std::uint8_t* end) const;

    TKarteiPageHeader FHeader;
    TKeyParameters FKey;
    int FEntrySize = 0;
};

} // namespace kartei
