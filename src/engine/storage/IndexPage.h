// An index page in memory.
//
// All entries have the same size, so cursors can search them without unpacking. An entry is a key
// and a pointer: the number of its record or child page. In inner pages, the number of keys below
// the entry follows. In leaves of a compressed index, two counts follow: how many bytes the file
// omits at the key's start and end. Entries are numbered from 1.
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
    int CompressedSize() const { return FHeader.CompressedSize; } // 0 if the page isn't packed

    int KeySize() const { return FKey.Size; }
    bool KeyUnique() const { return FKey.Unique; }
    int KeyCompressionType() const { return FKey.Compression; }
    bool NoKeyStatistics() const { return FKey.NoStatistics; }
    int EntrySize() const { return FEntrySize; }
    int MaximumKeys() const; // if the page isn't packed

    const std::uint8_t* GetKey(int entryNumber) const { return Entry(entryNumber); }
    // Returns the number of the entry's record, or in an inner page the number of its child page.
    int GetRecordNumber(int entryNumber) const;
    void SetRecordNumber(int entryNumber, int value);

    // Inserts a key behind entry `entryNumber` (0: before all others), and sets entryNumber to the
    // new entry. The caller must set the new entry's pointer and counts.
    void InsertKey(const void* newBuffer, int& entryNumber);
    void UpdateKey(const void* newBuffer, int entryNumber);
    void DeleteKey(int& entryNumber); // entryNumber stays within the page
    // Inserts complete entries of another page of the same index behind entryBefore.
    void InsertEntries(const TKarteiPage& source, int first, int count, int entryBefore);
    void DeleteEntries(int first, int count);

    // The number of leaf keys below an entry. Only root and inner pages of an index with key
    // statistics store it.
    int GetLowerKeyCount(int entryNumber) const;
    void SetLowerKeyCount(int entryNumber, int value);
    void IncLowerKeyCount(int entryNumber) { AddToLowerKeyCount(entryNumber, 1); }
    void DecLowerKeyCount(int entryNumber) { AddToLowerKeyCount(entryNumber, -1); }
    int GetPageKeyCount(int entryNumber) const; // leaf keys before the entry
    int TotalLowerKeyCount() const { return GetPageKeyCount(NumberOfKeys() + 1); }

    // Updates a leaf's compression counts and packed size. Call this after inserting an entry, or
    // before deleting one. If countsOnly is true, call CalcCompressedSize() afterwards.
    void AdjustCompression(int entryNumber, bool inserting, bool countsOnly = false);
    void CalcCompressedSize();
    bool PageDataOverflowed() const; // the page must be split

    void AllocateBuffer(); // reserves the whole page for full-text settings

    void Initialize(std::uint8_t definitionPos) override;
    void Copy(const TKarteiBuffer& bufferToCopy) override;
    void Read(std::uint8_t* readBuffer) override;
    void Write(std::uint8_t* writeBuffer) const override;

private:
    friend class TKarteiIndexFile;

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
    std::uint8_t* MakeGap(int entryBefore, int count);
    void CloseGap(int first, int count);
    void AddToLowerKeyCount(int entryNumber, int difference);

    bool IsPacked() const { return FKey.Compression != icNone && IsLeaf(); }
    void UpdateCompressionCounts(int n, int previous); // previous is 0 for the first entry
    int PackedEntrySize(int n) const;
    int StoredRecordIDSize(int duplicate) const;
    void UpdateEntrySize();
    void Unpack(const std::uint8_t* packed, const std::uint8_t* end);
    std::uint8_t* Pack(std::uint8_t* packed, const std::uint8_t* end) const;

    TKarteiPageHeader FHeader;
    TKeyParameters FKey;
    int FEntrySize = 0;
};

} // namespace kartei
