#include "finish/timing/log/PunchTimes.h"

#include <algorithm>
#include <map>

// How long people take from the line to the station.
static constexpr int LongestWay = 2 * Zeit::Minute;
static constexpr int UsualPlace = 10 * Zeit::Sekunde;  // most stations are that near
static constexpr int Contactless = -2 * Zeit::Sekunde; // cards are read before the line
static constexpr int SameWay = 4 * Zeit::Sekunde;      // if they differ by less

int Between(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

int TPunchTimes::WayBetween(const TLogRow& time, const TLogRow& punch, int ahead) const {
    return Between(time.Zeit + nullZeit_ + ahead, punch.ChipStempel);
}

std::optional<int> TPunchTimes::ClockAhead(const TLogRow& punch, int otherSource) const {
    if (!punch.Lesezeit.isValid()) return {};
    std::optional<int> ahead;
    for (const TLogRow& time : last_) {
        const bool isTaken = time.HasZeit() && !(time.ChipCnt & (LogFlag::Typed | otherSource));
        if (!isTaken || !time.Lesezeit.isValid()) continue;
        const qint64 way = time.Lesezeit.msecsTo(punch.Lesezeit) / 10;
        ahead = WayBetween(time, punch, static_cast<int>(way));
        if (way >= 0) break;
    }
    return ahead;
}

namespace {

using TWays = std::vector<std::pair<int, const TLogRow*>>; // each with its punch

struct TSharedWay {
    int From, Middle, To;
    std::size_t Punches;
    bool IsClear = false; // no other one comes into question
};

// The one that most punches share; none without ways. The farther away the station would stand, the
// more punches have to tell so: there many people are between line and station at once.
std::optional<TSharedWay> MostShared(TWays ways) {
    std::ranges::sort(ways);
    std::vector<TSharedWay> shared;
    std::map<const TLogRow*, int> same; // punches whose way is about this one
    for (auto way = ways.begin(), end = way; way != ways.end(); ++way) {
        const int to = way->first + SameWay + std::max(way->first, 0) / 10; // long ones differ more
        for (; end != ways.end() && end->first <= to; ++end) ++same[end->second];
        shared.push_back(
            {way->first, way[(end - way) / 2].first, std::prev(end)->first, same.size()});
        if (--same[way->second] == 0) same.erase(way->second);
    }
    if (shared.empty()) return {};
    TSharedWay most = *std::ranges::max_element(shared, {}, &TSharedWay::Punches);
    const std::size_t lead = 1 + 2 * (std::max(most.Middle, 0) / UsualPlace);
    most.IsClear = std::ranges::all_of(shared, [&](const TSharedWay& other) {
        const bool isSame = other.From <= most.To && other.To >= most.From;
        return isSame || most.Punches >= other.Punches + lead;
    });
    return most;
}

} // namespace

// The space bar's, unless it has taken three times since the device's last one and before its next.
int TPunchTimes::OtherSource(const TLogRow& punch) const {
    constexpr int Enough = 3;
    const auto isOf = [](int source) {
        return [source](const TLogRow& row) { return (row.ChipCnt & source) != 0; };
    };
    auto own = std::ranges::find(last_, punch.IdNr, &TLogRow::IdNr);
    if (own == last_.end()) own = last_.begin(); // it is new
    const auto last = std::find_if(own, last_.end(), isOf(LogFlag::Device));
    const auto next = std::find_if(std::reverse_iterator(own), last_.rend(), isOf(LogFlag::Device));
    const bool hasDevice = last != last_.end() || next != last_.rend();
    const bool hasFailed = std::count_if(next.base(), last, isOf(LogFlag::PCUhr)) >= Enough;
    return hasDevice && !hasFailed ? LogFlag::PCUhr : LogFlag::Device;
}

// Each punch of the station has a way to each of the times before it, and they share the usual one.
std::optional<TPunchTimes::TUsualWay> TPunchTimes::UsualWay(const TLogRow& punch,
                                                            const TLogRow& news) const {
    const int otherSource = OtherSource(punch);
    const std::optional<int> ahead = ClockAhead(punch, otherSource);
    if (!ahead) return {};
    std::vector<const TLogRow*> rows{&news};
    for (const TLogRow& row : last_) {
        if (row.IdNr != news.IdNr) rows.push_back(&row);
    }
    TWays ways;
    for (const TLogRow* other : rows) {
        if (other->ChipStempel >= Zeit::Keine || other->CodeNr != punch.CodeNr) continue;
        for (const TLogRow* time : rows) {
            if (!time->HasZeit() || time->ChipCnt & otherSource) continue;
            const int way = WayBetween(*time, *other, *ahead);
            if (way >= Contactless && way <= LongestWay) ways.emplace_back(way, other);
        }
    }
    const std::optional<TSharedWay> shared = MostShared(std::move(ways));
    if (!shared || !shared->IsClear) return {};
    return {{punch.CodeNr, otherSource, *ahead + shared->Middle,
             2 * Zeit::Sekunde + std::max(shared->Middle, 0) / 5}};
}

bool TPunchTimes::Fits(const TLogRow& time, const TLogRow& punch, const TUsualWay& way) const {
    return time.HasZeit() && !(time.ChipCnt & way.OtherSource) && punch.ChipStempel < Zeit::Keine &&
           punch.CodeNr == way.CodeNr &&
           std::abs(WayBetween(time, punch, way.Difference)) <= way.Slack;
}

// People keep their order. False triggers of a beam stay free, and so does the time of somebody
// whose own punch was in doubt.
std::optional<TLogRow> TPunchTimes::TimeOf(const TLogRow& punch) const {
    const std::optional<TUsualWay> way = UsualWay(punch, punch);
    if (!way) return {};
    std::optional<TLogRow> oldest;
    for (const TLogRow& time : last_) {
        if (time.IsAssigned() || !Fits(time, punch, *way)) continue;
        const bool isOthers = std::ranges::any_of(last_, [&](const TLogRow& other) {
            return !other.HasZeit() && other.IdNr != punch.IdNr && Fits(time, other, *way);
        });
        if (!isOthers && (!oldest || time.Zeit <= oldest->Zeit)) oldest = time;
    }
    return oldest;
}

std::vector<TLogRow> TPunchTimes::Waiting() const {
    std::vector<TLogRow> waiting;
    std::copy_if(last_.rbegin(), last_.rend(), std::back_inserter(waiting),
                 [](const TLogRow& row) { return !row.HasZeit(); });
    return waiting;
}

std::optional<TLogRow> TPunchTimes::PunchOf(const TLogRow& time) const {
    if (time.StartNr > 0 || time.ChipCnt & LogFlag::Typed) return {};
    for (const TLogRow& punch : Waiting()) {
        const std::optional<TUsualWay> way = UsualWay(punch, time);
        if (way && Fits(time, punch, *way)) return punch;
    }
    return {};
}
