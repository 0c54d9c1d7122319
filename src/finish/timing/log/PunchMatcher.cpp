#include "finish/timing/log/PunchMatcher.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <map>
#include <set>
#include <span>

// Assumptions about runners. Half or twice the value hardly changes a result.
static constexpr double UnpairedProbability = .1; // a time has no punch, or a punch no time
// The probability that a time or punch is unpaired if the previous one is. Several in a row are
// likely: people test the station, or nobody takes the times.
static constexpr double UnpairedAgainProbability = .5;
static constexpr double SameMoment = 1;     // s; the beam detects an arm and then the body
static constexpr double PunchDuration = 1;  // s, while the next runner waits
static constexpr double LongestDelay = 100; // s, from line to station; below 0 if the clocks differ
static constexpr double LongestRest = 60;   // s; a runner may sit down before he punches
static constexpr double TrialLead = 180;    // s; a punch this long before the first time is a trial
static constexpr double CrowdSize = 5;      // times within ten seconds before and after
static constexpr double CertainProbability = .98; // below it, a time is marked as a guess
static constexpr double ChangeMargin = .1;        // another time must be so much more probable

int TimeOfDayDifference(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

namespace {

// A finish time or finish punch from a log row. Moments are negative: they count back from
// TPunchMatcher::asOf_.
struct TObservation {
    const TLogRow* Row;
    int Clock;             // the code of a station, or the LogFlag of a time
    int DeviceTime;        // 1/100 s, by its own clock
    int ReceivedAt;        // 1/100 s, when it came to the PC
    double Moment = 0;     // s, by the PC's clock
    double LineMoment = 0; // s, when the runner with this punch probably crossed the line
    bool Counts = true;
    bool IsOpen = false;              // its partner may still change
    const TLogRow* Partner = nullptr; // the punch that belongs to a time, or the reverse
    bool IsGuess = false;
};
using TObservations = std::span<TObservation>;

// Estimates when each time was taken or each punch made. A device's clock may be hours off, but
// runs evenly. So an item that took longer to arrive than others from the same clock was delayed by
// the difference.
void ComputeMomentsAndSort(std::vector<TObservation>& all) {
    for (TObservation& seen : all) {
        const int maxDelay = seen.Clock == LogFlag::PCUhr ? 5 * Zeit::Sekunde : Zeit::Minute;
        int delay = 0;
        for (const TObservation& other : all) {
            if (other.Clock != seen.Clock) continue;
            const int extraDelay = TimeOfDayDifference(seen.DeviceTime - other.DeviceTime,
                                                       seen.ReceivedAt - other.ReceivedAt);
            if (extraDelay < maxDelay)
                delay = std::max(delay, extraDelay); // a longer delay means that the clock was set
        }
        seen.Moment = double(seen.ReceivedAt - delay) / Zeit::Sekunde;
    }
    std::ranges::sort(
        all, {}, [](const TObservation& seen) { return std::pair(seen.Moment, seen.Row->IdNr); });
}

// If a device and the space bar both take times, only the device's times count. But if the device
// has missed three of the space bar's times in a row, it has failed, and the space bar's times
// count. Compares when the times arrived, since the clocks that took them may differ.
void PreferDeviceTimes(std::vector<TObservation>& times) {
    constexpr int Enough = 3;
    const auto isDevices = [](const TObservation& time) { return time.Clock == LogFlag::Device; };
    const auto isAlone = [&](const TObservation& time) {
        return std::ranges::none_of(times, [&](const TObservation& other) {
            return isDevices(other) && std::abs(other.ReceivedAt - time.ReceivedAt) < Zeit::Sekunde;
        });
    };
    if (std::ranges::none_of(times, isDevices)) return;
    for (auto from = times.begin(); from != times.end();) {
        const auto nextDeviceTime = std::find_if(from, times.end(), isDevices);
        const bool hasFailed = std::count_if(from, nextDeviceTime, isAlone) >= Enough;
        std::for_each(from, nextDeviceTime, [&](TObservation& time) { time.Counts = hasFailed; });
        from = nextDeviceTime == times.end() ? nextDeviceTime : nextDeviceTime + 1;
    }
}

// --- How probable it is that a time and a punch belong together ---

using TTable = std::vector<std::vector<double>>; // by time and punch

TTable ZeroTable(std::size_t times, std::size_t punches) {
    return {times, std::vector<double>(punches)};
}

// A time or punch that a person has assigned isn't paired anew.
bool RespectsManualPairs(const TLogRow& time, const TLogRow& punch) {
    const bool isByPerson =
        time.AssignedBy() == TAssignedBy::Person || punch.AssignedBy() == TAssignedBy::Person;
    return time.IdNr == punch.IdNr || !isByPerson;
}

// The share of runners up to `at`, and the density there, in a logistic distribution around
// `middle`.
struct TMomentDistribution {
    double Share, Density;
    TMomentDistribution(double at, double middle, double spread)
        : Share(1 / (1 + std::exp((middle - at) / spread))),
          Density(Share * (1 - Share) / spread) {}
};

struct TWeights {
    std::vector<double> Alone, AloneAgain; // by time
    TTable Pair;
};

TWeights ComputeWeights(TObservations times, TObservations punches, double punchingShare,
                        double delay, double spread) {
    const std::size_t n = times.size(), m = punches.size();
    std::vector<TMomentDistribution> turns; // when the previous runner has finished punching
    std::map<int, double> last;             // moment of the last punch at each station
    for (const TObservation& punch : punches) {
        const auto [before, isFirst] = last.emplace(punch.Clock, punch.Moment - LongestDelay);
        turns.emplace_back(punch.Moment - std::exchange(before->second, punch.Moment),
                           PunchDuration, PunchDuration / 5);
    }
    TWeights weights{std::vector<double>(n), std::vector<double>(n), ZeroTable(n, m)};
    for (std::size_t i = 0; i < n; ++i) {
        const bool isAgain = i > 0 && times[i].Moment - times[i - 1].Moment < SameMoment;
        const double punch =
            punchingShare * (1 - (isAgain ? UnpairedAgainProbability : UnpairedProbability));
        const double isThere = TMomentDistribution(-times[i].Moment, delay, spread).Share;
        weights.Alone[i] = 1 - punch * isThere;
        weights.AloneAgain[i] = 1 - punchingShare * (1 - UnpairedAgainProbability) * isThere;
        for (std::size_t j = 0; j < m; ++j) {
            const double since = punches[j].Moment - times[i].Moment;
            const bool isNear = std::abs(since - delay) < 10 * (spread + PunchDuration);
            if (!isNear || !RespectsManualPairs(*times[i].Row, *punches[j].Row)) continue;
            const TMomentDistribution there(since, delay, spread);
            const double density = there.Density * turns[j].Share + there.Share * turns[j].Density;
            weights.Pair[i][j] = punch * 60 * density; // per minute
        }
    }
    return weights;
}

struct TPairProbabilities {
    TTable Pair;
    double Delay = 0;
    double Likelihood = 0; // of the observed moments
};

// If ten punches in a row have no finish time, the light beam has failed. Then returns the usual
// delay between finish time and punch, as it was before the failure.
std::optional<double> DelayBeforeBeamFailure(TObservations times, TObservations punches) {
    constexpr int failed = 10;
    std::vector<double> delays;
    int alone = 0;
    for (const TObservation& punch : punches) {
        const auto ownTime = std::ranges::find(times, punch.Row, &TObservation::Row);
        if (ownTime != times.end()) {
            delays.push_back(punch.Moment - ownTime->Moment);
            alone = 0;
        } else if (++alone == failed && !delays.empty()) {
            const auto middle = delays.begin() + std::ssize(delays) / 2;
            std::ranges::nth_element(delays, middle);
            return *middle;
        }
    }
    return {};
}

// Runs the forward-backward algorithm for every possible delay between finish line and finish
// station. `punchingShare` is the share of runners who punch at this station.
TPairProbabilities ComputePairProbabilities(TObservations times, TObservations punches,
                                            double punchingShare = 1) {
    const std::size_t n = times.size(), m = punches.size();
    TPairProbabilities sum{ZeroTable(n, m)};
    TTable before = ZeroTable(n + 1, m + 1);
    const std::optional<double> usualDelay = DelayBeforeBeamFailure(times, punches);
    const double last = usualDelay.value_or(LongestDelay);
    for (double delay = usualDelay.value_or(-LongestDelay), spread = 0; delay <= last;
         delay += 3 * spread) {
        spread = .2 + std::abs(delay) / 15;
        const auto [alone, aloneAgain, pair] =
            ComputeWeights(times, punches, punchingShare, delay, spread);
        // before[i][j] is the total weight of all ways to pair the first i times with the first j
        // punches. The order of unpaired items between two pairs doesn't matter, so only one order
        // counts: first the punches, then the times.
        std::vector<double> timeAlone(m + 1);
        for (std::size_t i = 0; i <= n; ++i) {
            double together = 0, punchAlone = 0;
            for (std::size_t j = 0; j <= m; ++j) {
                punchAlone = together * UnpairedProbability + punchAlone * UnpairedAgainProbability;
                together = i == 0 || j == 0 ? i == j : before[i - 1][j - 1] * pair[i - 1][j - 1];
                if (i > 0) {
                    timeAlone[j] = (before[i - 1][j] - timeAlone[j]) * alone[i - 1] +
                                   timeAlone[j] * aloneAgain[i - 1];
                }
                before[i][j] = together + punchAlone + timeAlone[j];
            }
        }
        sum.Likelihood += before[n][m];
        sum.Delay += delay * before[n][m];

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
                after[j] = next + UnpairedProbability * punchAlone;
                punchAlone = next + UnpairedAgainProbability * punchAlone;
                timeAlone[j] = together + (i < n ? aloneAgain[i] * timeAlone[j] : 0);
            }
        }
    }
    sum.Delay /= sum.Likelihood;
    for (std::vector<double>& row : sum.Pair) {
        for (double& probability : row) probability /= sum.Likelihood;
    }
    return sum;
}

