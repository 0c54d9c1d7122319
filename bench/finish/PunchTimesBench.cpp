// What it costs that a finish punch takes the time it does (finish/timing/log/PunchTimes.h). Random
// races go through that rule, of which is known who crossed the line when. Of 100 runners a
// silently wrong time costs 5, and a missing one, which people see and type, 1.
//
//     bench_finish 40     races of each kind: way to the station, distance of the runners
#include "finish/timing/log/PunchTimes.h"

#include <cmath>
#include <cstdio>
#include <random>
#include <ranges>

namespace {

struct TRaceKind {
    double Way = 5, Gap = 60; // to the station, and between two runners, in s on average
    double Ahead = 0;         // the station's clock
    bool HasLateTimes = false;
    bool IsHard = false; // begins with tests of the beam and a dense first group
    int Runners() const { return IsHard ? 20 : 60; }
};

struct TEvent {
    double Came, Clock; // to the PC, and what the device says; in s
    int Runner;         // -1: nobody's time
    bool IsPunch;
};

// Runners cross the line, where a beam takes times, and punch at the station behind it.
std::vector<TEvent> Events(const TRaceKind& race, unsigned seed) {
    std::mt19937 random(seed);
    const auto between = [&](double a, double b) {
        return std::uniform_real_distribution<double>(a, b)(random);
    };
    const auto chance = [&](double share) { return between(0, 1) < share; };
    std::vector<TEvent> events;
    const auto trigger = [&](double at, int runner) { events.push_back({at, at, runner, false}); };
    double line = 300, lastLine = 0, lastPunch = 0;
    for (int tests = race.IsHard ? int(between(1, 4)) : 0; tests > 0; --tests) {
        const double at = line - between(2, 150);
        for (int n = chance(.5) ? int(between(2, 6)) : 1; n > 0; --n) trigger(at + n, -1);
    }
    for (int i = 0; i < race.Runners(); ++i) {
        if (i > 0) {
            line += race.IsHard && i < 4 ? between(.5, race.Way + 5)
                    : chance(.15)        ? between(.2, 2) // a sprint
                                  : 1 + std::exponential_distribution<double>(1 / race.Gap)(random);
        }
        if (!chance(.02)) { // who ducks below the beam
            trigger(line, i);
            if (chance(.08)) trigger(line + between(.2, 1), i);
        }
        if (chance(.04)) trigger(line + between(0, race.Gap), -1); // a spectator
        if (chance(.02)) continue;                                 // who doesn't punch
        std::normal_distribution<double> way(race.Way, .4 + .12 * race.Way);
        double punch = line + std::max(race.Way / 2, way(random));
        if (chance(.03)) {
            punch += between(10, 180); // sits down first
        } else if (chance(.03) && line - lastLine < 5 && lastPunch > line + 1) {
            punch = lastPunch - between(.7, 1.5); // overtakes the last one
        } else {
            punch = lastPunch = std::max(punch, lastPunch + between(.7, 1.5));
        }
        lastLine = line;
        events.push_back({punch, punch + race.Ahead, i, true});
    }
    for (TEvent& event : events) {
        if (race.HasLateTimes && event.Came > 500 && chance(.05)) event.Came += between(3, 30);
    }
    std::ranges::stable_sort(events, {}, &TEvent::Came);
    return events;
}

// The finish log in memory; ChipNr is the runner's number from 1.
class TLog {
public:
    void Take(const TEvent& event) {
        TLogRow row;
        row.Lesezeit = QDateTime::fromMSecsSinceEpoch(std::llround(event.Came * 1000), Qt::UTC);
        const int clock = static_cast<int>(std::lround(event.Clock * Zeit::Sekunde));
        if (event.IsPunch) {
            row.ChipNr = event.Runner + 1;
            row.CodeNr = 10;
            row.ChipStempel = clock;
            if (!Join(row)) Append(row);
            for (const TLogRow& waiting : Last().Waiting()) {
                if (Join(waiting)) rows_.erase(waiting.IdNr);
            }
        } else {
            row.Zeit = clock;
            row.ChipCnt = LogFlag::Device;
            const std::optional<TLogRow> punch = Last().PunchOf(row);
            if (punch) row.Assignment() = *punch;
            punch ? void(rows_[row.IdNr = punch->IdNr] = row) : Append(row);
        }
    }
    std::map<int, double> Times() const { // by runner
        std::map<int, double> times;
        for (const auto& [idNr, row] : rows_) {
            if (row.ChipNr > 0 && row.HasZeit()) times[row.ChipNr - 1] = row.Zeit / 100.;
        }
        return times;
    }

private:
    TPunchTimes Last() const {
        std::vector<TLogRow> last;
        for (const auto& [idNr, row] : rows_ | std::views::reverse | std::views::take(100)) {
            last.push_back(row);
        }
        return {std::move(last), 0};
    }
    bool Join(const TLogRow& punch) {
        const std::optional<TLogRow> time = Last().TimeOf(punch);
        if (time) rows_[time->IdNr].Assignment() = punch;
        return time.has_value();
    }
    void Append(TLogRow row) {
        row.IdNr = rows_.empty() ? 1 : rows_.rbegin()->first + 1;
        rows_[row.IdNr] = row;
    }

