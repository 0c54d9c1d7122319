#include "finish/timing/log/TypedNumbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace {

constexpr double Never = std::numeric_limits<double>::infinity();
constexpr double Second = 100;
constexpr int HitTwice = 40, Corrects = 400; // hundredths

// What costs how much: minus the logarithm of how probable it is.
constexpr double Spectator = 4.5, Mistyped = 7, Corrected = 4, OtherHabit = 6;
constexpr double LeftToPunch = 1;                   // a time in place of a spectator's
constexpr double WaitsBehind = 2.5, WaitsFirst = 2; // for the next time
// A time whose number may still come, also of who types ahead.
constexpr double OpenPerSecond = 0.2, OpenAhead = 1.5;

enum THabit { Behind, Ahead, NoneYet, HabitCount };

double GapCost(double gap, double usual, double spread) {
    constexpr double least = 1, most = 4;
    gap = std::max(gap, least);
    const double off = std::log(gap / usual) / spread;
    return std::min(most, off * off / 2 + std::log(spread * gap));
}

class TBeside {
public:
    // The present way, or the best one.
    TBeside(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers, int now,
            bool hasPunches, bool isPresent)
        : times_(times),
          numbers_(numbers),
          alone_(hasPunches ? LeftToPunch : Spectator),
          isPresent_(isPresent),
          taken_(times.size()),
          steps_((times.size() + 1) * (numbers.size() + 1) * HabitCount) {
        for (const TTypedNumber& number : numbers) {
            if (IsHeld(number) && number.Time >= 0) taken_[std::size_t(number.Time)] = true;
        }
        At(0, 0, NoneYet).Cost = 0;
        for (int time = 0; time <= int(times.size()); ++time) {
            for (int number = 0; number <= int(numbers.size()); ++number) {
                for (int habit = 0; habit < HabitCount; ++habit) {
                    if (At(time, number, habit).Cost < Never) GoOn(time, number, habit, now);
                }
            }
        }
    }

    double Cost() const { return At(int(times_.size()), int(numbers_.size()), Last()).Cost; }
    std::vector<int> Matches() const {
        std::vector<int> matches(numbers_.size(), -1);
        int time = int(times_.size()), number = int(numbers_.size()), habit = Last();
        while (time > 0 || number > 0) {
            const TStep& step = At(time, number, habit);
            if (step.TakesTime && step.TakesNumber) matches[std::size_t(number - 1)] = time - 1;
            time -= step.TakesTime;
            number -= step.TakesNumber;
            habit = step.Former;
        }
        return matches;
    }

private:
    struct TStep {
        double Cost = Never;
        int Former = NoneYet;
        bool TakesTime = false, TakesNumber = false;
    };

    const TStep& At(int time, int number, int habit) const {
        const auto row = std::size_t(time) * (numbers_.size() + 1) + std::size_t(number);
        return steps_[row * HabitCount + std::size_t(habit)];
    }
    TStep& At(int time, int number, int habit) {
        return const_cast<TStep&>(std::as_const(*this).At(time, number, habit));
    }
    int Last() const {
        const auto cost = [this](int habit) {
            return At(int(times_.size()), int(numbers_.size()), habit).Cost;
        };
        return std::ranges::min({Behind, Ahead, NoneYet}, {}, cost);
    }
    bool IsHeld(const TTypedNumber& number) const { return isPresent_ || number.IsFixed; }

    void Put(int time, int number, int habit, const TStep& step) {
        TStep& to = At(time, number, habit);
        if (step.Cost < to.Cost) to = step;
    }

    void GoOn(int time, int number, int habit, int now) {
        const double cost = At(time, number, habit).Cost;
        const bool hasTime = time < int(times_.size()), hasNumber = number < int(numbers_.size());
        const auto taken = [&] { return times_[std::size_t(time)]; };
        const bool isTwice =
            hasTime && time > 0 && taken() - times_[std::size_t(time - 1)] < HitTwice;
        if (hasTime && !taken_[std::size_t(time)]) {
            const double open = (now - taken()) / Second * OpenPerSecond;
            const double mayCome = hasNumber ? Never : open + (habit == Ahead ? OpenAhead : 0);
            const double alone = isTwice ? 0.2 : std::min(alone_, mayCome);
            Put(time + 1, number, habit, {cost + alone, habit, true, false});
        }
        if (!hasNumber) return;
        const TTypedNumber& typed = numbers_[std::size_t(number)];
        if (!IsHeld(typed) || typed.Time < 0) {
            // Two typed together may be one that was mistyped, and more are a group.
            const auto isQuick = [&](int next) {
                return next > 0 && next < int(numbers_.size()) &&
                       numbers_[std::size_t(next)].At - numbers_[std::size_t(next - 1)].At <
                           Corrects;
            };
            const bool isCorrected =
                isQuick(number + 1) && !isQuick(number) && !isQuick(number + 2);
            double alone = isCorrected ? Corrected : Mistyped;
            if (!hasTime) {
                const double waits = habit == Behind  ? WaitsBehind
                                     : habit == Ahead ? 0
                                                      : WaitsFirst;
                alone = std::min(alone, waits);
            }
            Put(time, number + 1, habit, {cost + alone, habit, false, true});
        }
        if (!hasTime || (IsHeld(typed) ? typed.Time != time : taken_[std::size_t(time)])) return;
        const double gap = (typed.At - taken()) / Second;
        const int next = gap > 0 ? Behind : Ahead;
        double match = next == Behind ? GapCost(gap, 2.3, 0.5) : GapCost(-gap, 5, 0.45);
        if (isTwice) match += 0.5;
        if (habit != NoneYet && habit != next) match += OtherHabit;
        Put(time + 1, number + 1, next, {cost + match, habit, true, true});
    }

    const std::vector<int>& times_;
    const std::vector<TTypedNumber>& numbers_;
    double alone_; // what a time costs without a number
    bool isPresent_;
    std::vector<bool> taken_; // by a number that stays
    std::vector<TStep> steps_;
};

} // namespace

std::vector<int> MatchTyped(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers,
                            int now, bool hasPunches) {
    const double clearly = hasPunches ? 2.5 : 0.5;
    const TBeside present(times, numbers, now, hasPunches, true);
    const TBeside best(times, numbers, now, hasPunches, false);
    if (best.Cost() + clearly >= present.Cost()) return present.Matches();
    // Who has had a time doesn't wait for the next one again.
    const std::vector<int> matches = best.Matches();
    for (std::size_t i = matches.size(); i-- > 0 && matches[i] < 0;) {
        if (numbers[i].Time >= 0) return present.Matches();
    }
    return matches;
}
