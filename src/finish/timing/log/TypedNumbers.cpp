#include "finish/timing/log/TypedNumbers.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <utility>

namespace {

constexpr double Never = std::numeric_limits<double>::infinity();
constexpr int HitTwice = 40, Corrects = 400, JustNow = 1000; // hundredths

// What costs how much: minus the logarithm of how probable it is.
constexpr double Spectator = 6, Mistyped = 7, Corrected = 6, OddPause = 7;

enum THabit { Behind, Ahead, HabitCount };

THabit HabitOf(int time, const TTypedNumber& number) {
    return number.At > time ? Behind : Ahead;
}

// Between a time and its number, in hundredths. Shorter ones than a second say nothing more.
class TPause {
public:
    // The middle one of those that somebody has made. A single one doesn't show yet how he does it.
    explicit TPause(std::vector<int> made) {
        constexpr int usual = 250;
        made.insert(made.end(), 2, usual);
        const auto middle = made.begin() + std::ptrdiff_t(made.size() / 2);
        std::ranges::nth_element(made, middle);
        usual_ = std::max(*middle, Least);
    }
    double Cost(int pause) const {
        const double off = Off(pause), seconds = std::max(pause, Least) / 100.;
        return std::min(OddPause, off * off / 2 + std::log(2.5 * Spread * seconds));
    }
    double CostSoFar(int pause) const { // it goes on
        const double off = std::max(Off(pause), 0.);
        return std::min(OddPause, off * off / 2);
    }

private:
    static constexpr int Least = 100;
    static constexpr double Spread = 0.65;
    double Off(int pause) const {
        return std::log(double(std::max(pause, Least)) / usual_) / Spread;
    }

    int usual_;
};

// How somebody has typed his last numbers.
struct TTypist {
    std::array<TPause, HabitCount> Pauses;
    double Turns; // what it costs that he does it the other way than before

    static TTypist Of(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers) {
        std::array<std::vector<int>, HabitCount> made;
        double turns = 1, all = 3;
        for (int former = -1; const TTypedNumber& number : numbers) {
            if (number.Time < 0) continue;
            const int time = times[std::size_t(number.Time)];
            const THabit habit = HabitOf(time, number);
            made[habit].push_back(std::abs(number.At - time));
            turns += former >= 0 && former != habit;
            ++all;
            former = habit;
        }
        return {{TPause(made[Behind]), TPause(made[Ahead])}, std::log(all / turns)};
    }
};

class TBeside {
public:
    // The present way, or the best one.
    TBeside(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers, int now,
            int punched, bool isPresent)
        : times_(times),
          numbers_(numbers),
          typist_(TTypist::Of(times, numbers)),
          isPresent_(isPresent),
          taken_(times.size()),
          steps_((times.size() + 1) * (numbers.size() + 1) * HabitCount) {
        int typed = 0;
        for (const TTypedNumber& number : numbers) {
            typed += number.Time >= 0;
            if (IsHeld(number) && number.Time >= 0) taken_[std::size_t(number.Time)] = true;
        }
        constexpr double least = 1; // also while hardly anybody types
        if (punched > 0) {
            alone_ = std::clamp(std::log(double(typed + punched) / punched), least, Spectator);
        }
        At(0, 0, Behind).Cost = At(0, 0, Ahead).Cost = 0;
        for (int time = 0; time <= int(times.size()); ++time) {
            for (int number = 0; number <= int(numbers.size()); ++number) {
                for (const THabit habit : {Behind, Ahead}) {
                    if (At(time, number, habit).Cost < Never) GoOn(time, number, habit, now);
                }
            }
        }
    }

    double Cost() const { return At(int(times_.size()), int(numbers_.size()), Last()).Cost; }
    std::vector<int> Matches() const {
        std::vector<int> matches(numbers_.size(), -1);
        int time = int(times_.size()), number = int(numbers_.size());
        THabit habit = Last();
        while (time > 0 || number > 0) {
            const TStep& step = At(time, number, habit);
            if (step.Times > 0 && step.Numbers > 0) matches[std::size_t(number - 1)] = time - 1;
            time -= step.Times;
            number -= step.Numbers;
            habit = step.Former;
        }
        return matches;
    }

private:
    struct TStep {
        double Cost = Never;
        THabit Former = Behind;
        int Times = 0, Numbers = 0; // that it takes
    };

