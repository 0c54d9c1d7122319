// A set of different rows. They all have the same size, which is a multiple of 8 bytes.
#pragma once

#include "engine/storage/TableFormats.h"

#include <cstdint>
#include <span>
#include <vector>

namespace kartei {

class TKarteiRowSet {
public:
    using TRow = std::span<const std::uint8_t>;

    bool Contains(TRow row) const { return FPlaces[PlaceOf(row)] != 0; }
    void Add(TRow row) { // the row must not be in the set
        FRows.insert(FRows.end(), row.begin(), row.end());
        FPlaces[PlaceOf(row)] = ++FCount;
        if (FCount < FPlaces.size() / 2) return;
        FPlaces.assign(2 * FPlaces.size(), 0);
        for (std::uint32_t i = 1; i <= FCount; i++) FPlaces[PlaceOf(RowAt(i, row.size()))] = i;
    }

private:
    static std::uint64_t Word(TRow row, std::size_t begin) {
        return LoadValue<std::uint64_t>(row.data() + begin);
    }
    static bool IsSame(TRow a, TRow b) {
        std::size_t i = 0;
        while (i < a.size() && Word(a, i) == Word(b, i)) i += 8;
        return i == a.size();
    }
    TRow RowAt(std::size_t number, std::size_t size) const {
        return {FRows.data() + (number - 1) * size, size};
    }
    // Returns the row's place in FPlaces, or the free place for it.
    std::size_t PlaceOf(TRow row) const {
        std::uint64_t hash = 0;
        for (std::size_t i = 0; i < row.size(); i += 8) {
            hash = (hash ^ Word(row, i)) * 0x9E3779B97F4A7C15;
            hash ^= hash >> 32;
        }
        for (;; hash++) {
            const std::size_t place = hash & (FPlaces.size() - 1);
            const std::uint32_t number = FPlaces[place];
            if (number == 0 || IsSame(RowAt(number, row.size()), row)) return place;
        }
    }

    std::vector<std::uint8_t> FRows;
    std::vector<std::uint32_t> FPlaces = std::vector<std::uint32_t>(1024); // row numbers; 0: free
    std::uint32_t FCount = 0;
};

} // namespace kartei
