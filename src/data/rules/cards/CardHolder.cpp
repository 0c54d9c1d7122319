#include "data/rules/cards/CardHolder.h"

#include <algorithm>
#include <limits>
#include <tuple>

std::optional<std::size_t> FindLikeliestHolder(std::span<const TCardHolder> holders) {
    const auto rank = [](const TCardHolder& one) {
        constexpr int Unknown = std::numeric_limits<int>::min();
        const auto ifBefore = [&](int start) { return start <= one.Punch ? start : Unknown; };
        const bool hasBegun = one.KatStart >= Zeit::Keine || one.KatStart <= one.Punch;
        const bool isBack = one.Ziel < Zeit::Keine && one.Punch >= one.Ziel + MaxSameRunGap;
        return std::tuple(hasBegun, !isBack, isBack ? one.Ziel : Unknown,
                          one.IsOut ? Unknown : ifBefore(one.Start), ifBefore(one.KatStart));
    };
    if (holders.empty()) return {};
    const auto found = std::ranges::max_element(holders, {}, rank);
    return static_cast<std::size_t>(found - holders.begin());
}