    const TStep& At(int time, int number, THabit habit) const {
        const auto row = std::size_t(time) * (numbers_.size() + 1) + std::size_t(number);
        return steps_[row * HabitCount + habit];
    }
    TStep& At(int time, int number, THabit habit) {
        return const_cast<TStep&>(std::as_const(*this).At(time, number, habit));
    }
    THabit Last() const {
        const auto cost = [this](THabit habit) {
            return At(int(times_.size()), int(numbers_.size()), habit).Cost;
        };
        return cost(Behind) <= cost(Ahead) ? Behind : Ahead;
    }
    bool IsHeld(const TTypedNumber& number) const { return isPresent_ || number.IsFixed; }
    bool MayBeAlone(const TTypedNumber& number) const { return !IsHeld(number) || number.Time < 0; }
    bool MayHave(const TTypedNumber& number, int time) const {
        return IsHeld(number) ? number.Time == time : !taken_[std::size_t(time)];
    }

    void Put(int time, int number, THabit habit, const TStep& step) {
        TStep& to = At(time, number, habit);
        if (step.Cost < to.Cost) to = step;
    }

    void GoOn(int time, int number, THabit habit, int now) {
        const double cost = At(time, number, habit).Cost;
        const bool hasTime = time < int(times_.size()), hasNumber = number < int(numbers_.size());
        const auto turn = [&](THabit next) { return next == habit ? 0 : typist_.Turns; };
        const int taken = hasTime ? times_[std::size_t(time)] : 0;
        const bool isTwice =
            hasTime && time > 0 && taken - times_[std::size_t(time - 1)] < HitTwice;
        if (hasTime && !taken_[std::size_t(time)]) {
            double alone = isTwice ? 0.2 : alone_;
            if (!hasNumber) { // it may still come
                alone =
                    std::min(alone, turn(Behind) + typist_.Pauses[Behind].CostSoFar(now - taken));
            }
            Put(time + 1, number, habit, {cost + alone, habit, 1, 0});
        }
        if (!hasNumber) return;
        const TTypedNumber& typed = numbers_[std::size_t(number)];
        if (MayBeAlone(typed)) {
            double alone = Mistyped;
            if (!hasTime) {
                // Whoever has just come in without a punch is likelier than one who is still out.
                const bool isBack = !times_.empty() && !taken_.back() && typed.At > times_.back() &&
                                    typed.At - times_.back() < JustNow;
                const double waits = typist_.Pauses[Ahead].CostSoFar(now - typed.At) +
                                     (isBack ? Spectator - alone_ : 0);
                alone = std::min(alone, turn(Ahead) + waits);
            }
            Put(time, number + 1, habit, {cost + alone, habit, 0, 1});
        }
        if (!hasTime) return;
        const double twice = isTwice ? 0.5 : 0;
        if (MayHave(typed, time)) {
            const THabit next = HabitOf(taken, typed);
            const double match = typist_.Pauses[next].Cost(std::abs(typed.At - taken)) + turn(next);
            Put(time + 1, number + 1, next, {cost + match + twice, habit, 1, 1});
        }
        if (number + 1 == int(numbers_.size()) || !MayBeAlone(typed)) return;
        const TTypedNumber& second = numbers_[std::size_t(number + 1)];
        if (!MayHave(second, time) || second.At - typed.At >= Corrects) return;
        const THabit next = HabitOf(taken, second);
        const int pause = next == Behind ? typed.At - taken : taken - second.At;
        const double match = typist_.Pauses[next].Cost(pause) + turn(next) + Corrected;
        Put(time + 1, number + 2, next, {cost + match + twice, habit, 1, 2});
    }

    const std::vector<int>& times_;
    const std::vector<TTypedNumber>& numbers_;
    TTypist typist_;
    double alone_ = Spectator; // what a time costs without a number
    bool isPresent_;
    std::vector<bool> taken_; // by a number that stays
    std::vector<TStep> steps_;
};

} // namespace

std::vector<int> MatchTyped(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers,
                            int now, int punched) {
    constexpr double clearly = 0.5;
    const TBeside present(times, numbers, now, punched, true);
    const TBeside best(times, numbers, now, punched, false);
    if (best.Cost() + clearly >= present.Cost()) return present.Matches();
    // Who has had a time doesn't wait for the next one again.
    const std::vector<int> matches = best.Matches();
    for (std::size_t i = matches.size(); i-- > 0 && matches[i] < 0;) {
        if (numbers[i].Time >= 0) return present.Matches();
    }
    return matches;
}