// Assumes the same delay between finish line and punch at all finish stations. If different delays
// explain the punches far better, shifts the punches so that all delays are equal.
TPairProbabilities ComputePairsAndShiftPunches(TObservations times,
                                               std::vector<TObservation>& punches) {
    const TPairProbabilities same = ComputePairProbabilities(times, punches);
    std::map<int, std::vector<TObservation>> stations;
    for (const TObservation& punch : punches) stations[punch.Clock].push_back(punch);
    if (stations.size() < 2) return same;
    std::vector<TObservation> moved;
    std::optional<double> first;
    for (auto& [clock, own] : stations) {
        const double share = double(own.size()) / double(punches.size());
        const double delay = ComputePairProbabilities(times, own, share).Delay;
        if (!first) first = delay;
        for (TObservation& punch : own) punch.Moment -= delay - *first;
        moved.insert(moved.end(), own.begin(), own.end());
    }
    std::ranges::stable_sort(moved, {}, &TObservation::Moment);
    TPairProbabilities shifted = ComputePairProbabilities(times, moved);
    if (shifted.Likelihood < 100 * same.Likelihood) return same;
    punches = moved;
    return shifted;
}

struct TPair {
    TObservation *Time, *Punch;
    bool IsGuess;
};

// Finds the most probable time for each punch. A later punch always gets a later time. If IsOpen is
// false, a time or punch can only keep its partner.
std::vector<TPair> FindMostProbablePairs(TObservations times, TObservations punches,
                                         const TTable& probable) {
    const std::size_t n = times.size(), m = punches.size();
    // gain[i][j] rates the pair of time i and punch j. bestSum[i][j] is the highest sum of gains
    // that pairs from time i and punch j on can reach.
    TTable gain = ZeroTable(n, m), bestSum = ZeroTable(n + 1, m + 1);
    for (std::size_t j = 0; j < m; ++j) {
        double alone = 1;
        for (std::size_t i = 0; i < n; ++i) alone -= probable[i][j];
        for (std::size_t i = 0; i < n; ++i) {
            const bool isOpen = times[i].IsOpen && punches[j].IsOpen;
            const bool isCurrentPair = times[i].Row == punches[j].Row;
            const bool isAllowed = isOpen || isCurrentPair;
            gain[i][j] =
                isAllowed ? probable[i][j] - alone + (isCurrentPair ? ChangeMargin : 0) : 0;
        }
    }
    for (std::size_t i = n; i-- > 0;) {
        for (std::size_t j = m; j-- > 0;) {
            bestSum[i][j] = std::max(
                {bestSum[i + 1][j], bestSum[i][j + 1], bestSum[i + 1][j + 1] + gain[i][j]});
        }
    }
    std::vector<TPair> pairs;
    for (std::size_t i = 0, j = 0; i < n && j < m;) {
        if (bestSum[i][j] == bestSum[i + 1][j]) {
            ++i;
        } else if (bestSum[i][j] == bestSum[i][j + 1]) {
            ++j;
        } else {
            double sameMoment = 0;
            for (std::size_t k = 0; k < n; ++k) {
                const bool isSame = std::abs(times[k].Moment - times[i].Moment) < SameMoment;
                sameMoment += isSame ? probable[k][j] : 0;
            }
            pairs.push_back({&times[i++], &punches[j++], sameMoment < CertainProbability});
        }
    }
    return pairs;
}

