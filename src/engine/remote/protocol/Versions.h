// Versions of the engine as client and server send them: times 10000, so 4.51 is 45100.
#pragma once

#include <cstdint>

namespace kartei {

using TKarteiVersion = std::int64_t;

constexpr TKarteiVersion Version(int major, int hundredths) {
    return major * 10000 + hundredths * 100;
}
constexpr TKarteiVersion MajorVersion(TKarteiVersion version) {
    return version / 10000;
}

inline constexpr std::int32_t EngineBuildNumber = 1;

// The first versions of the engine that support these features.
inline constexpr TKarteiVersion ErrorPositionVersion = Version(4, 9);
inline constexpr TKarteiVersion UserConnectionsVersion = Version(4, 9);
inline constexpr TKarteiVersion CompressionBySizeVersion = Version(4, 11);
inline constexpr TKarteiVersion DeleteMemoryTablesVersion = Version(4, 20);
inline constexpr TKarteiVersion BuildNumberVersion = Version(4, 23);
inline constexpr TKarteiVersion UniqueIDVersion = Version(4, 38);

} // namespace kartei
