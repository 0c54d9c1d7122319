// The bytes of tables of the versions 1.00 to 3.00, and what they are in the current format.
//
// The data file is its header, the field definitions and the records. The index file begins with
// one header that holds all definitions. BLOB blocks have the header that they still have.
#pragma once

#include "engine/storage/TableFormats.h"
#include "engine/support/text/LocaleSettings.h"

#include <array>
#include <span>

namespace kartei {

class TKarteiEngineFile;

// The version bytes with which the layout changed.
inline constexpr int Version108 = 3; // longer definitions
inline constexpr int Version200 = 4; // BLOB signatures, letter case of fields
inline constexpr int Version300 = 5; // block numbers, packed decimals, the engine's own value texts

inline constexpr int OldRecordHeaderSize = 9; // as today's, without the hash
inline constexpr int OldIndexPageSize = 4096;

struct TKarteiOldDataHeader {
    TKarteiInt32 UpdateStamp;
    TKarteiInt32 BlobBlockSize;
    std::uint8_t VersionNum = 0; // at this place in all versions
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
    TKarteiInt32 LocaleID; // language, then sorting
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
// The keys with which old tables were scrambled aren't known: raises KARTEI_OLDVERSION.
void CheckNotEncrypted(const TKarteiOldDataHeader& header, const std::string& tableName,
                       const std::string& databaseName);
// Version and record length stay the old ones, and there is no signature.
TKarteiDataHeader ConvertDataHeader(const TKarteiOldDataHeader& old);

constexpr int OldDefinitionSize(int versionNum) {
    return versionNum < Version108 ? 265 : 768;
}
// Offset is still the place in the old record. A limit or default of a number field that is no
// number raises EConvertError.
TKarteiFieldDefinition ConvertFieldDefinition(const std::uint8_t* old, int versionNum,
                                              const TKarteiLocaleSettings& locale);
int OldDataSize(const TKarteiFieldDefinition& field, int versionNum);

struct TKarteiOldIndexes {
    std::int32_t UpdateStamp = 0;
    int IndexCount = 0; // secondary ones
    std::array<TKarteiIndexDefinition, IndexDefinitionCount> Definitions;
    int TextSettingsPage = 0; // the first one; 0: none
};
constexpr int OldIndexHeaderSize(int versionNum) {
    return versionNum < Version108 ? 2560 : 4096;
}
// Zeros give a table without any index.
TKarteiOldIndexes ConvertIndexHeader(std::span<const std::uint8_t> old, int versionNum);

} // namespace kartei
