// Rates the rule that matches finish punches to times (finish/timing/log/PunchMatcher.h), with
// random races in which the true times are known. Per 100 runners, a wrong time that nobody notices
// costs 5, and a missing time, which people see and type, costs 1.
//
//     bench_finish 40
//
// 40 is the number of races for each combination of conditions, such as the distance to the station
// and the gap between runners.
#include "finish/timing/log/PunchMatcher.h"

#include <cmath>
#include <cstdio>
#include <random>
#include <ranges>
#include <set>
#include <valarray>

namespace {

enum class TSpaceBar { Nobody, WhenBeamFails, UntilBeamComes, AllAlong };

struct TRaceKind {
    double Way = 5, Gap = 60; // average s to the station and between runners
    double Ahead = 0;         // s, of the station's clock
    bool HasLateTimes = false;
    bool IsHard = false; // begins with beam tests and a dense group
    TSpaceBar SpaceBar = TSpaceBar::Nobody;
    double PCAhead = 0; // s, of the space bar's clock
    int Runners() const { return IsHard ? 20 : 60; }
};

struct TEvent {
    double Came, Clock; // s, arrival at the PC and the device's time
    int Runner;         // -1 if it belongs to nobody
    int Source;         // LogFlag of a time, or Punch
    bool Counts = true; // false if another source has the right time
};
constexpr int Punch = 0;
constexpr int Unseen = -1; // a crossing that no source has taken; only for Judge()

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

// A person takes times with the space bar, always or while the beam fails. In half of the races
// nobody does so for a while.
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
        events.push_back({at, at + race.PCAhead, i, LogFlag::PCUhr, !beam.Has(at)});
    }
}

