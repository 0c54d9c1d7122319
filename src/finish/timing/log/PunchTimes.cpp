#include "finish/timing/log/PunchTimes.h"

#include <algorithm>
#include <cmath>
#include <span>

// What people do, in shares of one and in seconds.
static constexpr double Alone = .1;      // who crosses the line and doesn't punch, or ducks below it
static constexpr double AloneAgain = .5; // and the next one too: tests of the beam, or none works
static constexpr double SameMoment = 1;  // of an arm and its body
static constexpr double PunchTakes = 1;  // the next one waits as long
static constexpr double Contactless = -1.5; // the shortest way: cards are read before the line
static constexpr double LongestWay = 100;
static constexpr double LongestRest = 180; // of who sits down before he punches
static constexpr double Crowds[]{.7, 1.4}; // people differ less or more than usual
static constexpr double Certain = .95;     // enough for a time that isn't marked as a guess

int Between(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

TPunchTimes::TPunchTimes(std::vector<TLogRow> last, int nullZeit, QDateTime now)
    : last_(std::move(last)), nullZeit_(nullZeit), now_(std::move(now)) {
    if (now_.isValid()) return;
    for (const TLogRow& row : last_) {
        for (const QDateTime& came : {row.Lesezeit, row.StempelLesezeit}) {
            if (!now_.isValid() || came > now_) now_ = came;
        }
    }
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
    const auto way = static_cast<int>(time->Lesezeit.msecsTo(punch.StempelLesezeit) / 10 % Zeit::Tag);
    return Between(time->Zeit + nullZeit_ + way, punch.ChipStempel);
}

namespace {

// A time or a punch.
struct TSeen {
    const TLogRow* Row;
    int Clock; // the code of its station, or the LogFlag of a time
    int Says;  // time of day
    int Came;  // to the PC
    double At = 0; // s, as the PC's clock was; this and Came from now on, so they are below 0
    bool Counts = true;
    bool IsOpen = false;
    double Way = 0;                 // of its station
    const TLogRow* Other = nullptr; // whose punch or time it gets
    bool IsGuess = true;
};
using TAllSeen = std::span<TSeen>;

// The clocks of devices may be hours off, but each goes evenly: what came later than it says came
// late.
void SetMoments(std::vector<TSeen>& all) {
    for (TSeen& seen : all) {
        int late = 0;
        for (const TSeen& other : all) {
            const int later = other.Clock == seen.Clock
                                  ? Between(seen.Says - other.Says, seen.Came - other.Came)
                                  : 0;
            if (later < Zeit::Minute) late = std::max(late, later);
        }
        seen.At = double(seen.Came - late) / Zeit::Sekunde;
    }
    std::ranges::sort(all, {}, [](const TSeen& seen) {
        return std::tuple(seen.Row->IsTaken() ? 0 : seen.Clock, seen.At, seen.Row->IdNr);
    });
}

// Where a device and somebody at the space bar both take the times, everybody has two. The device's
// count, unless it has failed: between two of its times the space bar has taken three at which the
// device had none. Gives those that count.
TAllSeen LeaveOutSecondTimes(std::vector<TSeen>& times) {
    constexpr int Enough = 3;
    const auto isDevices = [](const TSeen& time) { return time.Clock == LogFlag::Device; };
    const auto isSpaceBars = [](const TSeen& time) { return time.Clock == LogFlag::PCUhr; };
    const auto isAlone = [&](const TSeen& time) {
        return isSpaceBars(time) && std::ranges::none_of(times, [&](const TSeen& other) {
                   return isDevices(other) && std::abs(other.Came - time.Came) < Zeit::Sekunde;
               });
    };
    if (std::ranges::none_of(times, isDevices)) return times;
    for (auto from = times.begin(); from != times.end();) {
        const auto to = std::find_if(from, times.end(), isDevices);
        const bool hasFailed = std::count_if(from, to, isAlone) >= Enough;
        std::for_each(from, to, [&](TSeen& time) { time.Counts = hasFailed || !isSpaceBars(time); });
        from = to == times.end() ? to : to + 1;
    }
    return {times.begin(), std::ranges::stable_partition(times, &TSeen::Counts).begin()};
}

// What people have typed is certain.
bool CanBePair(const TLogRow& time, const TLogRow& punch) {
    return time.IdNr == punch.IdNr || !(time.IsByHand() || punch.IsByHand());
}

// Of a moment that is usually at the middle: the share of people who have had it by then, and how
// many have it just then.
struct TUsual {
    double Share, Density;
    TUsual(double at, double middle, double spread)
        : Share(1 / (1 + std::exp((middle - at) / spread))),
          Density(Share * (1 - Share) / spread) {}
};

using TTable = std::vector<std::vector<double>>; // by time and punch

TTable Table(std::size_t times, std::size_t punches) {
    return {times, std::vector<double>(punches)};
}

// How probable each pair is, of the punches of one station. This is the forward-backward algorithm.
class TOrders {
public:
    TOrders(TAllSeen times, TAllSeen punches)
        : times_(times), punches_(punches), n_(times.size()), m_(punches.size()), sum_(Table(n_, m_)),
          before_(Table(n_ + 1, m_ + 1)), after_(before_), pair_(Table(n_, m_)), alone_(n_),
          aloneAgain_(n_) {
        for (std::size_t j = 0; j < m_; ++j) { // he punches once the one before him has done so
            const double last = j > 0 ? punches[j].At - punches[j - 1].At : LongestWay;
            turns_.emplace_back(last, PunchTakes, PunchTakes / 2);
        }
        for (const double crowd : Crowds) {
            for (double way = Contactless, spread = 0; way < LongestWay; way += 2 * spread) {
                spread = crowd * (.2 + std::max(way, 0.) / 15);
                Weigh(way, spread);
                // The wider the spread, the fewer ways stand for all. Most stations are near the
                // line.
                Add(way, crowd / (10 + way));
            }
        }
    }
    double Probability(std::size_t time, std::size_t punch) const { return sum_[time][punch] / all_; }
    double Way() const { return way_ / all_; }

private:
    void Weigh(double way, double spread) {
        for (std::size_t i = 0; i < n_; ++i) {
            const double at = times_[i].At;
            const bool isAgain = i > 0 && at - times_[i - 1].At < SameMoment;
            const double punches = 1 - (isAgain ? AloneAgain : Alone);
            const double hasTurn = TUsual(-at, way, spread).Share;
            alone_[i] = 1 - punches * hasTurn;
            aloneAgain_[i] = 1 - (1 - AloneAgain) * hasTurn;
            for (std::size_t j = 0; j < m_; ++j) {
                const double since = punches_[j].At - at;
                const bool isNear = std::abs(since - way) < 20 * (spread + PunchTakes);
                pair_[i][j] = 0;
                if (!isNear || !CanBePair(*times_[i].Row, *punches_[j].Row)) continue;
                const TUsual there(since, way, spread);
                const TUsual& turn = turns_[j];
                pair_[i][j] = punches * 60 * // within a minute
                              (there.Density * turn.Share + there.Share * turn.Density);
            }
        }
    }

    // All orders of those before and after each pair. Of those alone between two pairs the punches
    // come first, so each order counts once.
    void Add(double way, double share) {
        std::vector<double> timesAlone(m_ + 1);
        for (std::size_t i = 0; i <= n_; ++i) {
            double last = 0, punchesAlone = 0;
            for (std::size_t j = 0; j <= m_; ++j) {
                punchesAlone = last * Alone + punchesAlone * AloneAgain;
                last = i > 0 && j > 0 ? before_[i - 1][j - 1] * pair_[i - 1][j - 1] : 0;
                if (i == 0 && j == 0) last = share;
                if (i > 0) {
                    timesAlone[j] = (before_[i - 1][j] - timesAlone[j]) * alone_[i - 1] +
                                    timesAlone[j] * aloneAgain_[i - 1];
                }
                before_[i][j] = last + punchesAlone + timesAlone[j];
            }
        }
        std::ranges::fill(timesAlone, 0);
        for (std::size_t i = n_ + 1; i-- > 0;) {
            double punchesAlone = 0;
            for (std::size_t j = m_ + 1; j-- > 0;) {
                const double next = i < n_ && j < m_ ? pair_[i][j] * after_[i + 1][j + 1]
                                                     : double(i == n_ && j == m_);
                const double others = next + (i < n_ ? alone_[i] * timesAlone[j] : 0);
                after_[i][j] = others + Alone * punchesAlone;
                punchesAlone = others + AloneAgain * punchesAlone;
                timesAlone[j] = next + (i < n_ ? aloneAgain_[i] * timesAlone[j] : 0);
            }
        }
        all_ += before_[n_][m_];
        way_ += way * before_[n_][m_];
        for (std::size_t i = 0; i < n_; ++i) {
            for (std::size_t j = 0; j < m_; ++j) {
                sum_[i][j] += before_[i][j] * pair_[i][j] * after_[i + 1][j + 1];
            }
        }
    }

    TAllSeen times_, punches_;
    std::size_t n_, m_;
    TTable sum_, before_, after_, pair_;
    std::vector<double> alone_, aloneAgain_;
    std::vector<TUsual> turns_;
    double all_ = 0, way_ = 0;
};

struct TPair {
    double Probability;
    TSeen *Time, *Punch;
    bool IsGuess;
};

// The pairs that may be made of the punches of a station.
void AddPairs(TAllSeen times, TAllSeen punches, std::vector<TPair>& pairs) {
    const TOrders orders(times, punches);
    for (std::size_t j = 0; j < punches.size(); ++j) {
        punches[j].Way = orders.Way();
        for (std::size_t i = 0; punches[j].IsOpen && i < times.size(); ++i) {
            if (!times[i].IsOpen) continue;
            double sameMoment = 0; // it may be an arm and its body
            for (std::size_t k = 0; k < times.size(); ++k) {
                const bool isSame = std::abs(times[k].At - times[i].At) < SameMoment;
                if (isSame) sameMoment += orders.Probability(k, j);
            }
            double probability = orders.Probability(i, j);
            // Who has sat down before he punches keeps no order.
            const double rest = punches[j].At - times[i].At - orders.Way();
            const bool isAgain = i > 0 && times[i].At - times[i - 1].At < SameMoment;
            if (rest > 0 && !isAgain) probability += std::max(0., 1 - rest / LongestRest) / 1000;
            if (probability > 0) {
                pairs.push_back({probability, &times[i], &punches[j], sameMoment < Certain});
            }
        }
    }
}

void SetFlag(int flag, bool isSet, TLogRow& row) {
    row.ChipCnt = isSet ? row.ChipCnt | flag : row.ChipCnt & ~flag;
}

// The row of a time with the punch that belongs to it, or none.
TLogRow WithPunch(const TSeen& time) {
    TLogRow row = *time.Row;
    if (time.Other != time.Row && (time.Other || row.IsAssigned())) {
        row.Assignment() = time.Other ? TLogAssignment(*time.Other) : TLogAssignment();
        row.ChipCnt &= LogFlag::Taken;
        row.FCode = row.ChipNr > 0 && row.StartNr <= 0 ? LogFehler::Chip : LogFehler::Unchecked;
        SetFlag(LogFlag::Merged, time.Other, row);
    }
    SetFlag(LogFlag::Guessed, time.Other && time.IsGuess, row);
    return row;
}

} // namespace

std::vector<TRowChange> TPunchTimes::Changes() const {
    const auto toNow = [this](const QDateTime& came) {
        return static_cast<int>(now_.msecsTo(came) / 10);
    };
    const TLogRow* const last = LastTime();
    if (!last) return {};
    std::vector<TSeen> times, punches;
    for (const TLogRow& row : last_) {
        if (row.IsTaken() && row.Lesezeit.isValid()) {
            const bool isTyped = row.ChipCnt & LogFlag::Typed; // later, by the same clock
            times.push_back({&row, (isTyped ? *last : row).ChipCnt & LogFlag::Taken,
                             row.Zeit + nullZeit_,
                             isTyped ? toNow(last->Lesezeit) + Between(last->Zeit, row.Zeit)
                                     : toNow(row.Lesezeit)});
        }
        if (row.ChipStempel < Zeit::Keine && row.StempelLesezeit.isValid()) {
            punches.push_back({&row, row.CodeNr, row.ChipStempel, toNow(row.StempelLesezeit)});
        }
    }
    SetMoments(times);
    SetMoments(punches);
    const TAllSeen counting = LeaveOutSecondTimes(times);
    // Of a group that is cut off anybody would get the last time.
    const double whole = last_.size() < Rows ? -INFINITY : counting.front().At + StaysOpen;
    for (TSeen& punch : punches) {
        const double from = punch.Row->IsTaken() ? -StaysOpen : whole;
        punch.IsOpen = !punch.Row->IsByHand() && punch.At >= from;
    }
    for (TSeen& time : times) {
        const auto own = std::ranges::find(punches, time.Row, &TSeen::Row);
        time.IsOpen = own == punches.end() ? !time.Row->IsAssigned() : own->IsOpen;
    }

    std::vector<TPair> pairs;
    for (auto from = punches.begin(); from != punches.end();) {
        const auto to = std::find_if(from, punches.end(),
                                     [&](const TSeen& punch) { return punch.Clock != from->Clock; });
        AddPairs(counting, {from, to}, pairs);
        from = to;
    }
    std::ranges::stable_sort(pairs, std::greater(), &TPair::Probability);
    for (const auto& [probability, time, punch, isGuess] : pairs) {
        if (time->Other || punch->Other) continue;
        time->Other = punch->Row;
        punch->Other = time->Row;
        time->IsGuess = isGuess;
    }

    std::vector<TRowChange> changes;
    const auto add = [&](const TLogRow& before, const std::optional<TLogRow>& after) {
        if (before == after) return;
        changes.push_back({before, after});
    };
    for (const TSeen& time : times) {
        if (time.IsOpen) add(*time.Row, WithPunch(time));
    }
    for (const TSeen& punch : punches) {
        if (!punch.IsOpen) continue;
        TLogRow row = punch.Row->IsTaken() ? TLogRow() : *punch.Row;
        if (punch.Other) {
            if (row.IdNr > 0) add(row, {});
            continue;
        }
        const TLogRow before = row;
        row.Assignment() = *punch.Row;
        row.Lesezeit = punch.Row->StempelLesezeit;
        const double line = punch.At - punch.Way;
        if (line > counting.front().At && (punch.At >= -StaysOpen || !row.HasZeit())) {
            const TSeen& time = counting.back();
            const int zeit = time.Row->Zeit + qRound((line - time.At) * Zeit::Sekunde);
            if (std::abs(zeit - row.Zeit) >= Zeit::Sekunde) row.Zeit = zeit;
            SetFlag(LogFlag::Guessed, true, row);
        }
        add(before, row);
    }
    return changes;
}
