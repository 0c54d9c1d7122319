// A large part of a file that was read at once.
//
// The owner must call Written() for everything that it writes, and discard the image whenever other
// users may have written.
#pragma once

#include <algorithm>
#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiFileImage {
public:
    TKarteiFileImage() = default;
    TKarteiFileImage(std::int64_t position, std::vector<std::uint8_t> bytes)
        : FBegin(position), FBytes(std::move(bytes)) {}

    bool IsEmpty() const { return FBytes.empty(); }
    bool Has(std::int64_t position, int count) const {
        return position >= FBegin && position + count <= End();
    }
    void Read(std::int64_t position, std::uint8_t* buffer, int count) const { // only if Has()
        std::copy_n(FBytes.begin() + (position - FBegin), count, buffer);
    }
    void Written(std::int64_t position, const std::uint8_t* buffer, int count) {
        const std::int64_t begin = std::max(position, FBegin);
        const std::int64_t end = std::min(position + count, End());
        if (begin < end)
            std::copy_n(buffer + (begin - position), end - begin,
                        FBytes.begin() + (begin - FBegin));
    }

private:
    std::int64_t End() const { return FBegin + std::ssize(FBytes); }

    std::int64_t FBegin = 0;
    std::vector<std::uint8_t> FBytes;
};

} // namespace kartei
