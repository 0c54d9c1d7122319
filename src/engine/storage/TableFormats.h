// The bytes of a table's three files: their headers and those of records, pages and BLOB blocks.
//
// A file is its header, then (data and index file) the definitions, then units of one size that
// count from 1: unit n lies at header size + (n - 1) * unit size, and 0 means none.
#pragma once

#include "base/Digest.h"
#include "engine/support/Types.h"

#include <cstddef>
#include <cstdint>
#include <cstring>

namespace kartei {

inline constexpr std::uint8_t CurrentVersion = 6;

inline constexpr int FileHeaderSize = 512;
inline constexpr int DefinitionSize = 768;
inline constexpr int IndexHeaderSize = FileHeaderSize + IndexDefinitionCount * DefinitionSize;
inline constexpr int PageHeaderSize = 13;
inline constexpr int BlockHeaderSize = 18;
inline constexpr int RecordHeaderSize = 25;

// Every table has an index definition of this name at TextIndexPos.
inline constexpr const char* TextIndexName = "Sys Text";
inline constexpr int TextIndexKeySize = 68;

// LastUpdated is stored this much below the usual day count.
inline constexpr double LastUpdatedShift = 693594.0;

// A value as files hold it: at any address, and in a damaged file of any size.
template <class T>
struct TKarteiStored {
    std::uint8_t Bytes[sizeof(T)] = {};