    std::map<int, TLogRow> rows_;
};

struct TCount {
    int Runners = 0, Wrong = 0, Missing = 0;
};

// A time is wrong when it is another one by a second, or changes the order within that.
void Judge(const std::vector<TEvent>& events, const std::map<int, double>& times, TCount& count) {
    std::map<int, double> line;
    for (const TEvent& event : events) {
        if (event.IsPunch || event.Runner < 0) continue;
        double& first = line.emplace(event.Runner, event.Clock).first->second;
        first = std::min(first, event.Clock);
    }
    for (const TEvent& event : events) {
        if (!event.IsPunch) continue;
        ++count.Runners;
        const bool hasCrossed = line.contains(event.Runner);
        if (!times.contains(event.Runner)) {
            count.Missing += hasCrossed;
            continue;
        }
        const double own = times.at(event.Runner);
        const auto isOrderWrong = [&](int other) {
            if (!times.contains(other) || !line.contains(other)) return false;
            const double behind = line[event.Runner] - line[other];
            return std::abs(behind) < 1 && (own - times.at(other)) * behind < 0;
        };
        count.Wrong += !hasCrossed || std::abs(own - line[event.Runner]) >= .99 ||
                       isOrderWrong(event.Runner - 1) || isOrderWrong(event.Runner + 1);
    }
}

} // namespace

int main(int argc, char** argv) {
    const int races = argc > 1 ? std::atoi(argv[1]) : 40;
    // How often clubs have it, roughly.
    constexpr std::pair<double, double> Ways[]{{2, .2},   {4, .25},  {6, .2},   {10, .15},
                                               {15, .08}, {20, .06}, {30, .04}, {60, .02}};
    constexpr std::pair<double, double> Gaps[]{{5, .2}, {15, .4}, {60, .4}};
    for (const bool isHard : {false, true}) {
        std::printf("%s\n  way   wrong  missing  cost\n", isHard ? "hard beginning" : "usual");
        double allWrong = 0, allMissing = 0;
        const auto print = [](double wrong, double missing) {
            std::printf("%6.1f%%%8.1f%%%6.0f\n", wrong, missing, 5 * wrong + missing);
            std::fflush(stdout);
        };
        for (const auto& [way, share] : Ways) {
            double wrong = 0, missing = 0;
            for (const auto& [gap, part] : Gaps) {
                TCount count;
                for (int n = 0; n < races; ++n) {
                    const double ahead = n % 4 == 0 ? 3600 : n % 4 == 1 ? -7 : 0;
                    const TRaceKind race{way, gap, ahead, n % 8 == 2, isHard};
                    const std::vector<TEvent> events =
                        Events(race, unsigned(n * 7919 + int(way * 131 + gap) + isHard));
                    TLog log;
                    for (const TEvent& event : events) log.Take(event);
                    Judge(events, log.Times(), count);
                }
                wrong += part * 100 * count.Wrong / count.Runners;
                missing += part * 100 * count.Missing / count.Runners;
            }
            std::printf("%3.0f s", way);
            print(wrong, missing);
            allWrong += share * wrong;
            allMissing += share * missing;
        }
        std::printf("  all");
        print(allWrong, allMissing);
    }
}
