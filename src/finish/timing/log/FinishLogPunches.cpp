// How the finish punch of a card finds its time.
#include "chips/card/ChipSatz.h"
#include "data/rules/RaceDay.h"
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

// Punches of a chip that lie closer together are of the same runner.
static constexpr int SameFinish = 3 * Zeit::Minute;

// How far the way from the line to the station may be from the usual one. Within the first limit
// who came first punches first; up to the second it may still be the runner's own time.
static constexpr int AboutUsual = 4 * Zeit::Sekunde;
static constexpr int FarFromUsual = 15 * Zeit::Sekunde;
static constexpr int FirstWay = 5 * Zeit::Sekunde; // until a pair has shown it
static constexpr std::size_t UsualPairs = 3;
static constexpr int LongestFirstWay = 2 * Zeit::Minute;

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
           std::abs(Between(row.ChipStempel, punch.CodeZeit)) < SameFinish;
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
        owner.Run.Ziel =
            row->HasZeit() ? row->Zeit : ZeitOf(row->ChipStempelTag.value_or(-1), row->ChipStempel);
    }
    return OwnerAt(owners, zeit);
}

// --- Times and punches come from two clocks, which may be minutes or hours apart ---

int TFinishLog::ClockDifference(const TLogRow& row) const {
    return Between(row.Zeit + wk_.NullZeit, row.ChipStempel);
}

// The punch on the clock that takes the times, as far as the pairs have told it.
int TFinishLog::ZeitOf(int chipStempelTag, int chipStempel) const {
    return TChipSatz(wk_).GetWKZeitsc6(chipStempelTag, chipStempel) -
           UsualClockDifference().value_or(0);
}

static int WayBetween(const QDateTime& time, const QDateTime& punch) {
    const qint64 way = time.msecsTo(punch) / 10;
    return static_cast<int>(std::clamp<qint64>(way, -Zeit::Tag, Zeit::Tag));
}

// Of two the lower one: somebody may have come to the station late.
static std::optional<int> Median(std::vector<int> values) {
    if (values.empty()) return {};
    std::ranges::sort(values);
    return values[(values.size() - 1) / 2];
}

// As the last pairs show it. Whose pair people have mended punched late, and who had his number
// before may have done so at any time.
std::vector<int> TFinishLog::LastClockDifferences() const {
    std::vector<int> differences;
    const TRaceDay race(wk_);
    for (auto known = rows_.rbegin(); known != rows_.rend() && differences.size() < UsualPairs;
         ++known) {
        const TLogRow& row = known->second;
        const bool isPair =
            row.HasZeit() && row.ChipStempel < Zeit::Keine && row.ChipCnt & LogFlag::Merged;
        const bool isByHand = row.ChipCnt & (LogFlag::Typed | LogFlag::Corrected);
        if (!isPair || isByHand || !race.IsOfRace(row.Lesezeit)) continue;
        differences.push_back(ClockDifference(row));
    }
    return differences;
}

std::optional<int> TFinishLog::UsualClockDifference() const {
    return Median(LastClockDifferences());
}

// As the last times and their punches came to this PC.
int TFinishLog::UsualWay() const {
    return Median({ways_.begin(), ways_.end()}).value_or(FirstWay);
}

namespace {

// A row, and how far the way between its time and a punch would be from the usual one.
struct TCandidate {
    const TLogRow* Row;
    int Off;
};

// The oldest whose runner took about as long as usual, else the closest.
const TLogRow* Choose(const std::vector<TCandidate>& rows) {
    const TCandidate* closest = nullptr;
    for (const TCandidate& row : rows) {
        if (std::abs(row.Off) <= AboutUsual) return row.Row;
        if (std::abs(row.Off) > FarFromUsual) continue;
        if (!closest || std::abs(row.Off) < std::abs(closest->Off)) closest = &row;
    }
    return closest ? closest->Row : nullptr;
}

} // namespace

