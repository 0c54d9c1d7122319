#include "engine/cursor/FilterKeys.h"

#include <algorithm>

namespace kartei {

bool TKarteiFilterKeys::FindFilterKey(const TKarteiIndexKeys& keys, const std::uint8_t* key,
                                      int& index) const {
    const auto found = std::lower_bound(
        FKeys.begin(), FKeys.end(), key,
        [&](const auto& a, const std::uint8_t* b) { return keys.CompareKeys(a.data(), b) < 0; });
    index = static_cast<int>(found - FKeys.begin());
    return found != FKeys.end() && keys.CompareKeys(found->data(), key) == 0;
}

void TKarteiFilterKeys::Add(const TKarteiIndexKeys& keys, const std::uint8_t* key) {
    FKeys.emplace_back(key, key + keys.KeySize());
}

void TKarteiFilterKeys::Sort(const TKarteiIndexKeys& keys) {
    std::sort(FKeys.begin(), FKeys.end(), [&](const auto& a, const auto& b) {
        return keys.CompareKeys(a.data(), b.data()) < 0;
    });
}

void TKarteiFilterKeys::Insert(const TKarteiIndexKeys& keys, const std::uint8_t* key) {
    int index;
    if (!FindFilterKey(keys, key, index))
        FKeys.emplace(FKeys.begin() + index, key, key + keys.KeySize());
}

void TKarteiFilterKeys::Remove(const TKarteiIndexKeys& keys, const std::uint8_t* key) {
    int index;
    if (FindFilterKey(keys, key, index)) FKeys.erase(FKeys.begin() + index);
}

} // namespace kartei
