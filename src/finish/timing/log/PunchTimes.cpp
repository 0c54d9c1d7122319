#include "finish/timing/log/PunchTimes.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

// What people do, in shares of one and in seconds.
static constexpr double NeverPunches = .12; // of those who cross the line, with the spectators
static constexpr double CrossesAgain = .5;  // an arm, and at once the body
static constexpr double AtOnce = 1;
static constexpr double DucksBelowTheBeam = .1; // of those who would punch within a minute
static constexpr double PunchTakes = 1;         // the next one waits as long
static constexpr double Contactless = -1.5;     // the shortest way: cards are read before the line
static constexpr double LongestWay = 100;
static constexpr double Crowds[]{.7, 1.4}; // people differ less or more than usual
// A wrong time costs more than a missing one.
static constexpr double Certain = .97;
static constexpr double Likely = .8;    // enough where it is about less than a second
static constexpr double Guess = .7;     // enough when it is marked as such, after so many seconds:
static constexpr double Patience = 20;
static constexpr double SameMoment = 1; // of an arm and its body

int Between(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

TPunchTimes::TPunchTimes(std::vector<TLogRow> last, int nullZeit, QDateTime now)
    : last_(std::move(last)), nullZeit_(nullZeit), now_(std::move(now)) {
    LeaveOutSecondTimes();
}

// Where a device and somebody at the space bar both take the times, everybody has two. The device's
// count, unless it has failed: between two of its times the space bar has taken three at which the
// device had none.
void TPunchTimes::LeaveOutSecondTimes() {
    constexpr int Enough = 3, sameMoment = 1000; // ms
    const auto isDevices = [](const TLogRow& row) {
        return row.HasZeit() && row.ChipCnt & LogFlag::Device;
    };
    const auto isSpaceBars = [](const TLogRow& row) {
        return row.HasZeit() && row.ChipCnt & LogFlag::PCUhr;
    };
    std::vector<QDateTime> device;
    for (const TLogRow& row : last_) {
        if (isDevices(row)) device.push_back(row.Lesezeit);
    }
    if (device.empty()) return;
    const auto isAlone = [&](const TLogRow& row) {
        return isSpaceBars(row) && std::ranges::none_of(device, [&](const QDateTime& other) {
                   return std::abs(other.msecsTo(row.Lesezeit)) < sameMoment;
               });
    };
    for (auto from = last_.begin(); from != last_.end();) {
        auto to = std::find_if(from, last_.end(), isDevices);
        if (std::count_if(from, to, isAlone) < Enough) {
            to = last_.erase(std::remove_if(from, to, isSpaceBars), to);
        }
        from = to == last_.end() ? to : to + 1;
    }
}

std::optional<int> TPunchTimes::ClockAhead(const TLogRow& punch, int otherSource) const {
    const auto time = std::ranges::find_if(last_, [&](const TLogRow& row) {
        const bool isTaken = row.HasZeit() && !(row.ChipCnt & (LogFlag::Typed | otherSource));
        return isTaken && row.Lesezeit.isValid();
    });
    if (time == last_.end() || !punch.Lesezeit.isValid()) return {};
    const auto way = static_cast<int>(time->Lesezeit.msecsTo(punch.Lesezeit) / 10 % Zeit::Tag);
    return Between(time->Zeit + nullZeit_ + way, punch.ChipStempel);
}

namespace {

struct TSeen {
    double At; // s, on the clock of the punches
    const TLogRow* Row;
};

using TTable = std::vector<std::vector<double>>; // by time and punch

TTable Table(std::size_t times, std::size_t punches) {
    return {times, std::vector<double>(punches)};
}

// What people have typed is certain.
bool CanBePair(const TLogRow& time, const TLogRow& punch) {
    const auto isByHand = [](const TLogRow& row) {
        return row.IsAssigned() && row.ChipCnt & (LogFlag::Numbered | LogFlag::Corrected);
    };
    return time.IdNr == punch.IdNr || !(isByHand(time) || isByHand(punch));
}

struct TWeights {
    std::vector<double> Alone; // by time
    TTable Pair;
};

// Of a moment that is usually at the middle: the share of people who have had it by then, and how
// many have it just then.
struct TUsual {
    double Share, Density;
    TUsual(double at, double middle, double spread)
        : Share(1 / (1 + std::exp((middle - at) / spread))),
          Density(Share * (1 - Share) / spread) {}
};

TWeights Weigh(const std::vector<TSeen>& times, const std::vector<TSeen>& punches, double now,
               double way, double spread) {
    const std::size_t n = times.size(), m = punches.size();
    std::vector<TUsual> turns; // he punches once the one before him has done so
    for (std::size_t j = 0; j < m; ++j) {
        const double last = j > 0 ? punches[j].At - punches[j - 1].At : LongestWay;
        turns.emplace_back(last, PunchTakes, PunchTakes / 2);
    }
    TWeights weights{std::vector<double>(n), Table(n, m)};
    for (std::size_t i = 0; i < n; ++i) {
        const bool isAgain = i > 0 && times[i].At - times[i - 1].At < AtOnce;
        const double punch = 1 - (isAgain ? CrossesAgain : NeverPunches);
        weights.Alone[i] = 1 - punch * TUsual(now - times[i].At, way, spread).Share;
        for (std::size_t j = 0; j < m; ++j) {
            const double since = punches[j].At - times[i].At;
            const bool isNear = std::abs(since - way) < 20 * (spread + PunchTakes);
            if (!isNear || !CanBePair(*times[i].Row, *punches[j].Row)) continue;
            const TUsual there(since, way, spread);
            const double density = there.Density * turns[j].Share + there.Share * turns[j].Density;
            weights.Pair[i][j] = punch * 60 * density; // within a minute
        }
    }
    return weights;
}

// How probable it is that they belong together. This is the forward-backward algorithm.
TTable Probabilities(const std::vector<TSeen>& times, const std::vector<TSeen>& punches,
                     double now) {
    const std::size_t n = times.size(), m = punches.size();
    TTable sum = Table(n, m);
    TTable before = Table(n + 1, m + 1), after = before; // all orders of those before and after
    double all = 0;
    const auto add = [&](double way, double spread, double share) {
        const auto [alone, pair] = Weigh(times, punches, now, way, spread);
        // Of those alone between two pairs the punches come first, so each order counts once.
        for (std::size_t i = 0; i <= n; ++i) {
            double order = i == 0 ? share : 0;
            for (std::size_t j = 0; j <= m; ++j) {
                if (j > 0) order *= DucksBelowTheBeam;
                if (i > 0 && j > 0) order += before[i - 1][j - 1] * pair[i - 1][j - 1];
                before[i][j] = order + (i > 0 ? before[i - 1][j] * alone[i - 1] : 0);
            }
        }
        for (std::size_t i = n + 1; i-- > 0;) {
            double order = i == n ? 1 : 0;
            for (std::size_t j = m + 1; j-- > 0;) {
                if (j < m) order *= DucksBelowTheBeam;
                if (i < n && j < m) order += after[i + 1][j + 1] * pair[i][j];
                after[i][j] = order + (i < n ? after[i + 1][j] * alone[i] : 0);
            }
        }
        all += before[n][m];
        for (std::size_t i = 0; i < n; ++i) {
            for (std::size_t j = 0; j < m; ++j) {
                sum[i][j] += before[i][j] * pair[i][j] * after[i + 1][j + 1];
            }
        }
    };
    for (const double crowd : Crowds) {
        for (double way = Contactless, spread = 0; way < LongestWay; way += 2 * spread) {
            spread = crowd * (.2 + std::max(way, 0.) / 15);
            // The wider the spread, the fewer ways stand for all. Most stations are near the line.
            add(way, spread, crowd / (10 + way));
        }
    }
    for (std::vector<double>& row : sum) {
        for (double& probability : row) probability /= all;
    }
    return sum;
}

} // namespace

std::vector<TPunchTimes::TPair> TPunchTimes::Pairs() const {
    std::vector<TPair> pairs;
    std::set<int> stations;
    for (const TLogRow& row : last_) {
        if (!row.HasZeit() && stations.insert(row.CodeNr).second) AddPairs(row, pairs);
    }
    return pairs;
}

// Each station has its clock and its way.
void TPunchTimes::AddPairs(const TLogRow& waiting, std::vector<TPair>& pairs) const {
    std::vector<TSeen> times, punches;
    const auto add = [&](std::vector<TSeen>& seen, int clock, const TLogRow& row) {
        seen.push_back({Between(waiting.ChipStempel, clock) / double(Zeit::Sekunde), &row});
    };
    for (const TLogRow& row : last_) {
        if (row.ChipStempel < Zeit::Keine && row.CodeNr != waiting.CodeNr) continue;
        const int otherSource = row.ChipCnt & LogFlag::Device  ? LogFlag::PCUhr
                                : row.ChipCnt & LogFlag::PCUhr ? LogFlag::Device
                                                               : 0;
        const std::optional<int> ahead = ClockAhead(waiting, otherSource);
        if (row.HasZeit() && ahead) add(times, row.Zeit + nullZeit_ + *ahead, row);
        if (row.ChipStempel < Zeit::Keine) add(punches, row.ChipStempel, row);
    }
    if (times.empty()) return;
    const auto order = [](const TSeen& seen) { return std::pair(seen.At, seen.Row->IdNr); };
    std::ranges::sort(times, {}, order);
    std::ranges::sort(punches, {}, order);

    double now = std::max(times.back().At, punches.back().At);
    if (now_.isValid() && waiting.Lesezeit.isValid()) {
        now = std::max(now, double(waiting.Lesezeit.msecsTo(now_)) / 1000);
    }
    const TTable probable = Probabilities(times, punches, now);
    for (std::size_t j = 0; j < punches.size(); ++j) {
        if (punches[j].Row->HasZeit()) continue;
        std::size_t best = 0;
        for (std::size_t i = 0; i < times.size(); ++i) {
            if (probable[i][j] > probable[best][j]) best = i;
        }
        // An arm and its body are one. Of two people at that moment it has to be likely which.
        double sameMoment = 0, others = 0;
        for (std::size_t i = 0; i < times.size(); ++i) {
            if (std::abs(times[i].At - times[best].At) >= SameMoment) continue;
            sameMoment += probable[i][j];
            others += std::accumulate(probable[i].begin(), probable[i].end(), -probable[i][j]);
        }
        const bool isClear = others < .5 || probable[best][j] >= Likely;
        const TLogRow& time = *times[best].Row;
        const bool isTaken =
            time.IsAssigned() || std::ranges::any_of(pairs, [&](const TPair& pair) {
                return pair.Time.IdNr == time.IdNr;
            });
        if (!isTaken && isClear && sameMoment >= Certain) pairs.push_back({time, *punches[j].Row});
    }

    if (!now_.isValid()) return;
    const auto isFree = [&](const TLogRow& row) {
        return !row.IsAssigned() && std::ranges::none_of(pairs, [&](const TPair& pair) {
            return pair.Time.IdNr == row.IdNr;
        });
    };
    for (std::size_t j = 0; j < punches.size(); ++j) {
        const TLogRow& punch = *punches[j].Row;
        const bool isPaired = std::ranges::any_of(
            pairs, [&](const TPair& pair) { return pair.Punch.IdNr == punch.IdNr; });
        if (punch.HasZeit() || isPaired || now - punches[j].At < Patience) continue;
        const TLogRow* likeliest = nullptr;
        for (double most = 0; const TSeen& time : times) {
            double own = 0, sameMoment = 0;
            for (std::size_t i = 0; i < times.size(); ++i) {
                if (&times[i] == &time) own = probable[i][j];
                if (std::abs(times[i].At - time.At) < SameMoment) sameMoment += probable[i][j];
            }
            if (own <= most || sameMoment < Guess || !isFree(*time.Row)) continue;
            most = own;
            likeliest = time.Row;
        }
        if (likeliest) pairs.push_back({*likeliest, punch, true});
    }
}
