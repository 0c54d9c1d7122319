// The keys of the records that pass the filters, in the order of the active index. With them, the
// cursor skips the other records. They are kept only while few records pass.
#pragma once

#include "engine/cursor/IndexKeys.h"

#include <cstdint>
#include <vector>

namespace kartei {

class TKarteiFilterKeys {
public:
    bool Empty() const { return FKeys.empty(); }
    int Count() const { return static_cast<int>(FKeys.size()); }
    const std::uint8_t* operator[](int index) const { return FKeys[index].data(); } // from 0

    // Returns whether the key was found. If not, `index` is where it belongs.
    bool FindFilterKey(const TKarteiIndexKeys& keys, const std::uint8_t* key, int& index) const;

    void Add(const TKarteiIndexKeys& keys, const std::uint8_t* key);
    void Sort(const TKarteiIndexKeys& keys); // after the last Add
    void Insert(const TKarteiIndexKeys& keys, const std::uint8_t* key);
    void Remove(const TKarteiIndexKeys& keys, const std::uint8_t* key);
    void ClearFilterKeys() { FKeys.clear(); }

private:
    std::vector<std::vector<std::uint8_t>> FKeys;
};

} // namespace kartei
