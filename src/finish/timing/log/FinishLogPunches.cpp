// How the finish punch of a card finds its time.
#include "chips/card/ChipSatz.h"
#include "data/rules/RaceDay.h"
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

#include <ranges>

// How long people take from the line to the station.
static constexpr int LongestWay = 2 * Zeit::Minute;
static constexpr int UsualPlace = 10 * Zeit::Sekunde;  // most stations are that near
static constexpr int Contactless = -2 * Zeit::Sekunde; // cards are read before the line
static constexpr int SameWay = 4 * Zeit::Sekunde;      // if they differ by less
static constexpr std::size_t EnoughRows = 100;         // to tell the usual one

static constexpr int ToldDifference = 5 * Zeit::Minute; // of two clocks

// From one time of day to the other; midnight may lie between.
static int Between(int from, int to) {
    constexpr int HalfDay = Zeit::Tag / 2;
    const int between = (to - from) % Zeit::Tag;
    return between > HalfDay    ? between - Zeit::Tag
           : between < -HalfDay ? between + Zeit::Tag
                                : between;
}

static bool CanBePunchOf(const TLogRow& row, const TFinishPunch& punch) {
    return row.ChipStempel >= Zeit::Keine ||
           std::abs(Between(row.ChipStempel, punch.CodeZeit)) < SameRun;
}

// The first row with that finish of a card.
const TLogRow* TFinishLog::FindRowOfChip(int chipNr,
                                         const std::function<bool(const TLogRow&)>& isIt) const {
    for (const auto& [idNr, row] : rows_) {
        const bool isFinish = row.ZTyp == LogTyp::Ziel && row.FCode != LogFehler::BeforeStart;
        if (isFinish && chipNr > 0 && row.ChipNr == chipNr && isIt(row) && IsOfRace(row)) {
            return &row;
        }
    }
    return nullptr;
}

// Who has no finish yet has been back all the same when he has punched.
const TChipOwner* TFinishLog::FindOwner(std::vector<TChipOwner>& owners, int zeit) const {
    for (TChipOwner& owner : owners) {
        if (owner.Run.Ziel < Zeit::Keine) continue;
        const TLogRow* const row =
            FindRowOfChip(owner.ChipNr, [&](const TLogRow& own) { return owner.Has(own); });
        if (!row) continue;
        owner.Run.Ziel = row->HasZeit() ? row->Zeit : ZeitOf(*row);
    }
    return OwnerAt(owners, zeit);
}

// --- Times and punches come from two clocks, which may be minutes or hours apart ---

// From the line to the station, when the clock of the punches is ahead by that.
int TFinishLog::WayBetween(const TLogRow& time, const TLogRow& punch, int ahead) const {
    return Between(time.Zeit + wk_.NullZeit + ahead, punch.ChipStempel);
}

// As this punch and the last time have come to the PC. None without a time.
std::optional<int> TFinishLog::ClockAhead(const TLogRow& punch) const {
    for (const auto& [idNr, time] : std::views::reverse(rows_)) {
        const bool isTaken = time.HasZeit() && !(time.ChipCnt & LogFlag::Typed);
        if (!isTaken || !time.Lesezeit.isValid() || !IsOfRace(time)) continue;
        const qint64 way = time.Lesezeit.msecsTo(punch.Lesezeit) / 10;
        return WayBetween(time, punch, static_cast<int>(way));
    }
    return {};
}

// Of those that found each other.
int TFinishLog::LastClockDifference() const {
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        if (row.HasZeit() && row.ChipCnt & LogFlag::Merged) return WayBetween(row, row, 0);
    }
    return 0;
}

// The punch on the clock that takes the times.
int TFinishLog::ZeitOf(const TLogRow& punch) const {
    return TChipSatz(wk_).GetWKZeitsc6(punch.ChipStempelTag.value_or(-1), punch.ChipStempel) -
           ClockAhead(punch).value_or(0);
}

// --- Whose time it is ---

std::vector<TLogRow> TFinishLog::LastRows() const {
    std::vector<TLogRow> last;
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        if (last.size() == EnoughRows) break;
        if (row.ZTyp == LogTyp::Ziel && race.IsOfRace(row.Lesezeit)) last.push_back(row);
    }
    return last;
}

// That of the station at which most punches have a time so long before them. It doesn't matter who
// has got which time, so one mistake doesn't bring the next. None while several ways come into
// question, unless the station stands where most do.
std::optional<TFinishLog::TUsualWay> TFinishLog::UsualWay(const std::vector<TLogRow>& last,
                                                          const TLogRow& punch) const {
    const std::optional<int> ahead = ClockAhead(punch);
    std::vector<std::pair<int, const TLogRow*>> ways; // and whose
    for (const TLogRow& other : last) {
        if (other.ChipStempel >= Zeit::Keine || other.CodeNr != punch.CodeNr) continue;
        for (const TLogRow& time : last) {
            if (!ahead || !time.HasZeit()) continue;
            const int way = WayBetween(time, other, *ahead);
            if (way >= Contactless && way <= LongestWay) ways.emplace_back(way, &other);
        }
    }
    std::ranges::sort(ways);
    std::optional<int> usual;
    std::size_t most = 0;
    std::map<const TLogRow*, int> same; // punches with about that way
    for (auto way = ways.begin(), end = way, next = way; way != ways.end(); ++way) {
        for (; end != ways.end() && end->first - way->first <= SameWay; ++end) ++same[end->second];
        const std::size_t count = 2 * same.size() + (way->first <= UsualPlace);
        if (count > most) {
            most = count;
            next = end;
            usual = way[(end - way) / 2].first;
        } else if (count == most && way >= next) {
            usual.reset();
        }
        if (--same[way->second] == 0) same.erase(way->second);
    }
    if (!usual) return {};
    return TUsualWay{punch.CodeNr, *ahead + *usual, 2 * Zeit::Sekunde + std::max(*usual, 0) / 5};
}

