// How the finish punch of a card finds its runner and his row.
#include "chips/card/ChipSatz.h"
#include "data/rules/TableChanges.h"
#include "data/rules/XtraLNr.h"
#include "data/rules/times/RaceDay.h"
#include "finish/timing/log/FinishLog.h"
#include "framework/controls/forms/Guard.h"

#include <ranges>

static constexpr int LateForNumber = Zeit::Minute;
static constexpr int ToldDifference = 5 * Zeit::Minute; // of two clocks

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

TPunchTimes TFinishLog::LastTimes(const QDateTime& now) const {
    std::vector<TLogRow> last;
    const TRaceDay race(wk_);
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        if (last.size() == TPunchTimes::Rows) break;
        if (row.ZTyp == LogTyp::Ziel && race.IsOfRace(row.Lesezeit)) last.push_back(row);
    }
    return {std::move(last), wk_.NullZeit, now};
}

// Nobody else may come for minutes, and that alone can make clear which time is his.
bool TFinishLog::IsPunchNew() const {
    constexpr int StaysOpen = 60; // s
    const QDateTime now = QDateTime::currentDateTime();
    for (const auto& [idNr, row] : std::views::reverse(rows_)) {
        if (row.Lesezeit.secsTo(now) > StaysOpen) break;
        if (!row.HasZeit()) return true;
    }
    return false;
}

// The punch on the clock that takes the times.
int TFinishLog::ZeitOf(const TLogRow& punch) const {
    return TChipSatz(wk_).GetWKZeitsc6(punch.ChipStempelTag.value_or(-1), punch.ChipStempel) -
           LastTimes().ClockAhead(punch).value_or(0);
}

// From time to punch, as their clocks say.
int TFinishLog::WayOf(const TLogRow& pair) const {
    return Between(pair.Zeit + wk_.NullZeit, pair.ChipStempel);
}

static void Put(const TFinishPunch& punch, TLogRow& row) {
    row.ChipStempel = punch.CodeZeit;
    row.ChipStempelTag = punch.CodeTag;
    row.StempelLesezeit = punch.Lesezeit;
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
    int ahead = 0;
    InTransaction([&] {
        ahead = LastTimes().ClockAhead(row).value_or(0);
        const TChipOwner* const owner = FindOwner(owners, ZeitOf(row));
        const auto isHis = [&](const TLogRow& own) {
            if (owner && own.StartNr > 0) return owner->Has(own);
            // While it may be either of two, a number that was typed says nothing about the card.
            return CanBePunchOf(own, punch) && (own.StartNr <= 0 || owners.empty());
        };
        if (const TLogRow* const own = FindRowOfChip(owner ? owner->ChipNr : punch.ChipNr, isHis)) {
            row = *own;
            isOwn = true;
            Put(punch, row);
        }
        if (!row.HasZeit()) row.Lesezeit = punch.Lesezeit; // he may have tried the station before
        if (isOwn && row.ChipCnt & (LogFlag::Numbered | LogFlag::Corrected)) {
            // It comes for the number, and that may be mistyped.
            row.ChipCnt &= ~(LogFlag::Merged | LogFlag::Late);
            const int way = row.HasZeit() ? WayOf(row) : 0;
            if (std::min(std::abs(way), std::abs(way - ahead)) >= LateForNumber) {
                row.ChipCnt |= LogFlag::Late;
            }
        }
        if (!isOwn) {
            row.StartNr = owner ? owner->StartNr : -1;
            row.LNr = owner ? owner->LNr : -1;
            row.ChipNr = owner ? owner->ChipNr : punch.ChipNr;
            row.FCode = row.StartNr > 0 ? LogFehler::Unchecked : LogFehler::Chip;
        }
        isOwn ? WriteRow(row) : AppendRow(row);
    });
    if (row.HasZeit()) TellClockDifference(WayOf(row), ahead);
    Remember(row);
    TellNews();
    TStored stored{.IdNr = row.IdNr, .IsToSend = !isOwn};
    GiveTimes(&stored);
    return stored;
}

