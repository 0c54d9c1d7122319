// Types that the whole engine shares: data types, definitions of fields and indexes, and limits.
//
// The table files contain the definitions byte for byte, so their layout must not change. Their
// numbers are unaligned: never bind references to them. If a template takes references, as
// EXPECT_EQ does, pass a copy: +field.Length.
#pragma once

#include <algorithm>
#include <bit>
#include <concepts>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>

namespace kartei {

static_assert(std::endian::native == std::endian::little, "the table files are little-endian");

// This enum is unscoped, since its codes are compared with bytes in files.
enum TKarteiDataType : std::uint8_t {
    dtUnknown = 0,
    dtString = 1,
    dtDate = 2, // Int32, 1 January of year 1 is day 1
    dtBlob = 3,
    dtBoolean = 4, // 16 bits
    dtSmallInt = 5,
    dtInteger = 6,
    dtFloat = 7,
    dtBcd = 8,
    dtBytes = 9,
    dtTime = 10,      // Int32, milliseconds since midnight
    dtTimestamp = 11, // double, day number x 86400000 + milliseconds since midnight
    dtWord = 12,
    dtVarBytes = 15,
    dtLargeInt = 18,
};

enum TKarteiSubType : std::uint8_t {
    subNone = 0,
    subMoney = 21,      // of dtFloat
    subMemo = 22,       // of dtBlob
    subGraphic = 26,    // of dtBlob
    subAutoInc = 29,    // of dtInteger
    subFixedChar = 31,  // of dtString
    subWideChar = 32,   // of dtString; two bytes for each character
    subGUID = 50,       // of dtString
    subRecordHash = 100 // of dtBytes, only the pseudo-field "RecordHash"
};

enum TKarteiCharCase : std::uint8_t { fcNoChange = 0, fcLowerCase = 1, fcUpperCase = 2 };

enum TKarteiKeyCompression : std::uint8_t {
    icNone = 0,
    icDuplicateByte = 1,
    icTrailingByte = 2,
    icFull = 3
};

// Sizes are bytes, texts are counted without their terminator.
inline constexpr int MaxNameLength = 60; // of tables, databases, fields and indexes
inline constexpr int MaxDescriptionLength = 100;
inline constexpr int MaxPasswordLength = 128;
inline constexpr int MaxFieldCount = 1024;
inline constexpr int MaxBlobFieldCount = 256;
inline constexpr int MaxStringLength = 512; // also of bytes and varbytes
inline constexpr int MaxWideStringLength = 256;
inline constexpr int MaxRecordLength = 65534;
inline constexpr int MaxSecondaryIndexCount = 30;
inline constexpr int MaxKeyFieldCount = 128;
inline constexpr int MinIndexPageSize = 1024;
inline constexpr int MaxIndexPageSize = 16384;
inline constexpr int MinBlobBlockSize = 64;
inline constexpr int MaxBlobBlockSize = 65536;

// The fields of a key take up to MaxKeySize bytes. Keys of a non-unique index also hold the record
// ID, which makes them unique. Every buffer that holds a key has KeyBufferSize bytes.
inline constexpr int MaxKeySize = 4106;
inline constexpr int KeyBufferSize = 4110;

// Enough for a value of every type but BLOBs.
inline constexpr int ValueBufferSize = 513;

// Positions among a table's index definitions. 1 to 30 are the secondary indexes.
inline constexpr int PrimaryIndexPos = 0;
inline constexpr int TextIndexPos = 31;
inline constexpr int IndexDefinitionCount = 32;
inline constexpr int NaturalOrderPos = 255; // no index: records in the order of the file

// Two fields that every table has without defining them.
inline constexpr std::uint16_t RecordIDFieldNum = 65535;
inline constexpr std::uint16_t RecordHashFieldNum = 65534;
inline constexpr const char* RecordIDFieldName = "RecordID";
inline constexpr const char* RecordHashFieldName = "RecordHash";

// A text with its length in front, as files hold it. Longer texts are cut; bytes after the text
// are zero.
template <std::size_t Size>
struct TKarteiShortText {
    std::uint8_t Length = 0;
    char Text[Size] = {};

    TKarteiShortText() = default;
    template <std::convertible_to<std::string_view> TText>
    requires(!std::same_as<TText, TKarteiShortText>) TKarteiShortText(const TText& value) {
        Length = static_cast<std::uint8_t>(std::string_view(value).copy(Text, Size));
    }

    // Returns at most Size characters, since a damaged file may claim more.
    std::string_view View() const { return {Text, std::min<std::size_t>(Length, Size)}; }
    std::string Str() const { return std::string(View()); }
    operator std::string_view() const { return View(); }
    bool Empty() const { return Length == 0; }

    bool operator==(std::string_view text) const { return View() == text; }
    template <std::size_t OtherSize>
    bool operator==(const TKarteiShortText<OtherSize>& other) const {
        return View() == other.View();
    }
};

// A Boolean as files hold it: in a damaged file the byte can have any value.
struct TKarteiFlag {
    std::uint8_t Value = 0;

