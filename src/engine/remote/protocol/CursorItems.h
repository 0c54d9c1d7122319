// What client and server tell each other about cursors and tables.
#pragma once

#include "engine/remote/protocol/Items.h"
#include "engine/session/TableDefinition.h"
#include "engine/storage/TableFormats.h"

namespace kartei {

class TKarteiTableManager;
enum class TKarteiExprNumbering;

// From which on a peer knows these.
inline constexpr TKarteiVersion RestrictedTransactionVersion = Version(4, 6);
inline constexpr TKarteiVersion FilterTimeVersion = Version(4, 6);
inline constexpr TKarteiVersion ShortFilterVersion = Version(4, 11); // without an unused byte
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

// Of the result of a statement.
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

// Headers and definitions of an open table. A server leaves them out while the client has the table
// open through another cursor. No mark says so, but what comes in their place begins otherwise: so
// only the server counts, and a lost request can't put the two out of step.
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
    void PutInto(TKarteiTableManager& table) const; // one without files

    void Pack(TKarteiPacker& out) const;
    static bool ComesNext(const TKarteiUnpacker& in);
    static TKarteiTableImage Unpack(TKarteiUnpacker& in);
};

// Raises KARTEI_UNCOMPRESS unless the field has the size of its type and lies within such a record.
void CheckReceivedField(const TKarteiFieldDefinition& field, int recordSize);

// The two halves of a new or altered table; each request has values of its own between them.
// Unpacking raises KARTEI_REMOTEINVREQUEST for more fields or indexes than a table can have.
void PackTableSettings(TKarteiPacker& out, const TKarteiTableDefinition& definition);
void UnpackTableSettings(TKarteiUnpacker& in, TKarteiTableDefinition& definition);
void PackTableStructure(TKarteiPacker& out, const TKarteiTableDefinition& definition);
void UnpackTableStructure(TKarteiUnpacker& in, TKarteiTableDefinition& definition);

// A count of two bytes, and so many definitions.
void PackFields(TKarteiPacker& out, const std::vector<TKarteiFieldDefinition>& fields);
std::vector<TKarteiFieldDefinition> UnpackFields(TKarteiUnpacker& in);

// A BLOB among the values of a record block; its content is the next item.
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
