/*
 * Writes and reads the binary table stream. The writer's constructor puts out the signature,
 * version and field list, and WriteRecord then adds one record at a time. The reader's constructor
 * consumes the same parts in the same order, and maps each field of the stream to a position in
 * the cursor. Values carry no type of their own, so ReadRecord relies on that list to know how
 * many bytes to take. A change to the order or size of anything written needs the same change in
 * the reader, with a version check for older streams.
 */
#include "engine/transfer/TableStream.h"

#include "engine/cursor/FieldExpressions.h"
#include "engine/session/EngineManager.h"
#include "engine/support/FieldValues.h"

#include <algorithm>
#include <set>

namespace kartei {

static const std::int64_t WordSizesVersion = 40200; // first engine version with 2-byte field sizes
static const std::int64_t HashesVersion = 41800;    // first engine version with hashes

// Writing

TKarteiStreamWriter::TKarteiStreamWriter(TKarteiCursor& cursor, TKarteiStreamMode mode)
    : FCursor(cursor), FMode(mode) {
    for (int i = 1; i <= cursor.FieldCount(); i++)
        if (!cursor.GetFieldDefinitionByPos(i).Hidden) FFields.push_back(i);
    Write(cursor.Engine().SignatureDigest());
    Write(TKarteiEngineManager::EngineVersion());
    Write(static_cast<std::uint16_t>(FFields.size()));
    for (const int fieldPos : FFields) {
        const TKarteiFieldDefinition& field = cursor.GetFieldDefinitionByPos(fieldPos);
        const std::string_view name = field.FieldName;
        Write(field.DataType);
        // Names the type so that two bytes are written whatever the type of DataSize is, as the
        // reader expects.
        Write(std::uint16_t{field.DataSize});
        Write(field.DataDecimals);
        Write(static_cast<std::uint8_t>(name.size()));
        Write(name.data(), name.size());
    }
}

void TKarteiStreamWriter::Write(const void* bytes, std::size_t count) {
    const auto* const begin = static_cast<const std::uint8_t*>(bytes);
    FBytes.insert(FBytes.end(), begin, begin + count);
}

// In smPlain a record with a 4-byte value and a NULL takes 1 + 4 + 1 = 6 bytes. In the other modes
// the header adds 25.
void TKarteiStreamWriter::WriteRecord(int recordNumber, const std::uint8_t* record) {
    if (FMode != smPlain) {
        const TKarteiRecordHeader header = TKarteiCursor::RecordHeader(record);
        Write<std::int32_t>(recordNumber);
        Write(header.ID);
        Write(header.Hash);
        Write(header.Status);
    }
    std::uint8_t value[ValueBufferSize];
    for (const int fieldPos : FFields) {
        const TKarteiFieldDefinition& field = FCursor.GetFieldDefinitionByPos(fieldPos);
        const bool hasValue = FCursor.GetField(fieldPos, record, value);
        Write<std::uint8_t>(hasValue);
        if (!hasValue) continue;
        if (field.DataType == dtBlob) {
            // GetField only tells if the BLOB has a value. Its content is fetched separately, with
            // its own length.
            const TKarteiBytes content = ReadBlobContent(FCursor, field, record);
            Write(static_cast<std::int32_t>(content.size()));
            Write(content.data(), content.size());
        } else {
            // Writes the full field size even for a short string, because no length is stored with
            // the value.
            Write(value, field.DataSize);
        }
    }
}

// Reading

TKarteiStreamReader::TKarteiStreamReader(TKarteiCursor& cursor,
                                         std::span<const std::uint8_t> stream,
                                         TKarteiStreamMode mode)
    : FCursor(cursor), FStream(stream), FMode(mode) {
    // Checks the signature before anything else in the stream is interpreted.
    if (!cursor.Engine().AcceptsSignature(ReadBytes<TMD5Digest>("signature")))
        RaiseInvalidData("signature");
    FVersion = ReadBytes<std::int64_t>("engine version number");
    ReadFields();
}

void TKarteiStreamReader::ReadFields() {
    const int count = ReadBytes<std::uint16_t>("field count");
    // Reject records without fields: they take no bytes, so the stream would never end.
    if (count > MaxFieldCount || (count == 0 && !AtEnd())) RaiseInvalidData("field count");
    const char* const what = "field definitions";
    std::set<int> offsets;
    for (int i = 0; i < count; i++) {
        TField& field = FFields.emplace_back();
        field.Type.DataType = ReadBytes<std::uint8_t>(what);
        // Streams before WordSizesVersion have one byte here. Reading two would shift everything
        // that follows.
        field.Type.DataSize = FVersion < WordSizesVersion ? ReadBytes<std::uint8_t>(what)
                                                          : ReadBytes<std::uint16_t>(what);
        field.Type.DataDecimals = ReadBytes<std::uint8_t>(what);
        // The inner call reads the length, and the outer one that many bytes of the name.
        const auto name = ReadBytes(ReadBytes<std::uint8_t>(what), what);
        field.Pos = FCursor.GetFieldPos(std::string(name.begin(), name.end()));
        // Fields with the same offset are the same field. With the offsets 10, 14 and 10, the
        // third insert fails and marks that field as repeated.
        field.IsRepeated =
            !offsets.insert(FCursor.GetFieldDefinitionByPos(field.Pos).Offset).second;
    }
}

bool TKarteiStreamReader::HasHashes() const {
    return FMode != smPlain && FVersion >= HashesVersion;
}

std::vector<int> TKarteiStreamReader::Fields() const {
    std::vector<int> positions;
    for (const TField& field : FFields) positions.push_back(field.Pos);
    return positions;
}

void TKarteiStreamReader::ReadRecord(std::uint8_t* record) {
    FRecordCount++;
    FCursor.InitRecord(record);
    TKarteiRecordHeader header;
    if (FMode != smPlain) {
        const char* const what = "record header";
        header.Number = ReadBytes<std::int32_t>(what);
        header.ID = ReadBytes<std::int32_t>(what);
        if (HasHashes()) header.Hash = ReadBytes<TMD5Digest>(what);
        header.Status = ReadBytes<std::uint8_t>(what);
    }
    for (const TField& field : FFields) {
        const auto flag = ReadBytes<std::uint8_t>("NULL byte");
        if (flag > 1) RaiseInvalidData("NULL byte");
        if (!field.IsRepeated) {
            flag ? ReadValue(field, record) : FCursor.PutField(field.Pos, record, nullptr);
        } else if (flag) {
            const bool isBlob = field.Type.DataType == dtBlob;
            // Skips the repeated value, since its bytes must still be consumed to reach the next
            // flag. A negative BLOB length becomes a huge count here, which ReadBytes rejects.
            ReadBytes(isBlob ? ReadBytes<std::int32_t>("BLOB field size") : field.Type.DataSize,
                      "data value");
        }
    }
    // Must follow the loop, because the hash is calculated from the finished record. A stream of
    // version 41700 gets its hash here, one of version 41800 brings its own.
    if (FMode != smPlain && !HasHashes()) header.Hash = FCursor.CalcRecordHash(record);
    TKarteiCursor::SetRecordHeader(record, header);
}

// Strings and bytes may have different sizes, but any other type must have exactly its one size.
// The test for > 0 also rejects types for which MaxDataSize gives 0.
static bool HasValidDataSize(const TKarteiValueType& type) {
    if (type.DataType == dtString || type.DataType == dtBytes || type.DataType == dtVarBytes)
        return type.DataSize >= 1 && type.DataSize <= ValueBufferSize;
    return type.DataSize > 0 && type.DataSize == MaxDataSize(type.DataType, subNone);
}

void TKarteiStreamReader::ReadValue(const TField& field, std::uint8_t* record) {
    const char* const what = "data value";
    const TKarteiFieldDefinition& target = FCursor.GetFieldDefinitionByPos(field.Pos);
    // A BLOB has a length in front and other values don't, so the two kinds can't be converted
    // into each other.
    if ((target.DataType == dtBlob) != (field.Type.DataType == dtBlob)) RaiseInvalidData(what);
    if (target.DataType == dtBlob) return ReadBlob(field.Pos, record);
    if (!HasValidDataSize(field.Type)) RaiseInvalidData(what);

    std::uint8_t value[ValueBufferSize + 1] = {}; // with a closing zero
    std::ranges::copy(ReadBytes(field.Type.DataSize, what), value);
    // Converts in place from the stream's type to the cursor's, so the two fields may differ in
    // type or size.
    if (!ConvertDataValue(field.Type, value,
                          {target.DataType, target.DataSize, target.DataDecimals},
                          FCursor.LocaleID()))
        RaiseInvalidData(what);
    FCursor.PutField(field.Pos, record, value);
}

void TKarteiStreamReader::ReadBlob(int fieldPos, std::uint8_t* record) {
    const auto size = ReadBytes<std::int32_t>("BLOB field size");
    if (size < 0) RaiseInvalidData("BLOB field size");
    // Reads the content before opening the BLOB, so that a truncated stream fails without leaving
    // a handle.
    const auto content = ReadBytes(size, "BLOB data value");
    // The handle stays open in the record, and the caller of ReadRecord releases it.
    if (!FCursor.ValidBlobHandle(fieldPos, record)) FCursor.OpenBlob(fieldPos, record, bmReadWrite);
    FCursor.PutBlob(fieldPos, record, 0, content.data(), size);
}

std::span<const std::uint8_t> TKarteiStreamReader::ReadBytes(std::size_t count, const char* what) {
    // Compares with the rest of the stream, because FPosition + count could overflow. FPosition
    // never exceeds the size, so the subtraction can't wrap. With 100 bytes and position 90, a
    // count of 12 fails and the position stays at 90.
    if (count > FStream.size() - FPosition) RaiseInvalidData(what);
    FPosition += count;
    // Returns a view into the stream, not a copy.
    return FStream.subspan(FPosition - count, count);
}

void TKarteiStreamReader::RaiseInvalidData(const char* what) const {
    RaiseError(KARTEI_LOADSTREAMERROR,
               {.TableName = FCursor.ProperTableName(),
                .Message = "Invalid " + std::string(what) + " in stream data",
                .Line = FRecordCount,
                .Column = static_cast<int>(FPosition) + 1});
}

} // namespace kartei
