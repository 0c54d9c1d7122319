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

enum class TSpaceBar { Nobody, WhenBeamFails, UntilBeamComes, AllAlong };

struct TRaceKind {
    double Way = 5, Gap = 60; // to the station, and between two runners, in s on average
    double Ahead = 0;         // the station's clock
    bool HasLateTimes = false;
    bool IsHard = false; // begins with tests of the beam and a dense first group
    TSpaceBar SpaceBar = TSpaceBar::Nobody;
    double PCAhead = 0; // the clock of the space bar
    int Runners() const { return IsHard ? 20 : 60; }
};

struct TEvent {
    double Came, Clock; // to the PC, and what the device says; in s
    int Runner;         // -1: nobody's time
    int Source;         // the LogFlag of a time, or Punch
    bool Counts = true; // else another source takes the right time
};
constexpr int Punch = 0;

class TRandom {
public:
    explicit TRandom(unsigned seed) : random_(seed) {}
    double Between(double a, double b) {
        return std::uniform_real_distribution<double>(a, b)(random_);
    }
    bool Chance(double share) { return Between(0, 1) < share; }
    double About(double middle, double spread) {
        return std::normal_distribution<double>(middle, spread)(random_);
    }
    double Until(double next) { return std::exponential_distribution<double>(1 / next)(random_); }

private:
    std::mt19937 random_;
};

// Somebody takes times all along, or while the beam doesn't work. In half of the races nobody does
// for a while in between.
void AddSpaceBar(std::vector<TEvent>& events, const std::vector<double>& lines,
                 const TRaceKind& race, TRandom& random) {
    if (race.SpaceBar == TSpaceBar::Nobody) return;
    const double change = lines[std::size_t(random.Between(.25, .75) * race.Runners())] - .1;
    const double pause = random.Chance(.5) ? 0 : random.Between(10, 180);
    struct {
        double From = 0, To = INFINITY;
        bool Has(double at) const { return at >= From && at < To; }
    } beam, spaceBar;
    if (race.SpaceBar == TSpaceBar::WhenBeamFails) beam.To = change, spaceBar.From = change + pause;
    if (race.SpaceBar == TSpaceBar::UntilBeamComes)
        spaceBar.To = change, beam.From = change + pause;
    std::erase_if(events, [&](const TEvent& event) {
        return event.Source != Punch && !beam.Has(event.Came);
    });
    for (int i = 0; i < race.Runners(); ++i) {
        const double at = lines[std::size_t(i)] + random.Between(-.2, .5);
        if (!spaceBar.Has(at) || random.Chance(.02)) continue;
        const double clock = std::floor(at + race.PCAhead); // as exactly as the window shows it
        events.push_back({at, clock, i, LogFlag::PCUhr, !beam.Has(at)});
    }
}

// Runners cross the line, where a beam takes times, and punch at the station behind it.
std::vector<TEvent> Events(const TRaceKind& race, unsigned seed) {
    TRandom random(seed);
    std::vector<TEvent> events;
    std::vector<double> lines; // when each of them crosses it
    const auto trigger = [&](double at, int runner) {
        events.push_back({at, at, runner, LogFlag::Device});
    };
    double line = 300, lastLine = 0, lastPunch = 0;
    for (int tests = race.IsHard ? int(random.Between(1, 4)) : 0; tests > 0; --tests) {
        const double at = line - random.Between(2, 150);
        for (int n = random.Chance(.5) ? int(random.Between(2, 6)) : 1; n > 0; --n)
            trigger(at + n, -1);
    }
    for (int i = 0; i < race.Runners(); ++i) {
        if (i > 0) {
            line += race.IsHard && i < 4 ? random.Between(.5, race.Way + 5)
                    : random.Chance(.15) ? random.Between(.2, 2) // a sprint
                                         : 1 + random.Until(race.Gap);
        }
        lines.push_back(line);
        if (!random.Chance(.02)) { // who ducks below the beam
            trigger(line, i);
            if (random.Chance(.08)) trigger(line + random.Between(.2, 1), i);
        }
        if (random.Chance(.04)) trigger(line + random.Between(0, race.Gap), -1); // a spectator
        if (random.Chance(.02)) continue; // who doesn't punch
        double punch = line + std::max(race.Way / 2, random.About(race.Way, .4 + .12 * race.Way));
        if (random.Chance(.03)) {
            punch += random.Between(10, 180); // sits down first
        } else if (random.Chance(.03) && line - lastLine < 5 && lastPunch > line + 1) {
            punch = lastPunch - random.Between(.7, 1.5); // overtakes the last one
        } else {
            punch = lastPunch = std::max(punch, lastPunch + random.Between(.7, 1.5));
        }
        lastLine = line;
        events.push_back({punch, punch + race.Ahead, i, Punch});
    }
    AddSpaceBar(events, lines, race, random);
    for (TEvent& event : events) {
        if (race.HasLateTimes && event.Came > 500 && random.Chance(.05))
            event.Came += random.Between(3, 30);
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
        if (event.Source == Punch) {
            row.ChipNr = event.Runner + 1;
            row.CodeNr = 10;
            row.ChipStempel = clock;
        } else {
            row.Zeit = clock;
            row.ChipCnt = event.Source;
        }
        row.IdNr = rows_.empty() ? 1 : rows_.rbegin()->first + 1;
        rows_[row.IdNr] = row;
        for (const auto& [time, punch, isGuess] : Last().Pairs()) {
            rows_[time.IdNr].Assignment() = punch;
            rows_.erase(punch.IdNr);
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

    std::map<int, TLogRow> rows_;
};

struct TCount {
    int Runners = 0, Wrong = 0, Missing = 0;
};

// A time is wrong when it is another one by a second, or changes the order within that.
void Judge(const std::vector<TEvent>& events, const std::map<int, double>& times, TCount& count) {
    std::map<int, double> line;
    for (const TEvent& event : events) {
        if (event.Source == Punch || event.Runner < 0 || !event.Counts) continue;
        double& first = line.emplace(event.Runner, event.Clock).first->second;
        first = std::min(first, event.Clock);
    }
    for (const TEvent& event : events) {
        if (event.Source != Punch) continue;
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
    constexpr struct {
        const char* Name;
        bool IsHard;
        TSpaceBar SpaceBar;
    } kinds[]{{"usual", false, TSpaceBar::Nobody},
              {"hard beginning", true, TSpaceBar::Nobody},
              {"the beam fails, the space bar takes over", false, TSpaceBar::WhenBeamFails},
              {"the space bar until the beam works", false, TSpaceBar::UntilBeamComes},
              {"both all along", false, TSpaceBar::AllAlong}};
    for (const auto& kind : kinds) {
        std::printf("%s\n  way   wrong  missing  cost\n", kind.Name);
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
                    const TRaceKind race{.Way = way,
                                         .Gap = gap,
                                         .Ahead = ahead,
                                         .HasLateTimes = n % 8 == 2,
                                         .IsHard = kind.IsHard,
                                         .SpaceBar = kind.SpaceBar,
                                         .PCAhead = n % 3 == 0 ? 20. : 0};
                    const std::vector<TEvent> events =
                        Events(race, unsigned(n * 7919 + int(way * 131 + gap) + kind.IsHard));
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