    TKarteiStored& operator=(const T& value) {
        std::memcpy(Bytes, &value, sizeof(T));
        return *this;
    }
    operator T() const {
        T value;
        std::memcpy(&value, Bytes, sizeof(T));
        return value;
    }
    // Goes round where numbers end.
    void Add(int difference) {
        *this = static_cast<T>(static_cast<std::uint32_t>(T(*this)) + difference);
    }
};
using TKarteiInt32 = TKarteiStored<std::int32_t>;
using TKarteiWord = TKarteiStored<std::uint16_t>;
using TKarteiStoredDigest = TKarteiStored<TMD5Digest>;

struct TKarteiDataHeader {
    TKarteiInt32 UpdateStamp; // goes up with every write: how other PCs notice changes
    TKarteiInt32 EmptySpace1;
    std::uint8_t VersionNum = 0;
    TKarteiStoredDigest FileSignature;
    TKarteiInt32 NextFreeRecord;   // the first deleted record
    TKarteiInt32 NextEndingRecord; // records in the file, deleted ones too, + 1
    TKarteiInt32 LastRecordID;
    TKarteiInt32 LastAutoIncID;
    TKarteiInt32 RecordCount; // without deleted ones
    TKarteiWord RecordLength;
    TKarteiWord FieldCount;
    TKarteiWord BlobFieldCount;
    TKarteiInt32 BlobBlockSize;
    TKarteiInt32 LastBlobSignature;
    TKarteiInt32 IndexPageSize;
    TKarteiStored<double> LastUpdated; // local time
    TKarteiShortText<MaxDescriptionLength> Description;
    TKarteiFlag Encrypted;
    TKarteiStoredDigest Digest; // tells whether a password is the table's
    TKarteiInt32 LocaleID;
    TKarteiWord UserMajorVersion;
    TKarteiWord UserMinorVersion;
    TKarteiFlag IsDirty; // means something in memory only
    std::uint8_t EmptySpace2[314] = {};
};

struct TKarteiIndexHeader {
    TKarteiInt32 UpdateStamp;
    TKarteiInt32 EmptySpace1;
    std::uint8_t VersionNum = 0;
    TKarteiStoredDigest FileSignature;
    TKarteiInt32 NextFreePage;
    TKarteiInt32 NextEndingPage;
    std::uint8_t IndexCount = 0; // secondary indexes
    TKarteiInt32 RootPages[IndexDefinitionCount];
    TKarteiInt32 DataRootPages[IndexDefinitionCount]; // settings of the full-text index
    TKarteiFlag IsDirty;
    std::uint8_t EmptySpace2[221] = {};
};

struct TKarteiBlobHeader {
    TKarteiInt32 UpdateStamp;
    TKarteiInt32 EmptySpace1;
    std::uint8_t VersionNum = 0;
    TKarteiStoredDigest FileSignature;
    TKarteiInt32 NextFreeBlock;
    TKarteiInt32 NextEndingBlock;
    TKarteiFlag IsDirty;
    std::uint8_t EmptySpace[478] = {};
};

enum TKarteiRecordStatus : std::uint8_t {
    rsActive = 0,
    rsDeleted = 1,
    rsFailed = 2, // in memory only, as the next
    rsCachedUpdate = 3
};

// What every record starts with. The fields follow, each behind its null flag.
struct TKarteiRecordHeader {
    std::uint8_t Status = rsActive;
    TKarteiInt32 Number; // its own, or the next deleted one's while the record is deleted
    TKarteiInt32 ID;
    TKarteiStoredDigest Hash;
};

enum TKarteiPageType : std::uint8_t {
    ptRoot = 0,
    ptInner = 1,
    ptLeaf = 2,
    ptRootLeaf = 3, // the only page of its index
    ptTextSettings = 4
};

struct TKarteiPageHeader {
    std::uint8_t PageType = ptRoot;
    TKarteiWord NumberOfKeys;
    TKarteiInt32 LeftNumber;
    TKarteiInt32 RightNumber; // the next free page while the page is free itself
    TKarteiWord CompressedSize;
};

struct TKarteiBlockHeader {
    TKarteiInt32 PrevNumber;
    TKarteiInt32 NextNumber; // the next free block while the block is free itself
    TKarteiWord Length;
    TKarteiInt32 Signature;   // in the first block of a BLOB only, as the next
    TKarteiInt32 TotalLength; // bytes stored for the whole BLOB
};

static_assert(sizeof(TKarteiDataHeader) == FileHeaderSize);
static_assert(offsetof(TKarteiDataHeader, FileSignature) == 9);
static_assert(offsetof(TKarteiDataHeader, RecordLength) == 45);
static_assert(offsetof(TKarteiDataHeader, LastUpdated) == 63);
static_assert(offsetof(TKarteiDataHeader, Encrypted) == 172);
static_assert(offsetof(TKarteiDataHeader, LocaleID) == 189);
static_assert(offsetof(TKarteiDataHeader, IsDirty) == 197);
static_assert(sizeof(TKarteiIndexHeader) == FileHeaderSize);
static_assert(offsetof(TKarteiIndexHeader, RootPages) == 34);
static_assert(offsetof(TKarteiIndexHeader, DataRootPages) == 162);
static_assert(offsetof(TKarteiIndexHeader, IsDirty) == 290);
static_assert(sizeof(TKarteiBlobHeader) == FileHeaderSize);
static_assert(offsetof(TKarteiBlobHeader, IsDirty) == 33);
static_assert(sizeof(TKarteiRecordHeader) == RecordHeaderSize);
static_assert(sizeof(TKarteiPageHeader) == PageHeaderSize);
static_assert(sizeof(TKarteiBlockHeader) == BlockHeaderSize);
static_assert(offsetof(TKarteiBlockHeader, Signature) == 10);
static_assert(sizeof(TKarteiFieldDefinition) == DefinitionSize);
static_assert(sizeof(TKarteiIndexDefinition) == DefinitionSize);

// Outside of these a damaged header would make pages and blocks of no use, or of any size.
// Tables are made with multiples of 8.
constexpr bool IsUsableIndexPageSize(int size) {
    return size >= MinIndexPageSize && size <= MaxIndexPageSize && size % 8 == 0;
}
constexpr bool IsUsableBlobBlockSize(int size) {
    return size >= MinBlobBlockSize && size <= MaxBlobBlockSize && size % 8 == 0;
}

// Numbers inside of records and pages.
template <class T>
T LoadValue(const std::uint8_t* from) {
    T value;
    std::memcpy(&value, from, sizeof(T));
    return value;
}
template <class T>
void StoreValue(std::uint8_t* to, const T& value) {
    std::memcpy(to, &value, sizeof(T));
}

} // namespace kartei
