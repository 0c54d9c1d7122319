// The values that client and server exchange about cursors and tables.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/session/TableDefinition.h"
#include "engine/storage/TableFormats.h"

namespace kartei {

class TKarteiTableManager;
enum class TKarteiExprNumbering;

// For each feature, the first version of the engine that supports it.
inline constexpr TKarteiVersion RestrictedTransactionVersion = Version(4, 6);
inline constexpr TKarteiVersion FilterTimeVersion = Version(4, 6);
inline constexpr TKarteiVersion ShortFilterVersion = Version(4, 11); // no unused byte in filters
inline constexpr TKarteiVersion TablePasswordVersion = Version(4, 16);
inline constexpr TKarteiVersion KeepTablesOpenVersion = Version(4, 17);
inline constexpr TKarteiVersion StreamModeVersion = Version(4, 17);
inline constexpr TKarteiVersion IndexDataLostVersion = Version(4, 25);
inline constexpr TKarteiVersion CopyDataVersion = Version(4, 35);

TKarteiExprNumbering ExprNumberingOf(TKarteiVersion peerVersion);

struct TKarteiPosition {
    TKarteiBytes Bookmark = {};
    bool IsBOF = false;
    bool IsEOF = false;

    static auto Items(auto& self) { return ItemsOf(self.Bookmark, self.IsBOF, self.IsEOF); }
};

struct TKarteiCursorState {
    int RecordNumber = 0;
    int PhysicalRecordNumber = 0;
    int RecordCount = 0;
    int PhysicalRecordsUsed = 0;
    int LastAutoIncID = 0;
    double LastUpdated = 0;
    int TotalRecordCount = 0;
    TKarteiPosition Position = {};

    static auto Items(auto& self) {
        return ItemsOf(self.RecordNumber, self.PhysicalRecordNumber, self.RecordCount,
                       self.PhysicalRecordsUsed, self.LastAutoIncID, self.LastUpdated,
                       self.TotalRecordCount, self.Position);
    }
};

// The cursor of an SQL statement's result.
struct TKarteiCursorIdentity {
    int Handle = 0;
    std::string TableName = {};
    bool Exclusive = false;
    bool Temporary = false;
    bool ResultSet = false;
    bool SourceTable = false;

    static auto Items(auto& self) {
        return ItemsOf(self.Handle, self.TableName, self.Exclusive, self.Temporary, self.ResultSet,
                       self.SourceTable);
    }
};

// Headers and definitions of an open table. The server omits them if the client already has the
// table open through another cursor. ComesNext() recognises them by the size of the next item.
struct TKarteiTableImage {
    bool ReadOnly = false;
    bool MarkedReadOnly = false;
    TKarteiDataHeader DataHeader = {};
    std::string Password = {};
    std::vector<TKarteiFieldDefinition> Fields = {};
    TKarteiIndexHeader IndexHeader = {};
    std::vector<TKarteiIndexDefinition> Indexes = {}; // the primary one first
    TKarteiIndexDefinition TextIndex = {};
    TKarteiBlobHeader BlobHeader = {};

    static TKarteiTableImage Of(const TKarteiTableManager& table);
    void PutInto(TKarteiTableManager& table) const; // for a table without files

    void Pack(TKarteiPacker& out) const;
    static bool ComesNext(const TKarteiUnpacker& in);
    static TKarteiTableImage Unpack(TKarteiUnpacker& in);
};

// Throws KARTEI_UNCOMPRESS if the field's size doesn't fit its type or the record.
void CheckReceivedField(const TKarteiFieldDefinition& field, int recordSize);

// The definition of a new or altered table is sent in two halves, with other values between them.
// Unpacking throws KARTEI_REMOTEINVREQUEST if there are too many fields or indexes.
void PackTableSettings(TKarteiPacker& out, const TKarteiTableDefinition& definition);
void UnpackTableSettings(TKarteiUnpacker& in, TKarteiTableDefinition& definition);
void PackTableStructure(TKarteiPacker& out, const TKarteiTableDefinition& definition);
void UnpackTableStructure(TKarteiUnpacker& in, TKarteiTableDefinition& definition);

// The format is a 16-bit count followed by the definitions.
void PackFields(TKarteiPacker& out, const std::vector<TKarteiFieldDefinition>& fields);
std::vector<TKarteiFieldDefinition> UnpackFields(TKarteiUnpacker& in);

// A BLOB among the values of a record block. Its content is the next item.
struct TKarteiBlobParam {
    TKarteiFlag HasValue;
    TKarteiInt32 Length;
    TKarteiInt32 Unused;
};
static_assert(sizeof(TKarteiBlobParam) == 9);

struct TKarteiKeyFields {
    std::uint16_t Numbers[MaxKeyFieldCount] = {};
};

} // namespace kartei