// Runners cross the line, where a beam takes times, and then punch at the station.
std::vector<TEvent> Events(const TRaceKind& race, unsigned seed) {
    TRandom random(seed);
    std::vector<TEvent> events;
    std::vector<double> lines; // when each runner crosses the line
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
        if (!random.Chance(.02)) { // else the runner ducks below the beam
            trigger(line, i);
            if (random.Chance(.08)) trigger(line + random.Between(.2, 1), i);
        }
        if (random.Chance(.04)) trigger(line + random.Between(0, race.Gap), -1); // a spectator
        if (random.Chance(.02)) continue;                                        // doesn't punch
        double punch = line + std::max(race.Way / 2, random.About(race.Way, .4 + .12 * race.Way));
        if (random.Chance(.03)) {
            punch += random.Between(10, 60); // rests first
        } else if (random.Chance(.03) && line - lastLine < 5 && lastPunch > line + 1) {
            punch = lastPunch - random.Between(.7, 1.5); // overtakes the runner before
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
    double ahead = 0; // s, by the clock of the runners before
    for (int i = 0; i < race.Runners(); ++i) {
        const double at = lines[std::size_t(i)];
        const auto own = std::ranges::find_if(events, [&](const TEvent& event) {
            return event.Runner == i && event.Source != Punch && event.Counts;
        });
        if (own != events.end()) {
            ahead = own->Source == LogFlag::PCUhr ? race.PCAhead : 0;
        } else {
            events.push_back({at, at + ahead, i, Unseen});
        }
    }
    std::ranges::stable_sort(events, {}, &TEvent::Came);
    return events;
}

// The finish log in memory. ChipNr is the runner's index + 1.
class TLog {
public:
    void Take(const TEvent& event) {
        TLogRow row;
        row.Lesezeit = Moment(event.Came);
        const int clock = static_cast<int>(std::lround(event.Clock * Zeit::Sekunde));
        if (event.Source == Punch) {
            row.ChipNr = event.Runner + 1;
            row.CodeNr = 10;
            row.ChipStempel = clock;
            row.StempelLesezeit = row.Lesezeit;
        } else {
            row.Zeit = clock;
            row.ChipCnt = event.Source;
        }
        Append(row);
        GiveTimes(event.Came);
    }
    // Lets time pass until the next event. Meanwhile the log matches recent punches with times
    // again and again.
    void Wait(double from, double to) {
        to = std::min(to, from + TPunchMatcher::ReassignSeconds + Step);
        while ((from += Step) < to) GiveTimes(from);
    }
    const std::map<int, TLogRow>& Rows() const { return rows_; }

private:
    static constexpr double Step = 5;

    static QDateTime Moment(double second) {
        return QDateTime::fromMSecsSinceEpoch(std::llround(second * 1000), Qt::UTC);
    }
    void Append(TLogRow row) {
        row.IdNr = rows_.empty() ? 1 : rows_.rbegin()->first + 1;
        rows_[row.IdNr] = row;
    }
    void GiveTimes(double now) {
        std::vector<TLogRow> last;
        for (const auto& [idNr, row] : rows_ | std::views::reverse) {
            if (last.size() < TPunchMatcher::MaxRows) last.push_back(row);
        }
        for (const auto& [before, after] :
             TPunchMatcher(std::move(last), 0, Moment(now)).ComputeChanges()) {
            if (!after)
                rows_.erase(before.IdNr);
            else if (before.IdNr > 0)
                rows_[before.IdNr] = *after;
            else
                Append(*after);
        }
    }

    std::map<int, TLogRow> rows_;
};

struct TCount {
    int Runners = 0, Wrong = 0, Missing = 0, Guesses = 0, WrongGuesses = 0;
};

// Counts wrong and missing times. A runner's time is wrong if it is a second off, or if it changes
// the order of two runners. If his crossing wasn't measured, a measured time is another runner's,
// so it is wrong too.
void Judge(const std::vector<TEvent>& events, const std::map<int, TLogRow>& rows, TCount& count) {
    std::map<int, TLogRow> own; // by runner
    for (const auto& [idNr, row] : rows) {
        if (row.ChipNr > 0 && row.HasZeit()) own[row.ChipNr - 1] = row;
    }
    std::map<int, double> line;
    std::set<int> unseen;
    for (const TEvent& event : events) {
        if (event.Source == Punch || event.Runner < 0 || !event.Counts) continue;
        double& first = line.emplace(event.Runner, event.Clock).first->second;
        first = std::min(first, event.Clock);
        if (event.Source == Unseen) unseen.insert(event.Runner);
    }
    for (const TEvent& event : events) {
        if (event.Source != Punch) continue;
        ++count.Runners;
        if (!own.contains(event.Runner)) {
            ++count.Missing;
            continue;
        }
        const TLogRow& row = own[event.Runner];
        const double early = line[event.Runner] - row.Zeit / 100.;
        const auto isOrderWrong = [&](int other) {
            if (!own.contains(other)) return false;
            const double behind = line[event.Runner] - line[other];
            return std::abs(behind) < 1 && (row.Zeit - own[other].Zeit) * behind < 0;
        };
        const bool isWrong = std::abs(early) >= .99 || isOrderWrong(event.Runner - 1) ||
                             isOrderWrong(event.Runner + 1) ||
                             (row.IsMeasured() && unseen.contains(event.Runner));
        const bool isGuess = row.ChipCnt & LogFlag::Guessed;
        count.Wrong += isWrong && !isGuess;
        count.Guesses += isGuess;
        count.WrongGuesses += isWrong && isGuess;
    }
}

} // namespace

int main(int argc, char** argv) {
    const int races = argc > 1 ? std::atoi(argv[1]) : 40;
    // Each pair is a number of seconds and its rough share of clubs' races. Ways are the seconds
    // from the line to the station, Gaps those between two runners.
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
        std::printf("%s\n  way   wrong  missing  cost  guesses   wrong\n", kind.Name);
        std::valarray<double> all(4);
        const auto print = [](const std::valarray<double>& shares) {
            std::printf("%6.1f%%%8.1f%%%6.0f%8.1f%%%7.0f%%\n", shares[0], shares[1],
                        5 * shares[0] + shares[1], shares[2], 100 * shares[3] / shares[2]);
            std::fflush(stdout);
        };
        for (const auto& [way, share] : Ways) {
            std::valarray<double> own(4);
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
                    for (auto event = events.begin(); event != events.end(); ++event) {
                        if (event->Source != Unseen) log.Take(*event);
                        log.Wait(event->Came, event + 1 == events.end() ? INFINITY : event[1].Came);
                    }
                    Judge(events, log.Rows(), count);
                }
                own += part * 100 / count.Runners *
                       std::valarray<double>{double(count.Wrong), double(count.Missing),
                                             double(count.Guesses), double(count.WrongGuesses)};
            }
            std::printf("%3.0f s", way);
            print(own);
            all += share * own;
        }
        std::printf("  all");
        print(all);
    }
}
