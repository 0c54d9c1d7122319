// Measures the rehearsal's race day at full size: see docs/performance.md. It takes 15 minutes.
// QV_TEAMS sets the number of teams, QV_LEGS the legs, QV_CARDS the cards per second.
#include "app/rehearsal/RaceDay.h"

#include <QThread>

#include <cstdio>
#include <cstdlib>

namespace {

constexpr int UsualTeams = 2000, UsualLegs = 4, CardsPerSecond = 10;
constexpr int FreezeAim = 300, LateCard = 300; // ms

constexpr std::pair<const char*, const char*> Lists[]{
    {"the entry window", "miMldTeilnehmer"},
    {"entries by club", "miMldRptMeldungenClubs"},
    {"the forkings of all runners", "miBahnRptBahnVerteilung"},
    {"start list by class", "miRptStlKategorien"},
    {"results by leg", "miRptErgKatStrecken"},
    {"split times by class", "miRptErgKatSplit"},
    {"intermediate results", "miSpErgKat"},
    {"missing runners", "miZielReportsPruefen"},
};

// Returns a percentile of the times, in seconds. For a share of 0.9, nine of ten times are at most
// this long.
double Within(std::vector<qint64> times, double share) {
    if (times.empty()) return 0;
    std::ranges::sort(times);
    return double(times[std::size_t(std::ceil(share * double(times.size()))) - 1]) / 1000;
}

void PrintLoad(const char* when) {
    double load[2]{};
    if (getloadavg(load, 2) < 0) return;
    std::printf("load %s: %.1f (1 min), %.1f (5 min) on %d cores\n", when, load[0], load[1],
                QThread::idealThreadCount());
}

void PrintFreezes(const QString& pc, const std::vector<TRaceDay::TFreeze>& freezes) {
    qint64 longest = 0, computing = 0;
    for (const TRaceDay::TFreeze& freeze : freezes) {
        longest = std::max(longest, freeze.Time);
        computing = std::max(computing, freeze.Computing);
    }
    std::printf("%s: longest freeze %lld ms (aim %d), longest computing in one %lld ms\n",
                qPrintable(pc), longest, FreezeAim, computing);
    for (const TRaceDay::TFreeze& freeze : freezes) {
        if (freeze.Time < FreezeAim) continue;
        std::printf("    at card %d: %lld ms, of which %lld computing\n", freeze.AtCard,
                    freeze.Time, freeze.Computing);
    }
}

// Late cards in a row show a queue: "1-12 40".
void PrintLateCards(const std::vector<qint64>& cards) {
    const auto isLate = [&](std::size_t i) { return i < cards.size() && cards[i] > LateCard; };
    std::printf("cards that took more than %d ms:", LateCard);
    for (std::size_t i = 0; i < cards.size(); ++i) {
        if (!isLate(i)) continue;
        const std::size_t first = i;
        while (isLate(i + 1)) ++i;
        std::printf(i > first ? " %zu-%zu" : " %zu", first + 1, i + 1);
    }
    std::printf("\n");
}

// Prints how much memory the PC uses before and after a minute without cards. If the memory grows,
// the program has a leak.
void PrintMemoryAtRest(const TRacePC& pc) {
    const qint64 before = pc.Memory();
    const QDeadlineTimer end(std::chrono::minutes(1));
    Await("a minute", [&] { return end.hasExpired(); });
    std::printf("%s: %lld MB, and %lld MB after a minute of ticks without cards\n",
                qPrintable(pc.Name), before >> 20, pc.Memory() >> 20);
}

void PrintRace(const TRaceDay& day) {
    const std::vector<qint64>& cards = day.CardTimes;
    std::printf("card to stored result, %zu cards: half %.3f s, 99 %% %.3f s (aim 0.5), "
                "longest %.3f s\n",
                cards.size(), Within(cards, 0.5), Within(cards, 0.99), Within(cards, 1));
    PrintLateCards(cards);
    for (const auto& [name, measures] : day.Measures) {
        PrintFreezes(name, measures.Freezes);
        std::printf("%s: MB at the start and after each quarter of the cards (aim 500):",
                    qPrintable(name));
        for (const qint64 bytes : measures.Memory) std::printf(" %lld", bytes >> 20);
        std::printf("\n");
    }
    std::fflush(stdout);
}

} // namespace

TEST(RaceDay, AtFullSize) {
    if (IsRacePC()) return WorkAsRacePC();
    const auto asked = [](const char* name, int usual) {
        const int value = qEnvironmentVariableIntValue(name);
        return value > 0 ? value : usual;
    };
    TRaceDay day(asked("QV_TEAMS", UsualTeams), asked("QV_CARDS", CardsPerSecond),
                 asked("QV_LEGS", UsualLegs));
    day.CorrectsStart = true;
    day.Prepare();
    PrintLoad("before the race");
    day.Race();
    PrintLoad("after the race");
    PrintRace(day);
    PrintMemoryAtRest(day.Office);

    day.PublishResults();
    for (const auto& [name, entry] : Lists) {
        day.Timed(name, day.Finish, "OpenList", {entry});
        day.Finish.Do("CloseList");
    }
    day.RestoreElsewhere();
    for (const auto& [what, ms] : day.StepTimes) {
        std::printf("%7.2f s  %s\n", double(ms) / 1000, qPrintable(what));
    }
    std::printf("Ziel: %lld MB after the lists\n", day.Finish.Memory() >> 20);
    day.End();
}