// Finds the finish time of a runner who rested before he punched: the last time without a punch.
// Returns nullptr in a crowd, where he has more likely ducked below the light beam. Also returns
// nullptr if the PC missed the punch and knows it only from the card: it has probably missed the
// time too.
TObservation* FindTimeOfRunnerWhoRested(TObservations times, const TObservation& punch) {
    if (punch.Row->ChipCnt & LogFlag::FromCard) return nullptr;
    const auto crowd = double(std::ranges::count_if(times, [&](const TObservation& time) {
        return std::abs(punch.LineMoment - time.Moment) < 10;
    }));
    for (std::size_t i = times.size(); i-- > 0;) {
        const double rest = punch.LineMoment - times[i].Moment;
        const bool isBody = i > 0 && times[i].Moment - times[i - 1].Moment < SameMoment;
        const bool isFree = times[i].IsOpen && !times[i].Partner;
        if (rest <= 0 || isBody || !isFree || !RespectsManualPairs(*times[i].Row, *punch.Row))
            continue;
        return rest < LongestRest && crowd < CrowdSize ? &times[i] : nullptr;
    }
    return nullptr;
}

void LinkPair(TObservation& time, TObservation& punch, bool isGuess) {
    time.Partner = punch.Row;
    punch.Partner = time.Row;
    time.IsGuess = isGuess;
}