    TKarteiFlag() = default;
    constexpr TKarteiFlag(bool value) : Value(value) {}
    constexpr operator bool() const { return Value != 0; }
};

#pragma pack(push, 1)

struct TKarteiFieldDefinition {
    // The position in the table, from 1. While the table is being altered, the old position.
    std::uint16_t FieldNum = 0;
    TKarteiShortText<MaxNameLength> FieldName;
    TKarteiShortText<MaxDescriptionLength> Description;
    std::uint8_t DataType = dtUnknown;
    std::uint8_t SubType = subNone;
    std::uint16_t Length = 0;   // declared length of string, bytes and varbytes
    std::uint8_t Decimals = 0;  // of BCD
    std::uint16_t DataSize = 0; // stored width, see ComputeDataSize
    std::uint8_t DataDecimals = 0;
    std::uint16_t Offset = 0; // of the null flag in the record; the value follows it
    TKarteiFlag Required;
    std::uint8_t CharCase = fcNoChange;
    TKarteiShortText<100> Minimum;
    TKarteiShortText<100> Maximum;
    TKarteiShortText<100> Default;
    std::uint8_t Compression = 0;      // of BLOB contents, 0 none, else zlib's level 1 to 9
    TKarteiFlag ExpressionField;       // in memory only: computed, takes no room in the record
    std::int32_t ExpressionTokens = 0; // in memory only: number of the parsed expression, 0 none
    TKarteiFlag Hidden;
    TKarteiShortText<100> FieldOrigin; // in memory only, as the next three
    std::uint16_t OriginFieldNum = 0;
    std::uint16_t FieldPos = 0;
    TKarteiShortText<100> FieldDatabaseOrigin;
    std::uint8_t EmptySpace[76] = {};
};

struct TKarteiIndexDefinition {
    TKarteiShortText<MaxNameLength> IndexName; // the primary index has none
    std::uint16_t KeySize = 0;
    TKarteiFlag KeyForeign; // reserved, as the next two
    std::uint8_t KeyForeignRule = 0;
    TKarteiShortText<60> KeyForeignTable;
    TKarteiFlag KeyDescending; // as declared; keys are ordered by KeyDescendingFields alone
    TKarteiFlag KeyCaseInsensitive;
    TKarteiFlag KeyUnique;
    std::uint8_t KeyCompressionType = icNone;
    std::uint8_t KeyFieldCount = 0;
    TKarteiFlag KeyDescendingFields[MaxKeyFieldCount];
    std::uint16_t KeyFields[MaxKeyFieldCount] = {}; // field numbers, then zeros
    TKarteiFlag NoKeyStatistics;                    // inner pages don't count the keys below them
    TKarteiFlag IndexChanged;                       // in memory only
    TKarteiFlag RemoveIndex;                        // set by repair: the index must be dropped
    std::uint8_t EmptySpace[250] = {};
};

#pragma pack(pop)

static_assert(std::is_trivially_copyable_v<TKarteiFieldDefinition>);
static_assert(sizeof(TKarteiFieldDefinition) == 768);
static_assert(offsetof(TKarteiFieldDefinition, FieldName) == 2);
static_assert(offsetof(TKarteiFieldDefinition, Description) == 63);
static_assert(offsetof(TKarteiFieldDefinition, DataType) == 164);
static_assert(offsetof(TKarteiFieldDefinition, Length) == 166);
static_assert(offsetof(TKarteiFieldDefinition, DataSize) == 169);
static_assert(offsetof(TKarteiFieldDefinition, Offset) == 172);
static_assert(offsetof(TKarteiFieldDefinition, Minimum) == 176);
static_assert(offsetof(TKarteiFieldDefinition, Maximum) == 277);
static_assert(offsetof(TKarteiFieldDefinition, Default) == 378);
static_assert(offsetof(TKarteiFieldDefinition, Compression) == 479);
static_assert(offsetof(TKarteiFieldDefinition, ExpressionTokens) == 481);
static_assert(offsetof(TKarteiFieldDefinition, Hidden) == 485);
static_assert(offsetof(TKarteiFieldDefinition, FieldOrigin) == 486);
static_assert(offsetof(TKarteiFieldDefinition, OriginFieldNum) == 587);
static_assert(offsetof(TKarteiFieldDefinition, FieldDatabaseOrigin) == 591);
static_assert(offsetof(TKarteiFieldDefinition, EmptySpace) == 692);

static_assert(std::is_trivially_copyable_v<TKarteiIndexDefinition>);
static_assert(sizeof(TKarteiIndexDefinition) == 768);
static_assert(offsetof(TKarteiIndexDefinition, KeySize) == 61);
static_assert(offsetof(TKarteiIndexDefinition, KeyForeignTable) == 65);
static_assert(offsetof(TKarteiIndexDefinition, KeyDescending) == 126);
static_assert(offsetof(TKarteiIndexDefinition, KeyCompressionType) == 129);
static_assert(offsetof(TKarteiIndexDefinition, KeyDescendingFields) == 131);
static_assert(offsetof(TKarteiIndexDefinition, KeyFields) == 259);
static_assert(offsetof(TKarteiIndexDefinition, NoKeyStatistics) == 515);
static_assert(offsetof(TKarteiIndexDefinition, EmptySpace) == 518);

} // namespace kartei
