#include "data/rules/cards/CardRun.h"

#include <algorithm>
#include <set>
#include <span>

namespace {

constexpr int LongestLeg = 12 * Zeit::Stunde;
constexpr int LongestFinish = 30 * Zeit::Minute; // from the last control to the finish
constexpr int Drift = 5 * Zeit::Minute;          // between clocks that were set for the race
constexpr int MaxMinutesOff = 30 * Zeit::Minute; // error of a clock that wasn't set lately
constexpr int MaxHoursOff = 2;                   // error of a clock with the wrong time zone
constexpr int MaxDaysOff = 6;                    // cards only store the weekday

bool HasZeit(const TRunPunch& punch) {
    return punch.Zeit < Zeit::Keine;
}

struct TPart {
    int First = Zeit::Keine, Last = Zeit::Keine;
    std::set<int> Codes;

    void Add(const TRunPunch& punch) {
        First = Codes.empty() ? punch.Zeit : std::min(First, punch.Zeit);
        Last = Codes.empty() ? punch.Zeit : std::max(Last, punch.Zeit);
        Codes.insert(punch.CodeNr);
    }
    int Duration() const { return Last - First; }
};

// Returns whether `first` and `last` can lie between `from` and `to` after correcting the clock.
// The clock may be up to `mostHours` fast or slow, and in addition up to `mostDays` slow.
bool FitsAfterClockCorrection(int first, int last, int from, int to, int mostHours, int mostDays) {
    for (int days = 0; days <= mostDays; ++days) {
        for (int hours = -mostHours; hours <= mostHours; ++hours) {
            const int off = days * Zeit::Tag + hours * Zeit::Stunde;
            if (first + off >= from - Drift && last + off <= to + Drift) return true;
        }
    }
    return false;
}

} // namespace

TCardRun::TCardRun(std::vector<TRunPunch> punches, const TRunStart& start)
    : punches_(std::move(punches)), start_(start) {
    const auto last = std::find_if(punches_.rbegin(), punches_.rend(), HasZeit);
    if (last == punches_.rend()) return;
    MoveOldPunchesToLastWeek();
    for (const int zeit : {start.LegStart, start.Check, last->Zeit - LongestLeg}) {
        if (zeit >= Zeit::Keine) continue;
        const int place = EstimateFirstIndexAfter(zeit);
        if (place <= begin_ || !IsRunBoundary(place, zeit)) continue;
        const int begin = IndexAfterLongestPause(place, zeit);
        begin_ = IsPunchOfSlowClock(begin - 1, zeit) ? begin - 1 : begin;
    }
}

// A card only stores the weekday of a punch. So punches of last week's run may seem to be in the
// future when the card is read. Moves these punches back by a week. Moves nothing if a wrong clock
// of a station or the PC explains the times.
void TCardRun::MoveOldPunchesToLastWeek() {
    const auto next = std::ranges::find_if(
        punches_, [this](const TRunPunch& punch) { return punch.Zeit <= start_.Read + Drift; });
    if (next == punches_.end()) return;
    TPart former;
    for (const TRunPunch& punch : std::span(punches_.begin(), next)) {
        if (HasZeit(punch)) former.Add(punch);
    }
    if (former.Codes.size() < 2) return;
    const std::span behind(next, punches_.end());
    const auto isOfRun = [this](const TRunPunch& punch) {
        const bool isBehindStart =
            start_.LegStart >= Zeit::Keine || punch.Zeit >= start_.LegStart - Drift;
        return isBehindStart && punch.Zeit <= start_.Read + Drift;
    };
    if (2 * std::ranges::count_if(behind, isOfRun) <= std::ranges::count_if(behind, HasZeit)) {
        return;
    }
    const int from = start_.LegStart < Zeit::Keine ? start_.LegStart : next->Zeit - LongestLeg;
    if (FitsAfterClockCorrection(former.First, former.Last, from, next->Zeit, MaxHoursOff, 0))
        return;
    for (TRunPunch& punch : std::span(punches_.begin(), next)) {
        if (HasZeit(punch)) punch.Zeit -= 7 * Zeit::Tag;
    }
}

// Returns the index that best divides the punches into those before `zeit` and those after it.
int TCardRun::EstimateFirstIndexAfter(int zeit) const {
    int place = 0, wrong = 0, fewest = 0;
    for (int i = 0; i < std::ssize(punches_); ++i) {
        if (HasZeit(punches_[i])) wrong += punches_[i].Zeit < zeit ? -1 : 1;
        if (wrong >= fewest) continue;
        fewest = wrong;
        place = i + 1;
    }
    return place;
}

