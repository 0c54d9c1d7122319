#include "finish/timing/log/PunchTimes.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <span>

// What people do, as probabilities and seconds. Half or twice as much hardly changes a result.
static constexpr double Alone = .1;       // a time has no punch, or a punch no time
static constexpr double AloneAgain = .5;  // nor has the next one: trials, or nobody takes the times
static constexpr double SameMoment = 1;   // an arm and the body behind it
static constexpr double PunchTakes = 1;   // for which the next runner waits
static constexpr double LongestWay = 100; // to the station, or below 0 by clocks that differ
static constexpr double LongestRest = 60; // of a runner who sits down before he punches
static constexpr double Tried = 180;      // a punch so long before the first time was a trial
static constexpr double Crowd = 5;        // times within ten seconds before and after
static constexpr double Certain = .98;    // below it, a time is marked as a guess
static constexpr double Clearly = .1;     // another time must be so much more probable

int Between(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

namespace {

// The time or the punch of a row. Moments are relative to now, and so below 0.
struct TSeen {
    const TLogRow* Row;
    int Clock;       // the code of a station, or the LogFlag of a time
    int Says;        // 1/100 s, by its own clock
    int Came;        // 1/100 s, when it came to the PC
    double At = 0;   // s, by the PC's clock
    double Line = 0; // s, when the runner with this punch probably crossed the line
    bool Counts = true;
    bool IsOpen = false;            // its partner may still change
    const TLogRow* Other = nullptr; // the punch that belongs to a time, or the reverse
    bool IsGuess = false;
};
using TAllSeen = std::span<TSeen>;

// Computes when each item happened. A device's clock may be hours off, but runs evenly: an item
// that took longer than others to arrive was delayed. A key press waits for some seconds at most; a
// larger difference means another PC.
void SetMoments(std::vector<TSeen>& all) {
    for (TSeen& seen : all) {
        const int latest = seen.Clock == LogFlag::PCUhr ? 5 * Zeit::Sekunde : Zeit::Minute;
        int late = 0;
        for (const TSeen& other : all) {
            if (other.Clock != seen.Clock) continue;
            const int later = Between(seen.Says - other.Says, seen.Came - other.Came);
            if (later < latest) late = std::max(late, later); // else the clock was set
        }
        seen.At = double(seen.Came - late) / Zeit::Sekunde;
    }
    std::ranges::sort(all, {},
                      [](const TSeen& seen) { return std::pair(seen.At, seen.Row->IdNr); });
}

// Where a device and a person at the space bar both take the times, each runner has two. Those of
// the device count, unless it has failed: between two of its times the space bar has taken three
// that it lacks. Compares when they came, since the clocks of two PCs may differ.
void LeaveOutSecondTimes(std::vector<TSeen>& times) {
    constexpr int Enough = 3;
    const auto isDevices = [](const TSeen& time) { return time.Clock == LogFlag::Device; };
    const auto isAlone = [&](const TSeen& time) {
        return std::ranges::none_of(times, [&](const TSeen& other) {
            return isDevices(other) && std::abs(other.Came - time.Came) < Zeit::Sekunde;
        });
    };
    if (std::ranges::none_of(times, isDevices)) return;
    for (auto from = times.begin(); from != times.end();) {
        const auto to = std::find_if(from, times.end(), isDevices);
        const bool hasFailed = std::count_if(from, to, isAlone) >= Enough;
        std::for_each(from, to, [&](TSeen& time) { time.Counts = hasFailed; });
        from = to == times.end() ? to : to + 1;
    }
}

// --- How probable it is that a time and a punch belong together ---

using TTable = std::vector<std::vector<double>>; // by time and punch

TTable Table(std::size_t times, std::size_t punches) {
    return {times, std::vector<double>(punches)};
}

// What a person has assigned isn't paired anew.
bool CanBePair(const TLogRow& time, const TLogRow& punch) {
    const bool isSaid = time.SaidBy() == TSaidBy::Person || punch.SaidBy() == TSaidBy::Person;
    return time.IdNr == punch.IdNr || !isSaid;
}

// The distribution of a moment that usually is at middle: the share of people who have reached it
// by then, and the density at that moment.
struct TUsual {
    double Share, Density;
    TUsual(double at, double middle, double spread)
        : Share(1 / (1 + std::exp((middle - at) / spread))),
          Density(Share * (1 - Share) / spread) {}
};

struct TWeights {
    std::vector<double> Alone, AloneAgain; // by time
    TTable Pair;
};

TWeights Weigh(TAllSeen times, TAllSeen punches, double share, double way, double spread) {
    const std::size_t n = times.size(), m = punches.size();
    std::vector<TUsual> turns;  // when the runner before has punched
    std::map<int, double> last; // at each station
    for (const TSeen& punch : punches) {
        const auto [before, isFirst] = last.emplace(punch.Clock, punch.At - LongestWay);
        turns.emplace_back(punch.At - std::exchange(before->second, punch.At), PunchTakes,
                           PunchTakes / 5);
    }
    TWeights weights{std::vector<double>(n), std::vector<double>(n), Table(n, m)};
    for (std::size_t i = 0; i < n; ++i) {
        const bool isAgain = i > 0 && times[i].At - times[i - 1].At < SameMoment;
        const double punch = share * (1 - (isAgain ? AloneAgain : Alone));
        const double isThere = TUsual(-times[i].At, way, spread).Share;
        weights.Alone[i] = 1 - punch * isThere;
        weights.AloneAgain[i] = 1 - share * (1 - AloneAgain) * isThere;
        for (std::size_t j = 0; j < m; ++j) {
            const double since = punches[j].At - times[i].At;
            const bool isNear = std::abs(since - way) < 10 * (spread + PunchTakes);
            if (!isNear || !CanBePair(*times[i].Row, *punches[j].Row)) continue;
            const TUsual there(since, way, spread);
            const double density = there.Density * turns[j].Share + there.Share * turns[j].Density;
            weights.Pair[i][j] = punch * 60 * density; // per minute
        }
    }
    return weights;
}

struct TProbable {
    TTable Pair;
    double Way = 0;
    double All = 0; // likelihood of these moments
};

// Returns the usual way if the beam has failed, else std::nullopt. Many punches in a row without a
// time would fit others at some distance, so the pairs before them tell the way.
std::optional<double> WayBeforeFailure(TAllSeen times, TAllSeen punches) {
    constexpr int failed = 10;
    std::vector<double> ways;
    int alone = 0;
    for (const TSeen& punch : punches) {
        const auto own = std::ranges::find(times, punch.Row, &TSeen::Row);
        if (own != times.end()) {
            ways.push_back(punch.At - own->At);
            alone = 0;
        } else if (++alone == failed && !ways.empty()) {
            const auto middle = ways.begin() + std::ssize(ways) / 2;
            std::ranges::nth_element(ways, middle);
            return *middle;
        }
    }
    return {};
}

// Runs the forward-backward algorithm for a station at every distance, at which that share of the
// people punches.
TProbable CompareOrders(TAllSeen times, TAllSeen punches, double share = 1) {
    const std::size_t n = times.size(), m = punches.size();
    TProbable sum{Table(n, m)};
    TTable before = Table(n + 1, m + 1);
    const std::optional<double> usual = WayBeforeFailure(times, punches);
    const double last = usual.value_or(LongestWay);
    for (double way = usual.value_or(-LongestWay), spread = 0; way <= last; way += 3 * spread) {
        spread = .2 + std::abs(way) / 15;
        const auto [alone, aloneAgain, pair] = Weigh(times, punches, share, way, spread);
        // Between two pairs, punches without a time come first, so that each order counts once.
        std::vector<double> timeAlone(m + 1);
        for (std::size_t i = 0; i <= n; ++i) {
            double together = 0, punchAlone = 0;
            for (std::size_t j = 0; j <= m; ++j) {
                punchAlone = together * Alone + punchAlone * AloneAgain;
                together = i == 0 || j == 0 ? i == j : before[i - 1][j - 1] * pair[i - 1][j - 1];
                if (i > 0) {
                    timeAlone[j] = (before[i - 1][j] - timeAlone[j]) * alone[i - 1] +
                                   timeAlone[j] * aloneAgain[i - 1];
                }
                before[i][j] = together + punchAlone + timeAlone[j];
            }
        }
        sum.All += before[n][m];
        sum.Way += way * before[n][m];

        std::vector<double> after(m + 1);
        std::ranges::fill(timeAlone, 0);
        for (std::size_t i = n + 1; i-- > 0;) {
            double punchAlone = 0, behind = 0;
            for (std::size_t j = m + 1; j-- > 0;) {
                double together = i == n && j == m;
                if (i < n && j < m) {
                    together = pair[i][j] * behind;
                    sum.Pair[i][j] += before[i][j] * together;
                }
                behind = after[j];
                const double next = together + (i < n ? alone[i] * timeAlone[j] : 0);
                after[j] = next + Alone * punchAlone;
                punchAlone = next + AloneAgain * punchAlone;
                timeAlone[j] = together + (i < n ? aloneAgain[i] * timeAlone[j] : 0);
            }
        }
    }
    sum.Way /= sum.All;
    for (std::vector<double>& row : sum.Pair) {
        for (double& probability : row) probability /= sum.All;
    }
    return sum;
}

// Several stations mostly are at the same distance. If that is very unlikely, moves their punches
// as if they were.
TProbable CompareStations(TAllSeen times, std::vector<TSeen>& punches) {
    const TProbable same = CompareOrders(times, punches);
    std::map<int, std::vector<TSeen>> stations;
    for (const TSeen& punch : punches) stations[punch.Clock].push_back(punch);
    if (stations.size() < 2) return same;
    std::vector<TSeen> moved;
    std::optional<double> first;
    for (auto& [clock, own] : stations) {
        const double share = double(own.size()) / double(punches.size());
        const double way = CompareOrders(times, own, share).Way;
        if (!first) first = way;
        for (TSeen& punch : own) punch.At -= way - *first;
        moved.insert(moved.end(), own.begin(), own.end());
    }
    std::ranges::stable_sort(moved, {}, &TSeen::At);
    TProbable other = CompareOrders(times, moved);
    if (other.All < 100 * same.All) return same;
    punches = moved;
    return other;
}

struct TPair {
    TSeen *Time, *Punch;
    bool IsGuess;
};

// Returns the pairs that are most probably right as a whole and keep the order. A punch without a
// time can be right too. Settled pairs stay, and only tell the order.
std::vector<TPair> MostProbable(TAllSeen times, TAllSeen punches, const TTable& probable) {
    const std::size_t n = times.size(), m = punches.size();
    TTable right = Table(n, m), most = Table(n + 1, m + 1); // the best sum from there on
    for (std::size_t j = 0; j < m; ++j) {
        double alone = 1;
        for (std::size_t i = 0; i < n; ++i) alone -= probable[i][j];
        for (std::size_t i = 0; i < n; ++i) {
            const bool isOpen = times[i].IsOpen && punches[j].IsOpen;
            const bool isSo = times[i].Row == punches[j].Row;
            const bool canBe = isOpen || isSo;
            right[i][j] = canBe ? probable[i][j] - alone + (isSo ? Clearly : 0) : 0;
        }
    }
    for (std::size_t i = n; i-- > 0;) {
        for (std::size_t j = m; j-- > 0;) {
            most[i][j] =
                std::max({most[i + 1][j], most[i][j + 1], most[i + 1][j + 1] + right[i][j]});
        }
    }
    std::vector<TPair> pairs;
    for (std::size_t i = 0, j = 0; i < n && j < m;) {
        if (most[i][j] == most[i + 1][j]) {
            ++i;
        } else if (most[i][j] == most[i][j + 1]) {
            ++j;
        } else {
            double sameMoment = 0;
            for (std::size_t k = 0; k < n; ++k) {
                const bool isSame = std::abs(times[k].At - times[i].At) < SameMoment;
                sameMoment += isSame ? probable[k][j] : 0;
            }
            pairs.push_back({&times[i++], &punches[j++], sameMoment < Certain});
        }
    }
    return pairs;
}

// Returns a time for a punch that is left over, or nullptr. If the runner sat down before he
// punched, the last free time is his. In a crowd he more likely ducked below the beam. If the PC
// has missed his punch, it has missed his time too.
TSeen* TimeOfRested(TAllSeen times, const TSeen& punch) {
    if (punch.Row->ChipCnt & LogFlag::OfCard) return nullptr;
    const auto crowd = double(std::ranges::count_if(
        times, [&](const TSeen& time) { return std::abs(punch.Line - time.At) < 10; }));
    for (std::size_t i = times.size(); i-- > 0;) {
        const double rest = punch.Line - times[i].At;
        const bool isBody = i > 0 && times[i].At - times[i - 1].At < SameMoment;
        const bool isFree = times[i].IsOpen && !times[i].Other;
        if (rest <= 0 || isBody || !isFree || !CanBePair(*times[i].Row, *punch.Row)) continue;
        return rest < LongestRest && crowd < Crowd ? &times[i] : nullptr;
    }
    return nullptr;
}

void Join(TSeen& time, TSeen& punch, bool isGuess) {
    time.Other = punch.Row;
    punch.Other = time.Row;
    time.IsGuess = isGuess;
}

// Gives the punches their times.
void FindPairs(TAllSeen times, std::vector<TSeen>& punches) {
    const TProbable probable = CompareStations(times, punches);
    const std::vector<TPair> pairs = MostProbable(times, punches, probable.Pair);
    for (const auto& [time, punch, isGuess] : pairs) Join(*time, *punch, isGuess);
    for (TSeen& punch : punches) {
        punch.Line = punch.At - probable.Way;
        if (punch.Other || !punch.IsOpen) continue;
        if (TSeen* const time = TimeOfRested(times, punch)) {
            Join(*time, punch, true);
            continue;
        }
        // This runner has kept the order too.
        const auto next = std::ranges::upper_bound(pairs, &punch, {}, &TPair::Punch);
        if (next != pairs.end()) punch.Line = std::min(punch.Line, next->Time->At);
        if (next != pairs.begin()) punch.Line = std::max(punch.Line, next[-1].Time->At);
    }
}

// --- Changing the rows ---

void SetFlag(TLogRow& row, int flag, bool isSet) {
    row.ChipCnt = isSet ? row.ChipCnt | flag : row.ChipCnt & ~flag;
}

TLogRow WithPunch(const TSeen& time) {
    TLogRow row = *time.Row;
    if (time.Other != time.Row && (time.Other || row.IsAssigned())) {
        row.Assignment() = time.Other ? TLogAssignment(*time.Other) : TLogAssignment();
        row.ChipCnt &= LogFlag::Taken;
        row.FCode = LogFehler::Unchecked;
    }
    SetFlag(row, LogFlag::Merged, time.Other);
    SetFlag(row, LogFlag::Guessed, time.Other && time.IsGuess);
    return row;
}

// Computes the time of a punch without one, by the clock of the taken time before it, or else of
// the first one. A punch long before that was a trial.
TLogRow WithoutTime(const TSeen& punch, TAllSeen times) {
    TLogRow row = *punch.Row;
    if (row.IsTaken()) {
        row = {};
        row.Assignment() = *punch.Row;
        row.Lesezeit = row.StempelLesezeit;
    }
    const auto next = std::ranges::upper_bound(times, punch.Line, {}, &TSeen::At);
    const bool isNew = !row.HasZeit() || punch.At >= -TPunchTimes::StaysOpen;
    if (!isNew || times.front().At - punch.Line > Tried) return row;
    const TSeen& other = next == times.begin() ? *next : next[-1];
    const int zeit = other.Row->Zeit + qRound((punch.Line - other.At) * Zeit::Sekunde);
    if (std::abs(zeit - row.Zeit) < Zeit::Sekunde) return row;
    row.Zeit = zeit;
    row.ChipCnt = LogFlag::Guessed | (row.ChipCnt & LogFlag::OfCard);
    row.FCode = LogFehler::Unchecked;
    return row;
}

} // namespace

TPunchTimes::TPunchTimes(std::vector<TLogRow> last, int nullZeit, QDateTime now)
    : last_(std::move(last)), nullZeit_(nullZeit), now_(std::move(now)) {
    if (now_.isValid()) return;
    for (const TLogRow& row : last_) now_ = std::max({now_, row.Lesezeit, row.StempelLesezeit});
}

const TLogRow* TPunchTimes::LastTime() const {
    const auto time = std::ranges::find_if(last_, [](const TLogRow& row) {
        return row.IsTaken() && !(row.ChipCnt & LogFlag::Typed) && row.Lesezeit.isValid();
    });
    return time == last_.end() ? nullptr : &*time;
}

std::optional<int> TPunchTimes::ClockAhead(const TLogRow& punch) const {
    const TLogRow* const time = LastTime();
    if (!time || !punch.StempelLesezeit.isValid()) return {};
    const qint64 way = time->Lesezeit.msecsTo(punch.StempelLesezeit) / 10;
    return Between(time->Zeit + nullZeit_ + static_cast<int>(way % Zeit::Tag), punch.ChipStempel);
}

std::vector<TRowChange> TPunchTimes::Changes() const {
    const TLogRow* const last = LastTime();
    if (!last) return {};
    const auto fromNow = [this](const QDateTime& came) {
        return static_cast<int>(now_.msecsTo(came) / 10);
    };
    std::vector<TSeen> times, punches;
    for (const TLogRow& row : last_) {
        if (row.IsTaken() && row.Lesezeit.isValid()) {
            // People type a time later, and read it from the same clock.
            const bool isTyped = row.ChipCnt & LogFlag::Typed;
            times.push_back({&row, (isTyped ? *last : row).ChipCnt & LogFlag::Taken, row.Zeit,
                             isTyped ? fromNow(last->Lesezeit) + row.Zeit - last->Zeit
                                     : fromNow(row.Lesezeit)});
        }
        if (row.ChipStempel < Zeit::Keine && row.StempelLesezeit.isValid()) {
            punches.push_back({&row, row.CodeNr, row.ChipStempel, fromNow(row.StempelLesezeit)});
        }
    }
    LeaveOutSecondTimes(times);
    SetMoments(times);
    SetMoments(punches);
    const auto others = std::ranges::stable_partition(times, &TSeen::Counts);
    const TAllSeen counting(times.begin(), others.begin());

    // Older rows may be cut off. A punch near the cut stays as it is: its time may be among them.
    const double whole =
        last_.size() < Rows ? -INFINITY : counting.front().At + StaysOpen + LongestRest;
    for (TSeen& punch : punches) {
        const bool isSettled = punch.At < -StaysOpen && (punch.Row->IsTaken() || punch.At < whole);
        punch.IsOpen = punch.Row->SaidBy() != TSaidBy::Person && !isSettled;
    }
    for (TSeen& time : times) {
        const auto own = std::ranges::find(punches, time.Row, &TSeen::Row);
        time.IsOpen = own == punches.end() ? !time.Row->IsAssigned() : own->IsOpen;
    }

    // If a person has typed the number for a time in a group, its runner has changed places behind
    // the line. Such times are left out, since they don't tell the order of the others.
    std::set<const TLogRow*> typed;
    for (const TSeen& time : counting) {
        const bool isSaid = time.Row->SaidBy() == TSaidBy::Person;
        const bool isWithOthers = std::ranges::any_of(counting, [&](const TSeen& other) {
            return other.IsOpen && std::abs(other.Row->Zeit - time.Row->Zeit) <= TLogRow::Near;
        });
        if (isSaid && isWithOthers && time.Row->ChipStempel < Zeit::Keine) typed.insert(time.Row);
    }
    const auto isTyped = [&](const TSeen& seen) { return typed.contains(seen.Row); };
    std::erase_if(punches, isTyped);
    const auto left = std::ranges::stable_partition(counting, std::not_fn(isTyped));
    const TAllSeen ordered(counting.begin(), left.begin());

    FindPairs(ordered, punches);

    std::vector<TRowChange> changes;
    const auto add = [&](const TLogRow& before, const std::optional<TLogRow>& after) {
        if (before != after) changes.push_back({before, after});
    };
    for (const TSeen& time : times) {
        if (time.IsOpen) add(*time.Row, WithPunch(time));
    }
    for (const TSeen& punch : punches) {
        const bool hasOwnRow = !punch.Row->IsTaken();
        if (punch.Other && hasOwnRow) add(*punch.Row, {});
        if (punch.IsOpen && !punch.Other) {
            add(hasOwnRow ? *punch.Row : TLogRow(), WithoutTime(punch, ordered));
        }
    }
    return changes;
}