void PairAndEstimateLineMoments(TObservations times, std::vector<TObservation>& punches) {
    const TPairProbabilities probable = ComputePairsAndShiftPunches(times, punches);
    const std::vector<TPair> pairs = FindMostProbablePairs(times, punches, probable.Pair);
    for (const auto& [time, punch, isGuess] : pairs) LinkPair(*time, *punch, isGuess);
    for (TObservation& punch : punches) {
        punch.LineMoment = punch.Moment - probable.Delay;
        if (punch.Partner || !punch.IsOpen) continue;
        if (TObservation* const time = FindTimeOfRunnerWhoRested(times, punch)) {
            LinkPair(*time, punch, true);
            continue;
        }
        // Runners punch in the order in which they finished. So this one finished between the
        // runners of the previous and the next pair.
        const auto next = std::ranges::upper_bound(pairs, &punch, {}, &TPair::Punch);
        if (next != pairs.end()) punch.LineMoment = std::min(punch.LineMoment, next->Time->Moment);
        if (next != pairs.begin())
            punch.LineMoment = std::max(punch.LineMoment, next[-1].Time->Moment);
    }
}

// --- Changing the rows ---

void SetFlag(TLogRow& row, int flag, bool isSet) {
    row.ChipCnt = isSet ? row.ChipCnt | flag : row.ChipCnt & ~flag;
}

