// How the finish punch of a card finds its time.
#include "data/rules/XtraLNr.h"
#include "finish/timing/log/FinishLog.h"

// Punches of a chip that lie closer together are of the same runner.
static constexpr int SameFinish = 3 * Zeit::Minute;

static bool CanBePunchOf(const TLogRow& row, const TFinishPunch& punch) {
    if (row.ChipStempel >= Zeit::Keine) return true;
    const int apart = std::abs(punch.CodeZeit - row.ChipStempel) % Zeit::Tag;
    return std::min(apart, Zeit::Tag - apart) < SameFinish; // midnight may lie between
}

// The row that the runner has already. Without one, lNr is his, if he is known.
std::optional<int> TFinishLog::FindRowOfPunch(const TFinishPunch& punch,
                                              const std::optional<TChipOwners>& owners,
                                              int& lNr) const {
    const auto find = [this](const auto& isIt) -> const TLogRow* {
        for (const auto& [idNr, row] : rows_) {
            if (row.ZTyp == LogTyp::Ziel && isIt(row)) return &row;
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

// The oldest time behind the last row that is somebody's.
std::optional<TLogRow> TFinishLog::FindFreeTime() {
    std::optional<TLogRow> oldest;
    for (logDB_.Last(); !logDB_.Bof(); logDB_.Prior()) {
        const TLogRow row = TLogRow::Of(logDB_);
        if (row.IsAssigned()) break;
        if (row.HasZeit() && row.ZTyp == LogTyp::Ziel) oldest = row;
    }
    return oldest;
}

TFinishLog::TStored TFinishLog::MergeChipPunch(const TFinishPunch& punch) {
    if (punch.CodeZeit >= Zeit::AlsNull) return {};
    CatchUp();
    std::optional<TChipOwners> owners;
    TryTeams([&] {
        owners = Teams.FindChip(punch.ChipNr, punch.IsDazetag);
        if (owners) Teams.Read(owners->StartNr);
    });
    int lNr = -1;
    const std::optional<int> own = FindRowOfPunch(punch, owners, lNr);

    TLogRow row;
    bool isOwn = false;
    InTransaction([&] {
        std::optional<TLogRow> stored = own ? ReadRow(*own) : std::nullopt;
        isOwn = stored.has_value();
        if (!isOwn) stored = FindFreeTime();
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
            AppendRow(row, {});
        }
    });
    if (!isOwn && row.HasZeit() && row.StartNr > 0) return ApplyNewRow(row);
    Remember(row);
    return {.IdNr = row.IdNr, .IsToSend = !isOwn && !row.HasZeit()};
}