// To those who have punched. A locked team gets its own later.
void TFinishLog::GiveTimes(TStored* news, const QDateTime& now) noexcept {
    const auto plan = [&] {
        TChanges changes;
        for (const auto& [before, after] : LastTimes(now).Changes()) {
            changes.push_back({.Before = before, .After = after, .CountsAgain = true});
        }
        return changes;
    };
    areTimesGiven_ = plan().empty();
    if (areTimesGiven_) return;
    const TLogRow before = news ? *Row(news->IdNr) : TLogRow();
    TryChanges(logDB_, [&] {
        Change(plan);
        areTimesGiven_ = true;
    });
    if (!news || Row(news->IdNr)) return;
    const auto own = std::ranges::find_if(
        rows_, [&](const auto& entry) { return entry.second.ChipStempel == before.ChipStempel; });
    if (own != rows_.end()) news->IdNr = own->first;
    news->IsToSend = false; // it has been told
}

// A number that was typed by mistake makes the way long, and a punch that was fetched later looks
// as if its clock were behind: only what both say is so.
void TFinishLog::TellClockDifference(int way, int ahead) {
    int difference = std::abs(way) < std::abs(ahead) ? way : ahead;
    if (std::abs(difference - toldDifference_) <= ToldDifference) return;
    if (std::abs(difference) <= ToldDifference) difference = 0;
    toldDifference_ = difference;
    Guarded([&] { OnClockDifference(difference); });
}

// Who punched with a chip that nobody was entered with, or two who were out, may be known since the
// entries were corrected. A finish that he has by now stays.
void TFinishLog::FindRunners() {
    std::vector<TLogRow> unknown;
    for (const auto& [idNr, row] : rows_) {
        if (row.FCode == LogFehler::Chip && IsOfRace(row)) unknown.push_back(row);
    }
    std::vector<std::pair<TLogRow, std::vector<TChipOwner>>> known;
    WithLog([&] {
        Teams.Open();
        for (const TLogRow& row : unknown) {
            if (Teams.StartNrsOf(row.ChipNr).isEmpty()) continue;
            known.emplace_back(row, Teams.FindChip(row.ChipNr));
        }
    });
    for (auto& [row, owners] : known) {
        const int zeit = row.HasZeit() ? row.Zeit : ZeitOf(row);
        const TChipOwner* const owner = FindOwner(owners, zeit);
        if (!owner || owner->Run.KatStart > zeit) continue;
        Change([&]() -> TChanges {
            const TLogRow* const now = AsSeen(row);
            if (!now) return {};
            TLogRow named = *now;
            named.StartNr = owner->StartNr;
            named.LNr = owner->LNr;
            Teams.Read(named.StartNr);
            const bool hasFinish = LegFinish(named) < Zeit::Keine;
            return {{.Before = *now,
                     .After = named,
                     .CountsAgain = !hasFinish,
                     .IsRecheck = hasFinish}};
        });
    }
}

// Who ran with somebody else's chip gets the time with it, once its run has been given to him.
void TFinishLog::FollowRuns() {
    const auto hasLeft = [this](const TLogRow& row) {
        const bool isByChip = row.ChipNr > 0 && row.ChipStempel < Zeit::Keine &&
                              !(row.ChipCnt & (LogFlag::Numbered | LogFlag::Corrected));
        const TRaceTeam* const team = isByChip ? Teams.Find(row.StartNr) : nullptr;
        const TRaceRunner* const runner = team ? team->Runner(row.LNr) : nullptr;
        return runner && runner->ChipNr != row.ChipNr && IsOfRace(row) &&
               !Teams.StartNrsOf(row.ChipNr).isEmpty();
    };
    std::vector<TLogRow> left;
    for (const auto& [idNr, row] : rows_) {
        if (hasLeft(row)) left.push_back(row);
    }
    if (left.empty()) return;
    TChanges moves;
    WithLog([&] {
        Teams.Open();
        for (const TLogRow& row : left) {
            for (const TChipOwner& owner : Teams.FindChip(row.ChipNr)) {
                TLogRow moved = row;
                moved.StartNr = owner.StartNr;
                moved.LNr = owner.LNr;
                moved.FCode = LogFehler::Unchecked;
                if (!Teams.HasRun(moved)) continue;
                moves.push_back({.Before = row, .After = moved, .CountsAgain = true});
                break;
            }
        }
    });
    if (moves.empty()) return;
    Change([&] {
        TChanges changes = moves;
        std::erase_if(changes, [&](const TChange& change) { return !AsSeen(change.Before); });
        return changes;
    });
}
