// How the finish punch of a card finds its time.
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

// Punches of a chip that lie closer together are of the same runner.
static constexpr int SameFinish = 3 * Zeit::Minute;
// From the line to the station, where people may have to queue.
static constexpr int LongestWay = 5 * Zeit::Minute;
static constexpr std::size_t UsualPairs = 5;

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

// The row that the runner has already. Without one, lNr is his, if he is known.
std::optional<int> TFinishLog::FindRowOfPunch(const TFinishPunch& punch,
                                              const std::optional<TChipOwners>& owners,
                                              int& lNr) const {
    const auto find = [this](const auto& isIt) -> const TLogRow* {
        for (const auto& [idNr, row] : rows_) {
            const bool isFinish = row.ZTyp == LogTyp::Ziel && row.FCode != LogFehler::BeforeStart;
            if (isFinish && isIt(row) && IsOfRace(row)) return &row;
        }
        return nullptr;
    };
    const int chipNr = owners ? owners->ChipNr : punch.ChipNr;
    lNr = owners ? owners->LNrs.front() : -1;
    const TLogRow* found =
        find([&](const TLogRow& row) { return chipNr > 0 && row.ChipNr == chipNr; });
    if (!found) return {};
    if (!owners || CanBePunchOf(*found, punch)) return found->IdNr;

    // The chip has gone on to a later runner of the team.
    const int firstLeg = SplitLNr(lNr).Leg;
    for (const int later : owners->LNrs) {
        const int leg = SplitLNr(later).Leg;
        if (leg <= firstLeg) continue;
        lNr = later;
        found = find([&](const TLogRow& row) {
            return row.StartNr == owners->StartNr && SplitLNr(row.LNr).Leg == leg;
        });
        if (!found) return {};
        if (CanBePunchOf(*found, punch)) break;
    }
    return found->IdNr;
}

// --- Times and punches come from two clocks, which may be minutes or hours apart ---

int TFinishLog::ClockDifference(const TLogRow& row) const {
    return Between(row.Zeit + wk_.NullZeit, row.ChipStempel);
}

// As the last pairs show it.
std::optional<int> TFinishLog::UsualClockDifference() const {
    std::vector<int> differences;
    for (auto known = rows_.rbegin(); known != rows_.rend() && differences.size() < UsualPairs;
         ++known) {
        const TLogRow& row = known->second;
        const bool isPair = row.HasZeit() && row.ChipStempel < Zeit::Keine;
        if (!isPair || row.ChipCnt & LogFlag::Typed) continue;
        if (!IsOfRace(row)) break;
        differences.push_back(ClockDifference(row));
    }
    if (differences.empty()) return {};
    const auto middle = differences.begin() + differences.size() / 2;
    std::ranges::nth_element(differences, middle);
    return *middle;
}

// The oldest time behind the last row that is somebody's, if it can belong to that punch. A clock
// that was set meanwhile shows in the moments at which the two have come.
std::optional<TLogRow> TFinishLog::FindFreeTime(const TFinishPunch& punch) {
    const int usual = UsualClockDifference().value_or(0);
    std::optional<TLogRow> oldest, oldestByArrival;
    for (logDB_.Last(); !logDB_.Bof(); logDB_.Prior()) {
        TLogRow row = TLogRow::Of(logDB_);
        if (row.IsAssigned() || !IsOfRace(row)) break;
        if (!row.HasZeit() || row.ZTyp != LogTyp::Ziel) continue;
        const qint64 wait = row.Lesezeit.msecsTo(punch.Lesezeit) / 10;
        if (row.Lesezeit.isValid() && std::abs(wait) <= LongestWay) oldestByArrival = row;
        row.ChipStempel = punch.CodeZeit;
        if (std::abs(ClockDifference(row) - usual) <= LongestWay) oldest = row;
    }
    return oldest ? oldest : oldestByArrival;
}

TFinishLog::TStored TFinishLog::MergeChipPunch(const TFinishPunch& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return {};
    CatchUp();
    std::optional<TChipOwners> owners;
    const auto findOwners = [&] {
        owners = Teams.FindChip(punch.ChipNr, punch.IsDazetag);
        if (owners) Teams.Read(owners->StartNr);
    };
    if (isNotfall_) {
        TryTeams(findOwners);
    } else { // it would stay nobody's, only since another PC was storing something just then
        WithLog([&] {
            Teams.Open();
            findOwners();
        });
    }
    int lNr = -1;
    const std::optional<int> own = FindRowOfPunch(punch, owners, lNr);

    TLogRow row;
    bool isOwn = false;
    InTransaction([&] {
        std::optional<TLogRow> stored = own ? ReadRow(*own) : std::nullopt;
        isOwn = stored.has_value();
        if (!isOwn) stored = FindFreeTime(punch);
        row = stored.value_or(TLogRow());
        row.ChipStempel = punch.CodeZeit;
        row.ChipStempelTag = punch.CodeTag;
        row.CodeNr = punch.CodeNr;
        if (!isOwn) {
            row.StartNr = owners ? owners->StartNr : -1;
            row.LNr = lNr;
            row.ChipNr = owners ? owners->ChipNr : punch.ChipNr;
            row.FCode = row.StartNr > 0 ? LogFehler::Unchecked : LogFehler::Chip;
            if (stored) row.ChipCnt |= LogFlag::Merged;
        }
        if (stored) {
            WriteRow(row);
        } else {
            AppendRow(row, punch.Lesezeit);
        }
    });
    int ahead = row.HasZeit() ? ClockDifference(row) : toldDifference_;
    if (std::abs(ahead - toldDifference_) > LongestWay) {
        if (std::abs(ahead) <= LongestWay) ahead = 0;
        toldDifference_ = ahead;
        Guarded([&] { OnClockDifference(ahead); });
    }
    if (!isOwn && row.HasZeit() && row.StartNr > 0) return ApplyNewRow(row);
    Remember(row);
    return {.IdNr = row.IdNr, .IsToSend = !isOwn && !row.HasZeit()};
}