// False triggers of a beam stay free, wherever they stand, and cost nobody his time.
std::optional<TLogRow> TFinishLog::FindFreeTime(const TFinishPunch& punch) const {
    std::vector<TLogRow> free;
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : rows_) {
        if (row.IsAssigned() || !row.HasZeit() || row.ZTyp != LogTyp::Ziel) continue;
        if (race.IsOfRace(row.Lesezeit)) free.push_back(row);
    }
    std::ranges::stable_sort(free, {}, &TLogRow::Zeit);

    const std::optional<int> usual = UsualClockDifference();
    const int usualWay = UsualWay();
    std::vector<TCandidate> byClock, byArrival;
    for (TLogRow& row : free) {
        row.ChipStempel = punch.CodeZeit;
        const int off = usual ? ClockDifference(row) - *usual : 0;
        if (usual) byClock.push_back({&row, off});
        if (!row.Lesezeit.isValid()) continue;
        const int offWay = WayBetween(row.Lesezeit, punch.Lesezeit) - usualWay;
        // Where both agree no clock was set, and it is somebody else's time.
        if (!usual || std::abs(off - offWay) > FarFromUsual) byArrival.push_back({&row, offWay});
    }
    const TLogRow* found = Choose(byClock);
    if (!found) found = Choose(byArrival);
    // The station may stand far behind the line.
    if (!found && LastClockDifferences().size() < UsualPairs) {
        const auto isNear = [&](const TLogRow& row) {
            if (!row.Lesezeit.isValid()) return false;
            const int way = WayBetween(row.Lesezeit, punch.Lesezeit);
            return way >= 0 && way <= LongestFirstWay;
        };
        const auto last = std::ranges::find_if(free.rbegin(), free.rend(), isNear);
        if (last != free.rend()) found = &*last;
    }
    return found ? std::optional(*found) : std::nullopt;
}

// A time may come later than its punch: it had to wait for the competition's folder, or its device
// is only asked now and then. One that wasn't late is the next runner's, whom the beam has seen,
// and must fit well to be taken for somebody else's.
const TLogRow* TFinishLog::FindWaitingPunch(const TLogRow& time) const {
    const std::optional<int> usual = UsualClockDifference();
    if (!usual || time.StartNr > 0 || time.ChipCnt & LogFlag::Typed) return nullptr;
    const int usualWay = UsualWay();
    const TRaceDay race(wk_);
    std::vector<TCandidate> punches;
    for (const auto& [idNr, row] : rows_) {
        if (row.HasZeit() || row.ZTyp != LogTyp::Ziel || row.ChipStempel >= Zeit::Keine) continue;
        if (!row.Lesezeit.isValid() || !race.IsOfRace(row.Lesezeit)) continue;
        TLogRow pair = time;
        pair.ChipStempel = row.ChipStempel;
        const int off = ClockDifference(pair) - *usual;
        const int offWay = WayBetween(time.Lesezeit, row.Lesezeit) - usualWay;
        const bool isLate = off - offWay > AboutUsual;
        if (isLate || std::abs(off) <= AboutUsual) punches.push_back({&row, off});
    }
    return Choose(punches);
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
    bool isOwn = false;
    InTransaction([&] {
        std::optional<TLogRow> stored = FindFreeTime(punch);
        const TChipOwner* const owner =
            FindOwner(owners, stored ? stored->Zeit : ZeitOf(punch.CodeTag, punch.CodeZeit));
        const auto isHis = [&](const TLogRow& own) {
            return owner && own.StartNr > 0 ? owner->Has(own) : CanBePunchOf(own, punch);
        };
        if (const TLogRow* const own = FindRowOfChip(owner ? owner->ChipNr : punch.ChipNr, isHis)) {
            stored = *own;
            isOwn = true;
        }
        row = stored.value_or(TLogRow());
        if (isOwn && row.ChipStempel < Zeit::Keine) row.ChipCnt &= ~LogFlag::Merged; // once more
        row.ChipStempel = punch.CodeZeit;
        row.ChipStempelTag = punch.CodeTag;
        row.CodeNr = punch.CodeNr;
        if (!isOwn) {
            row.StartNr = owner ? owner->StartNr : -1;
            row.LNr = owner ? owner->LNr : -1;
            row.ChipNr = owner ? owner->ChipNr : punch.ChipNr;
            row.FCode = row.StartNr > 0 ? LogFehler::Unchecked : LogFehler::Chip;
            if (stored) row.ChipCnt |= LogFlag::Merged;
        }
        if (stored) {
            WriteRow(row);
        } else {
            row.Lesezeit = punch.Lesezeit;
            AppendRow(row);
        }
    });
    TellClockDifference(row);
    if (!isOwn && row.HasZeit() && row.Lesezeit.isValid()) {
        ways_.push_back(WayBetween(row.Lesezeit, punch.Lesezeit));
        if (ways_.size() > UsualPairs) ways_.pop_front();
    }
    if (!isOwn && row.HasZeit() && row.StartNr > 0) return ApplyNewRow(row);
    Remember(row);
    TellNews();
    return {.IdNr = row.IdNr, .IsToSend = !isOwn && !row.HasZeit()};
}

void TFinishLog::TellClockDifference(const TLogRow& pair) {
    int ahead = pair.HasZeit() ? ClockDifference(pair) : toldDifference_;
    if (std::abs(ahead - toldDifference_) <= ToldDifference) return;
    if (std::abs(ahead) <= ToldDifference) ahead = 0;
    toldDifference_ = ahead;
    Guarded([&] { OnClockDifference(ahead); });
}
