#include "engine/remote/protocol/CursorItems.h"

#include "engine/expression/ExprPacking.h"
#include "engine/session/TableManager.h"
#include "engine/support/FieldValues.h"
#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

const int NoStopWords = -1;

template <class T>
void PackEach(TKarteiPacker& out, const std::vector<T>& values) {
    for (const T& value : values) out.Pack(value);
}

template <class T>
std::vector<T> UnpackSoMany(TKarteiUnpacker& in, int count) {
    in.CheckCount(count);
    std::vector<T> values;
    for (int i = 0; i < count; i++) in.Unpack(values.emplace_back());
    return values;
}

// Clears the number of each field's expression, since it has a meaning only in this process.
void PackEachField(TKarteiPacker& out, const std::vector<TKarteiFieldDefinition>& fields) {
    for (TKarteiFieldDefinition field : fields) {
        field.ExpressionTokens = 0;
        out.Pack(field);
    }
}

} // namespace

TKarteiExprNumbering ExprNumberingOf(TKarteiVersion peerVersion) {
    return peerVersion > Version(4, 5) ? TKarteiExprNumbering::Current
                                       : TKarteiExprNumbering::Legacy;
}

// Open tables

TKarteiTableImage TKarteiTableImage::Of(const TKarteiTableManager& table) {
    const TKarteiDataFile& data = table.DataFile();
    const TKarteiIndexFile& index = table.IndexFile();
    TKarteiTableImage image = {.ReadOnly = table.ReadOnly,
                               .MarkedReadOnly = table.MarkedReadOnly(),
                               .Password = table.Password(),
                               .TextIndex = index.GetIndexDefinition(TextIndexPos)};
    data.GetHeader(image.DataHeader);
    index.GetHeader(image.IndexHeader);
    table.BlobFile().GetHeader(image.BlobHeader);
    for (int i = 1; i <= data.FieldCount(); i++)
        image.Fields.push_back(*data.GetFieldDefinitionByPos(i));
    for (int i = 0; i <= index.IndexCount(); i++)
        image.Indexes.push_back(index.GetIndexDefinition(i));
    return image;
}

void TKarteiTableImage::PutInto(TKarteiTableManager& table) const {
    table.ReadOnly = ReadOnly || MarkedReadOnly;
    table.DataFile().SetFieldDefinitions(Fields);
    table.DataFile().SetHeader(DataHeader);
    for (int i = 0; i < std::ssize(Indexes); i++)
        table.IndexFile().SetIndexDefinition(i, Indexes[i]);
    table.IndexFile().SetIndexDefinition(TextIndexPos, TextIndex);
    table.IndexFile().SetHeader(IndexHeader);
    table.BlobFile().SetHeader(BlobHeader);
}

void TKarteiTableImage::Pack(TKarteiPacker& out) const {
    out.Pack(ReadOnly, MarkedReadOnly, DataHeader, Since(TablePasswordVersion, Password));
    PackEachField(out, Fields);
    out.Pack(IndexHeader);
    PackEach(out, Indexes);
    out.Pack(TextIndex, BlobHeader);
}

bool TKarteiTableImage::ComesNext(const TKarteiUnpacker& in) {
    return TKarteiUnpacker(in).NextItem().size() == sizeof ReadOnly;
}

TKarteiTableImage TKarteiTableImage::Unpack(TKarteiUnpacker& in) {
    TKarteiTableImage image;
    in.Unpack(image.ReadOnly, image.MarkedReadOnly, image.DataHeader,
              Since(TablePasswordVersion, image.Password));
    image.Fields = UnpackSoMany<TKarteiFieldDefinition>(in, image.DataHeader.FieldCount);
    in.Unpack(image.IndexHeader);
    if (image.Fields.empty() || image.Fields.size() > MaxFieldCount ||
        image.IndexHeader.IndexCount > MaxSecondaryIndexCount)
        RaiseError(KARTEI_UNCOMPRESS);
    for (const TKarteiFieldDefinition& field : image.Fields)
        CheckReceivedField(field, image.DataHeader.RecordLength);
    image.Indexes = UnpackSoMany<TKarteiIndexDefinition>(in, image.IndexHeader.IndexCount + 1);
    in.Unpack(image.TextIndex, image.BlobHeader);
    return image;
}

void CheckReceivedField(const TKarteiFieldDefinition& field, int recordSize) {
    TKarteiFieldDefinition proper = field;
    ComputeDataSize(proper);
    if (field.DataSize == 0 || field.DataSize != proper.DataSize ||
        field.DataSize > ValueBufferSize || recordSize < RecordHeaderSize ||
        field.Offset + 1 + field.DataSize > recordSize)
        RaiseError(KARTEI_UNCOMPRESS);
}

// New and altered tables

void PackTableSettings(TKarteiPacker& out, const TKarteiTableDefinition& table) {
    out.Pack(table.LocaleID, std::uint16_t(table.UserMajorVersion),
             std::uint16_t(table.UserMinorVersion), table.Encrypted, table.Password,
             table.Description, table.IndexPageSize, table.BlobBlockSize, table.LastAutoIncID);
    table.TextStopWords ? out.Pack(*table.TextStopWords) : out.Pack(NoStopWords);
    out.Pack(table.TextSpaceChars, table.TextIncludeChars);
}

void UnpackTableSettings(TKarteiUnpacker& in, TKarteiTableDefinition& table) {
    std::tie(table.LocaleID, table.UserMajorVersion, table.UserMinorVersion) =
        in.Get<int, std::uint16_t, std::uint16_t>();
    in.Unpack(table.Encrypted, table.Password, table.Description, table.IndexPageSize,
              table.BlobBlockSize, table.LastAutoIncID);
    if (const int count = in.Get<int>(); count != NoStopWords)
        table.TextStopWords = UnpackSoMany<std::string>(in, count);
    in.Unpack(table.TextSpaceChars, table.TextIncludeChars);
}

void PackTableStructure(TKarteiPacker& out, const TKarteiTableDefinition& table) {
    PackFields(out, table.Fields);
    out.Pack(std::uint8_t(table.SecondaryIndexes.size()), table.PrimaryIndex);
    PackEach(out, table.SecondaryIndexes);
    out.Pack(table.TextIndex);
}

void UnpackTableStructure(TKarteiUnpacker& in, TKarteiTableDefinition& table) {
    table.Fields = UnpackFields(in);
    const int count = in.Get<std::uint8_t>();
    if (count > MaxSecondaryIndexCount) RaiseError(KARTEI_REMOTEINVREQUEST);
    in.Unpack(table.PrimaryIndex);
    table.SecondaryIndexes = UnpackSoMany<TKarteiIndexDefinition>(in, count);
    in.Unpack(table.TextIndex);
}

void PackFields(TKarteiPacker& out, const std::vector<TKarteiFieldDefinition>& fields) {
    out.Pack(std::uint16_t(fields.size()));
    PackEachField(out, fields);
}

std::vector<TKarteiFieldDefinition> UnpackFields(TKarteiUnpacker& in) {
    const int count = in.Get<std::uint16_t>();
    if (count > MaxFieldCount) RaiseError(KARTEI_REMOTEINVREQUEST);
    return UnpackSoMany<TKarteiFieldDefinition>(in, count);
}

} // namespace kartei
