#include "engine/expression/ParamRecord.h"

#include "engine/support/errors/EngineError.h"

#include <span>

namespace kartei {

namespace {

std::size_t TextLength(const std::uint8_t* data, std::size_t size, bool trims) {
    std::size_t length = strnlen(reinterpret_cast<const char*>(data), size > 0 ? size - 1 : 0);
    while (trims && length > 0 && data[length - 1] == ' ') --length;
    return length;
}

std::span<const std::uint8_t> BlobOf(const TKarteiParamBlobs& blobs,
                                     std::span<const std::uint8_t> bytes) {
    TKarteiBlobSlot slot = {};
    if (bytes.size() < sizeof slot) RaiseError(KARTEI_OUTOFRANGE);
    std::memcpy(&slot, bytes.data(), sizeof slot);
    if (slot.Length == 0) return {};
    if (slot.Length < 0 || slot.Position < 1 || slot.Position > std::ssize(blobs) ||
        slot.Length > std::ssize(blobs[slot.Position - 1]))
        RaiseError(KARTEI_OUTOFRANGE);
    return std::span(blobs[slot.Position - 1]).first(slot.Length);
}

} // namespace

void TKarteiParamRecord::Add(std::string_view name, const TKarteiExprToken& value) {
    const auto size = static_cast<std::size_t>(value.GetParamDataSize());
    const std::size_t offset = Data.size();
    if (offset > MaxRecordLength) RaiseError(KARTEI_RECTOOBIG);
    TKarteiFieldDefinition& field = Fields.emplace_back();
    field.FieldNum = static_cast<std::uint16_t>(Fields.size());
    field.FieldName = name;
    field.DataType = static_cast<std::uint8_t>(value.GetParamDataType());
    field.SubType = static_cast<std::uint8_t>(value.GetParamSubType());
    field.DataSize = static_cast<std::uint16_t>(size);
    field.DataDecimals = value.DataDecimals;
    field.Offset = static_cast<std::uint16_t>(offset);

    Data.resize(offset + 1 + size);
    std::uint8_t* data = Data.data() + offset + 1;
    value.GetParamData(data, Blobs);
    bool isEmpty = false;
    if (field.DataType == dtString) {
        const bool trims = field.SubType != subFixedChar;
        const std::size_t length = TextLength(data, size, trims);
        std::memset(data + length, 0, size - length);
        isEmpty = trims && length == 0;
    }
    data[-1] = !value.IsNull && !isEmpty;
}

void TKarteiParamRecord::Get(std::size_t index, TKarteiExprToken& value) const {
    const TKarteiFieldDefinition& field = Fields[index];
    if (field.Offset + 1u + field.DataSize > Data.size()) RaiseError(KARTEI_OUTOFRANGE);
    const bool isNull = Data[field.Offset] == 0;
    const bool isMemo = field.DataType == dtBlob && field.SubType == subMemo;
    auto bytes = std::span(Data).subspan(field.Offset + 1, field.DataSize);
    if (field.DataType == dtBlob) bytes = isNull ? bytes.first(0) : BlobOf(Blobs, bytes);
    if (isMemo && !bytes.empty() && bytes.back() == 0) bytes = bytes.first(bytes.size() - 1);

    value.SetType(field.DataType, field.SubType, std::ssize(bytes) + isMemo);
    value.DataDecimals = field.DataType == dtBcd ? field.DataDecimals : 0;
    value.IsNull = isNull;
    value.InvalidValue = false;
    value.Value.Clear();
    if (!isNull) std::copy(bytes.begin(), bytes.end(), value.Value.Data());
}

} // namespace kartei
