#include "engine/remote/protocol/Items.h"

#include "engine/support/errors/EngineError.h"

namespace kartei {

namespace {

using TCount = std::int32_t;

} // namespace

// An item too long for the 32-bit count is rejected later: encoding its message throws.
void TKarteiPacker::PackItem(const void* bytes, std::size_t count) {
    const auto stated = static_cast<TCount>(count);
    const auto append = [this](const void* data, std::size_t size) {
        const auto* first = static_cast<const std::uint8_t*>(data);
        FBody.insert(FBody.end(), first, first + size);
    };
    append(&stated, sizeof stated);
    append(bytes, count);
}

void TKarteiUnpacker::RaiseInvalidMessage() {
    RaiseError(KARTEI_UNCOMPRESS);
}

std::span<const std::uint8_t> TKarteiUnpacker::NextItem() {
    TCount count = 0;
    if (RemainingSize() < sizeof count) RaiseInvalidMessage();
    std::memcpy(&count, FBody.data() + FUnpackPos, sizeof count);
    FUnpackPos += sizeof count;
    if (count < 0 || static_cast<std::size_t>(count) > RemainingSize()) RaiseInvalidMessage();
    return std::span(FBody).subspan(std::exchange(FUnpackPos, FUnpackPos + count), count);
}

void TKarteiUnpacker::UnpackItem(void* bytes, std::size_t count) {
    const auto item = NextItem();
    if (item.size() != count) RaiseInvalidMessage();
    std::copy(item.begin(), item.end(), static_cast<std::uint8_t*>(bytes));
}

void TKarteiUnpacker::CheckCount(std::int64_t count, std::size_t itemSize) const {
    const auto maxCount = static_cast<std::int64_t>(RemainingSize() / (sizeof(TCount) + itemSize));
    if (count < 0 || count > maxCount) RaiseInvalidMessage();
}

} // namespace kartei