TLogRow RowAfterPairing(const TObservation& time) {
    TLogRow row = *time.Row;
    if (time.Partner != time.Row && (time.Partner || row.IsAssigned())) {
        row.Assignment() = time.Partner ? TLogAssignment(*time.Partner) : TLogAssignment();
        row.ChipCnt &= LogFlag::Measured;
        row.FCode = LogFehler::Unchecked;
    }
    SetFlag(row, LogFlag::Merged, time.Partner);
    SetFlag(row, LogFlag::Guessed, time.Partner && time.IsGuess);
    return row;
}

// Computes a time for a punch that has none, by converting punch.LineMoment to the clock of the
// measured times. A punch long before the first time gets none.
TLogRow RowWithComputedTime(const TObservation& punch, TObservations times) {
    TLogRow row = *punch.Row;
    if (row.IsMeasured()) {
        row = {};
        row.Assignment() = *punch.Row;
        row.Lesezeit = row.StempelLesezeit;
    }
    const auto next = std::ranges::upper_bound(times, punch.LineMoment, {}, &TObservation::Moment);
    const bool isNew = !row.HasZeit() || punch.Moment >= -TPunchMatcher::ReassignSeconds;
    if (!isNew || times.front().Moment - punch.LineMoment > TrialLead) return row;
    const TObservation& other = next == times.begin() ? *next : next[-1];
    const int zeit = other.Row->Zeit + qRound((punch.LineMoment - other.Moment) * Zeit::Sekunde);
    if (std::abs(zeit - row.Zeit) < Zeit::Sekunde) return row;
    row.Zeit = zeit;
    row.ChipCnt = LogFlag::Guessed | (row.ChipCnt & LogFlag::FromCard);
    row.FCode = LogFehler::Unchecked;
    return row;
}

} // namespace

TPunchMatcher::TPunchMatcher(std::vector<TLogRow> rows, int nullZeit, QDateTime asOf)
    : rows_(std::move(rows)), nullZeit_(nullZeit), asOf_(std::move(asOf)) {
    if (asOf_.isValid()) return;
    for (const TLogRow& row : rows_) asOf_ = std::max({asOf_, row.Lesezeit, row.StempelLesezeit});
}

const TLogRow* TPunchMatcher::LastMeasuredRow() const {
    const auto time = std::ranges::find_if(rows_, [](const TLogRow& row) {
        return row.IsMeasured() && !(row.ChipCnt & LogFlag::Typed) && row.Lesezeit.isValid();
    });
    return time == rows_.end() ? nullptr : &*time;
}

std::optional<int> TPunchMatcher::StationClockAhead(const TLogRow& punch) const {
    const TLogRow* const time = LastMeasuredRow();
    if (!time || !punch.StempelLesezeit.isValid()) return {};
    const qint64 way = time->Lesezeit.msecsTo(punch.StempelLesezeit) / 10;
    return TimeOfDayDifference(time->Zeit + nullZeit_ + static_cast<int>(way % Zeit::Tag),
                               punch.ChipStempel);
}

