// The file formats of the table versions 1.00 to 3.00, and their conversion to the current format.
//
// The index file begins with one header for all definitions. BLOB blocks have the same header as
// today.
#pragma once

#include "engine/storage/TableFormats.h"
#include "engine/support/text/LocaleSettings.h"

#include <array>
#include <span>

namespace kartei {

class TKarteiEngineFile;

// The version numbers at which the format changed.
inline constexpr int Version108 = 3; // longer definitions
inline constexpr int Version200 = 4; // BLOB signatures, letter case of fields
inline constexpr int Version300 = 5; // block numbers, packed decimals, the engine's own value texts

inline constexpr int OldRecordHeaderSize = 9; // as today, but without the hash
inline constexpr int OldIndexPageSize = 4096;

struct TKarteiOldDataHeader {
    TKarteiInt32 UpdateStamp;
    TKarteiInt32 BlobBlockSize;
    std::uint8_t VersionNum = 0; // at this position in all versions
    TKarteiInt32 NextFreeRecord;
    TKarteiInt32 NextEndingRecord;
    TKarteiInt32 LastRecordID;
    TKarteiWord RecordLength;
    TKarteiWord FieldCount;
    TKarteiWord BlobFieldCount;
    TKarteiStored<double> LastUpdated;
    TKarteiShortText<50> Description;
    TKarteiFlag Encrypted;
    TKarteiShortText<15> Password;
    TKarteiInt32 LocaleID; // Windows' number
    TKarteiWord UserMajorVersion;
    TKarteiWord UserMinorVersion;
    std::uint8_t EmptySpace1 = 0;
    TKarteiInt32 LastBlobSignature;
    std::uint8_t EmptySpace2[11] = {};
};
static_assert(sizeof(TKarteiOldDataHeader) == 127);
static_assert(offsetof(TKarteiOldDataHeader, Encrypted) == 86);
static_assert(offsetof(TKarteiOldDataHeader, LastBlobSignature) == 112);

TKarteiOldDataHeader ReadOldDataHeader(TKarteiEngineFile& file);
// Throws KARTEI_OLDVERSION if the table is encrypted: the keys of old versions aren't known.
void CheckNotEncrypted(const TKarteiOldDataHeader& header, const std::string& tableName,
                       const std::string& databaseName);
// The result keeps the old version number and record length, and has no signature.
TKarteiDataHeader ConvertDataHeader(const TKarteiOldDataHeader& old);

constexpr int OldDefinitionSize(int versionNum) {
    return versionNum < Version108 ? 265 : 768;
}
// Converts a field definition. Its Offset is still the position in the old record. Throws
// EConvertError if the minimum, maximum or default of a number field isn't a number.
TKarteiFieldDefinition ConvertFieldDefinition(const std::uint8_t* old, int versionNum,
                                              const TKarteiLocaleSettings& locale);
int OldDataSize(const TKarteiFieldDefinition& field, int versionNum);

struct TKarteiOldIndexes {
    std::int32_t UpdateStamp = 0;
    int IndexCount = 0; // secondary ones
    std::array<TKarteiIndexDefinition, IndexDefinitionCount> Definitions;
    int TextSettingsPage = 0; // first page of the full-text settings; 0 if there is none
};
constexpr int OldIndexHeaderSize(int versionNum) {
    return versionNum < Version108 ? 2560 : 4096;
}
// If `old` consists of zeros, the result has only the automatic primary index.
TKarteiOldIndexes ConvertIndexHeader(std::span<const std::uint8_t> old, int versionNum);

} // namespace kartei
