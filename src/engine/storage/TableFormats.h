// The formats of a table's files:
//
//     data file     header, field definitions, records
//     index file    header, index definitions, pages
//     BLOB file     header, blocks
//
// The records, pages or blocks of a file all have the same size, and are numbered from 1 (0: none).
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

// LastUpdated is stored as a TKarteiDateTime minus this number.
inline constexpr double LastUpdatedShift = 693594.0;

// A value in a file's format. It may be unaligned, and in a damaged file it can be any number.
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
    // An overflow wraps around.
    void Add(int difference) {
        *this = static_cast<T>(static_cast<std::uint32_t>(T(*this)) + difference);
    }
};
using TKarteiInt32 = TKarteiStored<std::int32_t>;
using TKarteiWord = TKarteiStored<std::uint16_t>;
using TKarteiStoredDigest = TKarteiStored<TMD5Digest>;

struct TKarteiDataHeader {
    TKarteiInt32 UpdateStamp; // grows with every write, so that other PCs notice changes
    TKarteiInt32 EmptySpace1;
    std::uint8_t VersionNum = 0;
    TKarteiStoredDigest FileSignature;
    TKarteiInt32 NextFreeRecord;   // the first deleted record
    TKarteiInt32 NextEndingRecord; // 1 + number of records, also deleted ones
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
    TKarteiStoredDigest Digest; // check value of the password
    TKarteiInt32 LocaleID;
    TKarteiWord UserMajorVersion;
    TKarteiWord UserMinorVersion;
    TKarteiFlag IsDirty; // only used in memory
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
    // Only used for the full-text index: the first page of its settings.
    TKarteiInt32 DataRootPages[IndexDefinitionCount];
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

// The beginning of every record. The fields follow, each behind its null flag.
struct TKarteiRecordHeader {
    std::uint8_t Status = rsActive;
    TKarteiInt32 Number; // its own; in a deleted record, the next deleted one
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
    TKarteiInt32 RightNumber; // right neighbour; in a free page, the next free page
    TKarteiWord CompressedSize;
};

struct TKarteiBlockHeader {
    TKarteiInt32 PrevNumber;
    TKarteiInt32 NextNumber; // next block of the BLOB; in a free block, the next free block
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

// Check sizes from headers, which may be damaged.
constexpr bool IsUsableIndexPageSize(int size) {
    return size >= MinIndexPageSize && size <= MaxIndexPageSize && size % 8 == 0;
}
constexpr bool IsUsableBlobBlockSize(int size) {
    return size >= MinBlobBlockSize && size <= MaxBlobBlockSize && size % 8 == 0;
}

// Read and write unaligned values in records and pages.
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