std::vector<TRowChange> TPunchMatcher::ComputeChanges() const {
    const TLogRow* const last = LastMeasuredRow();
    if (!last) return {};
    const auto fromAsOf = [this](const QDateTime& arrival) {
        return static_cast<int>(asOf_.msecsTo(arrival) / 10);
    };
    std::vector<TObservation> times, punches;
    for (const TLogRow& row : rows_) {
        if (row.IsMeasured() && row.Lesezeit.isValid()) {
            // A typed time is stored late. So its arrival is computed from the last measured time,
            // which is from the same clock.
            const bool isTyped = row.ChipCnt & LogFlag::Typed;
            times.push_back({&row, (isTyped ? *last : row).ChipCnt & LogFlag::Measured, row.Zeit,
                             isTyped ? fromAsOf(last->Lesezeit) + row.Zeit - last->Zeit
                                     : fromAsOf(row.Lesezeit)});
        }
        if (row.ChipStempel < Zeit::Keine && row.StempelLesezeit.isValid()) {
            punches.push_back({&row, row.CodeNr, row.ChipStempel, fromAsOf(row.StempelLesezeit)});
        }
    }
    PreferDeviceTimes(times);
    ComputeMomentsAndSort(times);
    ComputeMomentsAndSort(punches);
    const auto excluded = std::ranges::stable_partition(times, &TObservation::Counts);
    const TObservations counting(times.begin(), excluded.begin());

    // Punches before this moment stay unchanged: rows_ has only the log's newest rows, and may lack
    // the finish times of these punches.
    const double completeSince = rows_.size() < MaxRows
                                     ? -INFINITY
                                     : counting.front().Moment + ReassignSeconds + LongestRest;
    for (TObservation& punch : punches) {
        const bool isSettled = punch.Moment < -ReassignSeconds &&
                               (punch.Row->IsMeasured() || punch.Moment < completeSince);
        punch.IsOpen = punch.Row->AssignedBy() != TAssignedBy::Person && !isSettled;
    }
    for (TObservation& time : times) {
        const auto ownPunch = std::ranges::find(punches, time.Row, &TObservation::Row);
        time.IsOpen = ownPunch == punches.end() ? !time.Row->IsAssigned() : ownPunch->IsOpen;
    }

    // The pairing below assumes that runners punch in the order in which they finished. Two runners
    // who finished within two seconds may have punched the other way round. So if a person has
    // paired the time and punch of one of them, leaves this time and punch out of the pairing.
    std::set<const TLogRow*> typed;
    for (const TObservation& time : counting) {
        const bool isByPerson = time.Row->AssignedBy() == TAssignedBy::Person;
        const bool isWithOthers = std::ranges::any_of(counting, [&](const TObservation& other) {
            return other.IsOpen && std::abs(other.Row->Zeit - time.Row->Zeit) <= TLogRow::Near;
        });
        if (isByPerson && isWithOthers && time.Row->ChipStempel < Zeit::Keine)
            typed.insert(time.Row);
    }
    const auto isTyped = [&](const TObservation& seen) { return typed.contains(seen.Row); };
    std::erase_if(punches, isTyped);
    const auto removed = std::ranges::stable_partition(counting, std::not_fn(isTyped));
    const TObservations ordered(counting.begin(), removed.begin());

    PairAndEstimateLineMoments(ordered, punches);

    std::vector<TRowChange> changes;
    const auto add = [&](const TLogRow& before, const std::optional<TLogRow>& after) {
        if (before != after) changes.push_back({before, after});
    };
    for (const TObservation& time : times) {
        if (time.IsOpen) add(*time.Row, RowAfterPairing(time));
    }
    for (const TObservation& punch : punches) {
        const bool hasOwnRow = !punch.Row->IsMeasured();
        if (punch.Partner && hasOwnRow) add(*punch.Row, {});
        if (punch.IsOpen && !punch.Partner) {
            add(hasOwnRow ? *punch.Row : TLogRow(), RowWithComputedTime(punch, ordered));
        }
    }
    return changes;
}
