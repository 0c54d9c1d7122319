#include "engine/remote/protocol/Parameters.h"

#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

#pragma pack(push, 1)
struct TBlobSlot {
    TKarteiFlag NotNull;
    std::int32_t Length = 0;
    std::int32_t Position = 0; // index in Blobs, from 1; ignored by the receiver
};
#pragma pack(pop)

std::span<const std::uint8_t> SlotOf(const TKarteiParamRecord& params, std::size_t offset,
                                     std::size_t size) {
    if (offset + size > params.Data.size()) RaiseError(KARTEI_OUTOFRANGE);
    return std::span(params.Data).subspan(offset, size);
}

void PackBlob(TKarteiPacker& out, const TKarteiParamRecord& params, std::size_t offset) {
    TBlobSlot slot;
    std::memcpy(&slot, SlotOf(params, offset, sizeof slot).data(), sizeof slot);
    std::span<const std::uint8_t> bytes;
    if (slot.Position > 0) bytes = params.Blobs.at(slot.Position - 1);
    bytes = bytes.first(std::min<std::size_t>(bytes.size(), slot.Length));
    out.Pack(TBlobSlot{slot.NotNull, static_cast<std::int32_t>(bytes.size())}, bytes);
}

void UnpackBlob(TKarteiUnpacker& in, TKarteiParamRecord& params, std::size_t offset) {
    auto [slot, bytes] = in.Get<TBlobSlot, TKarteiBytes>();
    if (slot.Length != std::ssize(bytes)) RaiseError(KARTEI_UNCOMPRESS);
    slot.Position = 0;
    if (slot.NotNull || !bytes.empty()) {
        params.Blobs.push_back(std::move(bytes));
        slot.Position = static_cast<std::int32_t>(params.Blobs.size());
    }
    std::memcpy(&params.Data[offset], &slot, sizeof slot);
}

// Returns false for numbers and dates that don't fit into the small buffers of the conversions.
bool FitsConversionBuffers(const TKarteiFieldDefinition& definition) {
    const int type = definition.DataType;
    return type == dtString || type == dtBlob || type == dtBytes || type == dtVarBytes ||
           definition.DataSize <= MaxStringLength;
}

} // namespace

void PackParameters(TKarteiPacker& out, const TKarteiParamRecord& params) {
    out.Pack(static_cast<std::uint16_t>(params.Fields.size()));
    for (const TKarteiFieldDefinition& definition : params.Fields) out.Pack(definition);
    for (const TKarteiFieldDefinition& definition : params.Fields) {
        if (definition.DataType == dtBlob)
            PackBlob(out, params, definition.Offset);
        else
            out.Pack(SlotOf(params, definition.Offset, definition.DataSize + 1));
    }
}

TKarteiParamRecord UnpackParameters(TKarteiUnpacker& in) {
    const auto count = in.Get<std::uint16_t>();
    if (count > MaxFieldCount) RaiseError(KARTEI_REMOTEINVREQUEST);
    in.CheckCount(count, sizeof(TKarteiFieldDefinition));

    TKarteiParamRecord params;
    std::size_t size = 0;
    for (int i = 0; i < count; ++i) {
        auto& definition = params.Fields.emplace_back(in.Get<TKarteiFieldDefinition>());
        if (size > UINT16_MAX || !FitsConversionBuffers(definition))
            RaiseError(KARTEI_REMOTEINVREQUEST);
        if (definition.DataType == dtBlob) definition.DataSize = sizeof(TBlobSlot) - 1;
        definition.Offset = static_cast<std::uint16_t>(size);
        definition.ExpressionField = false;
        definition.ExpressionTokens = 0;
        size += definition.DataSize + 1;
    }
    params.Data.resize(size);
    for (const TKarteiFieldDefinition& definition : params.Fields) {
        if (definition.DataType == dtBlob)
            UnpackBlob(in, params, definition.Offset);
        else
            in.UnpackItem(&params.Data[definition.Offset], definition.DataSize + 1);
    }
    return params;
}

} // namespace kartei