// Returns the index of the run's first punch, which follows the longest pause near `startZeit`. The
// time alone doesn't decide, since clocks may be wrong.
int TCardRun::IndexAfterLongestPause(int latestIndex, int startZeit) const {
    const auto way = [this](int to) {
        const bool isKnown = HasZeit(punches_[to - 1]) && HasZeit(punches_[to]);
        return isKnown ? punches_[to].Zeit - punches_[to - 1].Zeit : 0;
    };
    int begin = latestIndex;
    for (int i = latestIndex - 1;
         i > 0 && i >= begin_ && punches_[i].Zeit >= startZeit - MaxMinutesOff; --i) {
        if (way(i) > 2 * std::max(way(begin), 0)) begin = i;
    }
    return begin;
}

// Returns whether the punch at `place` belongs to the run although its time is before `startZeit`:
// its station's clock may be slow.
bool TCardRun::IsPunchOfSlowClock(int place, int startZeit) const {
    const TRunPunch& first = punches_[place];
    if (place < std::max(begin_, 1) || !HasZeit(first) || first.Zeit >= startZeit) return false;
    const std::span before(punches_.data(), static_cast<std::size_t>(place));
    // If the card already has this control as often as the course has it, a new run has begun.
    const bool comesAgain =
        std::ranges::count(before, first.CodeNr, &TRunPunch::CodeNr) >= first.CountOnCourse;
    if (!comesAgain && first.Zeit >= before.back().Zeit) return false;
    const int next = punches_[place + 1].Zeit;
    return FitsAfterClockCorrection(first.Zeit, first.Zeit, startZeit, next, MaxHoursOff,
                                    MaxDaysOff);
}

bool TCardRun::IsPunchedTooOften(int codeNr) const {
    const auto isIt = [=](const TRunPunch& punch) { return punch.CodeNr == codeNr; };
    return std::ranges::count_if(punches_, isIt) >
           std::ranges::find_if(punches_, isIt)->CountOnCourse;
}

// Returns whether a new run begins with the punch at `place`: most controls from there on were
// already punched before, or it follows a long pause.
bool TCardRun::IsRunBoundary(int place, int startZeit) const {
    TPart before, behind; // without punches on the wrong side of `startZeit`
    for (int i = 0; i < std::ssize(punches_); ++i) {
        const bool isBefore = i < place;
        if (!HasZeit(punches_[i]) || isBefore != (punches_[i].Zeit < startZeit)) continue;
        (isBefore ? before : behind).Add(punches_[i]);
    }
    if (before.Codes.empty() || behind.Codes.empty()) return false;
    const bool isCleared = start_.Clear < Zeit::Keine && start_.Clear > before.Last;
    if (isCleared) return false; // clearing the card has deleted all older punches

    const auto again = std::ranges::count_if(behind.Codes, [&](int codeNr) {
        return before.Codes.contains(codeNr) && IsPunchedTooOften(codeNr);
    });
    if (again >= 2 && 2 * again >= std::ssize(behind.Codes)) return true;
    const int rest = behind.First - before.Last;
    if (2 * rest < before.Duration() + behind.Duration()) return false;
    return before.Codes.size() > 1 && before.First < startZeit - MaxMinutesOff &&
           !FitsAfterClockCorrection(before.First, before.Last, startZeit, behind.First,
                                     MaxHoursOff, MaxDaysOff);
}

bool TCardRun::IsZielOfRun(int ziel) const {
    if (ziel >= Zeit::Keine) return false;
    const std::span run = std::span(punches_).subspan(static_cast<std::size_t>(begin_));
    const auto last = std::find_if(run.rbegin(), run.rend(), HasZeit);
    if (last == run.rend()) return true;
    // A finish punch in the leg's first second is the previous runner's: both had the same card.
    if (ziel >= start_.LegStart && ziel < start_.LegStart + Zeit::Sekunde) return false;

    if (start_.LegStart < Zeit::Keine && ziel > start_.LegStart + Drift) return true;

    const auto isEarlier = [=](const TRunPunch& punch) { return punch.Zeit < ziel; };
    const bool isBehindRun =
        2 * std::ranges::count_if(run, isEarlier) >= std::ranges::count_if(run, HasZeit);
    const bool isBehindStart = start_.LegStart >= Zeit::Keine || ziel > start_.LegStart;
    if (isBehindRun && isBehindStart) return true;

    // If the finish clock seems hours wrong, accepts the punch only if the card has no earlier run.
    const int to = last->Zeit + LongestFinish;
    const int slowest = last->Zeit - MaxHoursOff * Zeit::Stunde - Drift;
    return (begin_ == 0 && ziel >= slowest && ziel <= to + MaxHoursOff * Zeit::Stunde) ||
           FitsAfterClockCorrection(ziel + Zeit::Tag, ziel + Zeit::Tag, last->Zeit, to, 0,
                                    MaxDaysOff - 1);
}
