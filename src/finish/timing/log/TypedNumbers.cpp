#include "finish/timing/log/TypedNumbers.h"

#include <algorithm>
#include <cmath>
#include <limits>

// What people do, in shares of one and in seconds. Half or twice as much hardly changes a result.
static constexpr double TimeAlone = .02;     // a spectator's
static constexpr double NumberAlone = .0003; // its time was forgotten
static constexpr double Corrected = .002;    // a number, by one within four seconds
static constexpr double OddPause = .02;      // as after an interruption
static constexpr double InSeries = 1.5;      // between two numbers that are typed at once
static constexpr double HeldUp = 3;          // who types so far behind
static constexpr double Longest = 30;        // a number waits about so long, and so does a time
static constexpr double HitTwice = .4;
static constexpr double Stays = 1.03; // whoever has a time, unless another one is likelier

namespace {

struct TTypist {
    double IsBehind;      // the share of numbers that he types behind their times,
    double Behind, Ahead; // mostly after these pauses
};

// How probable it is just then, per second.
double Density(double pause, double usual) {
    constexpr double least = 1, spread = .5; // shorter ones say nothing more
    pause = std::max(pause, least);
    const double off = std::log(pause / usual) / spread;
    return std::exp(-off * off / 2) / (2.5 * spread * pause);
}

// The same for a number, so long behind its time and after the number before. Whoever was held up
// types all whom he has missed one after the other, even if he is mostly ahead.
double Density(double behind, double since, const TTypist& typist) {
    const double series = Density(since, InSeries) * std::exp(-std::abs(behind) / Longest);
    if (behind <= 0) return (1 - typist.IsBehind) * (Density(-behind, typist.Ahead) + series);
    const double wasHeldUp = 1 - std::exp(-behind / HeldUp);
    return typist.IsBehind * Density(behind, typist.Behind) + wasHeldUp * series;
}

// The likeliest way to lay them beside each other.
class TBeside {
public:
    TBeside(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers, int now,
            double timeAlone, TTypist typist)
        : row_(numbers.size() + 1), steps_((times.size() + 1) * row_) {
        const auto waits = [now](int since) { return std::exp((since - now) / 100. / Longest); };
        steps_[0].Cost = 0;
        for (std::size_t i = 0; i <= times.size(); ++i) {
            const bool hasTime = i < times.size();
            const bool isTaken = std::ranges::any_of(numbers, [i](const TTypedNumber& number) {
                return number.IsFixed && number.Time == int(i);
            });
            const bool isTwice = hasTime && i > 0 && (times[i] - times[i - 1]) / 100. < HitTwice;
            for (std::size_t j = 0; j < row_; ++j) {
                const bool hasNumber = j < numbers.size();
                if (hasTime && !isTaken) {
                    const double comes = hasNumber ? 0 : typist.IsBehind * waits(times[i]);
                    Go(i, j, 1, 0, comes + (isTwice ? 1 : timeAlone));
                }
                if (!hasNumber) continue;
                const TTypedNumber& number = numbers[j];
                if (!number.IsFixed || number.Time < 0) {
                    // Who has had a time doesn't wait for the next one again.
                    const bool isNext = !hasTime && number.Time < 0;
                    const double comes = isNext ? (1 - typist.IsBehind) * waits(number.At) : 0;
                    const bool isCorrected =
                        j + 1 < numbers.size() && numbers[j + 1].At - number.At < 400;
                    Go(i, j, 0, 1, comes + (isCorrected ? Corrected : NumberAlone));
                }
                const bool canHave = number.IsFixed ? number.Time == int(i) : !isTaken;
                if (!hasTime || !canHave) continue;
                const double since = j > 0 ? (number.At - numbers[j - 1].At) / 100. : Longest;
                const double behind = (number.At - times[i]) / 100.;
                const double match = OddPause + Longest * Density(behind, since, typist);
                // A key that is hit twice takes no second number that waits.
                Go(i, j, 1, 1,
                   match * (isTwice && behind <= 0 ? .02 : 1) *
                       (number.Time == int(i) ? Stays : 1));
            }
        }
    }

    double Cost() const { return steps_.back().Cost; }
    std::vector<int> Matches() const {
        std::vector<int> matches(row_ - 1, -1);
        for (std::size_t at = steps_.size() - 1; at > 0; at = steps_[at].Former) {
            const std::size_t former = steps_[at].Former;
            if (at - former == row_ + 1) matches[former % row_] = int(former / row_);
        }
        return matches;
    }

private:
    struct TStep {
        // Minus the logarithm of how probable it is.
        double Cost = std::numeric_limits<double>::infinity();
        std::size_t Former = 0;
    };
    void Go(std::size_t time, std::size_t number, std::size_t times, std::size_t numbers,
            double probability) {
        const std::size_t from = time * row_ + number;
        const double cost = steps_[from].Cost - std::log(probability);
        TStep& to = steps_[from + times * row_ + numbers];
        if (cost < to.Cost) to = {cost, from};
    }

    std::size_t row_;
    std::vector<TStep> steps_; // by time and number
};

} // namespace

std::vector<int> MatchTyped(const std::vector<int>& times, const std::vector<TTypedNumber>& numbers,
                            int now, int punched) {
    const auto typed =
        std::ranges::count_if(numbers, [](const TTypedNumber& number) { return number.Time >= 0; });
    const double timeAlone = std::max(TimeAlone, .5 * punched / double(punched + typed + 1));
    double least = std::numeric_limits<double>::infinity();
    std::vector<int> matches;
    for (const double isBehind : {.02, .5, .98}) {
        for (const double behind : {1.2, 2.4, 4.8, 9.6}) {
            for (const double ahead : {1.2, 2.4, 4.8, 9.6}) {
                const TBeside way(times, numbers, now, timeAlone, {isBehind, behind, ahead});
                if (way.Cost() >= least) continue;
                least = way.Cost();
                matches = way.Matches();
            }
        }
    }
    return matches;
}
