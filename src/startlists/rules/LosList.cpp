#include "startlists/rules/LosList.h"

#include <QRandomGenerator>

#include <algorithm>
#include <limits>
#include <memory>

namespace {

constexpr int NoBlock = -1;
constexpr int FrontBlock = -2;
constexpr int BackBlock = std::numeric_limits<int>::max();

int ChooseBlock(const TStartTeam& team, TVakantPosition platz, int maxBlock,
                const TRandomSource& random) {
    const int block = team.StBlock.value_or(NoBlock);
    if (!team.IsVakant()) return block;
    if (platz == vpFront) return FrontBlock;
    if (platz == vpBack) return BackBlock;
    if (block >= 1) return block;
    return maxBlock > 0 ? static_cast<int>(random() * maxBlock) : NoBlock;
}

} // namespace

TRandomSource CreateRandomSource() {
    return [generator = std::make_shared<QRandomGenerator>(QRandomGenerator::securelySeeded())] {
        return generator->generateDouble();
    };
}

TLosList DrawLots(const std::vector<TStartTeam>& teams, TVakantPosition platz,
                  const TRandomSource& random) {
    int maxBlock = 0;
    for (const TStartTeam& team : teams) maxBlock = std::max(maxBlock, team.StBlock.value_or(0));
    TLosList lots;
    for (const TStartTeam& team : teams) {
        const double wert = random();
        lots.push_back({ChooseBlock(team, platz, maxBlock, random), wert, team.IdNr});
    }
    std::ranges::sort(lots);
    return lots;
}