bool TFinishLog::Fits(const TLogRow& time, const TLogRow& punch, const TUsualWay& way) const {
    return time.HasZeit() && punch.ChipStempel < Zeit::Keine && punch.CodeNr == way.CodeNr &&
           std::abs(WayBetween(time, punch, way.Difference)) <= way.Slack;
}

// The oldest one, for people keep their order. False triggers of a beam stay free, and so does the
// time of somebody whose own punch was in doubt.
std::optional<TLogRow> TFinishLog::FindFreeTime(const TLogRow& punch) const {
    std::vector<TLogRow> last = LastRows();
    last.push_back(punch);
    const std::optional<TUsualWay> way = UsualWay(last, punch);
    last.pop_back();
    std::optional<TLogRow> oldest;
    for (const TLogRow& time : last) {
        if (!way || time.IsAssigned() || !Fits(time, punch, *way)) continue;
        const bool isOthers = std::ranges::any_of(last, [&](const TLogRow& other) {
            return !other.HasZeit() && Fits(time, other, *way);
        });
        if (!isOthers && (!oldest || time.Zeit < oldest->Zeit)) oldest = time;
    }
    return oldest;
}

// A time may come later than its punch: it had to wait for the competition's folder, or its device
// is only asked now and then.
std::optional<TLogRow> TFinishLog::FindWaitingPunch(const TLogRow& time) const {
    if (time.StartNr > 0 || time.ChipCnt & LogFlag::Typed) return {};
    std::vector<TLogRow> last = LastRows();
    last.push_back(time);
    for (const TLogRow& punch : std::views::reverse(last)) {
        if (punch.HasZeit()) continue;
        const std::optional<TUsualWay> way = UsualWay(last, punch);
        if (way && Fits(time, punch, *way)) return punch;
    }
    return {};
}

static void Put(const TFinishPunch& punch, TLogRow& row) {
    row.ChipStempel = punch.CodeZeit;
    row.ChipStempelTag = punch.CodeTag;
    row.CodeNr = punch.CodeNr;
}

TFinishLog::TStored TFinishLog::MergeChipPunch(const TFinishPunch& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return {};
    std::vector<TChipOwner> owners;
    const auto findOwners = [&] {
        owners = Teams.FindChip(punch.ChipNr, punch.IsDazetag);
        for (const TChipOwner& owner : owners) Teams.Read(owner.StartNr);
    };
    if (isNotfall_) {
        TryTeams(findOwners);
    } else { // it would stay nobody's, only since another PC was storing something just then
        WithLog([&] {
            Teams.Open();
            findOwners();
        });
    }

    TLogRow row;
    row.Lesezeit = punch.Lesezeit;
    Put(punch, row);
    bool isOwn = false;
    InTransaction([&] {
        std::optional<TLogRow> stored = FindFreeTime(row);
        const TChipOwner* const owner = FindOwner(owners, stored ? stored->Zeit : ZeitOf(row));
        const auto isHis = [&](const TLogRow& own) {
            return owner && own.StartNr > 0 ? owner->Has(own) : CanBePunchOf(own, punch);
        };
        if (const TLogRow* const own = FindRowOfChip(owner ? owner->ChipNr : punch.ChipNr, isHis)) {
            stored = *own;
            isOwn = true;
        }
        if (stored) row = *stored;
        if (isOwn && row.ChipStempel < Zeit::Keine) row.ChipCnt &= ~LogFlag::Merged; // once more
        Put(punch, row);
        if (!isOwn) {
            row.StartNr = owner ? owner->StartNr : -1;
            row.LNr = owner ? owner->LNr : -1;
            row.ChipNr = owner ? owner->ChipNr : punch.ChipNr;
            row.FCode = row.StartNr > 0 ? LogFehler::Unchecked : LogFehler::Chip;
            if (stored) row.ChipCnt |= LogFlag::Merged;
        }
        stored ? WriteRow(row) : AppendRow(row);
    });
    TellClockDifference(row);
    if (!isOwn && row.HasZeit() && row.StartNr > 0) return ApplyNewRow(row);
    Remember(row);
    TellNews();
    return {.IdNr = row.IdNr, .IsToSend = !isOwn && !row.HasZeit()};
}

void TFinishLog::TellClockDifference(const TLogRow& pair) {
    int ahead = pair.HasZeit() ? WayBetween(pair, pair, 0) : toldDifference_;
    if (std::abs(ahead - toldDifference_) <= ToldDifference) return;
    if (std::abs(ahead) <= ToldDifference) ahead = 0;
    toldDifference_ = ahead;
    Guarded([&] { OnClockDifference(ahead); });
}
